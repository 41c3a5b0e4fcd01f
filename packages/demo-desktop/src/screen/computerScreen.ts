// The demo computer's own screen: a few windows that can be moved, clicked, scrolled and typed into, over a harbour whose
// lighthouse they switch.
import type { Clock } from '../clock.ts'
import { type Box, fill, holds, newCanvas, outline, type Pen, write } from './canvas.ts'
import type { Held, Spot } from './panel.ts'
import { harbour } from './wallpaper.ts'
import { type DeskWindow, deskWindows } from './windows.ts'

export const SCREEN = { width: 1280, height: 800 }
/**
 * `BAR` and `TITLE` are the heights of the bar at the top and of a window's title. Drawing, hit
 * tests and the limits for moving windows share them, so that they stay in step.
 */
const BAR = 34
const TITLE = 40
const DOCK = { y: 724, height: 64, step: 84 }
const QUALITY = 72
const IN_HAND_MS = 3000

/**
 * The picture isn't scaled, so a point in it becomes a screen position by adding `region.x` and
 * `region.y`.
 */
export interface Capture {
  bytes: Buffer
  region: Box
}

/**
 * Input changes the windows, the lights or the pointer and raises `changes`; `capture` draws a new
 * picture only if that counter, the requested window or the displayed minute differs from last
 * time. `click` and `drag` are composed of `move`, `down` and `up`, in this order. New code that
 * changes something visible has to raise `changes`, or `capture` may return the previous picture.
 */
export class ComputerScreen {
  /** An emergency stop takes it from them. */
  isOpenToAgents = true
  /**
   * The windows get this same object, and the wallpaper is drawn from it, so a switch in a window
   * shows in the harbour. Change its fields and don't replace it.
   */
  readonly lights = { lamp: false, horn: false, harbour: true, brightness: 0.6, night: true }
  readonly clipboard = { text: '' }
  /** The topmost last. */
  private readonly windows: DeskWindow[]
  private cursor: Spot = { x: 640, y: 420 }
  private menu: Spot | null = null
  /**
   * `from` is the pointer's last position, not the one where the drag began.
   */
  private moving: { window: DeskWindow; from: Spot } | null = null
  /**
   * Only the latest picture is kept, so alternating between two windows draws each time.
   */
  private drawn: { key: string; capture: Capture } | null = null
  private changes = 0
  /**
   * Minus infinity makes the time since the last action infinite, so a new screen isn't in hand,
   * whatever the clock shows.
   */
  private personActedAt = Number.NEGATIVE_INFINITY
  private readonly clock: Clock

  constructor(clock: Clock) {
    this.clock = clock
    this.windows = deskWindows(this.lights, this.clipboard)
  }

  /** Somebody clicks or types on it: agents wait until he is done. */
  get isInHand(): boolean {
    return this.clock.now() - this.personActedAt < IN_HAND_MS
  }

  /**
   * Each call starts the three seconds anew. The input methods neither call this nor check
   * `isInHand`; that is up to their callers.
   */
  takeInHand(): void {
    this.personActedAt = this.clock.now()
  }

  /** Those that are open, the topmost first. */
  list(): { id: string; title: string; appName: string }[] {
    return this.open.toReversed().map(({ id, title, appName }) => ({ id, title, appName }))
  }

  /** Null when there is no such window. */
  capture(windowId?: string): Capture | null {
    // Null stands for the whole screen and undefined for a window that wasn't found. Closed
    // windows count as not found.
    const window = windowId === undefined ? null : this.open.find(({ id }) => id === windowId)
    if (window === undefined) return null
    // The time is included because the bar displays it, so a picture expires with the minute even
    // if nobody touches the screen.
    const key = `${this.changes} ${windowId} ${this.time()}`
    if (this.drawn?.key === key) return this.drawn.capture
    const region = window ? seen(window.box) : { x: 0, y: 0, ...SCREEN }
    const canvas = newCanvas(region.width, region.height)
    const pen = canvas.getContext('2d')
    // Everything is drawn in screen coordinates, so shifting the pen is enough to get one window's
    // part. Such a picture shows the window without the ones that cover it.
    pen.translate(-region.x, -region.y)
    if (window) this.drawWindow(pen, window)
    else this.drawAll(pen)
    this.drawCursor(pen)
    const capture = { bytes: canvas.toBuffer('image/jpeg', QUALITY), region }
    this.drawn = { key, capture }
    return capture
  }

  // ---- Mouse and keyboard

