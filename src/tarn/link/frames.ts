// The frames that cross the socket, and what a failure in one of them says.
import { ComputerReportedError, invalidResponseError, type TarnRpcError } from './failures'

export const PING_FRAME = '{"_tag":"Ping"}'
export const PONG_FRAME = '{"_tag":"Pong"}'

/** `payload` is JSON already: a stream that resumes does not write it again. */
export function createRequestFrame(id: string, tag: string, payloadJson: string): string {
  return `{"_tag":"Request","id":"${id}","tag":${JSON.stringify(tag)},"payload":${payloadJson},"headers":[]}`
}

export function createAcknowledgementFrame(requestId: unknown): string {
  return JSON.stringify({ _tag: 'Ack', requestId })
}

export function createInterruptFrame(requestId: string): string {
  return JSON.stringify({ _tag: 'Interrupt', requestId })
}

/** What a defect names: "Unknown request tag: git.status". */
export function parseUnknownRequestTag(errorMessage: unknown): string | null {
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

export function failureError(cause: unknown): TarnRpcError {
  const found = findError(cause, 0)
  if (!found) return invalidResponseError()
  if (!found.retryable) return new ComputerReportedError(found.message, found.code)
  const retryAfterMs = found.retryAfterMs ?? DEFAULT_RETRY_MS
  return new ComputerReportedError(found.message, found.code, { delivery: 'not sent', retryAfterMs })
}

/** The desktop wraps its errors in layers that differ by where they arose; the outermost message counts. */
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
