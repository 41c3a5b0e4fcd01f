// A browser's back button walks through addresses. What lies over a page is left with the Escape key.
export function onBackButton(listener: () => void): () => void {
  const onKey = (event: KeyboardEvent) => {
    // A sheet or dialog above answers the key itself.
    if (event.key === 'Escape' && !document.querySelector('[aria-modal="true"]')) listener()
  }
  document.addEventListener('keydown', onKey)
  return () => document.removeEventListener('keydown', onKey)
}
