// State that the computer keeps up to date: it sends a snapshot first, then each change. The stream opens with the
// first subscriber. If the link fails, the last known state stays.
import { type Clock, type Stop, withTimeout } from '../clock'
import { isUnsupportedRequestError, unreachableError } from '../link/requestErrors'
import type { ReadTag } from '../link/requestTagKinds'
import { openStream, type RequestOptionsWithTimeout, receivePendingEvents } from '../link/validatedRequests'
import { ListenerSet } from '../listeners'
import type { ShapeValidator } from '../shapes/shapes'
import type { StreamingLink } from './openThread'
import { PROJECTS_AND_THREADS_TOPIC, type SyncStatusTracker } from './syncStatusTracker'

/** How long to wait for the stream's snapshot before requesting the full state. */
const SNAPSHOT_TIMEOUT_MS = 2000
const RETRY_MS = 4000
const LISTS_TIMEOUT_MS = 30_000

export interface LoadableState<State> {
  /** The initial state until the first snapshot arrives. */
  readonly state: State
  /** Whether the computer has ever sent a snapshot. */
  readonly isLoaded: boolean
  /** Why the state can't be read at the moment. */
  readonly error: string | null
}

interface LiveSource<State, StreamEvent> {
  stream: ReadTag
  eventShape: ShapeValidator<StreamEvent>
  initialState: State
  /** Returns the same object if the event changes nothing. */
  apply(state: State, event: StreamEvent): State
  /** Whether the event replaces the complete state. */
  isSnapshot(event: StreamEvent): boolean
  /** Requests the complete state, in the form of a snapshot event. */
  readAll(link: StreamingLink, options?: RequestOptionsWithTimeout): Promise<StreamEvent>
}

export class LiveState<State, StreamEvent> {
  private latest: LoadableState<State>
  private readonly listeners = new ListenerSet()
  private stopStream: Stop | null = null
  private stopReadTimer: Stop | null = null
  /**
   * For each read in progress, the events that have arrived since it was requested. They are applied after the
   * response, which may be older. `pendingChanges` contains the same for changes.
   */
  private readonly pendingReads = new Set<StreamEvent[]>()
  private readonly pendingChanges = new Set<StreamEvent[]>()
  private readonly link: StreamingLink
  private readonly clock: Clock
  private readonly sync: SyncStatusTracker
  private readonly source: LiveSource<State, StreamEvent>

  constructor(
    link: StreamingLink,
    clock: Clock,
    sync: SyncStatusTracker,
    source: LiveSource<State, StreamEvent>,
  ) {
    this.sync = sync
    this.link = link
    this.clock = clock
    this.source = source
    this.latest = { state: source.initialState, isLoaded: false, error: null }
  }

  /** Returns the same object until something changes. */
  readonly snapshot = (): LoadableState<State> => this.latest

  readonly subscribe = (listener: () => void): Stop => {
    this.startStream()
    return this.listeners.add(listener)
  }

  /**
   * Like `subscribe`, but opens the stream only after the lists have arrived, or after a timeout. The complete state
   * may be large, and would delay the lists.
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

  /**
   * Calls the listener without opening the stream. For callers that need the state only while others subscribe to it.
   */
  readonly subscribePassively = (listener: () => void): Stop => this.listeners.add(listener)

  stop(): void {
    this.stopStream?.()
    this.stopReadTimer?.()
  }

  /**
   * Requests the complete state if the stream doesn't begin with a snapshot. Also called when the lists arrive over a
   * new connection, so that missed changes arrive.
   */
  scheduleRefreshIfOutdated(): void {
    if (this.stopStream && !this.sync.isSynced(this.source.stream))
      this.scheduleFullStateRequest(SNAPSHOT_TIMEOUT_MS)
  }

  /** Requests the complete state now. Events that arrive meanwhile are applied on top of the response. */
  async fetchState(options?: RequestOptionsWithTimeout): Promise<State> {
    const newerEvents: StreamEvent[] = []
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
      if (this.stopStream && !isUnsupportedRequestError(failure)) this.scheduleFullStateRequest(RETRY_MS)
      throw failure
    } finally {
      this.pendingReads.delete(newerEvents)
    }
  }

  /**
   * Resolves with the current state. Requests it only if the stream doesn't keep it up to date, so that the data
   * doesn't arrive twice.
   */
  async getSyncedState(options?: RequestOptionsWithTimeout): Promise<State> {
    await receivePendingEvents(this.link, options?.sendWithinMs)
    if (!this.sync.isSynced(this.source.stream)) return this.fetchState(options)
    this.setStateAndNotify({ ...this.latest, error: null })
    return this.latest.state
  }

  /**
   * Sends a change and applies the response at once, without waiting for the stream. Events that have arrived since the
   * request are applied on top.
   */
  async sendChange<ResponseData>(
    send: () => Promise<ResponseData>,
    toEvent: (response: ResponseData) => StreamEvent,
  ): Promise<ResponseData> {
    const newerEvents: StreamEvent[] = []
    this.pendingChanges.add(newerEvents)
    try {
      const response = await send()
      const event = toEvent(response)
      // A read that is in progress may return a state from before this change. So apply the event on top of its
      // response, too.
      for (const pendingRead of this.pendingReads) pendingRead.push(event)
      this.applyEvents([event, ...newerEvents])
      return response
    } finally {
      this.pendingChanges.delete(newerEvents)
    }
  }

  private receiveEvents(events: readonly StreamEvent[]): void {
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
      // Ignore the error here, because the snapshot already contains it.
      this.getSyncedState().catch(() => {})
    })
  }

  private applyEvents(events: readonly StreamEvent[]): void {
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
