// One exchange with the media service.
import { isRecord } from '../tools/payload'
import { type MediaClient, mediaAuthHeaders } from './mediaClient'
import { CANNOT_EDIT, describeErrorCode, TarnMediaError } from './mediaErrors'

export const MEDIA_REQUEST_TIMEOUT_MS = 30_000
/** Pictures go along in the body, and a phone on the road sends no more than this in a second. */
const SLOWEST_UPLOAD = 32_000

export interface MediaQuestion {
  /** Sent as JSON. */
  body?: object
  /** The caller's own abort reaches him as it is, and never as a `TarnMediaError`. */
  signal?: AbortSignal
}

export async function readMediaJson(
  client: MediaClient,
  path: string,
  { body, signal }: MediaQuestion = {},
): Promise<unknown> {
  const { clock, fetch } = client.phone
  const sent = body && JSON.stringify(body)
  const controller = new AbortController()
  const abort = () => controller.abort(signal?.reason)
  if (signal?.aborted) abort()
  signal?.addEventListener('abort', abort)
  const patience = MEDIA_REQUEST_TIMEOUT_MS + ((sent?.length ?? 0) / SLOWEST_UPLOAD) * 1000
  const stopTimer = clock.after(patience, () => controller.abort())
  let status: number
  let text: string
  try {
    const reply = await fetch(client.origin + path, {
      method: sent ? 'POST' : 'GET',
      headers: { ...mediaAuthHeaders(client), ...(sent && { 'content-type': 'application/json' }) },
      signal: controller.signal,
      ...(sent && { body: sent }),
    })
    status = reply.status
    text = await reply.text()
  } catch (failure) {
    if (signal?.aborted) throw failure
    throw new TarnMediaError('Connect to your computer to edit images.', 'transport_error')
  } finally {
    stopTimer()
    signal?.removeEventListener('abort', abort)
  }
  return answerIn(text, status)
}

function answerIn(text: string, status: number): unknown {
  let answer: unknown
  try {
    answer = JSON.parse(text)
  } catch {
    throw new TarnMediaError(CANNOT_EDIT, 'invalid_response', status)
  }
  if (status >= 200 && status <= 299) return answer
  const told = isRecord(answer) ? answer : {}
  const error = isRecord(told.error) ? told.error : told
  const said = String(error.code || error.errorCode || `http_${status}`)
  const code = said === 'account_changed' ? 'media_account_changed' : said
  throw new TarnMediaError(describeErrorCode(code, status), code, status)
}
