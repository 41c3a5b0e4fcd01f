// Lets the reader of a web page enlarge a diagram and move around in it. It never draws again: it shows a part of the
// SVG through its `viewBox`.
import { followSize, type SizeWatch } from './followSize.ts'
import { type BarActions, createZoomBar, type ZoomBar, type ZoomLabels } from './zoomBar.ts'

export interface ZoomOptions {
  /** Also for a diagram that is shown in its own size. Default false. */
  always?: boolean
  /** Default 3, and never less than what the diagram is shown at. */
  maxScale?: number
  /** False leaves out the buttons. */
  controls?: boolean
  labels?: ZoomLabels
}

export interface ZoomHandle {
  readonly scale: number
  /** The scale at which the whole diagram is seen. */
  readonly fit: number
  zoomBy(factor: number): void
  zoomTo(scale: number): void
  reset(): void
  /** After the element's content has changed. */
  refresh(): void
  resized(): void
  destroy(): void
}

interface Size {
  w: number
  h: number
}
interface Place {
  x: number
  y: number
}

/** A pinch on a trackpad, as one family of browsers tells it. */
interface PinchEvent extends Event {
  scale: number
  clientX: number
  clientY: number
}

/**
 * The inline styles that zoomTo may overwrite. refresh saves them and restoreStyle writes them
 * back, so a style added to the expanding step in zoomTo has to be listed here too.
 */
const SAVED = ['width', 'height', 'maxWidth', 'margin', 'display'] as const
const CLICK_TRAVEL = 4
const KEY_STEP = 48
const STEP = 1.25
/**
 * Slack for rounding: with a fit of 0.5, anything up to 0.5005 counts as the whole diagram, so
 * zooming in and out by the same factor ends in a real reset.
 */
const NEARLY = 1.001

/** For an element that already shows a diagram. */
export function enableZoom(element: HTMLElement, options: ZoomOptions = {}): ZoomHandle {
  return new Zoom(element, options, true)
}

/**
 * Has two states. With zoomed at 0 the SVG has the page's sizes and can be measured; above 0, view
 * and viewSize decide the viewBox. zoomTo leads into the second state, reset leads back and also
 * lays things out anew after a change of content or size. Pointers, wheel, keys and buttons end up
 * in zoomTo, moveBy or reset.
 */
export class Zoom implements ZoomHandle {
  private readonly element: HTMLElement
  private readonly options: ZoomOptions
  private readonly watch: SizeWatch | null
  private svg: SVGSVGElement | null = null
  private natural: Size = { w: 0, h: 0 }
  private fitSize: Size = { w: 0, h: 0 }
  private viewSize: Size = { w: 0, h: 0 }
  private expands = false
  private paddingMargin = ''
  private savedStyle = new Map<(typeof SAVED)[number], string>()
  /** 0 while the whole diagram is seen. */
  private zoomed = 0
  /**
   * Top left corner of the visible part, in diagram units. reset leaves it as it was, so it counts
   * only while zoomed is not 0.
   */
  private view: Place = { x: 0, y: 0 }
  private sizeSum = 0
  private readonly pointers = new Map<number, Place>()
  private travel = 0
  private dragged = false
  private pinchStart = 0
  private gestureBase = 0
  private bar: ZoomBar | null = null
  /**
   * Whether updateBar set the element's position, so that destroy doesn't clear one that the page
   * gave inline.
   */
  private positioned = false
  private readonly always: AbortController
  private whileZoomable: AbortController | null = null

