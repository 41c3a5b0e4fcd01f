// A failure that the phone is told about, with what the protocol lets it know.
export interface RequestErrorDetails {
  code?: string
  /** The phone may simply ask again, after `retryAfterMs` (250 when left out). */
  retryable?: boolean
  retryAfterMs?: number
  /** The answer's status when the request came over HTTP; 400 when left out. */
  status?: number
}

export class RequestError extends Error {
  readonly details: RequestErrorDetails

  constructor(message: string, details: RequestErrorDetails = {}) {
    super(message)
    this.name = 'Refusal'
    this.details = details
  }
}
