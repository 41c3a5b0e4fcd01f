// What waits behind the page on show keeps its layout, so that a tap on its tab leaves little to do but to paint it.
// `display: none`, with which the router and React hide things, would throw it away.

const KEEPS_LAYOUT = globalThis.CSS?.supports?.('content-visibility', 'hidden') ?? false

const WAITS = 'data-waits'

if (KEEPS_LAYOUT) {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`
    [${WAITS}] {
      display: flex !important;
      content-visibility: hidden;
      z-index: -1 !important;
    }`)
  document.adoptedStyleSheets.push(sheet)
}

/** The screen around a page: the router shows and hides it with `display`. */
export function screenOf(page: HTMLElement): HTMLElement | null {
  let screen: HTMLElement | null = page
  while (screen && !screen.style.display) screen = screen.parentElement
  return screen
}

/** Whoever hides the screen of this page, its layout stays. Gives the way to end that. */
export function keepLayout(page: HTMLElement): () => void {
  const screen = screenOf(page)
  if (!screen?.parentElement || !KEEPS_LAYOUT) return () => {}
  const follow = () => {
    const waits = screen.style.display === 'none'
    screen.toggleAttribute(WAITS, waits)
    // Nobody reaches what is hidden like this, and an inert screen is styled anew, element by element, when it is shown.
    if (waits) screen.inert = false
  }
  const watcher = new MutationObserver(follow)
  watcher.observe(screen, { attributes: true, attributeFilter: ['style', 'inert'] })
  follow()

  const scrolled = new Map<Element, readonly [left: number, top: number]>()
  const noteScroll = ({ target }: Event) => {
    if (target instanceof Element) scrolled.set(target, [target.scrollLeft, target.scrollTop])
  }
  page.addEventListener('scroll', noteScroll, { capture: true, passive: true })
  // The router puts its screens in another order, and a browser forgets the layout of what is moved.
  const mover = new MutationObserver(changes => {
    if (!changes.some(({ addedNodes }) => Array.from(addedNodes).includes(screen))) return
    page.getBoundingClientRect()
    for (const [list, [left, top]] of scrolled) {
      if (page.contains(list)) Object.assign(list, { scrollLeft: left, scrollTop: top })
      else scrolled.delete(list)
    }
  })
  mover.observe(screen.parentElement, { childList: true })
  return () => {
    watcher.disconnect()
    mover.disconnect()
    page.removeEventListener('scroll', noteScroll, { capture: true })
  }
}

/** How the pieces of a part of the frame lie in it. */
export const SHOWN_PIECES = 'contents'

/** React stops what waits, but hides it with `display` too: `setWaits` alone does that here. */
export function keepPieces(part: HTMLElement): () => void {
  const follow = () => {
    const pieces = part.firstElementChild
    if (!(pieces instanceof HTMLElement)) return
    observer.observe(pieces, { attributes: true, attributeFilter: ['style'] })
    if (pieces.style.display === 'none') pieces.style.display = SHOWN_PIECES
  }
  const observer = new MutationObserver(follow)
  // Pieces that wait from the start come later.
  observer.observe(part, { childList: true })
  follow()
  return () => observer.disconnect()
}

export function setWaits({ style }: HTMLElement, waits: boolean): void {
  if (KEEPS_LAYOUT) style.setProperty('content-visibility', waits ? 'hidden' : 'visible')
  else style.display = waits ? 'none' : 'flex'
}
