// The browser that an agent drives for a chat: it shows itself, and takes input over the same stream.
import type { ServerBrowserServerMessage } from '@tarn/shared/serverBrowser/serverMessages'
import { t } from '@/i18n'
import { type Clock, type Stop, withTimeout } from '../../clock'
import type { LinkCredentials } from '../../link/desktopLink'
import { timeoutError } from '../../link/failures'
import type { NetworkServices } from '../../link/network'
import type { RunCommand } from '../../methods/command'
import { structuralEqual } from '../../structuralEqual'
import { getComputerStatus } from '../computerCommands'
import { denormalizePoint, type RemotePoint } from '../control/geometry'
import { INPUT_FRESHNESS_MAX_MS, type ModifierKeyId, type RemoteInputEvent } from '../control/inputEvents'
import { splitTextSafely } from '../control/textEdit'
import { ServerBrowserStreamClient, type ServerBrowserStreamStatus } from '../stream/serverBrowserStream'
import { domKeyboardEventFields } from './keys'
import { type RemoteSessionState, viewOnlyModeText } from './remoteView'
import type { RemoteScreen, RemoteScreenHost, ViewerState } from './surface'

/** The agent may open its browser while somebody waits for it. */
const RETRY_DELAY_MS = 3000

export class RemoteBrowserScreen implements RemoteScreen {
  readonly stream: ServerBrowserStreamClient
  private readonly host: RemoteScreenHost
  private readonly clock: Clock
  private readonly command: RunCommand
  /** Called once the computer has given control to this phone, or said that phones get none. */
  private onControlResponse: (isGiven: boolean) => void = () => {}
  /** By the computer's last word, which outlasts an emergency stop until that is confirmed. */
  private isControlGranted = false
  private stopRetryTimer: Stop = () => {}
  /** What a page waits for, answered by the person or not: the answer may be lost on its way. */
  private pendingDialog: RemoteSessionState['dialog'] = null
  /** The site that waits for it. An agent's browser that began anew counts its questions from the start. */
  private pendingDialogSite = ''
  /** This connection told of it too. Otherwise it was answered elsewhere while the link was lost. */
  private isDialogStillOpen = false
  /** Those that are known are of an earlier connection. */
  private areTabsOutdated = true
  private viewerState: ViewerState = { connected: false, isAppVisible: true }

  constructor(
    host: RemoteScreenHost,
    network: NetworkServices,
    command: RunCommand,
    credentials: LinkCredentials,
    threadId: string,
  ) {
    this.host = host
    this.clock = network.clock
    this.command = command
    this.stream = new ServerBrowserStreamClient({
      network,
      credentials,
      threadId,
      handlers: {
        onStatus: status => this.handleStreamStatus(status),
        // Under its last picture and question nobody would be offered to try again.
        onEnd: () => this.clearBrowserView(),
        onFrame: uri => {
          if (this.pendingDialog && !this.isDialogStillOpen) this.clearDialog()
          host.showFrame(uri)
        },
        onMessage: message => this.handleStreamMessage(message),
      },
    })
  }

  /** What was connected before the phone slept may be dead without a word, so that it connects afresh. */
  setViewerState(viewerState: ViewerState): void {
    this.viewerState = viewerState
    if (!viewerState.isAppVisible) this.stream.pause()
    else if (viewerState.connected) this.reconnectStream()
  }

  handleNewConnection(): void {
    if (this.stream.currentStatus === 'open') this.reconnectStream()
  }

  reconnectStream(): void {
    void this.stream.connect()
  }

  /** The stream answers nothing that viewers do, but the computer behind it is the same. */
  requestStatus(): Promise<unknown> {
    return getComputerStatus(this.command)
  }

  async takeControl(): Promise<boolean> {
    const response = new Promise<boolean>(resolve => {
      this.onControlResponse = resolve
    })
    this.stream.takeControl()
    // Nothing changes at the computer, so that it has nothing to tell.
    if (this.isControlGranted) return true
    const isGiven = await withTimeout(this.clock, INPUT_FRESHNESS_MAX_MS, response, timeoutError).catch(
      () => null,
    )
    // Or it would be given much later, to somebody who no longer expects it.
    if (isGiven === null) this.cancelSentInput()
    return isGiven === true
  }