  constructor(element: HTMLElement, options: ZoomOptions, watchesSize: boolean) {
    this.element = element
    this.options = options
    this.watch = watchesSize ? followSize(element, () => this.resized()) : null
    this.always = this.listen({
      pointerdown: [event => this.pointerDown(event), {}],
      pointermove: [event => this.pointerMove(event), {}],
      pointerup: [event => this.pointerUp(event), {}],
      pointercancel: [event => this.pointerUp(event), {}],
      dblclick: [event => this.doubleClick(event), {}],
      keydown: [event => this.key(event), {}],
      focusin: [event => this.focused(event), {}],
    })
    const capture = { capture: true, signal: this.always.signal }
    // Runs before pointerDown and also for presses that pointerDown ignores, so a drag that ended
    // without a click can't swallow a later one.
    element.addEventListener('pointerdown', () => (this.dragged = false), capture)
    element.addEventListener('click', event => this.swallowClick(event), capture)
    this.sizeSum = element.clientWidth + element.clientHeight
    this.refresh()
  }

  private listen(
    handlers: {
      [Name in keyof HTMLElementEventMap]?: [
        (event: HTMLElementEventMap[Name]) => void,
        AddEventListenerOptions,
      ]
    },
  ): AbortController {
    const stop = new AbortController()
    for (const [name, [run, options]] of Object.entries(handlers) as [
      string,
      [(event: Event) => void, AddEventListenerOptions],
    ][])
      this.element.addEventListener(name, run, { ...options, signal: stop.signal })
    return stop
  }

  get fit(): number {
    return this.natural.w > 0 && this.fitSize.w > 0 ? this.fitSize.w / this.natural.w : 1
  }

  get scale(): number {
    return this.zoomed || this.fit
  }

  private get most(): number {
    // A diagram already shown at 4 gets a limit of 4, not 3: zoomTo clamps between fit and this
    // value.
    return Math.max(this.fit, this.options.maxScale ?? 3)
  }

  private get isZoomable(): boolean {
    // 0.999 instead of 1 allows for fractions of a pixel in a diagram shown in its own size. The
    // answer rests on the last measure.
    return this.svg !== null && this.natural.w > 0 && (this.options.always === true || this.fit < 0.999)
  }

  // ---- The diagram in the element

  refresh(): void {
    this.watch?.check()
    // Has to happen while svg is still the old one, or the styles of a zoom would be saved below
    // as the page's own.
    if (this.zoomed) this.restoreStyle()
    else this.bar?.giveRoomBack()
    const first = this.element.firstElementChild
    this.svg = first?.tagName.toLowerCase() === 'svg' ? (first as SVGSVGElement) : null
    this.zoomed = 0
    if (!this.svg) {
      this.bar?.remove()
      this.bar = null
      this.followGestures(false)
      return
    }
    const attribute = (name: string) => Number.parseFloat(this.svg?.getAttribute(name) ?? '') || 0
    this.natural = { w: attribute('width'), h: attribute('height') }
    this.savedStyle = new Map(SAVED.map(name => [name, this.svg!.style[name]]))
    this.reset()
  }

  private restoreStyle(): void {
    for (const [name, value] of this.savedStyle) this.svg!.style[name] = value
    this.bar?.giveRoomBack()
  }

  /**
   * Expects an SVG, zoomed at 0 and the page's styles in place. During a zoom, the enlarged box
   * would be taken for the fit.
   */
  private measure(): void {
    const { width, height } = this.svg!.getBoundingClientRect()
    const { clientWidth, clientHeight } = this.element
    this.fitSize = { w: width, h: height }
    const larger = { w: Math.max(width, clientWidth), h: Math.max(height, clientHeight) }
    // An SVG of 500 by 300 in an element of 800 by 300 grows to 800 by 300 when zoomed. The pixel
    // of slack absorbs rounding, since client sizes are whole numbers.
    this.expands = larger.w > width + 1 || larger.h > height + 1
    this.viewSize = this.expands ? larger : this.fitSize
    const style = getComputedStyle(this.element)
    const paddings = [style.paddingTop, style.paddingRight, style.paddingBottom, style.paddingLeft]
    // Client sizes include the padding, so the SVG needs negative margins to fill them. A padding
    // of 16px becomes -16px, in the side order of the margin shorthand.
    this.paddingMargin = paddings.map(padding => `${-(Number.parseFloat(padding) || 0)}px`).join(' ')
  }

