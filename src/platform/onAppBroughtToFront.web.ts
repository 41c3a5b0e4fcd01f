// In a browser, another site may have just led the user to this page, for example with a link. So the listener is also
// called when the page opens, unless the app itself has opened it.

/**
 * Whether the app was in this tab before and has opened this page. Always false in older browsers, which don't report
 * this.
 */
const wasOpenedByApp = () => window.opener === null && Boolean(window.navigation?.activation?.from)

export function onAppBroughtToFront(listener: () => void): () => void {
  if (typeof window === 'undefined') return () => {}
  if (!wasOpenedByApp()) {
    listener()
    // Call the listener again after the first frame, because browsers don't report touches that come earlier.
    requestAnimationFrame(() => requestAnimationFrame(listener))
  }
  const onVisibilityChange = () => document.visibilityState === 'visible' && listener()
  // A page from the browser's back/forward cache is shown before its state becomes "visible".
  const onPageShow = ({ persisted }: PageTransitionEvent) => persisted && listener()
  window.addEventListener('pageshow', onPageShow)
  document.addEventListener('visibilitychange', onVisibilityChange)
  const stopWatchingWindows = onCoveringWindowClosed(listener)
  return () => {
    stopWatchingWindows()
    window.removeEventListener('pageshow', onPageShow)
    document.removeEventListener('visibilitychange', onVisibilityChange)
  }
}

/**
 * If a small window disappears under the mouse, the next press may still be meant for that window. This applies within
 * this time and distance, which are the same in `src/ui/consent/accidentalTapFilter.ts`.
 */
const MAX_PRESS_DELAY_MS = 1500
const MAX_PRESS_DISTANCE = 64
/** A fast mouse that comes from outside may first be reported this far inside the page. */
const EDGE_WIDTH = 32

/**
 * Detects that a small window in front of the page was closed or moved away. The mouse then appears in the middle of
 * the page, instead of entering at its edge.
 */
function onCoveringWindowClosed(listener: () => void): () => void {
  const controller = new AbortController()
  const captureOptions = { capture: true, signal: controller.signal }
  const isSoon = (event: Event, { timeStamp }: Event) => event.timeStamp - timeStamp < MAX_PRESS_DELAY_MS
  let hadLostFocus = !document.hasFocus()
  let isMouseOutside = hadLostFocus
  let mouseEntry: PointerEvent | null = null

  const onPointerOut = ({ pointerType, relatedTarget }: PointerEvent) => {
    if (pointerType === 'mouse' && !relatedTarget) isMouseOutside = true
  }
  const onPointerOver = (event: PointerEvent) => {
    if (event.pointerType !== 'mouse' || !isMouseOutside) return
    isMouseOutside = false
    const { x, y } = event
    if (hadLostFocus && Math.min(x, y, innerWidth - x, innerHeight - y) > EDGE_WIDTH) mouseEntry = event
  }
  const onPointerDown = (event: PointerEvent) => {
    if (
      mouseEntry &&
      isSoon(event, mouseEntry) &&
      Math.hypot(event.x - mouseEntry.x, event.y - mouseEntry.y) < MAX_PRESS_DISTANCE
    )
      listener()
    mouseEntry = null
    hadLostFocus = false
  }
  // `blur` is also sent when an iframe in the page gets the focus.
  const onBlur = () => {
    hadLostFocus = !document.hasFocus()
  }
  window.addEventListener('pointerout', onPointerOut, captureOptions)
  window.addEventListener('pointerover', onPointerOver, captureOptions)
  window.addEventListener('pointerdown', onPointerDown, captureOptions)
  window.addEventListener('blur', onBlur, captureOptions)
  return () => controller.abort()
}
