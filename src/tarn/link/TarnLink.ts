// The app's one line to its computer. It joins what the modules beside it do: a socket that heals itself,
// questions and their answers, streams that resume, and places for calls that must wait their turn.
import type { Stop } from '../clock'
import { Listeners } from '../listeners'
import { runAction } from './actions'
import { ask, withRetries } from './calls'
import type { DesktopLink, LinkCredentials, LinkState, RequestOptions, WakeKind } from './desktopLink'
import { Exchanges, type Question } from './exchanges'
import { disposed, outdated, TarnUnauthorizedError, unreachable } from './failures'
import { Lifeline } from './lifeline'
import type { LinkNetwork } from './network'
import { Permits } from './permits'
import { classifyWsRequest } from './requestClasses'
import { AT_ONCE_MS } from './requestKinds'
import { Subscriptions } from './subscriptions'
import { Waits } from './waits'

const REQUEST_LIMIT_MS = 30_000
/** The computer gives one every five seconds, and a slow network takes its time. */
const SIGN_OF_LIFE_MS = 6000

export class TarnLink implements DesktopLink {
  private isDisposed = false
  private everOpened = false
  connection = { since: 0 }
  private silentConnection = this.connection
  private readonly listeners = new Set<(state: LinkState) => void>()
  private readonly newWays = new Listeners()
  private readonly oldWays = new Listeners()
  private readonly network: LinkNetwork
  /** Whoever waits for the link to open, or for a sign that it still leads to the computer. */
  private readonly opening: Waits
  /** Calls that wait before they are tried again. */
  private readonly pauses: Waits
  private readonly permits: Permits
  private readonly exchanges: Exchanges
  private readonly subscriptions: Subscriptions
  private readonly lifeline: Lifeline

  /** Starts connecting at once. */
  constructor(network: LinkNetwork, credentials: LinkCredentials) {
    const { clock } = network
    this.network = network
    this.opening = new Waits(clock)
    this.pauses = new Waits(clock)
    this.permits = new Permits(clock)
    this.exchanges = new Exchanges(
      frame => this.lifeline.send(frame),
      tag => this.subscriptions.forgetTag(tag),
    )
    this.subscriptions = new Subscriptions(clock, this.exchanges)
    this.lifeline = new Lifeline(network, credentials, {
      changed: state => this.tell(state),
      received: text => {
        this.exchanges.receive(text)
        this.opening.endAll()
      },
      lost: () => {
        this.subscriptions.pause()
        this.exchanges.break('running')
      },
      leftBehind: () => {
        this.silentConnection = this.connection
        this.subscriptions.leaveBehind()
        this.exchanges.leaveBehind()
      },
      takenBack: () => {
        this.connection = this.silentConnection
        this.exchanges.takeBack()
        this.subscriptions.takeBack()
        this.oldWays.tell()
      },
      forgotten: () => this.exchanges.break('behind'),
      expectsMuch: () => this.exchanges.expectsMuch,
      asksLater: () => this.subscriptions.asksLater,
      ready: how => {
        this.connection = { since: network.clock.now() }
        this.subscriptions.resume(how === 'after a gap')
        this.newWays.tell()
        this.opening.endAll()
      },
    })
  }

  get currentState(): LinkState {
    return this.lifeline.state
  }

  get hasEverOpened(): boolean {
    return this.everOpened
  }

  get isOutdated(): boolean {
    return this.lifeline.isOutdated
  }

  hasCapability(name: string): boolean {
    return this.lifeline.negotiated?.capabilities.has(name) ?? false
  }

  get isSilent(): boolean {
    return this.currentState === 'open' && this.lifeline.quietMs > SIGN_OF_LIFE_MS
  }

  onState(listener: (state: LinkState) => void): Stop {
    this.listeners.add(listener)
    return () => {
      this.listeners.delete(listener)
    }
  }

  onNewWay(listener: () => void): Stop {
    return this.newWays.add(listener)
  }