  reset(): void {
    const { svg, natural } = this
    if (!svg) return
    this.restoreStyle()
    this.zoomed = 0
    svg.setAttribute('viewBox', `0 0 ${natural.w} ${natural.h}`)
    svg.style.cursor = ''
    svg.style.userSelect = ''
    this.measure()
    const { isZoomable } = this
    // The page keeps its own scrolling up and down.
    svg.style.touchAction = isZoomable ? 'pan-y' : ''
    if (isZoomable) svg.setAttribute('tabindex', '0')
    else svg.removeAttribute('tabindex')
    this.followGestures(isZoomable)
    this.updateBar()
    // A true answer means that the SVG's size may have changed, so the fit is taken again.
    if (this.bar?.makeRoom(svg, this.element)) this.measure()
  }

  resized(): void {
    this.watch?.check()
    const sum = this.element.clientWidth + this.element.clientHeight
    if (sum === this.sizeSum) return
    this.sizeSum = sum
    this.reset()
  }

  // ---- Zooming and moving

  zoomBy(factor: number): void {
    this.zoomTo(this.scale * factor)
  }

  /**
   * The point about, in client pixels, stays over the same spot of the diagram unless the edges
   * prevent it; the default is the middle of the SVG. At scale 0.5 with the box at 0, a point at
   * 200 lies over unit 400; at scale 1 the view then starts at 400 - 200 = 200.
   */
  zoomTo(wanted: number, about?: Place): void {
    const { svg } = this
    if (!svg) return
    if (!this.zoomed) this.measure()
    if (!this.isZoomable) return
    const scale = Math.min(this.most, Math.max(this.fit, wanted))
    if (scale <= this.fit * NEARLY) {
      this.reset()
      return
    }
    let box = svg.getBoundingClientRect()
    const point = about ?? { x: box.left + box.width / 2, y: box.top + box.height / 2 }
    const from = this.zoomed ? this.view : { x: 0, y: 0 }
    // Needs the old scale and the old view, so it comes before zoomed is set.
    const seen = {
      x: from.x + (point.x - box.left) / this.scale,
      y: from.y + (point.y - box.top) / this.scale,
    }
    this.zoomed = scale
    if (this.expands) {
      Object.assign(svg.style, {
        maxWidth: 'none',
        margin: this.paddingMargin,
        display: 'block',
        width: `${this.viewSize.w}px`,
        height: `${this.viewSize.h}px`,
      })
      // The new margins and size may have moved the box, and the point is related to its new
      // edges.
      box = svg.getBoundingClientRect()
    }
    this.moveTo(seen.x - (point.x - box.left) / scale, seen.y - (point.y - box.top) / scale)
    Object.assign(svg.style, { cursor: 'grab', userSelect: 'none', touchAction: 'none' })
    this.updateBar()
  }

  private moveTo(x: number, y: number): void {
    const seen = { w: this.viewSize.w / this.zoomed, h: this.viewSize.h / this.zoomed }
    const within = (at: number, size: number, whole: number) => {
      // With 800 pixels at scale 2, 400 of 1000 units are seen and the corner may run from 0 to
      // 600. If 1250 units fit in the view, it runs from -250 to 0, so the whole width stays in
      // sight beside empty space.
      const [low, high] = size >= whole ? [whole - size, 0] : [0, whole - size]
      return Math.min(high, Math.max(low, at))
    }
    this.view = { x: within(x, seen.w, this.natural.w), y: within(y, seen.h, this.natural.h) }
    this.svg!.setAttribute('viewBox', `${this.view.x} ${this.view.y} ${seen.w} ${seen.h}`)
  }

  private moveBy(dx: number, dy: number): void {
    // Screen pixels become diagram units: 48 pixels at scale 2 are 24 units. They are subtracted
    // because content that moves right uncovers what lies to the left.
    this.moveTo(this.view.x - dx / this.zoomed, this.view.y - dy / this.zoomed)
  }

  // ---- Pointers