  move(at: Spot): void {
    this.cursor = at
    this.changes++
    if (!this.moving) {
      const top = this.open.at(-1)
      // The pointer's position goes to the topmost window even if it is outside of it, so the
      // panel may get negative coordinates.
      if (top) top.panel.move(inside(top, at))
      return
    }
    const { window, from } = this.moving
    // Keeps at least 80 pixels of the window on the screen: one that is 400 wide can go from -320
    // to 1200. The next line keeps its title between the bar and the dock, from 34 to 684.
    window.box.x = Math.min(SCREEN.width - 80, Math.max(80 - window.box.width, window.box.x + at.x - from.x))
    window.box.y = Math.min(DOCK.y - TITLE, Math.max(BAR, window.box.y + at.y - from.y))
    this.moving.from = at
  }

  click(at: Spot, button: 'left' | 'right', clicks: number): void {
    // Comes first because it sets the pointer and raises `changes` for all the branches below.
    this.move(at)
    if (button === 'right') {
      this.menu = at
      return
    }
    if (this.menu) {
      // An open menu takes the click: on its only entry it switches between day and night, and
      // elsewhere it just closes. The windows below get nothing.
      if (holds(menuBox(this.menu), at)) this.lights.night = !this.lights.night
      this.menu = null
      return
    }
    this.down(at)
    this.up(at, clicks)
  }

  /**
   * What happens depends on where `down` lands. On a title, the move shifts the window by the
   * difference between the points, within its limits; on the content, the panel gets the three
   * steps itself.
   */
  drag(from: Spot, to: Spot): void {
    this.move(from)
    this.down(from)
    this.move(to)
    this.up(to, 1)
  }

  /** As an agent does it, wherever the window stands. */
  switchLamp(): void {
    this.lights.lamp = !this.lights.lamp
    this.changes++
  }

  scroll(at: Spot, by: number): void {
    this.cursor = at
    this.changes++
    const window = this.windowAt(at)
    // Scrolls the window under the pointer, which needn't be the topmost, and doesn't raise it.
    // The title isn't part of the visible height.
    window?.panel.scroll(by, window.box.height - TITLE)
  }

  type(text: string): void {
    this.changes++
    this.open.at(-1)?.panel.type(text)
  }

  press(key: string, held: Held): void {
    this.changes++
    // Escape closes the menu and still reaches the panel below.
    if (key === 'escape') this.menu = null
    this.open.at(-1)?.panel.press(key, held)
  }

  private down(at: Spot): void {
    // The dock is drawn over the windows, so it is tested before them.
    const docked = this.docked().find(({ box }) => holds(box, at))
    const window = docked?.window ?? this.windowAt(at)
    if (!window) return
    window.isOpen = true
    // Moves the window to the end, which makes it the topmost: A, B, C becomes B, C, A after a
    // press on A.
    this.windows.push(...this.windows.splice(this.windows.indexOf(window), 1))
    if (docked) return
    // Below the title, the press belongs to the panel. In the title, the close button is tested
    // first, and the rest starts a move.
    if (at.y >= window.box.y + TITLE) window.panel.down(inside(window, at))
    else if (holds(closing(window), at)) window.isOpen = false
    else this.moving = { window, from: at }
  }

  private up(at: Spot, clicks: number): void {
    const top = this.open.at(-1)
    // A window that was being moved got no `down` in its panel, so it gets no `up` either.
    if (!this.moving && top) top.panel.up(inside(top, at), clicks)
    this.moving = null
  }

  private get open(): DeskWindow[] {
    return this.windows.filter(({ isOpen }) => isOpen)
  }

  private windowAt(at: Spot): DeskWindow | undefined {
    // Searches from the end, so that of overlapping windows the topmost is found.
    return this.open.findLast(({ box }) => holds(box, at))
  }

  // ---- Drawing

