// The app's connection to its computer. It combines the modules next to this file: a socket that reconnects by itself,
// requests and their responses, streams that resume, and limits for concurrent requests.
import type { Stop } from '../clock'
import { ListenerSet } from '../listeners'
import { classifyWsRequest } from './concurrentRequestLimits'
import type {
  DesktopRpcLink,
  LinkCredentials,
  LinkState,
  RpcRequestOptions,
  WakeKind,
} from './desktopRpcLink'
import { PendingRequests, type SerializedRequest } from './pendingRequests'
import type { HttpAndSocketClient } from './platformNetwork'
import { ReconnectingSocket } from './reconnectingSocket'
import {
  connectionClosedError,
  outdatedDesktopAppError,
  TarnUnauthorizedError,
  unreachableError,
} from './requestErrors'
import { RequestLimiter } from './requestLimiter'
import { requestOnce, withRetries } from './requestOnce'
import { MAX_SEND_DELAY_MS } from './requestTagKinds'
import { runAction } from './runAction'
import { StreamSubscriptions } from './streamSubscriptions'
import { WaitQueue } from './waitQueue'

const REQUEST_TIMEOUT_MS = 30_000
/**
 * After this time without a message, the link counts as silent. A ping is answered every five seconds, and a slow
 * network needs a little longer.
 */
const SILENT_AFTER_MS = 6000

export class TarnLink implements DesktopRpcLink {
  private isDisposed = false
  private everOpened = false
  connection = { since: 0 }
  private silentConnection = this.connection
  private readonly listeners = new Set<(state: LinkState) => void>()
  private readonly newConnectionListeners = new ListenerSet()
  private readonly resumedConnectionListeners = new ListenerSet()
  private readonly network: HttpAndSocketClient
  /**
   * Requests that wait until the link is open. If it is open but may be dead, they wait for the next message from the
   * computer.
   */
  private readonly connectionWaits: WaitQueue
  /** Requests that wait before their next attempt. */
  private readonly retryDelays: WaitQueue
  private readonly requestLimiter: RequestLimiter
  private readonly pendingRequests: PendingRequests
  private readonly subscriptions: StreamSubscriptions
  private readonly socket: ReconnectingSocket

  /** Starts connecting at once. */
  constructor(network: HttpAndSocketClient, credentials: LinkCredentials) {
    const { clock } = network
    this.network = network
    this.connectionWaits = new WaitQueue(clock)
    this.retryDelays = new WaitQueue(clock)
    this.requestLimiter = new RequestLimiter(clock)
    this.pendingRequests = new PendingRequests(
      frame => this.socket.send(frame),
      tag => this.subscriptions.pauseUnsupportedStreams(tag),
    )
    this.subscriptions = new StreamSubscriptions(clock, this.pendingRequests)
    this.socket = new ReconnectingSocket(network, credentials, {
      stateChanged: state => this.notifyStateListeners(state),
      received: text => {
        this.pendingRequests.receive(text)
        this.connectionWaits.releaseAll()
      },
      disconnected: () => {
        this.subscriptions.cancelScheduledRestarts()
        this.pendingRequests.failRequestsOfClosedSocket('running')
      },
      suspended: () => {
        this.silentConnection = this.connection
        this.subscriptions.suspendAllStreams()
        this.pendingRequests.suspendRunningRequests()
      },
      resumed: () => {
        this.connection = this.silentConnection
        this.pendingRequests.resumeSuspendedRequests()
        this.subscriptions.resumeSuspendedStreams()
        this.resumedConnectionListeners.notify()
      },
      silentSocketClosed: () => this.pendingRequests.failRequestsOfClosedSocket('behind'),
      isLargeResponsePending: () => this.pendingRequests.isLargeResponsePending,
      hasStreamsToRestart: () => this.subscriptions.hasStreamsToRestart,
      connected: how => {
        this.connection = { since: network.clock.now() }
        this.subscriptions.subscribeAllOverNewConnection(how === 'after a gap')
        this.newConnectionListeners.notify()
        this.connectionWaits.releaseAll()
      },
    })
  }

  get currentState(): LinkState {
    return this.socket.state
  }

  get hasEverOpened(): boolean {
    return this.everOpened
  }

  get isDesktopAppOutdated(): boolean {
    return this.socket.isDesktopAppOutdated
  }

  hasCapability(capability: string): boolean {
    return this.socket.negotiateReply?.capabilities.has(capability) ?? false
  }

  get isComputerUnresponsive(): boolean {
    return this.currentState === 'open' && this.socket.msSinceLastMessage > SILENT_AFTER_MS
  }

  onState(listener: (newState: LinkState) => void): Stop {
    this.listeners.add(listener)
    return () => {
      this.listeners.delete(listener)
    }
  }

  onNewConnection(listener: () => void): Stop {
    return this.newConnectionListeners.add(listener)
  }

  onConnectionResumed(listener: () => void): Stop {
    return this.resumedConnectionListeners.add(listener)
  }

