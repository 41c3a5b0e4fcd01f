// One thread in full, kept current by its own subscription for as long as somebody looks at it.
import type { Clock, Stop } from '../clock'
import { openStream, query, type RequestOptionsWithTimeout, receivePendingEvents } from '../link/checkedLink'
import type { DesktopLink } from '../link/desktopLink'
import { linkClosedError } from '../link/failures'
import { WaitQueue } from '../link/waitQueue'
import { Listeners } from '../listeners'
import type { ShapeValue } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { asRecord, isRecord, parseIsoTime } from '../tools/payloadValues'
import { mergeSnapshot, reuseEqualMessagesAndActivities } from './mergeSnapshot'
import type { Thread, ThreadEvent } from './records'
import { type ThreadDetail, threadDetailResponseShape, threadStreamItemShape } from './shapes'
import { PROJECTS_AND_THREADS_TOPIC, type SyncTracker } from './syncTracker'
import { isInteraction, isRunning, QUESTION_ACTIVITY_KIND_PATTERN, ThreadEventApplier } from './threadEvents'

export type StreamingLink = Pick<DesktopLink, 'request' | 'stream'>

const FIRST_SNAPSHOT_TIMEOUT_MS = 10_000
/** Lets a burst of events that all ask for a fresh read cost a single one. */
const REFETCH_DELAY_MS = 250
const REFETCH_RETRY_MS = 600
/** A computer may tell so late. */
const OUTDATED_REPLY_RETRY_MS = 1000
/** While a long chat comes over a slow network, nothing else does: then it is read anew at most a fifth of the time. */
const SLOW_READ_MS = 2000
const PAUSE_FACTOR = 4
const MAX_PAUSE_MS = 120_000

/** What lists tell of it as well, and at once. */
const LISTED_FIELDS = [
  'title',
  'modelSelection',
  'runtimeMode',
  'interactionMode',
  'branch',
  'worktreePath',
  'latestTurn',
] as const satisfies readonly (keyof Thread)[]

