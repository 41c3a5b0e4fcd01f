// One thread in full, kept current by its own subscription for as long as somebody looks at it.
import type { Clock, Stop } from '../clock'
import { type AskOptions, ask, follow, hearAll } from '../link/ask'
import type { DesktopLink } from '../link/desktopLink'
import { disposed } from '../link/failures'
import { Waits } from '../link/waits'
import { Listeners } from '../listeners'
import type { Shaped } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { isRecord, recordOf, timeOf } from '../tools/payload'
import { mergeSnapshot, withHeldParts } from './mergeSnapshot'
import type { Thread, ThreadEvent } from './records'
import { type ThreadDetail, threadItem, threadReply } from './shapes'
import { ASKED, isInteraction, isRunning, ThreadChange } from './threadEvents'
import { LISTS, type Told } from './told'

export type LiveLink = Pick<DesktopLink, 'request' | 'stream'>

const FIRST_ANSWER_MS = 10_000
/** Lets a burst of events that all ask for a fresh read cost a single one. */
const REFETCH_MS = 250
const REFETCH_AGAIN_MS = 600
/** A computer may tell so late. */
const LATE_MS = 1000
/** While a long chat comes over a slow network, nothing else does: then it is read anew at most a fifth of the time. */
const SLOW_MS = 2000
const RESTS_FOR_EACH_READ = 4
const LONGEST_REST_MS = 120_000

/** What lists tell of it as well, and at once. */
const LISTED = [
  'title',
  'modelSelection',
  'runtimeMode',
  'interactionMode',
  'branch',
  'worktreePath',
  'latestTurn',
] as const satisfies readonly (keyof Thread)[]

/** What a read that is older than the events already applied still tells better than they do. */
const HEADER = [
  ...LISTED,
  'session',
  'pendingInteractions',
  'hasPendingApprovals',
  'hasPendingUserInput',
] as const satisfies readonly (keyof Thread)[]

export class OpenThread {
  thread: Thread | null = null
  private readonly listeners = new Listeners()
  /** The newest event that is part of `thread`. */
  private sequence = 0
  /** The newest event that set the session, and how new the snapshot is of all other header fields. */
  private sessionSequence = 0
  private headerSequence = 0
  private readonly untilAnswered: Waits
  private stopRefetch: Stop | null = null
  private askedAt = 0
  /** How long it took to come the last time. */
  private tookMs = 0
  /** "ended" by the computer: the link asks again, but ever more rarely, and one day no more. */
  private stream: 'open' | 'ended' | 'closed' = 'open'
  private stopStream: Stop
  private readonly id: string
  private readonly link: LiveLink
  private readonly clock: Clock
  private readonly told: Told
  private readonly onNews: (thread: Thread) => void

  /** `onNews` is told of every change, also while nobody watches. */
  constructor(id: string, link: LiveLink, clock: Clock, told: Told, onNews: (thread: Thread) => void) {
    this.id = id
    this.link = link
    this.clock = clock
    this.untilAnswered = new Waits(clock)
    this.told = told
    this.onNews = onNews
    this.stopStream = this.subscribe()
  }

  private subscribe(): Stop {
    this.stream = 'open'
    this.askedAt = this.clock.now()
    return follow(
      this.link,
      'orchestration.subscribeThread',
      { threadId: this.id, batchReplay: true },
      threadItem,
      items => this.receive(items),
      () => {
        this.stream = 'ended'
        this.askedAt = this.clock.now()
        // When it ends before it said anything, whoever waits may as well ask directly.
        this.untilAnswered.endAll()
        this.told.end(this.id)
      },
    )
  }

  /** There is news of the thread: it may have begun only now, after the phone had asked for it in vain. */
  revive(isNew = false): void {
    if (this.stream !== 'ended' && !(isNew && !this.thread)) return
    this.stopStream()
    this.told.end(this.id)
    this.stopStream = this.subscribe()
  }

  /** Other words have taken the place of a message, and of all that had followed it `before`. */
  takeOut(messageId: string, { messages = [], activities = [] }: Thread): void {
    const { thread } = this
    const place = messages.findIndex(({ id }) => id === messageId)
    const said = messages[place]
    if (!thread || !said) return
    const worked = activities.filter(({ createdAt }) => timeOf(createdAt) >= timeOf(said.createdAt))
    const gone = new Set([...messages.slice(place + 1), ...worked].map(({ id }) => id))
    // The new words may keep its id.
    const isLeft = (item: { id: string }) => item !== said && !gone.has(item.id)
    const left = { messages: thread.messages?.filter(isLeft), activities: thread.activities?.filter(isLeft) }
    this.thread = { ...thread, ...left }
    this.tell()
  }

