// Streams that the app follows until it stops them. They resume by themselves: after a lost link at once, after
// the computer ended one with growing delays.
import type { Clock, Stop } from '../clock'
import type { Answers, Exchanges, Question } from './exchanges'

export const STREAM_RETRY_BASE_MS = 1000
export const STREAM_RETRY_MAX_MS = 10_000
/** After so many restarts without a single value, a stream rests until the link opens again. */
export const STREAM_MAX_RETRIES = 5

/** What was said in a chat, and the runs of all scheduled tasks, grow for years. */
const GROWING: ReadonlySet<string> = new Set(['orchestration.subscribeThread', 'automation.subscribe'])
/** A slow network brings so many letters in a second. */
const SHORT_LETTERS = 100_000
/** What is asked for at once may be answered in one message. */
const APART_MS = 100

export function streamRetryDelayMs(restarts: number): number {
  return Math.min(STREAM_RETRY_MAX_MS, STREAM_RETRY_BASE_MS * 2 ** Math.max(0, restarts))
}

interface Subscription {
  question: Question
  answers: Answers
  requestId: string | null
  /** Of the socket that fell silent. */
  behindId: string | null
  restarts: number
  stopRestart: Stop | null
  /** Letters of its longest message. */
  longest: number
}

export class Subscriptions {
  private readonly followed = new Set<Subscription>()
  private readonly clock: Clock
  private readonly exchanges: Exchanges
  private holds = 0

  constructor(clock: Clock, exchanges: Exchanges) {
    this.clock = clock
    this.exchanges = exchanges
  }

  follow(
    question: Question,
    onValues: (values: readonly unknown[]) => void,
    onRestart: (() => void) | undefined,
  ): Stop {
    const subscription: Subscription = {
      question,
      requestId: null,
      behindId: null,
      restarts: 0,
      stopRestart: null,
      longest: 0,
      answers: {
        values: values => {
          subscription.longest = Math.max(subscription.longest, this.exchanges.lettersHeard)
          if (values.length > 0) subscription.restarts = 0
          onValues(values)
        },
        exit: () => {
          subscription.requestId = null
          try {
            onRestart?.()
          } finally {
            this.restartLater(subscription)
          }
        },
        fail: (_, id) => {
          if (subscription.requestId === id) subscription.requestId = null
        },
      },
    }
    this.followed.add(subscription)
    this.subscribe(subscription)
    return () => {
      this.forget(subscription)
      if (subscription.requestId) this.exchanges.interrupt(subscription.requestId)
      if (subscription.behindId) this.exchanges.forget(subscription.behindId)
    }
  }

  /**
   * A new socket serves. `afresh` gives every stream its full number of restarts again. What was followed last comes first:
   * the chat that somebody looks at waits for no lists. Only what is long comes last: it takes a slow network half a minute,
   * and what waits for the lists would wait for it.
   */
  resume(afresh: boolean): void {
    for (const subscription of [...this.followed].reverse()) {
      if (afresh) subscription.restarts = 0
      if (subscription.requestId) continue
      if (isLong(subscription)) this.subscribeLater(subscription, APART_MS)
      else this.subscribe(subscription)
    }
  }

  /** Until then no long chat is asked for, nor thousands of runs: what the computer says meanwhile would come behind. */
  holdLongChats(until: Promise<unknown>): void {
    this.holds++
    const release = () => this.holds--
    until.then(release, release)
  }

  /** The link is gone: no restart may fire before the next one serves. */
  pause(): void {
    for (const subscription of this.followed) subscription.stopRestart?.()
  }

  /** Every stream is asked for anew over the next socket; what the silent one still says may come first. */
  leaveBehind(): void {
    this.pause()
    for (const subscription of this.followed) {
      subscription.behindId = subscription.requestId
      subscription.requestId = null
    }
  }

  /** Whether a stream that was left behind is still to be asked for anew. One that rests is not. */
  get asksLater(): boolean {
    return [...this.followed].some(
      ({ behindId, requestId, restarts }) =>
        behindId && !requestId && restarts < STREAM_MAX_RETRIES && this.exchanges.isComingBehind(behindId),
    )
  }

  /** Follows on over the socket that had fallen silent. */
  takeBack(): void {
    this.pause()
    for (const subscription of this.followed) {
      const { behindId } = subscription
      subscription.behindId = null
      subscription.requestId = behindId && this.exchanges.isRunning(behindId) ? behindId : null
    }
    this.resume(false)
  }

  forgetTag(tag: string): void {
    for (const subscription of this.followed) {
      if (subscription.question.tag === tag) this.forget(subscription)
    }
  }

  forgetAll(): void {
    for (const subscription of this.followed) this.forget(subscription)
  }

  private forget(subscription: Subscription): void {
    this.followed.delete(subscription)
    subscription.stopRestart?.()
  }

  private subscribe(subscription: Subscription): void {
    subscription.stopRestart?.()
    subscription.requestId = this.exchanges.begin(subscription.question, subscription.answers)
  }

  private restartLater(subscription: Subscription): void {
    if (!this.followed.has(subscription) || subscription.restarts >= STREAM_MAX_RETRIES) return
    this.subscribeLater(subscription, streamRetryDelayMs(subscription.restarts++))
  }

  private subscribeLater(subscription: Subscription, delay: number): void {
    subscription.stopRestart?.()
    subscription.stopRestart = this.clock.after(delay, () => {
      if (this.holds > 0 && isLong(subscription)) this.subscribeLater(subscription, APART_MS)
      else this.subscribe(subscription)
    })
  }
}

const isLong = ({ question, longest }: Subscription) => GROWING.has(question.tag) && longest > SHORT_LETTERS
