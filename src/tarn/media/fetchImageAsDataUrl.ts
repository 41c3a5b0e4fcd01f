// A picture as text, for requests and messages that carry it inside them.
import { bytesToBase64 } from '../bytesToBase64'
import type { Fetch } from '../platformFetch'
import type { UriSource } from './computerAddresses'

/** Null when it can't be had; never rejects. */
export async function fetchImageAsDataUrl({ uri, headers }: UriSource, fetch: Fetch): Promise<string | null> {
  if (!uri) return null
  if (uri.startsWith('data:image/')) return uri
  try {
    const reply = await fetch(uri, { headers })
    if (!reply.ok) return null
    const [type = ''] = (reply.headers.get('content-type') ?? '').split(';')
    const mimeType = type.trim().startsWith('image/') ? type.trim() : 'image/png'
    const bytes = new Uint8Array(await reply.arrayBuffer())
    return bytes.length > 0 ? `data:${mimeType};base64,${bytesToBase64(bytes)}` : null
  } catch {
    return null
  }
}
