// Streams that stay subscribed until the app stops them. They restart by themselves: at once after a lost connection,
// and after growing delays if the computer ended them.
import type { Clock, Stop } from '../clock'
import type { PendingRequests, ResponseCallbacks, SerializedRequest } from './pendingRequests'

export const STREAM_RETRY_BASE_MS = 1000
export const STREAM_RETRY_MAX_MS = 10_000
/**
 * After this many restarts without a value, a stream pauses until the link opens again or `retryPausedStreams` is
 * called.
 */
export const STREAM_MAX_RETRIES = 5

/** Streams whose first message grows for years: the messages of a chat, and the runs of all scheduled tasks. */
const GROWING_STREAMS: ReadonlySet<string> = new Set([
  'orchestration.subscribeThread',
  'automation.subscribe',
])
/**
 * A growing stream counts as large if one of its messages had more characters than this. A slow network delivers about
 * this many characters per second.
 */
const LARGE_MESSAGE_CHARS = 100_000
/**
 * Delay before a large stream is requested. Otherwise, the computer may send it in one message with small streams,
 * which would then arrive late, too.
 */
const LARGE_STREAM_DELAY_MS = 100

export function streamRetryDelayMs(restartCount: number): number {
  return Math.min(STREAM_RETRY_MAX_MS, STREAM_RETRY_BASE_MS * 2 ** Math.max(0, restartCount))
}

interface Subscription {
  request: SerializedRequest
  callbacks: ResponseCallbacks
  requestId: string | null
  /** Id of the request that was sent over the silent socket. */
  suspendedRequestId: string | null
  /** Number of restarts since the last value. */
  restarts: number
  stopRestart: Stop | null
  /** Whether the computer's version of Tarn doesn't know this stream. It isn't requested again over this connection. */
  isUnsupported: boolean
  /** Length of the longest message so far, in characters. */
  longestMessageChars: number
}

export class StreamSubscriptions {
  private readonly subscriptions = new Set<Subscription>()
  private readonly clock: Clock
  private readonly pendingRequests: PendingRequests
  private deferrals = 0

  constructor(clock: Clock, pendingRequests: PendingRequests) {
    this.clock = clock
    this.pendingRequests = pendingRequests
  }

  start(
    request: SerializedRequest,
    onValues: (values: readonly unknown[]) => void,
    onRestart: (() => void) | undefined,
  ): Stop {
    const subscription: Subscription = {
      request,
      requestId: null,
      suspendedRequestId: null,
      restarts: 0,
      stopRestart: null,
      isUnsupported: false,
      longestMessageChars: 0,
      callbacks: {
        onValues: values => {
          subscription.longestMessageChars = Math.max(
            subscription.longestMessageChars,
            this.pendingRequests.lastMessageChars,
          )
          if (values.length > 0) subscription.restarts = 0
          onValues(values)
        },
        onExit: () => {
          subscription.requestId = null
          try {
            onRestart?.()
          } finally {
            this.restartAfterBackoff(subscription)
          }
        },
        onFailure: (_, id) => {
          if (subscription.requestId === id) subscription.requestId = null
        },
      },
    }
    this.subscriptions.add(subscription)
    this.subscribe(subscription)
    return () => {
      this.removeSubscription(subscription)
      if (subscription.requestId) this.pendingRequests.cancelRequest(subscription.requestId)
      if (subscription.suspendedRequestId)
        this.pendingRequests.discardRequest(subscription.suspendedRequestId)
    }
  }

  /**
   * Called when a new socket is in use. Requests all streams, even those that the computer didn't know before, because
   * Tarn may have been updated there.
   */
  subscribeAllOverNewConnection(shouldResetRestarts: boolean): void {
    for (const subscription of this.subscriptions) subscription.isUnsupported = false
    this.resubscribeAll(shouldResetRestarts)
  }

  /**
   * Requests all streams that aren't running, for example after the app has returned to the foreground. The newest go
   * first, because they belong to the current screen, and large ones go last. `shouldResetRestarts` lets streams
   * restart `STREAM_MAX_RETRIES` times again.
   */
  resubscribeAll(shouldResetRestarts: boolean): void {
    for (const subscription of [...this.subscriptions].reverse()) {
      if (shouldResetRestarts) subscription.restarts = 0
      if (subscription.requestId || subscription.isUnsupported) continue
      if (isLarge(subscription)) this.subscribeAfterDelay(subscription, LARGE_STREAM_DELAY_MS)
      else this.subscribe(subscription)
    }
  }

