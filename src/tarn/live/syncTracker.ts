// Whether what the phone knows is current. One thing is asked, and only here: has the computer told it since the link
// that serves now began, and since it last fell silent? Whoever waits for it hears when it becomes so.
import { type Clock, systemClock } from '../clock'
import type { DesktopLink } from '../link/desktopLink'
import { Listeners, waitUntil } from '../listeners'

/** All projects and chats in short. Whatever else is told is a chat in full, by its id. */
export const PROJECTS_AND_THREADS_TOPIC = ''

type Connection = DesktopLink['connection']

interface TopicState {
  /** Any of them may serve again. */
  readonly connections: ReadonlySet<Connection>
  /** How often the link had been interrupted when it was current last. */
  interruptions: number
  /** Something has changed since, and the computer didn't say what. */
  readonly needsRefetch: boolean
}

export class SyncTracker {
  private readonly topics = new Map<string, TopicState>()
  private readonly listeners = new Listeners()
  private connection: Connection = { since: 0 }
  /** When that began to serve, or to go on. */
  activeSince = 0
  /** What it brings may have been on its way so long. */
  deliveringSince = 0
  private interruptions = 0
  private readonly clock: Pick<Clock, 'now'>

  constructor(clock: Pick<Clock, 'now'> = systemClock) {
    this.clock = clock
  }

  isSynced(topic: string): boolean {
    return this.uninterruptedTopicState(topic)?.needsRefetch === false
  }

  /** The computer tells it, but has to be asked for what changed last. */
  needsRefetch(topic: string): boolean {
    return this.uninterruptedTopicState(topic)?.needsRefetch === true
  }

  /** Only an earlier connection told it: over this one its stream has yet to begin. */
  isStreamPending(topic: string): boolean {
    return this.topics.get(topic)?.connections.has(this.connection) === false
  }

  private uninterruptedTopicState(topic: string): TopicState | undefined {
    const state = this.topics.get(topic)
    return state?.interruptions === this.interruptions ? state : undefined
  }

  /** `isCancelled` is asked when the subject is told no more. */
  whenSynced(topic: string, isCancelled = () => false): Promise<void> {
    return waitUntil(
      look => this.listeners.add(look),
      () => this.isSynced(topic) || isCancelled(),
    )
  }

  /** What it gives says whether the link has gone on without an interruption since. */
  createUninterruptedCheck(): () => boolean {
    const { interruptions } = this
    return () => this.interruptions === interruptions
  }

  // ---- The link

  /** The link is lost, or silent. */
  markConnectionInterrupted(): void {
    this.interruptions++
  }

  /** Another connection serves. */
  switchConnection(connection: Connection): void {
    this.markConnectionInterrupted()
    this.activeSince = this.clock.now()
    // Where another one served meanwhile, there was a network, and the silence was a long answer.
    this.deliveringSince = connection === this.connection ? this.activeSince : connection.since
    this.connection = connection
  }

  /**
   * The connection that had fallen silent serves on. It has lost nothing, but what was said meanwhile comes bit by bit: all
   * is here once `receiveMissedEvents` resolves. Gives whether it is.
   */
  async resumeConnection(
    connection: Connection,
    receiveMissedEvents: () => Promise<unknown>,
  ): Promise<boolean> {
    this.switchConnection(connection)
    const isUninterrupted = this.createUninterruptedCheck()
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

  // ---- What it tells

  /** The computer has told it whole, and tells what changes from now on. Gives whether this connection never did before. */
  markSynced(topic: string): boolean {
    const before = this.topics.get(topic)?.connections
    const connections = new Set(before).add(this.connection)
    this.topics.set(topic, { connections, interruptions: this.interruptions, needsRefetch: false })
    this.listeners.notify()
    return !before?.has(this.connection)
  }

  /** Only an answer that is asked for from now on says what has changed. */
  requireRefetch(topic: string): void {
    const state = this.topics.get(topic)
    if (state) this.topics.set(topic, { ...state, needsRefetch: true })
  }

  /** Its stream over this connection has begun, perhaps with no more than what changed. */
  markStreamStarted(topic: string): void {
    const state = this.topics.get(topic)
    if (!state || state.connections.has(this.connection)) return
    const connections = new Set(state.connections).add(this.connection)
    this.topics.set(topic, { ...state, connections })
  }

  /** Call it before asking what it lacks, and what it gives once the answer is there. */
  beginRefetch(topic: string): () => void {
    const state = this.topics.get(topic)
    return () => {
      if (!state?.needsRefetch || this.topics.get(topic) !== state) return
      this.topics.set(topic, { ...state, needsRefetch: false })
      this.listeners.notify()
    }
  }

  /** What changes in it is no longer told. */
  markStreamEnded(topic: string): void {
    this.topics.delete(topic)
    this.listeners.notify()
  }
}
