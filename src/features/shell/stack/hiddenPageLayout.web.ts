// Keeps the layout of hidden pages, so that the browser only has to paint a page when its tab is tapped. The router and
// React hide elements with `display: none`, which would discard their layout.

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

/** Returns the router's element around a page. The router shows and hides it with `display`. */
export function findRouterScreenElement(page: HTMLElement): HTMLElement | null {
  let screen: HTMLElement | null = page
  while (screen && !screen.style.display) screen = screen.parentElement
  return screen
}

/** Keeps the page's layout while the router hides its screen. Returns a function that stops this. */
export function preserveHiddenPageLayout(page: HTMLElement): () => void {
  const screen = findRouterScreenElement(page)
  if (!screen?.parentElement || !CAN_KEEP_LAYOUT) return () => {}
  const update = () => {
    const isHidden = screen.style.display === 'none'
    screen.toggleAttribute(HIDDEN_ATTRIBUTE, isHidden)
    // Remove the router's `inert` attribute, because removing it later would restyle all elements. `content-visibility`
    // already makes the hidden screen unreachable.
    if (isHidden) screen.inert = false
  }
  const visibilityObserver = new MutationObserver(update)
  visibilityObserver.observe(screen, { attributes: true, attributeFilter: ['style', 'inert'] })
  update()

  const scrollPositions = new Map<Element, readonly [left: number, top: number]>()
  const recordScroll = ({ target }: Event) => {
    if (target instanceof Element) scrollPositions.set(target, [target.scrollLeft, target.scrollTop])
  }
  page.addEventListener('scroll', recordScroll, { capture: true, passive: true })
  // The router sometimes moves its screens in the DOM, and a moved element loses its layout and scroll positions.
  // Restore both. Measuring the page makes the browser compute its layout.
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

/** `display` value of the content of a visible overlay. Overlays are the headers and composers above the pages. */
export const OVERLAY_CONTENT_CSS_DISPLAY = 'contents'

/**
 * React's `<Activity>` pauses hidden content, but also hides it with `display: none`, which discards the layout. Undo
 * that, because `setElementHidden` already hides the element.
 */
export function preserveHiddenOverlayLayout(overlay: HTMLElement): () => void {
  const update = () => {
    const content = overlay.firstElementChild
    if (!(content instanceof HTMLElement)) return
    observer.observe(content, { attributes: true, attributeFilter: ['style'] })
    if (content.style.display === 'none') content.style.display = OVERLAY_CONTENT_CSS_DISPLAY
  }
  const observer = new MutationObserver(update)
  // If the content is hidden from the start, React adds it to the overlay later.
  observer.observe(overlay, { childList: true })
  update()
  return () => observer.disconnect()
}

export function setElementHidden({ style }: HTMLElement, isHidden: boolean): void {
  if (CAN_KEEP_LAYOUT) style.setProperty('content-visibility', isHidden ? 'hidden' : 'visible')
  else style.display = isHidden ? 'none' : 'flex'
}
