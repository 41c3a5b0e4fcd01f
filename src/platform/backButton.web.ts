import { onBack } from './browserBack'

/** Escape does the same as the browser's own button. */
export function onBackButton(listener: () => void): () => void {
  const onKey = (event: KeyboardEvent) => {
    // A sheet or dialog above answers the key itself.
    if (event.key === 'Escape' && !document.querySelector('[aria-modal="true"]')) listener()
  }
  document.addEventListener('keydown', onKey)
  const stop = onBack(listener)
  return () => {
    stop()
    document.removeEventListener('keydown', onKey)
  }
}
