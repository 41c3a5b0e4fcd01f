// A page or the inside of a window: things that can be clicked, dragged, scrolled and typed into.
import { type Box, holds, type Pen } from './canvas.ts'

export interface Spot {
  x: number
  y: number
}

export interface Held {
  ctrl?: boolean
  alt?: boolean
  shift?: boolean
  meta?: boolean
}

/** One thing on a panel, in the panel's own places. */
export interface Widget extends Box {
  draw(pen: Pen, isFocused: boolean): void
  /** The button went down and up again on it. */
  click?(clicks: number): void
  /** It follows the pointer while the button is down. */
  drag?(at: Spot): void
  type?(text: string): void
  press?(key: string, held: Held): void
}

export class Panel {
  scrolled = 0
  private focused: Widget | null = null
  private pressed: Widget | null = null
  readonly widgets: readonly Widget[]
  private readonly background: string
  /** How far down its widgets reach. */
  private readonly length: number

  constructor(widgets: readonly Widget[], background = '#ffffff') {
    this.widgets = widgets
    this.background = background
    this.length = Math.max(0, ...widgets.map(({ y, height }) => y + height)) + 24
  }

  draw(pen: Pen, box: Box): void {
    pen.save()
    pen.beginPath()
    pen.roundRect(box.x, box.y, box.width, box.height, [0, 0, 12, 12])
    pen.clip()
    pen.fillStyle = this.background
    pen.fillRect(box.x, box.y, box.width, box.height)
    pen.translate(box.x, box.y - this.scrolled)
    for (const widget of this.widgets) widget.draw(pen, widget === this.focused)
    pen.restore()
  }

  down(at: Spot): void {
    const place = { x: at.x, y: at.y + this.scrolled }
    this.pressed = this.widgets.findLast(widget => isAlive(widget) && holds(widget, place)) ?? null
    this.focused = this.pressed?.type ? this.pressed : null
    this.pressed?.drag?.(place)
  }

  move(at: Spot): void {
    this.pressed?.drag?.({ x: at.x, y: at.y + this.scrolled })
  }

  up(at: Spot, clicks: number): void {
    const { pressed } = this
    this.pressed = null
    if (pressed && holds(pressed, { x: at.x, y: at.y + this.scrolled })) pressed.click?.(clicks)
  }

  scroll(by: number, height: number): void {
    this.scrolled = Math.min(Math.max(0, this.length - height), Math.max(0, this.scrolled + by))
  }

  /** False when nothing is there to be typed into. */
  type(text: string): boolean {
    this.focused?.type?.(text)
    return this.focused !== null
  }

  press(key: string, held: Held): boolean {
    this.focused?.press?.(key, held)
    return this.focused !== null
  }

  focus(widget: Widget | null): void {
    this.focused = widget
  }
}

const isAlive = (widget: Widget) => Boolean(widget.click ?? widget.drag ?? widget.type)
