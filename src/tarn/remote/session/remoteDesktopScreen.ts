// The computer's own screen. Screenshots are loaded one after the other, and input is sent as requests.
import { type TextKey, t } from '@/i18n'
import { plainFailure } from '@/i18n/failures/plainFailureText'
import type { Clock, Stop } from '../../clock'
import { deliveryStatus, UPDATE_TARN } from '../../link/requestErrors'
import type { ValidatingRpcLink } from '../../link/validatedRequests'
import type { RunCommand } from '../../methods/command'
import {
  type ComputerScreenshot,
  type ComputerState,
  type ComputerStatus,
  computerScreenStateShape,
} from '../../methods/remoteControlShapes'
import { INPUT_FRESHNESS_MAX_MS, type RemoteInputEvent } from '../control/inputEvents'
import {
  DEFAULT_CAPTURE_RECT,
  isOffMainDisplay,
  mapDesktopPoint,
  nextDesktopPollDelayMs,
  type RemotePoint,
  resolveDesktopCaptureRect,
} from '../control/remoteScreenGeometry'
import { sendDesktopText } from '../control/sendDesktopText'
import * as commands from '../remoteControlCommands'
import type { ConnectionAndAppVisibility, RemoteScreen, RemoteScreenDependencies } from './remoteScreen'
import { viewOnlyModeText } from './remoteScreenViewModel'

/** A separate connection for screenshots. They are large, and would otherwise delay chats and clicks. */
interface ScreenshotLink extends Pick<ValidatingRpcLink, 'query'> {
  /** Called after the phone slept or switched networks. */
  wake(): void
  close(): void
}

/**
 * A screenshot that took longer to arrive can only be watched. The screen may have changed in the meantime, so the user
 * can't click on it.
 */
const MAX_TRANSFER_MS_TO_CLICK = 10_000
/**
 * A screenshot counts as outdated if the next one doesn't arrive within this time. The user could otherwise click on
 * something that has changed.
 */
const SCREENSHOT_MAX_AGE_MS = 4000
/** How long the computer may take for each typed character. */
const TYPING_MS_PER_CHAR = 20
const DEFAULT_DRAG_MS = 250
/**
 * How often to check whether the screen can be shown and controlled now. The user may be granting a missing permission
 * on the computer.
 */
const STATUS_CHECK_DELAY_MS = 3000

const TEXT_NOT_SENT: TextKey = 'Could not send text to your computer.'

export class RemoteDesktopScreen implements RemoteScreen {
  /** The part of the desktop that the latest screenshot shows. */
  private capture = DEFAULT_CAPTURE_RECT
  private failureCount = 0
  private stopPollTimer: Stop = () => {}
  private stopStatusTimer: Stop = () => {}
  /** Increases whenever watching starts or ends. Responses to earlier requests are ignored. */
  private watchSessionId = 0
  private phoneStatus: ConnectionAndAppVisibility = { connected: false, isAppVisible: true }
  private readonly dependencies: RemoteScreenDependencies
  private readonly clock: Clock
  private readonly command: RunCommand
  private readonly openLink: () => ScreenshotLink
  private link: ScreenshotLink | null = null

  constructor(
    dependencies: RemoteScreenDependencies,
    clock: Clock,
    command: RunCommand,
    openLink: () => ScreenshotLink,
  ) {
    this.dependencies = dependencies
    this.clock = clock
    this.command = command
    this.openLink = openLink
  }

  /**
   * Starts or stops watching. Loads everything again after a break, because the user may have changed settings on the
   * computer.
   */
  pauseOrResumeStreaming(phoneStatus: ConnectionAndAppVisibility): void {
    const couldWatch = this.phoneStatus.connected && this.phoneStatus.isAppVisible
    const canWatch = phoneStatus.connected && phoneStatus.isAppVisible
    this.phoneStatus = phoneStatus
    if (canWatch === couldWatch) return
    this.stopWatching()
    this.stopStatusTimer()
    if (!canWatch) {
      this.dependencies.markFrameOutdated()
      return
    }
    if (this.link) this.link.wake()
    else this.link = this.openLink()
    this.failureCount = 0
    void this.startWatching(this.watchSessionId)
  }

  handleNewConnection(): void {
    this.link?.wake()
  }

  selectWindow(selectedWindowId: string | null): void {
    if (this.dependencies.state.selectedWindowId === selectedWindowId) return
    this.dependencies.update({ selectedWindowId })
    if (
      this.dependencies.state.desktopBlockedText ||
      !this.phoneStatus.connected ||
      !this.phoneStatus.isAppVisible
    )
      return
    this.stopWatching()
    void this.fetchScreenshot(this.watchSessionId)
  }

  async refreshWindows(): Promise<void> {
    const { watchSessionId } = this
    const response = await commands.listComputerWindows(this.command).catch(() => null)
    if (!response || watchSessionId !== this.watchSessionId) return
    this.dependencies.update({ windows: response.windows })
    const { selectedWindowId } = this.dependencies.state
    // If the selected window was closed on the computer, show the complete desktop.
    if (selectedWindowId && !response.windows.some(({ id }) => id === selectedWindowId))
      this.selectWindow(null)
  }