/** What a read that is older than the events already applied still tells better than they do. */
const HEADER_FIELDS = [
  ...LISTED_FIELDS,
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
  private readonly snapshotWaits: WaitQueue
  private stopRefetch: Stop | null = null
  private subscribedAt = 0
  /** How long it took to come the last time. */
  private lastReadMs = 0
  /** "ended" by the computer: the link asks again, but ever more rarely, and one day no more. */
  private streamState: 'open' | 'ended' | 'closed' = 'open'
  private stopStream: Stop
  private readonly id: string
  private readonly link: StreamingLink
  private readonly clock: Clock
  private readonly sync: SyncTracker
  private readonly onChange: (thread: Thread) => void

  /** `onChange` is told of every change, also while nobody watches. */
  constructor(
    id: string,
    link: StreamingLink,
    clock: Clock,
    sync: SyncTracker,
    onChange: (thread: Thread) => void,
  ) {
    this.id = id
    this.link = link
    this.clock = clock
    this.snapshotWaits = new WaitQueue(clock)
    this.sync = sync
    this.onChange = onChange
    this.stopStream = this.subscribe()
  }

  private subscribe(): Stop {
    this.streamState = 'open'
    this.subscribedAt = this.clock.now()
    return openStream(
      this.link,
      'orchestration.subscribeThread',
      { threadId: this.id, batchReplay: true },
      threadStreamItemShape,
      items => this.receiveStreamItems(items),
      () => {
        this.streamState = 'ended'
        this.subscribedAt = this.clock.now()
        // When it ends before it said anything, whoever waits may as well ask directly.
        this.snapshotWaits.releaseAll()
        this.sync.markStreamEnded(this.id)
      },
    )
  }

  /** There is news of the thread: it may have begun only now, after the phone had asked for it in vain. */
  resubscribeIfNeeded(isNewThread = false): void {
    if (this.streamState !== 'ended' && !(isNewThread && !this.thread)) return
    this.stopStream()
    this.sync.markStreamEnded(this.id)
    this.stopStream = this.subscribe()
  }

  /** Other words have taken the place of a message, and of all that had followed it `before`. */
  removeReplacedMessages(messageId: string, { messages = [], activities = [] }: Thread): void {
    const { thread } = this
    const index = messages.findIndex(({ id }) => id === messageId)
    const replaced = messages[index]
    if (!thread || !replaced) return
    const laterActivities = activities.filter(
      ({ createdAt }) => parseIsoTime(createdAt) >= parseIsoTime(replaced.createdAt),
    )
    const removedIds = new Set([...messages.slice(index + 1), ...laterActivities].map(({ id }) => id))
    // The new words may keep its id.
    const shouldKeep = (item: { id: string }) => item !== replaced && !removedIds.has(item.id)
    const remaining = {
      messages: thread.messages?.filter(shouldKeep),
      activities: thread.activities?.filter(shouldKeep),
    }
    this.thread = { ...thread, ...remaining }
    this.notify()
  }

  get hasListeners(): boolean {
    return this.listeners.count > 0
  }

  watch(listener: () => void): Stop {
    return this.listeners.add(listener)
  }

  /** The record once there is one; null when the computer has no such thread. */
  async waitForThread(): Promise<Thread | null> {
    const isSnapshotPending = () => !this.thread && this.streamState === 'open'
    if (isSnapshotPending()) await this.snapshotWaits.waitForRelease(FIRST_SNAPSHOT_TIMEOUT_MS)
    // Over a slow network it may be on its way: asked for again, it would come twice, and hold up everything else.
    if (isSnapshotPending())
      await Promise.race([
        receivePendingEvents(this.link),
        this.sync.whenSynced(this.id, () => !isSnapshotPending()),
      ])
    return this.thread ?? this.reload()
  }

  /** The record once it is current; null when the computer has no such thread. */
  async waitForSyncedThread(): Promise<Thread | null> {
    if (this.sync.needsRefetch(this.id)) this.refetch(0)
    await this.sync.whenSynced(this.id, () => this.streamState !== 'open')
    if (this.sync.isSynced(this.id)) return this.thread
    if (this.streamState === 'closed') throw linkClosedError()
    return this.reload()
  }

  /** Reads the thread anew once that costs others little. Until then, the lists tell what it is called and runs with. */
  scheduleThrottledRefetch(): void {
    // One pending read serves everyone who asks.
    if (this.stopRefetch) return
    const isSlow = this.lastReadMs > SLOW_READ_MS && this.sync.isSynced(PROJECTS_AND_THREADS_TOPIC)
    this.refetch(isSlow ? Math.min(PAUSE_FACTOR * this.lastReadMs, MAX_PAUSE_MS) : REFETCH_DELAY_MS)
  }

  private refetch(delayMs = REFETCH_DELAY_MS, canRetry = true): void {
    if (this.streamState === 'closed') return
    this.stopRefetch?.()
    this.stopRefetch = this.clock.after(delayMs, () => {
      this.stopRefetch = null
      // Beside its stream, a long one would come twice over a slow network.
      const isWanted = () => !this.sync.isStreamPending(this.id)
      if (!isWanted()) this.refetch(REFETCH_RETRY_MS, canRetry)
      else this.reload(canRetry, { isWanted }).catch(() => canRetry && this.refetch(REFETCH_RETRY_MS, false))
    })
  }

  private async reload(canRetry = true, options?: RequestOptionsWithTimeout): Promise<Thread | null> {
    const markRead = this.sync.beginRefetch(this.id)
    const startedAt = this.clock.now()
    const sequenceBefore = this.sequence
    const detail = await this.requestThreadDetail(options)
    this.recordReadDuration(startedAt)
    if (!detail) return null
    this.mergeThreadDetail(detail)
    markRead()
    // It says how things stood before what it was asked for. A long one isn't worth another read.
    const { snapshotSequence: sequence } = detail
    const isOutdated = sequence > 0 && sequence < sequenceBefore && this.lastReadMs < SLOW_READ_MS
    if (isOutdated && canRetry && !this.stopRefetch) this.refetch(OUTDATED_REPLY_RETRY_MS, false)
    // Its own stream may have said more meanwhile.
    return this.thread ?? detail.thread
  }

  close(): void {
    this.streamState = 'closed'
    this.stopStream()
    this.stopRefetch?.()
    this.snapshotWaits.releaseAll()
    this.sync.markStreamEnded(this.id)
  }

  private receiveStreamItems(items: readonly ThreadItem[]): void {
    this.streamState = 'open'
    const before = this.thread
    const batch = new EventBatch(this.clock.now())
    for (const item of items) {
      if (item.kind === 'snapshot') {
        this.applyEventBatch(batch)
        this.applySnapshot(item.snapshot)
      } else {
        for (const event of item.events ?? []) this.addEventToBatch(event, batch)
        if (item.event) this.addEventToBatch(item.event, batch)
      }
    }
    this.applyEventBatch(batch)
    this.sync.markStreamStarted(this.id)
    if (batch.needsRefetch) {
      this.sync.requireRefetch(this.id)
      if (batch.isUrgent) this.refetch()
      else this.scheduleThrottledRefetch()
    }
    if (this.thread !== before) this.notify()
  }

  /** Its record in the lists has changed. The lists may tell late. */
  applyThreadSummary(threadSummary: Thread): void {
    const { thread } = this
    if (!thread || threadSummary.updatedAt < thread.updatedAt) return
    if (LISTED_FIELDS.every(field => structuralEqual(thread[field], threadSummary[field]))) return
    this.thread = {
      ...thread,
      ...Object.fromEntries(LISTED_FIELDS.map(field => [field, threadSummary[field]])),
    }
    this.notify()
  }

  private applyEventBatch(batch: EventBatch): void {
    this.thread = batch.finishThreadUpdate() ?? this.thread
  }

  private recordReadDuration(startedAt: number): void {
    this.lastReadMs = this.clock.now() - Math.max(startedAt, this.sync.deliveringSince)
  }

  private applySnapshot(detail: ThreadDetail | undefined): void {
    if (!detail) return
    if (!structuralEqual(this.thread, detail.thread))
      this.thread = reuseEqualMessagesAndActivities(this.thread, detail.thread)
    this.sequence = this.headerSequence = this.sessionSequence = detail.snapshotSequence
    this.stopRefetch?.()
    this.stopRefetch = null
    this.snapshotWaits.releaseAll()
    // A chat may be told whole again at any time.
    if (this.sync.markSynced(this.id)) this.recordReadDuration(this.subscribedAt)
  }

  private addEventToBatch(event: ThreadEvent, batch: EventBatch): void {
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
    batch.applyEvent(this.thread, event)
  }

  private notify(): void {
    this.listeners.notify()
    if (this.thread) this.onChange(this.thread)
  }

  private async requestThreadDetail(options?: RequestOptionsWithTimeout): Promise<ThreadDetail | null> {
    const payload = { threadId: this.id }
    const reply = await query(
      this.link,
      'orchestration.getThreadDetailSnapshot',
      payload,
      threadDetailResponseShape,
      options,
    )
    const { thread, snapshotSequence = 0 } = reply
    return thread ? { thread, snapshotSequence } : null
  }

  private mergeThreadDetail(fresh: ThreadDetail): void {
    const current = this.thread
    const sequence = fresh.snapshotSequence
    // Of two reads at a time the later one may be answered first. An answer without a sequence can't tell.
    const isOutdated = sequence > 0 && sequence < this.headerSequence
    if (this.streamState === 'closed' || (current && isOutdated)) return
    this.headerSequence = Math.max(this.headerSequence, sequence)
    if (current && sequence < this.sequence) {
      this.thread = { ...current, ...this.selectNewerHeaderFields(fresh) }
    } else {
      this.thread = mergeSnapshot(current, fresh.thread)
      this.sequence = Math.max(this.sequence, sequence)
    }
    this.snapshotWaits.releaseAll()
    if (this.thread !== current) this.notify()
  }

  private selectNewerHeaderFields({ thread, snapshotSequence }: ThreadDetail): Partial<Thread> {
    const header: Partial<Thread> = Object.fromEntries(HEADER_FIELDS.map(field => [field, thread[field]]))
    // A session that began meanwhile must not read as ended: nothing would correct it before the turn is over.
    if (snapshotSequence < this.sessionSequence) delete header.session
    // Nor must the user be kept from what it doesn't know of yet: that of a new chat may name no sequence.
    const lastInteraction = this.thread?.activities?.findLast(isInteraction)
    if (lastInteraction && !thread.activities?.some(({ id }) => id === lastInteraction.id))
      delete header.pendingInteractions
    return header
  }
}

