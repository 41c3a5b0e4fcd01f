// One remote screen from its opening to its end: who has control, what the person does there, and what is told of it.
// What is watched is a surface of its own.
import { type TextKey, t } from '@/i18n'
import type { PressedStop } from '../../adapter/stops'
import type { Clock, Stop } from '../../clock'
import { isLoopbackUrl } from '../../files/loopback'
import { Listeners } from '../../listeners'
import { structuralEqual } from '../../structuralEqual'
import { type ReleaseReason, RemoteControlLease } from '../control/controlLease'
import type { RemotePoint } from '../control/geometry'
import {
  type ComputerKey,
  INPUT_FRESHNESS_MAX_MS,
  type ModifierId,
  type RemoteInputEvent,
} from '../control/inputEvents'
import { RemoteInputQueue } from '../control/inputQueue'
import { type LiveTextEdit, LiveTextSentinel } from '../control/liveText'
import type { TypedText } from '../control/typedText'
import { BrowserSurface } from './browserSurface'
import { DesktopSurface } from './desktopSurface'
import { Pulse } from './pulse'
import {
  ALL_WINDOWS,
  isElsewhere,
  type RemoteFacts,
  type RemoteMode,
  type RemoteView,
  remoteView,
  shownPlace,
  UNSEEN,
  viewOnly,
} from './remoteView'
import type { Reach, Stage, Surface } from './surface'

export interface RemoteSessionNeeds {
  clock: Clock
  /** The link that chats use as well. */
  connection: {
    isOpen(): boolean
    onChange(listener: () => void): Stop
    /** As of `DesktopLink`. */
    onNewWay(listener: () => void): Stop
  }
  app: { state(): string; onChange(listener: (state: string) => void): Stop }
  clipboard: {
    /** Browsers lend it to secure pages only. */
    canRead(): boolean
    readText(): Promise<string>
    writeText(text: string): Promise<void>
  }
  stop: EmergencyStop
  /** Null when the chat that it belongs to isn't known. */
  openSurface(stage: Stage): Surface | null
}

/** The stop of everything, which outlives this screen. */
export interface EmergencyStop {
  press(): void
  /** Null when none is pressed, or the last one was confirmed. */
  pressed(): PressedStop | null
  /** Some agent works at the computer, whether this phone shows its chat or not. */
  isNeeded(): boolean
  onChange(listener: () => void): Stop
}

interface At {
  point: RemotePoint
  sentAtMs: number
}

const TOAST_DURATION_MS = 2600
/** Nobody sees something new, decides and presses it sooner. */
const UNSEEN_MS = 800

export class RemoteSession {
  private facts: RemoteFacts
  private view: RemoteView
  private frame: string | null = null
  private stopToast: Stop = () => {}
  private readonly changes = new Listeners()
  private readonly newFrames = new Listeners()
  private readonly lease: RemoteControlLease
  private readonly queue: RemoteInputQueue
  private readonly liveText: LiveTextSentinel
  private readonly pulse: Pulse
  private releasedAt = Number.NEGATIVE_INFINITY
  /** When another page, tab or window came. */
  private shownAt = Number.NEGATIVE_INFINITY
  /** The same, but for a page that only wrote into its own address, as maps and sliders do after each drag. */
  private cameAt = Number.NEGATIVE_INFINITY
  /** How many pages or windows could have been typed into; what is typed belongs to one of them. */
  private pages = 0
  /** No picture has come since the phone was away: whatever was typed into may no longer be there. */
  private isUnseen = true
  /** Whoever has not paused since it came doesn't know yet that it is another one. */
  private typesBlindlyUntil = Number.NEGATIVE_INFINITY
  /** iPhones ask first whether the clipboard may be read, and call the app inactive for as long as they do. */
  private isReadingClipboard = false
  private isOver = false
  /** Null until it starts, and for a browser without a chat. */
  private surface: Surface | null = null
  private reached: Reach | null = null
  private readonly needs: RemoteSessionNeeds

