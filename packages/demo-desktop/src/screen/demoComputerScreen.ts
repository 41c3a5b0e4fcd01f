// The demo computer's screen. It has a few windows that can be moved, clicked, scrolled and typed into. The wallpaper
// shows a harbour with a lighthouse, which can be controlled in one of the windows.
import type { Clock } from '../clock.ts'
import {
  type CanvasContext,
  containsPoint,
  createCanvas,
  drawText,
  fillRect,
  type Rect,
  strokeRect,
} from './canvas.ts'
import type { ModifierKeys, Point } from './scrollableWidgetPanel.ts'
import { drawWallpaper } from './wallpaper.ts'
import { createDesktopWindows, type DesktopWindow } from './windows.ts'

/**
 * Size in pixels of the area that all positions in this class refer to. The window limits, dock,
 * context menu and full screenshot are derived from it.
 */
export const COMPUTER_SCREEN_SIZE = { width: 1280, height: 800 }
const MENU_BAR_HEIGHT = 34
const TITLE_BAR_HEIGHT = 40
/**
 * `step` is the distance between the left edges of two neighbouring icons. The icons are 64 wide,
 * which leaves gaps of 20.
 */
const DOCK = { y: 724, height: 64, step: 84 }
const JPEG_QUALITY = 72
const USER_ACTIVITY_TIMEOUT_MS = 3000

/**
 * `bytes` holds a JPEG. `region` tells where its top left pixel lies on the screen, so a position
 * in a window's image must be shifted by `region.x` and `region.y` before it is used for a click.
 */
export interface Screenshot {
  bytes: Buffer
  region: Rect
}

export class DemoComputerScreen {
  /** Whether agents may use the screen. An emergency stop sets this to false. */
  areAgentsAllowed = true
  /**
   * The constructor hands this same object to the windows, and each drawing reads it again. Change
   * its fields in place.
   */
  readonly wallpaper = { lamp: false, horn: false, harbour: true, brightness: 0.6, night: true }
  readonly clipboard = { text: '' }
  /** All windows, from back to front. */
  private readonly windows: DesktopWindow[]
  private cursor: Point = { x: 640, y: 420 }
  private menuPosition: Point | null = null
  private draggedWindow: { window: DesktopWindow; from: Point } | null = null
  /**
   * Holds just the latest capture. Alternating between two windows therefore draws each image
   * anew.
   */
  private lastCapture: { key: string; capture: Screenshot } | null = null
  /**
   * Part of the screenshot key. A method that changes anything visible must raise it, or
   * `captureScreenshot` may return an outdated image.
   */
  private changeCount = 0
  /**
   * Minus infinity makes the user inactive until the first recorded input. With 0, a clock that
   * starts at 0 would report an active user for three seconds.
   */
  private lastUserInputAt = Number.NEGATIVE_INFINITY
  private readonly clock: Clock

  constructor(clock: Clock) {
    this.clock = clock
    this.windows = createDesktopWindows(this.wallpaper, this.clipboard)
  }

  /** Whether the user has clicked or typed within the last few seconds. Agents wait until this is false. */
  get isUserActive(): boolean {
    return this.clock.now() - this.lastUserInputAt < USER_ACTIVITY_TIMEOUT_MS
  }

  /**
   * The input methods below don't call this, so whoever passes on the user's input has to record
   * it as well.
   */
  recordUserActivity(): void {
    this.lastUserInputAt = this.clock.now()
  }

  /** Returns all open windows, from front to back. */
  listWindows(): { id: string; title: string; appName: string }[] {
    return this.openWindows.toReversed().map(({ id, title, appName }) => ({ id, title, appName }))
  }

