// Lets users of a web page zoom and pan a diagram. The diagram isn't rendered again: only the `viewBox` of its SVG
// changes.
import { createSizeObserver, type SizeObserver } from './createSizeObserver.ts'
import { createZoomBar, type ZoomBar, type ZoomBarActions, type ZoomLabels } from './zoomBar.ts'

export interface ZoomOptions {
  /** Offers zoom even if the diagram is displayed at its natural size. Default: false. */
  always?: boolean
  /** Maximum scale. Default: 3. If the diagram is already displayed at a larger scale, that scale is the maximum. */
  maxScale?: number
  /** If false, there are no zoom buttons. */
  controls?: boolean
  labels?: ZoomLabels
}

export interface ZoomController {
  readonly scale: number
  /** The scale at which the complete diagram is visible. */
  readonly fit: number
  zoomBy(factor: number): void
  zoomTo(scale: number): void
  reset(): void
  /** Must be called after the content of the element has changed. */
  refresh(): void
  /** Shows the complete diagram again if the element's size has changed. `enableZoom` calls this automatically. */
  resized(): void
  destroy(): void
}

interface Size {
  w: number
  h: number
}
interface Point {
  x: number
  y: number
}

/** A pinch on a trackpad, as reported by WebKit browsers. */
interface PinchEvent extends Event {
  scale: number
  clientX: number
  clientY: number
}

const SAVED_STYLES = ['width', 'height', 'maxWidth', 'margin', 'display'] as const
const MAX_CLICK_TRAVEL_PX = 4
const KEY_MOVE_PX = 48
const ZOOM_STEP = 1.25
const FIT_TOLERANCE = 1.001

/** Adds zoom to an element that already contains a diagram. */
export function enableZoom(element: HTMLElement, options: ZoomOptions = {}): ZoomController {
  return new DiagramZoomController(element, options, true)
}

export class DiagramZoomController implements ZoomController {
  private readonly element: HTMLElement
  private readonly options: ZoomOptions
  private readonly sizeObserver: SizeObserver | null
  private svg: SVGSVGElement | null = null
  private naturalSize: Size = { w: 0, h: 0 }
  /** Displayed size of the SVG while the complete diagram is visible, and while the user has zoomed in. */
  private fitSize: Size = { w: 0, h: 0 }
  private viewSize: Size = { w: 0, h: 0 }
  /** Whether the SVG fills the complete element, including its padding, while the user has zoomed in. */
  private growsWhenZoomed = false
  /** CSS margin that cancels the padding of the element. */
  private negativePadding = ''
  private savedStyle = new Map<(typeof SAVED_STYLES)[number], string>()
  /** The current scale, or 0 while the complete diagram is visible. */
  private zoomedScale = 0
  /** The top left corner of the visible part, in the diagram's coordinates. */
  private viewOrigin: Point = { x: 0, y: 0 }
  /** Width plus height of the element. Detects most changes of its size, but not swapped sides. */
  private lastSizeSum = 0
  private readonly pointers = new Map<number, Point>()
  private dragDistance = 0
  private wasDragged = false
  private pinchStartDistance = 0
  private gestureStartScale = 0
  private bar: ZoomBar | null = null
  private hasSetPosition = false
  private readonly permanentListeners: AbortController
  private gestureListeners: AbortController | null = null

  constructor(element: HTMLElement, options: ZoomOptions, observesSize: boolean) {
    this.element = element
    this.options = options
    this.sizeObserver = observesSize ? createSizeObserver(element, () => this.resized()) : null
    this.permanentListeners = this.addListeners({
      pointerdown: [event => this.onPointerDown(event), {}],
      pointermove: [event => this.onPointerMove(event), {}],
      pointerup: [event => this.onPointerUp(event), {}],
      pointercancel: [event => this.onPointerUp(event), {}],
      dblclick: [event => this.onDoubleClick(event), {}],
      keydown: [event => this.onKeyDown(event), {}],
      focusin: [event => this.onFocusIn(event), {}],
    })
    const capture = { capture: true, signal: this.permanentListeners.signal }
    element.addEventListener('pointerdown', () => (this.wasDragged = false), capture)
    element.addEventListener('click', event => this.suppressClickAfterDrag(event), capture)
    this.lastSizeSum = element.clientWidth + element.clientHeight
    this.refresh()
  }

