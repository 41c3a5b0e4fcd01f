// The native side of the renderer: which views there are, where they stand, and what happens to them.
import Yoga from 'yoga-layout'
import type { Foreign } from '../engine/engine.ts'
import type { Host } from '../host.ts'
import { build, type Placed } from './layout.ts'
import { tellOfItself } from './nativeViews.ts'
import {
  type Box,
  type Family,
  isModal,
  isText,
  isWindow,
  type Props,
  propsOf,
  type ViewNode,
} from './view.ts'
import { findBuried } from './voiceOver.ts'

/** Where a view is on the display, and in its parent. */
export interface Place extends Box {
  dx: number
  dy: number
}

const URGENT = /Touch(Start|End|Cancel)|Click|Change$|Submit|Focus|Blur|KeyPress/
const [DISCRETE, DEFAULT] = [1, 16]
/** Props that move nothing but the view itself. */
const PAINT_ONLY = /^(transform|opacity|zIndex|shadow.*|.*[cC]olor)$/

function merged(before: Props, change: Props | undefined): Props {
  const after = { ...before, ...change }
  for (const key of Object.keys(after)) if (after[key] === null || after[key] === undefined) delete after[key]
  return after
}

function shift(props: Props): [x: number, y: number] {
  let [x, y] = [0, 0]
  for (const step of typeof props.transform === 'object' ? Array.from<Foreign>(props.transform ?? []) : []) {
    x += Number(step.translateX ?? step.translate?.[0] ?? 0) || 0
    y += Number(step.translateY ?? step.translate?.[1] ?? 0) || 0
  }
  return [x, y]
}

export class ViewTree {
  /** Every view on the display. */
  live = new Set<Family>()
  priority = DEFAULT
  /** When the app last drew something new. */
  drawnAt = performance.now()
  private readonly host: Host
  /** In the order in which they opened. */
  private windows: Family[] = []
  private readonly roots = new Map<number, ViewNode[]>()
  private readonly nodes = new WeakMap<object, ViewNode>()
  private isStale = false
  private handler: (instance: Foreign, type: string, event: Foreign) => void = () => {}

  constructor(host: Host) {
    this.host = host
  }

  /** The app holds nodes by empty objects of its own. */
  wrap(node: ViewNode): Foreign {
    const name = new this.host.app.global.Object()
    this.nodes.set(name, node)
    return name
  }

  nodeOf(name: object): ViewNode {
    const node = this.nodes.get(name)
    if (!node) throw new TypeError(`Not a view: ${String(name)}`)
    return node
  }

  /** A copy of an app's object stands for the same view. */
  alias(copy: object, original: object): void {
    const node = this.nodes.get(original)
    if (node) this.nodes.set(copy, node)
  }

  create(tag: number, viewName: string, _root: number, props: Props, instance: Foreign): Foreign {
    const family: Family = {
      tag,
      viewName,
      instance,
      parent: null,
      node: null,
      layout: null,
      isNewlyPlaced: false,
      animated: {},
      spokenValue: '',
      typed: 0,
    }
    return this.wrap({ family, props: merged({}, props), children: [] })
  }

  clone(name: object, change?: Props, children?: Foreign): Foreign {
    const { family, props, children: before } = this.nodeOf(name)
    const after = children ? Array.from<object, ViewNode>(children, child => this.nodeOf(child)) : [...before]
    return this.wrap({ family, props: merged(props, change), children: after })
  }

  show(root: number, children: Foreign): void {
    this.roots.set(
      root,
      Array.from<object, ViewNode>(children, child => this.nodeOf(child)),
    )
    this.isStale = true
    this.drawnAt = performance.now()
    setImmediate(() => this.settle())
  }

  listen(handler: ViewTree['handler']): void {
    this.handler = handler
  }

  /** Past React, as moving views are. */
  move({ family }: ViewNode, change: Props): void {
    family.animated = { ...family.animated, ...change }
    if (Object.keys(change).some(prop => !PAINT_ONLY.test(prop))) this.isStale = true
  }

  tell(family: Family, type: string, payload: object = {}): void {
    this.priority = URGENT.test(type) ? DISCRETE : DEFAULT
    const event = this.host.app.give({ target: family.tag, timeStamp: performance.now(), ...payload })
    this.host.guard(`The event ${type}`, () => this.handler(family.instance, type, event))
    this.priority = DEFAULT
    this.host.worklets.hear(family, type, payload)
  }

  /** Every view on the display, parents first. */
  all(): ViewNode[] {
    this.layOut()
    const found: ViewNode[] = []
    const walk = (nodes: ViewNode[]) => {
      for (const node of nodes) {
        found.push(node)
        walk(node.children)
      }
    }
    for (const children of this.roots.values()) walk(children)
    return found
  }

  place({ family }: ViewNode): Place | null {
    this.layOut()
    const { layout, node } = family
    if (!layout || !node) return null
    const [ownX, ownY] = shift(propsOf(node))
    const place = { ...layout, dx: layout.x, dy: layout.y, x: layout.x + ownX, y: layout.y + ownY }
    for (let above = family.parent; above?.node && above.layout; above = above.parent) {
      const [x, y] = shift(propsOf(above.node))
      place.x += above.layout.x + x
      place.y += above.layout.y + y
      if (isWindow(above)) break
    }
    return place
  }

