// Follows one conversation for a screen: what changed in its turns is handed over in frames, some sixteen times a
// second at most, however fast the words stream.
import { subscribeLanguage, type TextKey, t } from '@/i18n'
import { detailedFailure } from '@/i18n/failures/detailedFailure'
import type { Clock, Stop } from '../clock'
import { dispatchGraceExpiryAt } from '../conversation/busy'
import { type TurnWindow, windowStart } from '../conversation/paging'
import type { Conversation, Turn } from '../conversation/types'
import { isConnectionError, TarnRpcError } from '../link/failures'
import { Listeners } from '../listeners'
import type { Thread } from '../live/records'
import type { TarnLive } from '../live/tarnLive'
import { structuralEqual } from '../structuralEqual'
import type { WatchFrame } from '../turns/conversationFrames'

/** The least time between two looks at the conversation. */
const FRAME_INTERVAL_MS = 60
/** Past the end of the time in which a message counts as work, so that the clock agrees. */
const GRACE_MARGIN_MS = 20

/** The computer has no such thread, or not yet. */
const MISSING_TEXT: TextKey = 'This workspace item is no longer available'

type BuildConversation = (thread: Thread, now: number) => Conversation

type WatchedThreads = Pick<TarnLive, 'watch' | 'thread' | 'cached' | 'threads' | 'onShell' | 'sync'>

export class Watch {
  private frames: WatchFrame[] = []
  private wakeReader: (() => void) | null = null
  /** The window as it was handed over last. */
  private sent: readonly Turn[] = []
  private sentOrder: readonly string[] | null = null
  private sentState: Omit<Conversation, 'turns'> | null = null
  /** Once turns were handed over, the window begins where it began and only grows. */
  private firstId: string | null = null
  private lastBuildAt = 0
  private stopPushTimer: Stop | null = null
  private stopGraceTimer: Stop | null = null
  private closed = false
  /** Deleted. An agent that is being stopped for it still changes the thread: that doesn't bring it back. */
  private isDeleted = false
  private readonly closeListeners = new Listeners()
  private stopFollowing: Stop
  private readonly stopLanguage: Stop
  private threadId: string
  private readonly window: TurnWindow
  private readonly live: WatchedThreads
  private readonly clock: Clock
  private readonly build: BuildConversation

  constructor(
    threadId: string,
    window: TurnWindow,
    live: WatchedThreads,
    clock: Clock,
    build: BuildConversation,
  ) {
    this.threadId = threadId
    this.window = window
    this.live = live
    this.clock = clock
    this.build = build
    // What the agent did is told in the app's language, and a quiet chat would keep the old one.
    this.stopLanguage = subscribeLanguage(() => this.push())
    this.stopFollowing = this.subscribeToWatchedThread()
  }

  private subscribeToWatchedThread(): Stop {
    const { threadId, live } = this
    const stopListening = live.watch(threadId, () => this.schedulePush())
    // A thread that is deleted says nothing of it itself: it leaves the lists.
    let listed = live.threads.has(threadId)
    this.isDeleted = false
    const stopLists = live.onShell(() => {
      const wasListed = listed
      listed = live.threads.has(threadId)
      if (wasListed && !listed) this.reportThreadDeleted()
      else if (listed && this.isDeleted) {
        this.isDeleted = false
        this.resendWholeConversation()
      }
    })
    live.thread(threadId).then(
      thread => {
        if (threadId !== this.threadId) return
        if (thread) this.push()
        else this.addFrame({ error: t(MISSING_TEXT) })
      },
      // What comes later is told all the same.
      (failure: unknown) => {
        if (threadId === this.threadId && !isConnectionError(failure))
          this.addFrame({ error: detailedFailure(failure), unread: true })
      },
    )
    return () => {
      stopListening()
      stopLists()
    }
  }

  private reportThreadDeleted(): void {
    this.isDeleted = true
    // Nobody waits for an answer any more.
    this.addFrame({ busy: false, question: null, usageLimit: null })
    this.addFrame({ error: t(MISSING_TEXT) })
  }

  /** The conversation goes on in another thread, which is told from its beginning. */
  switchThread(threadId: string): void {
    if (this.closed || threadId === this.threadId) return
    this.stopFollowing()
    this.threadId = threadId
    this.frames = []
    this.firstId = null
    this.stopFollowing = this.subscribeToWatchedThread()
    this.resendWholeConversation()
  }

