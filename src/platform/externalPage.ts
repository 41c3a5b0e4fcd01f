// A page that others made stands in front of the app, which opened it. It may close itself under a busy finger.

let isExternalPageOpen = false
const listeners = new Set<() => void>()

export function markExternalPageOpen(): void {
  isExternalPageOpen = true
}

/** It is gone, or the app is in front again: phones don't tell of its end each time. */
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
