// Keeps a diagram drawn in an element of a web page: in its width, in its fonts, and with its errors in place.
import type { DiagramModel } from '../contract/definition.ts'
import type { RenderOptions, RenderResult } from '../contract/options.ts'
import { parse } from '../reading/parse.ts'
import { render } from '../render/render.ts'
import { forgetTextWidths } from '../text/measurer.ts'
import { ErrorPanel } from './errorPanel.ts'
import { followSize, type SizeWatch } from './followSize.ts'
import { Zoom, type ZoomHandle, type ZoomOptions } from './zoom.ts'

export interface MountOptions extends RenderOptions {
  /** Turns the SVG text into what is put into the element. Default: the text as it is. */
  sanitize?: (svg: string) => string | Node
  onRender?: (result: RenderResult) => void
  onError?: (error: unknown) => void
  /** "auto", the default: for a diagram that is shown smaller than it is. True: always. */
  zoom?: boolean | 'auto' | ZoomOptions
}

export interface MountHandle {
  readonly result: RenderResult | undefined
  readonly source: string
  readonly error: unknown
  readonly zoom: ZoomHandle | undefined
  update(source: string, options?: MountOptions): void
  /** Looks again at width and fonts. */
  refresh(): void
  /** The diagram stays where it is, and is left alone. */
  destroy(): void
}

interface Fonts {
  family?: string
  mono?: string
}

/** What a failed drawing must not leave changed. */
interface Drawn {
  fonts: Fonts
  /** Drawn without regard to its width. */
  natural: RenderResult | undefined
  /** Whether it looks different when it has less room; unknown until it was tried. */
  widthSensitive: boolean | undefined
  usedWidth: number
  /** It has to be drawn anew when next looked at. */
  dirty: boolean
}

const mounts = new WeakMap<HTMLElement, Mount>()
const tag = Math.random().toString(36).slice(2, 7)
let count = 0

/** An element shows one diagram: what was mounted in it before is given up. */
export function mount(element: HTMLElement, source: string, options: MountOptions = {}): MountHandle {
  mounts.get(element)?.destroy()
  const mounted = new Mount(element, source, options)
  mounts.set(element, mounted)
  return mounted
}

class Mount implements MountHandle {
  source: string
  result: RenderResult | undefined
  error: unknown
  zoom: Zoom | undefined
  private readonly element: HTMLElement
  private readonly id = `kiva-${tag}-${++count}`
  private readonly panel: ErrorPanel
  private readonly watch: SizeWatch
  private options: MountOptions
  private model: DiagramModel | undefined
  private lastGoodModel: DiagramModel | undefined
  private isSound = false
  private drawn: Drawn = {
    fonts: {},
    natural: undefined,
    widthSensitive: undefined,
    usedWidth: -1,
    dirty: false,
  }
  private waitsForFonts = false
  private isDestroyed = false
  private zoomSetting: MountOptions['zoom'] = false
  private frame: { window: Window; id: number } | null = null

  constructor(element: HTMLElement, source: string, options: MountOptions) {
    this.element = element
    this.source = source
    this.options = options
    this.panel = new ErrorPanel(element)
    this.watch = followSize(element, () => this.refreshSoon())
    try {
      this.model = parse(source, options)
      this.isSound = true
      this.draw(true)
    } catch (error) {
      if (this.result) throw error
      this.fallBack(error)
    }
    this.applyZoom()
    this.watch.check()
  }

  update(source: string, options: MountOptions = this.options): void {
    const before = this.options
    const mustParse =
      !this.isSound ||
      source !== this.source ||
      options.limit !== before.limit ||
      options.maxEdges !== before.maxEdges ||
      options.config !== before.config
    this.source = source
    this.options = options
    let model = this.model
    if (mustParse) {
      try {
        model = parse(source, options)
      } catch (error) {
        this.isSound = false
        this.fail(error)
        this.applyZoom()
        return
      }
    }
    this.model = model
    this.isSound = true
    if (this.element.isConnected && this.element.clientWidth <= 0) {
      this.drawn.dirty = true
      this.applyZoom()
      return
    }
    const shown = this.result
    try {
      this.draw(true)
    } catch (error) {
      // The new drawing is there: what failed is the caller's own.
      if (this.result !== shown) {
        this.applyZoom()
        throw error
      }
      this.fallBack(error)
    }
    this.applyZoom()
  }

  private fallBack(error: unknown): void {
    this.model = this.lastGoodModel
    this.isSound = false
    this.fail(error)
  }

  private fail(error: unknown): void {
    this.error = error
    this.panel.show(error, this.result !== undefined)
    this.options.onError?.(error)
  }

  refresh(): void {
    if (this.isDestroyed) return
    this.watch.check()
    const { element, options, drawn } = this
    if (!this.model || !element.isConnected || element.clientWidth <= 0) return
    const fonts = this.readFonts()
    const width = this.contentWidth()
    try {
      if (drawn.dirty || fonts.family !== drawn.fonts.family || fonts.mono !== drawn.fonts.mono)
        this.draw(true, true)
      else if (
        drawn.widthSensitive !== false &&
        options.maxWidth === undefined &&
        width !== drawn.usedWidth &&
        width !== this.result?.width
      )
        this.draw(false, true)
    } catch (error) {
      this.drawn.dirty = false
      if (this.isSound) this.error = error
      if (this.model !== this.lastGoodModel) {
        this.model = this.lastGoodModel
        this.isSound = false
      }
      this.panel.show(this.error, this.result !== undefined)
      options.onError?.(error)
    }
    this.zoom?.resized()
    this.waitForFonts()
  }

