// Shows a page of the tab bar in the moment of the tap, if it stands already: the router, which has the whole app to go
// through, follows once it is seen.
import { FRAME_BODY, FRAME_FOOTER, HOME } from '../frame/frameNames'
import { screenOf, setWaits } from './waitingLayout.web'

export const pages = new Map<string, HTMLElement>()
/** What the frame draws over a page, and the page's name. */
export const frameParts = new Map<HTMLElement, string>()

/** Gives the way back, or null when the page has yet to be built. */
export function showAhead(address: string): (() => void) | null {
  const name = address.slice(1) || HOME
  const page = pages.get(name)
  const screen = page ? screenOf(page) : null
  if (!page || screen?.style.display !== 'none' || !screen.parentElement) return null
  const body = page.closest<HTMLElement>(`[data-testid=${FRAME_BODY}]`)
  const footer = document.querySelector<HTMLElement>(`[data-testid=${FRAME_FOOTER}]`)
  const screens = Array.from(screen.parentElement.children).filter(other => other instanceof HTMLElement)
  const before = [body, ...screens, ...frameParts.keys()].map(
    element => [element, element?.style.cssText ?? ''] as const,
  )

  // The frame lets a page for which it draws run under the tab bar, and ends another above it.
  const runsUnder = Array.from(frameParts.values()).includes(name)
  if (body) body.style.paddingBottom = runsUnder || !footer ? '' : `${footer.offsetHeight}px`
  for (const other of screens) other.style.display = other === screen ? 'flex' : 'none'
  for (const [part, owner] of frameParts) setWaits(part, owner !== name)

  return () => {
    for (const [element, styles] of before) if (element) element.style.cssText = styles
  }
}
