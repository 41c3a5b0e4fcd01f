// Drags in a browser: which touch becomes one, how it is followed, and how fast it was let go.
import type { Pan, PanReach } from './pan'

type Axis = Pan['axis']
type Place = Pick<PointerEvent, 'x' | 'y' | 'timeStamp'>

/**
 * A browser keeps the first points of a touch to itself, so its first news may be past both limits: then the longer
 * way counts.
 */
export function reaches(along: number, across: number, limits: PanReach): boolean | null {
  const [far, aside] = [Math.abs(along), Math.abs(across)]
  if (aside > limits.across && aside >= far) return false
  return far > limits.along && far > aside ? true : null
}

/** A finger that rested so long before it was lifted has no speed left. */
const MOMENT_MS = 80

/** Points per second over the last moment. */
export function speedOf(trail: readonly Place[], axis: Axis): number {
  const [first, last] = [trail[0], trail.at(-1)]
  if (!first || !last || first.timeStamp === last.timeStamp) return 0
  // Between two pieces of news the pointer stayed where it was.
  const before = trail.findLast(({ timeStamp }) => timeStamp <= last.timeStamp - MOMENT_MS) ?? first
  return ((last[axis] - before[axis]) / Math.min(MOMENT_MS, last.timeStamp - before.timeStamp)) * 1000
}

/** Tells of the drags that begin in the area, until the returned function is called. */
export function watchDrags(area: HTMLElement, current: () => Pan): () => void {
  let forget = () => {}
  const touched = (touch: PointerEvent) => {
    const { enabled, begins } = current()
    if (!enabled || !touch.isPrimary || touch.button !== 0) return
    const { x, y, pointerType } = touch
    if ('mayBegin' in begins && !begins.mayBegin({ x, y, byMouse: pointerType === 'mouse' })) return
    forget()
    forget = follow(touch, area, current)
  }
  area.addEventListener('pointerdown', touched)
  return () => {
    forget()
    area.removeEventListener('pointerdown', touched)
  }
}

/** Touches that became drags. Each moves one thing: the innermost that takes it. */
const taken = new WeakSet<PointerEvent>()

const NEWS = ['pointermove', 'pointerup', 'pointercancel'] as const

function follow(touch: PointerEvent, area: HTMLElement, current: () => Pan): () => void {
  let isHeard = true
  const trail: Place[] = [touch]
  let start: Place | null = null

  const becomesDrag = (now: Place) => {
    if (taken.has(touch)) return false
    const { axis, begins } = current()
    const [dx, dy] = [now.x - touch.x, now.y - touch.y]
    const [along, across] = axis === 'x' ? [dx, dy] : [dy, dx]
    const drag = 'isDrag' in begins ? begins.isDrag(dx, dy) : reaches(along, across, begins)
    return drag && !(axis === 'x' && touch.pointerType !== 'mouse' && movesSideways(touch.target, area))
  }
  const moved = (event: PointerEvent) => {
    const { axis, onStart, onMove } = current()
    trail.push(event)
    if (start) return onMove?.(event[axis] - start[axis])
    const drag = becomesDrag(event)
    if (drag === false) stop()
    if (!drag) return
    taken.add(touch)
    start = event
    // Code that fits would scroll sideways all the same, by nothing, and the browser keep the finger for it.
    window.addEventListener('touchmove', leaveToUs, { passive: false })
    // From here on no button below hears of it.
    area.setPointerCapture(event.pointerId)
    onStart?.()
  }
  const ended = (event: PointerEvent) => {
    stop()
    if (!start) return
    const { enabled, axis, onEnd, onLost } = current()
    if (!enabled || event.type !== 'pointerup') return onLost?.()
    trail.push(event)
    swallowClick()
    onEnd(event[axis] - start[axis], speedOf(trail, axis))
  }
  const hear = (event: PointerEvent) => {
    if (event.pointerId !== touch.pointerId) return
    // A mouse may have been let go where the page couldn't hear it.
    if (event.type === 'pointermove' && event.buttons > 0 && current().enabled) moved(event)
    else ended(event)
  }
  // Every touch of the page comes by here, also one that sends a message: no more is set up than it takes.
  for (const type of NEWS) window.addEventListener(type, hear, true)
  const stop = () => {
    isHeard = false
    for (const type of NEWS) window.removeEventListener(type, hear, true)
    if (start) window.removeEventListener('touchmove', leaveToUs)
  }
  return () => {
    if (!isHeard) return
    stop()
    // Nobody told how it ended: what was dragged would stay where it is.
    if (start) current().onLost?.()
  }
}

function leaveToUs(event: TouchEvent): void {
  if (event.cancelable) event.preventDefault()
}

/** The browser scrolls there, or moves the caret: it is about to take the touch back, and what was dragged would jump. */
function movesSideways(touched: EventTarget | null, area: HTMLElement): boolean {
  if (touched instanceof HTMLTextAreaElement && touched.value) return true
  for (let at = touched as Element | null; at && at !== area; at = at.parentElement) {
    if (at.scrollWidth > at.clientWidth + 1 && /auto|scroll/.test(getComputedStyle(at).overflowX)) return true
  }
  return false
}

/** Browsers click when a mouse is let go, however far it went. */
export function swallowClick(): void {
  const clicked = (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
  }
  window.addEventListener('click', clicked, { capture: true, once: true })
  setTimeout(() => window.removeEventListener('click', clicked, { capture: true }), 0)
}
