// Browsers ask in their own words whether a page may be left. Pages that could ask are slower to come back, so it is
// only wanted while there is something to lose.
const askToStay = (event: Event) => event.preventDefault()

export function setConfirmBeforeUnload(isNeeded: boolean): void {
  if (isNeeded) window.addEventListener('beforeunload', askToStay)
  else window.removeEventListener('beforeunload', askToStay)
}
