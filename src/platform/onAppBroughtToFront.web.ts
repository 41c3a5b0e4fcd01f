// In a browser any page may have stood here before, and have led here in whatever way: by a link, back from where it was
// opened, by closing itself. Only what the app itself went on to was asked for.

/** The app stood here until this page took its place. Older browsers can't tell: there the finger rests after a reload, too. */
const wasOpenedByApp = () => window.opener === null && Boolean(window.navigation?.activation?.from)

export function onAppBroughtToFront(listener: () => void): () => void {
  if (typeof window === 'undefined') return () => {}
  if (!wasOpenedByApp()) {
    listener()
    // However long that takes: a browser tells of no finger that comes before the first picture.
    requestAnimationFrame(() => requestAnimationFrame(listener))
  }
  const shown = () => document.visibilityState === 'visible' && listener()
  // One that the browser kept is shown before it is said to be visible.
  const restored = ({ persisted }: PageTransitionEvent) => persisted && listener()
  window.addEventListener('pageshow', restored)
  document.addEventListener('visibilitychange', shown)
  const stopUncovered = onSmallWindowGone(listener)
  return () => {
    stopUncovered()
    window.removeEventListener('pageshow', restored)
    document.removeEventListener('visibilitychange', shown)
  }
}

/** As long as a finger has to rest, and as near as it means one place. */
const MAX_PRESS_DELAY_MS = 1500
const MAX_PRESS_DISTANCE = 64
/** A mouse on its way is first noticed a bit further in. */
const EDGE_WIDTH = 32

/**
 * A small window may lie over the page, and close or move away. The page isn't told, but then the mouse hasn't come to it
 * over its edge.
 */
function onSmallWindowGone(listener: () => void): () => void {
  const controller = new AbortController()
  const early = { capture: true, signal: controller.signal }
  const isSoon = (event: Event, { timeStamp }: Event) => event.timeStamp - timeStamp < MAX_PRESS_DELAY_MS
  let hadLostFocus = !document.hasFocus()
  let isMouseOutside = hadLostFocus
  let mouseEntry: PointerEvent | null = null

  const out = ({ pointerType, relatedTarget }: PointerEvent) => {
    if (pointerType === 'mouse' && !relatedTarget) isMouseOutside = true
  }
  const over = (event: PointerEvent) => {
    if (event.pointerType !== 'mouse' || !isMouseOutside) return
    isMouseOutside = false
    const { x, y } = event
    if (hadLostFocus && Math.min(x, y, innerWidth - x, innerHeight - y) > EDGE_WIDTH) mouseEntry = event
  }
  const down = (event: PointerEvent) => {
    if (
      mouseEntry &&
      isSoon(event, mouseEntry) &&
      Math.hypot(event.x - mouseEntry.x, event.y - mouseEntry.y) < MAX_PRESS_DISTANCE
    )
      listener()
    mouseEntry = null
    hadLostFocus = false
  }
  // A frame within the page takes the focus from it, too.
  const blur = () => {
    hadLostFocus = !document.hasFocus()
  }
  window.addEventListener('pointerout', out, early)
  window.addEventListener('pointerover', over, early)
  window.addEventListener('pointerdown', down, early)
  window.addEventListener('blur', blur, early)
  return () => controller.abort()
}
