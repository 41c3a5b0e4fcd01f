// Streams that the app follows until it stops them. They resume by themselves: after a lost link at once, after
// the computer ended one with growing delays.
import type { Clock, Stop } from '../clock'
import type { PendingRequests, ResponseCallbacks, SerializedRequest } from './pendingRequests'

export const STREAM_RETRY_BASE_MS = 1000
export const STREAM_RETRY_MAX_MS = 10_000
/** After so many restarts without a single value, a stream rests until the link opens again. */
export const STREAM_MAX_RETRIES = 5

/** What was said in a chat, and the runs of all scheduled tasks, grow for years. */
const GROWING_STREAMS: ReadonlySet<string> = new Set([
  'orchestration.subscribeThread',
  'automation.subscribe',
])
/** A slow network brings so many letters in a second. */
const LONG_MESSAGE_CHARS = 100_000
/** What is asked for at once may be answered in one message. */
const LONG_STREAM_DELAY_MS = 100

export function streamRetryDelayMs(restartCount: number): number {
  return Math.min(STREAM_RETRY_MAX_MS, STREAM_RETRY_BASE_MS * 2 ** Math.max(0, restartCount))
}

interface Subscription {
  request: SerializedRequest
  callbacks: ResponseCallbacks
  requestId: string | null
  /** Of the socket that fell silent. */
  suspendedRequestId: string | null
  restarts: number
  stopRestart: Stop | null
  /** Letters of its longest message. */
  longestMessageChars: number
}

export class StreamSubscriptions {
  private readonly active = new Set<Subscription>()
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
    this.active.add(subscription)
    this.subscribe(subscription)
    return () => {
      this.removeSubscription(subscription)
      if (subscription.requestId) this.pendingRequests.interruptRequest(subscription.requestId)
      if (subscription.suspendedRequestId)
        this.pendingRequests.discardRequest(subscription.suspendedRequestId)
    }
  }

  /**
   * A new socket serves. `shouldResetRestarts` gives every stream its full number of restarts again. What was followed last comes first:
   * the chat that somebody looks at waits for no lists. Only what is long comes last: it takes a slow network half a minute,
   * and what waits for the lists would wait for it.
   */
  resubscribeAll(shouldResetRestarts: boolean): void {
    for (const subscription of [...this.active].reverse()) {
      if (shouldResetRestarts) subscription.restarts = 0
      if (subscription.requestId) continue
      if (isLong(subscription)) this.subscribeAfterDelay(subscription, LONG_STREAM_DELAY_MS)
      else this.subscribe(subscription)
    }
  }

  /** Until then no long chat is asked for, nor thousands of runs: what the computer says meanwhile would come behind. */
  deferLongStreams(until: Promise<unknown>): void {
    this.deferrals++
    const release = () => this.deferrals--
    until.then(release, release)
  }

  /** The link is gone: no restart may fire before the next one serves. */
  cancelScheduledRestarts(): void {
    for (const subscription of this.active) subscription.stopRestart?.()
  }

  /** Every stream is asked for anew over the next socket; what the silent one still says may come first. */
  suspendAllStreams(): void {
    this.cancelScheduledRestarts()
    for (const subscription of this.active) {
      subscription.suspendedRequestId = subscription.requestId
      subscription.requestId = null
    }
  }

  /** Whether a stream that was left behind is still to be asked for anew. One that rests is not. */
  get hasStreamsToRestart(): boolean {
    return [...this.active].some(
      ({ suspendedRequestId, requestId, restarts }) =>
        suspendedRequestId &&
        !requestId &&
        restarts < STREAM_MAX_RETRIES &&
        this.pendingRequests.isSuspendedWithoutValues(suspendedRequestId),
    )
  }

  /** Follows on over the socket that had fallen silent. */
  resumeSuspendedStreams(): void {
    this.cancelScheduledRestarts()
    for (const subscription of this.active) {
      const { suspendedRequestId } = subscription
      subscription.suspendedRequestId = null
      subscription.requestId =
        suspendedRequestId && this.pendingRequests.isRequestRunning(suspendedRequestId)
          ? suspendedRequestId
          : null
    }
    this.resubscribeAll(false)
  }

  removeStreamsWithTag(tag: string): void {
    for (const subscription of this.active) {
      if (subscription.request.tag === tag) this.removeSubscription(subscription)
    }
  }

  removeAllStreams(): void {
    for (const subscription of this.active) this.removeSubscription(subscription)
  }

  private removeSubscription(subscription: Subscription): void {
    this.active.delete(subscription)
    subscription.stopRestart?.()
  }

  private subscribe(subscription: Subscription): void {
    subscription.stopRestart?.()
    subscription.requestId = this.pendingRequests.sendRequest(subscription.request, subscription.callbacks)
  }

  private restartAfterBackoff(subscription: Subscription): void {
    if (!this.active.has(subscription) || subscription.restarts >= STREAM_MAX_RETRIES) return
    this.subscribeAfterDelay(subscription, streamRetryDelayMs(subscription.restarts++))
  }

  private subscribeAfterDelay(subscription: Subscription, delay: number): void {
    subscription.stopRestart?.()
    subscription.stopRestart = this.clock.after(delay, () => {
      if (this.deferrals > 0 && isLong(subscription))
        this.subscribeAfterDelay(subscription, LONG_STREAM_DELAY_MS)
      else this.subscribe(subscription)
    })
  }
}

const isLong = ({ request, longestMessageChars }: Subscription) =>
  GROWING_STREAMS.has(request.tag) && longestMessageChars > LONG_MESSAGE_CHARS
