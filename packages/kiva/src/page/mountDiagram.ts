// Keeps a diagram rendered in an element of a web page. Adapts it to the element's width and fonts, and shows its
// errors.
import type { DiagramModel } from '../contract/diagramDefinition.ts'
import type { RenderOptions, RenderResult } from '../contract/options.ts'
import { parse } from '../reading/parseDiagram.ts'
import { render } from '../render/render.ts'
import { forgetTextWidths } from '../text/createTextMeasurer.ts'
import { createSizeObserver, type SizeObserver } from './createSizeObserver.ts'
import { DiagramErrorPanel } from './diagramErrorPanel.ts'
import { DiagramZoomController, type ZoomController, type ZoomOptions } from './diagramZoom.ts'

export interface MountOptions extends RenderOptions {
  /**
   * Converts the SVG text to the content that is inserted into the element. Default: inserts the SVG text unchanged.
   */
  sanitize?: (svg: string) => string | Node
  onRender?: (result: RenderResult) => void
  onError?: (error: unknown) => void
  /**
   * "auto" (default) offers zoom only if the diagram is displayed smaller than its natural size. True always offers
   * zoom.
   */
  zoom?: boolean | 'auto' | ZoomOptions
}

export interface MountedDiagram {
  readonly result: RenderResult | undefined
  readonly source: string
  readonly error: unknown
  readonly zoom: ZoomController | undefined
  update(source: string, options?: MountOptions): void
  /** Renders the diagram again if the element's width or fonts have changed. */
  refresh(): void
  /** Stops updating the diagram, but leaves it in the element. */
  destroy(): void
}

interface Fonts {
  family?: string
  mono?: string
}

/** State of the last rendering. It is restored if the next rendering fails. */
interface DrawingState {
  fonts: Fonts
  /** Result of rendering without a width limit. */
  unconstrained: RenderResult | undefined
  /** Whether a width limit changes the drawing. Undefined until this has been tested. */
  dependsOnWidth: boolean | undefined
  availableWidth: number
  /** Whether the next `refresh` has to render the diagram again. */
  needsRedraw: boolean
}

const mountedDiagrams = new WeakMap<HTMLElement, MountController>()
const randomTag = Math.random().toString(36).slice(2, 7)
let mountCount = 0

/** Renders a diagram into an element and keeps it up to date. Replaces any diagram that was mounted there before. */
export function mount(element: HTMLElement, diagramText: string, options: MountOptions = {}): MountedDiagram {
  mountedDiagrams.get(element)?.destroy()
  const mounted = new MountController(element, diagramText, options)
  mountedDiagrams.set(element, mounted)
  return mounted
}

class MountController implements MountedDiagram {
  source: string
  result: RenderResult | undefined
  error: unknown
  zoom: DiagramZoomController | undefined
  private readonly element: HTMLElement
  private readonly id = `kiva-${randomTag}-${++mountCount}`
  private readonly errorPanel: DiagramErrorPanel
  private readonly sizeObserver: SizeObserver
  private options: MountOptions
  private model: DiagramModel | undefined
  private lastGoodModel: DiagramModel | undefined
  private isSourceValid = false
  private drawingState: DrawingState = {
    fonts: {},
    unconstrained: undefined,
    dependsOnWidth: undefined,
    availableWidth: -1,
    needsRedraw: false,
  }
  private isWaitingForFonts = false
  private isDestroyed = false
  private appliedZoom: MountOptions['zoom'] = false
  private pendingFrame: { window: Window; id: number } | null = null

  constructor(element: HTMLElement, source: string, options: MountOptions) {
    this.element = element
    this.source = source
    this.options = options
    this.errorPanel = new DiagramErrorPanel(element)
    this.sizeObserver = createSizeObserver(element, () => this.scheduleRefresh())
    try {
      this.model = parse(source, options)
      this.isSourceValid = true
      this.draw(true)
    } catch (error) {
      if (this.result) throw error
      this.revertToLastModel(error)
    }
    this.applyZoom()
    this.sizeObserver.checkWindow()
  }

