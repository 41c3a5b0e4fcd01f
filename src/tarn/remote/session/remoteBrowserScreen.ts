// The browser that an agent controls for a chat. A single stream carries its pictures and the user's input.
import type { BrowserTab, ServerBrowserServerMessage } from '@tarn/shared/serverBrowser/serverMessages'
import { t } from '@/i18n'
import { type Clock, type Stop, withTimeout } from '../../clock'
import type { LinkCredentials } from '../../link/desktopRpcLink'
import type { HttpAndSocketClient } from '../../link/platformNetwork'
import { timeoutError } from '../../link/requestErrors'
import type { RunCommand } from '../../methods/command'
import { structuralEqual } from '../../structuralEqual'
import { INPUT_FRESHNESS_MAX_MS, type ModifierKeyId, type RemoteInputEvent } from '../control/inputEvents'
import { denormalizePoint, type RemotePoint } from '../control/remoteScreenGeometry'
import { splitTextSafely } from '../control/remoteTextEdit'
import { getComputerStatus } from '../remoteControlCommands'
import { ServerBrowserStreamClient, type ServerBrowserStreamStatus } from '../stream/serverBrowserStream'
import { domKeyboardEventFields } from './keyboardBarKeys'
import type { ConnectionAndAppVisibility, RemoteScreen, RemoteScreenDependencies } from './remoteScreen'
import { type RemoteSessionState, viewOnlyModeText } from './remoteScreenViewModel'

/** If the chat has no browser, try again after this time. The agent may open its browser while the user is waiting. */
const RETRY_DELAY_MS = 3000

export class RemoteBrowserScreen implements RemoteScreen {
  readonly stream: ServerBrowserStreamClient
  private readonly dependencies: RemoteScreenDependencies
  private readonly clock: Clock
  private readonly command: RunCommand
  /**
   * Resolves the promise in `takeControl`. `isGranted` is false if the computer doesn't let phones control the browser.
   */
  private onControlResponse: (isGranted: boolean) => void = () => {}
  /**
   * True if this phone has control according to the computer's last message. After an emergency stop, this stays true
   * until the stop is confirmed.
   */
  private isControlGranted = false
  private stopRetryTimer: Stop = () => {}
  /** The dialog that the page waits for. It stays set after the user has answered, because the answer may get lost. */
  private pendingDialog: RemoteSessionState['dialog'] = null
  /**
   * The site that shows the dialog. It's needed to recognize the dialog, because dialog IDs start over when the agent's
   * browser restarts.
   */
  private pendingDialogOrigin = ''
  /**
   * True once the current connection has reported the dialog, too. Otherwise it may have been answered elsewhere while
   * the phone was disconnected.
   */
  private isDialogStillOpen = false
  /** The open dialogs by id, with the latest one last. Each tab can have one, but only `pendingDialog` is shown. */
  private readonly openDialogs = new Map<string, NonNullable<RemoteSessionState['dialog']>>()
  /** True if the known tabs are from an earlier connection. */
  private areTabsOutdated = true
  /**
   * The tab that the browser shows according to the computer. Null until the current connection has reported the tabs.
   */
  private reportedTab: BrowserTab | null = null
  private phoneStatus: ConnectionAndAppVisibility = { connected: false, isAppVisible: true }

  constructor(
    dependencies: RemoteScreenDependencies,
    network: HttpAndSocketClient,
    command: RunCommand,
    credentials: LinkCredentials,
    threadId: string,
  ) {
    this.dependencies = dependencies
    this.clock = network.clock
    this.command = command
    this.stream = new ServerBrowserStreamClient({
      network,
      credentials,
      threadId,
      handlers: {
        onStatus: status => this.handleStreamStatus(status),
        onEnd: () => this.endControlAndClearView(),
        onFrame: uri => {
          this.endUnavailableNotice()
          if (this.pendingDialog && !this.isDialogStillOpen) this.clearDialogState()
          if (this.reportedTab) dependencies.update({ capturedTab: this.reportedTab })
          dependencies.showFrame(uri)
        },
        onMessage: message => {
          this.endUnavailableNotice()
          this.handleStreamMessage(message)
        },
      },
    })
  }

