// Follows one conversation for a screen: what changed in its turns is handed over in frames, some sixteen times a
// second at most, however fast the words stream.
import { subscribeLanguage, type TextKey, t } from '@/i18n'
import { saidFailure } from '@/i18n/failures/saidFailure'
import type { Clock, Stop } from '../clock'
import { dispatchGraceExpiryAt } from '../conversation/busy'
import { type TurnWindow, windowStart } from '../conversation/paging'
import type { Conversation, Turn } from '../conversation/types'
import { isLinkLost, TarnRpcError } from '../link/failures'
import { Listeners } from '../listeners'
import type { Thread } from '../live/records'
import type { TarnLive } from '../live/tarnLive'
import { structuralEqual } from '../structuralEqual'
import type { WatchFrame } from '../turns/frames'

/** The least time between two looks at the conversation. */
const BREATH_MS = 60
/** Past the end of the time in which a message counts as work, so that the clock agrees. */
const GRACE_MARGIN_MS = 20

/** The computer has no such thread, or not yet. */
const GONE: TextKey = 'This workspace item is no longer available'

type BuildConversation = (thread: Thread, now: number) => Conversation

type WatchedThreads = Pick<TarnLive, 'watch' | 'thread' | 'cached' | 'threads' | 'onShell' | 'told'>

