// Watches one conversation for a screen. Changes are collected in frames, at most about sixteen per second. The screen
// gets them by calling `next` again and again.
import { subscribeToLanguage, type TextKey, t } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailureText'
import type { Stop } from '../clock'
import type { Conversation, Turn } from '../conversation/conversationTypes'
import { type TurnRange, windowStart } from '../conversation/paging'
import { dispatchGraceExpiryAt } from '../conversation/threadBusyState'
import { oldErrorExpiryAt } from '../conversation/turnOutcome'
import { isConnectionError, TarnRpcError } from '../link/requestErrors'
import { ListenerSet } from '../listeners'
import type { TarnLive } from '../live/liveDesktopState'
import type { Thread } from '../live/projectAndThreadRecords'
import { structuralEqual } from '../structuralEqual'
import type { WatchFrame } from '../turns/conversationUpdateFrames'
import { computerNow, type PhoneAndComputerClock } from './computerNow'

/** Minimum time between two frames. */
const FRAME_INTERVAL_MS = 60
/**
 * Additional time for the timer in `syncGraceTimer`. When the timer fires, the new message must no longer count as
 * work.
 */
const GRACE_MARGIN_MS = 20

/** Shown if the computer doesn't have the thread, or doesn't have it yet. */
export const MISSING_TEXT: TextKey = 'This workspace item is no longer available'

type BuildConversation = (thread: Thread, computerTime: number) => Conversation

type WatchedThreads = Pick<TarnLive, 'watch' | 'thread' | 'cached' | 'threads' | 'onShell' | 'sync'>

export class Watch {
  private frames: WatchFrame[] = []
  private wakeReader: (() => void) | null = null
  /** The turns that the screen has after the last frame. */
  private sentTurns: readonly Turn[] = []
  private sentOrder: readonly string[] | null = null
  private sentState: Omit<Conversation, 'turns'> | null = null
  /**
   * Id of the first turn that the screen receives. After the first frame, this turn stays the first, unless older turns
   * are added.
   */
  private firstId: string | null = null
  private lastBuildAt = 0
  private stopPushTimer: Stop | null = null
  private stopGraceTimer: Stop | null = null
  private closed = false
  /** True if the thread was deleted. Its agent may still change it for a moment, but it must not appear again. */
  private isDeleted = false
  private readonly closeListeners = new ListenerSet()
  private stopFollowing: Stop
  private readonly unsubscribeFromLanguage: Stop
  private threadId: string
  private readonly turnRange: TurnRange
  private readonly live: WatchedThreads
  private readonly phone: PhoneAndComputerClock
  private readonly build: BuildConversation

  constructor(
    threadId: string,
    turnRange: TurnRange,
    live: WatchedThreads,
    phone: PhoneAndComputerClock,
    build: BuildConversation,
  ) {
    this.threadId = threadId
    this.turnRange = turnRange
    this.live = live
    this.phone = phone
    this.build = build
    // Turns contain texts in the app's language, so build them again when the language changes.
    this.unsubscribeFromLanguage = subscribeToLanguage(() => this.push())
    this.stopFollowing = this.subscribeToWatchedThread()
  }

  private subscribeToWatchedThread(): Stop {
    const { threadId, live } = this
    const stopListening = live.watch(threadId, () => this.schedulePush())
    // If a thread is deleted, it sends no event. It only disappears from the lists.
    let listed = live.threads.has(threadId)
    this.isDeleted = false
    const stopLists = live.onShell(() => {
      const wasListed = listed
      listed = live.threads.has(threadId)
      if (wasListed && !listed) this.reportThreadDeleted()
      else if (listed && this.isDeleted) {
        this.isDeleted = false
        this.resendFullConversation()
      }
    })
    live.thread(threadId).then(
      thread => {
        if (threadId !== this.threadId) return
        if (thread) this.push()
        else this.queueConversationUpdate({ error: t(MISSING_TEXT) })
      },
      // Report why the thread couldn't be read. If the thread arrives later, `live.watch` reports it, and its turns are
      // shown.
      (failure: unknown) => {
        if (threadId === this.threadId && !isConnectionError(failure))
          this.queueConversationUpdate({ error: detailedFailure(failure), unread: true })
      },
    )
    return () => {
      stopListening()
      stopLists()
    }
  }

  private reportThreadDeleted(): void {
    this.isDeleted = true
    // A deleted chat isn't working, and its question can't be answered any more. This needs a frame of its own, because
    // a frame with an error contains no changes.
    this.queueConversationUpdate({ busy: false, question: null, usageLimit: null })
    this.queueConversationUpdate({ error: t(MISSING_TEXT) })
  }

  /** Switches to another thread in which the conversation continues. The screen receives all turns again. */
  switchThread(threadId: string): void {
    if (this.closed || threadId === this.threadId) return
    this.stopFollowing()
    this.threadId = threadId
    this.frames = []
    this.firstId = null
    this.stopFollowing = this.subscribeToWatchedThread()
    this.resendFullConversation()
  }

  /**
   * Returns the frames since the last call, or waits for the next one. The list is empty if no frame arrives within
   * `waitMs`.
   */
  next(waitMs: number): Promise<WatchFrame[]> {
    if (this.closed) return Promise.reject(new TarnRpcError('The conversation watch ended.'))
    if (this.frames.length > 0) return Promise.resolve(this.drainPendingFrames())
    return new Promise(resolve => {
      const wake = () => {
        stopWaiting()
        this.wakeReader = null
        resolve(this.drainPendingFrames())
      }
      const stopWaiting = this.phone.clock.after(waitMs, wake)
      this.wakeReader = wake
    })
  }

