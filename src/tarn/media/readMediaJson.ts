// Sends a request to the media service and returns the JSON of its response.
import { isRecord } from '../tools/payloadValues'
import { type MediaClient, mediaAuthHeaders } from './mediaClient'
import { describeErrorCode, IMAGE_EDITING_UNAVAILABLE_TEXT, TarnMediaError } from './mediaErrors'

export const MEDIA_REQUEST_TIMEOUT_MS = 30_000
/**
 * Upload speed on a slow mobile connection. It determines the timeout of large requests, which can contain pictures.
 */
const MIN_UPLOAD_BYTES_PER_SECOND = 32_000

export interface MediaRequestOptions {
  /** Sent as JSON. */
  body?: object
  /** If the caller aborts, the promise rejects with the caller's own reason, never with a `TarnMediaError`. */
  signal?: AbortSignal
}

export async function readMediaJson(
  client: MediaClient,
  path: string,
  { body, signal }: MediaRequestOptions = {},
): Promise<unknown> {
  const { clock, fetch } = client.phone
  const json = body && JSON.stringify(body)
  const controller = new AbortController()
  const abort = () => controller.abort(signal?.reason)
  if (signal?.aborted) abort()
  signal?.addEventListener('abort', abort)
  const timeoutMs = MEDIA_REQUEST_TIMEOUT_MS + ((json?.length ?? 0) / MIN_UPLOAD_BYTES_PER_SECOND) * 1000
  const stopTimer = clock.after(timeoutMs, () => controller.abort())
  let status: number
  let text: string
  try {
    const response = await fetch(client.origin + path, {
      method: json ? 'POST' : 'GET',
      headers: { ...mediaAuthHeaders(client), ...(json && { 'content-type': 'application/json' }) },
      signal: controller.signal,
      ...(json && { body: json }),
    })
    status = response.status
    text = await response.text()
  } catch (failure) {
    if (signal?.aborted) throw failure
    throw new TarnMediaError('Connect to your computer to edit images.', 'transport_error')
  } finally {
    stopTimer()
    signal?.removeEventListener('abort', abort)
  }
  return parseResponse(text, status)
}

function parseResponse(text: string, status: number): unknown {
  let value: unknown
  try {
    value = JSON.parse(text)
  } catch {
    throw new TarnMediaError(IMAGE_EDITING_UNAVAILABLE_TEXT, 'invalid_response', status)
  }
  if (status >= 200 && status <= 299) return value
  const fields = isRecord(value) ? value : {}
  const error = isRecord(fields.error) ? fields.error : fields
  const reportedCode = String(error.code || error.errorCode || `http_${status}`)
  const code = reportedCode === 'account_changed' ? 'media_account_changed' : reportedCode
  throw new TarnMediaError(describeErrorCode(code, status), code, status)
}