  async requestComputerStatus(): Promise<void> {
    const { watchSessionId } = this
    const status = await commands.getComputerStatus(this.command)
    if (watchSessionId !== this.watchSessionId) return
    const wasBlocked = this.dependencies.state.desktopBlockedText !== null
    this.applyComputerStatus(status)
    if (wasBlocked && !this.dependencies.state.desktopBlockedText) void this.refreshScreen(watchSessionId)
  }

  /** The computer has no request for taking control. It simply accepts the input. */
  async takeControl(): Promise<boolean> {
    return true
  }

  discardUndeliveredInput(): void {}

  releaseControl(): void {}

  disconnectFromScreen(): void {
    this.phoneStatus = { connected: false, isAppVisible: false }
    this.stopWatching()
    this.stopStatusTimer()
    this.link?.close()
  }

  // ---- Watching

  private stopWatching(): void {
    this.watchSessionId++
    this.stopPollTimer()
  }

  private async startWatching(watchSessionId: number): Promise<void> {
    try {
      const status = await commands.getComputerStatus(this.command)
      if (watchSessionId !== this.watchSessionId) return
      this.applyComputerStatus(status)
    } catch {
      // A failed request doesn't mean that the screen can't be shown, so try again.
      if (watchSessionId === this.watchSessionId)
        this.retryAfterFailure(() => this.startWatching(watchSessionId))
      return
    }
    if (!this.dependencies.state.desktopBlockedText) await this.refreshScreen(watchSessionId)
  }

  private refreshScreen(watchSessionId: number): Promise<void> {
    void this.refreshWindows()
    return this.fetchScreenshot(watchSessionId)
  }

  private scheduleStatusCheck(): void {
    this.stopStatusTimer()
    // A request can still end after the user has left the screen.
    if (!this.phoneStatus.connected || !this.phoneStatus.isAppVisible) return
    this.stopStatusTimer = this.clock.after(STATUS_CHECK_DELAY_MS, () =>
      this.requestComputerStatus().catch(() => this.scheduleStatusCheck()),
    )
  }

  private applyComputerStatus(status: ComputerStatus): void {
    const canInputToDesktop = isAvailable(status) && status.capabilities.input
    const desktopBlockedText = desktopUnavailableNotice(status)
    this.dependencies.update({ canInputToDesktop, desktopBlockedText })
    if (desktopBlockedText) this.stopWatchingAndReleaseControl()
    else if (!canInputToDesktop && this.dependencies.lease.snapshot().canSendInput) {
      this.dependencies.lease.handBack()
      this.dependencies.showToast(viewOnlyModeText())
    }
    if (canInputToDesktop && !desktopBlockedText) this.stopStatusTimer()
    else this.scheduleStatusCheck()
  }

  private stopWatchingAndReleaseControl(): void {
    this.stopWatching()
    this.dependencies.showFrame(null)
    // End control without a message, because the notice in place of the picture explains the reason.
    this.dependencies.lease.handBack()
  }

  private async fetchScreenshot(watchSessionId: number): Promise<void> {
    const { selectedWindowId: windowId } = this.dependencies.state
    const options = { includeScreenshot: true, ...(windowId && { windowId }) }
    const requestedAt = this.clock.now()
    const stopAging = this.clock.after(SCREENSHOT_MAX_AGE_MS, () => {
      if (watchSessionId === this.watchSessionId) this.dependencies.update({ desktopStale: true })
    })
    try {
      const state = await this.link!.query('computer.getState', options, computerScreenStateShape)
      if (watchSessionId !== this.watchSessionId) return
      if (state.screenshot?.bytesBase64) {
        this.failureCount = 0
        const isTooSlow = this.clock.now() - requestedAt > MAX_TRANSFER_MS_TO_CLICK
        this.showScreenshot(state, state.screenshot, isTooSlow)
        this.schedulePoll(() => this.fetchScreenshot(watchSessionId))
        return
      }
      // Load the status, which says why there is no screenshot.
      await this.requestComputerStatus()
    } catch {
      // The next attempt may succeed.
    } finally {
      stopAging()
    }
    if (watchSessionId !== this.watchSessionId) return
    this.retryAfterFailure(() => this.fetchScreenshot(watchSessionId))
    if (windowId) void this.refreshWindows()
  }

  private showScreenshot(
    state: ComputerState,
    { mimeType, bytesBase64 }: ComputerScreenshot,
    isTooSlow: boolean,
  ): void {
    const { dependencies } = this
    const { windows } = state
    this.capture = resolveDesktopCaptureRect(state)
    const { width, height } = this.capture
    const { remoteSize, selectedWindowId } = dependencies.state
    const isSameSize = remoteSize.width === width && remoteSize.height === height
    dependencies.update({
      capturedWindowId: selectedWindowId,
      ...(!isSameSize && { remoteSize: { width, height } }),
      ...(!selectedWindowId && windows.length > 0 && { windows }),
    })
    const type = /^image\/[\w.+-]+$/.test(mimeType) ? mimeType : 'image/png'
    dependencies.showFrame(`data:${type};base64,${bytesBase64}`, isTooSlow)
  }

