// Makes the browser ask before the user leaves the page. Only added while there is something to lose, because this
// listener makes it slower to return to the page.
const askToStay = (event: Event) => event.preventDefault()

export function setConfirmBeforeUnload(isNeeded: boolean): void {
  if (isNeeded) window.addEventListener('beforeunload', askToStay)
  else window.removeEventListener('beforeunload', askToStay)
}
