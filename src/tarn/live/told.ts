// Whether what the phone knows is current. One thing is asked, and only here: has the computer told it since the link
// that serves now began, and since it last fell silent? Whoever waits for it hears when it becomes so.
import { type Clock, systemClock } from '../clock'
import type { DesktopLink } from '../link/desktopLink'
import { Listeners, until } from '../listeners'

/** All projects and chats in short. Whatever else is told is a chat in full, by its id. */
export const LISTS = ''

type Connection = DesktopLink['connection']

interface Telling {
  /** Any of them may serve again. */
  readonly connections: ReadonlySet<Connection>
  /** How often the link had been interrupted when it was current last. */
  interruptions: number
  /** Something has changed since, and the computer didn't say what. */
  readonly lacks: boolean
}

export class Told {
  private readonly tellings = new Map<string, Telling>()
  private readonly news = new Listeners()
  private connection: Connection = { since: 0 }
  /** When that began to serve, or to go on. */
  servesSince = 0
  /** What it brings may have been on its way so long. */
  bringsSince = 0
  private interruptions = 0
  private readonly clock: Pick<Clock, 'now'>

  constructor(clock: Pick<Clock, 'now'> = systemClock) {
    this.clock = clock
  }

  has(subject: string): boolean {
    return this.telling(subject)?.lacks === false
  }

  /** The computer tells it, but has to be asked for what changed last. */
  lacks(subject: string): boolean {
    return this.telling(subject)?.lacks === true
  }

  /** Only an earlier connection told it: over this one its stream has yet to begin. */
  isComing(subject: string): boolean {
    return this.tellings.get(subject)?.connections.has(this.connection) === false
  }

  private telling(subject: string): Telling | undefined {
    const telling = this.tellings.get(subject)
    return telling?.interruptions === this.interruptions ? telling : undefined
  }

  /** `isOver` is asked when the subject is told no more. */
  until(subject: string, isOver = () => false): Promise<void> {
    return until(
      look => this.news.add(look),
      () => this.has(subject) || isOver(),
    )
  }

  /** What it gives says whether the link has gone on without an interruption since. */
  mark(): () => boolean {
    const { interruptions } = this
    return () => this.interruptions === interruptions
  }

  // ---- The link

  /** The link is lost, or silent. */
  interrupt(): void {
    this.interruptions++
  }

  /** Another connection serves. */
  serveOver(connection: Connection): void {
    this.interrupt()
    this.servesSince = this.clock.now()
    // Where another one served meanwhile, there was a network, and the silence was a long answer.
    this.bringsSince = connection === this.connection ? this.servesSince : connection.since
    this.connection = connection
  }

  /**
   * The connection that had fallen silent serves on. It has lost nothing, but what was said meanwhile comes bit by bit: all
   * is here once `hearRest` resolves. Gives whether it is.
   */
  async goOnOver(connection: Connection, hearRest: () => Promise<unknown>): Promise<boolean> {
    this.serveOver(connection)
    const isSame = this.mark()
    const isHeard = await hearRest().then(
      () => true,
      () => false,
    )
    if (!isHeard || !isSame()) return false
    for (const telling of this.tellings.values())
      if (telling.connections.has(connection)) telling.interruptions = this.interruptions
    this.news.tell()
    return true
  }

  // ---- What it tells

  /** The computer has told it whole, and tells what changes from now on. Gives whether this connection never did before. */
  tell(subject: string): boolean {
    const before = this.tellings.get(subject)?.connections
    const connections = new Set(before).add(this.connection)
    this.tellings.set(subject, { connections, interruptions: this.interruptions, lacks: false })
    this.news.tell()
    return !before?.has(this.connection)
  }

  /** Only an answer that is asked for from now on says what has changed. */
  miss(subject: string): void {
    const telling = this.tellings.get(subject)
    if (telling) this.tellings.set(subject, { ...telling, lacks: true })
  }

  /** Its stream over this connection has begun, perhaps with no more than what changed. */
  begin(subject: string): void {
    const telling = this.tellings.get(subject)
    if (!telling || telling.connections.has(this.connection)) return
    const connections = new Set(telling.connections).add(this.connection)
    this.tellings.set(subject, { ...telling, connections })
  }

  /** Call it before asking what it lacks, and what it gives once the answer is there. */
  ask(subject: string): () => void {
    const telling = this.tellings.get(subject)
    return () => {
      if (!telling?.lacks || this.tellings.get(subject) !== telling) return
      this.tellings.set(subject, { ...telling, lacks: false })
      this.news.tell()
    }
  }

  /** What changes in it is no longer told. */
  end(subject: string): void {
    this.tellings.delete(subject)
    this.news.tell()
  }
}
