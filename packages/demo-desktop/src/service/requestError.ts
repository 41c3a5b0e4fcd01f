// An error that is sent to the phone, with the details that the protocol allows.
export interface RequestErrorDetails {
  code?: string
  /** The phone may repeat the request after `retryAfterMs`, which defaults to 250. */
  retryable?: boolean
  retryAfterMs?: number
  /** Status of the HTTP response if the request was sent over HTTP; defaults to 400. */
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
