// The on-screen keyboard. It opens when a field gets the focus and closes when the focus is lost, and the app receives
// an event for each animation frame. Views behind the keyboard can be neither seen nor touched.
import { setTimeout as delay } from 'node:timers/promises'
import type { SimulatedAppHost } from '../appHost.ts'
import { isScreenCovered, type NativeView } from '../views/view.ts'

/** In points, for portrait and landscape. */
const KEYBOARD_HEIGHTS = [300, 200] as const
/**
 * The keyboard opens after this delay. By then, any entrance animation that started with the focus has ended, as on a
 * real phone.
 */
const OPEN_DELAY_MS = 400
const FRAME_COUNT = 10
const FRAME_MS = 16

export class OnScreenKeyboard {
  private readonly host: SimulatedAppHost
  private readonly fullHeight: number
  /** How much of the display the keyboard covers at the moment, in points. */
  coveredHeight = 0
  private targetHeight = 0
  /** The target height that the app was last notified of. */
  private reportedHeight = 0
  private animationCount = 0
  private focusedField: NativeView | null = null

  constructor(host: SimulatedAppHost) {
    this.host = host
    const { width, height } = host.device.screen
    this.fullHeight = KEYBOARD_HEIGHTS[width > height ? 1 : 0]
  }

  isFieldFocused(field: NativeView): boolean {
    return this.focusedField === field
  }

  /** Whether the keyboard is completely open for this field, so that the user can type. */
  canTypeInto(field: NativeView): boolean {
    return this.isFieldFocused(field) && this.coveredHeight === this.fullHeight
  }

  /** Closes the keyboard if its field was removed, or if another screen now covers the field. */
  closeIfFieldIsHidden(): void {
    let above = this.focusedField
    while (above?.node && !isScreenCovered(above)) above = above.parent
    if (above) this.focusField(null)
  }

  /** Pass null to remove the focus from the current field. */
  focusField(field: NativeView | null): void {
    const before = this.focusedField
    if (before === field) return
    this.focusedField = field
    if (before?.node) this.host.views.dispatchEvent(before, 'topBlur')
    if (field) this.host.views.dispatchEvent(field, 'topFocus')
    void this.animateToHeight(field ? this.fullHeight : 0)
  }

  private async animateToHeight(height: number): Promise<void> {
    if (this.targetHeight === height) return
    this.targetHeight = height
    const animation = ++this.animationCount
    if (height > 0) await delay(OPEN_DELAY_MS)
    const before = this.coveredHeight
    if (animation !== this.animationCount || this.reportedHeight === height) return
    this.reportedHeight = height
    const direction = height > 0 ? 'Show' : 'Hide'
    const event = {
      height,
      duration: FRAME_COUNT * FRAME_MS,
      target: -1,
      type: 'default',
      appearance: 'light',
    }
    this.host.emitDeviceEvent(`KeyboardController::keyboardWill${direction}`, {
      ...event,
      timestamp: Date.now(),
    })
    this.dispatchHeightChangeEvent('MoveStart', height)
    for (let frame = 1; frame <= FRAME_COUNT; frame++) {
      await delay(FRAME_MS)
      // Stop, because a newer animation has started.
      if (animation !== this.animationCount) return
      this.coveredHeight = before + ((height - before) * frame) / FRAME_COUNT
      this.dispatchHeightChangeEvent('Move', this.coveredHeight)
    }
    this.dispatchHeightChangeEvent('MoveEnd', height)
    this.host.emitDeviceEvent(`KeyboardController::keyboardDid${direction}`, {
      ...event,
      timestamp: Date.now(),
    })
    this.emitShownOrHiddenEvent(direction, height)
  }

  /** React Native's own keyboard events. Lists use them to decide whether a tap may be meant to close the keyboard. */
  private emitShownOrHiddenEvent(showOrHide: string, height: number): void {
    const { screen } = this.host.device
    const endCoordinates = { screenX: 0, screenY: screen.height - height, width: screen.width, height }
    this.host.emitDeviceEvent(`keyboardDid${showOrHide}`, { duration: 0, easing: 'keyboard', endCoordinates })
  }

  private dispatchHeightChangeEvent(type: string, height: number): void {
    const { views } = this.host
    const payload = {
      height,
      progress: height / this.fullHeight,
      duration: FRAME_COUNT * FRAME_MS,
      target: -1,
    }
    for (const view of views.mountedViews)
      if (view.viewName === 'KeyboardControllerView') views.dispatchEvent(view, `topKeyboard${type}`, payload)
  }
}
