// Something that the computer keeps telling: everything at first, then each change. It is followed from the first
// look at it on, and holds what is known through every trouble with the link.
import { type Clock, inTime, type Stop } from '../clock'
import { type AskOptions, follow, hearAll } from '../link/ask'
import { unreachable } from '../link/failures'
import type { Reading } from '../link/requestKinds'
import { Listeners } from '../listeners'
import type { Shape } from '../shapes/shapes'
import type { LiveLink } from './openThread'
import { LISTS, type Told } from './told'

/** How long a stream may take to tell everything before it is asked for. */
const WHOLE_WAIT_MS = 2000
const AGAIN_MS = 4000
const LISTS_WAIT_MS = 30_000

export interface Known<State> {
  /** As it was at the start while nothing is known. */
  readonly state: State
  /** The computer told everything at least once. */
  readonly known: boolean
  /** Why it can't be read just now. */
  readonly error: string | null
}

interface Telling<State, Event> {
  stream: Reading
  event: Shape<Event>
  start: State
  /** The very same state when the event tells nothing new. */
  apply(state: State, event: Event): State
  /** The event replaces everything. */
  isWhole(event: Event): boolean
  /** Asks for everything, as one event. */
  ask(link: LiveLink, options?: AskOptions): Promise<Event>
}

export class LiveState<State, Event> {
  private told: Known<State>
  private readonly listeners = new Listeners()
  private stopStream: Stop | null = null
  private stopWait: Stop | null = null
  /** For each reading and each change under way, what was told since it was asked for: its answer may be older. */
  private readonly readings = new Set<Event[]>()
  private readonly changes = new Set<Event[]>()
  private readonly link: LiveLink
  private readonly clock: Clock
  private readonly current: Told
  private readonly telling: Telling<State, Event>

  constructor(link: LiveLink, clock: Clock, current: Told, telling: Telling<State, Event>) {
    this.current = current
    this.link = link
    this.clock = clock
    this.telling = telling
    this.told = { state: telling.start, known: false, error: null }
  }

  /** The same object until something in it changed. */
  readonly snapshot = (): Known<State> => this.told

  readonly subscribe = (listener: () => void): Stop => {
    this.follow()
    return this.listeners.add(listener)
  }

  /**
   * For who can wait: years of it would hold up the lists, and the chat that is opened meanwhile. A computer that tells no
   * lists is asked all the same.
   */
  readonly subscribeAfterLists = (listener: () => void): Stop => {
    const follow = () => this.follow()
    inTime(this.clock, LISTS_WAIT_MS, this.current.until(LISTS), unreachable).then(follow, follow)
    return this.listeners.add(listener)
  }

  /** For who needs it only where others follow it. */
  readonly listen = (listener: () => void): Stop => this.listeners.add(listener)

  stop(): void {
    this.stopStream?.()
    this.stopWait?.()
  }

  /** What was missed is told when the stream begins afresh, or else it is asked for. */
  beginAfresh(): void {
    if (this.stopStream && !this.current.has(this.telling.stream)) this.readAfter(WHOLE_WAIT_MS)
  }

  /** Asks for everything now. What happens meanwhile stands on top of the answer. */
  async read(options?: AskOptions): Promise<State> {
    const since: Event[] = []
    this.readings.add(since)
    try {
      const whole = await this.telling.ask(this.link, options)
      this.show([whole, ...since])
      return this.told.state
    } catch (failure) {
      this.become({ ...this.told, error: failure instanceof Error ? failure.message : String(failure) })
      if (this.stopStream) this.readAfter(AGAIN_MS)
      throw failure
    } finally {
      this.readings.delete(since)
    }
  }

  /** As it is by now. Where the stream tells everything, it isn't asked for: on a slow network it would come twice. */
  async now(options?: AskOptions): Promise<State> {
    await hearAll(this.link, options?.leavesWithinMs)
    if (!this.current.has(this.telling.stream)) return this.read(options)
    this.become({ ...this.told, error: null })
    return this.told.state
  }

  /** The answer to a change shows before the stream tells of it, under whatever was told since it was asked for. */
  async change<Answer>(ask: () => Promise<Answer>, told: (answer: Answer) => Event): Promise<Answer> {
    const since: Event[] = []
    this.changes.add(since)
    try {
      const answer = await ask()
      const event = told(answer)
      // Only readings may be older than it: a change that was asked for later is newer.
      for (const reading of this.readings) reading.push(event)
      this.show([event, ...since])
      return answer
    } finally {
      this.changes.delete(since)
    }
  }

  private hear(events: readonly Event[]): void {
    for (const since of [...this.readings, ...this.changes]) since.push(...events)
    if (events.some(event => this.telling.isWhole(event))) this.current.tell(this.telling.stream)
    this.show(events)
  }

  private follow(): void {
    if (this.stopStream) return
    const { stream, event } = this.telling
    this.stopStream = follow(
      this.link,
      stream,
      {},
      event,
      events => this.hear(events),
      () => {
        this.current.end(stream)
        this.beginAfresh()
      },
    )
    this.beginAfresh()
  }

  private readAfter(ms: number): void {
    this.stopWait?.()
    this.stopWait = this.clock.after(ms, () => {
      this.stopWait = null
      // The failure is told beside what is known.
      this.now().catch(() => {})
    })
  }

  private show(events: readonly Event[]): void {
    const state = events.reduce((now, event) => this.telling.apply(now, event), this.told.state)
    if (!events.some(event => this.telling.isWhole(event))) {
      this.become({ ...this.told, state })
      return
    }
    this.stopWait?.()
    this.stopWait = null
    this.become({ state, known: true, error: null })
  }

  private become(told: Known<State>): void {
    const { state, known, error } = this.told
    if (told.state === state && told.known === known && told.error === error) return
    this.told = told
    this.listeners.tell()
  }
}
