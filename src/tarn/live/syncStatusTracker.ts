// Tracks which data on the phone is up to date, by topic: the lists, one complete chat, or another stream. A topic is
// synced if the computer has sent it and the connection hasn't been interrupted since.
import { type Clock, systemClock } from '../clock'
import type { DesktopRpcLink } from '../link/desktopRpcLink'
import { ListenerSet, waitUntil } from '../listeners'

/**
 * The topic of the lists, which contain all projects and a summary of every chat. The topic of a complete chat is its
 * id, and that of another stream is its tag.
 */
export const PROJECTS_AND_THREADS_TOPIC = ''

type Connection = DesktopRpcLink['connection']

interface TopicState {
  /** The connections over which the computer has sent this topic. Any of them may be used again. */
  readonly connections: ReadonlySet<Connection>
  /**
   * Number of interruptions when the topic was last up to date. After another interruption, the topic may be outdated.
   */
  interruptions: number
  /**
   * True if the topic has changed, but the computer didn't send the change itself. The topic must then be requested.
   */
  readonly needsRefetch: boolean
}

export class SyncStatusTracker {
  private readonly topics = new Map<string, TopicState>()
  private readonly listeners = new ListenerSet()
  private connection: Connection = { since: 0 }
  /** When the current connection came into use, or was used again. */
  activeSince = 0
  /**
   * For measuring how long data takes to arrive: it wasn't on its way before this time. Time in which the current
   * connection was silent doesn't count.
   */
  deliveringSince = 0
  private interruptions = 0
  private readonly clock: Pick<Clock, 'now'>

  constructor(clock: Pick<Clock, 'now'> = systemClock) {
    this.clock = clock
  }

  isSynced(topic: string): boolean {
    return this.topicStateIfConnectionUninterrupted(topic)?.needsRefetch === false
  }

  /**
   * Whether the computer has sent the topic and now reports its changes. Unlike `isSynced`, this stays true while a
   * change has to be requested, which happens several times during a turn.
   */
  receivesChanges(topic: string): boolean {
    return this.topicStateIfConnectionUninterrupted(topic) !== undefined
  }

  /** Whether the latest change of the topic has to be requested, because the computer didn't send it. */
  needsRefetch(topic: string): boolean {
    return this.topicStateIfConnectionUninterrupted(topic)?.needsRefetch === true
  }

  /** Whether the topic is known from an earlier connection, but its stream over the current one hasn't started yet. */
  isStreamRestartPending(topic: string): boolean {
    return this.topics.get(topic)?.connections.has(this.connection) === false
  }

  private topicStateIfConnectionUninterrupted(topic: string): TopicState | undefined {
    const state = this.topics.get(topic)
    return state?.interruptions === this.interruptions ? state : undefined
  }

  /**
   * Resolves once the topic is up to date, or once `isCancelled` returns true. This is checked whenever the state of a
   * topic changes.
   */
  whenSynced(topic: string, isCancelled = () => false): Promise<void> {
    return waitUntil(
      listener => this.listeners.add(listener),
      () => this.isSynced(topic) || isCancelled(),
    )
  }

  /** Returns a function that tells whether the link has worked without an interruption since this call. */
  createConnectionContinuityCheck(): () => boolean {
    const { interruptions } = this
    return () => this.interruptions === interruptions
  }

  // ---- The link

  /** Call this when the link is lost or falls silent. */
  markConnectionInterrupted(): void {
    this.interruptions++
  }

  /** Call this when another connection is in use. */
  switchConnection(connection: Connection): void {
    this.markConnectionInterrupted()
    this.activeSince = this.clock.now()
    // An old connection that is used again may deliver a response that was on its way since `connection.since`.
    this.deliveringSince = connection === this.connection ? this.activeSince : connection.since
    this.connection = connection
  }

  /**
   * Call this when a connection that had fallen silent is used again. All its topics are up to date once
   * `receiveMissedEvents` resolves. Returns whether that happened.
   */
  async resumeConnection(
    connection: Connection,
    receiveMissedEvents: () => Promise<unknown>,
  ): Promise<boolean> {
    this.switchConnection(connection)
    const isUninterrupted = this.createConnectionContinuityCheck()
    const hasReceivedAll = await receiveMissedEvents().then(
      () => true,
      () => false,
    )
    if (!hasReceivedAll || !isUninterrupted()) return false
    for (const state of this.topics.values())
      if (state.connections.has(connection)) state.interruptions = this.interruptions
    this.listeners.notify()
    return true
  }

  // ---- Topics

  /**
   * Call this when the computer has sent the complete topic and will send its changes from now on. Returns true the
   * first time over the current connection.
   */
  markSynced(topic: string): boolean {
    const before = this.topics.get(topic)?.connections
    const connections = new Set(before).add(this.connection)
    this.topics.set(topic, { connections, interruptions: this.interruptions, needsRefetch: false })
    this.listeners.notify()
    return !before?.has(this.connection)
  }

  /**
   * Call this when the topic has changed, but the computer didn't send the change itself. The topic must then be
   * requested.
   */
  requireRefetch(topic: string): void {
    const state = this.topics.get(topic)
    if (state) this.topics.set(topic, { ...state, needsRefetch: true })
  }

  /** The stream of the topic has started over the current connection, perhaps with only the latest changes. */
  markStreamStarted(topic: string): void {
    const state = this.topics.get(topic)
    if (!state || state.connections.has(this.connection)) return
    const connections = new Set(state.connections).add(this.connection)
    this.topics.set(topic, { ...state, connections })
  }

  /**
   * Call this before you request a topic because of `needsRefetch`. Call the returned function once the response has
   * arrived.
   */
  createRefetchDoneCallback(topic: string): () => void {
    const state = this.topics.get(topic)
    return () => {
      if (!state?.needsRefetch || this.topics.get(topic) !== state) return
      this.topics.set(topic, { ...state, needsRefetch: false })
      this.listeners.notify()
    }
  }

  /** The computer no longer sends changes of this topic. */
  markStreamEnded(topic: string): void {
    this.topics.delete(topic)
    this.listeners.notify()
  }
}