  private pointerDown(event: PointerEvent): void {
    const isOther = event.pointerType === 'mouse' && event.button !== 0
    if (!this.isZoomable || isOther || this.bar?.holds(event.target)) return
    this.pointers.set(event.pointerId, { x: event.clientX, y: event.clientY })
    this.travel = 0
    if (this.pointers.size === 2) this.pinchStart = this.pair().distance
    if (this.pointers.size === 2 || this.zoomed) this.svg!.style.cursor = 'grabbing'
    // A single one may be about to click, and what holds it would get the click in a link's place.
    if (this.pointers.size === 2) for (const id of this.pointers.keys()) this.element.setPointerCapture?.(id)
  }

  private pair(): { distance: number; middle: Place } {
    const [a, b] = [...this.pointers.values()] as [Place, Place]
    return {
      distance: Math.hypot(a.x - b.x, a.y - b.y),
      middle: { x: (a.x + b.x) / 2, y: (a.y + b.y) / 2 },
    }
  }

  private pointerMove(event: PointerEvent): void {
    const before = this.pointers.get(event.pointerId)
    if (!before) return
    // Let go of outside, before anything held it.
    if (event.buttons === 0) {
      this.pointerUp(event)
      return
    }
    const now = { x: event.clientX, y: event.clientY }
    if (this.pointers.size === 2) {
      // An event brings the new place of one finger, so the pair is taken before and after the
      // change. Distances of 100 and then 110 multiply the scale by 1.1.
      const was = this.pair()
      this.pointers.set(event.pointerId, now)
      const is = this.pair()
      if (this.pinchStart > 0 && is.distance > 0 && was.distance > 0)
        this.zoomTo((this.scale * is.distance) / was.distance, is.middle)
      if (this.zoomed) this.moveBy(is.middle.x - was.middle.x, is.middle.y - was.middle.y)
      this.dragged = true
      return
    }
    // Kept up to date even without a zoom, so that a second finger starts the pinch from the true
    // place.
    this.pointers.set(event.pointerId, now)
    if (!this.zoomed) return
    const [dx, dy] = [now.x - before.x, now.y - before.y]
    // Adds up the path, not the distance: 3 pixels right and 2 back make 5, which is a drag.
    this.travel += Math.abs(dx) + Math.abs(dy)
    if (this.travel > CLICK_TRAVEL && !this.dragged) {
      this.dragged = true
      this.element.setPointerCapture?.(event.pointerId)
    }
    this.moveBy(dx, dy)
  }

  private pointerUp(event: PointerEvent): void {
    this.pointers.delete(event.pointerId)
    this.pinchStart = 0
    if (this.pointers.size === 0 && this.zoomed) this.svg!.style.cursor = 'grab'
  }

  /** The end of a drag must not follow a link. Keys click too, with a count of 0. */
  private swallowClick(event: MouseEvent): void {
    if (!this.dragged || event.detail === 0) return
    this.dragged = false
    event.preventDefault()
    event.stopPropagation()
  }

  private doubleClick(event: MouseEvent): void {
    if (!this.isZoomable || this.bar?.holds(event.target)) return
    event.preventDefault()
    if (this.zoomed) this.reset()
    else this.zoomTo(Math.max(1, this.fit * 2), { x: event.clientX, y: event.clientY })
  }

  // ---- Wheel and trackpad. Only while there is something to zoom: these listeners hold up the page's scrolling.