  /** From where React Native measures what stands there. */
  corner({ family }: ViewNode): { x: number; y: number } {
    let above = family.parent
    while (above && !isModal(above) && !isWindow(above)) above = above.parent
    return (above?.node && isModal(above) && this.place(above.node)) || { x: 0, y: 0 }
  }

  measured(node: ViewNode): Place | null {
    const place = this.place(node)
    const { x, y } = this.corner(node)
    return place && { ...place, x: place.x - x, y: place.y - y }
  }

  /** Where the display ends, or the keyboard begins. */
  get uncovered(): number {
    return this.host.device.screen.height - this.host.keyboard.covers
  }

  /**
   * The window above all others, which has every touch and the back button to itself. Where a page is hidden, iOS takes
   * away what it drew; on Android a window of it stays.
   */
  get topWindow(): ViewNode | null {
    this.layOut()
    const isGone = (family: Family | null): boolean =>
      family !== null && (family.node?.props.display === 'none' || isGone(family.parent))
    const isIos = this.host.device.platform === 'ios'
    return this.windows.findLast(family => !(isIos && isGone(family)))?.node ?? null
  }

  /** What a finger would hit there. */
  hit(x: number, y: number): ViewNode | null {
    if (y >= this.uncovered) return null
    const top = this.topWindow
    return top ? (this.seek(top.children, x, y) ?? top) : this.seek([...this.roots.values()].flat(), x, y)
  }

  /** What the renderer finds there among the views of this one: it looks into no window but its own. */
  hitWithin({ family }: ViewNode, x: number, y: number): ViewNode | null {
    this.layOut()
    return family.node && this.seek([family.node], x, y, node => this.measured(node))
  }

  private seek(
    among: ViewNode[],
    x: number,
    y: number,
    placeOf = (node: ViewNode) => this.place(node),
  ): ViewNode | null {
    const within = (place: Place | null) =>
      place && x >= place.x && x < place.x + place.width && y >= place.y && y < place.y + place.height
    const seek = (nodes: ViewNode[]): ViewNode | null => {
      const topFirst = nodes.toReversed().sort((a, b) => (propsOf(b).zIndex ?? 0) - (propsOf(a).zIndex ?? 0))
      for (const node of topFirst) {
        const { display, pointerEvents, overflow } = propsOf(node)
        if (display === 'none' || pointerEvents === 'none' || isWindow(node.family)) continue
        const isWithin = within(placeOf(node))
        if (overflow === 'hidden' && !isWithin) continue
        const inner = pointerEvents === 'box-only' || isText(node) ? null : seek(node.children)
        if (inner) return inner
        if (pointerEvents !== 'box-none' && isWithin) return node
      }
      return null
    }
    return seek(among)
  }

  private layOut(): void {
    if (!this.isStale) return
    this.isStale = false
    const { screen, platform } = this.host.device
    const live = new Set<Family>()
    const read = (placed: Placed[], parent: Family | null) => {
      for (const { node, yoga, inner } of placed) {
        const { left: x, top: y, width, height } = yoga.getComputedLayout()
        const { family } = node
        const before = family.layout
        if (before?.x !== x || before.y !== y || before.width !== width || before.height !== height)
          family.isNewlyPlaced = true
        Object.assign(family, { layout: { x, y, width, height }, parent, node })
        const value = node.props.accessibilityValue?.text
        // Android keeps the last value unless the new one has a text, even if that is null.
        if (value !== undefined || platform === 'ios') family.spokenValue = value ?? ''
        live.add(family)
        read(inner, family)
      }
    }
    const complain = (what: string) => this.host.complaints.add(what)
    for (const children of this.roots.values()) {
      findBuried(children, complain)
      const root = Yoga.Node.create()
      root.setWidth(screen.width)
      root.setHeight(screen.height)
      const placed = children.map(child => build(child, screen, complain))
      for (const [i, { yoga }] of placed.entries()) root.insertChild(yoga, i)
      root.calculateLayout(screen.width, screen.height, Yoga.DIRECTION_LTR)
      read(placed, null)
      root.freeRecursive()
    }
    for (const family of this.live) if (!live.has(family)) family.node = null
    this.host.keyboard.leaveWhatIsGone()
    const added = [...live].filter(family => !this.live.has(family))
    this.windows = [...this.windows.filter(family => live.has(family)), ...added.filter(isWindow)]
    this.live = live
    for (const family of added) tellOfItself(this.host, family, 'added')
  }

  /** What native views tell after they were laid out. */
  private settle(): void {
    this.layOut()
    for (const family of this.live) {
      if (!family.isNewlyPlaced) continue
      family.isNewlyPlaced = false
      if (family.node?.props.onLayout) this.tell(family, 'topLayout', { layout: { ...family.layout } })
      tellOfItself(this.host, family, 'placed')
    }
  }
}
