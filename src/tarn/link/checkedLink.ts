// What the computer answers comes in here, and nowhere else: every question names the shape of its answer.
import type { Stop } from '../clock'
import { list, readValue, restoreUnparsed, type Shape } from '../shapes/shapes'
import type { DesktopLink, LongActionCallbacks, RequestOptions } from './desktopLink'
import { deliveryStatus, invalidResponseError, isTimeoutError, unreachableError } from './failures'
import type { MakeTag, ReadTag, ReplaceTag, SetTag } from './requestKinds'

export interface RequestOptionsWithTimeout extends RequestOptions {
  /** 30000 when left out. */
  timeoutMs?: number
}

/**
 * How things stand, for a request whose answer was lost: as that answer would say it, or null when it isn't as wished.
 */
export type CheckOutcome<Answer> = (options: RequestOptionsWithTimeout) => Promise<Answer | null>

export interface RetryOptions<Answer> extends RequestOptionsWithTimeout {
  /** Gives what was made after that moment of the computer's clock. */
  look?(since: number, options: RequestOptionsWithTimeout): Promise<Answer | null>
  /** When the same was asked for first, if nobody knows what became of it. */
  askedAt?: number
}

/** Reads how things stand just before something goes, and fails with `ChangedSince` where the user saw them otherwise. */
export type ExpectUnchanged = (options: SendTimeLimit) => Promise<void>
export type SendTimeLimit = Required<Pick<RequestOptionsWithTimeout, 'sendWithinMs'>>

/** Whether it worked is all that there is to know. */
export type EmptyResponse = Record<never, never>
/** For an answer that nobody reads. */
export const done: Shape<EmptyResponse> = () => ({})
/** What a look gives where nobody reads the answer. */
export const doneIf = (condition: boolean): EmptyResponse | null => (condition ? {} : null)

/** The link as those know it who are lent it: nothing comes over it unchecked. */
export interface ResponseCheckingLink {
  /** The answer has the shape; it fails when nothing of it can be used. */
  query<Answer>(
    tag: ReadTag,
    payload: object,
    shape: Shape<Answer>,
    options?: RequestOptionsWithTimeout,
  ): Promise<Answer>
  /**
   * For what is new. When the answer is lost, it is asked for again, and fails with `Unconfirmed` only when the computer
   * stays away. Where the payload has no id under which it can't be there twice, `look` tells first whether it is there.
   */
  sendWithRetry<Answer>(
    tag: MakeTag,
    payload: object,
    shape: Shape<Answer>,
    options?: RetryOptions<Answer>,
  ): Promise<Answer>
  /**
   * For what is to be otherwise from now on. It leaves at once or fails, and is never sent again: after a lost answer
   * `look` finds out whether it was done. Null for whoever looks himself.
   */
  sendOnce<Answer>(
    tag: SetTag,
    payload: object,
    shape: Shape<Answer>,
    checkOutcome: CheckOutcome<Answer> | null,
    options?: RequestOptionsWithTimeout,
  ): Promise<Answer>
  /**
   * The same for what deletes something or takes its place. `expectUnchanged` is null only where the phone has just made it, or
   * the request says itself what was seen and the computer compares.
   */
  sendIfUnchanged<Answer>(
    tag: ReplaceTag,
    payload: object,
    shape: Shape<Answer>,
    checkOutcome: CheckOutcome<Answer> | null,
    expectUnchanged: ExpectUnchanged | null,
    options?: RequestOptionsWithTimeout,
  ): Promise<Answer>
  /** `after` is as in `DesktopLink.stream`. */
  openStream<Item>(
    tag: ReadTag,
    payload: object,
    shape: Shape<Item>,
    onItems: (items: readonly Item[]) => void,
    onRestart?: () => void,
  ): Stop
  /** A long action that reports as it goes. It is sent at most once. */
  openStream<Item>(
    tag: SetTag,
    payload: object,
    shape: Shape<Item>,
    onItems: (items: readonly Item[]) => void,
    end: LongActionCallbacks,
  ): Stop
}

const MAX_ATTEMPTS = 3
/** So long a slow connection may take to bring all that was said, and so long it may be away. */
const [MAX_RECEIVE_MS, MAX_OFFLINE_MS] = [300_000, 30_000]

/**
 * Fails when the answer as a whole can't be used: taken for an empty one, it would clear what screens show. What is
 * odd inside of it is left out. When the link breaks under a question, it is asked again over the next one.
 */
export async function query<Answer>(
  link: Pick<DesktopLink, 'request'>,
  tag: ReadTag,
  payload: object,
  shape: Shape<Answer>,
  options?: RequestOptionsWithTimeout,
): Promise<Answer> {
  for (let attempts = 1; ; attempts++) {
    try {
      return await sendRequest(link, tag, payload, shape, options)
    } catch (failure) {
      if (attempts === MAX_ATTEMPTS || deliveryStatus(failure) !== 'unsure' || isTimeoutError(failure))
        throw failure
    }
  }
}

/**
 * Resolves once all is here that the computer has said until now: it comes before any answer. What is still missing then is
 * not on its way, and has to be asked for.
 */
export async function receivePendingEvents(
  link: Pick<DesktopLink, 'request'>,
  timeoutMs = MAX_RECEIVE_MS,
): Promise<void> {
  const limits = { timeoutMs, sendWithinMs: Math.min(timeoutMs, MAX_OFFLINE_MS) }
  await query(link, 'server.getEnvironment', {}, done, limits).catch(failure => {
    if (deliveryStatus(failure) !== 'refused') throw unreachableError()
  })
}

/** The same for a change. Whoever sends one minds by its kind what may be done when the answer is lost. */
export async function sendRequest<Answer>(
  link: Pick<DesktopLink, 'request'>,
  tag: ReadTag | MakeTag | SetTag | ReplaceTag,
  payload: object,
  shape: Shape<Answer>,
  { timeoutMs, ...options }: RequestOptionsWithTimeout = {},
): Promise<Answer> {
  const response = readValue(
    shape,
    await link.request(tag, restoreUnparsed(payload), timeoutMs, options),
    tag,
  )
  if (response === null) throw invalidResponseError()
  return response
}

/** Follows a stream of the computer. Items that can't be used are left out. `after` is as in `DesktopLink.stream`. */
export function openStream<Item>(
  link: Pick<DesktopLink, 'stream'>,
  tag: ReadTag | SetTag,
  payload: object,
  shape: Shape<Item>,
  onItems: (items: readonly Item[]) => void,
  after?: (() => void) | LongActionCallbacks,
): Stop {
  const batch = list(shape)
  const onValues = (values: readonly unknown[]) => onItems(readValue(batch, values, tag) ?? [])
  return typeof after === 'object'
    ? link.stream(tag, payload, onValues, after)
    : link.stream(tag, payload, onValues, after)
}
