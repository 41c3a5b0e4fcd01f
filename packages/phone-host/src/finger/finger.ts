// A finger on the display, and others that join it.
import { setTimeout as rest } from 'node:timers/promises'
import type { Host } from '../host.ts'
import { pressNative } from '../views/nativeViews.ts'
import type { ViewNode } from '../views/view.ts'

/**
 * Plays touches on the simulated display, both to the gesture recognizer and as touch events to
 * the views. A touch starts with `down`, may go on with `moveTo`, and ends with `up`, while
 * `press` and `drag` run the whole sequence. Calling `down` again before `up` adds another finger,
 * but gestures and movement follow the first one. Once a gesture takes the touch over, the views
 * get a cancel event and no end event later.
 */
export type Point = readonly [x: number, y: number]

const FRAME_MS = 16
/**
 * A movement therefore takes at least 12 × 16 = 192 ms.
 */
const STEPS = 12

interface Touch {
  /** What it went down on. */
  node: ViewNode
  id: number
  at: Point
  /** The views hear of it. */
  isTold: boolean
}

export class Finger {
  private readonly host: Host
  private count = 0
  /** The finger, and who joined it. */
  private touches: Touch[] = []
  private upAt = 0
  /**
   * How many milliseconds to subtract from the time of an event. It differs from 0 only during
   * `pressAgain`.
   */
  private toldLateBy = 0

  constructor(host: Host) {
    this.host = host
  }

  async press(at: Point, ms = 30): Promise<void> {
    this.down(at)
    await rest(ms)
    // Read before `up`, which empties the list.
    const pressed = this.touches[0]?.node.family
    await this.up()
    if (pressed) pressNative(this.host, pressed)
  }

  /** So soon after the last one, however late a busy app lets it be played: phones say when a finger was there. */
  async pressAgain(at: Point, afterMs: number): Promise<void> {
    await rest(afterMs)
    // If the press was due 100 ms after the last one but 130 ms have passed, its events are dated
    // 30 ms back. `upAt` is set before the pause at the end of `up`, so that pause is included.
    this.toldLateBy = performance.now() - this.upAt - afterMs
    await this.press(at)
    this.toldLateBy = 0
  }

  async drag(from: Point, to: Point): Promise<void> {
    this.down(from)
    await this.moveTo(to)
    await this.up()
  }

  down([x, y]: Point): void {
    const node = this.host.views.hit(x, y)
    if (!node) throw new Error(`There is nothing to touch at ${x}, ${y}.`)
    // The ids run from 0 to 9 and then start again.
    const touch: Touch = { node, id: this.count++ % 10, at: [x, y], isTold: true }
    // Must come before `tell`, which builds the list of current touches from this array.
    this.touches.push(touch)
    // Gestures are played for one finger.
    if (this.touches.length === 1) this.host.gestures.down(node, { x, y })
    this.tell('topTouchStart', touch)
  }

  async moveTo(to: Point): Promise<void> {
    const [touch] = this.touches
    if (!touch) throw new Error('No finger is on the display.')
    const from = touch.at
    for (let step = 1; step <= STEPS; step++) {
      await rest(FRAME_MS)
      // Calculated from the starting point, not from the last step: going from 0 to 120 advances
      // by 10 each time.
      const x = from[0] + ((to[0] - from[0]) * step) / STEPS
      const y = from[1] + ((to[1] - from[1]) * step) / STEPS
      touch.at = [x, y]
      const isTaken = this.host.gestures.move({ x, y })
      if (!isTaken) this.tell('topTouchMove', touch)
      else this.end('topTouchCancel', touch)
    }
  }

  async up(): Promise<void> {
    // The finger that joined last is lifted first, and its event still lists the others as
    // touching.
    for (const touch of this.touches.toReversed()) this.end('topTouchEnd', touch)
    this.touches = []
    this.upAt = performance.now()
    this.host.gestures.up()
    await rest(FRAME_MS)
  }

  private end(type: string, touch: Touch): void {
    // Keeps a touch from being ended twice, for example by `up` after a cancel.
    if (!touch.isTold) return
    // Cleared before the event is sent, so the touch appears in `changedTouches` but no longer in
    // `touches`.
    touch.isTold = false
    this.tell(type, touch)
  }

  private tell(type: string, changed: Touch): void {
    const { views } = this.host
    const { family } = changed.node
    // `locationX` and `locationY` are measured from the touched view, and `pageX` and `pageY` from
    // `corner`. A view without a place counts as lying at 0, 0.
    const origin = (family.node && views.place(family.node)) ?? { x: 0, y: 0 }
    const corner = views.corner(changed.node)
    const told = ({ id: identifier, at: [x, y], node }: Touch) => ({
      identifier,
      pageX: x - corner.x,
      pageY: y - corner.y,
      screenX: x,
      screenY: y,
      locationX: x - origin.x,
      locationY: y - origin.y,
      force: 1,
      target: node.family.tag,
      timestamp: performance.now() - this.toldLateBy,
    })
    const touches = this.touches.filter(({ isTold }) => isTold).map(told)
    const touch = told(changed)
    views.tell(family, type, { ...touch, touches, targetTouches: touches, changedTouches: [touch] })
  }
}
