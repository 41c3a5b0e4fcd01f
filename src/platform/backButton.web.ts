import { currentBackListener, onBrowserBack } from './browserBack'

/** Escape does the same as the browser's own button. */
export function onBackButton(listener: () => void): () => void {
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || currentBackListener() !== listener) return
    // A sheet or dialog that this key has just closed is still leaving.
    if (!document.querySelector('[aria-modal="true"]')) listener()
  }
  document.addEventListener('keydown', onKey)
  const stop = onBrowserBack(listener)
  return () => {
    stop()
    document.removeEventListener('keydown', onKey)
  }
}