  /** Captures one window, or the complete screen without `windowId`. Returns null if the window isn't open. */
  captureScreenshot(windowId?: string): Screenshot | null {
    // `null` stands for the complete screen, while `undefined` means that no open window has this
    // id.
    const window = windowId === undefined ? null : this.openWindows.find(({ id }) => id === windowId)
    if (window === undefined) return null
    // The time is included because the menu bar shows it: a full capture has a key such as "7
    // undefined 21:30", which expires with the minute even if nothing else happens.
    const key = `${this.changeCount} ${windowId} ${this.formatClockTime()}`
    if (this.lastCapture?.key === key) return this.lastCapture.capture
    const region = window ? visiblePartOf(window.box) : { x: 0, y: 0, ...COMPUTER_SCREEN_SIZE }
    const canvas = createCanvas(region.width, region.height)
    const pen = canvas.getContext('2d')
    // Everything is drawn in screen coordinates. The shift puts the region's corner at the canvas
    // origin, and whatever lies outside is cut off.
    pen.translate(-region.x, -region.y)
    // A single window is drawn without those in front of it, so its image is complete even where
    // it is covered on the screen.
    if (window) this.drawWindow(pen, window)
    else this.drawScreen(pen)
    this.drawCursor(pen)
    const capture = { bytes: canvas.toBuffer('image/jpeg', JPEG_QUALITY), region }
    this.lastCapture = { key, capture }
    return capture
  }

  // ---- Mouse and keyboard

  mouseMove(at: Point): void {
    this.cursor = at
    this.changeCount++
    if (!this.draggedWindow) {
      const top = this.openWindows.at(-1)
      if (top) top.panel.mouseMove(toPanelPoint(top, at))
      return
    }
    const { window, from } = this.draggedWindow
    // At least 80 pixels of the window stay on the screen at either side. A window 600 wide can
    // have an `x` from -520 to 1200.
    window.box.x = Math.min(
      COMPUTER_SCREEN_SIZE.width - 80,
      Math.max(80 - window.box.width, window.box.x + at.x - from.x),
    )
    // Keeps the title bar between the menu bar and the dock, with `y` from 34 to 684, so that the
    // window can be grabbed again.
    window.box.y = Math.min(
      DOCK.y - TITLE_BAR_HEIGHT,
      Math.max(MENU_BAR_HEIGHT, window.box.y + at.y - from.y),
    )
    // Each move adds only the distance since the previous one, so the starting point has to
    // advance too.
    this.draggedWindow.from = at
  }

  /**
   * A right click only places the context menu. While that menu is open, the next left click
   * either switches between day and night or just closes it, and never reaches a window.
   */
  click(at: Point, button: 'left' | 'right', clicks: number): void {
    this.mouseMove(at)
    if (button === 'right') {
      this.menuPosition = at
      return
    }
    if (this.menuPosition) {
      if (containsPoint(menuRect(this.menuPosition), at)) this.wallpaper.night = !this.wallpaper.night
      this.menuPosition = null
      return
    }
    this.mouseDown(at)
    this.mouseUp(at, clicks)
  }

  /**
   * `mouseDown` brings the window to the front, which is why the following move and release find
   * the right panel as the top one. If the title bar was hit, the window itself moves instead.
   */
  drag(from: Point, to: Point): void {
    this.mouseMove(from)
    this.mouseDown(from)
    this.mouseMove(to)
    this.mouseUp(to, 1)
  }

  /**
   * Switches the lamp without a click. An agent can't rely on clicks here, because the user may have moved the window
   * with the switch.
   */
  toggleWallpaperLamp(): void {
    this.wallpaper.lamp = !this.wallpaper.lamp
    this.changeCount++
  }

  /**
   * Scrolls the window under the pointer, which needn't be the front one and isn't raised. The
   * panel gets the height without the title bar to limit its scrolling.
   */
  scroll(at: Point, deltaY: number): void {
    this.cursor = at
    this.changeCount++
    const window = this.windowAt(at)
    window?.panel.scroll(deltaY, window.box.height - TITLE_BAR_HEIGHT)
  }

  typeText(text: string): void {
    this.changeCount++
    this.openWindows.at(-1)?.panel.typeTextIfFocused(text)
  }

