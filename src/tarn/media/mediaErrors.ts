// How the media service fails, and what people are told of it.
import { type TextKey, t } from '@/i18n'
import { OwnFailure } from '@/i18n/failures/ownFailure'

export class TarnMediaError extends OwnFailure {
  override name = 'TarnMediaError'
  /** The service's own word, or one of the phone's. */
  readonly code: string
  /** 0 when there was no answer. */
  readonly status: number

  constructor(text: TextKey, code: string, status = 0) {
    super(t(text))
    this.code = code
    this.status = status
  }
}

export const EDIT_FAILED: TextKey = "Edit couldn't be started. Please try again."
export const HISTORY_FAILED: TextKey = "Couldn't load media history."
export const CANNOT_EDIT: TextKey = "Your computer's Tarn can't edit images right now."
const SIGN_IN_FIRST: TextKey = 'Please sign in to Tarn on your computer first.'

/** The computer itself is not signed in to the account that makes pictures. */
const SIGN_IN_ERROR_CODES: ReadonlySet<string> = new Set([
  'authentication_required',
  'account_required',
  'account_recovery_required',
  'not_signed_in',
  'computer_not_signed_in',
  'signed_out',
  'sign_in_required',
])

const UNSUPPORTED_EDITS: ReadonlySet<string> = new Set([
  'mask_edits_not_supported',
  'transparent_background_not_supported',
  'reference_images_not_supported',
])

type MediaErrorContext = 'edit' | 'load'

export function describeErrorCode(
  code: string,
  status: number,
  context: MediaErrorContext = 'edit',
): TextKey {
  if (status === 401 || SIGN_IN_ERROR_CODES.has(code)) return SIGN_IN_FIRST
  if (UNSUPPORTED_EDITS.has(code)) return "This model doesn't support that edit. Try another option."
  if (status === 404 || status === 501 || code === 'media_skill_not_installed') return CANNOT_EDIT
  if (status === 403) return SIGN_IN_FIRST
  return context === 'load' ? HISTORY_FAILED : EDIT_FAILED
}

/** What people are told of any failure of the service. */
export function describeMediaError(failure: unknown, context: MediaErrorContext = 'edit'): string {
  const { code, status } = failure instanceof TarnMediaError ? failure : { code: '', status: 0 }
  return t(describeErrorCode(code, status, context))
}

export function isSignInNeeded(failure: unknown): boolean {
  if (!(failure instanceof TarnMediaError)) return false
  return failure.status === 401 || failure.status === 403 || SIGN_IN_ERROR_CODES.has(failure.code)
}

const NEVER_ASKED: ReadonlySet<string> = new Set(['invalid_request', 'unsupported_model'])

/**
 * Whether what was asked for may still happen, or have happened: no answer came, or none that tells. To ask again
 * is right then, under the same key, and wrong as something new: it would be made and paid for twice.
 */
export function isOutcomeUnknown(failure: unknown): boolean {
  if (!(failure instanceof TarnMediaError) || NEVER_ASKED.has(failure.code)) return false
  const { status } = failure
  const isRefusal = (status >= 400 && status <= 499 && status !== 408 && status !== 429) || status === 501
  return !isRefusal
}
