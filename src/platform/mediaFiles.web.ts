// Image elements can't send headers. Files that need headers are fetched first, and shown with an object URL, which has
// to be revoked later.
import type { MediaUriWithHeaders, mediaFileDownloader as phone } from './mediaFiles'
import { hasMouse } from './mouse'

export type { MediaUriWithHeaders, ShareFileOptions } from './mediaFiles'

async function fetchBlob({ uri, headers }: MediaUriWithHeaders): Promise<Blob> {
  const response = await fetch(uri, {
    headers,
    credentials: 'omit',
    // Don't follow redirects, which could send the headers to another server.
    redirect: 'error',
    // Always check whether the file has changed on the computer. Unlike "no-store", this doesn't download an unchanged
    // picture or video again.
    cache: 'no-cache',
  })
  // Always read the body, because browsers keep a response open until it was read.
  const blob = await response.blob()
  if (!response.ok) throw new Error(`The file could not be fetched (${response.status}).`)
  return blob
}

/** The content of the object URLs that are still in use. */
const copies = new Map<string, Blob>()

/** Number of bytes to compare at once, because two large videos may not fit into the memory. */
const COMPARED_BYTES = 4 * 1024 * 1024

async function hasSameContent(a: Blob, b: Blob): Promise<boolean> {
  if (a.size !== b.size) return false
  for (let start = 0; start < a.size; start += COMPARED_BYTES) {
    const readBytes = async (blob: Blob) =>
      new Uint8Array(await blob.slice(start, start + COMPARED_BYTES).arrayBuffer())
    const [bytes, otherBytes] = await Promise.all([readBytes(a), readBytes(b)])
    // `every` would be much slower, and block a playing video.
    for (let i = 0; i < bytes.length; i++) if (bytes[i] !== otherBytes[i]) return false
  }
  return true
}

export const mediaFileDownloader: typeof phone = {
  async downloadCopy(_name, source, previousUri = '') {
    if (Object.keys(source.headers).length === 0) return source.uri
    const blob = await fetchBlob(source)
    if (blob.size === 0) return null
    const previous = copies.get(previousUri)
    // The previous copy may be deleted during the comparison.
    if (previous && (await hasSameContent(blob, previous)) && copies.has(previousUri)) return previousUri
    const uri = URL.createObjectURL(blob)
    copies.set(uri, blob)
    return uri
  },

  deleteCopy(uri) {
    copies.delete(uri)
    if (uri.startsWith('blob:')) URL.revokeObjectURL(uri)
  },

  /** Browsers have no such files. The copies are in memory until `deleteCopy` is called. */
  deleteAllFiles() {},

  canShare: async () => true,

  /** If the browser has no share sheet, the file is downloaded. */
  async share(source, { name, mimeType, title, prefersSaving }) {
    const blob = await fetchBlob(source)
    const shared = { files: [new File([blob], name, { type: mimeType })], title }
    if (!(prefersSaving && hasMouse()) && navigator.canShare?.(shared)) {
      try {
        await navigator.share(shared)
        return true
      } catch (error) {
        // Browsers allow sharing only for a short time after a tap. If fetching a large file has taken longer, download
        // the file instead.
        if (!(error instanceof DOMException && error.name === 'NotAllowedError')) throw error
      }
    }
    const objectUrl = URL.createObjectURL(blob)
    const link = document.createElement('a')
    link.href = objectUrl
    link.download = name
    link.click()
    // The browser starts to read the file later, so keep the URL valid for a while.
    setTimeout(() => URL.revokeObjectURL(objectUrl), 60_000)
    return true
  },
}