  constructor(mode: RemoteMode, needs: RemoteSessionNeeds) {
    this.needs = needs
    const { clock, connection } = needs
    this.lease = new RemoteControlLease({
      clock,
      onTakeOver: () => this.queue.reset(),
      onRelease: reason => this.released(reason),
      onEmergencyStop: () => this.stopEverything(),
      onHeartbeat: () => void this.beat(),
    })
    this.pulse = new Pulse({
      clock,
      ask: async () => this.surface?.ask(),
      onChange: isSilent => this.hearPulse(isSilent),
    })
    this.queue = new RemoteInputQueue({
      clock,
      hasControl: () => this.lease.snapshot().canSendInput,
      onDispatch: ({ aimedAt, ...event }, isWanted) => {
        const isThere = () => aimedAt === undefined || aimedAt === this.placeFor(event)
        if (isThere()) return this.surface?.dispatch(event, () => isWanted() && isThere())
        // While it waited, the computer came to show something else.
        if (isTyped(event)) this.tellOfPage()
      },
      onStaleDrop: () => this.lease.releaseStaleInput(),
    })
    this.liveText = new LiveTextSentinel({ clock, onRest: liveTextValue => this.update({ liveTextValue }) })
    this.facts = { ...UNSEEN, mode, connected: connection.isOpen(), leaseState: this.lease.snapshot() }
    this.view = remoteView(this.facts)
  }

  /** Begins to watch. The stop ends everything, and gives control back while there is still a way to say so. */
  readonly start = (): Stop => {
    const { connection, app } = this.needs
    this.surface = this.needs.openSurface(this.stage())
    if (!this.surface) this.update({ browserStatus: 'unavailable' })
    const endings = [
      this.lease.subscribe(() => this.update({ leaseState: this.lease.snapshot() })),
      connection.onChange(() => this.reach()),
      connection.onNewWay(() => this.surface?.newWay()),
      app.onChange(state => {
        if (state !== 'inactive' || !this.isReadingClipboard) this.lease.handleAppStateChange(state)
        // What was said while nobody looked is read now.
        if (state === 'active' && this.facts.toast) this.showToast(this.facts.toast)
        this.reach()
      }),
      this.needs.stop.onChange(() => this.followStop()),
    ]
    this.followStop()
    this.reach()
    return () => {
      this.isOver = true
      for (const end of endings) end()
      this.stopToast()
      this.pulse.dispose()
      this.lease.handBack()
      this.queue.dispose()
      this.lease.dispose()
      this.liveText.reset()
      this.surface?.close()
    }
  }

  readonly subscribe = (listener: () => void): Stop => this.changes.add(listener)
  readonly snapshot = (): RemoteView => this.view

  /** The newest picture, as a data URI. It changes many times a second and tells nobody else. */
  readonly frames = {
    subscribe: (listener: () => void): Stop => this.newFrames.add(listener),
    snapshot: (): string | null => this.frame,
  }

  readonly setTitle = (title: string): void => this.update({ title })

  // ---- Control

  /** Nobody gets control before the computer has answered: it might do much later what is done until then. */
  readonly takeOver = async (): Promise<void> => {
    if (this.facts.isTakingOver || (!this.facts.connected && !this.mayTakeOver())) return
    this.update({ isTakingOver: true })
    const { mode } = this.lease.snapshot()
    // What it allows may have been changed a moment ago.
    const isHeard = (await this.pulse.check()) && this.lease.snapshot().mode === mode && this.mayTakeOver()
    const isGiven = isHeard && (await this.surface?.takeControl())
    this.update({ isTakingOver: false })
    if (this.isOver || this.lease.snapshot().mode === 'stopped') return
    if (isGiven && this.facts.connected && this.needs.app.state() === 'active') this.lease.takeOver()
    else if (isHeard && !this.facts.canOperateBrowser) this.showToast(viewOnly())
    else if (!this.facts.toast) this.showToast(t('Your computer didn’t respond in time. Try again.'))
  }

  /** Otherwise the person is told why not. */
  private mayTakeOver(): boolean {
    const { mode, desktopBlockedText, connected, browserStatus, canInputToDesktop } = this.facts
    if (!connected) this.showToast(t("Can't reach your computer right now."))
    else if (mode === 'browser' && browserStatus !== 'open') {
      this.showToast(t('Could not reach the browser stream. Try again.'))
    } else if (desktopBlockedText) this.showToast(desktopBlockedText)
    else if (mode === 'desktop' && !canInputToDesktop) this.showToast(viewOnly())
    else return true
    return false
  }

  readonly handBack = (): void => {
    this.lease.handBack()
    this.showToast(t('Control released'))
  }

  readonly emergencyStop = (): void => this.lease.emergencyStop()

  readonly resumeWatching = (): void => {
    this.lease.resumeWatching()
  }

  private async beat(): Promise<void> {
    if (this.needs.connection.isOpen() && (await this.pulse.check())) this.lease.acknowledgeHeartbeat()
  }

  private hearPulse(isSilent: boolean): void {
    const hasControl = this.lease.snapshot().canSendInput
    // What was done right before control ended is on its way too.
    const mayComeLate = hasControl || this.needs.clock.now() - this.releasedAt <= INPUT_FRESHNESS_MAX_MS
    this.update({ isSilent, mayComeLate: isSilent && mayComeLate })
    if (!isSilent || !hasControl) return
    this.lease.releaseStaleInput()
    this.surface?.callBack()
  }

