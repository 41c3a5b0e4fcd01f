// Shows a page of the tab bar in the moment of the tap, if it stands already: the router, which has the whole app to go
// through, follows once it is seen.
import { FRAME_BODY_TEST_ID, FRAME_FOOTER_TEST_ID, HOME_ROUTE_NAME } from '../frame/frameNames'
import { findRouterScreenElement, setElementHidden } from './preserveLayout.web'

export const pageElementsByName = new Map<string, HTMLElement>()
/** What the frame draws over a page, and the page's name. */
export const pageNamesByFramePart = new Map<HTMLElement, string>()

/** Gives the way back, or null when the page has yet to be built. */
export function showPageBeforeNavigation(path: string): (() => void) | null {
  const name = path.slice(1) || HOME_ROUTE_NAME
  const page = pageElementsByName.get(name)
  const screen = page ? findRouterScreenElement(page) : null
  if (!page || screen?.style.display !== 'none' || !screen.parentElement) return null
  const body = page.closest<HTMLElement>(`[data-testid=${FRAME_BODY_TEST_ID}]`)
  const footer = document.querySelector<HTMLElement>(`[data-testid=${FRAME_FOOTER_TEST_ID}]`)
  const screens = Array.from(screen.parentElement.children).filter(other => other instanceof HTMLElement)
  const previousStyles = [body, ...screens, ...pageNamesByFramePart.keys()].map(
    element => [element, element?.style.cssText ?? ''] as const,
  )

  // The frame lets a page for which it draws run under the tab bar, and ends another above it.
  const runsUnder = Array.from(pageNamesByFramePart.values()).includes(name)
  if (body) body.style.paddingBottom = runsUnder || !footer ? '' : `${footer.offsetHeight}px`
  for (const other of screens) other.style.display = other === screen ? 'flex' : 'none'
  for (const [part, owner] of pageNamesByFramePart) setElementHidden(part, owner !== name)

  return () => {
    for (const [element, styles] of previousStyles) if (element) element.style.cssText = styles
  }
}