  get watched(): boolean {
    return this.listeners.count > 0
  }

  watch(listener: () => void): Stop {
    return this.listeners.add(listener)
  }

  /** The record once there is one; null when the computer has no such thread. */
  async read(): Promise<Thread | null> {
    const mayCome = () => !this.thread && this.stream === 'open'
    if (mayCome()) await this.untilAnswered.wait(FIRST_ANSWER_MS)
    // Over a slow network it may be on its way: asked for again, it would come twice, and hold up everything else.
    if (mayCome()) await Promise.race([hearAll(this.link), this.told.until(this.id, () => !mayCome())])
    return this.thread ?? this.readAnew()
  }

  /** The record once it is current; null when the computer has no such thread. */
  async readNow(): Promise<Thread | null> {
    if (this.told.lacks(this.id)) this.refetch(0)
    await this.told.until(this.id, () => this.stream !== 'open')
    if (this.told.has(this.id)) return this.thread
    if (this.stream === 'closed') throw disposed()
    return this.readAnew()
  }

  /** Reads the thread anew once that costs others little. Until then, the lists tell what it is called and runs with. */
  refetchWhenCheap(): void {
    // One pending read serves everyone who asks.
    if (this.stopRefetch) return
    const isSlow = this.tookMs > SLOW_MS && this.told.has(LISTS)
    this.refetch(isSlow ? Math.min(RESTS_FOR_EACH_READ * this.tookMs, LONGEST_REST_MS) : REFETCH_MS)
  }

  private refetch(delay = REFETCH_MS, tryAgain = true): void {
    if (this.stream === 'closed') return
    this.stopRefetch?.()
    this.stopRefetch = this.clock.after(delay, () => {
      this.stopRefetch = null
      // Beside its stream, a long one would come twice over a slow network.
      const isWanted = () => !this.told.isComing(this.id)
      if (!isWanted()) this.refetch(REFETCH_AGAIN_MS, tryAgain)
      else
        this.readAnew(tryAgain, { isWanted }).catch(() => tryAgain && this.refetch(REFETCH_AGAIN_MS, false))
    })
  }

  private async readAnew(tryAgain = true, options?: AskOptions): Promise<Thread | null> {
    const tellsRest = this.told.ask(this.id)
    const askedAt = this.clock.now()
    const heard = this.sequence
    const detail = await this.fetch(options)
    this.noteTime(askedAt)
    if (!detail) return null
    this.fold(detail)
    tellsRest()
    // It says how things stood before what it was asked for. A long one isn't worth another read.
    const { snapshotSequence: sequence } = detail
    const isOld = sequence > 0 && sequence < heard && this.tookMs < SLOW_MS
    if (isOld && tryAgain && !this.stopRefetch) this.refetch(LATE_MS, false)
    // Its own stream may have said more meanwhile.
    return this.thread ?? detail.thread
  }

  close(): void {
    this.stream = 'closed'
    this.stopStream()
    this.stopRefetch?.()
    this.untilAnswered.endAll()
    this.told.end(this.id)
  }

  private receive(items: readonly ThreadItem[]): void {
    this.stream = 'open'
    const before = this.thread
    const batch = new Batch(this.clock.now())
    for (const item of items) {
      if (item.kind === 'snapshot') {
        this.applyBatch(batch)
        this.takeSnapshot(item.snapshot)
      } else {
        for (const event of item.events ?? []) this.follow(event, batch)
        if (item.event) this.follow(item.event, batch)
      }
    }
    this.applyBatch(batch)
    this.told.begin(this.id)
    if (batch.needsRefetch) {
      this.told.miss(this.id)
      if (batch.isPressing) this.refetch()
      else this.refetchWhenCheap()
    }
    if (this.thread !== before) this.tell()
  }

  /** Its record in the lists has changed. The lists may tell late. */
  takeListed(listed: Thread): void {
    const { thread } = this
    if (!thread || listed.updatedAt < thread.updatedAt) return
    if (LISTED.every(field => structuralEqual(thread[field], listed[field]))) return
    this.thread = { ...thread, ...Object.fromEntries(LISTED.map(field => [field, listed[field]])) }
    this.tell()
  }

  private applyBatch(batch: Batch): void {
    this.thread = batch.finish() ?? this.thread
  }

  private noteTime(askedAt: number): void {
    this.tookMs = this.clock.now() - Math.max(askedAt, this.told.bringsSince)
  }

