// One complete thread. Its own subscription keeps it up to date while it is open.
import type { Clock, Stop } from '../clock'
import type { DesktopRpcLink } from '../link/desktopRpcLink'
import { connectionClosedError } from '../link/requestErrors'
import {
  openStream,
  query,
  type RequestOptionsWithTimeout,
  receivePendingEvents,
} from '../link/validatedRequests'
import { WaitQueue } from '../link/waitQueue'
import { ListenerSet } from '../listeners'
import type { ShapeValue } from '../shapes/shapes'
import { structuralEqual } from '../structuralEqual'
import { isRecord, parseIsoTime, recordOrEmpty } from '../tools/payloadValues'
import { addDispatchOrigins, mergeSnapshot, reuseEqualMessagesAndActivities } from './mergeSnapshot'
import type { Thread, ThreadEvent } from './projectAndThreadRecords'
import { type ThreadDetail, threadDetailResponseShape, threadStreamItemShape } from './projectAndThreadShapes'
import { PROJECTS_AND_THREADS_TOPIC, type SyncStatusTracker } from './syncStatusTracker'
import { isInteraction, isRunning, QUESTION_ACTIVITY_KIND_PATTERN, ThreadEventApplier } from './threadEvents'

export type StreamingLink = Pick<DesktopRpcLink, 'request' | 'stream' | 'retryPausedStreams'>

const FIRST_SNAPSHOT_TIMEOUT_MS = 10_000
/** Delay before the thread is read again. A burst of events then causes only one read. */
const REFETCH_DELAY_MS = 250
const REFETCH_RETRY_MS = 600
/**
 * Delay before another read if a response was outdated. The computer may need this long to include the latest events.
 */
const OUTDATED_RESPONSE_RETRY_MS = 1000
/**
 * After a read that took longer than `SLOW_LOAD_MS`, the next one waits `PAUSE_FACTOR` times as long, but at most
 * `MAX_PAUSE_MS`. This leaves time for other data.
 */
const SLOW_LOAD_MS = 2000
const PAUSE_FACTOR = 4
const MAX_PAUSE_MS = 120_000

/** Fields of a thread that the lists contain as well. The lists are the first to report changes of these fields. */
const LISTED_FIELDS = [
  'title',
  'modelSelection',
  'runtimeMode',
  'interactionMode',
  'branch',
  'worktreePath',
  'latestTurn',
  'archivedAt',
] as const satisfies readonly (keyof Thread)[]

/**
 * Fields that events don't keep fully up to date. They are taken from every full read of the thread, even if its
 * messages are older than the current ones.
 */
const METADATA_FIELDS = [
  ...LISTED_FIELDS,
  'session',
  'pendingInteractions',
  'hasPendingApprovals',
  'hasPendingUserInput',
] as const satisfies readonly (keyof Thread)[]

export class OpenThread {
  thread: Thread | null = null
  private readonly listeners = new ListenerSet()
  /** Sequence number of the newest event that `thread` includes. */
  private sequence = 0
  /**
   * `sessionSequence` is the number of the last event that changed `thread.session`. `metadataSequence` is the number
   * of the last event that the newest full read included. The other `METADATA_FIELDS` come from that read.
   */
  private sessionSequence = 0
  private metadataSequence = 0
  private readonly snapshotWaits: WaitQueue
  private stopRefetch: Stop | null = null
  private subscribedAt = 0
  private lastLoadMs = 0
  /**
   * "ended" means that the computer ended the stream. The link restarts it after growing delays, and finally gives up.
   */
  private streamState: 'open' | 'ended' | 'closed' = 'open'
  private stopStream: Stop
  private readonly id: string
  private readonly link: StreamingLink
  private readonly clock: Clock
  private readonly sync: SyncStatusTracker
  private readonly sentMessageIds: ReadonlySet<string>
  private readonly onChange: (thread: Thread) => void

