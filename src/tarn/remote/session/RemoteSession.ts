// One remote screen from opening to closing: who is in control, what the user does, and which messages the user sees.
// The content of the screen is a `RemoteScreen`, either a desktop or a browser.
import type { BrowserTab } from '@tarn/shared/serverBrowser/serverMessages'
import { type TextKey, t } from '@/i18n'
import type { StopRequestStatus } from '../../adapter/pendingStops'
import type { Clock, Stop } from '../../clock'
import { isLoopbackUrl } from '../../files/loopback'
import { ListenerSet } from '../../listeners'
import { structuralEqual } from '../../structuralEqual'
import {
  INPUT_FRESHNESS_MAX_MS,
  type KeyboardKeyName,
  type ModifierKeyId,
  type RemoteInputEvent,
} from '../control/inputEvents'
import { RemoteInputQueue } from '../control/inputQueue'
import { type ReleaseReason, RemoteControlLease } from '../control/remoteControlLease'
import type { RemotePoint } from '../control/remoteScreenGeometry'
import type { RemoteTextEdit } from '../control/remoteTextEdit'
import { type LiveTextEdit, LiveTextSentinel } from '../control/remoteTypingField'
import { ComputerResponseMonitor } from './computerResponseMonitor'
import { RemoteBrowserScreen } from './remoteBrowserScreen'
import { RemoteDesktopScreen } from './remoteDesktopScreen'
import type { ConnectionAndAppVisibility, RemoteScreen, RemoteScreenDependencies } from './remoteScreen'
import {
  ALL_WINDOWS_KEY,
  createRemoteScreenViewModel,
  hasTypingTargetChanged,
  INITIAL_REMOTE_SESSION_STATE,
  isAnotherPage,
  outdatedScreenText,
  type RemoteScreenMode,
  type RemoteScreenViewModel,
  type RemoteSessionState,
  viewOnlyModeText,
  visiblePageOrWindowKey,
} from './remoteScreenViewModel'

export interface RemoteSessionDependencies {
  clock: Clock
  /** The phone's connection to the computer. Chats use it, too. */
  connection: {
    isOpen(): boolean
    onChange(listener: () => void): Stop
    /**
     * The listener is called when the phone has a new connection to the computer. Other connections that were opened
     * earlier may be dead.
     */
    onNewConnection(listener: () => void): Stop
  }
  app: { state(): string; onChange(listener: (state: string) => void): Stop }
  clipboard: {
    /** False in browsers if the page isn't secure (HTTPS). */
    canRead(): boolean
    readText(): Promise<string>
    writeText(text: string): Promise<void>
  }
  /** Whether the phone's keyboard may replace `"` by `“` and `--` by `—` while the user types. */
  hasSmartPunctuation(): boolean
  stop: EmergencyStopControl
  /** Returns null if there is no computer, or no chat whose browser could be shown. */
  openScreen(dependencies: RemoteScreenDependencies): RemoteScreen | null
}

/** Stops everything on the computer. The stop continues after this screen is closed. */
export interface EmergencyStopControl {
  press(): void
  /** Null if no stop was requested, or if the last one was confirmed. */
  pendingStop(): StopRequestStatus | null
  /** True while any agent works on the computer, even if this phone doesn't show its chat. */
  isNeeded(): boolean
  onChange(listener: () => void): Stop
}

interface TimedPoint {
  point: RemotePoint
  sentAtMs: number
}

const TOAST_DURATION_MS = 2600
/**
 * A user needs at least this long to notice new content and react to it. Faster touches were meant for the previous
 * content.
 */
const MIN_REACTION_MS = 800
/**
 * After a change of the browser's tab, taps are rejected until a new picture arrives, but no longer than this. If the
 * picture arrived before the change was reported, there may be no further one.
 */
const MAX_TAB_PICTURE_DELAY_MS = 4000

const PAGE_CHANGED: TextKey = 'The page changed while you were typing. Check it before you continue.'
const INPUT_TOO_LATE: TextKey = 'Your computer was busy, so your last input wasn’t sent. Try again.'

