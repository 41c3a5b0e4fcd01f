// The browser that an agent drives for a chat: it shows itself, and takes input over the same stream.
import type { ServerBrowserServerMessage } from '@tarn/shared/serverBrowser/serverMessages'
import { t } from '@/i18n'
import { type Clock, inTime, type Stop } from '../../clock'
import type { LinkCredentials } from '../../link/desktopLink'
import { tooLate } from '../../link/failures'
import type { LinkNetwork } from '../../link/network'
import type { Command } from '../../methods/vocabulary'
import { structuralEqual } from '../../structuralEqual'
import { getComputerStatus } from '../computerCommands'
import { denormalizePoint, type RemotePoint } from '../control/geometry'
import { INPUT_FRESHNESS_MAX_MS, type ModifierId, type RemoteInputEvent } from '../control/inputEvents'
import { splitTextSafely } from '../control/typedText'
import { ServerBrowserStreamClient, type ServerBrowserStreamStatus } from '../stream/serverBrowserStream'
import { domKey } from './keys'
import { type RemoteFacts, viewOnly } from './remoteView'
import type { Reach, Stage, Surface } from './surface'

/** The agent may open its browser while somebody waits for it. */
const LOOK_AGAIN_MS = 3000

export class BrowserSurface implements Surface {
  readonly stream: ServerBrowserStreamClient
  private readonly stage: Stage
  private readonly clock: Clock
  private readonly command: Command
  /** Called once the computer has given control to this phone, or said that phones get none. */
  private onAnswer: (isGiven: boolean) => void = () => {}
  /** By the computer's last word, which outlasts an emergency stop until that is confirmed. */
  private isOurs = false
  private stopLooking: Stop = () => {}
  /** What a page waits for, answered by the person or not: the answer may be lost on its way. */
  private asked: RemoteFacts['dialog'] = null
  /** The site that waits for it. An agent's browser that began anew counts its questions from the start. */
  private askedBy = ''
  /** This connection told of it too. Otherwise it was answered elsewhere while the link was lost. */
  private isStillAsked = false
  /** Those that are known are of an earlier connection. */
  private areTabsOld = true
  private reach: Reach = { connected: false, inFront: true }

  constructor(
    stage: Stage,
    network: LinkNetwork,
    command: Command,
    credentials: LinkCredentials,
    threadId: string,
  ) {
    this.stage = stage
    this.clock = network.clock
    this.command = command
    this.stream = new ServerBrowserStreamClient({
      network,
      credentials,
      threadId,
      handlers: {
        onStatus: status => this.follow(status),
        // Under its last picture and question nobody would be offered to try again.
        onEnd: () => this.clear(),
        onFrame: uri => {
          if (this.asked && !this.isStillAsked) this.forgetDialog()
          stage.showFrame(uri)
        },
        onMessage: message => this.hear(message),
      },
    })
  }

  /** What was connected before the phone slept may be dead without a word, so that it connects afresh. */
  setReach(reach: Reach): void {
    this.reach = reach
    if (!reach.inFront) this.stream.pause()
    else if (reach.connected) this.retry()
  }

  newWay(): void {
    if (this.stream.currentStatus === 'open') this.retry()
  }

  retry(): void {
    void this.stream.connect()
  }

  /** The stream answers nothing that viewers do, but the computer behind it is the same. */
  ask(): Promise<unknown> {
    return getComputerStatus(this.command)
  }

  async takeControl(): Promise<boolean> {
    const answer = new Promise<boolean>(resolve => {
      this.onAnswer = resolve
    })
    this.stream.takeControl()
    // Nothing changes at the computer, so that it has nothing to tell.
    if (this.isOurs) return true
    const isGiven = await inTime(this.clock, INPUT_FRESHNESS_MAX_MS, answer, tooLate).catch(() => null)
    // Or it would be given much later, to somebody who no longer expects it.
    if (isGiven === null) this.callBack()
    return isGiven === true
  }

  /** What waits in a connection goes with it. */
  callBack(): void {
    this.retry()
  }

  releaseControl(): void {
    this.isOurs = false
    this.stream.releaseControl()
  }

  close(): void {
    this.stopLooking()
    this.stream.close()
  }