  /** What waits in a connection goes with it. */
  cancelSentInput(): void {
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

  /** One at a time: as long as the computer hasn't answered, nothing else follows. */
  dispatch(event: RemoteInputEvent, isWanted: () => boolean): Promise<unknown> {
    this.sendInputEvent(event, isWanted)
    return this.host.responseMonitor.pingComputer()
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
        for (let left = event.backspaces; left > 0 && isWanted(); left--) this.pressKey('backspace')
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

  private pressKey(name: string, held: readonly ModifierKeyId[] = []): void {
    const pressed = { ...domKeyboardEventFields(name), modifiers: browserModifierMask(held) }
    this.stream.sendKey({ action: 'down', ...pressed })
    this.stream.sendKey({ action: 'up', ...pressed })
  }

  /** Of the page as it is now: it may have changed its size since the touch. */
  private toPagePixel(point: RemotePoint) {
    return denormalizePoint(point, this.host.state.remoteSize)
  }

  private handleStreamStatus(browserStatus: ServerBrowserStreamStatus): void {
    const { host } = this
    this.stopRetryTimer()
    this.isControlGranted = false
    this.isDialogStillOpen = false
    this.areTabsOutdated = true
    if (browserStatus === 'unavailable') {
      this.stopRetryTimer = this.clock.after(RETRY_DELAY_MS, () => {
        if (this.viewerState.connected && this.viewerState.isAppVisible) this.reconnectStream()
      })
    }
    // Whoever waits for a browser reads the same words until there is one.
    if (browserStatus === 'connecting' && host.state.browserStatus === 'unavailable') return
    host.update({ browserStatus })
    host.markFrameOutdated()
    if (browserStatus === 'open') {
      host.lease.resetServerGeneration()
      return
    }
    if (browserStatus !== 'unavailable') {
      host.lease.handleDisconnected()
      return
    }
    // The browser is gone and the connection is not. Its last picture would look as if the browser were there.
    host.lease.handBack()
    this.clearBrowserView()
  }

  private clearBrowserView(): void {
    this.host.showFrame(null)
    this.clearDialog()
    this.host.update({ tabs: [], selectedTabId: null })
  }

  private clearDialog(): void {
    this.pendingDialog = null
    this.host.update({ dialog: null })
  }

  /** Nothing was typed for this one yet. */
  private setPendingDialog(dialog: NonNullable<RemoteSessionState['dialog']>): void {
    this.pendingDialog = dialog
    this.pendingDialogSite = this.originOfDialogPage(dialog)
    this.host.update({ dialogPrompt: dialog.defaultPrompt })
  }

  private originOfDialogPage({ tabId }: NonNullable<RemoteSessionState['dialog']>): string {
    const { tabs, selectedTabId } = this.host.state
    const { url = '' } = tabs.find(tab => tab.tabId === (tabId ?? selectedTabId)) ?? {}
    return /^[a-z][\w+.-]*:\/\/[^/?#]*/i.exec(url)?.[0] ?? url
  }

  private handleStreamMessage(message: ServerBrowserServerMessage): void {
    const { host } = this
    switch (message.type) {
      case 'tabs':
        host.update({ tabs: message.tabs, selectedTabId: message.selectedTabId })
        // Later, only another page has come to the front.
        if (
          this.pendingDialog &&
          this.areTabsOutdated &&
          this.pendingDialogSite !== this.originOfDialogPage(this.pendingDialog)
        )
          this.setPendingDialog(this.pendingDialog)
        this.areTabsOutdated = false
        break
      case 'viewport': {
        const { width, height } = message
        if (width > 0 && height > 0) host.update({ remoteSize: { width, height } })
        break
      }
      case 'control': {
        const { canOperate, controller } = message
        this.isControlGranted = controller === 'you'
        host.update({ canOperateBrowser: canOperate })
        host.lease.syncServerControl(message)
        if (controller === 'you' || !canOperate) this.onControlResponse(canOperate)
        // Turned off at the computer: whatever the person did from now on would be lost.
        if (!canOperate && host.lease.snapshot().canSendInput) {
          host.lease.handBack()
          host.showToast(viewOnlyModeText())
          // It may have been the answer that was refused.
          host.update({ dialog: host.state.dialog ?? this.pendingDialog })
        }
        break
      }
      case 'dialogOpen': {
        // Told again, it keeps what was typed for it.
        const isSame =
          structuralEqual(this.pendingDialog, message) &&
          this.pendingDialogSite === this.originOfDialogPage(message)
        this.isDialogStillOpen = true
        if (!isSame) this.setPendingDialog(message)
        host.update({ dialog: message })
        break
      }
      case 'dialogClosed':
        if (this.pendingDialog?.id === message.id) this.pendingDialog = null
        if (host.state.dialog?.id === message.id) host.update({ dialog: null })
        break
      case 'clipboard':
        host.update({ remoteClipboardText: message.text })
        break
      case 'navigationBlocked':
        host.showToast(t('Navigation to {host} was blocked on the computer.', { host: message.host }))
        break
      case 'error':
        host.showToast(t('Could not reach the browser stream. Try again.'))
    }
  }
}

const MODIFIER_BROWSER_BITS: Readonly<Record<ModifierKeyId, number>> = { alt: 1, ctrl: 2, meta: 4, shift: 8 }

function browserModifierMask(modifiers: readonly ModifierKeyId[]): number {
  return modifiers.reduce((mask, modifier) => mask | MODIFIER_BROWSER_BITS[modifier], 0)
}
