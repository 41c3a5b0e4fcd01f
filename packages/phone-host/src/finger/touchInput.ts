// Simulates one or more fingers on the display.
import { setTimeout as delay } from 'node:timers/promises'
import type { SimulatedAppHost } from '../appHost.ts'
import { toggleTappedSwitch } from '../views/nativeViewEvents.ts'
import type { ViewTreeNode } from '../views/view.ts'

export type DisplayPoint = readonly [x: number, y: number]

const FRAME_MS = 16
/**
 * With one frame before each step, a move takes at least about 192 ms.
 */
const MOVE_STEPS = 12

interface Touch {
  /** The view under the finger when the touch started. */
  node: ViewTreeNode
  id: number
  at: DisplayPoint
  /** Whether views still receive events of this touch. */
  isReported: boolean
}

/**
 * Each touch goes to the gestures and, as touch events, to the view it started on, until a gesture
 * takes over and the view gets a cancel instead. A touch keeps its first view, wherever the finger
 * moves. Moving needs an earlier `touchDown`, and `liftAllFingers` ends all touches together.
 */
export class SimulatedTouchInput {
  private readonly host: SimulatedAppHost
  private touchCount = 0
  /** All current touches. Only the first finger can move. */
  private touches: Touch[] = []
  private liftedAt = 0
  /**
   * How far event timestamps are set back; zero except during `touchAgainAt`.
   */
  private eventDelayMs = 0

  constructor(host: SimulatedAppHost) {
    this.host = host
  }

  async touchAt(at: DisplayPoint, durationMs = 30): Promise<void> {
    this.touchDown(at)
    await delay(durationMs)
    // Read before lifting, which empties the list.
    const pressed = this.touches[0]?.node.view
    await this.liftAllFingers()
    if (pressed) toggleTappedSwitch(this.host, pressed)
  }

  /**
   * Presses again `msAfterLastTouch` after the last touch. If the app is busy, the press comes too late, but its events contain
   * the intended time.
   */
  async touchAgainAt(at: DisplayPoint, msAfterLastTouch: number): Promise<void> {
    await delay(msAfterLastTouch)
    // The time by which the press is late. If 100 ms were asked for and 130 have passed since the
    // lift, events are dated 30 ms back.
    this.eventDelayMs = performance.now() - this.liftedAt - msAfterLastTouch
    await this.touchAt(at)
    this.eventDelayMs = 0
  }

  async drag(from: DisplayPoint, to: DisplayPoint): Promise<void> {
    this.touchDown(from)
    await this.moveFingerTo(to)
    await this.liftAllFingers()
  }

  touchDown([x, y]: DisplayPoint): void {
    const node = this.host.views.findTouchedView(x, y)
    if (!node) throw new Error(`There is nothing to touch at ${x}, ${y}.`)
    // Identifiers run from 0 to 9 and then start again.
    const touch: Touch = { node, id: this.touchCount++ % 10, at: [x, y], isReported: true }
    // Added before the event is sent, so that the event lists this finger among its touches.
    this.touches.push(touch)
    // Gestures are simulated for one finger only.
    if (this.touches.length === 1) this.host.gestures.startTouch(node, { x, y })
    this.dispatchTouchEvent('topTouchStart', touch)
  }

  async moveFingerTo(to: DisplayPoint): Promise<void> {
    const [touch] = this.touches
    if (!touch) throw new Error('No finger is on the display.')
    const from = touch.at
    for (let step = 1; step <= MOVE_STEPS; step++) {
      await delay(FRAME_MS)
      // Steps are counted from the starting point, so the last one lands on the target. From 0 to
      // 120, step 3 is at 30.
      const x = from[0] + ((to[0] - from[0]) * step) / MOVE_STEPS
      const y = from[1] + ((to[1] - from[1]) * step) / MOVE_STEPS
      touch.at = [x, y]
      const isGestureActive = this.host.gestures.moveTouchTo({ x, y })
      if (!isGestureActive) this.dispatchTouchEvent('topTouchMove', touch)
      else this.endTouch('topTouchCancel', touch)
    }
  }

  async liftAllFingers(): Promise<void> {
    // The last finger down lifts first, and each event still lists the fingers that remain.
    for (const touch of this.touches.toReversed()) this.endTouch('topTouchEnd', touch)
    this.touches = []
    // Taken before the frame of waiting below, so `touchAgainAt` counts that frame as part of the
    // time passed.
    this.liftedAt = performance.now()
    this.host.gestures.finishTouch()
    await delay(FRAME_MS)
  }

  private endTouch(eventType: string, touch: Touch): void {
    if (!touch.isReported) return
    // Cleared before sending, so the touch is missing from `touches` and appears only as the
    // changed one. It also keeps a cancelled touch from sending an end later.
    touch.isReported = false
    this.dispatchTouchEvent(eventType, touch)
  }

  private dispatchTouchEvent(eventType: string, changed: Touch): void {
    const { views } = this.host
    const { view } = changed.node
    const viewPosition = (view.node && views.boundsOnDisplay(view.node)) ?? { x: 0, y: 0 }
    const coordinateOrigin = views.coordinateOriginOf(changed.node)
    const toNativeTouch = ({ id: identifier, at: [x, y], node }: Touch) => ({
      identifier,
      pageX: x - coordinateOrigin.x,
      pageY: y - coordinateOrigin.y,
      screenX: x,
      screenY: y,
      locationX: x - viewPosition.x,
      locationY: y - viewPosition.y,
      force: 1,
      target: node.view.tag,
      timestamp: performance.now() - this.eventDelayMs,
    })
    const touches = this.touches.filter(({ isReported }) => isReported).map(toNativeTouch)
    const touch = toNativeTouch(changed)
    views.dispatchEvent(view, eventType, {
      ...touch,
      touches,
      targetTouches: touches,
      changedTouches: [touch],
    })
  }
}