  private followGestures(on: boolean): void {
    // reset comes through here too, even in the middle of a trackpad pinch. Returning early avoids
    // double listeners and keeps gestureBase for the rest of the pinch.
    if (on === (this.whileZoomable !== null)) return
    this.whileZoomable?.abort()
    this.whileZoomable = null
    this.gestureBase = 0
    if (!on) return
    const active = { passive: false }
    this.whileZoomable = this.listen({ wheel: [event => this.wheel(event), active] })
    const options = { ...active, signal: this.whileZoomable.signal }
    const follow = (name: string, run: (event: PinchEvent) => void) =>
      this.element.addEventListener(name, event => run(event as PinchEvent), options)
    follow('gesturestart', event => {
      event.preventDefault()
      if (!this.zoomed) this.measure()
      this.gestureBase = this.scale
    })
    follow('gesturechange', event => {
      if (!this.gestureBase) return
      event.preventDefault()
      // The event's scale counts from the start of the pinch, hence the base and not the present
      // scale: 0.5 times 3 is 1.5.
      this.zoomTo(this.gestureBase * event.scale, { x: event.clientX, y: event.clientY })
    })
    follow('gestureend', () => {
      this.gestureBase = 0
    })
  }

  private wheel(event: WheelEvent): void {
    if (!(event.ctrlKey || event.metaKey) || !this.isZoomable) return
    event.preventDefault()
    if (!this.zoomed) this.measure()
    // Limits one event to a factor of 2 ** 0.48, about 1.39, either way. Turning up gives a
    // negative deltaY and zooms in.
    const turn = Math.min(24, Math.max(-24, -event.deltaY))
    this.zoomTo(this.scale * 2 ** (turn * 0.02), { x: event.clientX, y: event.clientY })
  }

  // ---- Keys and buttons

  private key(event: KeyboardEvent): void {
    if (!this.isZoomable || event.ctrlKey || event.metaKey || event.altKey) return
    if (this.bar?.holds(event.target)) return
    const action = this.actionOf(event.key)
    if (!action) return
    event.preventDefault()
    action()
  }

  /**
   * Null leaves the key to the page, so without a zoom the arrows can still scroll.
   */
  private actionOf(key: string): (() => void) | null {
    if (key === '+' || key === '=') return () => this.zoomBy(STEP)
    if (key === '-') return () => this.zoomBy(1 / STEP)
    if (!this.zoomed) return null
    if (key === '0' || key === 'Escape') return () => this.reset()
    if (key === 'ArrowLeft') return () => this.moveBy(KEY_STEP, 0)
    if (key === 'ArrowRight') return () => this.moveBy(-KEY_STEP, 0)
    if (key === 'ArrowUp') return () => this.moveBy(0, KEY_STEP)
    return key === 'ArrowDown' ? () => this.moveBy(0, -KEY_STEP) : null
  }

  private focused(event: FocusEvent): void {
    const { svg } = this
    if (!svg || event.target !== svg) return
    let isVisible = true
    try {
      isVisible = svg.matches(':focus-visible')
    } catch {
      // An older browser: better a ring too many.
    }
    svg.style.outline = isVisible ? '' : 'none'
  }

  /**
   * No bar is made before the diagram is first zoomable. One that exists is still told when that
   * ends, so it can hide.
   */
  private updateBar(): void {
    const { isZoomable, element } = this
    if (this.options.controls === false || (!isZoomable && !this.bar)) return
    const actions: BarActions = {
      zoomIn: () => this.zoomBy(STEP ** 2),
      zoomOut: () => this.zoomBy(STEP ** -2),
      reset: () => this.reset(),
    }
    this.bar ??= createZoomBar(element, this.options.labels ?? {}, actions)
    // The bar is absolutely positioned and needs the element as its reference.
    if (isZoomable && getComputedStyle(element).position === 'static') {
      element.style.position = 'relative'
      this.positioned = true
    }
    this.bar.show({
      isZoomable,
      canZoomIn: this.scale < this.most * 0.999,
      isZoomed: this.zoomed > 0,
    })
  }

  /**
   * reset comes first to put back the styles and the full viewBox. It may also set touchAction,
   * tabindex and the gesture listeners, so these are removed after it.
   */
  destroy(): void {
    this.reset()
    this.bar?.remove()
    if (this.svg) {
      this.svg.style.touchAction = ''
      this.svg.removeAttribute('tabindex')
    }
    if (this.positioned) this.element.style.position = ''
    this.watch?.stop()
    this.followGestures(false)
    this.always.abort()
  }
}