  /**
   * Also watches older turns, from `firstTurnId` on. They can still change, for example when a task that was started
   * there ends.
   */
  includeTurnsFrom(firstTurnId: string): void {
    this.firstId = firstTurnId
    this.push()
  }

  private resendFullConversation(): void {
    this.sentTurns = []
    this.sentOrder = null
    this.sentState = null
    this.push()
  }

  readonly isSynced = () => this.isDeleted || this.live.sync.isSynced(this.threadId)

  /** See `SyncStatusTracker.receivesChanges`. */
  readonly receivesChanges = () => this.isDeleted || this.live.sync.receivesChanges(this.threadId)

  /** Returns a function that tells whether the connection has worked without an interruption since this call. */
  readonly createConnectionContinuityCheck = () => this.live.sync.createConnectionContinuityCheck()

  onClose(listener: () => void): void {
    this.closeListeners.add(listener)
  }

  close(): void {
    if (this.closed) return
    this.closed = true
    this.stopPushTimer?.()
    this.stopGraceTimer?.()
    this.stopFollowing()
    this.unsubscribeFromLanguage()
    this.wakeReader?.()
    this.closeListeners.notify()
  }

  /** Returns the frames since the last call, without waiting. */
  drainPendingFrames(): WatchFrame[] {
    const frames = this.frames
    this.frames = []
    return frames
  }

  /** Builds the next frame after a short delay, so that it contains all changes until then. */
  private schedulePush(): void {
    const remainingMs = this.lastBuildAt + FRAME_INTERVAL_MS - this.phone.clock.now()
    if (this.sentOrder === null || remainingMs <= 0) this.push()
    // If the phone's clock was set back, `remainingMs` can be too long. So limit it.
    else
      this.stopPushTimer ??= this.phone.clock.after(Math.min(remainingMs, FRAME_INTERVAL_MS), () =>
        this.push(),
      )
  }

  /** Builds the conversation again, and queues a frame if anything has changed. */
  private push(): void {
    this.stopPushTimer?.()
    this.stopPushTimer = null
    const thread = this.closed || this.isDeleted ? null : this.live.cached(this.threadId)
    if (!thread) return
    this.lastBuildAt = this.phone.clock.now()
    this.syncGraceTimer(thread)
    const frame = this.buildConversationUpdate(this.build(thread, computerNow(this.phone)))
    if (frame) this.queueConversationUpdate(frame)
  }

  private queueConversationUpdate(frame: WatchFrame): void {
    if (this.closed) return
    this.frames.push(frame)
    this.wakeReader?.()
  }

  /**
   * Builds a new frame when a message without a reply stops counting as work, or when an old error applies to it, too.
   * No event reports this.
   */
  private syncGraceTimer(thread: Thread): void {
    this.stopGraceTimer?.()
    const now = computerNow(this.phone)
    const end = dispatchGraceExpiryAt(thread, now) ?? oldErrorExpiryAt(thread, now)
    this.stopGraceTimer =
      end === null ? null : this.phone.clock.after(end - now + GRACE_MARGIN_MS, () => this.push())
  }

  /** Null if neither the state nor the turns that the screen receives have changed. */
  private buildConversationUpdate({ turns, ...state }: Conversation): WatchFrame | null {
    const anchor = this.firstId === null ? -1 : turns.findIndex(({ id }) => id === this.firstId)
    const start = anchor >= 0 ? anchor : windowStart(turns, this.turnRange)
    const turnsInWindow = start > 0 ? turns.slice(start) : turns
    this.firstId = turnsInWindow[0]?.id ?? null

    const { changed, sameOrder } = compareTurns(this.sentTurns, turnsInWindow)
    this.sentTurns = turnsInWindow
    const order = sameOrder && this.sentOrder ? this.sentOrder : turnsInWindow.map(({ id }) => id)
    const changes = this.findStateChanges(state)
    if (order === this.sentOrder && changed.length === 0 && !changes) return null
    this.sentOrder = order
    return { order, turns: changed, older: start > 0, ...changes }
  }

  /**
   * Returns the parts of the state that have changed since the last frame. The first frame contains the complete state,
   * because the screen may still have an old one.
   */
  private findStateChanges(state: Omit<Conversation, 'turns'>): Omit<WatchFrame, 'turns'> | null {
    const before = this.sentState
    this.sentState = state
    if (!before) return { archivedAt: null, ...state }
    const changes: Omit<WatchFrame, 'turns'> = {}
    if (state.busy !== before.busy) changes.busy = state.busy
    if (state.archivedAt !== before.archivedAt) changes.archivedAt = state.archivedAt ?? null
    if (!structuralEqual(state.question, before.question)) changes.question = state.question
    if (!structuralEqual(state.usageLimit, before.usageLimit)) changes.usageLimit = state.usageLimit
    return Object.keys(changes).length > 0 ? changes : null
  }
}

/** Compares all turns about sixteen times per second. This is cheap because unchanged turns are the same objects. */
function compareTurns(before: readonly Turn[], now: readonly Turn[]) {
  const changed: Turn[] = []
  let sameOrder = before.length === now.length
  for (let index = 0; index < now.length; index++) {
    const turn = now[index]
    const previous = before[index]
    if (turn === previous || !turn) continue
    const sameId = previous?.id === turn.id
    sameOrder &&= sameId
    if (!structuralEqual(sameId ? previous : before.find(({ id }) => id === turn.id), turn))
      changed.push(turn)
  }
  return { changed, sameOrder }
}