  pressKey(key: string, modifiers: ModifierKeys): void {
    this.changeCount++
    if (key === 'escape') this.menuPosition = null
    this.openWindows.at(-1)?.panel.pressKeyIfFocused(key, modifiers)
  }

  private mouseDown(at: Point): void {
    // The dock is checked first because it is drawn over the windows.
    const docked = this.dockItems().find(({ box }) => containsPoint(box, at))
    const window = docked?.window ?? this.windowAt(at)
    if (!window) return
    window.isOpen = true
    // Moves the window to the end, which is the front: pressing `a` in [a, b, c] gives [b, c, a].
    this.windows.push(...this.windows.splice(this.windows.indexOf(window), 1))
    if (docked) return
    if (at.y >= window.box.y + TITLE_BAR_HEIGHT) window.panel.mouseDown(toPanelPoint(window, at))
    else if (containsPoint(closeButtonOf(window), at)) window.isOpen = false
    else this.draggedWindow = { window, from: at }
  }

  private mouseUp(at: Point, clicks: number): void {
    const top = this.openWindows.at(-1)
    // A dragged window's panel gets no release. Otherwise the top panel gets one even without a
    // press before it, for example after a click on the dock.
    if (!this.draggedWindow && top) top.panel.mouseUp(toPanelPoint(top, at), clicks)
    this.draggedWindow = null
  }

  /**
   * Builds a new array each time, still from back to front. Reordering has to be done on
   * `windows`.
   */
  private get openWindows(): DesktopWindow[] {
    return this.windows.filter(({ isOpen }) => isOpen)
  }

  private windowAt(at: Point): DesktopWindow | undefined {
    return this.openWindows.findLast(({ box }) => containsPoint(box, at))
  }

  // ---- Drawing

  private drawScreen(pen: CanvasContext): void {
    // Later drawings cover earlier ones, so the order is wallpaper, windows, menu bar, dock and
    // context menu.
    drawWallpaper(pen, COMPUTER_SCREEN_SIZE, this.wallpaper)
    for (const window of this.openWindows) this.drawWindow(pen, window)
    fillRect(
      pen,
      { x: 0, y: 0, width: COMPUTER_SCREEN_SIZE.width, height: MENU_BAR_HEIGHT },
      'rgba(12, 20, 32, 0.82)',
    )
    const top = this.openWindows.at(-1)
    drawText(pen, top?.appName ?? 'Desktop', 18, MENU_BAR_HEIGHT / 2, {
      size: 16,
      weight: 600,
      color: '#ffffff',
    })
    drawText(pen, this.formatClockTime(), COMPUTER_SCREEN_SIZE.width - 66, MENU_BAR_HEIGHT / 2, {
      size: 16,
      color: '#ffffff',
    })
    const docked = this.dockItems()
    const first = docked[0]!.box
    // Leaves a margin of 12 on both sides. Three icons start at 524 and end at 756, and the dock
    // reaches from 512 to 768.
    const dock = { x: first.x - 12, y: DOCK.y, width: docked.length * DOCK.step + 4, height: DOCK.height }
    fillRect(pen, dock, 'rgba(255, 255, 255, 0.28)', 18)
    const iconStyle = { size: 26, weight: 600, color: '#ffffff' } as const
    for (const { box, window } of docked) {
      fillRect(pen, box, window.color, 14)
      drawText(pen, window.appName.charAt(0), box.x + 23, box.y + 27, iconStyle)
      if (window.isOpen) fillRect(pen, { x: box.x + 29, y: box.y + 56, width: 6, height: 4 }, '#ffffff', 2)
    }
    if (this.menuPosition) this.drawContextMenu(pen, menuRect(this.menuPosition))
  }

