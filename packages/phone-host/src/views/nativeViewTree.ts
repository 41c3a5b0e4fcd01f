// The native side of the renderer. Stores the current views, calculates their positions, and sends their events to the
// app.
import Yoga from 'yoga-layout'
import type { SimulatedAppHost } from '../appHost.ts'
import type { JsEngineValue } from '../engine/jsEngine.ts'
import { buildLayoutTree, type ViewLayoutNode } from './buildLayoutTree.ts'
import { dispatchNativeViewEvents } from './nativeViewEvents.ts'
import { reportInaccessibleControls } from './reportInaccessibleControls.ts'
import {
  isModalScreen,
  isOverlayWindow,
  isTextView,
  type NativeView,
  type NativeViewProps,
  propsWithAnimations,
  type Rect,
  type ViewTreeNode,
} from './view.ts'

/** Position of a view on the display. `dx` and `dy` are its position within the parent. */
export interface ViewBoundsOnDisplay extends Rect {
  dx: number
  dy: number
}

const DISCRETE_EVENTS = /Touch(Start|End|Cancel)|Click|Change$|Submit|Focus|Blur|KeyPress/
const [DISCRETE, DEFAULT] = [1, 16]
/** Props that change only the view itself, not the layout. */
const PAINT_ONLY = /^(transform|opacity|zIndex|shadow.*|.*[cC]olor)$/

function mergeProps(before: NativeViewProps, change: NativeViewProps | undefined): NativeViewProps {
  const after = { ...before, ...change }
  for (const key of Object.keys(after)) if (after[key] === null || after[key] === undefined) delete after[key]
  return after
}

function translationOf(props: NativeViewProps): [x: number, y: number] {
  let [x, y] = [0, 0]
  for (const step of typeof props.transform === 'object'
    ? Array.from<JsEngineValue>(props.transform ?? [])
    : []) {
    x += Number(step.translateX ?? step.translate?.[0] ?? 0) || 0
    y += Number(step.translateY ?? step.translate?.[1] ?? 0) || 0
  }
  return [x, y]
}

export class NativeViewTree {
  /** Every view that the app has rendered, even if it is hidden or out of sight. */
  mountedViews = new Set<NativeView>()
  eventPriority = DEFAULT
  /** When the app last rendered something new. */
  lastDrawnAt = performance.now()
  private readonly host: SimulatedAppHost
  /** Open modal windows, the oldest first. */
  private windows: NativeView[] = []
  private readonly roots = new Map<number, ViewTreeNode[]>()
  private readonly nodes = new WeakMap<object, ViewTreeNode>()
  private needsLayout = false
  private handler: (instance: JsEngineValue, type: string, event: JsEngineValue) => void = () => {}

  constructor(host: SimulatedAppHost) {
    this.host = host
  }

  /** Creates the empty object by which the app refers to a node. */
  createNodeHandle(node: ViewTreeNode): JsEngineValue {
    const handle = new this.host.app.global.Object()
    this.nodes.set(handle, node)
    return handle
  }

  nodeOfHandle(handle: object): ViewTreeNode {
    const node = this.nodes.get(handle)
    if (!node) throw new TypeError(`Not a view: ${String(handle)}`)
    return node
  }

  /** Makes a copied handle refer to the same node as the original handle. */
  registerNodeHandleCopy(copy: object, original: object): void {
    const node = this.nodes.get(original)
    if (node) this.nodes.set(copy, node)
  }

  createNode(
    tag: number,
    viewName: string,
    _root: number,
    props: NativeViewProps,
    instance: JsEngineValue,
  ): JsEngineValue {
    const view: NativeView = {
      tag,
      viewName,
      instanceHandle: instance,
      parent: null,
      node: null,
      layout: null,
      hasNewLayout: false,
      animatedProps: {},
      accessibilityValueText: '',
      editCount: 0,
    }
    return this.createNodeHandle({ view, props: mergeProps({}, props), children: [] })
  }

  cloneNode(handle: object, change?: NativeViewProps, children?: JsEngineValue): JsEngineValue {
    const { view, props, children: before } = this.nodeOfHandle(handle)
    const after = children
      ? Array.from<object, ViewTreeNode>(children, child => this.nodeOfHandle(child))
      : [...before]
    return this.createNodeHandle({ view, props: mergeProps(props, change), children: after })
  }

