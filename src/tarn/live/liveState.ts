// Something that the computer keeps telling: everything at first, then each change. It is followed from the first
// look at it on, and holds what is known through every trouble with the link.
import { type Clock, type Stop, withTimeout } from '../clock'
import { openStream, type RequestOptionsWithTimeout, receivePendingEvents } from '../link/checkedLink'
import { unreachableError } from '../link/failures'
import type { ReadTag } from '../link/requestKinds'
import { Listeners } from '../listeners'
import type { Shape } from '../shapes/shapes'
import type { StreamingLink } from './openThread'
import { PROJECTS_AND_THREADS_TOPIC, type SyncTracker } from './syncTracker'

/** How long a stream may take to tell everything before it is asked for. */
const SNAPSHOT_TIMEOUT_MS = 2000
const RETRY_MS = 4000
const LISTS_TIMEOUT_MS = 30_000

export interface LoadableState<State> {
  /** As it was at the start while nothing is known. */
  readonly state: State
  /** The computer told everything at least once. */
  readonly isLoaded: boolean
  /** Why it can't be read just now. */
  readonly error: string | null
}

interface LiveSource<State, Event> {
  stream: ReadTag
  eventShape: Shape<Event>
  initialState: State
  /** The very same state when the event tells nothing new. */
  apply(state: State, event: Event): State
  /** The event replaces everything. */
  isSnapshot(event: Event): boolean
  /** Asks for everything, as one event. */
  readAll(link: StreamingLink, options?: RequestOptionsWithTimeout): Promise<Event>
}

export class LiveState<State, Event> {
  private latest: LoadableState<State>
  private readonly listeners = new Listeners()
  private stopStream: Stop | null = null
  private stopReadTimer: Stop | null = null
  /** For each reading and each change under way, what was told since it was asked for: its answer may be older. */
  private readonly pendingReads = new Set<Event[]>()
  private readonly pendingChanges = new Set<Event[]>()
  private readonly link: StreamingLink
  private readonly clock: Clock
  private readonly sync: SyncTracker
  private readonly source: LiveSource<State, Event>

  constructor(link: StreamingLink, clock: Clock, sync: SyncTracker, source: LiveSource<State, Event>) {
    this.sync = sync
    this.link = link
    this.clock = clock
    this.source = source
    this.latest = { state: source.initialState, isLoaded: false, error: null }
  }

  /** The same object until something in it changed. */
  readonly snapshot = (): LoadableState<State> => this.latest

  readonly subscribe = (listener: () => void): Stop => {
    this.startStream()
    return this.listeners.add(listener)
  }

  /**
   * For who can wait: years of it would hold up the lists, and the chat that is opened meanwhile. A computer that tells no
   * lists is asked all the same.
   */
  readonly subscribeAfterLists = (listener: () => void): Stop => {
    const start = () => this.startStream()
    withTimeout(
      this.clock,
      LISTS_TIMEOUT_MS,
      this.sync.whenSynced(PROJECTS_AND_THREADS_TOPIC),
      unreachableError,
    ).then(start, start)
    return this.listeners.add(listener)
  }

  /** For who needs it only where others follow it. */
  readonly subscribePassively = (listener: () => void): Stop => this.listeners.add(listener)

  stop(): void {
    this.stopStream?.()
    this.stopReadTimer?.()
  }

  /** What was missed is told when the stream begins afresh, or else it is asked for. */
  scheduleRefreshIfOutdated(): void {
    if (this.stopStream && !this.sync.isSynced(this.source.stream))
      this.scheduleFullStateRequest(SNAPSHOT_TIMEOUT_MS)
  }

  /** Asks for everything now. What happens meanwhile stands on top of the answer. */
  async fetchState(options?: RequestOptionsWithTimeout): Promise<State> {
    const newerEvents: Event[] = []
    this.pendingReads.add(newerEvents)
    try {
      const snapshot = await this.source.readAll(this.link, options)
      this.applyEvents([snapshot, ...newerEvents])
      return this.latest.state
    } catch (failure) {
      this.setStateAndNotify({
        ...this.latest,
        error: failure instanceof Error ? failure.message : String(failure),
      })
      if (this.stopStream) this.scheduleFullStateRequest(RETRY_MS)
      throw failure
    } finally {
      this.pendingReads.delete(newerEvents)
    }
  }

  /** As it is by now. Where the stream tells everything, it isn't asked for: on a slow network it would come twice. */
  async getSyncedState(options?: RequestOptionsWithTimeout): Promise<State> {
    await receivePendingEvents(this.link, options?.sendWithinMs)
    if (!this.sync.isSynced(this.source.stream)) return this.fetchState(options)
    this.setStateAndNotify({ ...this.latest, error: null })
    return this.latest.state
  }

  /** The answer to a change shows before the stream tells of it, under whatever was told since it was asked for. */
  async sendChange<Answer>(send: () => Promise<Answer>, toEvent: (answer: Answer) => Event): Promise<Answer> {
    const newerEvents: Event[] = []
    this.pendingChanges.add(newerEvents)
    try {
      const response = await send()
      const event = toEvent(response)
      // Only readings may be older than it: a change that was asked for later is newer.
      for (const pendingRead of this.pendingReads) pendingRead.push(event)
      this.applyEvents([event, ...newerEvents])
      return response
    } finally {
      this.pendingChanges.delete(newerEvents)
    }
  }

  private receiveEvents(events: readonly Event[]): void {
    for (const newerEvents of [...this.pendingReads, ...this.pendingChanges]) newerEvents.push(...events)
    if (events.some(event => this.source.isSnapshot(event))) this.sync.markSynced(this.source.stream)
    this.applyEvents(events)
  }

  private startStream(): void {
    if (this.stopStream) return
    const { stream, eventShape } = this.source
    this.stopStream = openStream(
      this.link,
      stream,
      {},
      eventShape,
      events => this.receiveEvents(events),
      () => {
        this.sync.markStreamEnded(stream)
        this.scheduleRefreshIfOutdated()
      },
    )
    this.scheduleRefreshIfOutdated()
  }

  private scheduleFullStateRequest(delayMs: number): void {
    this.stopReadTimer?.()
    this.stopReadTimer = this.clock.after(delayMs, () => {
      this.stopReadTimer = null
      // The failure is told beside what is known.
      this.getSyncedState().catch(() => {})
    })
  }

  private applyEvents(events: readonly Event[]): void {
    const state = events.reduce((now, event) => this.source.apply(now, event), this.latest.state)
    if (!events.some(event => this.source.isSnapshot(event))) {
      this.setStateAndNotify({ ...this.latest, state })
      return
    }
    this.stopReadTimer?.()
    this.stopReadTimer = null
    this.setStateAndNotify({ state, isLoaded: true, error: null })
  }

  private setStateAndNotify(next: LoadableState<State>): void {
    const { state, isLoaded, error } = this.latest
    if (next.state === state && next.isLoaded === isLoaded && next.error === error) return
    this.latest = next
    this.listeners.notify()
  }
}