  /** A page tells of many sizes in one frame. */
  private refreshSoon(): void {
    const window = this.element.ownerDocument.defaultView
    // A window that the element has left may be closed by now, and then its frames never come.
    if (this.frame?.window === window) return
    this.frame?.window.cancelAnimationFrame(this.frame.id)
    if (!window?.requestAnimationFrame) {
      this.refresh()
      return
    }
    const id = window.requestAnimationFrame(() => {
      this.frame = null
      this.refresh()
    })
    this.frame = { window, id }
  }

  destroy(): void {
    this.isDestroyed = true
    this.watch.stop()
    this.frame?.window.cancelAnimationFrame(this.frame.id)
    this.frame = null
    this.zoom?.destroy()
    if (mounts.get(this.element) === this) mounts.delete(this.element)
  }

  // ---- Drawing

  private contentWidth(): number {
    const style = getComputedStyle(this.element)
    const paddings =
      (Number.parseFloat(style.paddingLeft) || 0) + (Number.parseFloat(style.paddingRight) || 0)
    return Math.max(0, this.element.clientWidth - paddings)
  }

  /** What stands in the element, but for a message in letters of its own. */
  private get shown(): Element | null {
    const first = this.element.firstElementChild
    return first?.classList.contains('kiva-error') ? null : first
  }

  private readFonts(): Fonts {
    const style = getComputedStyle(this.shown ?? this.element)
    const property = (name: string) => style.getPropertyValue(name).trim()
    return {
      family: property('--kiva-font') || style.fontFamily || undefined,
      mono: property('--kiva-font-mono') || undefined,
    }
  }

  private draw(isFirst: boolean, skipsSame = !isFirst): void {
    const before = { ...this.drawn }
    const hadContent = this.shown !== null
    let result: RenderResult
    try {
      if (isFirst) {
        this.drawn.fonts = this.readFonts()
        this.drawn.dirty = !this.element.isConnected
      }
      result = this.renderForWidth(isFirst)
      if (skipsSame && result.svg === this.result?.svg) {
        if (isFirst) this.lastGoodModel = this.model
        this.clearError()
        return
      }
      this.insert(result)
    } catch (error) {
      this.drawn = before
      throw error
    }
    if (isFirst) {
      this.lastGoodModel = this.model
      if (!hadContent) result = this.drawnInOwnFonts(result)
    }
    this.result = result
    this.clearError()
    this.zoom?.refresh()
    this.waitForFonts()
    this.options.onRender?.(result)
  }

  /** Only the SVG itself tells which fonts the page gives to it. */
  private drawnInOwnFonts(first: RenderResult): RenderResult {
    const fonts = this.readFonts()
    const { family, mono } = this.drawn.fonts
    if (fonts.family === family && fonts.mono === mono) return first
    const before = { ...this.drawn }
    try {
      this.drawn.fonts = fonts
      const result = this.renderForWidth(true)
      this.insert(result)
      return result
    } catch {
      this.drawn = before
      return first
    }
  }

  private renderForWidth(isFirst: boolean): RenderResult {
    const { onRender: _, onError: __, sanitize: ___, zoom: ____, maxWidth, ...given } = this.options
    const { family, mono } = this.drawn.fonts
    const options = { idPrefix: this.id, fontFamily: family, fontFamilyMono: mono, ...given }
    const model = this.model!
    if (isFirst || !this.drawn.natural) {
      this.drawn.natural = render(model, options)
      this.drawn.widthSensitive = undefined
    }
    const { natural } = this.drawn
    const width = maxWidth ?? this.contentWidth()
    this.drawn.usedWidth = width
    if (!(width > 0 && width < natural.width)) return natural
    this.drawn.widthSensitive ??= render(model, { ...options, maxWidth: 1 }).svg !== natural.svg
    return this.drawn.widthSensitive ? render(model, { ...options, maxWidth: width }) : natural
  }

  private insert({ svg }: RenderResult): void {
    const { sanitize } = this.options
    const content = sanitize ? sanitize(svg) : svg
    if (typeof content === 'string') this.element.innerHTML = content
    else this.element.replaceChildren(content)
  }

  private clearError(): void {
    if (this.isSound) this.error = undefined
    this.panel.show(this.error, this.result !== undefined)
  }

  // ---- Zoom and fonts

  private applyZoom(): void {
    const setting = this.options.zoom ?? 'auto'
    if (setting === this.zoomSetting) return
    this.zoom?.destroy()
    this.zoomSetting = setting
    const options = typeof setting === 'object' ? setting : { always: setting === true }
    this.zoom = setting === false ? undefined : new Zoom(this.element, options, false)
  }

  /** Widths that were measured before a font came are wrong. A mount that nobody holds any more isn't held by this. */
  private waitForFonts(): void {
    if (this.waitsForFonts || this.isDestroyed) return
    const pages = new Set([this.element.ownerDocument, globalThis.document])
    const loading = [...pages].flatMap(page => (page?.fonts?.status === 'loading' ? [page.fonts] : []))
    if (loading.length === 0) return
    this.waitsForFonts = true
    const held = new WeakRef(this)
    void Promise.all(loading.map(fontsReady)).then(() => held.deref()?.fontsCame())
  }

  private fontsCame(): void {
    if (this.isDestroyed) return
    this.waitsForFonts = false
    this.drawn.dirty = true
    this.refresh()
  }
}

const fontWaits = new WeakMap<FontFaceSet, Promise<void>>()

function fontsReady(fonts: FontFaceSet): Promise<void> {
  let wait = fontWaits.get(fonts)
  if (!wait) {
    wait = fonts.ready.then(() => {
      fontWaits.delete(fonts)
      forgetTextWidths()
    })
    fontWaits.set(fonts, wait)
  }
  return wait
}
