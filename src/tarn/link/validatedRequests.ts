// Checks everything that the computer sends. Each request specifies the shape of its response.
import type { Stop } from '../clock'
import { list, readValue, reattachUnparsedData, type ShapeValidator } from '../shapes/shapes'
import type { DesktopRpcLink, LongRunningActionCallbacks, RpcRequestOptions } from './desktopRpcLink'
import { deliveryStatus, invalidResponseError, isTimeoutError, unreachableError } from './requestErrors'
import type { MakeTag, ReadTag, ReplaceTag, SetTag } from './requestTagKinds'

export interface RequestOptionsWithTimeout extends RpcRequestOptions {
  /** Defaults to 30000. */
  timeoutMs?: number
}

/**
 * Finds out whether a change was made although its response was lost. Returns what that response would have said, or
 * null if the change wasn't made.
 */
export type CheckOutcome<ResponseData> = (options: RequestOptionsWithTimeout) => Promise<ResponseData | null>

export interface RetryOptions<ResponseData> extends RequestOptionsWithTimeout {
  /**
   * Finds the item if an earlier attempt has already created it. Items from before `since`, a time on the computer's
   * clock, don't count.
   */
  checkOutcome?(since: number, options: RequestOptionsWithTimeout): Promise<ResponseData | null>
  /** Time of the first attempt. Set if this is a retry and the outcome of the first attempt is unknown. */
  firstAttemptAt?: number
}

/**
 * Reads the current state just before a request is sent. Fails with `ChangedOnComputerError` if the user saw a different
 * state.
 */
export type ThrowIfStateChanged = (options: SendTimeLimit) => Promise<void>
export type SendTimeLimit = Required<Pick<RequestOptionsWithTimeout, 'sendWithinMs'>>

/** The response of a request that can only succeed or fail. */
export type EmptyResponse = Record<never, never>
/** Shape of a response whose content nobody needs. */
export const done: ShapeValidator<EmptyResponse> = () => ({})
/** Result of a `CheckOutcome` if only success matters: `{}` if the change was made, null if not. */
export const doneIf = (isChangeApplied: boolean): EmptyResponse | null => (isChangeApplied ? {} : null)

/** The link as most modules see it: everything received over it is checked. */
export interface ValidatingRpcLink {
  /** Resolves with a response of the given shape. Rejects if nothing in the response is usable. */
  query<ResponseData>(
    tag: ReadTag,
    payload: object,
    shape: ShapeValidator<ResponseData>,
    options?: RequestOptionsWithTimeout,
  ): Promise<ResponseData>
  /**
   * Creates something, and sends the request again if the response is lost. Fails with `RequestOutcomeUnknownError` if
   * the computer stays unreachable. If the payload has no id that prevents duplicates, pass `checkOutcome`.
   */
  sendWithRetry<ResponseData>(
    tag: MakeTag,
    payload: object,
    shape: ShapeValidator<ResponseData>,
    options?: RetryOptions<ResponseData>,
  ): Promise<ResponseData>
  /**
   * Changes a setting or starts an action. The request is sent promptly or fails, and is never repeated. If the
   * response is lost, `checkOutcome` finds out whether the change was made. Pass null if the caller checks this itself.
   * With null, the request may wait for the link as long as `timeoutMs`, unless `options` contains `sendWithinMs`.
   */
  sendOnce<ResponseData>(
    tag: SetTag,
    payload: object,
    shape: ShapeValidator<ResponseData>,
    checkOutcome: CheckOutcome<ResponseData> | null,
    options?: RequestOptionsWithTimeout,
  ): Promise<ResponseData>
  /**
   * Like `sendOnce`, for requests that delete or replace something. `expectUnchanged` checks first that it is still
   * what the user saw. Pass null only if the phone has just created it, or if the computer checks this itself.
   */
  sendIfUnchanged<ResponseData>(
    tag: ReplaceTag,
    payload: object,
    shape: ShapeValidator<ResponseData>,
    checkOutcome: CheckOutcome<ResponseData> | null,
    expectUnchanged: ThrowIfStateChanged | null,
    options?: RequestOptionsWithTimeout,
  ): Promise<ResponseData>
  /**
   * Subscribes to a stream. If the computer ends the stream, `onRestart` is called, and then the stream is restarted.
   */
  openStream<Item>(
    tag: ReadTag,
    payload: object,
    shape: ShapeValidator<Item>,
    onItems: (items: readonly Item[]) => void,
    onRestart?: () => void,
  ): Stop
  /** Runs a long action that reports its progress. The request is sent at most once. */
  openStream<Item>(
    tag: SetTag,
    payload: object,
    shape: ShapeValidator<Item>,
    onItems: (items: readonly Item[]) => void,
    action: LongRunningActionCallbacks,
  ): Stop
}

const MAX_ATTEMPTS = 3
/**
 * `MAX_RECEIVE_MS` limits how long a slow connection may take to deliver all pending events. `MAX_OFFLINE_MS` limits
 * how long the request may wait for the link.
 */
const [MAX_RECEIVE_MS, MAX_OFFLINE_MS] = [300_000, 30_000]

/**
 * Requests data and checks the response. Invalid items are left out. If the whole response is unusable, this fails,
 * because an empty result would clear the screen. After a lost connection, the request is sent again.
 */
export async function query<ResponseData>(
  link: Pick<DesktopRpcLink, 'request'>,
  tag: ReadTag,
  payload: object,
  shape: ShapeValidator<ResponseData>,
  options?: RequestOptionsWithTimeout,
): Promise<ResponseData> {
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
 * Resolves once all events have arrived that the computer sent before this call. It sends a small request, because the
 * response arrives after these events.
 */
export async function receivePendingEvents(
  link: Pick<DesktopRpcLink, 'request'>,
  timeoutMs = MAX_RECEIVE_MS,
): Promise<void> {
  const limits = { timeoutMs, sendWithinMs: Math.min(timeoutMs, MAX_OFFLINE_MS) }
  await query(link, 'server.getEnvironment', {}, done, limits).catch(failure => {
    if (deliveryStatus(failure) !== 'refused') throw unreachableError()
  })
}

/**
 * Sends a request of any kind and checks its response. `requestTagKinds.ts` describes what the caller may do if the
 * response is lost.
 */
export async function sendRequest<ResponseData>(
  link: Pick<DesktopRpcLink, 'request'>,
  tag: ReadTag | MakeTag | SetTag | ReplaceTag,
  payload: object,
  shape: ShapeValidator<ResponseData>,
  { timeoutMs, ...options }: RequestOptionsWithTimeout = {},
): Promise<ResponseData> {
  const response = readValue(
    shape,
    await link.request(tag, reattachUnparsedData(payload), timeoutMs, options),
    tag,
  )
  if (response === null) throw invalidResponseError()
  return response
}

/** Subscribes to a stream of the computer, or runs a long action. Leaves out invalid items. */
export function openStream<Item>(
  link: Pick<DesktopRpcLink, 'stream'>,
  tag: ReadTag | SetTag,
  payload: object,
  shape: ShapeValidator<Item>,
  onItems: (items: readonly Item[]) => void,
  onRestartOrAction?: (() => void) | LongRunningActionCallbacks,
): Stop {
  const batch = list(shape)
  const onValues = (values: readonly unknown[]) => onItems(readValue(batch, values, tag) ?? [])
  return typeof onRestartOrAction === 'object'
    ? link.stream(tag, payload, onValues, onRestartOrAction)
    : link.stream(tag, payload, onValues, onRestartOrAction)
}
