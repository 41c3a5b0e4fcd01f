// One finger on the display.
import { setTimeout as rest } from 'node:timers/promises'
import type { Host } from '../host.ts'
import type { ViewNode } from '../views/view.ts'

export type Point = readonly [x: number, y: number]

const FRAME_MS = 16
const STEPS = 12

export class Finger {
  private readonly host: Host
  private touches = 0

  constructor(host: Host) {
    this.host = host
  }

  async press([x, y]: Point, ms = 30): Promise<void> {
    const { node, id } = this.down([x, y])
    await rest(ms)
    this.up(node, [x, y], id)
    await rest(FRAME_MS)
  }

  async drag(from: Point, to: Point): Promise<void> {
    const { gestures } = this.host
    const { node, id } = this.down(from)
    for (let step = 1; step <= STEPS; step++) {
      await rest(FRAME_MS)
      const x = from[0] + ((to[0] - from[0]) * step) / STEPS
      const y = from[1] + ((to[1] - from[1]) * step) / STEPS
      if (!gestures.move({ x, y })) this.tell('topTouchMove', node, [x, y], id)
    }
    this.up(node, to, id)
    await rest(FRAME_MS)
  }

  private down([x, y]: Point): { node: ViewNode; id: number } {
    const node = this.host.views.hit(x, y)
    if (!node) throw new Error(`There is nothing to touch at ${x}, ${y}.`)
    const id = this.touches++ % 10
    this.host.gestures.down(node, { x, y })
    this.tell('topTouchStart', node, [x, y], id)
    return { node, id }
  }

  private up(node: ViewNode, at: Point, id: number): void {
    this.tell('topTouchEnd', node, at, id)
    this.host.gestures.up()
  }

  private tell(type: string, { family }: ViewNode, [x, y]: Point, identifier: number): void {
    const { views } = this.host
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
