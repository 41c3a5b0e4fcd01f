// What waits behind the page on show keeps its layout, so that a tap on its tab leaves little to do but to paint it.
// `display: none`, with which the router and React hide things, would throw it away.

const CAN_KEEP_LAYOUT = globalThis.CSS?.supports?.('content-visibility', 'hidden') ?? false

const HIDDEN_ATTRIBUTE = 'data-waits'

if (CAN_KEEP_LAYOUT) {
  const sheet = new CSSStyleSheet()
  sheet.replaceSync(`
    [${HIDDEN_ATTRIBUTE}] {
      display: flex !important;
      content-visibility: hidden;
      z-index: -1 !important;
    }`)
  document.adoptedStyleSheets.push(sheet)
}

/** The screen around a page: the router shows and hides it with `display`. */
export function findRouterScreenElement(page: HTMLElement): HTMLElement | null {
  let screen: HTMLElement | null = page
  while (screen && !screen.style.display) screen = screen.parentElement
  return screen
}

/** Whoever hides the screen of this page, its layout stays. Gives the way to end that. */
export function keepLayoutWhilePageHidden(page: HTMLElement): () => void {
  const screen = findRouterScreenElement(page)
  if (!screen?.parentElement || !CAN_KEEP_LAYOUT) return () => {}
  const update = () => {
    const waits = screen.style.display === 'none'
    screen.toggleAttribute(HIDDEN_ATTRIBUTE, waits)
    // Nobody reaches what is hidden like this, and an inert screen is styled anew, element by element, when it is shown.
    if (waits) screen.inert = false
  }
  const visibilityObserver = new MutationObserver(update)
  visibilityObserver.observe(screen, { attributes: true, attributeFilter: ['style', 'inert'] })
  update()

  const scrollPositions = new Map<Element, readonly [left: number, top: number]>()
  const recordScroll = ({ target }: Event) => {
    if (target instanceof Element) scrollPositions.set(target, [target.scrollLeft, target.scrollTop])
  }
  page.addEventListener('scroll', recordScroll, { capture: true, passive: true })
  // The router puts its screens in another order, and a browser forgets the layout of what is moved.
  const moveObserver = new MutationObserver(changes => {
    if (!changes.some(({ addedNodes }) => Array.from(addedNodes).includes(screen))) return
    page.getBoundingClientRect()
    for (const [list, [left, top]] of scrollPositions) {
      if (page.contains(list)) Object.assign(list, { scrollLeft: left, scrollTop: top })
      else scrollPositions.delete(list)
    }
  })
  moveObserver.observe(screen.parentElement, { childList: true })
  return () => {
    visibilityObserver.disconnect()
    moveObserver.disconnect()
    page.removeEventListener('scroll', recordScroll, { capture: true })
  }
}

/** How the pieces of a part of the frame lie in it. */
export const FRAME_CONTENT_CSS_DISPLAY = 'contents'

/** React stops what waits, but hides it with `display` too: `setElementHidden` alone does that here. */
export function keepLayoutWhileFramePartHidden(part: HTMLElement): () => void {
  const update = () => {
    const content = part.firstElementChild
    if (!(content instanceof HTMLElement)) return
    observer.observe(content, { attributes: true, attributeFilter: ['style'] })
    if (content.style.display === 'none') content.style.display = FRAME_CONTENT_CSS_DISPLAY
  }
  const observer = new MutationObserver(update)
  // Pieces that wait from the start come later.
  observer.observe(part, { childList: true })
  update()
  return () => observer.disconnect()
}

export function setElementHidden({ style }: HTMLElement, isHidden: boolean): void {
  if (CAN_KEEP_LAYOUT) style.setProperty('content-visibility', isHidden ? 'hidden' : 'visible')
  else style.display = isHidden ? 'none' : 'flex'
}
