// One finger on the display.
import { setTimeout as rest } from 'node:timers/promises'
import type { Host } from '../host.ts'
import { pressNative } from '../views/nativeViews.ts'
import type { ViewNode } from '../views/view.ts'

export type Point = readonly [x: number, y: number]

const FRAME_MS = 16
const STEPS = 12

export class Finger {
  private readonly host: Host
  private touches = 0
  /** What it went down on, and where it is now. */
  private held: { node: ViewNode; id: number; at: Point } | null = null

  constructor(host: Host) {
    this.host = host
  }

  async press(at: Point, ms = 30): Promise<void> {
    this.down(at)
    await rest(ms)
    const pressed = this.held?.node.family
    await this.up()
    if (pressed) pressNative(this.host, pressed)
  }

  async drag(from: Point, to: Point): Promise<void> {
    this.down(from)
    await this.moveTo(to)
    await this.up()
  }

  down([x, y]: Point): void {
    const node = this.host.views.hit(x, y)
    if (!node) throw new Error(`There is nothing to touch at ${x}, ${y}.`)
    this.held = { node, id: this.touches++ % 10, at: [x, y] }
    this.host.gestures.down(node, { x, y })
    this.tell('topTouchStart')
  }

  async moveTo(to: Point): Promise<void> {
    const { held } = this
    if (!held) throw new Error('No finger is on the display.')
    const from = held.at
    for (let step = 1; step <= STEPS; step++) {
      await rest(FRAME_MS)
      const x = from[0] + ((to[0] - from[0]) * step) / STEPS
      const y = from[1] + ((to[1] - from[1]) * step) / STEPS
      held.at = [x, y]
      if (!this.host.gestures.move({ x, y })) this.tell('topTouchMove')
    }
  }

  async up(): Promise<void> {
    this.tell('topTouchEnd')
    this.host.gestures.up()
    this.held = null
    await rest(FRAME_MS)
  }

  private tell(type: string): void {
    if (!this.held) return
    const { views } = this.host
    const {
      node: { family },
      id: identifier,
      at: [x, y],
    } = this.held
    const origin = (family.node && views.place(family.node)) ?? { x: 0, y: 0 }
    const touch = {
      identifier,
      pageX: x,
      pageY: y,
      screenX: x,
      screenY: y,
      locationX: x - origin.x,
      locationY: y - origin.y,
      force: 1,
      target: family.tag,
      timestamp: performance.now(),
    }
    const touches = type === 'topTouchEnd' ? [] : [touch]
    views.tell(family, type, { ...touch, touches, targetTouches: touches, changedTouches: [touch] })
  }
}
