// The browser's twin. An image element can't send a header, so that what needs one is fetched and shown from an
// object address, which must be dropped again.
import type { MediaFileSource, mediaFileDownloader as phone } from './mediaFiles'
import { hasMouse } from './mouse'

export type { MediaFileSource, ShareFileOptions as ShareOptions } from './mediaFiles'

async function fetchBlob({ uri, headers }: MediaFileSource): Promise<Blob> {
  // A redirect could carry the header elsewhere.
  const response = await fetch(uri, { headers, credentials: 'omit', redirect: 'error' })
  // Read in any case: browsers hold on to a reply that nobody reads.
  const blob = await response.blob()
  if (!response.ok) throw new Error(`The file could not be fetched (${response.status}).`)
  return blob
}

export const mediaFileDownloader: typeof phone = {
  async downloadCopy(_name, source) {
    if (Object.keys(source.headers).length === 0) return source.uri
    const blob = await fetchBlob(source)
    return blob.size === 0 ? null : URL.createObjectURL(blob)
  },

  deleteCopy(uri) {
    if (uri.startsWith('blob:')) URL.revokeObjectURL(uri)
  },

  canShare: async () => true,

  /** Browsers without a share sheet save the file. */
  async share(source, { name, mimeType, title, prefersSaving }) {
    const blob = await fetchBlob(source)
    const shared = { files: [new File([blob], name, { type: mimeType })], title }
    if (!(prefersSaving && hasMouse()) && navigator.canShare?.(shared)) {
      try {
        return await navigator.share(shared)
      } catch (error) {
        // The browser forgets the user's tap while a large file arrives.
        if (!(error instanceof DOMException && error.name === 'NotAllowedError')) throw error
      }
    }
    const address = URL.createObjectURL(blob)
    const link = document.createElement('a')
    link.href = address
    link.download = name
    link.click()
    // The browser begins to read it only after this.
    setTimeout(() => URL.revokeObjectURL(address), 60_000)
  },
}
