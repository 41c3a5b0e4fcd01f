// The servers of the computer that the user opened a page of in this window. To show one, the computer asks it: that
// can have its effect, and a link on any site may name the address.
const allowedUrls = new Set<string>()

/** With a tap on something that names the server, or with a yes. */
export function allowLocalPreview(url: string): void {
  allowedUrls.add(url.trim())
}

export const isLocalPreviewAllowed = (url: string) => allowedUrls.has(url)
