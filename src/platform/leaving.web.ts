// Browsers ask in their own words whether a page may be left. Pages that could ask are slower to come back, so it is
// only wanted while there is something to lose.
const ask = (event: Event) => event.preventDefault()

export function askBeforeLeaving(isNeeded: boolean): void {
  if (isNeeded) window.addEventListener('beforeunload', ask)
  else window.removeEventListener('beforeunload', ask)
}