  /** The frames since the last call. It waits for the first one, and gives none when the time is up. */
  next(waitMs: number): Promise<WatchFrame[]> {
    if (this.closed) return Promise.reject(new TarnRpcError('The conversation watch ended.'))
    if (this.frames.length > 0) return Promise.resolve(this.drainPendingFrames())
    return new Promise(resolve => {
      const wake = () => {
        stopWaiting()
        this.wakeReader = null
        resolve(this.drainPendingFrames())
      }
      const stopWaiting = this.clock.after(waitMs, wake)
      this.wakeReader = wake
    })
  }

  /** Follows the turns from this one on as well: older ones change too, when a task ends that began in them. */
  includeOlderTurns(firstTurnId: string): void {
    this.firstId = firstTurnId
    this.push()
  }

  private resendWholeConversation(): void {
    this.sent = []
    this.sentOrder = null
    this.sentState = null
    this.push()
  }

  readonly isSynced = () => this.isDeleted || this.live.sync.isSynced(this.threadId)

  onClose(listener: () => void): void {
    this.closeListeners.add(listener)
  }

  close(): void {
    if (this.closed) return
    this.closed = true
    this.stopPushTimer?.()
    this.stopGraceTimer?.()
    this.stopFollowing()
    this.stopLanguage()
    this.wakeReader?.()
    this.closeListeners.notify()
  }

  /** The frames since the last call, without waiting. */
  drainPendingFrames(): WatchFrame[] {
    const frames = this.frames
    this.frames = []
    return frames
  }

  /** All that changes until then is taken in by the one look. */
  private schedulePush(): void {
    const rest = this.lastBuildAt + FRAME_INTERVAL_MS - this.clock.now()
    if (this.sentOrder === null || rest <= 0) this.push()
    // Never longer, though the phone's time may have been set back since.
    else this.stopPushTimer ??= this.clock.after(Math.min(rest, FRAME_INTERVAL_MS), () => this.push())
  }

  private push(): void {
    this.stopPushTimer?.()
    this.stopPushTimer = null
    const thread = this.closed || this.isDeleted ? null : this.live.cached(this.threadId)
    if (!thread) return
    this.lastBuildAt = this.clock.now()
    this.syncGraceTimer(thread)
    const frame = this.buildFrame(this.build(thread, this.lastBuildAt))
    if (frame) this.addFrame(frame)
  }

  private addFrame(frame: WatchFrame): void {
    if (this.closed) return
    this.frames.push(frame)
    this.wakeReader?.()
  }

  /** A message that nothing answers stops counting as work by the clock alone: no event tells of it. */
  private syncGraceTimer(thread: Thread): void {
    this.stopGraceTimer?.()
    const now = this.clock.now()
    const end = dispatchGraceExpiryAt(thread, now)
    this.stopGraceTimer =
      end === null ? null : this.clock.after(end - now + GRACE_MARGIN_MS, () => this.push())
  }

  /** Null when nothing in the window changed. */
  private buildFrame({ turns, ...state }: Conversation): WatchFrame | null {
    const anchor = this.firstId === null ? -1 : turns.findIndex(({ id }) => id === this.firstId)
    const start = anchor >= 0 ? anchor : windowStart(turns, this.window)
    const shown = start > 0 ? turns.slice(start) : turns
    this.firstId = shown[0]?.id ?? null

    const { changed, sameOrder } = compareTurns(this.sent, shown)
    this.sent = shown
    const order = sameOrder && this.sentOrder ? this.sentOrder : shown.map(({ id }) => id)
    const changes = this.findStateChanges(state)
    if (order === this.sentOrder && changed.length === 0 && !changes) return null
    this.sentOrder = order
    return { order, turns: changed, older: start > 0, ...changes }
  }

  /** The first frame tells everything, also that there is no question: the reader may still hold an old one. */
  private findStateChanges(state: Omit<Conversation, 'turns'>): Omit<WatchFrame, 'turns'> | null {
    const before = this.sentState
    this.sentState = state
    if (!before) return { archived: false, ...state }
    const changes: Omit<WatchFrame, 'turns'> = {}
    if (state.busy !== before.busy) changes.busy = state.busy
    if (state.archived !== before.archived) changes.archived = !!state.archived
    if (!structuralEqual(state.question, before.question)) changes.question = state.question
    if (!structuralEqual(state.usageLimit, before.usageLimit)) changes.usageLimit = state.usageLimit
    return Object.keys(changes).length > 0 ? changes : null
  }
}

/** Looks at every turn sixteen times a second: what is the same object costs one comparison. */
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
