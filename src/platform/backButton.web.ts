import { currentBackListener, onBrowserBack } from './browserBack'
import { isComposing } from './escapeKey.web'

/** The Escape key does the same as the browser's Back button, no matter which element has the focus. */
export function onBackButton(listener: () => void): () => void {
  const onKey = (event: KeyboardEvent) => {
    if (event.key !== 'Escape' || isComposing(event) || currentBackListener() !== listener) return
    // Ignore the key while a sheet or dialog is open, also during its closing animation.
    if (document.querySelector('[aria-modal="true"]')) return
    // Otherwise, the same key press could also close the page below.
    event.stopImmediatePropagation()
    listener()
  }
  // Use the capture phase, because text fields don't pass on their key events.
  document.addEventListener('keydown', onKey, true)
  const stop = onBrowserBack(listener)
  return () => {
    stop()
    document.removeEventListener('keydown', onKey, true)
  }
}