export class RemoteSession {
  private state: RemoteSessionState
  private view: RemoteScreenViewModel
  private frame: string | null = null
  private stopToastTimer: Stop = () => {}
  private readonly viewListeners = new ListenerSet()
  private readonly frameListeners = new ListenerSet()
  private readonly lease: RemoteControlLease
  private readonly queue: RemoteInputQueue
  private readonly liveText: LiveTextSentinel
  private readonly responseMonitor: ComputerResponseMonitor
  private controlReleasedAt = Number.NEGATIVE_INFINITY
  /**
   * When another page, tab or window last appeared. Updated when the computer reports the change, and again when the
   * first picture arrives after it.
   */
  private contentChangedAt = Number.NEGATIVE_INFINITY
  /**
   * Like `contentChangedAt`, but isn't updated when a page only changes the query or hash of its address, as maps and
   * sliders do after each drag.
   */
  private pageChangedAt = Number.NEGATIVE_INFINITY
  /** When the browser last switched to another tab. */
  private tabChangedAt = Number.NEGATIVE_INFINITY
  /**
   * Increases when typed text would reach another page or window than before. Text that was queued for the previous one
   * is dropped.
   */
  private pageNumber = 0
  /**
   * True while the phone waits for a new picture, for example after the app was in the background. Typed text is
   * ignored during that time, because the text field on the computer may no longer be there.
   */
  private isAwaitingFrame = true
  /**
   * Typed text is ignored until this time. Set when another page appears, because a user who keeps typing hasn't
   * noticed the new page.
   */
  private ignoreTypingUntil = Number.NEGATIVE_INFINITY
  /** Shown if the user types before `ignoreTypingUntil`. */
  private ignoredTypingReason: TextKey = PAGE_CHANGED
  /**
   * True while the clipboard is being read. An iPhone may ask the user for permission, which makes the app inactive.
   * This must not end control.
   */
  private isReadingClipboard = false
  private isEnded = false
  /** Null before the start, and for a browser without a chat. */
  private screen: RemoteScreen | null = null
  private phoneStatus: ConnectionAndAppVisibility | null = null
  private readonly dependencies: RemoteSessionDependencies

  constructor(mode: RemoteScreenMode, dependencies: RemoteSessionDependencies) {
    this.dependencies = dependencies
    const { clock, connection } = dependencies
    this.lease = new RemoteControlLease({
      clock,
      onTakeOver: () => this.queue.reset(),
      onRelease: reason => this.handleControlRelease(reason),
      onEmergencyStop: () => this.triggerEmergencyStop(),
      onHeartbeat: () => void this.renewControlLease(),
    })
    this.responseMonitor = new ComputerResponseMonitor({
      clock,
      ping: async () => this.screen?.requestComputerStatus(),
      onChange: isComputerUnresponsive => this.handleComputerResponsivenessChange(isComputerUnresponsive),
    })
    this.queue = new RemoteInputQueue({
      clock,
      hasControl: () => this.lease.snapshot().canSendInput,
      onDispatch: ({ target, ...event }, isWanted) => {
        const isTargetUnchanged = () => target === undefined || target === this.targetPageOrWindowKey(event)
        if (isTargetUnchanged()) return this.screen?.dispatch(event, () => isWanted() && isTargetUnchanged())
        // The computer has switched to another page or window while the event was queued, so the event is dropped.
        if (isKeyboardEvent(event)) this.showToast(t(PAGE_CHANGED))
      },
      onStaleDrop: event => this.discardLateInput(event),
    })
    this.liveText = new LiveTextSentinel({
      clock,
      hasSmartPunctuation: dependencies.hasSmartPunctuation(),
      onReset: liveTextValue => this.updateState({ liveTextValue }),
    })
    this.state = {
      ...INITIAL_REMOTE_SESSION_STATE,
      mode,
      connected: connection.isOpen(),
      leaseState: this.lease.snapshot(),
    }
    this.view = createRemoteScreenViewModel(this.state)
  }