  private released(reason: ReleaseReason): void {
    this.releasedAt = this.needs.clock.now()
    this.queue.reset()
    this.takeModifiers()
    this.resetLiveInput()
    // After an emergency stop the agent gets its browser back only once it stands still.
    if (reason !== 'emergency-stop') this.surface?.releaseControl()
    const said = RELEASED[reason]
    if (said) this.showToast(t(said))
  }

  private stopEverything(): void {
    this.queue.reset()
    this.needs.stop.press()
  }

  /** Only the computer's word ends what is told of it. */
  private followStop(): void {
    const { stop: before } = this.facts
    const pressed = this.needs.stop.pressed()
    const isStopNeeded = this.needs.stop.isNeeded()
    if (pressed) {
      this.update({ stop: pressed, isStopNeeded })
      if (pressed.state === 'unconfirmed' && before.state !== 'unconfirmed') {
        this.showToast(t('Could not confirm stop on your computer. Check your connection.'))
      }
    } else if (before.state === 'stopping' || before.state === 'unconfirmed') {
      // Whoever has taken over again meanwhile keeps it.
      if (!this.lease.snapshot().canSendInput) this.surface?.releaseControl()
      this.update({ stop: { state: 'stopped' }, isStopNeeded })
      this.showToast(t('Emergency stop triggered. Tarn has paused computer actions.'))
    } else this.update({ isStopNeeded })
  }

  // ---- What fingers do

  readonly canvasHandlers = {
    onClick: ({ point, button, sentAtMs }: At & { button: 'left' | 'right' }) =>
      this.point(sentAtMs, modifiers => ({ kind: 'click', point, button, modifiers, sentAtMs })),
    onDoubleTap: ({ point, sentAtMs }: At) =>
      this.point(sentAtMs, modifiers => ({ kind: 'doubleClick', point, modifiers, sentAtMs })),
    onRightClick: ({ point, sentAtMs }: At) =>
      this.point(sentAtMs, modifiers => ({ kind: 'rightClick', point, modifiers, sentAtMs })),
    onDragEnd: (drag: { from: RemotePoint; to: RemotePoint; durationMs?: number; sentAtMs: number }) => {
      if (!this.canPoint() || !this.lease.acceptInput(drag.sentAtMs)) return
      if (drag.sentAtMs - (drag.durationMs ?? 0) - this.cameAt >= UNSEEN_MS)
        this.queue.enqueue({ kind: 'drag', ...drag, aimedAt: shownPlace(this.facts) }, NOW)
    },
    onMove: ({ point, sentAtMs }: At) => {
      if (this.canPoint() && this.lease.acceptInput(sentAtMs))
        this.queue.enqueue({ kind: 'move', point, sentAtMs })
    },
    onScroll: ({ point, deltaX, deltaY, sentAtMs }: At & { deltaX: number; deltaY: number }) => {
      if (!this.canPoint() || !this.lease.acceptInput(sentAtMs)) return
      this.queue.enqueue({ kind: 'scroll', point, dx: deltaX, dy: deltaY, sentAtMs })
    },
  }

  /** Why a touch does nothing is said with it. */
  private canPoint(): boolean {
    const { canInteract, blockedText } = this.view
    if (!canInteract) this.showToast(blockedText)
    return canInteract
  }

  private point(sentAtMs: number, event: (modifiers: readonly ModifierId[]) => RemoteInputEvent): void {
    if (!this.canPoint() || !this.lease.acceptInput(sentAtMs)) return
    // Nobody has seen yet what is there now: it was meant for the page or window before.
    if (sentAtMs - this.shownAt < UNSEEN_MS) return
    // The cursor stands somewhere else now.
    this.resetLiveInput()
    this.queue.enqueue({ ...event(this.takeModifiers()), aimedAt: shownPlace(this.facts) }, NOW)
  }

  // ---- Keys and text

  readonly pressKey = (key: ComputerKey): void => {
    const sentAtMs = this.needs.clock.now()
    if (!this.lease.acceptInput(sentAtMs)) {
      this.showToast(t('Take over first to type'))
      return
    }
    const modifiers = this.takeModifiers()
    this.resetLiveInput()
    if (this.hasSeenPage()) this.enqueueTyped({ kind: 'key', key, modifiers, sentAtMs })
  }

  readonly toggleModifier = (id: ModifierId): void => {
    const { activeModifiers: held } = this.facts
    this.update({ activeModifiers: held.includes(id) ? held.filter(each => each !== id) : [...held, id] })
  }