/** The events of one batch, applied together: its lists are copied once, however many words came. */
class EventBatch {
  needsRefetch = false
  /** The user may be asked something else than the events say. */
  isUrgent = false
  private update: ThreadEventApplier | null = null
  private readonly now: number

  constructor(now: number) {
    this.now = now
  }

  applyEvent(thread: Thread, event: ThreadEvent): void {
    this.update ??= new ThreadEventApplier(thread, this.now)
    this.update.applyEvent(event)
    const { thread: after } = this.update
    const changesInteraction = isInteractionEvent(event)
    if (!changesInteraction && !needsFullRead(event, after)) return
    this.needsRefetch = true
    // Whatever happens may also take back what is asked.
    this.isUrgent ||= changesInteraction ? !isKnownInteraction(event) : hasPendingInteraction(after)
  }

  finishThreadUpdate(): Thread | null {
    const thread = this.update?.thread ?? null
    this.update = null
    return thread
  }
}

/** The latest turn comes only with a fresh read. */
function needsFullRead({ type }: ThreadEvent, after: Thread): boolean {
  if (type === 'thread.session-set') return !isRunning(after.session)
  return type !== 'thread.message-sent' && type !== 'thread.activity-appended'
}

const hasPendingInteraction = ({ pendingInteractions }: Thread) =>
  pendingInteractions?.some(({ status, resolvedAt }) => status === 'pending' && !resolvedAt) ?? false

const isInteractionEvent = ({ type, payload }: ThreadEvent) =>
  type === 'thread.activity-appended' && isRecord(payload) && isInteraction(payload.activity)

const isKnownInteraction = ({ payload }: ThreadEvent) =>
  QUESTION_ACTIVITY_KIND_PATTERN.test(String(asRecord(asRecord(payload).activity).kind))

type ThreadItem = ShapeValue<typeof threadStreamItemShape>
