// A page that others made stands in front of the app, which opened it. It may close itself under a busy finger.

let isCovered = false
const listeners = new Set<() => void>()

export function cover(): void {
  isCovered = true
}

/** It is gone, or the app is in front again: phones don't tell of its end each time. */
export function uncover(): void {
  if (!isCovered) return
  isCovered = false
  for (const tell of [...listeners]) tell()
}

export function onUncovered(listener: () => void): () => void {
  listeners.add(listener)
  return () => {
    listeners.delete(listener)
  }
}