  private addListeners(
    handlers: {
      [Name in keyof HTMLElementEventMap]?: [
        (event: HTMLElementEventMap[Name]) => void,
        AddEventListenerOptions,
      ]
    },
  ): AbortController {
    const controller = new AbortController()
    for (const [name, [handler, options]] of Object.entries(handlers) as [
      string,
      [(event: Event) => void, AddEventListenerOptions],
    ][])
      this.element.addEventListener(name, handler, { ...options, signal: controller.signal })
    return controller
  }

  get fit(): number {
    return this.naturalSize.w > 0 && this.fitSize.w > 0 ? this.fitSize.w / this.naturalSize.w : 1
  }

  get scale(): number {
    return this.zoomedScale || this.fit
  }

  private get maxScale(): number {
    return Math.max(this.fit, this.options.maxScale ?? 3)
  }

  private get isZoomable(): boolean {
    return this.svg !== null && this.naturalSize.w > 0 && (this.options.always === true || this.fit < 0.999)
  }

  // ---- The diagram in the element

  refresh(): void {
    this.sizeObserver?.checkWindow()
    if (this.zoomedScale) this.restoreSvgStyle()
    else this.bar?.releaseSpace()
    const first = this.element.firstElementChild
    this.svg = first?.tagName.toLowerCase() === 'svg' ? (first as SVGSVGElement) : null
    this.zoomedScale = 0
    if (!this.svg) {
      this.bar?.remove()
      this.bar = null
      this.setGesturesEnabled(false)
      return
    }
    const attribute = (name: string) => Number.parseFloat(this.svg?.getAttribute(name) ?? '') || 0
    this.naturalSize = { w: attribute('width'), h: attribute('height') }
    this.savedStyle = new Map(SAVED_STYLES.map(name => [name, this.svg!.style[name]]))
    this.reset()
  }

  private restoreSvgStyle(): void {
    for (const [name, value] of this.savedStyle) this.svg!.style[name] = value
    this.bar?.releaseSpace()
  }

  private measureDiagramAndContainer(): void {
    const { width, height } = this.svg!.getBoundingClientRect()
    const { clientWidth, clientHeight } = this.element
    this.fitSize = { w: width, h: height }
    const larger = { w: Math.max(width, clientWidth), h: Math.max(height, clientHeight) }
    this.growsWhenZoomed = larger.w > width + 1 || larger.h > height + 1
    this.viewSize = this.growsWhenZoomed ? larger : this.fitSize
    const style = getComputedStyle(this.element)
    const paddings = [style.paddingTop, style.paddingRight, style.paddingBottom, style.paddingLeft]
    this.negativePadding = paddings.map(padding => `${-(Number.parseFloat(padding) || 0)}px`).join(' ')
  }

  reset(): void {
    const { svg, naturalSize } = this
    if (!svg) return
    this.restoreSvgStyle()
    this.zoomedScale = 0
    svg.setAttribute('viewBox', `0 0 ${naturalSize.w} ${naturalSize.h}`)
    svg.style.cursor = ''
    svg.style.userSelect = ''
    this.measureDiagramAndContainer()
    const { isZoomable } = this
    // Vertical swipes still scroll the page.
    svg.style.touchAction = isZoomable ? 'pan-y' : ''
    if (isZoomable) svg.setAttribute('tabindex', '0')
    else svg.removeAttribute('tabindex')
    this.setGesturesEnabled(isZoomable)
    this.updateZoomBar()
    if (this.bar?.reserveSpace(svg, this.element)) this.measureDiagramAndContainer()
  }

  resized(): void {
    this.sizeObserver?.checkWindow()
    const sum = this.element.clientWidth + this.element.clientHeight
    if (sum === this.lastSizeSum) return
    this.lastSizeSum = sum
    this.reset()
  }

  // ---- Zooming and moving

  zoomBy(factor: number): void {
    this.zoomTo(this.scale * factor)
  }

  /** `fixedPoint` is the point in the window at which the diagram stays in place. Default: the center of the SVG. */
  zoomTo(requestedScale: number, fixedPoint?: Point): void {
    const { svg } = this
    if (!svg) return
    if (!this.zoomedScale) this.measureDiagramAndContainer()
    if (!this.isZoomable) return
    const scale = Math.min(this.maxScale, Math.max(this.fit, requestedScale))
    if (scale <= this.fit * FIT_TOLERANCE) {
      this.reset()
      return
    }
    let box = svg.getBoundingClientRect()
    const point = fixedPoint ?? { x: box.left + box.width / 2, y: box.top + box.height / 2 }
    const origin = this.zoomedScale ? this.viewOrigin : { x: 0, y: 0 }
    const diagramPoint = {
      x: origin.x + (point.x - box.left) / this.scale,
      y: origin.y + (point.y - box.top) / this.scale,
    }
    this.zoomedScale = scale
    if (this.growsWhenZoomed) {
      Object.assign(svg.style, {
        maxWidth: 'none',
        margin: this.negativePadding,
        display: 'block',
        width: `${this.viewSize.w}px`,
        height: `${this.viewSize.h}px`,
      })
      box = svg.getBoundingClientRect()
    }
    this.panTo(diagramPoint.x - (point.x - box.left) / scale, diagramPoint.y - (point.y - box.top) / scale)
    Object.assign(svg.style, { cursor: 'grab', userSelect: 'none', touchAction: 'none' })
    this.updateZoomBar()
  }

