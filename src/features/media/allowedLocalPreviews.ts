// Pages of the computer's local servers that the user has allowed since the app was started. Without permission, a link
// on any website could make the computer send requests that have side effects.
const allowedUrls = new Set<string>()

/** Called when the user taps a link that shows the server's URL, or agrees in a dialog. */
export function allowLocalPreview(url: string): void {
  allowedUrls.add(url.trim())
}

export const isLocalPreviewAllowed = (url: string) => allowedUrls.has(url)