export class Watch {
  private frames: WatchFrame[] = []
  private wakeReader: (() => void) | null = null
  /** The window as it was handed over last. */
  private sent: readonly Turn[] = []
  private sentOrder: readonly string[] | null = null
  private sentState: Omit<Conversation, 'turns'> | null = null
  /** Once turns were handed over, the window begins where it began and only grows. */
  private firstId: string | null = null
  private lookedAt = 0
  private stopLook: Stop | null = null
  private stopGrace: Stop | null = null
  private closed = false
  /** Deleted. An agent that is being stopped for it still changes the thread: that doesn't bring it back. */
  private isGone = false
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
    this.stopLanguage = subscribeLanguage(() => this.look())
    this.stopFollowing = this.followThread()
  }

  private followThread(): Stop {
    const { threadId, live } = this
    const stopListening = live.watch(threadId, () => this.lookSoon())
    // A thread that is deleted says nothing of it itself: it leaves the lists.
    let listed = live.threads.has(threadId)
    this.isGone = false
    const stopLists = live.onShell(() => {
      const wasListed = listed
      listed = live.threads.has(threadId)
      if (wasListed && !listed) this.tellGone()
      else if (listed && this.isGone) {
        this.isGone = false
        this.tellAll()
      }
    })
    live.thread(threadId).then(
      thread => {
        if (threadId !== this.threadId) return
        if (thread) this.look()
        else this.handOver({ error: t(GONE) })
      },
      // What comes later is told all the same.
      (failure: unknown) => {
        if (threadId === this.threadId && !isLinkLost(failure))
          this.handOver({ error: saidFailure(failure), unread: true })
      },
    )
    return () => {
      stopListening()
      stopLists()
    }
  }

  private tellGone(): void {
    this.isGone = true
    // Nobody waits for an answer any more.
    this.handOver({ busy: false, question: null, usageLimit: null })
    this.handOver({ error: t(GONE) })
  }

  /** The conversation goes on in another thread, which is told from its beginning. */
  moveTo(threadId: string): void {
    if (this.closed || threadId === this.threadId) return
    this.stopFollowing()
    this.threadId = threadId
    this.frames = []
    this.firstId = null
    this.stopFollowing = this.followThread()
    this.tellAll()
  }

  /** The frames since the last call. It waits for the first one, and gives none when the time is up. */
  next(waitMs: number): Promise<WatchFrame[]> {
    if (this.closed) return Promise.reject(new TarnRpcError('The conversation watch ended.'))
    if (this.frames.length > 0) return Promise.resolve(this.take())
    return new Promise(resolve => {
      const wake = () => {
        stopWaiting()
        this.wakeReader = null
        resolve(this.take())
      }
      const stopWaiting = this.clock.after(waitMs, wake)
      this.wakeReader = wake
    })
  }

  /** Follows the turns from this one on as well: older ones change too, when a task ends that began in them. */
  widen(firstId: string): void {
    this.firstId = firstId
    this.look()
  }

  private tellAll(): void {
    this.sent = []
    this.sentOrder = null
    this.sentState = null
    this.look()
  }

  readonly isTold = () => this.isGone || this.live.told.has(this.threadId)

  onClose(listener: () => void): void {
    this.closeListeners.add(listener)
  }

  close(): void {
    if (this.closed) return
    this.closed = true
    this.stopLook?.()
    this.stopGrace?.()
    this.stopFollowing()
    this.stopLanguage()
    this.wakeReader?.()
    this.closeListeners.tell()
  }

  /** The frames since the last call, without waiting. */
  take(): WatchFrame[] {
    const frames = this.frames
    this.frames = []
    return frames
  }

  /** All that changes until then is taken in by the one look. */
  private lookSoon(): void {
    const rest = this.lookedAt + BREATH_MS - this.clock.now()
    if (this.sentOrder === null || rest <= 0) this.look()
    // Never longer, though the phone's time may have been set back since.
    else this.stopLook ??= this.clock.after(Math.min(rest, BREATH_MS), () => this.look())
  }

  private look(): void {
    this.stopLook?.()
    this.stopLook = null
    const thread = this.closed || this.isGone ? null : this.live.cached(this.threadId)
    if (!thread) return
    this.lookedAt = this.clock.now()
    this.lookAfterGrace(thread)
    const frame = this.frameOf(this.build(thread, this.lookedAt))
    if (frame) this.handOver(frame)
  }

  private handOver(frame: WatchFrame): void {
    if (this.closed) return
    this.frames.push(frame)
    this.wakeReader?.()
  }

  /** A message that nothing answers stops counting as work by the clock alone: no event tells of it. */
  private lookAfterGrace(thread: Thread): void {
    this.stopGrace?.()
    const now = this.clock.now()
    const end = dispatchGraceExpiryAt(thread, now)
    this.stopGrace = end === null ? null : this.clock.after(end - now + GRACE_MARGIN_MS, () => this.look())
  }

  /** Null when nothing in the window changed. */
  private frameOf({ turns, ...state }: Conversation): WatchFrame | null {
    const anchor = this.firstId === null ? -1 : turns.findIndex(({ id }) => id === this.firstId)
    const start = anchor >= 0 ? anchor : windowStart(turns, this.window)
    const shown = start > 0 ? turns.slice(start) : turns
    this.firstId = shown[0]?.id ?? null

    const { changed, sameOrder } = changesBetween(this.sent, shown)
    this.sent = shown
    const order = sameOrder && this.sentOrder ? this.sentOrder : shown.map(({ id }) => id)
    const news = this.newsOf(state)
    if (order === this.sentOrder && changed.length === 0 && !news) return null
    this.sentOrder = order
    return { order, turns: changed, older: start > 0, ...news }
  }

  /** The first frame tells everything, also that there is no question: the reader may still hold an old one. */
  private newsOf(state: Omit<Conversation, 'turns'>): Omit<WatchFrame, 'turns'> | null {
    const before = this.sentState
    this.sentState = state
    if (!before) return { archived: false, ...state }
    const news: Omit<WatchFrame, 'turns'> = {}
    if (state.busy !== before.busy) news.busy = state.busy
    if (state.archived !== before.archived) news.archived = !!state.archived
    if (!structuralEqual(state.question, before.question)) news.question = state.question
    if (!structuralEqual(state.usageLimit, before.usageLimit)) news.usageLimit = state.usageLimit
    return Object.keys(news).length > 0 ? news : null
  }
}

/** Looks at every turn sixteen times a second: what is the same object costs one comparison. */
function changesBetween(before: readonly Turn[], now: readonly Turn[]) {
  const changed: Turn[] = []
  let sameOrder = before.length === now.length
  for (let place = 0; place < now.length; place++) {
    const turn = now[place]
    const there = before[place]
    if (turn === there || !turn) continue
    const sameId = there?.id === turn.id
    sameOrder &&= sameId
    if (!structuralEqual(sameId ? there : before.find(({ id }) => id === turn.id), turn)) changed.push(turn)
  }
  return { changed, sameOrder }
}