  onOldWay(listener: () => void): Stop {
    return this.oldWays.add(listener)
  }

  async request(
    tag: string,
    payload: unknown = {},
    timeoutMs: number = REQUEST_LIMIT_MS,
    { priority = 'foreground', atOnce = false, leavesWithinMs, isWanted }: RequestOptions = {},
  ): Promise<unknown> {
    const question = questionOf(tag, payload)
    const { clock } = this.network
    if (atOnce) return ask(this.exchanges, clock, question, timeoutMs)
    const latest = leavesWithinMs === undefined ? Number.POSITIVE_INFINITY : this.pressed(leavesWithinMs)
    const waitMs = leavesWithinMs ?? timeoutMs
    const attempt = async () => {
      await (leavesWithinMs === undefined ? this.ready(waitMs) : this.readyBefore(latest))
      if (isWanted?.() === false) throw unreachable()
      return ask(this.exchanges, clock, question, timeoutMs)
    }
    return withRetries(
      () => this.permits.withClassPermit(classifyWsRequest(tag), priority, waitMs, attempt),
      ms => this.pauses.wait(ms),
      ms => clock.now() + ms <= latest,
    )
  }

  readonly stream: DesktopLink['stream'] = (tag, payload, onValues, after) => {
    const question = questionOf(tag, payload)
    if (typeof after === 'object') {
      const ready = this.readyBefore(this.pressed(AT_ONCE_MS))
      return runAction(this.exchanges, ready, question, onValues, after)
    }
    return this.isDisposed ? () => {} : this.subscriptions.follow(question, onValues, after)
  }

  holdLongChats(until: Promise<unknown>): void {
    this.subscriptions.holdLongChats(until)
  }

  /** Resolves once the link is open. */
  async ready(timeoutMs: number): Promise<void> {
    if (this.isDisposed) throw disposed()
    if (this.currentState === 'unauthorized') throw new TarnUnauthorizedError()
    if (this.currentState !== 'open') await this.sign(timeoutMs)
  }

  /** Gives the time of day by which it has to leave: while a phone sleeps, its timers stand still. */
  private pressed(leavesWithinMs: number): number {
    // Somebody waits: this is no time to pause before the next try.
    if (this.currentState === 'offline') this.lifeline.wake('short')
    return this.network.clock.now() + leavesWithinMs
  }

  /** For what may not be sent again when it is lost. */
  private async readyBefore(latest: number): Promise<void> {
    const { clock } = this.network
    await this.ready(latest - clock.now())
    // After a sleep the old socket may lead nowhere.
    if (this.lifeline.isDoubted) await this.sign(latest - clock.now())
    if (clock.now() > latest) throw unreachable()
  }

  private sign(timeoutMs: number): Promise<void> {
    return this.opening.wait(timeoutMs, () => (this.isOutdated ? outdated() : unreachable()))
  }

  wake(kind: WakeKind = 'short'): void {
    // Streams that the computer ended too often rest. Nobody should look at what they told last.
    if (this.currentState === 'open') this.subscriptions.resume(true)
    this.lifeline.wake(kind)
  }

  dispose(): void {
    if (this.isDisposed) return
    this.isDisposed = true
    this.lifeline.dispose()
    this.permits.close()
    this.subscriptions.forgetAll()
    this.exchanges.failAll(disposed)
    this.pauses.endAll(disposed)
    // These never left the phone, so they may be sent again.
    this.opening.endAll(unreachable)
  }

  private tell(state: LinkState): void {
    if (state === 'open') this.everOpened = true
    for (const listener of this.listeners) {
      // A listener may have changed the state again; the others have then heard the newer one already.
      if (this.currentState === state) listener(state)
    }
    if (this.currentState !== state) return
    if (state === 'open') this.opening.endAll()
    if (state === 'unauthorized') this.opening.endAll(() => new TarnUnauthorizedError())
  }
}

function questionOf(tag: string, payload: unknown): Question {
  return { tag, payload: JSON.stringify(payload) ?? '{}' }
}