  private takeSnapshot(detail: ThreadDetail | undefined): void {
    if (!detail) return
    if (!structuralEqual(this.thread, detail.thread)) this.thread = withHeldParts(this.thread, detail.thread)
    this.sequence = this.headerSequence = this.sessionSequence = detail.snapshotSequence
    this.stopRefetch?.()
    this.stopRefetch = null
    this.untilAnswered.endAll()
    // A chat may be told whole again at any time.
    if (this.told.tell(this.id)) this.noteTime(this.askedAt)
  }

  private follow(event: ThreadEvent, batch: Batch): void {
    if (!this.thread) {
      batch.needsRefetch = true
      return
    }
    if (typeof event.sequence === 'number') {
      // Repeated or replayed.
      if (event.sequence <= this.sequence) return
      this.sequence = event.sequence
      if (event.type === 'thread.session-set') this.sessionSequence = event.sequence
    }
    batch.apply(this.thread, event)
  }

  private tell(): void {
    this.listeners.tell()
    if (this.thread) this.onNews(this.thread)
  }

  private async fetch(options?: AskOptions): Promise<ThreadDetail | null> {
    const question = { threadId: this.id }
    const reply = await ask(
      this.link,
      'orchestration.getThreadDetailSnapshot',
      question,
      threadReply,
      options,
    )
    const { thread, snapshotSequence = 0 } = reply
    return thread ? { thread, snapshotSequence } : null
  }

  private fold(fresh: ThreadDetail): void {
    const held = this.thread
    const sequence = fresh.snapshotSequence
    // Of two reads at a time the later one may be answered first. An answer without a sequence can't tell.
    const isOvertaken = sequence > 0 && sequence < this.headerSequence
    if (this.stream === 'closed' || (held && isOvertaken)) return
    this.headerSequence = Math.max(this.headerSequence, sequence)
    if (held && sequence < this.sequence) {
      this.thread = { ...held, ...this.headerOf(fresh) }
    } else {
      this.thread = mergeSnapshot(held, fresh.thread)
      this.sequence = Math.max(this.sequence, sequence)
    }
    this.untilAnswered.endAll()
    if (this.thread !== held) this.tell()
  }

  private headerOf({ thread, snapshotSequence }: ThreadDetail): Partial<Thread> {
    const header: Partial<Thread> = Object.fromEntries(HEADER.map(field => [field, thread[field]]))
    // A session that began meanwhile must not read as ended: nothing would correct it before the turn is over.
    if (snapshotSequence < this.sessionSequence) delete header.session
    // Nor must the user be kept from what it doesn't know of yet: that of a new chat may name no sequence.
    const asked = this.thread?.activities?.findLast(isInteraction)
    if (asked && !thread.activities?.some(({ id }) => id === asked.id)) delete header.pendingInteractions
    return header
  }
}

/** The events of one batch, applied together: its lists are copied once, however many words came. */
class Batch {
  needsRefetch = false
  /** The user may be asked something else than the events say. */
  isPressing = false
  private change: ThreadChange | null = null
  private readonly now: number

  constructor(now: number) {
    this.now = now
  }

  apply(thread: Thread, event: ThreadEvent): void {
    this.change ??= new ThreadChange(thread, this.now)
    this.change.apply(event)
    const { thread: after } = this.change
    const asks = isAskingUser(event)
    if (!asks && !saysTooLittle(event, after)) return
    this.needsRefetch = true
    // Whatever happens may also take back what is asked.
    this.isPressing ||= asks ? !saysWhatIsAsked(event) : isAsking(after)
  }

  finish(): Thread | null {
    const thread = this.change?.thread ?? null
    this.change = null
    return thread
  }
}

/** The latest turn comes only with a fresh read. */
function saysTooLittle({ type }: ThreadEvent, after: Thread): boolean {
  if (type === 'thread.session-set') return !isRunning(after.session)
  return type !== 'thread.message-sent' && type !== 'thread.activity-appended'
}

const isAsking = ({ pendingInteractions }: Thread) =>
  pendingInteractions?.some(({ status, resolvedAt }) => status === 'pending' && !resolvedAt) ?? false

const isAskingUser = ({ type, payload }: ThreadEvent) =>
  type === 'thread.activity-appended' && isRecord(payload) && isInteraction(payload.activity)

const saysWhatIsAsked = ({ payload }: ThreadEvent) =>
  ASKED.test(String(recordOf(recordOf(payload).activity).kind))

type ThreadItem = Shaped<typeof threadItem>