  /** One at a time: as long as the computer hasn't answered, nothing else follows. */
  dispatch(event: RemoteInputEvent, isWanted: () => boolean): Promise<unknown> {
    this.send(event, isWanted)
    return this.stage.pulse.check()
  }

  private send(event: RemoteInputEvent, isWanted: () => boolean): void {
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

  private press(name: string, held: readonly ModifierId[] = []): void {
    const pressed = { ...domKey(name), modifiers: browserModifierMask(held) }
    this.stream.sendKey({ action: 'down', ...pressed })
    this.stream.sendKey({ action: 'up', ...pressed })
  }

  /** Of the page as it is now: it may have changed its size since the touch. */
  private pixelOf(point: RemotePoint) {
    return denormalizePoint(point, this.stage.facts.remoteSize)
  }

  private follow(browserStatus: ServerBrowserStreamStatus): void {
    const { stage } = this
    this.stopLooking()
    this.isOurs = false
    this.isStillAsked = false
    this.areTabsOld = true
    if (browserStatus === 'unavailable') {
      this.stopLooking = this.clock.after(LOOK_AGAIN_MS, () => {
        if (this.reach.connected && this.reach.inFront) this.retry()
      })
    }
    // Whoever waits for a browser reads the same words until there is one.
    if (browserStatus === 'connecting' && stage.facts.browserStatus === 'unavailable') return
    stage.update({ browserStatus })
    stage.outdate()
    if (browserStatus === 'open') {
      stage.lease.beginServerControl()
      return
    }
    if (browserStatus !== 'unavailable') {
      stage.lease.handleDisconnected()
      return
    }
    // The browser is gone and the connection is not. Its last picture would look as if the browser were there.
    stage.lease.handBack()
    this.clear()
  }

  private clear(): void {
    this.stage.showFrame(null)
    this.forgetDialog()
    this.stage.update({ tabs: [], selectedTabId: null })
  }

  private forgetDialog(): void {
    this.asked = null
    this.stage.update({ dialog: null })
  }

  /** Nothing was typed for this one yet. */
  private noteAsked(dialog: NonNullable<RemoteFacts['dialog']>): void {
    this.asked = dialog
    this.askedBy = this.siteOf(dialog)
    this.stage.update({ dialogPrompt: dialog.defaultPrompt })
  }

  private siteOf({ tabId }: NonNullable<RemoteFacts['dialog']>): string {
    const { tabs, selectedTabId } = this.stage.facts
    const { url = '' } = tabs.find(tab => tab.tabId === (tabId ?? selectedTabId)) ?? {}
    return /^[a-z][\w+.-]*:\/\/[^/?#]*/i.exec(url)?.[0] ?? url
  }

  private hear(message: ServerBrowserServerMessage): void {
    const { stage } = this
    switch (message.type) {
      case 'tabs':
        stage.update({ tabs: message.tabs, selectedTabId: message.selectedTabId })
        // Later, only another page has come to the front.
        if (this.asked && this.areTabsOld && this.askedBy !== this.siteOf(this.asked))
          this.noteAsked(this.asked)
        this.areTabsOld = false
        break
      case 'viewport': {
        const { width, height } = message
        if (width > 0 && height > 0) stage.update({ remoteSize: { width, height } })
        break
      }
      case 'control': {
        const { canOperate, controller } = message
        this.isOurs = controller === 'you'
        stage.update({ canOperateBrowser: canOperate })
        stage.lease.syncServerControl(message)
        if (controller === 'you' || !canOperate) this.onAnswer(canOperate)
        // Turned off at the computer: whatever the person did from now on would be lost.
        if (!canOperate && stage.lease.snapshot().canSendInput) {
          stage.lease.handBack()
          stage.showToast(viewOnly())
          // It may have been the answer that was refused.
          stage.update({ dialog: stage.facts.dialog ?? this.asked })
        }
        break
      }
      case 'dialogOpen': {
        // Told again, it keeps what was typed for it.
        const isSame = structuralEqual(this.asked, message) && this.askedBy === this.siteOf(message)
        this.isStillAsked = true
        if (!isSame) this.noteAsked(message)
        stage.update({ dialog: message })
        break
      }
      case 'dialogClosed':
        if (this.asked?.id === message.id) this.asked = null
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
