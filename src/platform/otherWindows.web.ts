// The windows of one browser share what is stored, and each has its own memory.
export const otherWindows = {
  onStored(listener: () => void): () => void {
    window.addEventListener('storage', listener)
    return () => window.removeEventListener('storage', listener)
  },
  /** Nothing that this window held is left. */
  startAnew(): void {
    window.location.replace('/')
  },
}
