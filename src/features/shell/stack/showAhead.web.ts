// Shows a page of the tab bar in the moment of the tap, if it stands already: the router, which has the whole app to go
// through, follows once it is seen. What waits keeps its layout, so that there is little left to do but to paint it.

export const FRAME_BODY = 'session-body'
export const FRAME_FOOTER = 'session-persistent-footer'

/** The route of the chat home. */
export const HOME = 'index'

export const pages = new Map<string, HTMLElement>()
export const chatParts = new Set<HTMLElement>()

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
function screenOf(page: HTMLElement): HTMLElement | null {
  let screen: HTMLElement | null = page
  while (screen && !screen.style.display) screen = screen.parentElement
  return screen
}

/** Whoever hides the screen of this page, its layout stays. Gives the way to end that. */
export function keepLayout(page: HTMLElement): () => void {
  const screen = screenOf(page)
  if (!screen || !KEEPS_LAYOUT) return () => {}
  const follow = () => {
    const waits = screen.style.display === 'none'
    screen.toggleAttribute(WAITS, waits)
    // Nobody reaches what is hidden like this, and an inert screen is styled anew, element by element, when it is shown.
    if (waits) screen.inert = false
  }
  const observer = new MutationObserver(follow)
  observer.observe(screen, { attributes: true, attributeFilter: ['style', 'inert'] })
  follow()
  return () => observer.disconnect()
}

export function setWaits({ style }: HTMLElement, waits: boolean): void {
  if (KEEPS_LAYOUT) style.setProperty('content-visibility', waits ? 'hidden' : 'visible')
  else style.display = waits ? 'none' : 'flex'
}

/** Gives the way back, or null when the page has yet to be built. */
export function showAhead(address: string): (() => void) | null {
  const page = pages.get(address.slice(1) || HOME)
  const screen = page ? screenOf(page) : null
  if (!page || screen?.style.display !== 'none' || !screen.parentElement) return null
  const isHome = page === pages.get(HOME)
  const body = page.closest<HTMLElement>(`[data-testid=${FRAME_BODY}]`)
  const footer = document.querySelector<HTMLElement>(`[data-testid=${FRAME_FOOTER}]`)
  const screens = Array.from(screen.parentElement.children).filter(other => other instanceof HTMLElement)
  const before = [body, ...screens, ...chatParts].map(
    element => [element, element?.style.cssText ?? ''] as const,
  )

  // The frame lets the chat home run under the tab bar, and ends a place above it.
  if (body) body.style.paddingBottom = isHome || !footer ? '' : `${footer.offsetHeight}px`
  for (const other of screens) other.style.display = other === screen ? 'flex' : 'none'
  for (const part of chatParts) setWaits(part, !isHome)

  return () => {
    for (const [element, styles] of before) if (element) element.style.cssText = styles
  }
}