  private takeModifiers(): readonly ModifierId[] {
    const { activeModifiers } = this.facts
    if (activeModifiers.length > 0) this.update({ activeModifiers: [] })
    return activeModifiers
  }

  readonly handleLiveTextChange = (text: string): void => this.apply(this.liveText.handleChangeText(text))
  readonly handleLiveCompositionStart = (): void => this.liveText.beginComposition()
  readonly handleLiveCompositionEnd = (text?: string): void => this.apply(this.liveText.endComposition(text))
  readonly resetLiveInput = (): void => this.update({ liveTextValue: this.liveText.reset() })

  private apply({ nextValue, ...typed }: LiveTextEdit): void {
    this.update({ liveTextValue: nextValue })
    if (typed.backspaces > 0 || typed.text) this.type(typed)
  }

  private type(typed: TypedText, isPasted = false): boolean {
    const sentAtMs = this.needs.clock.now()
    if (!this.lease.acceptInput(sentAtMs)) {
      this.showToast(t('Take over first to type'))
      return false
    }
    const modifiers = this.takeModifiers()
    if (!this.hasSeenPage()) return false
    // Ctrl and a letter are one key, and nothing that stands in the computer's text. Several at once were pasted.
    if (!isPasted && modifiers.length > 0 && typed.backspaces === 0 && /^[!-~]$/.test(typed.text)) {
      this.resetLiveInput()
      return this.enqueueTyped({ kind: 'key', key: typed.text, modifiers, sentAtMs })
    }
    return this.enqueueTyped({ kind: 'text', ...typed, sentAtMs })
  }

  private enqueueTyped(event: RemoteInputEvent): boolean {
    return this.queue.enqueue({ ...event, aimedAt: this.placeFor(event) }, NOW)
  }

  private placeFor(event: Pick<RemoteInputEvent, 'kind'>): string {
    return isTyped(event) ? `page ${this.pages}` : shownPlace(this.facts)
  }

  private tellOfPage(): void {
    this.showToast(t('The page changed while you were typing. Check it before you continue.'))
  }

  /** Half a password is worse in the next page's field than nowhere: it goes on after a pause. */
  private hasSeenPage(): boolean {
    const now = this.needs.clock.now()
    if (!this.isUnseen && now >= this.typesBlindlyUntil) return true
    this.typesBlindlyUntil = now + UNSEEN_MS
    this.resetLiveInput()
    if (this.isUnseen) this.showToast(this.view.blockedText)
    else this.tellOfPage()
    return false
  }

  // ---- The clipboards of phone and computer

  readonly pastePhoneClipboardToRemote = async (): Promise<void> => {
    const { clipboard } = this.needs
    if (!this.lease.snapshot().canSendInput) return this.showToast(t('Take over first to paste'))
    if (!clipboard.canRead()) {
      return this.showToast(t('To paste from this device, open Tarn at a secure (HTTPS) address.'))
    }
    const { pages } = this
    this.isReadingClipboard = true
    const text = await clipboard.readText().catch(() => '')
    this.isReadingClipboard = false
    if (!text) return this.showToast(t('Clipboard is empty'))
    this.resetLiveInput()
    // The phone may have asked first.
    if (pages !== this.pages) this.typesBlindlyUntil = this.needs.clock.now() + UNSEEN_MS
    if (this.type({ backspaces: 0, text }, true)) this.showToast(t('Pasted to computer'))
  }

  readonly copyRemoteClipboardToPhone = async (): Promise<void> => {
    const { remoteClipboardText } = this.facts
    const copied =
      remoteClipboardText !== '' &&
      (await this.needs.clipboard.writeText(remoteClipboardText).then(
        () => true,
        () => false,
      ))
    this.showToast(copied ? t('Copied') : t('Clipboard is empty'))
  }

  // ---- Tabs, pages and windows

  readonly selectTab = (tabId: string): boolean =>
    this.operate(t('Take over first to click'), ({ stream }) => {
      const isSent = stream.selectTab(tabId)
      if (isSent) this.update({ selectedTabId: tabId })
      return isSent
    })

  /** False when nothing was typed, or it didn't leave. */
  readonly navigateBrowser = (typed: string): boolean =>
    this.operate(t('Take over first to click'), ({ stream }) => {
      const address = typed.trim()
      const isWhole = /^(?:[a-z]+:\/\/|about:)/i.test(address)
      // Servers of the computer itself have no certificate.
      const scheme = isLoopbackUrl(`http://${address}`) ? 'http' : 'https'
      return stream.navigate(isWhole || !address ? address : `${scheme}://${address}`)
    })

