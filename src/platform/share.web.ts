// The browser's share sheet, if it has one.
export const canShareText = typeof navigator !== 'undefined' && 'share' in navigator

export async function shareText(text: string): Promise<boolean> {
  if (!navigator.share) throw new Error('This browser cannot share.')
  try {
    await navigator.share({ text })
    return true
  } catch (error) {
    // Closing the sheet without sharing rejects with this error, which becomes false as on phones.
    // Other failures reach the caller.
    if (error instanceof DOMException && error.name === 'AbortError') return false
    throw error
  }
}
