// Errors of requests to the computer. Their fields say what happened to the request. Their messages are written for the
// user.
import { type TextKey, t } from '@/i18n'
import { UPDATE_TARN } from '@/i18n/failures/knownFailureMessages'
import { UserFacingError } from '@/i18n/failures/userFacingError'

/**
 * What is known about a failed request:
 * - "not sent": it never left the phone, or the computer was too busy for it.
 * - "unsure": it may or may not have arrived.
 * - "refused": the computer responded with an error.
 */
export type DeliveryStatus = 'not sent' | 'unsure' | 'refused'

interface FailureDetails {
  /** Defaults to "refused". */
  delivery?: DeliveryStatus
  retryAfterMs?: number
}

export class TarnRpcError extends UserFacingError {
  override name = 'TarnRpcError'
  readonly code: string | undefined
  readonly delivery: DeliveryStatus
  /** Set if the same request may be sent again after this many milliseconds. */
  readonly retryAfterMs: number | undefined

  /** Users may see the message. If the app itself has written it, it needs a Chinese translation. */
  constructor(
    message: string | TextKey,
    code?: string,
    { delivery = 'refused', retryAfterMs }: FailureDetails = {},
  ) {
    super(message)
    this.code = code
    this.delivery = delivery
    this.retryAfterMs = retryAfterMs
  }
}

/** An error that the computer sent. Users see its message only if the app has no text of its own for it. */
export class ComputerReportedError extends TarnRpcError {
  override readonly isMessageWrittenByApp = false
}

/**
 * The computer stopped responding after a change was requested. The change may have been made, so the app must not
 * report it as failed.
 */
export class RequestOutcomeUnknownError extends TarnRpcError {
  override name = 'Unconfirmed'
  override readonly title = 'Not confirmed yet'

  constructor(
    message: string = t(
      'Your computer hasn’t responded yet, but this may have gone through. Check again when your computer is back online.',
    ),
  ) {
    super(message, undefined, { delivery: 'unsure' })
  }
}

/** The connection was lost, and the change was not made on the computer. The user has to request it again. */
export class ActionNotPerformedError extends TarnRpcError {
  override name = 'NotDone'

  constructor() {
    super(t('The connection was lost before this could be done. Try again.'), undefined, {
      delivery: 'not sent',
    })
  }
}

/** The first step of a change was made, but the next one wasn't. The message tells the user what is done. */
export class PartialFailureError extends TarnRpcError {
  override name = 'HalfDone'
  override readonly title = 'Some changes weren’t saved'

  constructor(text: TextKey) {
    super(t(text))
  }
}

/** The computer no longer accepts this phone's pairing. */
export class TarnUnauthorizedError extends TarnRpcError {
  override name = 'TarnUnauthorizedError'

  constructor() {
    super('This phone is no longer paired with Tarn. Sign in again with a new code.', 'UNAUTHORIZED')
  }
}

/** The chat no longer accepts messages. */
export class ChatGoneError extends TarnRpcError {
  override name = 'ChatGone'

  constructor(text: TextKey = 'This chat is no longer on your computer. Your text is now under “New chat”.') {
    super(text)
  }
}

/** The chat was archived before the message was sent. An agent in an archived chat would work unnoticed. */
export class ChatArchivedError extends ChatGoneError {
  override name = 'ChatArchived'

  constructor() {
    super('This chat was archived before your message was sent. Your text is now under “New chat”.')
  }
}

/** The Tarnbot was deleted or archived. */
export class TarnbotGoneError extends TarnRpcError {
  override name = 'TarnbotGone'
  /** The chat of an archived Tarnbot, in which its agent may still be working. */
  readonly archivedThreadId: string | undefined

  constructor(archivedThreadId?: string | null) {
    super('This Tarnbot is no longer on your computer.')
    this.archivedThreadId = archivedThreadId ?? undefined
  }
}

/** The project was deleted, on the computer or from another phone. */
export class ProjectGoneError extends TarnRpcError {
  override name = 'ProjectGone'

  constructor() {
    super('This project is no longer on your computer.', NOT_FOUND_CODE)
  }
}

/** The folder of the worktree was deleted on the computer. */
export class WorktreeGoneError extends TarnRpcError {
  override name = 'CopyGone'

