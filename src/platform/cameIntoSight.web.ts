// In a browser any page may have stood here before, and have led here in whatever way: by a link, back from where it was
// opened, by closing itself. Only what the app itself went on to was asked for.

/** The app stood here until this page took its place. Older browsers can't tell: there the finger rests after a reload, too. */
const isOwnNext = () => window.opener === null && Boolean(window.navigation?.activation?.from)

export function onCameIntoSight(listener: () => void): () => void {
  if (typeof window === 'undefined') return () => {}
  if (!isOwnNext()) {
    listener()
    // However long that takes: a browser tells of no finger that comes before the first picture.
    requestAnimationFrame(() => requestAnimationFrame(listener))
  }
  const shown = () => document.visibilityState === 'visible' && listener()
  // One that the browser kept is shown before it is said to be visible.
  const restored = ({ persisted }: PageTransitionEvent) => persisted && listener()
  window.addEventListener('pageshow', restored)
  document.addEventListener('visibilitychange', shown)
  const stopUncovered = onUncovered(listener)
  return () => {
    stopUncovered()
    window.removeEventListener('pageshow', restored)
    document.removeEventListener('visibilitychange', shown)
  }
}

/** As long as a finger has to rest, and as near as it means one place. */
const SOON_MS = 1500
const SAME_PLACE = 64
/** A mouse on its way is first noticed a bit further in. */
const EDGE = 32

/**
 * A small window may lie over the page, and close or move away. The page isn't told, but then the mouse hasn't come to it
 * over its edge.
 */
function onUncovered(listener: () => void): () => void {
  const heard = new AbortController()
  const early = { capture: true, signal: heard.signal }
  const isSoon = (event: Event, { timeStamp }: Event) => event.timeStamp - timeStamp < SOON_MS
  let isElsewhere = !document.hasFocus()
  let isOutside = isElsewhere
  let came: PointerEvent | null = null

  const out = ({ pointerType, relatedTarget }: PointerEvent) => {
    if (pointerType === 'mouse' && !relatedTarget) isOutside = true
  }
  const over = (event: PointerEvent) => {
    if (event.pointerType !== 'mouse' || !isOutside) return
    isOutside = false
    const { x, y } = event
    if (isElsewhere && Math.min(x, y, innerWidth - x, innerHeight - y) > EDGE) came = event
  }
  const down = (event: PointerEvent) => {
    if (came && isSoon(event, came) && Math.hypot(event.x - came.x, event.y - came.y) < SAME_PLACE) listener()
    came = null
    isElsewhere = false
  }
  // A frame within the page takes the focus from it, too.
  const blur = () => {
    isElsewhere = !document.hasFocus()
  }
  window.addEventListener('pointerout', out, early)
  window.addEventListener('pointerover', over, early)
  window.addEventListener('pointerdown', down, early)
  window.addEventListener('blur', blur, early)
  return () => heard.abort()
}