  /**
   * Starts watching. The returned function ends the session. It releases control while the connection is still open.
   */
  readonly start = (): Stop => {
    const { connection, app } = this.dependencies
    this.screen = this.dependencies.openScreen(this.createScreenDependencies())
    if (!this.screen) this.updateState({ browserStatus: 'unavailable' })
    const subscriptions = [
      this.lease.subscribe(() => this.handleLeaseChange()),
      connection.onChange(() => this.handleConnectionOrVisibilityChange()),
      connection.onNewConnection(() => this.screen?.handleNewConnection()),
      app.onChange(state => {
        if (state !== 'inactive' || !this.isReadingClipboard) this.lease.handleAppStateChange(state)
        // The user couldn't see the message in the background, so show it again for its full time.
        if (state === 'active' && this.state.toast) this.showToast(this.state.toast)
        this.handleConnectionOrVisibilityChange()
      }),
      this.dependencies.stop.onChange(() => this.updateEmergencyStopState()),
    ]
    this.updateEmergencyStopState()
    this.handleConnectionOrVisibilityChange()
    return () => {
      this.isEnded = true
      for (const end of subscriptions) end()
      this.stopToastTimer()
      this.responseMonitor.dispose()
      this.lease.handBack()
      this.queue.dispose()
      this.lease.dispose()
      this.liveText.reset()
      this.screen?.disconnectFromScreen()
    }
  }

  readonly subscribe = (listener: () => void): Stop => this.viewListeners.add(listener)
  readonly snapshot = (): RemoteScreenViewModel => this.view

  /** The latest picture as a data URI. It changes many times per second, so it has subscribers of its own. */
  readonly frames = {
    subscribe: (listener: () => void): Stop => this.frameListeners.add(listener),
    snapshot: (): string | null => this.frame,
  }

  readonly setTitle = (title: string): void => this.updateState({ title })

  // ---- Control

  /**
   * Control starts only after the computer has responded. Otherwise the user's input could be carried out much later.
   */
  readonly takeOver = async (): Promise<void> => {
    if (this.state.isTakingOver || (!this.state.connected && !this.canTakeOverOrShowToast())) return
    // Remove an earlier message, because the last line of this function doesn't replace one.
    this.updateState({ isTakingOver: true, toast: null })
    const { mode } = this.lease.snapshot()
    // Check again whether control is allowed, because the response may have changed that.
    const hasResponded =
      (await this.responseMonitor.pingComputer()) &&
      this.lease.snapshot().mode === mode &&
      this.canTakeOverOrShowToast()
    const isGranted = hasResponded && (await this.screen?.takeControl())
    this.updateState({ isTakingOver: false })
    if (this.isEnded || this.lease.snapshot().mode === 'stopped') return
    if (isGranted && this.state.connected) {
      this.lease.takeOver()
      // If the app was covered or left in the meantime, release control again. The user then sees the reason.
      this.lease.handleAppStateChange(this.dependencies.app.state())
    } else if (hasResponded && !this.state.canOperateBrowser) this.showToast(viewOnlyModeText())
    else if (!this.state.toast) this.showToast(t('Your computer didn’t respond in time. Try again.'))
  }

