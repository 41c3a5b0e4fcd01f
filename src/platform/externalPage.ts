// Tracks whether an external page covers the app. Such a page can close while the user is still tapping on it, and the
// next tap would then hit the app by mistake.

let isExternalPageOpen = false
const listeners = new Set<() => void>()

export function markExternalPageOpened(): void {
  isExternalPageOpen = true
}

/**
 * Called when the page was closed. Also called when the app is active again, because phones don't always report the
 * closing.
 */
export function markExternalPageClosed(): void {
  if (!isExternalPageOpen) return
  isExternalPageOpen = false
  for (const notify of [...listeners]) notify()
}

export function onExternalPageClosed(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}
