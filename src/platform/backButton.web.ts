import { currentBackListener, onBrowserBack } from './browserBack'

/** The Escape key does the same as the browser's Back button. */
export function onBackButton(listener: () => void): () => void {
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || currentBackListener() !== listener) return
    // Ignore the key while a sheet or dialog is open. If this key press has just closed one, it is still in the
    // document during its closing animation.
    if (!document.querySelector('[aria-modal="true"]')) listener()
  }
  document.addEventListener('keydown', onKey)
  const stop = onBrowserBack(listener)
  return () => {
    stop()
    document.removeEventListener('keydown', onKey)
  }
}
