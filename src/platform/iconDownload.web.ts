// The app's Content Security Policy blocks images from other servers. So browsers download the complete icon and show
// this copy.

/** Larger icons aren't shown. */
export const MAX_ICON_BYTES = 512 * 1024

export function downloadedIconUri(_uri: string, bytes: Uint8Array<ArrayBuffer>): Promise<string | null> {
  if (bytes.length === MAX_ICON_BYTES) return Promise.resolve(null)
  return new Promise((resolve, reject) => {
    const reader = new FileReader()
    reader.onload = () => resolve(String(reader.result))
    reader.onerror = () => reject(reader.error)
    reader.readAsDataURL(new Blob([bytes]))
  })
}