  readonly browserHistory = (delta: -1 | 1): void => {
    this.operate(null, ({ stream }) => stream.history(delta))
  }

  readonly browserReload = (): void => {
    this.operate(null, ({ stream }) => stream.reload())
  }

  readonly setDialogPrompt = (dialogPrompt: string): void => this.update({ dialogPrompt })

  readonly answerDialog = (accept: boolean): void => {
    const { dialog, dialogPrompt } = this.facts
    if (!dialog) return
    const answer = accept && dialog.kind === 'prompt' ? dialogPrompt : undefined
    const isSent = this.operate(t('Take over first to click'), ({ stream }) =>
      stream.answerDialog(dialog.id, accept, answer),
    )
    if (isSent) this.update({ dialog: null })
  }

  readonly retryBrowser = (): void => {
    if (this.surface instanceof BrowserSurface) this.surface.retry()
  }

  readonly refreshWindows = (): void => {
    if (this.surface instanceof DesktopSurface && this.facts.connected) void this.surface.refreshWindows()
  }

  /** Shows what a row of the picker stands for. */
  readonly select = (key: string): void => {
    if (this.facts.mode === 'browser') this.selectTab(key)
    else if (this.surface instanceof DesktopSurface)
      this.surface.selectWindow(key === ALL_WINDOWS ? null : key)
  }

  /** For the browser, and only in the hands of this person. */
  private operate(refusal: string | null, act: (browser: BrowserSurface) => boolean): boolean {
    if (!(this.surface instanceof BrowserSurface)) return false
    if (this.lease.acceptInput()) return act(this.surface)
    if (refusal) this.showToast(refusal)
    return false
  }

  // ---- What is told

  readonly showToast = (toast: string): void => {
    this.stopToast()
    this.update({ toast })
    if (this.needs.app.state() !== 'active') return
    this.stopToast = this.needs.clock.after(TOAST_DURATION_MS, () => this.update({ toast: null }))
  }

  private reach(): void {
    const { connection, app } = this.needs
    const connected = connection.isOpen()
    const inFront = app.state() !== 'background'
    const { reached } = this
    if (reached?.connected === connected && reached.inFront === inFront) return
    this.reached = { connected, inFront }
    this.update({ connected })
    if (!connected) this.lease.handleDisconnected()
    this.surface?.setReach(this.reached)
  }

  private stage(): Stage {
    const session = this
    return {
      lease: this.lease,
      pulse: this.pulse,
      get facts() {
        return session.facts
      },
      update: change => this.update(change),
      showToast: this.showToast,
      outdate: () => {
        this.isUnseen = true
        this.update({ desktopStale: this.facts.hasFrame })
      },
      showFrame: uri => {
        if (uri) this.lease.acknowledgeHeartbeat()
        const isNew = uri !== this.frame
        this.frame = uri
        this.isUnseen = uri === null
        this.update({ hasFrame: uri !== null, desktopStale: false })
        if (isNew) this.newFrames.tell()
      },
    }
  }

  private update(change: Partial<RemoteFacts>): void {
    // Each picture brings the windows along, which mostly are the same.
    const isSame = ([name, value]: [string, unknown]) => structuralEqual(Reflect.get(this.facts, name), value)
    if (Object.entries(change).every(isSame)) return
    const before = this.facts
    this.facts = { ...before, ...change }
    if (before.hasFrame && shownPlace(before) !== shownPlace(this.facts)) {
      this.shownAt = this.needs.clock.now()
      if (this.facts.mode === 'desktop' || isElsewhere(before, this.facts)) this.cameAt = this.shownAt
    }
    if (isElsewhere(before, this.facts)) {
      this.pages++
      this.typesBlindlyUntil = this.needs.clock.now() + UNSEEN_MS
      // The word in the field stands on the page before.
      this.facts = { ...this.facts, liveTextValue: this.liveText.reset() }
    }
    this.view = remoteView(this.facts)
    this.changes.tell()
  }
}

const NOW = { immediate: true }
const isTyped = ({ kind }: Pick<RemoteInputEvent, 'kind'>) => kind === 'text' || kind === 'key'

/** Whatever takes control away is said. What the user did himself says its own. */
const RELEASED: Partial<Record<ReleaseReason, TextKey>> = {
  expired: 'Control lease expired. Tap Take over to resume.',
  background: 'Control released while the app was in the background.',
  disconnected: 'You’re no longer in control because the connection to your computer was lost.',
  'stale-input': 'You’re no longer in control because your computer didn’t respond in time.',
  'preempted-by-other': 'Another viewer is in control',
}
