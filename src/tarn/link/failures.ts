// How calls to the computer fail. A failure says by its fields what became of the request; its words are for people.
import { type TextKey, t } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { UPDATE_TARN } from '@/i18n/failures/signs'

/**
 * What a failed call tells about what it carried: it never left the phone or found the computer too busy, it may or may
 * not have arrived, or the computer answered and said no.
 */
export type Delivery = 'not sent' | 'unsure' | 'refused'

interface Outcome {
  /** "refused" when left out. */
  delivery?: Delivery
  retryAfterMs?: number
}

export class TarnRpcError extends OwnFailure {
  override name = 'TarnRpcError'
  readonly code: string | undefined
  readonly delivery: Delivery
  /** Present when the same call may be tried again after so many milliseconds. */
  readonly retryAfterMs: number | undefined

  /** A message of ours needs its Chinese row: people may get to read it. */
  constructor(
    message: string | TextKey,
    code?: string,
    { delivery = 'refused', retryAfterMs }: Outcome = {},
  ) {
    super(message)
    this.code = code
    this.delivery = delivery
    this.retryAfterMs = retryAfterMs
  }
}

/** What the computer answered: people read its words only where no plain sentence says more. */
export class ComputerRefused extends TarnRpcError {
  override readonly isOwn = false
}

/** The computer was asked to do something and then stayed away: it may be done, and nobody may call it failed. */
export class Unconfirmed extends TarnRpcError {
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
export class NotDone extends TarnRpcError {
  override name = 'NotDone'

  constructor() {
    super(t('The connection was lost before this could be done. Try again.'), undefined, {
      delivery: 'not sent',
    })
  }
}

/** The first step of a change is done, and the next one isn't. The words say where it stands. */
export class HalfDone extends TarnRpcError {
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
export class ChatGone extends TarnRpcError {
  override name = 'ChatGone'

  constructor(text: TextKey = 'This chat is no longer on your computer. Your text is now under “New chat”.') {
    super(text)
  }
}

/** After the message was written. An agent that took it up now would work where nobody looks. */
export class ChatArchived extends ChatGone {
  override name = 'ChatArchived'

  constructor() {
    super('This chat was archived before your message was sent. Your text is now under “New chat”.')
  }
}

export class TarnbotGone extends TarnRpcError {
  override name = 'TarnbotGone'

  constructor() {
    super('This Tarnbot is no longer on your computer.')
  }
}

/** It was deleted, at the computer or on another phone. */
export class ProjectGone extends TarnRpcError {
  override name = 'ProjectGone'

  constructor() {
    super('This project is no longer on your computer.', MISSING)
  }
}

/** Its folder was removed there. */
export class CopyGone extends TarnRpcError {
  override name = 'CopyGone'

  constructor() {
    super('This copy of the project is no longer on your computer.', MISSING)
  }
}

/** The code of a call that this computer's version of Tarn doesn't know. */
export const UNSUPPORTED = 'UNSUPPORTED'
/** The code of a connection that fails because the computer's Tarn is too old for this app. */
export const UPDATE = 'UPDATE'
/** The code of an answer that makes no sense. It says nothing about what was asked. */
export const SENSELESS = 'SENSELESS'
/** The code of a call that the computer took too long for. */
const LATE = 'LATE'
/** The code of a chat that the computer doesn't know, or not yet, and of a file or folder that it doesn't have. */
export const MISSING = 'MISSING'
export { UPDATE_TARN }

export const unreachable = () =>
  new TarnRpcError("Can't reach Tarn on your computer.", undefined, { delivery: 'not sent' })
export const outdated = () =>
  new TarnRpcError('Update Tarn on your computer to use this phone app.', UPDATE, { delivery: 'not sent' })
export const dropped = () => lost('The connection to Tarn dropped. Try again.')
/** It never left: too many others are on their way. */
export const noPlace = () =>
  new TarnRpcError('Tarn did not answer in time.', undefined, { delivery: 'not sent' })
/** It never left: what it rests on wasn't told in time, though the link lives. */
export const tooSlow = () =>
  new TarnRpcError(
    t('The connection to your computer is slow right now, so this didn’t go through. Try again in a moment.'),
    undefined,
    {
      delivery: 'not sent',
    },
  )
/** The link lives: the computer may still be at it. */
export const tooLate = () => lost('Tarn did not answer in time.', LATE)
export const disposed = () => lost('Disconnected')
export const senseless = () => new TarnRpcError('Tarn could not do that.', SENSELESS)
export const unsupported = () => new TarnRpcError(t(UPDATE_TARN), UNSUPPORTED)

const lost = (message: string, code?: string) => new TarnRpcError(message, code, { delivery: 'unsure' })

/** The computer's Tarn, or the system it runs on, has no such thing. */
export function isUnsupported(failure: unknown): boolean {
  const { code, message } = failure as { code?: unknown; message?: unknown }
  return code === UNSUPPORTED || /unsupported|method not found|unknown method/i.test(String(message))
}

/** The link lives, and the computer may still be at it. */
export const isLate = (failure: unknown): boolean => (failure as { code?: unknown }).code === LATE

/** For what older computers don't have: whatever else keeps it from being read stays a failure. */
export const ifUnsupported =
  <Instead>(instead: Instead) =>
  (failure: unknown): Instead => {
    if (!isUnsupported(failure)) throw failure
    return instead
  }

/** What others fail with never was on its way to the computer, or is its own no. */
export const deliveryAfter = (failure: unknown): Delivery =>
  failure instanceof TarnRpcError ? failure.delivery : 'refused'

/** For want of a link, which every page tells by itself. Over one that lives, the computer said no, or nothing. */
export const isLinkLost = (failure: unknown): boolean =>
  deliveryAfter(failure) !== 'refused' && (failure as TarnRpcError).code !== LATE