  private panTo(x: number, y: number): void {
    const visibleSize = { w: this.viewSize.w / this.zoomedScale, h: this.viewSize.h / this.zoomedScale }
    const clamp = (at: number, size: number, total: number) => {
      const [low, high] = size >= total ? [total - size, 0] : [0, total - size]
      return Math.min(high, Math.max(low, at))
    }
    this.viewOrigin = {
      x: clamp(x, visibleSize.w, this.naturalSize.w),
      y: clamp(y, visibleSize.h, this.naturalSize.h),
    }
    this.svg!.setAttribute(
      'viewBox',
      `${this.viewOrigin.x} ${this.viewOrigin.y} ${visibleSize.w} ${visibleSize.h}`,
    )
  }

  private panBy(dx: number, dy: number): void {
    this.panTo(this.viewOrigin.x - dx / this.zoomedScale, this.viewOrigin.y - dy / this.zoomedScale)
  }

  // ---- Pointers

  private onPointerDown(event: PointerEvent): void {
    const isOtherButton = event.pointerType === 'mouse' && event.button !== 0
    if (!this.isZoomable || isOtherButton || this.bar?.contains(event.target)) return
    this.pointers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    this.dragDistance = 0
    if (this.pointers.size === 2) this.pinchStartDistance = this.measurePinch().distance
    if (this.pointers.size === 2 || this.zoomedScale) this.svg!.style.cursor = 'grabbing'
    // A pinch captures its pointers immediately, but a single pointer is captured only when the user drags it. It may
    // click a link, and capturing it would send the click to the element instead.
    if (this.pointers.size === 2) for (const id of this.pointers.keys()) this.element.setPointerCapture?.(id)
  }

  private measurePinch(): { distance: number; middle: Point } {
    const [a, b] = [...this.pointers.values()] as [Point, Point]
    return {
      distance: Math.hypot(a.x - b.x, a.y - b.y),
      middle: { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 },
    }
  }

  private onPointerMove(event: PointerEvent): void {
    const before = this.pointers.get(event.pointerId)
    if (!before) return
    // The button was released outside the element, before the pointer was captured.
    if (event.buttons === 0) {
      this.onPointerUp(event)
      return
    }
    const now = { x: event.clientX, y: event.clientY }
    if (this.pointers.size === 2) {
      const previousPinch = this.measurePinch()
      this.pointers.set(event.pointerId, now)
      const currentPinch = this.measurePinch()
      if (this.pinchStartDistance > 0 && currentPinch.distance > 0 && previousPinch.distance > 0)
        this.zoomTo((this.scale * currentPinch.distance) / previousPinch.distance, currentPinch.middle)
      if (this.zoomedScale)
        this.panBy(
          currentPinch.middle.x - previousPinch.middle.x,
          currentPinch.middle.y - previousPinch.middle.y,
        )
      this.wasDragged = true
      return
    }
    this.pointers.set(event.pointerId, now)
    if (!this.zoomedScale) return
    const [dx, dy] = [now.x - before.x, now.y - before.y]
    this.dragDistance += Math.abs(dx) + Math.abs(dy)
    if (this.dragDistance > MAX_CLICK_TRAVEL_PX && !this.wasDragged) {
      this.wasDragged = true
      this.element.setPointerCapture?.(event.pointerId)
    }
    this.panBy(dx, dy)
  }

  private onPointerUp(event: PointerEvent): void {
    this.pointers.delete(event.pointerId)
    this.pinchStartDistance = 0
    if (this.pointers.size === 0 && this.zoomedScale) this.svg!.style.cursor = 'grab'
  }

  /** Prevents the end of a drag from activating a link. Clicks from the keyboard, whose `detail` is 0, are allowed. */
  private suppressClickAfterDrag(event: MouseEvent): void {
    if (!this.wasDragged || event.detail === 0) return
    this.wasDragged = false
    event.preventDefault()
    event.stopPropagation()
  }