  /**
   * `sentMessageIds` contains the messages that this phone has sent. `onChange` is called after every change, even if
   * nobody watches the thread.
   */
  constructor(
    id: string,
    link: StreamingLink,
    clock: Clock,
    sync: SyncStatusTracker,
    sentMessageIds: ReadonlySet<string>,
    onChange: (thread: Thread) => void,
  ) {
    this.id = id
    this.link = link
    this.clock = clock
    this.snapshotWaits = new WaitQueue(clock)
    this.sync = sync
    this.sentMessageIds = sentMessageIds
    this.onChange = onChange
    this.stopStream = this.startStream()
  }

  private startStream(): Stop {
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
        // If the stream ends before the first snapshot, waiting callers request the thread directly.
        this.snapshotWaits.releaseAll()
        this.sync.markStreamEnded(this.id)
      },
    )
  }

  /**
   * Called when the lists report the thread. Subscribes again if the stream has ended, or if a new thread hasn't
   * arrived. In that case, the phone may have subscribed before the thread existed.
   */
  resubscribeIfNeeded(isNewThread = false): void {
    if (this.streamState !== 'ended' && !(isNewThread && !this.thread)) return
    this.stopStream()
    this.sync.markStreamEnded(this.id)
    this.stopStream = this.startStream()
  }

  /**
   * Called when the user has replaced a message. Removes the old message and everything after it. The second argument
   * is the thread from before the replacement.
   */
  removeMessagesReplacedByEdit(editedMessageId: string, { messages = [], activities = [] }: Thread): void {
    const { thread } = this
    const index = messages.findIndex(({ id }) => id === editedMessageId)
    const replaced = messages[index]
    if (!thread || !replaced) return
    const laterActivities = activities.filter(
      ({ createdAt }) => parseIsoTime(createdAt) >= parseIsoTime(replaced.createdAt),
    )
    const removedIds = new Set([...messages.slice(index + 1), ...laterActivities].map(({ id }) => id))
    // The new message may have the same id, so compare objects.
    const shouldKeep = (item: { id: string }) => item !== replaced && !removedIds.has(item.id)
    const remaining = {
      messages: thread.messages?.filter(shouldKeep),
      activities: thread.activities?.filter(shouldKeep),
    }
    this.thread = { ...thread, ...remaining }
    this.notifyListeners()
  }

  get hasListeners(): boolean {
    return this.listeners.count > 0
  }

  watch(onThreadChange: () => void): Stop {
    return this.listeners.add(onThreadChange)
  }

  /** Resolves with the thread once it has arrived, or with null if the computer has no such thread. */
  async waitForThread(timeoutMs = FIRST_SNAPSHOT_TIMEOUT_MS): Promise<Thread | null> {
    const isSnapshotPending = () => !this.thread && this.streamState === 'open'
    if (isSnapshotPending()) await this.snapshotWaits.waitForRelease(timeoutMs)
    // The thread may already be on its way over a slow network. Don't request it again, because it would arrive twice.
    if (isSnapshotPending())
      await Promise.race([
        receivePendingEvents(this.link),
        this.sync.whenSynced(this.id, () => !isSnapshotPending()),
      ])
    return this.thread ?? this.reload()
  }

  /** Resolves with the thread once it is up to date, or with null if the computer has no such thread. */
  async waitForSyncedThread(): Promise<Thread | null> {
    if (this.sync.needsRefetch(this.id)) this.scheduleRefetch(0)
    await this.sync.whenSynced(this.id, () => this.streamState !== 'open')
    if (this.sync.isSynced(this.id)) return this.thread
    if (this.streamState === 'closed') throw connectionClosedError()
    return this.reload()
  }

  /** Schedules another read of the thread. If reads are slow, it waits longer, so that other data isn't delayed. */
  scheduleThrottledRefetch(): void {
    // One pending read serves all callers.
    if (this.stopRefetch) return
    const isSlow = this.lastLoadMs > SLOW_LOAD_MS && this.sync.isSynced(PROJECTS_AND_THREADS_TOPIC)
    this.scheduleRefetch(isSlow ? Math.min(PAUSE_FACTOR * this.lastLoadMs, MAX_PAUSE_MS) : REFETCH_DELAY_MS)
  }

  private scheduleRefetch(delayMs = REFETCH_DELAY_MS, canRetry = true): void {
    if (this.streamState === 'closed') return
    this.stopRefetch?.()
    this.stopRefetch = this.clock.after(delayMs, () => {
      this.stopRefetch = null
      // Wait while the stream may still send the thread. Otherwise, a long thread would arrive twice over a slow
      // network.
      const isWanted = () => !this.sync.isStreamRestartPending(this.id)
      if (!isWanted()) this.scheduleRefetch(REFETCH_RETRY_MS, canRetry)
      else
        this.reload(canRetry, { isWanted }).catch(
          () => canRetry && this.scheduleRefetch(REFETCH_RETRY_MS, false),
        )
    })
  }

  private async reload(canRetry = true, options?: RequestOptionsWithTimeout): Promise<Thread | null> {
    const markRefetchDone = this.sync.createRefetchDoneCallback(this.id)
    const startedAt = this.clock.now()
    const sequenceBefore = this.sequence
    const detail = await this.requestThreadDetail(options)
    this.recordLoadDuration(startedAt)
    if (!detail) return null
    this.mergeThreadDetail(detail)
    markRefetchDone()
    // The response may be older than the event that made this read necessary. In that case, read again, unless the
    // thread takes long to arrive.
    const { snapshotSequence: sequence } = detail
    const isOutdated = sequence > 0 && sequence < sequenceBefore && this.lastLoadMs < SLOW_LOAD_MS
    if (isOutdated && canRetry && !this.stopRefetch) this.scheduleRefetch(OUTDATED_RESPONSE_RETRY_MS, false)
    // The thread's stream may have delivered newer data in the meantime.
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
      if (batch.isUrgent) this.scheduleRefetch()
      else this.scheduleThrottledRefetch()
    }
    if (this.thread !== before) this.notifyListeners()
  }

  /**
   * Called when the thread's summary in the lists has changed. Ignores a summary that is older than the thread itself.
   */
  applyThreadSummary(threadSummary: Thread): void {
    const { thread } = this
    if (!thread || threadSummary.updatedAt < thread.updatedAt) return
    if (LISTED_FIELDS.every(field => structuralEqual(thread[field], threadSummary[field]))) return
    this.thread = {
      ...thread,
      ...Object.fromEntries(LISTED_FIELDS.map(field => [field, threadSummary[field]])),
    }
    this.notifyListeners()
  }

  private applyEventBatch(batch: EventBatch): void {
    this.thread = batch.takeUpdatedThread() ?? this.thread
  }

  private recordLoadDuration(startedAt: number): void {
    this.lastLoadMs = this.clock.now() - Math.max(startedAt, this.sync.deliveringSince)
  }

  private applySnapshot(detail: ThreadDetail | undefined): void {
    if (!detail) return
    if (!structuralEqual(this.thread, detail.thread))
      this.thread = reuseEqualMessagesAndActivities(this.thread, detail.thread)
    this.sequence = this.metadataSequence = this.sessionSequence = detail.snapshotSequence
    this.stopRefetch?.()
    this.stopRefetch = null
    this.snapshotWaits.releaseAll()
    // Measure only the first snapshot over a connection, because the computer may send later ones without being asked.
    if (this.sync.markSynced(this.id)) this.recordLoadDuration(this.subscribedAt)
  }

  private addEventToBatch(event: ThreadEvent, batch: EventBatch): void {
    if (!this.thread) {
      batch.needsRefetch = true
      return
    }
    if (typeof event.sequence === 'number') {
      // Skip events that were already applied. The computer may send them again.
      if (event.sequence <= this.sequence) return
      this.sequence = event.sequence
      if (event.type === 'thread.session-set') this.sessionSequence = event.sequence
    }
    batch.applyEvent(this.thread, event)
    if (this.mayLackDispatchOrigin(event)) batch.needsRefetch = true
  }

  /**
   * Whether another agent or an automation may have sent this message for the user. Computers may report that only with
   * the complete thread.
   */
  private mayLackDispatchOrigin({ type, payload }: ThreadEvent): boolean {
    if (type !== 'thread.message-sent') return false
    const { role, messageId, dispatchOrigin } = recordOrEmpty(payload)
    return role === 'user' && !dispatchOrigin && !this.sentMessageIds.has(String(messageId))
  }

  private notifyListeners(): void {
    this.listeners.notify()
    if (this.thread) this.onChange(this.thread)
  }

  private async requestThreadDetail(options?: RequestOptionsWithTimeout): Promise<ThreadDetail | null> {
    const payload = { threadId: this.id }
    const response = await query(
      this.link,
      'orchestration.getThreadDetailSnapshot',
      payload,
      threadDetailResponseShape,
      options,
    )
    const { thread, snapshotSequence = 0 } = response
    return thread ? { thread, snapshotSequence } : null
  }

  private mergeThreadDetail(fresh: ThreadDetail): void {
    const current = this.thread
    const sequence = fresh.snapshotSequence
    // Ignore older responses, because two concurrent reads may be answered in the wrong order. A response without a
    // sequence number can't be compared.
    const isOutdated = sequence > 0 && sequence < this.metadataSequence
    if (this.streamState === 'closed' || (current && isOutdated)) return
    this.metadataSequence = Math.max(this.metadataSequence, sequence)
    if (current && sequence < this.sequence) {
      const messages = addDispatchOrigins(current.messages, fresh.thread.messages)
      this.thread = { ...current, ...this.selectNewerMetadata(fresh), messages }
    } else {
      this.thread = mergeSnapshot(current, fresh.thread)
      this.sequence = Math.max(this.sequence, sequence)
    }
    this.snapshotWaits.releaseAll()
    if (this.thread !== current) this.notifyListeners()
  }

  private selectNewerMetadata({ thread, snapshotSequence }: ThreadDetail): Partial<Thread> {
    const metadata: Partial<Thread> = Object.fromEntries(METADATA_FIELDS.map(field => [field, thread[field]]))
    // Keep a session that has started since this read. Otherwise, the thread would look idle until the turn is over.
    if (snapshotSequence < this.sessionSequence) delete metadata.session
    // Keep a question to the user that this read doesn't include yet. Look for its activity, because a new chat may
    // have no sequence numbers.
    const lastInteraction = this.thread?.activities?.findLast(isInteraction)
    if (lastInteraction && !thread.activities?.some(({ id }) => id === lastInteraction.id))
      delete metadata.pendingInteractions
    return metadata
  }
}

