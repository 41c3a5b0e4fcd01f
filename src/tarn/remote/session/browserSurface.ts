// The browser that an agent drives for a chat: it shows itself, and takes input over the same stream.
import type { ServerBrowserServerMessage } from '@tarn/shared/serverBrowser/serverMessages'
import { t } from '@/i18n'
import type { LinkCredentials } from '../../link/desktopLink'
import type { LinkNetwork } from '../../link/network'
import { denormalizePoint, type RemotePoint } from '../control/geometry'
import type { ComputerKey, ModifierId, RemoteInputEvent } from '../control/inputEvents'
import { splitTextSafely } from '../control/typedText'
import { ServerBrowserStreamClient, type ServerBrowserStreamStatus } from '../stream/serverBrowserStream'
import { DOM_KEYS } from './keys'
import type { Reach, Stage, Surface } from './surface'

export class BrowserSurface implements Surface {
  readonly stream: ServerBrowserStreamClient
  private readonly stage: Stage

  constructor(stage: Stage, network: LinkNetwork, credentials: LinkCredentials, threadId: string) {
    this.stage = stage
    this.stream = new ServerBrowserStreamClient({
      network,
      credentials,
      threadId,
      handlers: {
        onStatus: status => this.follow(status),
        onFrame: uri => stage.showFrame(uri),
        onMessage: message => this.hear(message),
      },
    })
  }

  /** What was connected before the phone slept may be dead without a word, so that it connects afresh. */
  setReach({ connected, inFront }: Reach): void {
    if (!inFront) this.stream.pause()
    else if (connected) this.retry()
  }

  newWay(): void {
    if (this.stream.currentStatus === 'open') this.retry()
  }

  retry(): void {
    void this.stream.connect()
  }

  heartbeat(at: number): void {
    if (this.stream.currentStatus === 'open') this.stage.lease.acknowledgeHeartbeat(at)
  }

  takeControl(): void {
    this.stream.takeControl()
  }

  releaseControl(): void {
    this.stream.releaseControl()
  }

  close(): void {
    this.stream.close()
  }

  dispatch(event: RemoteInputEvent, isWanted: () => boolean): void {
    const { stream } = this
    switch (event.kind) {
      case 'move':
        stream.sendMouse({ action: 'move', ...this.pixelOf(event.point) })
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
        const [from, to] = [this.pixelOf(event.from), this.pixelOf(event.to)]
        stream.sendMouse({ action: 'move', ...from })
        stream.sendMouse({ action: 'down', ...from, button: 'left', buttons: 1, clickCount: 1 })
        stream.sendMouse({ action: 'move', ...to, button: 'left', buttons: 1 })
        stream.sendMouse({ action: 'up', ...to, button: 'left', clickCount: 1 })
        break
      }
      case 'scroll':
        stream.sendWheel({ ...this.pixelOf(event.point), deltaX: event.dx, deltaY: event.dy })
        break
      case 'key':
        this.press(event.key, event.modifiers)
        break
      case 'text':
        for (let left = event.backspaces; left > 0 && isWanted(); left--) this.press('backspace')
        for (const piece of splitTextSafely(event.text)) if (isWanted()) stream.sendText(piece)
    }
  }

  private click(
    point: RemotePoint,
    button: 'left' | 'right',
    clickCount: number,
    modifiers: readonly ModifierId[],
  ) {
    const click = { ...this.pixelOf(point), button, clickCount, modifiers: browserModifierMask(modifiers) }
    this.stream.sendMouse({ ...click, action: 'down', buttons: button === 'right' ? 2 : 1 })
    this.stream.sendMouse({ ...click, action: 'up' })
  }

  private press(name: ComputerKey, held: readonly ModifierId[] = []): void {
    const { key, keyCode } = DOM_KEYS[name]
    const pressed = { key, code: key, keyCode, modifiers: browserModifierMask(held) }
    this.stream.sendKey({ action: 'down', ...pressed })
    this.stream.sendKey({ action: 'up', ...pressed })
  }

  /** Of the page as it is now: it may have changed its size since the touch. */
  private pixelOf(point: RemotePoint) {
    return denormalizePoint(point, this.stage.facts.remoteSize)
  }

  private follow(browserStatus: ServerBrowserStreamStatus): void {
    const { stage } = this
    stage.update({ browserStatus })
    if (browserStatus === 'open') {
      stage.lease.beginServerControl()
      return
    }
    stage.lease.handleDisconnected()
    // The browser is gone, and its last picture would look as if it weren't.
    if (browserStatus === 'unavailable') {
      stage.showFrame(null)
      stage.update({ tabs: [], selectedTabId: null, dialog: null })
    }
  }

  private hear(message: ServerBrowserServerMessage): void {
    const { stage } = this
    switch (message.type) {
      case 'tabs':
        stage.update({ tabs: message.tabs, selectedTabId: message.selectedTabId })
        break
      case 'viewport': {
        const { width, height } = message
        if (width > 0 && height > 0) stage.update({ remoteSize: { width, height } })
        break
      }
      case 'control':
        stage.update({ canOperateBrowser: message.canOperate })
        stage.lease.syncServerControl(message)
        break
      case 'dialogOpen':
        stage.update({ dialog: message, dialogPrompt: message.defaultPrompt })
        break
      case 'dialogClosed':
        if (stage.facts.dialog?.id === message.id) stage.update({ dialog: null })
        break
      case 'clipboard':
        stage.update({ remoteClipboardText: message.text })
        break
      case 'navigationBlocked':
        stage.showToast(t('Navigation to {host} was blocked on the computer.', { host: message.host }))
        break
      case 'error':
        stage.showToast(t('Could not reach the browser stream. Try again.'))
    }
  }
}

const MODIFIER_BROWSER_BITS: Readonly<Record<ModifierId, number>> = { alt: 1, ctrl: 2, meta: 4, shift: 8 }

function browserModifierMask(modifiers: readonly ModifierId[]): number {
  return modifiers.reduce((mask, modifier) => mask | MODIFIER_BROWSER_BITS[modifier], 0)
}
