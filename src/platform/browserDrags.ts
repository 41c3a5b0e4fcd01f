// Drags in a browser: recognizes them, tracks them, and measures their final velocity.
import type { PanDistanceThresholds, PanGestureOptions } from './pan'

type Axis = PanGestureOptions['axis']
type PointerPosition = Pick<PointerEvent, 'x' | 'y' | 'timeStamp'>

/**
 * Whether a movement is a drag along the axis. Null if it is still too short to decide. The first event may already
 * exceed both thresholds, and the longer distance then decides.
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

/**
 * The velocity is measured over the last part of a drag, which is this long. It is 0 if the finger didn't move during
 * this time.
 */
const VELOCITY_WINDOW_MS = 80

export function pointerVelocityPxPerSecond(positions: readonly PointerPosition[], axis: Axis): number {
  const [first, last] = [positions[0], positions.at(-1)]
  if (!first || !last || first.timeStamp === last.timeStamp) return 0
  // A pointer that doesn't move sends no events. So the last event before the measured time has the position at its
  // start.
  const before =
    positions.findLast(({ timeStamp }) => timeStamp <= last.timeStamp - VELOCITY_WINDOW_MS) ?? first
  return (
    ((last[axis] - before[axis]) / Math.min(VELOCITY_WINDOW_MS, last.timeStamp - before.timeStamp)) * 1000
  )
}

/** Calls the handlers of `getOptions` for drags that start in the area. Returns a function that stops this. */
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

/** Touches that have become drags. In nested areas, only the innermost one handles a drag. */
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
    // Browsers would take over a touch on a code block to scroll sideways, even if the code can't be scrolled.
    window.addEventListener('touchmove', preventScrolling, { passive: false })
    // From now on, the buttons below the pointer receive no pointer events.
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
    onEnd(event[axis] - start[axis], pointerVelocityPxPerSecond(positions, axis))
  }
  const onPointerEvent = (event: PointerEvent) => {
    if (event.pointerId !== touch.pointerId) return
    // The mouse button may have been released outside of the page, where no event is sent.
    if (event.type === 'pointermove' && event.buttons > 0 && getOptions().enabled) trackMove(event)
    else finishTouch(event)
  }
  // This runs for every touch on the page, even a tap on "Send", so keep it short.
  for (const type of POINTER_EVENTS) window.addEventListener(type, onPointerEvent, true)
  const stop = () => {
    isTracking = false
    for (const type of POINTER_EVENTS) window.removeEventListener(type, onPointerEvent, true)
    if (start) window.removeEventListener('touchmove', preventScrolling)
  }
  return () => {
    if (!isTracking) return
    stop()
    // Cancel the drag, because its end won't be reported any more. Otherwise, the dragged view would stay where it is.
    if (start) getOptions().onCancel?.()
  }
}

function preventScrolling(event: TouchEvent): void {
  if (event.cancelable) event.preventDefault()
}

/**
 * Whether the browser itself uses horizontal drags on this element, to scroll or to move the text cursor. It would take
 * over the touch, and the dragged view would jump back.
 */
function usesHorizontalDrags(touched: EventTarget | null, area: HTMLElement): boolean {
  if (touched instanceof HTMLTextAreaElement && touched.value) return true
  for (let at = touched as Element | null; at && at !== area; at = at.parentElement) {
    if (at.scrollWidth > at.clientWidth + 1 && /auto|scroll/.test(getComputedStyle(at).overflowX)) return true
  }
  return false
}

/** Ignores the click that browsers send at the end of a drag, when the mouse button is released. */
export function suppressNextClick(): void {
  const clicked = (event: MouseEvent) => {
    event.preventDefault()
    event.stopPropagation()
  }
  window.addEventListener('click', clicked, { capture: true, once: true })
  setTimeout(() => window.removeEventListener('click', clicked, { capture: true }), 0)
}