  update(source: string, options: MountOptions = this.options): void {
    const before = this.options
    const mustParse =
      !this.isSourceValid ||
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
        this.isSourceValid = false
        this.reportError(error)
        this.applyZoom()
        return
      }
    }
    this.model = model
    this.isSourceValid = true
    if (this.element.isConnected && this.element.clientWidth <= 0) {
      this.drawingState.needsRedraw = true
      this.applyZoom()
      return
    }
    const previousResult = this.result
    try {
      this.draw(true)
    } catch (error) {
      // The new drawing is already in the element, so the diagram is fine: a callback such as `onRender` has failed.
      if (this.result !== previousResult) {
        this.applyZoom()
        throw error
      }
      this.revertToLastModel(error)
    }
    this.applyZoom()
  }

  private revertToLastModel(error: unknown): void {
    this.model = this.lastGoodModel
    this.isSourceValid = false
    this.reportError(error)
  }

  private reportError(error: unknown): void {
    this.error = error
    this.errorPanel.setError(error, this.result !== undefined)
    this.options.onError?.(error)
  }

  refresh(): void {
    if (this.isDestroyed) return
    this.sizeObserver.checkWindow()
    const { element, options, drawingState } = this
    if (!this.model || !element.isConnected || element.clientWidth <= 0) return
    const fonts = this.readFonts()
    const width = this.contentWidth()
    try {
      if (
        drawingState.needsRedraw ||
        fonts.family !== drawingState.fonts.family ||
        fonts.mono !== drawingState.fonts.mono
      )
        this.draw(true, true)
      else if (
        drawingState.dependsOnWidth !== false &&
        options.maxWidth === undefined &&
        width !== drawingState.availableWidth &&
        width !== this.result?.width
      )
        this.draw(false, true)
    } catch (error) {
      this.drawingState.needsRedraw = false
      if (this.isSourceValid) this.error = error
      if (this.model !== this.lastGoodModel) {
        this.model = this.lastGoodModel
        this.isSourceValid = false
      }
      this.errorPanel.setError(this.error, this.result !== undefined)
      options.onError?.(error)
    }
    this.zoom?.resized()
    this.waitForFonts()
  }

  /** Refreshes at most once per frame, because the size can change several times in one frame. */
  private scheduleRefresh(): void {
    const window = this.element.ownerDocument.defaultView
    // The element may have moved to another window in the meantime. Its previous window may be closed, and never run
    // the scheduled frame.
    if (this.pendingFrame?.window === window) return
    this.pendingFrame?.window.cancelAnimationFrame(this.pendingFrame.id)
    if (!window?.requestAnimationFrame) {
      this.refresh()
      return
    }
    const id = window.requestAnimationFrame(() => {
      this.pendingFrame = null
      this.refresh()
    })
    this.pendingFrame = { window, id }
  }

  destroy(): void {
    this.isDestroyed = true
    this.sizeObserver.stop()
    this.pendingFrame?.window.cancelAnimationFrame(this.pendingFrame.id)
    this.pendingFrame = null
    this.zoom?.destroy()
    if (mountedDiagrams.get(this.element) === this) mountedDiagrams.delete(this.element)
  }

  // ---- Drawing

  private contentWidth(): number {
    const style = getComputedStyle(this.element)
    const paddings =
      (Number.parseFloat(style.paddingLeft) || 0) + (Number.parseFloat(style.paddingRight) || 0)
    return Math.max(0, this.element.clientWidth - paddings)
  }

  /** The first child element, unless that is an error message, which has its own font. */
  private get shownElement(): Element | null {
    const first = this.element.firstElementChild
    return first?.classList.contains('kiva-error') ? null : first
  }

  private readFonts(): Fonts {
    const style = getComputedStyle(this.shownElement ?? this.element)
    const property = (name: string) => style.getPropertyValue(name).trim()
    return {
      family: property('--kiva-font') || style.fontFamily || undefined,
      mono: property('--kiva-font-mono') || undefined,
    }
  }

  /** `isFullRedraw` is false if only the available width has changed. */
  private draw(isFullRedraw: boolean, skipIfUnchanged = !isFullRedraw): void {
    const before = { ...this.drawingState }
    const hadContent = this.shownElement !== null
    let result: RenderResult
    try {
      if (isFullRedraw) {
        this.drawingState.fonts = this.readFonts()
        this.drawingState.needsRedraw = !this.element.isConnected
      }
      result = this.renderForWidth(isFullRedraw)
      if (skipIfUnchanged && result.svg === this.result?.svg) {
        if (isFullRedraw) this.lastGoodModel = this.model
        this.clearError()
        return
      }
      this.insert(result)
    } catch (error) {
      this.drawingState = before
      throw error
    }
    if (isFullRedraw) {
      this.lastGoodModel = this.model
      if (!hadContent) result = this.redrawInSvgFonts(result)
    }
    this.result = result
    this.clearError()
    this.zoom?.refresh()
    this.waitForFonts()
    this.options.onRender?.(result)
  }

  /**
   * Renders again if the page's CSS gives the SVG other fonts than the element. This is known only after the SVG was
   * inserted.
   */
  private redrawInSvgFonts(firstResult: RenderResult): RenderResult {
    const fonts = this.readFonts()
    const { family, mono } = this.drawingState.fonts
    if (fonts.family === family && fonts.mono === mono) return firstResult
    const before = { ...this.drawingState }
    try {
      this.drawingState.fonts = fonts
      const result = this.renderForWidth(true)
      this.insert(result)
      return result
    } catch {
      this.drawingState = before
      return firstResult
    }
  }

  private renderForWidth(isFullRedraw: boolean): RenderResult {
    const { onRender: _, onError: __, sanitize: ___, zoom: ____, maxWidth, ...renderOptions } = this.options
    const { family, mono } = this.drawingState.fonts
    const options = { idPrefix: this.id, fontFamily: family, fontFamilyMono: mono, ...renderOptions }
    const model = this.model!
    if (isFullRedraw || !this.drawingState.unconstrained) {
      this.drawingState.unconstrained = render(model, options)
      this.drawingState.dependsOnWidth = undefined
    }
    const { unconstrained } = this.drawingState
    const width = maxWidth ?? this.contentWidth()
    this.drawingState.availableWidth = width
    if (!(width > 0 && width < unconstrained.width)) return unconstrained
    this.drawingState.dependsOnWidth ??= render(model, { ...options, maxWidth: 1 }).svg !== unconstrained.svg
    return this.drawingState.dependsOnWidth ? render(model, { ...options, maxWidth: width }) : unconstrained
  }

  private insert({ svg }: RenderResult): void {
    const { sanitize } = this.options
    const content = sanitize ? sanitize(svg) : svg
    if (typeof content === 'string') this.element.innerHTML = content
    else this.element.replaceChildren(content)
  }

  private clearError(): void {
    if (this.isSourceValid) this.error = undefined
    this.errorPanel.setError(this.error, this.result !== undefined)
  }

  // ---- Zoom and fonts

  private applyZoom(): void {
    const setting = this.options.zoom ?? 'auto'
    if (setting === this.appliedZoom) return
    this.zoom?.destroy()
    this.appliedZoom = setting
    const options = typeof setting === 'object' ? setting : { always: setting === true }
    this.zoom = setting === false ? undefined : new DiagramZoomController(this.element, options, false)
  }

  /**
   * Renders again when all fonts have loaded, because text widths measured before that are wrong. The weak reference
   * allows an unused mount to be garbage-collected in the meantime.
   */
  private waitForFonts(): void {
    if (this.isWaitingForFonts || this.isDestroyed) return
    const documents = new Set([this.element.ownerDocument, globalThis.document])
    const loading = [...documents].flatMap(page => (page?.fonts?.status === 'loading' ? [page.fonts] : []))
    if (loading.length === 0) return
    this.isWaitingForFonts = true
    const weakThis = new WeakRef(this)
    void Promise.all(loading.map(whenFontsReady)).then(() => weakThis.deref()?.onFontsLoaded())
  }

  private onFontsLoaded(): void {
    if (this.isDestroyed) return
    this.isWaitingForFonts = false
    this.drawingState.needsRedraw = true
    this.refresh()
  }
}

const pendingFonts = new WeakMap<FontFaceSet, Promise<void>>()

/** Also clears the cached text widths, which were measured with other fonts. */
function whenFontsReady(fonts: FontFaceSet): Promise<void> {
  let promise = pendingFonts.get(fonts)
  if (!promise) {
    promise = fonts.ready.then(() => {
      pendingFonts.delete(fonts)
      forgetTextWidths()
    })
    pendingFonts.set(fonts, promise)
  }
  return promise
}
