// Shows a tab's page right after the tap, if the page is still mounted. The router has to update the whole app, so it
// follows after the next paint.
import { HOME_ROUTE_NAME, SESSION_BODY_TEST_ID, SESSION_FOOTER_TEST_ID } from '../frame/frameNames'
import { findRouterScreenElement, setElementHidden } from './hiddenPageLayout.web'

export const pageElementsByName = new Map<string, HTMLElement>()
/** Elements that the frame shows over the pages, with the name of their page. */
export const pageNamesByOverlay = new Map<HTMLElement, string>()

/** Shows a page at once. Returns a function that restores the previous page, or null if the page isn't mounted yet. */
export function showTabPageBeforeNavigation(path: string): (() => void) | null {
  const name = path.slice(1) || HOME_ROUTE_NAME
  const page = pageElementsByName.get(name)
  const screen = page ? findRouterScreenElement(page) : null
  if (!page || screen?.style.display !== 'none' || !screen.parentElement) return null
  const body = page.closest<HTMLElement>(`[data-testid=${SESSION_BODY_TEST_ID}]`)
  const footer = document.querySelector<HTMLElement>(`[data-testid=${SESSION_FOOTER_TEST_ID}]`)
  const screens = Array.from(screen.parentElement.children).filter(other => other instanceof HTMLElement)
  const previousStyles = [body, ...screens, ...pageNamesByOverlay.keys()].map(
    element => [element, element?.style.cssText ?? ''] as const,
  )

  // Pages with their own parts in the frame, such as a header, extend behind the tab bar. All other pages end above it.
  const extendsBehindTabBar = Array.from(pageNamesByOverlay.values()).includes(name)
  if (body) body.style.paddingBottom = extendsBehindTabBar || !footer ? '' : `${footer.offsetHeight}px`
  for (const other of screens) other.style.display = other === screen ? 'flex' : 'none'
  for (const [overlay, pageName] of pageNamesByOverlay) setElementHidden(overlay, pageName !== name)

  return () => {
    for (const [element, styles] of previousStyles) if (element) element.style.cssText = styles
  }
}