  /**
   * Pauses the stream while the app is in the background. When the user returns, connects again, because the old
   * connection may have died silently while the phone slept.
   */
  pauseOrResumeStreaming(phoneStatus: ConnectionAndAppVisibility): void {
    this.phoneStatus = phoneStatus
    if (!phoneStatus.isAppVisible) this.stream.pause()
    else if (phoneStatus.connected) this.reconnectStream()
  }

  handleNewConnection(): void {
    const { currentStatus } = this.stream
    if (currentStatus === 'open' || currentStatus === 'connecting') this.reconnectStream()
  }

  /** Does nothing in the background. The stream is connected when the user returns. */
  reconnectStream(): void {
    if (!this.phoneStatus.isAppVisible) return
    const { state, update } = this.dependencies
    // Replace the error message, so that a user who taps "Retry" sees that the phone is connecting.
    if (state.browserStatus === 'error') update({ browserStatus: 'connecting' })
    void this.stream.connect()
  }

  /** Sends a request to the computer itself, because the browser's stream never responds to input. */
  requestComputerStatus(): Promise<unknown> {
    return getComputerStatus(this.command)
  }

  async takeControl(): Promise<boolean> {
    const response = new Promise<boolean>(resolve => {
      this.onControlResponse = resolve
    })
    this.stream.takeControl()
    // Don't wait if this phone already has control, because the computer then sends no message.
    if (this.isControlGranted) return true
    const isGranted = await withTimeout(this.clock, INPUT_FRESHNESS_MAX_MS, response, timeoutError).catch(
      () => null,
    )
    // If there is no response, cancel the request. Otherwise control could be granted much later, when the user no
    // longer expects it.
    if (isGranted === null) this.discardUndeliveredInput()
    return isGranted === true
  }

  /** Connects again. This discards all input that still waits in the old connection. */
  discardUndeliveredInput(): void {
    this.reconnectStream()
  }

  releaseControl(): void {
    this.isControlGranted = false
    this.stream.releaseControl()
  }

  disconnectFromScreen(): void {
    this.stopRetryTimer()
    this.stream.close()
  }

  /** Sends an event. The next event waits until the computer has responded. */
  dispatch(event: RemoteInputEvent, isWanted: () => boolean): Promise<unknown> {
    this.sendInputEvent(event, isWanted)
    return this.dependencies.responseMonitor.pingComputer()
  }

  private sendInputEvent(event: RemoteInputEvent, isWanted: () => boolean): void {
    const { stream } = this
    switch (event.kind) {
      case 'move':
        stream.sendMouse({ action: 'move', ...this.toPagePixel(event.point) })
        break
      case 'click':
        this.click(event.point, event.button, 1, event.modifiers)
        break
      case 'doubleClick':
        this.click(event.point, 'left', 2, event.modifiers)
        break
      case 'rightClick':
        this.click(event.point, 'right', 1, event.modifiers)
        break
      case 'drag': {
        const [from, to] = [this.toPagePixel(event.from), this.toPagePixel(event.to)]
        stream.sendMouse({ action: 'move', ...from })
        stream.sendMouse({ action: 'down', ...from, button: 'left', buttons: 1, clickCount: 1 })
        stream.sendMouse({ action: 'move', ...to, button: 'left', buttons: 1 })
        stream.sendMouse({ action: 'up', ...to, button: 'left', clickCount: 1 })
        break
      }
      case 'scroll':
        stream.sendWheel({ ...this.toPagePixel(event.point), deltaX: event.dx, deltaY: event.dy })
        break
      case 'key':
        this.pressKey(event.key, event.modifiers)
        break
      case 'text':
        for (let remaining = event.backspaces; remaining > 0 && isWanted(); remaining--)
          this.pressKey('backspace')
        for (const piece of splitTextSafely(event.text)) if (isWanted()) stream.sendText(piece)
    }
  }

