// How calls to the computer fail. A failure says by its fields what became of the request; its words are for people.
import { type TextKey, t } from '@/i18n'
import { UPDATE_TARN } from '@/i18n/failures/failurePatterns'
import { UserFacingError } from '@/i18n/failures/userFacingError'

/**
 * What a failed call tells about what it carried: it never left the phone or found the computer too busy, it may or may
 * not have arrived, or the computer answered and said no.
 */
export type DeliveryStatus = 'not sent' | 'unsure' | 'refused'

interface FailureDetails {
  /** "refused" when left out. */
  delivery?: DeliveryStatus
  retryAfterMs?: number
}

export class TarnRpcError extends UserFacingError {
  override name = 'TarnRpcError'
  readonly code: string | undefined
  readonly delivery: DeliveryStatus
  /** Present when the same call may be tried again after so many milliseconds. */
  readonly retryAfterMs: number | undefined

  /** A message of ours needs its Chinese row: people may get to read it. */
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

/** What the computer answered: people read its words only where no plain sentence says more. */
export class ComputerReportedError extends TarnRpcError {
  override readonly isWordedByApp = false
}

/** The computer was asked to do something and then stayed away: it may be done, and nobody may call it failed. */
export class UnconfirmedRequestError extends TarnRpcError {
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

/** The link broke, and it isn't done at the computer: it is for the user to ask again. */
export class ActionNotDoneError extends TarnRpcError {
  override name = 'NotDone'

  constructor() {
    super(t('The connection was lost before this could be done. Try again.'), undefined, {
      delivery: 'not sent',
    })
  }
}

/** The first step of a change is done, and the next one isn't. The words say where it stands. */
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

/** Nothing can be said in the chat any more. */
export class ChatGoneError extends TarnRpcError {
  override name = 'ChatGone'

  constructor(text: TextKey = 'This chat is no longer on your computer. Your text is now under “New chat”.') {
    super(text)
  }
}

/** After the message was written. An agent that took it up now would work where nobody looks. */
export class ChatArchivedError extends ChatGoneError {
  override name = 'ChatArchived'

  constructor() {
    super('This chat was archived before your message was sent. Your text is now under “New chat”.')
  }
}

export class TarnbotGoneError extends TarnRpcError {
  override name = 'TarnbotGone'

  constructor() {
    super('This Tarnbot is no longer on your computer.')
  }
}

/** It was deleted, at the computer or on another phone. */
export class ProjectGoneError extends TarnRpcError {
  override name = 'ProjectGone'

  constructor() {
    super('This project is no longer on your computer.', NOT_FOUND_CODE)
  }
}

/** Its folder was removed there. */
export class WorktreeGoneError extends TarnRpcError {
  override name = 'CopyGone'

  constructor() {
    super('This copy of the project is no longer on your computer.', NOT_FOUND_CODE)
  }
}

/** The code of a call that this computer's version of Tarn doesn't know. */
export const UNSUPPORTED = 'UNSUPPORTED'
/** The code of a connection that fails because the computer's Tarn is too old for this app. */
export const UPDATE_REQUIRED_CODE = 'UPDATE'
/** The code of an answer that makes no sense. It says nothing about what was asked. */
export const INVALID_RESPONSE_CODE = 'SENSELESS'
/** The code of a call that the computer took too long for. */
const TIMEOUT_CODE = 'LATE'
/** The code of a chat that the computer doesn't know, or not yet, and of a file or folder that it doesn't have. */
export const NOT_FOUND_CODE = 'MISSING'
export { UPDATE_TARN }

export const unreachableError = () =>
  new TarnRpcError("Can't reach Tarn on your computer.", undefined, { delivery: 'not sent' })
export const outdatedComputerError = () =>
  new TarnRpcError('Update Tarn on your computer to use this phone app.', UPDATE_REQUIRED_CODE, {
    delivery: 'not sent',
  })
export const connectionLostError = () => maybeDeliveredError('The connection to Tarn dropped. Try again.')
/** It never left: too many others are on their way. */
export const tooManyRequestsError = () =>
  new TarnRpcError('Tarn did not answer in time.', undefined, { delivery: 'not sent' })
/** It never left: what it rests on wasn't told in time, though the link lives. */
export const slowConnectionError = () =>
  new TarnRpcError(
    t('The connection to your computer is slow right now, so this didn’t go through. Try again in a moment.'),
    undefined,
    {
      delivery: 'not sent',
    },
  )
/** The link lives: the computer may still be at it. */
export const timeoutError = () => maybeDeliveredError('Tarn did not answer in time.', TIMEOUT_CODE)
export const linkClosedError = () => maybeDeliveredError('Disconnected')
export const invalidResponseError = () => new TarnRpcError('Tarn could not do that.', INVALID_RESPONSE_CODE)
export const unsupportedRequestError = () => new TarnRpcError(t(UPDATE_TARN), UNSUPPORTED)

const maybeDeliveredError = (message: string, code?: string) =>
  new TarnRpcError(message, code, { delivery: 'unsure' })

/** The computer's Tarn, or the system it runs on, has no such thing. */
export function isUnsupportedRequestError(failure: unknown): boolean {
  const { code, message } = failure as { code?: unknown; message?: unknown }
  return code === UNSUPPORTED || /unsupported|method not found|unknown method/i.test(String(message))
}

/** The link lives, and the computer may still be at it. */
export const isTimeoutError = (failure: unknown): boolean =>
  (failure as { code?: unknown }).code === TIMEOUT_CODE

/** For what older computers don't have: whatever else keeps it from being read stays a failure. */
export const fallbackIfUnsupported =
  <Fallback>(fallback: Fallback) =>
  (failure: unknown): Fallback => {
    if (!isUnsupportedRequestError(failure)) throw failure
    return fallback
  }

/** What others fail with never was on its way to the computer, or is its own no. */
export const deliveryStatus = (failure: unknown): DeliveryStatus =>
  failure instanceof TarnRpcError ? failure.delivery : 'refused'

/** For want of a link, which every page tells by itself. Over one that lives, the computer said no, or nothing. */
export const isConnectionError = (failure: unknown): boolean =>
  deliveryStatus(failure) !== 'refused' && (failure as TarnRpcError).code !== TIMEOUT_CODE