/** Events that are applied together, so that each list is copied only once per batch. */
class EventBatch {
  needsRefetch = false
  /**
   * Whether the thread must be read again soon, even if reads are slow, because the phone may show the wrong question
   * to the user.
   */
  isUrgent = false
  private applier: ThreadEventApplier | null = null
  private readonly now: number

  constructor(now: number) {
    this.now = now
  }

  applyEvent(thread: Thread, event: ThreadEvent): void {
    this.applier ??= new ThreadEventApplier(thread, this.now)
    this.applier.applyEvent(event)
    const { thread: after } = this.applier
    const changesInteraction = isInteractionEvent(event)
    if (!changesInteraction && !needsFullRead(event, after)) return
    this.needsRefetch = true
    // An event that isn't about a question may still mean that a pending question was withdrawn.
    this.isUrgent ||= changesInteraction ? !isKnownInteraction(event) : hasPendingInteraction(after)
  }

  takeUpdatedThread(): Thread | null {
    const thread = this.applier?.thread ?? null
    this.applier = null
    return thread
  }
}

/** Whether the thread must be read again, because the event doesn't contain everything that has changed. */
function needsFullRead({ type }: ThreadEvent, after: Thread): boolean {
  if (type === 'thread.session-set') return !isRunning(after.session)
  return type !== 'thread.message-sent' && type !== 'thread.activity-appended'
}

const hasPendingInteraction = ({ pendingInteractions }: Thread) =>
  pendingInteractions?.some(({ status, resolvedAt }) => status === 'pending' && !resolvedAt) ?? false

const isInteractionEvent = ({ type, payload }: ThreadEvent) =>
  type === 'thread.activity-appended' && isRecord(payload) && isInteraction(payload.activity)

const isKnownInteraction = ({ payload }: ThreadEvent) =>
  QUESTION_ACTIVITY_KIND_PATTERN.test(String(recordOrEmpty(recordOrEmpty(payload).activity).kind))

type ThreadItem = ShapeValue<typeof threadStreamItemShape>
