// The content of a web page or window: widgets that can be clicked, dragged and typed into. The panel itself can be
// scrolled.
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

/** An element of a panel. Its position is relative to the top of the panel's content. */
export interface CanvasWidget extends Rect {
  draw(pen: CanvasContext, isFocused: boolean): void
  /** Called after the mouse button was pressed and released on this widget. */
  click?(clicks: number): void
  /** Called with the position of the pointer while the mouse button is pressed. */
  drag?(at: Point): void
  type?(text: string): void
  pressKey?(key: string, modifiers: ModifierKeys): void
}

export class ScrollableWidgetPanel {
  scrollOffset = 0
  private focusedWidget: CanvasWidget | null = null
  private pressedWidget: CanvasWidget | null = null
  readonly widgets: readonly CanvasWidget[]
  private readonly background: string
  /** Height of all content, including the part that is scrolled out of view. */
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

  /** Returns false if no text field has the focus. */
  typeTextIfFocused(text: string): boolean {
    this.focusedWidget?.type?.(text)
    return this.focusedWidget !== null
  }

  pressKeyIfFocused(key: string, modifiers: ModifierKeys): boolean {
    this.focusedWidget?.pressKey?.(key, modifiers)
    return this.focusedWidget !== null
  }

  focusWidget(widget: CanvasWidget | null): void {
    this.focusedWidget = widget
  }
}

const isInteractive = (widget: CanvasWidget) => Boolean(widget.click ?? widget.drag ?? widget.type)
