// How calls to the computer fail. The texts are fixed: the outbox and the failure wording tell an unreachable
// computer, a lost answer and a removed pairing apart by their words.
import { type TextKey, t } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'
import { UPDATE_TARN } from '@/i18n/failures/signs'

export class TarnRpcError extends OwnFailure {
  override name = 'TarnRpcError'
  readonly code: string | undefined
  /** Present when the same call may be tried again after so many milliseconds. */
  readonly retryAfterMs: number | undefined

  /** A message of ours needs its Chinese row: people may get to read it. */
  constructor(message: string | TextKey, code?: string, retryAfterMs?: number) {
    super(message)
    this.code = code
    this.retryAfterMs = retryAfterMs
  }
}

/** What the computer answered: people read its words only where no plain sentence says more. */
export class ComputerRefused extends TarnRpcError {
  override readonly isOwn = false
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

  constructor() {
    super('This chat is no longer on your computer. What you wrote is under “New chat”.')
  }
}

export class TarnbotGone extends TarnRpcError {
  override name = 'TarnbotGone'

  constructor() {
    super('This Tarnbot is no longer on your computer.')
  }
}

/** A coordinated project that was deleted, at the computer or on another phone. */
export class HubGone extends TarnRpcError {
  override name = 'HubGone'

  constructor() {
    super('This project is no longer on your computer.')
  }
}

/** The code of a call that this computer's version of Tarn doesn't know. */
export const UNSUPPORTED = 'UNSUPPORTED'
/** The code of a connection that fails because the computer's Tarn is too old for this app. */
export const UPDATE = 'UPDATE'
export { UPDATE_TARN }

export const LINK_TEXTS = {
  unreachable: "Can't reach Tarn on your computer.",
  outdated: 'Update Tarn on your computer to use this phone app.',
  dropped: 'The connection to Tarn dropped. Try again.',
  tooLate: 'Tarn did not answer in time.',
  disposed: 'Disconnected',
  refused: 'Tarn could not do that.',
} as const

export const unreachable = () => new TarnRpcError(LINK_TEXTS.unreachable)
export const outdated = () => new TarnRpcError(LINK_TEXTS.outdated, UPDATE)
export const dropped = () => new TarnRpcError(LINK_TEXTS.dropped)
export const tooLate = () => new TarnRpcError(LINK_TEXTS.tooLate)
export const disposed = () => new TarnRpcError(LINK_TEXTS.disposed)
export const unsupported = () => new TarnRpcError(t(UPDATE_TARN), UNSUPPORTED)

/** The computer's Tarn, or the system it runs on, has no such thing. */
export function isUnsupported(failure: unknown): boolean {
  const { code, message } = failure as { code?: unknown; message?: unknown }
  return code === UNSUPPORTED || /unsupported|method not found|unknown method/i.test(String(message))
}

/**
 * What a failed call tells about the message it carried: it never left the phone, it may or may not have
 * arrived, or the computer answered and said no.
 */
export type Delivery = 'not sent' | 'unsure' | 'refused'

// Only the link's own sentences count: a refusal may well speak of a file named "airdropped.png".
const DELIVERIES = new Map<string, Delivery>([
  [LINK_TEXTS.unreachable, 'not sent'],
  [LINK_TEXTS.outdated, 'not sent'],
  [LINK_TEXTS.dropped, 'unsure'],
  [LINK_TEXTS.tooLate, 'unsure'],
  [LINK_TEXTS.disposed, 'unsure'],
])

export function deliveryAfter(failure: unknown): Delivery {
  return DELIVERIES.get(failure instanceof Error ? failure.message : String(failure)) ?? 'refused'
}