  /**
   * If a stream with this tag is paused, requests all streams that aren't running, without waiting for the link to open
   * again: the others have usually paused for the same reason. They may then restart `STREAM_MAX_RETRIES` times again,
   * with the same growing delays. So frequent calls don't cause frequent requests.
   */
  retryPausedStreams(tag: string): void {
    const isPaused = [...this.subscriptions].some(
      ({ request, requestId, restarts }) =>
        request.tag === tag && !requestId && restarts >= STREAM_MAX_RETRIES,
    )
    if (isPaused) this.resubscribeAll(true)
  }

  /** Delays requests for large streams until the promise settles, so that other data doesn't have to wait for them. */
  deferLargeStreams(until: Promise<unknown>): void {
    this.deferrals++
    const release = () => this.deferrals--
    until.then(release, release)
  }

  /** Called when the connection is lost. No stream may restart before the next connection is open. */
  cancelScheduledRestarts(): void {
    for (const subscription of this.subscriptions) subscription.stopRestart?.()
  }

  /**
   * Called when the socket has fallen silent. Every stream is requested again over the next socket, but the silent
   * socket may still deliver first.
   */
  suspendAllStreams(): void {
    this.cancelScheduledRestarts()
    for (const subscription of this.subscriptions) {
      subscription.suspendedRequestId = subscription.requestId
      subscription.requestId = null
    }
  }

  /** Whether a stream of the silent socket still has to be requested again. Paused streams don't count. */
  get hasStreamsToRestart(): boolean {
    return [...this.subscriptions].some(
      ({ suspendedRequestId, requestId, restarts }) =>
        suspendedRequestId &&
        !requestId &&
        restarts < STREAM_MAX_RETRIES &&
        this.pendingRequests.isUnansweredOnSilentSocket(suspendedRequestId),
    )
  }

  /** Called when the socket that had fallen silent is used again. Its streams continue where they were. */
  resumeSuspendedStreams(): void {
    this.cancelScheduledRestarts()
    for (const subscription of this.subscriptions) {
      const { suspendedRequestId } = subscription
      subscription.suspendedRequestId = null
      subscription.requestId =
        suspendedRequestId && this.pendingRequests.isRequestRunning(suspendedRequestId)
          ? suspendedRequestId
          : null
    }
    this.resubscribeAll(false)
  }

  /** Called when the computer doesn't know this tag. */
  pauseUnsupportedStreams(tag: string): void {
    for (const subscription of this.subscriptions) {
      if (subscription.request.tag !== tag) continue
      subscription.isUnsupported = true
      subscription.stopRestart?.()
    }
  }

  removeAllStreams(): void {
    for (const subscription of this.subscriptions) this.removeSubscription(subscription)
  }

  private removeSubscription(subscription: Subscription): void {
    this.subscriptions.delete(subscription)
    subscription.stopRestart?.()
  }

  private subscribe(subscription: Subscription): void {
    subscription.stopRestart?.()
    subscription.requestId = this.pendingRequests.sendAndGetRequestId(
      subscription.request,
      subscription.callbacks,
    )
  }

  private restartAfterBackoff(subscription: Subscription): void {
    if (!this.subscriptions.has(subscription) || subscription.restarts >= STREAM_MAX_RETRIES) return
    this.subscribeAfterDelay(subscription, streamRetryDelayMs(subscription.restarts++))
  }

  private subscribeAfterDelay(subscription: Subscription, delay: number): void {
    subscription.stopRestart?.()
    subscription.stopRestart = this.clock.after(delay, () => {
      if (this.deferrals > 0 && isLarge(subscription))
        this.subscribeAfterDelay(subscription, LARGE_STREAM_DELAY_MS)
      else this.subscribe(subscription)
    })
  }
}

const isLarge = ({ request, longestMessageChars }: Subscription) =>
  GROWING_STREAMS.has(request.tag) && longestMessageChars > LARGE_MESSAGE_CHARS