  private drawWindow(pen: CanvasContext, window: DesktopWindow): void {
    const { box, panel, title } = window
    const shadow = { ...box, x: box.x - 5, y: box.y + 2, width: box.width + 10, height: box.height + 6 }
    fillRect(pen, shadow, 'rgba(0, 0, 0, 0.22)', 16)
    fillRect(pen, box, '#ffffff', 12)
    // The bar is 12 higher than needed, so its rounded lower corners fall into the area that the
    // panel is given next.
    fillRect(
      pen,
      { ...box, height: TITLE_BAR_HEIGHT + 12 },
      window === this.openWindows.at(-1) ? '#e4eaef' : '#f1f4f6',
      12,
    )
    panel.draw(pen, { ...box, y: box.y + TITLE_BAR_HEIGHT, height: box.height - TITLE_BAR_HEIGHT })
    fillRect(pen, closeButtonOf(window), '#e05a47', 9)
    drawText(pen, title, box.x + 46, box.y + TITLE_BAR_HEIGHT / 2, { size: 16, weight: 600 })
  }

  private drawContextMenu(pen: CanvasContext, box: Rect): void {
    fillRect(pen, box, '#ffffff', 10)
    strokeRect(pen, box, '#c9d2da', 10)
    drawText(pen, this.wallpaper.night ? 'Make it day' : 'Make it night', box.x + 18, box.y + 24)
  }

  private drawCursor(pen: CanvasContext): void {
    drawMousePointer(pen, this.cursor)
  }

  private dockItems(): { window: DesktopWindow; box: Rect }[] {
    // Sorting by id keeps the icons in place, although `windows` changes its order with each
    // press. `toSorted` copies, which leaves the stacking untouched.
    const inOrder = this.windows.toSorted((one, other) => one.id.localeCompare(other.id))
    const left = (COMPUTER_SCREEN_SIZE.width - inOrder.length * DOCK.step) / 2 + 10
    return inOrder.map((window, index) => ({
      window,
      box: { x: left + index * DOCK.step, y: DOCK.y + 3, width: 64, height: 52 },
    }))
  }

  private formatClockTime(): string {
    // Takes "21:30" from a text like "21:30:05 GMT+0200", in the local time zone.
    return new Date(this.clock.now()).toTimeString().slice(0, 5)
  }
}

/**
 * The tip of the arrow is exactly at the given point. The first `lineTo` of an empty path only
 * sets its start.
 */
export function drawMousePointer(pen: CanvasContext, { x, y }: Point, color = '#111111'): void {
  pen.beginPath()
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
  pen.fillStyle = color
  pen.fill()
  pen.strokeStyle = '#ffffff'
  pen.lineWidth = 2
  pen.stroke()
}

/**
 * Scrolling isn't considered here. For a window at (200, 100), the screen point (250, 180) becomes
 * (50, 40).
 */
const toPanelPoint = ({ box }: DesktopWindow, at: Point): Point => ({
  x: at.x - box.x,
  y: at.y - box.y - TITLE_BAR_HEIGHT,
})
const closeButtonOf = ({ box }: DesktopWindow): Rect => ({
  x: box.x + 14,
  y: box.y + 11,
  width: 18,
  height: 18,
})
/** Returns the position of the context menu, which stays on the screen. */
const menuRect = ({ x, y }: Point): Rect => ({
  x: Math.min(x, COMPUTER_SCREEN_SIZE.width - 190),
  y: Math.min(y, COMPUTER_SCREEN_SIZE.height - 48),
  width: 190,
  height: 48,
})

/** Returns the part of a window that is on the screen. */
function visiblePartOf({ x, y, width, height }: Rect): Rect {
  // A window with `x` -100 and width 600 gives a part from 0 with width 500.
  const [left, top] = [Math.max(0, x), Math.max(0, y)]
  return {
    x: left,
    y: top,
    width: Math.min(COMPUTER_SCREEN_SIZE.width, x + width) - left,
    height: Math.min(COMPUTER_SCREEN_SIZE.height, y + height) - top,
  }
}
