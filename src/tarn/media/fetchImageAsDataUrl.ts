// Loads a picture as a data URL, for requests and messages that contain the picture itself.
import { bytesToBase64 } from '../bytesToBase64'
import type { UriSource } from './computerUrls'
import type { MediaClient } from './mediaClient'

/** A connection can die silently. Without this limit, an edit would wait for its picture forever. */
const TIMEOUT_MS = 120_000

/** Returns null if the picture can't be loaded. Never rejects. */
export async function fetchImageAsDataUrl(
  { uri, headers }: UriSource,
  { clock, fetch }: Pick<MediaClient['phone'], 'clock' | 'fetch'>,
): Promise<string | null> {
  if (!uri) return null
  if (uri.startsWith('data:image/')) return uri
  const controller = new AbortController()
  const stopTimer = clock.after(TIMEOUT_MS, () => controller.abort())
  try {
    const response = await fetch(uri, { headers, signal: controller.signal })
    if (!response.ok) return null
    const [type = ''] = (response.headers.get('content-type') ?? '').split(';')
    const mimeType = type.trim().startsWith('image/') ? type.trim() : 'image/png'
    const bytes = new Uint8Array(await response.arrayBuffer())
    return bytes.length > 0 ? `data:${mimeType};base64,${bytesToBase64(bytes)}` : null
  } catch {
    return null
  } finally {
    stopTimer()
  }
}
