// Drags in a browser: which touch becomes one, how it is followed, and how fast it was let go.
import type { PanDistanceThresholds, PanGestureOptions } from './pan'

type Axis = PanGestureOptions['axis']
type PointerPosition = Pick<PointerEvent, 'x' | 'y' | 'timeStamp'>

/**
 * A browser keeps the first points of a touch to itself, so its first news may be past both limits: then the longer
 * way counts.
 */
export function isDragAlongAxis(
  offsetAlong: number,
  offsetAcross: number,
  thresholds: PanDistanceThresholds,
): boolean | null {
  const [alongDistance, acrossDistance] = [Math.abs(offsetAlong), Math.abs(offsetAcross)]
  if (acrossDistance > thresholds.across && acrossDistance >= alongDistance) return false
  return alongDistance > thresholds.along && alongDistance > acrossDistance ? true : null
}

/** A finger that rested so long before it was lifted has no speed left. */
const VELOCITY_WINDOW_MS = 80

/** Points per second over the last moment. */
export function pointerVelocity(positions: readonly PointerPosition[], axis: Axis): number {
  const [first, last] = [positions[0], positions.at(-1)]
  if (!first || !last || first.timeStamp === last.timeStamp) return 0
  // Between two pieces of news the pointer stayed where it was.
  const before =
    positions.findLast(({ timeStamp }) => timeStamp <= last.timeStamp - VELOCITY_WINDOW_MS) ?? first
  return (
    ((last[axis] - before[axis]) / Math.min(VELOCITY_WINDOW_MS, last.timeStamp - before.timeStamp)) * 1000
  )
}

/** Tells of the drags that begin in the area, until the returned function is called. */
export function subscribeToDrags(element: HTMLElement, getOptions: () => PanGestureOptions): () => void {
  let stopTracking = () => {}
  const onPointerDown = (touch: PointerEvent) => {
    const { enabled, activation } = getOptions()
    if (!enabled || !touch.isPrimary || touch.button !== 0) return
    const { x, y, pointerType } = touch
    if ('mayBegin' in activation && !activation.mayBegin({ x, y, byMouse: pointerType === 'mouse' })) return
    stopTracking()
    stopTracking = trackTouch(touch, element, getOptions)
  }
  element.addEventListener('pointerdown', onPointerDown)
  return () => {
    stopTracking()
    element.removeEventListener('pointerdown', onPointerDown)
  }
}

/** Touches that became drags. Each moves one thing: the innermost that takes it. */
const draggingTouches = new WeakSet<PointerEvent>()

const POINTER_EVENTS = ['pointermove', 'pointerup', 'pointercancel'] as const

function trackTouch(touch: PointerEvent, area: HTMLElement, getOptions: () => PanGestureOptions): () => void {
  let isTracking = true
  const positions: PointerPosition[] = [touch]
  let start: PointerPosition | null = null

  const checkForDrag = (now: PointerPosition) => {
    if (draggingTouches.has(touch)) return false
    const { axis, activation } = getOptions()
    const [dx, dy] = [now.x - touch.x, now.y - touch.y]
    const [along, across] = axis === 'x' ? [dx, dy] : [dy, dx]
    const drag =
      'isDrag' in activation ? activation.isDrag(dx, dy) : isDragAlongAxis(along, across, activation)
    return drag && !(axis === 'x' && touch.pointerType !== 'mouse' && usesHorizontalDrags(touch.target, area))
  }
  const trackMove = (event: PointerEvent) => {
    const { axis, onStart, onMove } = getOptions()
    positions.push(event)
    if (start) return onMove?.(event[axis] - start[axis])
    const drag = checkForDrag(event)
    if (drag === false) stop()
    if (!drag) return
    draggingTouches.add(touch)
    start = event
    // Code that fits would scroll sideways all the same, by nothing, and the browser keep the finger for it.
    window.addEventListener('touchmove', preventScrolling, { passive: false })
    // From here on no button below hears of it.
    area.setPointerCapture(event.pointerId)
    onStart?.()
  }
  const finishTouch = (event: PointerEvent) => {
    stop()
    if (!start) return
    const { enabled, axis, onEnd, onCancel } = getOptions()
    if (!enabled || event.type !== 'pointerup') return onCancel?.()
    positions.push(event)
    suppressNextClick()
    onEnd(event[axis] - start[axis], pointerVelocity(positions, axis))
  }
  const onPointerEvent = (event: PointerEvent) => {
    if (event.pointerId !== touch.pointerId) return
    // A mouse may have been let go where the page couldn't hear it.
    if (event.type === 'pointermove' && event.buttons > 0 && getOptions().enabled) trackMove(event)
    else finishTouch(event)
  }
  // Every touch of the page comes by here, also one that sends a message: no more is set up than it takes.
  for (const type of POINTER_EVENTS) window.addEventListener(type, onPointerEvent, true)
  const stop = () => {
    isTracking = false
    for (const type of POINTER_EVENTS) window.removeEventListener(type, onPointerEvent, true)
    if (start) window.removeEventListener('touchmove', preventScrolling)
  }
  return () => {
    if (!isTracking) return
    stop()
    // Nobody told how it ended: what was dragged would stay where it is.
    if (start) getOptions().onCancel?.()
  }
}

function preventScrolling(event: TouchEvent): void {
  if (event.cancelable) event.preventDefault()
}

/** The browser scrolls there, or moves the caret: it is about to take the touch back, and what was dragged would jump. */
function usesHorizontalDrags(touched: EventTarget | null, area: HTMLElement): boolean {
  if (touched instanceof HTMLTextAreaElement && touched.value) return true
  for (let at = touched as Element | null; at && at !== area; at = at.parentElement) {
    if (at.scrollWidth > at.clientWidth + 1 && /auto|scroll/.test(getComputedStyle(at).overflowX)) return true
  }
  return false
}

/** Browsers click when a mouse is let go, however far it went. */
export function suppressNextClick(): void {
  const clicked = (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
  }
  window.addEventListener('click', clicked, { capture: true, once: true })
  setTimeout(() => window.removeEventListener('click', clicked, { capture: true }), 0)
}
