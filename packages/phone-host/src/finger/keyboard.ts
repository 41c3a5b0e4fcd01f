// The on-screen keyboard: it rises for the field that has the focus and sinks when that is gone, in a few frames,
// and tells of each. What it covers can neither be seen nor touched.
import { setTimeout as rest } from 'node:timers/promises'
import type { Host } from '../host.ts'
import { type Family, isCovered } from '../views/view.ts'

/** Upright, and on a phone that lies turned. */
const HEIGHTS = [300, 200] as const
/** It comes when an entrance that began with the focus is over, as real ones do: nothing else moves any more. */
const COMES_AFTER_MS = 400
const FRAMES = 10
const FRAME_MS = 16

export class Keyboard {
  private readonly host: Host
  private readonly full: number
  /** How much of the display it covers at the moment. */
  covers = 0
  private height = 0
  /** Where the app was last told that it goes. */
  private told = 0
  private ways = 0
  private field: Family | null = null

  constructor(host: Host) {
    this.host = host
    const { width, height } = host.device.screen
    this.full = HEIGHTS[width > height ? 1 : 0]
  }

  belongsTo(family: Family): boolean {
    return this.field === family
  }

  /** There are keys to write with. */
  writesInto(family: Family): boolean {
    return this.belongsTo(family) && this.covers === this.full
  }

  /** A field that goes, or whose screen another one covers, takes the keyboard along. */
  leaveWhatIsGone(): void {
    let above = this.field
    while (above?.node && !isCovered(above)) above = above.parent
    if (above) this.focus(null)
  }

  /** Null when no field has the focus any more. */
  focus(family: Family | null): void {
    const before = this.field
    if (before === family) return
    this.field = family
    if (before?.node) this.host.views.tell(before, 'topBlur')
    if (family) this.host.views.tell(family, 'topFocus')
    void this.moveTo(family ? this.full : 0)
  }

  private async moveTo(height: number): Promise<void> {
    if (this.height === height) return
    this.height = height
    const turn = ++this.ways
    if (height > 0) await rest(COMES_AFTER_MS)
    const before = this.covers
    if (turn !== this.ways || this.told === height) return
    this.told = height
    const way = height > 0 ? 'Show' : 'Hide'
    const event = { height, duration: FRAMES * FRAME_MS, target: -1, type: 'default', appearance: 'light' }
    this.host.emit(`KeyboardController::keyboardWill${way}`, { ...event, timestamp: Date.now() })
    this.tellViews('MoveStart', height)
    for (let frame = 1; frame <= FRAMES; frame++) {
      await rest(FRAME_MS)
      // The next way has begun.
      if (turn !== this.ways) return
      this.covers = before + ((height - before) * frame) / FRAMES
      this.tellViews('Move', this.covers)
    }
    this.tellViews('MoveEnd', height)
    this.host.emit(`KeyboardController::keyboardDid${way}`, { ...event, timestamp: Date.now() })
    this.tellLists(way, height)
  }

  /** React Native's own word. By it, lists know whether a tap may be meant to close the keyboard. */
  private tellLists(way: string, height: number): void {
    const { screen } = this.host.device
    const endCoordinates = { screenX: 0, screenY: screen.height - height, width: screen.width, height }
    this.host.emit(`keyboardDid${way}`, { duration: 0, easing: 'keyboard', endCoordinates })
  }

  private tellViews(type: string, height: number): void {
    const { views } = this.host
    const payload = { height, progress: height / this.full, duration: FRAMES * FRAME_MS, target: -1 }
    for (const family of views.live)
      if (family.viewName === 'KeyboardControllerView') views.tell(family, `topKeyboard${type}`, payload)
  }
}
