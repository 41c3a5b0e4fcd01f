// Browsers only report when they are online again, not a switch to another network.
export function onNetworkChange(listener: () => void): () => void {
  if (typeof window === 'undefined') return () => {}
  window.addEventListener('online', listener)
  return () => window.removeEventListener('online', listener)
}
