// The JSON frames sent over the socket, and the errors that they contain.
import { ComputerReportedError, invalidResponseError, type TarnRpcError } from './requestErrors'

export const PING_FRAME = '{"_tag":"Ping"}'
export const PONG_FRAME = '{"_tag":"Pong"}'

/** Streams store their payload as JSON, so that it isn't serialized again when they restart. */
export function createRequestFrame(id: string, tag: string, payloadJson: string): string {
  return `{"_tag":"Request","id":"${id}","tag":${JSON.stringify(tag)},"payload":${payloadJson},"headers":[]}`
}

export function createAcknowledgementFrame(requestId: unknown): string {
  return JSON.stringify({ _tag: 'Ack', requestId })
}

export function createInterruptFrame(requestId: string): string {
  return JSON.stringify({ _tag: 'Interrupt', requestId })
}

/**
 * Returns the tag from an error message: "Unknown request tag: git.status" → "git.status". Returns null for any other
 * message.
 */
export function extractUnsupportedRequestTag(errorMessage: unknown): string | null {
  return typeof errorMessage === 'string'
    ? (/^Unknown request tag: (.+)$/.exec(errorMessage)?.[1] ?? null)
    : null
}

interface FoundError {
  message: string
  code?: string
  retryable?: true
  retryAfterMs?: number
}

const MAX_DEPTH = 8
const WRAPPER_FIELDS = ['error', 'defect', 'cause', 'failure', 'left', 'right'] as const
const DEFAULT_RETRY_MS = 250

export function failureError(desktopFailure: unknown): TarnRpcError {
  const error = findError(desktopFailure, 0)
  if (!error) return invalidResponseError()
  if (!error.retryable) return new ComputerReportedError(error.message, error.code)
  const retryAfterMs = error.retryAfterMs ?? DEFAULT_RETRY_MS
  return new ComputerReportedError(error.message, error.code, { delivery: 'not sent', retryAfterMs })
}

/** The desktop wraps errors in different layers, depending on where they occurred. The outermost message is used. */
function findError(value: unknown, depth: number): FoundError | null {
  if (typeof value !== 'object' || value === null || depth > MAX_DEPTH) return null
  const fields: Readonly<Record<string, unknown>> = { ...value }
  const { message, code, retryable, retryAfterMs } = fields
  if (typeof message === 'string' && message) {
    return {
      message,
      ...(typeof code === 'string' && { code }),
      ...(retryable === true && { retryable }),
      ...(typeof retryAfterMs === 'number' && { retryAfterMs }),
    }
  }
  const inner = [...WRAPPER_FIELDS.map(name => fields[name]), ...(Array.isArray(value) ? value : [])]
  for (const each of inner) {
    const found = findError(each, depth + 1)
    if (found) return found
  }
  return null
}