  private drawAll(pen: Pen): void {
    // Later drawings cover earlier ones: wallpaper, windows from the bottom up, bar, dock and
    // finally the menu.
    harbour(pen, SCREEN, this.lights)
    for (const window of this.open) this.drawWindow(pen, window)
    fill(pen, { x: 0, y: 0, width: SCREEN.width, height: BAR }, 'rgba(12, 20, 32, 0.82)')
    const top = this.open.at(-1)
    write(pen, top?.appName ?? 'Desktop', 18, BAR / 2, { size: 16, weight: 600, colour: '#ffffff' })
    write(pen, this.time(), SCREEN.width - 66, BAR / 2, { size: 16, colour: '#ffffff' })
    const docked = this.docked()
    const first = docked[0]!.box
    // Leaves a margin of 12 on both sides of the icons. It is measured from the first icon, so
    // there has to be at least one window, open or not.
    const dock = { x: first.x - 12, y: DOCK.y, width: docked.length * DOCK.step + 4, height: DOCK.height }
    fill(pen, dock, 'rgba(255, 255, 255, 0.28)', 18)
    const look = { size: 26, weight: 600, colour: '#ffffff' } as const
    for (const { box, window } of docked) {
      fill(pen, box, window.colour, 14)
      write(pen, window.appName.charAt(0), box.x + 23, box.y + 27, look)
      if (window.isOpen) fill(pen, { x: box.x + 29, y: box.y + 56, width: 6, height: 4 }, '#ffffff', 2)
    }
    if (this.menu) this.drawMenu(pen, menuBox(this.menu))
  }

  private drawWindow(pen: Pen, window: DeskWindow): void {
    const { box, panel, title } = window
    const shade = { ...box, x: box.x - 5, y: box.y + 2, width: box.width + 10, height: box.height + 6 }
    fill(pen, shade, 'rgba(0, 0, 0, 0.22)', 16)
    fill(pen, box, '#ffffff', 12)
    fill(pen, { ...box, height: TITLE + 12 }, window === this.open.at(-1) ? '#e4eaef' : '#f1f4f6', 12)
    panel.draw(pen, { ...box, y: box.y + TITLE, height: box.height - TITLE })
    fill(pen, closing(window), '#e05a47', 9)
    write(pen, title, box.x + 46, box.y + TITLE / 2, { size: 16, weight: 600 })
  }

  private drawMenu(pen: Pen, box: Box): void {
    fill(pen, box, '#ffffff', 10)
    outline(pen, box, '#c9d2da', 10)
    write(pen, this.lights.night ? 'Make it day' : 'Make it night', box.x + 18, box.y + 24)
  }

  private drawCursor(pen: Pen): void {
    drawPointer(pen, this.cursor)
  }

  private docked(): { window: DeskWindow; box: Box }[] {
    // Sorted by id, because the order in `windows` changes with each raise and the icons would
    // otherwise jump. `toSorted` leaves the original order alone.
    const inOrder = this.windows.toSorted((one, other) => one.id.localeCompare(other.id))
    // The 10 centers an icon of 64 in its step of 84. With four windows, the icons start at 482,
    // 566, 650 and 734.
    const left = (SCREEN.width - inOrder.length * DOCK.step) / 2 + 10
    return inOrder.map((window, place) => ({
      window,
      box: { x: left + place * DOCK.step, y: DOCK.y + 3, width: 64, height: 52 },
    }))
  }

  private time(): string {
    // Takes hours and minutes out of the ISO string, such as `09:41`. The time is therefore in
    // UTC.
    return new Date(this.clock.now()).toISOString().slice(11, 16)
  }
}

export function drawPointer(pen: Pen, { x, y }: Spot, colour = '#111111'): void {
  pen.beginPath()
  // Offsets from the tip, which is the pointer's actual position. On an empty path, the first
  // `lineTo` only sets the starting point.
  for (const [dx, dy] of [
    [0, 0],
    [0, 22],
    [6, 17],
    [10, 26],
    [14, 24],
    [10, 15],
    [17, 15],
  ] as const) {
    pen.lineTo(x + dx, y + dy)
  }
  pen.closePath()
  pen.fillStyle = colour
  pen.fill()
  pen.strokeStyle = '#ffffff'
  pen.lineWidth = 2
  pen.stroke()
}

/**
 * Converts to the panel's coordinates, which start below the title. For a window at (100, 80), the
 * point (150, 200) becomes (50, 80).
 */
const inside = ({ box }: DeskWindow, at: Spot): Spot => ({ x: at.x - box.x, y: at.y - box.y - TITLE })
const closing = ({ box }: DeskWindow): Box => ({ x: box.x + 14, y: box.y + 11, width: 18, height: 18 })
const menuBox = ({ x, y }: Spot): Box => ({ x, y, width: 190, height: 48 })

/** What of a window lies on the screen. */
function seen({ x, y, width, height }: Box): Box {
  // A window 400 wide at -320 gives `left` 0 and a width of 80. The limits in `move` keep the size
  // above zero for windows that have been moved.
  const [left, top] = [Math.max(0, x), Math.max(0, y)]
  return {
    x: left,
    y: top,
    width: Math.min(SCREEN.width, x + width) - left,
    height: Math.min(SCREEN.height, y + height) - top,
  }
}