  private retryAfterFailure(retry: () => void): void {
    this.failureCount++
    this.dependencies.update({ desktopStale: true })
    this.schedulePoll(retry)
  }

  private schedulePoll(poll: () => void): void {
    this.stopPollTimer()
    this.stopPollTimer = this.clock.after(nextDesktopPollDelayMs(this.failureCount), poll)
  }

  // ---- Input

  async dispatch(event: RemoteInputEvent, isWanted: () => boolean): Promise<void> {
    if (event.kind === 'text') return this.typeText(event, isWanted)
    const points = 'from' in event ? [event.from, event.to] : 'point' in event ? [event.point] : []
    if (points.some(point => isOffMainDisplay(point, this.capture))) {
      this.dependencies.showToast(
        t('This part of the screen can’t be controlled from a phone. Move the window to the main display.'),
      )
      return
    }
    const { durationMs = DEFAULT_DRAG_MS } = event.kind === 'drag' ? event : { durationMs: 0 }
    await this.waitForInputResponse(this.sendInputEvent(event), durationMs)
  }

  /**
   * Waits for the computer's response. If it doesn't arrive in time, the computer counts as unresponsive and receives
   * no more input, because it may still carry out this request later.
   */
  private async waitForInputResponse(request: Promise<unknown>, extraAllowedMs = 0): Promise<void> {
    const { responseMonitor, showToast } = this.dependencies
    await responseMonitor.waitForResponse(request, INPUT_FRESHNESS_MAX_MS + extraAllowedMs)
    request.catch(async failure => {
      if (deliveryStatus(failure) !== 'refused') return
      showToast(plainFailure(failure))
      // The rejection may mean that permissions were changed on the computer, so load the status again.
      await responseMonitor.pingComputer()
    })
  }

  private sendInputEvent(event: Exclude<RemoteInputEvent, { kind: 'text' }>): Promise<unknown> {
    const { command, capture } = this
    const toDesktopPoint = (point: RemotePoint) => mapDesktopPoint(point, capture)
    const click = (point: RemotePoint, button: string, count: number) => {
      const { x, y } = toDesktopPoint(point)
      return commands.sendComputerClick(command, x, y, button, count)
    }
    switch (event.kind) {
      case 'move': {
        const { x, y } = toDesktopPoint(event.point)
        return commands.sendComputerMoveCursor(command, x, y)
      }
      case 'click':
        return click(event.point, event.button, 1)
      case 'doubleClick':
        return click(event.point, 'left', 2)
      case 'rightClick':
        return click(event.point, 'right', 1)
      case 'drag': {
        const { durationMs = DEFAULT_DRAG_MS } = event
        return commands.sendComputerDrag(
          command,
          toDesktopPoint(event.from),
          toDesktopPoint(event.to),
          durationMs,
        )
      }
      case 'scroll': {
        const { x, y } = toDesktopPoint(event.point)
        return commands.sendComputerScroll(command, x, y, event.dx, event.dy)
      }
      case 'key':
        return commands.sendComputerKey(command, event.key, event.modifiers)
    }
  }

  private async typeText(
    typed: { backspaces: number; text: string },
    isWanted: () => boolean,
  ): Promise<void> {
    const { command } = this
    const keyboard = {
      type: (text: string) =>
        this.waitForTypingResponse(commands.sendComputerTypeText(command, text), text.length),
      press: (key: string, modifiers?: readonly string[]) =>
        this.waitForTypingResponse(commands.sendComputerKey(command, key, modifiers), 1),
    }
    const outcome = await sendDesktopText(typed, keyboard, isWanted)
    if (outcome !== 'failed') return
    // After control has ended or another window was selected, newer input doesn't depend on this text.
    if (isWanted()) this.dependencies.discardInputAfterFailure(TEXT_NOT_SENT)
    else this.dependencies.showToast(t(TEXT_NOT_SENT))
  }

  private async waitForTypingResponse(request: Promise<unknown>, characterCount: number): Promise<void> {
    await this.dependencies.responseMonitor.waitForResponse(
      request,
      INPUT_FRESHNESS_MAX_MS + characterCount * TYPING_MS_PER_CHAR,
    )
    await request
  }
}

function isAvailable({ availability, health }: ComputerStatus): boolean {
  return availability.kind === 'available' && health.status !== 'unavailable'
}

const notEnabledText = () =>
  t(
    'Screen control is not enabled on your computer yet. Open Tarn on your computer → Settings → Computer use to turn it on.',
  )

function desktopUnavailableNotice({ availability, health }: ComputerStatus): string | null {
  switch (availability.kind) {
    case 'unsupported-platform':
      return t('This computer does not support remote screen control.')
    case 'outdated':
      return t(UPDATE_TARN)
    case 'permission-required':
    case 'backend-unavailable':
      return notEnabledText()
    default:
      return health.captureAvailable
        ? null
        : t('Tarn needs screen capture permission on your computer to show the screen.')
  }
}