  async request(
    tag: string,
    payload: unknown = {},
    timeoutMs: number = REQUEST_TIMEOUT_MS,
    { priority = 'foreground', sendNowOrFail = false, sendWithinMs, isWanted }: RpcRequestOptions = {},
  ): Promise<unknown> {
    const serialized = serializeRequest(tag, payload)
    const { clock } = this.network
    if (sendNowOrFail) return requestOnce(this.pendingRequests, clock, serialized, timeoutMs)
    const deadlineTimestamp =
      sendWithinMs === undefined
        ? Number.POSITIVE_INFINITY
        : this.connectAndGetDeadlineTimestamp(sendWithinMs)
    const waitMs = sendWithinMs ?? timeoutMs
    const attempt = async () => {
      await (sendWithinMs === undefined ? this.ready(waitMs) : this.waitUntilReadyToSend(deadlineTimestamp))
      if (isWanted?.() === false) throw unreachableError()
      return requestOnce(this.pendingRequests, clock, serialized, timeoutMs)
    }
    return withRetries(
      () => this.requestLimiter.withClassPermit(classifyWsRequest(tag), priority, waitMs, attempt),
      ms => this.retryDelays.waitForRelease(ms),
      ms => clock.now() + ms <= deadlineTimestamp,
    )
  }

  readonly stream: DesktopRpcLink['stream'] = (tag, payload, onValues, onRestartOrAction) => {
    const serialized = serializeRequest(tag, payload)
    if (typeof onRestartOrAction === 'object') {
      const ready = this.waitUntilReadyToSend(this.connectAndGetDeadlineTimestamp(MAX_SEND_DELAY_MS))
      return runAction(this.pendingRequests, ready, serialized, onValues, onRestartOrAction)
    }
    return this.isDisposed ? () => {} : this.subscriptions.start(serialized, onValues, onRestartOrAction)
  }

  retryPausedStreams(tag: string): void {
    this.subscriptions.retryPausedStreams(tag)
  }

  deferLargeStreams(until: Promise<unknown>): void {
    this.subscriptions.deferLargeStreams(until)
  }

  /** Resolves once the link is open. */
  async ready(timeoutMs: number): Promise<void> {
    if (this.isDisposed) throw connectionClosedError()
    if (this.currentState === 'unauthorized') throw new TarnUnauthorizedError()
    if (this.currentState !== 'open') await this.waitUntilReachable(timeoutMs)
  }

  /**
   * Returns the latest time at which the request may be sent. A timer wouldn't work, because timers don't run while the
   * phone sleeps.
   */
  private connectAndGetDeadlineTimestamp(sendWithinMs: number): number {
    // The user is waiting, so connect now instead of after the retry delay.
    if (this.currentState === 'offline') this.socket.reconnectIfNeeded('short')
    return this.network.clock.now() + sendWithinMs
  }

  /**
   * Waits until the link is known to reach the computer. Used for requests that must not be repeated if their response
   * is lost.
   */
  private async waitUntilReadyToSend(deadlineTimestamp: number): Promise<void> {
    const { clock } = this.network
    await this.ready(deadlineTimestamp - clock.now())
    // After a sleep, the old socket may be dead.
    if (this.socket.isPossiblyDead) await this.waitUntilReachable(deadlineTimestamp - clock.now())
    if (clock.now() > deadlineTimestamp) throw unreachableError()
  }

  private waitUntilReachable(timeoutMs: number): Promise<void> {
    return this.connectionWaits.waitForRelease(timeoutMs, () =>
      this.isDesktopAppOutdated ? outdatedDesktopAppError() : unreachableError(),
    )
  }

  wake(interruption: WakeKind = 'short'): void {
    // Restart streams that are paused because the computer ended them too often. The user must not see their outdated
    // values.
    if (this.currentState === 'open') this.subscriptions.resubscribeAll(true)
    this.socket.reconnectIfNeeded(interruption)
  }

  dispose(): void {
    if (this.isDisposed) return
    this.isDisposed = true
    this.socket.dispose()
    this.requestLimiter.rejectWaitingRequests()
    this.subscriptions.removeAllStreams()
    this.pendingRequests.failAllRequests(connectionClosedError)
    this.retryDelays.releaseAll(connectionClosedError)
    // These requests were never sent, so the callers may send them again.
    this.connectionWaits.releaseAll(unreachableError)
  }

  private notifyStateListeners(state: LinkState): void {
    if (state === 'open') this.everOpened = true
    for (const listener of this.listeners) {
      // A listener may have changed the state again. That change has already been reported to all listeners, so skip
      // the old state.
      if (this.currentState === state) listener(state)
    }
    if (this.currentState !== state) return
    if (state === 'open') this.connectionWaits.releaseAll()
    if (state === 'unauthorized') this.connectionWaits.releaseAll(() => new TarnUnauthorizedError())
  }
}

function serializeRequest(tag: string, payload: unknown): SerializedRequest {
  return { tag, payload: JSON.stringify(payload) ?? '{}' }
}