  /** Tells the user the reason if taking over isn't possible. */
  private canTakeOverOrShowToast(): boolean {
    const { mode, desktopBlockedText, connected, browserStatus, canInputToDesktop } = this.state
    if (!connected) this.showToast(t("Can't reach your computer right now."))
    else if (mode === 'browser' && browserStatus !== 'open') {
      this.showToast(t('Could not reach the browser stream. Try again.'))
    } else if (desktopBlockedText) this.showToast(desktopBlockedText)
    else if (mode === 'desktop' && !canInputToDesktop) this.showToast(viewOnlyModeText())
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

  private async renewControlLease(): Promise<void> {
    if (this.dependencies.connection.isOpen() && (await this.responseMonitor.pingComputer()))
      this.lease.acknowledgeHeartbeat()
  }

  private handleComputerResponsivenessChange(isComputerUnresponsive: boolean): void {
    const hasControl = this.lease.snapshot().canSendInput
    // Input may be carried out late if the user has control, or lost it only a moment ago.
    const mayComeLate =
      hasControl || this.dependencies.clock.now() - this.controlReleasedAt <= INPUT_FRESHNESS_MAX_MS
    this.updateState({ isComputerUnresponsive, mayInputRunLate: isComputerUnresponsive && mayComeLate })
    if (!isComputerUnresponsive || !hasControl) return
    this.lease.releaseStaleInput()
    this.screen?.discardUndeliveredInput()
  }

  /**
   * Called for an event that had to wait too long, for example because the computer was still carrying out a long drag.
   * The user keeps control: if the computer didn't respond at all, `responseMonitor` has already ended it.
   */
  private discardLateInput({ kind }: RemoteInputEvent): void {
    // Later events don't depend on a move, because they include their own position.
    if (kind !== 'move') this.discardInputAfterFailure(INPUT_TOO_LATE)
  }

  /**
   * Called if the computer didn't carry out an event. `reason` is shown to the user. The text field is cleared, because
   * corrections of text that the computer never received would change earlier text there.
   */
  private discardInputAfterFailure(reason: TextKey): void {
    this.queue.reset()
    this.resetLiveInput()
    // Also ignore what the user does next without having noticed that this event is missing.
    this.contentChangedAt = this.pageChangedAt = this.dependencies.clock.now()
    this.ignoreTypingUntilPause(reason)
    this.showToast(t(reason))
  }

  private handleLeaseChange(): void {
    const hadControl = this.state.leaseState.canSendInput
    const leaseState = this.lease.snapshot()
    this.updateState({ leaseState })
    if (!hadControl || leaseState.canSendInput) return
    this.releaseModifierKeys()
    this.resetLiveInput()
  }

  /** Not called if the computer gives control back to the agent. */
  private handleControlRelease(reason: ReleaseReason): void {
    this.controlReleasedAt = this.dependencies.clock.now()
    this.queue.reset()
    // After an emergency stop, the agent doesn't get its browser back until the stop is confirmed.
    if (reason !== 'emergency-stop') this.screen?.releaseControl()
    const message = RELEASE_MESSAGES[reason]
    if (message) this.showToast(t(message))
  }

  private triggerEmergencyStop(): void {
    this.queue.reset()
    this.dependencies.stop.press()
  }

  /** Updates the displayed state of the emergency stop. A stop counts as pending until the computer confirms it. */
  private updateEmergencyStopState(): void {
    const { stop: before } = this.state
    const pendingStop = this.dependencies.stop.pendingStop()
    const isStopNeeded = this.dependencies.stop.isNeeded()
    if (pendingStop) {
      this.updateState({ stop: pendingStop, isStopNeeded })
      if (pendingStop.state === 'unconfirmed' && before.state !== 'unconfirmed') {
        this.showToast(t('Could not confirm stop on your computer. Check your connection.'))
      }
    } else if (before.state === 'stopping' || before.state === 'unconfirmed') {
      // If the user has taken over again in the meantime, control stays with the user.
      if (!this.lease.snapshot().canSendInput) this.screen?.releaseControl()
      this.updateState({ stop: { state: 'stopped' }, isStopNeeded })
      this.showToast(t('Emergency stop triggered. Tarn has paused computer actions.'))
    } else this.updateState({ isStopNeeded })
  }

  // ---- Pointer input

  readonly canvasHandlers = {
    onClick: ({ point, button, sentAtMs }: TimedPoint & { button: 'left' | 'right' }) =>
      this.enqueuePointerEvent(sentAtMs, modifiers => ({
        kind: 'click',
        point,
        button,
        modifiers,
        sentAtMs,
      })),
    onDoubleTap: ({ point, sentAtMs }: TimedPoint) =>
      this.enqueuePointerEvent(sentAtMs, modifiers => ({ kind: 'doubleClick', point, modifiers, sentAtMs })),
    onRightClick: ({ point, sentAtMs }: TimedPoint) =>
      this.enqueuePointerEvent(sentAtMs, modifiers => ({ kind: 'rightClick', point, modifiers, sentAtMs })),
    onDragEnd: (drag: { from: RemotePoint; to: RemotePoint; durationMs?: number; sentAtMs: number }) => {
      if (!this.canUsePointerOrShowToast() || !this.lease.acceptInput(drag.sentAtMs)) return
      if (drag.sentAtMs - (drag.durationMs ?? 0) - this.pageChangedAt < MIN_REACTION_MS) return
      // Like a click, a drag may move the computer's text cursor.
      this.resetLiveInput()
      this.queue.enqueue({ kind: 'drag', ...drag, target: visiblePageOrWindowKey(this.state) }, IMMEDIATE)
    },
    onMove: ({ point, sentAtMs }: TimedPoint) => {
      if (this.canUsePointerOrShowToast() && this.lease.acceptInput(sentAtMs))
        this.queue.enqueue({ kind: 'move', point, sentAtMs })
    },
    onScroll: ({ point, deltaX, deltaY, sentAtMs }: TimedPoint & { deltaX: number; deltaY: number }) => {
      if (!this.canUsePointerOrShowToast() || !this.lease.acceptInput(sentAtMs)) return
      this.queue.enqueue({ kind: 'scroll', point, dx: deltaX, dy: deltaY, sentAtMs })
    },
  }

  /** Tells the user the reason if pointing isn't possible. */
  private canUsePointerOrShowToast(): boolean {
    const { canInteract, blockedText } = this.view
    if (canInteract && !this.isAwaitingTabPicture()) return true
    this.showToast(canInteract ? outdatedScreenText() : blockedText)
    return false
  }

  /** True while the picture still shows the previous tab. */
  private isAwaitingTabPicture(): boolean {
    const { capturedTab, activeTab } = this.view
    if (!capturedTab || !activeTab || capturedTab.tabId === activeTab.tabId) return false
    return this.dependencies.clock.now() - this.tabChangedAt < MAX_TAB_PICTURE_DELAY_MS
  }

  private enqueuePointerEvent(
    sentAtMs: number,
    event: (modifiers: readonly ModifierKeyId[]) => RemoteInputEvent,
  ): void {
    if (!this.canUsePointerOrShowToast() || !this.lease.acceptInput(sentAtMs)) return
    // The user can't have noticed the new page or window yet, so the touch was meant for the previous one.
    if (sentAtMs - this.contentChangedAt < MIN_REACTION_MS) return
    // Start a new text in the phone's input field, because the click may move the computer's text cursor.
    this.resetLiveInput()
    this.queue.enqueue(
      { ...event(this.releaseModifierKeys()), target: visiblePageOrWindowKey(this.state) },
      IMMEDIATE,
    )
  }

  // ---- Keys and text

  readonly pressKey = (key: KeyboardKeyName): void => {
    const sentAtMs = this.dependencies.clock.now()
    if (!this.lease.acceptInput(sentAtMs)) {
      this.showToast(t('Take over first to type'))
      return
    }
    const modifiers = this.releaseModifierKeys()
    this.resetLiveInput()
    if (this.canTypeOrShowToast()) this.enqueueKeyboardEvent({ kind: 'key', key, modifiers, sentAtMs })
  }

  readonly toggleModifier = (id: ModifierKeyId): void => {
    const { activeModifiers: modifiers } = this.state
    this.updateState({
      activeModifiers: modifiers.includes(id) ? modifiers.filter(each => each !== id) : [...modifiers, id],
    })
  }

  /** Turns off all modifiers, and returns those that were on. */
  private releaseModifierKeys(): readonly ModifierKeyId[] {
    const { activeModifiers } = this.state
    if (activeModifiers.length > 0) this.updateState({ activeModifiers: [] })
    return activeModifiers
  }

  readonly handleLiveTextChange = (text: string): void =>
    this.applyTextEdit(this.liveText.handleChangeText(text))
  readonly handleLiveCompositionStart = (): void => this.liveText.beginComposition()
  readonly handleLiveCompositionEnd = (text?: string): void =>
    this.applyTextEdit(this.liveText.endComposition(text))
  readonly resetLiveInput = (): void => this.updateState({ liveTextValue: this.liveText.reset() })

  private applyTextEdit({ nextValue, ...typed }: LiveTextEdit): void {
    this.updateState({ liveTextValue: nextValue })
    if (typed.backspaces > 0 || typed.text) this.enqueueTextEdit(typed)
  }

  private enqueueTextEdit(textEdit: RemoteTextEdit, isPasted = false): boolean {
    const sentAtMs = this.dependencies.clock.now()
    if (!this.lease.acceptInput(sentAtMs)) {
      this.showToast(t('Take over first to type'))
      return false
    }
    const modifiers = this.releaseModifierKeys()
    if (!this.canTypeOrShowToast()) return false
    // Send a single key with modifiers, such as Ctrl+C, as a key press. Everything else is sent as text.
    const key = !isPasted && modifiers.length > 0 && pressedKey(textEdit)
    if (key) {
      this.resetLiveInput()
      return this.enqueueKeyboardEvent({ kind: 'key', ...withShiftForCapital(key, modifiers), sentAtMs })
    }
    return this.enqueueKeyboardEvent({ kind: 'text', ...textEdit, sentAtMs })
  }

  private enqueueKeyboardEvent(event: RemoteInputEvent): boolean {
    return this.queue.enqueue({ ...event, target: this.targetPageOrWindowKey(event) }, IMMEDIATE)
  }

  /**
   * Returns the `target` for an event of this kind. Typed text has its own, because a page may change its address with
   * every letter.
   */
  private targetPageOrWindowKey(event: Pick<RemoteInputEvent, 'kind'>): string {
    return isKeyboardEvent(event) ? `page ${this.pageNumber}` : visiblePageOrWindowKey(this.state)
  }

  private ignoreTypingUntilPause(reason: TextKey): void {
    this.ignoredTypingReason = reason
    this.ignoreTypingUntil = this.dependencies.clock.now() + MIN_REACTION_MS
  }

  /**
   * Ignores text after another page has appeared, until the user has paused. Losing half a password is better than
   * typing it into a field of the next page.
   */
  private canTypeOrShowToast(): boolean {
    const now = this.dependencies.clock.now()
    if (!this.isAwaitingFrame && now >= this.ignoreTypingUntil) return true
    this.ignoreTypingUntil = now + MIN_REACTION_MS
    this.resetLiveInput()
    if (this.isAwaitingFrame) this.showToast(this.view.blockedText)
    else this.showToast(t(this.ignoredTypingReason))
    return false
  }

  // ---- The clipboards of phone and computer

  readonly pastePhoneClipboardToRemote = async (): Promise<void> => {
    const { clipboard } = this.dependencies
    if (!this.lease.snapshot().canSendInput) return this.showToast(t('Take over first to paste'))
    if (!clipboard.canRead()) {
      return this.showToast(t('To paste from this device, open Tarn at a secure (HTTPS) address.'))
    }
    const { pageNumber } = this
    this.isReadingClipboard = true
    const text = await clipboard.readText().catch(() => '')
    this.isReadingClipboard = false
    if (!text) return this.showToast(t('Clipboard is empty'))
    this.resetLiveInput()
    // If another page has appeared while the phone asked the user for permission, don't paste the text into that page.
    if (pageNumber !== this.pageNumber) this.ignoreTypingUntilPause(PAGE_CHANGED)
    if (this.enqueueTextEdit({ backspaces: 0, text }, true)) this.showToast(t('Pasted to computer'))
  }

  readonly copyRemoteClipboardToPhone = async (): Promise<void> => {
    const { remoteClipboardText } = this.state
    const copied =
      remoteClipboardText !== '' &&
      (await this.dependencies.clipboard.writeText(remoteClipboardText).then(
        () => true,
        () => false,
      ))
    this.showToast(copied ? t('Copied') : t('Clipboard is empty'))
  }

  // ---- Tabs, pages and windows

  readonly selectTab = (tabId: string): boolean =>
    this.withBrowserControl(t('Take over first to click'), ({ stream }) => {
      const isSent = stream.selectTab(tabId)
      if (isSent) this.updateState({ selectedTabId: tabId })
      return isSent
    })

  /** Returns false if the address is empty or couldn't be sent. */
  readonly navigateBrowser = (typed: string): boolean =>
    this.withBrowserControl(t('Take over first to click'), ({ stream }) => {
      const address = typed.trim()
      const hasScheme = /^(?:[a-z]+:\/\/|about:)/i.test(address)
      // Use HTTP for servers on the computer itself, because they have no certificate.
      const scheme = isLoopbackUrl(`http://${address}`) ? 'http' : 'https'
      return stream.navigate(hasScheme || !address ? address : `${scheme}://${address}`)
    })

  readonly browserHistory = (delta: -1 | 1): void => {
    this.withBrowserControl(null, ({ stream }) => stream.history(delta))
  }

  readonly browserReload = (): void => {
    this.withBrowserControl(null, ({ stream }) => stream.reload())
  }

  readonly setDialogPrompt = (dialogPrompt: string): void => this.updateState({ dialogPrompt })

  readonly answerDialog = (accept: boolean): void => {
    const { dialog, dialogPrompt } = this.state
    if (!dialog) return
    const answer = accept && dialog.kind === 'prompt' ? dialogPrompt : undefined
    const isSent = this.withBrowserControl(t('Take over first to click'), ({ stream }) =>
      stream.answerDialog(dialog.id, accept, answer),
    )
    if (isSent) this.updateState({ dialog: null })
  }

  readonly retryBrowser = (): void => {
    if (this.screen instanceof RemoteBrowserScreen) this.screen.reconnectStream()
  }

  readonly refreshWindows = (): void => {
    if (this.screen instanceof RemoteDesktopScreen && this.state.connected) void this.screen.refreshWindows()
  }

  /**
   * Shows a tab or window. `key` comes from the `PickerOption` that the user selected. Returns false for a tab if the
   * user isn't in control.
   */
  readonly select = (key: string): boolean => {
    if (this.state.mode === 'browser') return this.selectTab(key)
    if (!(this.screen instanceof RemoteDesktopScreen)) return false
    this.screen.selectWindow(key === ALL_WINDOWS_KEY ? null : key)
    return true
  }

  /** Calls `act` only if a browser is shown and the user has control. */
  private withBrowserControl(
    refusalText: string | null,
    act: (browser: RemoteBrowserScreen) => boolean,
  ): boolean {
    if (!(this.screen instanceof RemoteBrowserScreen)) return false
    if (this.lease.acceptInput()) return act(this.screen)
    if (refusalText) this.showToast(refusalText)
    return false
  }

  // ---- Messages and state

  readonly showToast = (toast: string): void => {
    this.stopToastTimer()
    this.updateState({ toast })
    if (this.dependencies.app.state() !== 'active') return
    this.stopToastTimer = this.dependencies.clock.after(TOAST_DURATION_MS, () =>
      this.updateState({ toast: null }),
    )
  }

  private handleConnectionOrVisibilityChange(): void {
    const { connection, app } = this.dependencies
    const connected = connection.isOpen()
    const isAppVisible = app.state() !== 'background'
    const { phoneStatus } = this
    if (phoneStatus?.connected === connected && phoneStatus.isAppVisible === isAppVisible) return
    this.phoneStatus = { connected, isAppVisible }
    this.updateState({ connected })
    if (!connected) this.lease.handleDisconnected()
    this.screen?.pauseOrResumeStreaming(this.phoneStatus)
  }

  private createScreenDependencies(): RemoteScreenDependencies {
    const session = this
    return {
      lease: this.lease,
      responseMonitor: this.responseMonitor,
      get state() {
        return session.state
      },
      update: change => this.updateState(change),
      showToast: this.showToast,
      discardInputAfterFailure: reason => this.discardInputAfterFailure(reason),
      markFrameOutdated: () => {
        this.isAwaitingFrame = true
        this.updateState({ desktopStale: this.state.hasFrame })
      },
      showFrame: (uri, isTooSlow = false) => {
        if (uri) this.lease.acknowledgeHeartbeat()
        const isNew = uri !== this.frame
        this.frame = uri
        this.isAwaitingFrame = uri === null || (isTooSlow && this.isAwaitingFrame)
        this.updateState({ hasFrame: uri !== null, desktopStale: isTooSlow, isScreenTooSlow: isTooSlow })
        if (isNew) this.frameListeners.notify()
      },
    }
  }

  private updateState(change: Partial<RemoteSessionState>): void {
    // Don't notify if nothing has changed. For example, every screenshot comes with the list of windows, which is
    // usually the same.
    const isSame = ([name, value]: [string, unknown]) => structuralEqual(Reflect.get(this.state, name), value)
    if (Object.entries(change).every(isSame)) return
    const before = this.state
    this.state = { ...before, ...change }
    const { mode, capturedTab } = this.state
    const isNewPicture = this.isFirstPictureOfPage(before.capturedTab, capturedTab)
    const hasContentChanged = visiblePageOrWindowKey(before) !== visiblePageOrWindowKey(this.state)
    if (before.hasFrame && (hasContentChanged || isNewPicture)) {
      this.contentChangedAt = this.dependencies.clock.now()
      if (
        mode === 'desktop' ||
        hasTypingTargetChanged(before, this.state) ||
        (isNewPicture && isAnotherPage(before.capturedTab, capturedTab))
      )
        this.pageChangedAt = this.contentChangedAt
    }
    if (hasTypingTargetChanged(before, this.state)) {
      this.pageNumber++
      this.ignoreTypingUntilPause(PAGE_CHANGED)
      // Clear the input field, because its text belongs to the previous page.
      this.state = { ...this.state, liveTextValue: this.liveText.reset() }
    }
    const previousTab = this.view.activeTab
    this.view = createRemoteScreenViewModel(this.state)
    if (previousTab?.tabId !== this.view.activeTab?.tabId) this.tabChangedAt = this.dependencies.clock.now()
    this.viewListeners.notify()
  }

  /**
   * If only the address has changed, the picture may have stayed the same. The next picture after the user's own input
   * then shows the effect of that input, so it doesn't count.
   */
  private isFirstPictureOfPage(previousTab: BrowserTab | null, capturedTab: BrowserTab | null): boolean {
    if (previousTab?.tabId !== capturedTab?.tabId) return true
    const { lastHumanInputAt } = this.lease.snapshot()
    return previousTab?.url !== capturedTab?.url && (lastHumanInputAt ?? 0) <= this.contentChangedAt
  }
}

const IMMEDIATE = { immediate: true }
/** Returns the key that causes this edit, or null if a single key can't cause it. */
function pressedKey({ backspaces, text }: RemoteTextEdit): string | null {
  if (backspaces > 0) return backspaces === 1 && !text ? 'backspace' : null
  if (text === ' ') return 'space'
  return /^[!-~]$/.test(text) ? text : null
}

/** A capital letter was typed with the Shift key of the phone's own keyboard, so the computer needs Shift, too. */
function withShiftForCapital(key: string, modifiers: readonly ModifierKeyId[]) {
  if (!/^[A-Z]$/.test(key)) return { key, modifiers }
  return { key: key.toLowerCase(), modifiers: [...new Set([...modifiers, 'shift' as const])] }
}

const isKeyboardEvent = ({ kind }: Pick<RemoteInputEvent, 'kind'>) => kind === 'text' || kind === 'key'

/** Messages for the cases in which the user loses control. The user's own actions show their own messages. */
const RELEASE_MESSAGES: Partial<Record<ReleaseReason, TextKey>> = {
  expired: 'Control lease expired. Tap Take over to resume.',
  background: 'Control released while the app was in the background.',
  disconnected: 'You’re no longer in control because the connection to your computer was lost.',
  'stale-input': 'You’re no longer in control because your computer didn’t respond in time.',
  'preempted-by-other': 'Another viewer is in control',
}
