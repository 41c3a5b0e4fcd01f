// Shows a page of the tab bar in the moment of the tap, if it stands already: the router, which has the whole app to go
// through, follows once it is seen.

export const FRAME_BODY = 'session-body'
export const FRAME_FOOTER = 'session-persistent-footer'

/** The route of the chat home. */
export const HOME = 'index'

/** How the parts of the frame that belong to the chat home lie in it, when they are shown. */
export const CHAT_PART = 'contents'

export const pages = new Map<string, HTMLElement>()
export const chatParts = new Set<HTMLElement>()

/** Gives the way back, or null when the page has yet to be built. */
export function showAhead(address: string): (() => void) | null {
  const page = pages.get(address.slice(1) || HOME)
  let screen = page?.parentElement
  while (screen && screen.style.display !== 'none') screen = screen.parentElement
  if (!page || !screen?.parentElement) return null
  const before: (() => void)[] = []
  const change = (element: Element | null, display: string) => {
    if (!(element instanceof HTMLElement)) return
    const { style } = element
    const [was, priority] = [style.display, style.getPropertyPriority('display')]
    before.push(() => style.setProperty('display', was, priority))
    show(element, display)
  }
  const isHome = page === pages.get(HOME)
  const body = page.closest<HTMLElement>(`[data-testid=${FRAME_BODY}]`)
  const padding = body?.style.paddingBottom ?? ''
  const footer = document.querySelector<HTMLElement>(`[data-testid=${FRAME_FOOTER}]`)
  // The frame lets the chat home run under the tab bar, and ends a place above it.
  const room = isHome || !footer ? '' : `${footer.offsetHeight}px`
  body?.style.setProperty('padding-bottom', room)
  before.push(() => body?.style.setProperty('padding-bottom', padding))
  for (const other of screen.parentElement.children) change(other, other === screen ? 'flex' : 'none')
  for (const part of chatParts) {
    change(part, isHome ? CHAT_PART : 'none')
    if (isHome) for (const piece of part.children) change(piece, '')
  }
  return () => {
    for (const undo of before) undo()
  }
}

/** What waits is hidden with priority. */
export function show({ style }: HTMLElement, display: string): void {
  style.removeProperty('display')
  style.display = display
}
