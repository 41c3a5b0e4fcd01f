// Shows a page of the tab bar in the moment of the tap, if it stands already: the router, which has the whole app to go
// through, follows once it is seen.
import { screenOf, setWaits } from './keptLayout.web'

export const FRAME_BODY = 'session-body'
export const FRAME_FOOTER = 'session-persistent-footer'

/** The route of the chat home. */
export const HOME = 'index'

export const pages = new Map<string, HTMLElement>()
export const chatParts = new Set<HTMLElement>()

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