  private click(
    point: RemotePoint,
    button: 'left' | 'right',
    clickCount: number,
    modifiers: readonly ModifierKeyId[],
  ) {
    const click = {
      ...this.toPagePixel(point),
      button,
      clickCount,
      modifiers: browserModifierMask(modifiers),
    }
    this.stream.sendMouse({ ...click, action: 'down', buttons: button === 'right' ? 2 : 1 })
    this.stream.sendMouse({ ...click, action: 'up' })
  }

  private pressKey(name: string, modifiers: readonly ModifierKeyId[] = []): void {
    const fields = domKeyboardEventFields(name, modifiers.includes('shift'))
    const pressed = { ...fields, modifiers: browserModifierMask(modifiers) }
    // Together with Ctrl, Alt or Meta, a key types no character.
    const isTyped = fields.key.length === 1 && modifiers.every(each => each === 'shift')
    this.stream.sendKey({ action: 'down', ...pressed, ...(isTyped && { text: fields.key }) })
    this.stream.sendKey({ action: 'up', ...pressed })
  }

  /**
   * Converts a point to a pixel of the page. Uses the current size of the page, which may have changed since the touch.
   */
  private toPagePixel(point: RemotePoint) {
    return denormalizePoint(point, this.dependencies.state.remoteSize)
  }

  private handleStreamStatus(browserStatus: ServerBrowserStreamStatus): void {
    const { dependencies } = this
    this.stopRetryTimer()
    this.isControlGranted = false
    this.isDialogStillOpen = false
    this.openDialogs.clear()
    this.areTabsOutdated = true
    this.reportedTab = null
    if (browserStatus === 'unavailable') {
      this.stopRetryTimer = this.clock.after(RETRY_DELAY_MS, () => {
        if (this.phoneStatus.connected) this.reconnectStream()
      })
    }
    if (browserStatus === 'open') dependencies.lease.handleStreamOpened()
    // If the chat has no browser, keep saying so until the computer sends something. The socket opens even if there is
    // still no browser, so the notice would flicker with every attempt.
    const isWaitingForBrowser = browserStatus === 'connecting' || browserStatus === 'open'
    if (isWaitingForBrowser && dependencies.state.browserStatus === 'unavailable') return
    // Keep the error message with its "Retry" button while the stream tries again by itself. An attempt may take 20
    // seconds.
    if (browserStatus === 'connecting' && dependencies.state.browserStatus === 'error') return
    dependencies.update({ browserStatus })
    dependencies.markFrameOutdated()
    if (browserStatus === 'open') return
    if (browserStatus !== 'unavailable') {
      dependencies.lease.handleDisconnected()
      return
    }
    this.endControlAndClearView()
  }

  /** Called when the computer sends something, which proves that the chat has a browser. */
  private endUnavailableNotice(): void {
    const { state, update } = this.dependencies
    if (state.browserStatus === 'unavailable') update({ browserStatus: 'open' })
  }

  /**
   * Called when the computer has closed the browser or ended its stream. The last picture would look as if the browser
   * were still open, and hide the button for connecting again.
   */
  private endControlAndClearView(): void {
    // End control without a message, because the notice in place of the picture explains the reason.
    this.dependencies.lease.handBack()
    // No other viewer can be in control any more, either.
    this.dependencies.lease.syncServerControl({ controller: 'agent' })
    this.dependencies.showFrame(null)
    this.clearDialogState()
    this.dependencies.update({ tabs: [], selectedTabId: null })
  }

  private clearDialogState(): void {
    this.pendingDialog = null
    this.dependencies.update({ dialog: null })
  }