  private onDoubleClick(event: MouseEvent): void {
    if (!this.isZoomable || this.bar?.contains(event.target)) return
    event.preventDefault()
    if (this.zoomedScale) this.reset()
    else this.zoomTo(Math.max(1, this.fit * 2), { x: event.clientX, y: event.clientY })
  }

  // ---- Wheel and trackpad. These listeners can delay the page's scrolling, so they exist only while the diagram is
  // zoomable.

  private setGesturesEnabled(isEnabled: boolean): void {
    if (isEnabled === (this.gestureListeners !== null)) return
    this.gestureListeners?.abort()
    this.gestureListeners = null
    this.gestureStartScale = 0
    if (!isEnabled) return
    const nonPassive = { passive: false }
    this.gestureListeners = this.addListeners({ wheel: [event => this.onWheel(event), nonPassive] })
    const options = { ...nonPassive, signal: this.gestureListeners.signal }
    const addGestureListener = (name: string, handler: (event: PinchEvent) => void) =>
      this.element.addEventListener(name, event => handler(event as PinchEvent), options)
    addGestureListener('gesturestart', event => {
      event.preventDefault()
      if (!this.zoomedScale) this.measureDiagramAndContainer()
      this.gestureStartScale = this.scale
    })
    addGestureListener('gesturechange', event => {
      if (!this.gestureStartScale) return
      event.preventDefault()
      this.zoomTo(this.gestureStartScale * event.scale, { x: event.clientX, y: event.clientY })
    })
    addGestureListener('gestureend', () => {
      this.gestureStartScale = 0
    })
  }

  private onWheel(event: WheelEvent): void {
    if (!(event.ctrlKey || event.metaKey) || !this.isZoomable) return
    event.preventDefault()
    if (!this.zoomedScale) this.measureDiagramAndContainer()
    const delta = Math.min(24, Math.max(-24, -event.deltaY))
    this.zoomTo(this.scale * 2 ** (delta * 0.02), { x: event.clientX, y: event.clientY })
  }

  // ---- Keys and buttons

  private onKeyDown(event: KeyboardEvent): void {
    if (!this.isZoomable || event.ctrlKey || event.metaKey || event.altKey) return
    if (this.bar?.contains(event.target)) return
    const action = this.zoomActionForKey(event.key)
    if (!action) return
    event.preventDefault()
    action()
  }

  private zoomActionForKey(key: string): (() => void) | null {
    if (key === '+' || key === '=') return () => this.zoomBy(ZOOM_STEP)
    if (key === '-') return () => this.zoomBy(1 / ZOOM_STEP)
    if (!this.zoomedScale) return null
    if (key === '0' || key === 'Escape') return () => this.reset()
    if (key === 'ArrowLeft') return () => this.panBy(KEY_MOVE_PX, 0)
    if (key === 'ArrowRight') return () => this.panBy(-KEY_MOVE_PX, 0)
    if (key === 'ArrowUp') return () => this.panBy(0, KEY_MOVE_PX)
    return key === 'ArrowDown' ? () => this.panBy(0, -KEY_MOVE_PX) : null
  }

  private onFocusIn(event: FocusEvent): void {
    const { svg } = this
    if (!svg || event.target !== svg) return
    let isVisible = true
    try {
      isVisible = svg.matches(':focus-visible')
    } catch {
      // Older browsers don't support `:focus-visible`. They always show the outline.
    }
    svg.style.outline = isVisible ? '' : 'none'
  }

  private updateZoomBar(): void {
    const { isZoomable, element } = this
    if (this.options.controls === false || (!isZoomable && !this.bar)) return
    const actions: ZoomBarActions = {
      zoomIn: () => this.zoomBy(ZOOM_STEP ** 2),
      zoomOut: () => this.zoomBy(ZOOM_STEP ** -2),
      reset: () => this.reset(),
    }
    this.bar ??= createZoomBar(element, this.options.labels ?? {}, actions)
    if (isZoomable && getComputedStyle(element).position === 'static') {
      element.style.position = 'relative'
      this.hasSetPosition = true
    }
    this.bar.update({
      isZoomable,
      canZoomIn: this.scale < this.maxScale * 0.999,
      isZoomed: this.zoomedScale > 0,
    })
  }

  destroy(): void {
    this.reset()
    this.bar?.remove()
    if (this.svg) {
      this.svg.style.touchAction = ''
      this.svg.removeAttribute('tabindex')
    }
    if (this.hasSetPosition) this.element.style.position = ''
    this.sizeObserver?.stop()
    this.setGesturesEnabled(false)
    this.permanentListeners.abort()
  }
}