  replaceRootChildren(root: number, children: JsEngineValue): void {
    this.roots.set(
      root,
      Array.from<object, ViewTreeNode>(children, child => this.nodeOfHandle(child)),
    )
    this.needsLayout = true
    this.lastDrawnAt = performance.now()
    setImmediate(() => this.dispatchLayoutEvents())
  }

  setEventHandler(handler: NativeViewTree['handler']): void {
    this.handler = handler
  }

  /** Changes props without React, as animations do. */
  setAnimatedProps({ view }: ViewTreeNode, change: NativeViewProps): void {
    view.animatedProps = { ...view.animatedProps, ...change }
    if (Object.keys(change).some(prop => !PAINT_ONLY.test(prop))) this.needsLayout = true
  }

  dispatchEvent(view: NativeView, type: string, payload: object = {}): void {
    this.eventPriority = DISCRETE_EVENTS.test(type) ? DISCRETE : DEFAULT
    const event = this.host.app.copyIntoEngine({
      target: view.tag,
      timeStamp: performance.now(),
      ...payload,
    })
    this.host.runSafely(`The event ${type}`, () => this.handler(view.instanceHandle, type, event))
    this.eventPriority = DEFAULT
    this.host.worklets.runEventHandlers(view, type, payload)
  }

  /** The nodes of all rendered views, even if they are hidden or out of sight. Parents come first. */
  allMountedNodes(): ViewTreeNode[] {
    this.updateLayout()
    const allNodes: ViewTreeNode[] = []
    const walk = (nodes: ViewTreeNode[]) => {
      for (const node of nodes) {
        allNodes.push(node)
        walk(node.children)
      }
    }
    for (const children of this.roots.values()) walk(children)
    return allNodes
  }

  boundsOnDisplay({ view }: ViewTreeNode): ViewBoundsOnDisplay | null {
    this.updateLayout()
    const { layout, node } = view
    if (!layout || !node) return null
    const [ownX, ownY] = translationOf(propsWithAnimations(node))
    const bounds = { ...layout, dx: layout.x, dy: layout.y, x: layout.x + ownX, y: layout.y + ownY }
    for (let above = view.parent; above?.node && above.layout; above = above.parent) {
      const [x, y] = translationOf(propsWithAnimations(above.node))
      bounds.x += above.layout.x + x
      bounds.y += above.layout.y + y
      if (isOverlayWindow(above)) break
    }
    return bounds
  }

  /** The point from which React Native measures the position of this view. */
  coordinateOriginOf({ view }: ViewTreeNode): { x: number; y: number } {
    let above = view.parent
    while (above && !isModalScreen(above) && !isOverlayWindow(above)) above = above.parent
    return (above?.node && isModalScreen(above) && this.boundsOnDisplay(above.node)) || { x: 0, y: 0 }
  }

  /** The position that React Native reports to the app. Inside a modal screen, it is relative to this screen. */
  boundsInWindow(node: ViewTreeNode): ViewBoundsOnDisplay | null {
    const bounds = this.boundsOnDisplay(node)
    const { x, y } = this.coordinateOriginOf(node)
    return bounds && { ...bounds, x: bounds.x - x, y: bounds.y - y }
  }

  /** Height of the part of the display that the keyboard doesn't cover. */
  get heightAboveKeyboard(): number {
    return this.host.device.screen.height - this.host.keyboard.coveredHeight
  }

  /**
   * The topmost modal window, which receives all touches and the back button. When a page is hidden, its windows close
   * on iOS, but stay open on Android.
   */
  get topModalWindow(): ViewTreeNode | null {
    this.updateLayout()
    const isHidden = (view: NativeView | null): boolean =>
      view !== null && (view.node?.props.display === 'none' || isHidden(view.parent))
    const isIos = this.host.device.platform === 'ios'
    return this.windows.findLast(view => !(isIos && isHidden(view)))?.node ?? null
  }

  /** The view that a touch at this point would hit. */
  findTouchedView(x: number, y: number): ViewTreeNode | null {
    if (y >= this.heightAboveKeyboard) return null
    const top = this.topModalWindow
    return top
      ? (this.findTopmostAt(top.children, x, y) ?? top)
      : this.findTopmostAt([...this.roots.values()].flat(), x, y)
  }