  constructor() {
    super('This copy of the project is no longer on your computer.', NOT_FOUND_CODE)
  }
}

/** Error code: the computer's version of Tarn doesn't support the request. */
export const UNSUPPORTED = 'UNSUPPORTED'
/** Error code: the connection failed because the computer's version of Tarn is too old for this app. */
export const UPDATE_REQUIRED_CODE = 'UPDATE'
/** Error code: the response was invalid. It doesn't show whether the request succeeded. */
export const INVALID_RESPONSE_CODE = 'SENSELESS'
/** Error code: the computer didn't respond in time. */
const TIMEOUT_CODE = 'LATE'
/** Error code: the computer doesn't have the chat, file or folder. A new chat may not have reached it yet. */
export const NOT_FOUND_CODE = 'MISSING'
export { UPDATE_TARN }

export const unreachableError = () =>
  new TarnRpcError("Can't reach Tarn on your computer.", undefined, { delivery: 'not sent' })
export const outdatedDesktopAppError = () =>
  new TarnRpcError('Update Tarn on your computer to use this phone app.', UPDATE_REQUIRED_CODE, {
    delivery: 'not sent',
  })
export const connectionLostError = () => maybeDeliveredError('The connection to Tarn dropped. Try again.')
/** The request was never sent, because too many others are in progress. */
export const tooManyRequestsError = () =>
  new TarnRpcError('Tarn did not answer in time.', undefined, { delivery: 'not sent' })
/** The request was never sent. The link is open, but data that the request depends on didn't arrive in time. */
export const slowConnectionError = () =>
  new TarnRpcError(
    t('The connection to your computer is slow right now, so this didn’t go through. Try again in a moment.'),
    undefined,
    {
      delivery: 'not sent',
    },
  )
/** The link is open, so the computer may still be working on the request. */
export const timeoutError = () => maybeDeliveredError('Tarn did not answer in time.', TIMEOUT_CODE)
export const connectionClosedError = () => maybeDeliveredError('Disconnected')
export const invalidResponseError = () => new TarnRpcError('Tarn could not do that.', INVALID_RESPONSE_CODE)
export const unsupportedRequestError = () => new TarnRpcError(t(UPDATE_TARN), UNSUPPORTED)

const maybeDeliveredError = (message: string, code?: string) =>
  new TarnRpcError(message, code, { delivery: 'unsure' })

/** Whether the computer's version of Tarn, or its operating system, lacks the requested feature. */
export function isUnsupportedRequestError(failure: unknown): boolean {
  const { code, message } = failure as { code?: unknown; message?: unknown }
  return code === UNSUPPORTED || /unsupported|method not found|unknown method/i.test(String(message))
}

/** Whether the request timed out over an open link. The computer may still be working on it. */
export const isTimeoutError = (failure: unknown): boolean =>
  (failure as { code?: unknown }).code === TIMEOUT_CODE

/**
 * Returns a `catch` handler for requests that older computers don't support. It returns `fallback` for them, and throws
 * all other failures again.
 */
export const returnFallbackIfRequestUnsupported =
  <Fallback>(fallback: Fallback) =>
  (failure: unknown): Fallback => {
    if (!isUnsupportedRequestError(failure)) throw failure
    return fallback
  }

/**
 * Returns what is known about a failed request. Errors other than `TarnRpcError` count as "refused": either they
 * occurred before anything was sent, or the computer sent them.
 */
export const deliveryStatus = (failure: unknown): DeliveryStatus =>
  failure instanceof TarnRpcError ? failure.delivery : 'refused'

/**
 * Whether the computer itself reported this failure, even if the app shows a text of its own for it. The app also
 * refuses some actions without asking the computer, for example after an emergency stop.
 */
export const isReportedByComputer = (failure: unknown): boolean =>
  failure instanceof ComputerReportedError ||
  (failure instanceof UserFacingError && failure.cause instanceof ComputerReportedError)

/**
 * Whether the request failed because the link is down. Every page already shows that, so callers needn't report it.
 * Also true if the request was never sent because too many others were in progress.
 */
export const isConnectionError = (failure: unknown): boolean =>
  deliveryStatus(failure) !== 'refused' &&
  !(failure instanceof ComputerReportedError) &&
  (failure as TarnRpcError).code !== TIMEOUT_CODE