  /** Stores a new dialog, and fills its text field with the default text. */
  private setPendingDialog(dialog: NonNullable<RemoteSessionState['dialog']>): void {
    this.pendingDialog = dialog
    this.pendingDialogOrigin = this.originOfDialogPage(dialog)
    this.dependencies.update({ dialogPrompt: dialog.defaultPrompt })
  }

  private originOfDialogPage({ tabId }: NonNullable<RemoteSessionState['dialog']>): string {
    const { tabs, selectedTabId } = this.dependencies.state
    const { url = '' } = tabs.find(tab => tab.tabId === (tabId ?? selectedTabId)) ?? {}
    return /^[a-z][\w+.-]*:\/\/[^/?#]*/i.exec(url)?.[0] ?? url
  }

  private handleStreamMessage(message: ServerBrowserServerMessage): void {
    const { dependencies } = this
    switch (message.type) {
      case 'tabs': {
        const { tabs, selectedTabId } = message
        this.reportedTab = tabs.find(({ tabId }) => tabId === selectedTabId) ?? tabs[0] ?? null
        dependencies.update({
          tabs,
          selectedTabId,
          // The first picture of this connection may have arrived before the first list of tabs.
          ...(this.areTabsOutdated && !dependencies.state.desktopStale && { capturedTab: this.reportedTab }),
        })
        // If the first list of tabs after connecting shows another site, the dialog is a new one. Later lists prove
        // nothing, because another page may simply have come to the front.
        if (
          this.pendingDialog &&
          this.areTabsOutdated &&
          this.pendingDialogOrigin !== this.originOfDialogPage(this.pendingDialog)
        )
          this.setPendingDialog(this.pendingDialog)
        this.areTabsOutdated = false
        break
      }
      case 'viewport': {
        const { width, height } = message
        if (width > 0 && height > 0) dependencies.update({ remoteSize: { width, height } })
        break
      }
      case 'control': {
        const { canOperate, controller } = message
        this.isControlGranted = controller === 'you'
        dependencies.update({ canOperateBrowser: canOperate })
        dependencies.lease.syncServerControl(message)
        if (controller === 'you' || !canOperate) this.onControlResponse(canOperate)
        // Control by phones was turned off on the computer, so further input would be lost.
        if (!canOperate && dependencies.lease.snapshot().canSendInput) {
          dependencies.lease.handBack()
          dependencies.showToast(viewOnlyModeText())
          // The computer may have rejected the answer to the dialog, so show it again.
          dependencies.update({ dialog: dependencies.state.dialog ?? this.pendingDialog })
        }
        break
      }
      case 'dialogOpen': {
        // If the same dialog is reported again, keep what the user typed for it.
        const isSame =
          structuralEqual(this.pendingDialog, message) &&
          this.pendingDialogOrigin === this.originOfDialogPage(message)
        this.isDialogStillOpen = true
        this.openDialogs.set(message.id, message)
        if (!isSame) this.setPendingDialog(message)
        dependencies.update({ dialog: message })
        break
      }
      case 'dialogClosed': {
        this.openDialogs.delete(message.id)
        if (this.pendingDialog?.id !== message.id) break
        this.clearDialogState()
        const otherDialog = [...this.openDialogs.values()].at(-1)
        if (otherDialog) {
          this.setPendingDialog(otherDialog)
          dependencies.update({ dialog: otherDialog })
        }
        break
      }
      case 'clipboard':
        dependencies.update({ remoteClipboardText: message.text })
        break
      case 'navigationBlocked':
        dependencies.showToast(t('Navigation to {host} was blocked on the computer.', { host: message.host }))
        break
      case 'error':
        dependencies.showToast(t('Could not reach the browser stream. Try again.'))
    }
  }
}

const MODIFIER_BROWSER_BITS: Readonly<Record<ModifierKeyId, number>> = { alt: 1, ctrl: 2, meta: 4, shift: 8 }

function browserModifierMask(modifiers: readonly ModifierKeyId[]): number {
  return modifiers.reduce((mask, modifier) => mask | MODIFIER_BROWSER_BITS[modifier], 0)
}
