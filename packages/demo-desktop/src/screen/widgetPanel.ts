// A page or the inside of a window: things that can be clicked, dragged, scrolled and typed into.
import { type CanvasContext, containsPoint, type Rect } from './canvas.ts'

export interface Point {
  x: number
  y: number
}

export interface ModifierKeys {
  ctrl?: boolean
  alt?: boolean
  shift?: boolean
  meta?: boolean
}

/** One thing on a panel, in the panel's own places. */
export interface CanvasWidget extends Rect {
  draw(pen: CanvasContext, isFocused: boolean): void
  /** The button went down and up again on it. */
  click?(clicks: number): void
  /** It follows the pointer while the button is down. */
  drag?(at: Point): void
  type?(text: string): void
  pressKey?(key: string, modifiers: ModifierKeys): void
}

export class WidgetPanel {
  scrollOffset = 0
  private focusedWidget: CanvasWidget | null = null
  private pressedWidget: CanvasWidget | null = null
  readonly widgets: readonly CanvasWidget[]
  private readonly background: string
  /** How far down its widgets reach. */
  private readonly contentHeight: number

  constructor(widgets: readonly CanvasWidget[], background = '#ffffff') {
    this.widgets = widgets
    this.background = background
    this.contentHeight = Math.max(0, ...widgets.map(({ y, height }) => y + height)) + 24
  }

  draw(pen: CanvasContext, box: Rect): void {
    pen.save()
    pen.beginPath()
    pen.roundRect(box.x, box.y, box.width, box.height, [0, 0, 12, 12])
    pen.clip()
    pen.fillStyle = this.background
    pen.fillRect(box.x, box.y, box.width, box.height)
    pen.translate(box.x, box.y - this.scrollOffset)
    for (const widget of this.widgets) widget.draw(pen, widget === this.focusedWidget)
    pen.restore()
  }

  mouseDown(at: Point): void {
    const contentPoint = { x: at.x, y: at.y + this.scrollOffset }
    this.pressedWidget =
      this.widgets.findLast(widget => isInteractive(widget) && containsPoint(widget, contentPoint)) ?? null
    this.focusedWidget = this.pressedWidget?.type ? this.pressedWidget : null
    this.pressedWidget?.drag?.(contentPoint)
  }

  mouseMove(at: Point): void {
    this.pressedWidget?.drag?.({ x: at.x, y: at.y + this.scrollOffset })
  }

  mouseUp(at: Point, clicks: number): void {
    const { pressedWidget } = this
    this.pressedWidget = null
    if (pressedWidget && containsPoint(pressedWidget, { x: at.x, y: at.y + this.scrollOffset }))
      pressedWidget.click?.(clicks)
  }

  scroll(deltaY: number, visibleHeight: number): void {
    this.scrollOffset = Math.min(
      Math.max(0, this.contentHeight - visibleHeight),
      Math.max(0, this.scrollOffset + deltaY),
    )
  }

  /** False when nothing is there to be typed into. */
  typeText(text: string): boolean {
    this.focusedWidget?.type?.(text)
    return this.focusedWidget !== null
  }

  pressKey(key: string, modifiers: ModifierKeys): boolean {
    this.focusedWidget?.pressKey?.(key, modifiers)
    return this.focusedWidget !== null
  }

  focusWidget(widget: CanvasWidget | null): void {
    this.focusedWidget = widget
  }
}

const isInteractive = (widget: CanvasWidget) => Boolean(widget.click ?? widget.drag ?? widget.type)