  /** Returns the topmost view at this point among the given view and its children. Other windows are ignored. */
  findTouchedViewWithin({ view }: ViewTreeNode, x: number, y: number): ViewTreeNode | null {
    this.updateLayout()
    return view.node && this.findTopmostAt([view.node], x, y, node => this.boundsInWindow(node))
  }

  private findTopmostAt(
    among: ViewTreeNode[],
    x: number,
    y: number,
    getBounds = (node: ViewTreeNode) => this.boundsOnDisplay(node),
  ): ViewTreeNode | null {
    const containsPoint = (bounds: ViewBoundsOnDisplay | null) =>
      bounds && x >= bounds.x && x < bounds.x + bounds.width && y >= bounds.y && y < bounds.y + bounds.height
    const seek = (nodes: ViewTreeNode[]): ViewTreeNode | null => {
      const topFirst = nodes
        .toReversed()
        .sort((a, b) => (propsWithAnimations(b).zIndex ?? 0) - (propsWithAnimations(a).zIndex ?? 0))
      for (const node of topFirst) {
        const { display, pointerEvents, overflow } = propsWithAnimations(node)
        if (display === 'none' || pointerEvents === 'none' || isOverlayWindow(node.view)) continue
        const isWithin = containsPoint(getBounds(node))
        if (overflow === 'hidden' && !isWithin) continue
        const inner = pointerEvents === 'box-only' || isTextView(node) ? null : seek(node.children)
        if (inner) return inner
        if (pointerEvents !== 'box-none' && isWithin) return node
      }
      return null
    }
    return seek(among)
  }

  private updateLayout(): void {
    if (!this.needsLayout) return
    this.needsLayout = false
    const { screen, platform } = this.host.device
    const mounted = new Set<NativeView>()
    const applyLayout = (layoutNodes: ViewLayoutNode[], parent: NativeView | null) => {
      for (const { node, yoga, children } of layoutNodes) {
        const { left: x, top: y, width, height } = yoga.getComputedLayout()
        const { view } = node
        const previousLayout = view.layout
        if (
          previousLayout?.x !== x ||
          previousLayout.y !== y ||
          previousLayout.width !== width ||
          previousLayout.height !== height
        )
          view.hasNewLayout = true
        Object.assign(view, { layout: { x, y, width, height }, parent, node })
        const value = node.props.accessibilityValue?.text
        // On Android, a view keeps its last accessibility value after the app has removed the value. A value whose text
        // is null clears it.
        if (value !== undefined || platform === 'ios') view.accessibilityValueText = value ?? ''
        mounted.add(view)
        applyLayout(children, view)
      }
    }
    const reportProblem = (what: string) => this.host.problems.add(what)
    for (const children of this.roots.values()) {
      reportInaccessibleControls(children, reportProblem)
      const root = Yoga.Node.create()
      root.setWidth(screen.width)
      root.setHeight(screen.height)
      const layoutNodes = children.map(child => buildLayoutTree(child, screen, reportProblem))
      for (const [i, { yoga }] of layoutNodes.entries()) root.insertChild(yoga, i)
      root.calculateLayout(screen.width, screen.height, Yoga.DIRECTION_LTR)
      applyLayout(layoutNodes, null)
      root.freeRecursive()
    }
    for (const view of this.mountedViews) if (!mounted.has(view)) view.node = null
    this.host.keyboard.closeIfFieldIsHidden()
    const added = [...mounted].filter(view => !this.mountedViews.has(view))
    this.windows = [...this.windows.filter(view => mounted.has(view)), ...added.filter(isOverlayWindow)]
    this.mountedViews = mounted
    for (const view of added) dispatchNativeViewEvents(this.host, view, 'added')
  }

  /** Sends the events that follow a new layout. */
  private dispatchLayoutEvents(): void {
    this.updateLayout()
    for (const view of this.mountedViews) {
      if (!view.hasNewLayout) continue
      view.hasNewLayout = false
      if (view.node?.props.onLayout) this.dispatchEvent(view, 'topLayout', { layout: { ...view.layout } })
      dispatchNativeViewEvents(this.host, view, 'placed')
    }
  }
}
