// Failures of the media service, and the texts that users see about them.
import { type TextKey, t } from '@/i18n'
import { UserFacingError } from '@/i18n/failures/userFacingError'

export class TarnMediaError extends UserFacingError {
  override name = 'TarnMediaError'
  /** A code from the service, or one of the phone's own codes. */
  readonly code: string
  /** The HTTP status, or 0 if there was no response. */
  readonly status: number

  constructor(text: TextKey, code: string, status = 0) {
    super(t(text))
    this.code = code
    this.status = status
  }
}

export const IMAGE_EDIT_FAILED_TEXT: TextKey = "Edit couldn't be started. Please try again."
export const MEDIA_HISTORY_FAILED_TEXT: TextKey = "Couldn't load media history."
export const IMAGE_EDITING_UNAVAILABLE_TEXT: TextKey = "Your computer's Tarn can't edit images right now."
const SIGN_IN_FIRST_TEXT: TextKey = 'Please sign in to Tarn on your computer first.'

/** Error codes which say that the computer isn't signed in to the account that creates pictures. */
const SIGN_IN_ERROR_CODES: ReadonlySet<string> = new Set([
  'authentication_required',
  'account_required',
  'account_recovery_required',
  'not_signed_in',
  'computer_not_signed_in',
  'signed_out',
  'sign_in_required',
])

const UNSUPPORTED_EDIT_CODES: ReadonlySet<string> = new Set([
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
  if (status === 401 || SIGN_IN_ERROR_CODES.has(code)) return SIGN_IN_FIRST_TEXT
  if (UNSUPPORTED_EDIT_CODES.has(code)) return "This model doesn't support that edit. Try another option."
  if (status === 404 || status === 501 || code === 'media_skill_not_installed')
    return IMAGE_EDITING_UNAVAILABLE_TEXT
  if (status === 403) return SIGN_IN_FIRST_TEXT
  return context === 'load' ? MEDIA_HISTORY_FAILED_TEXT : IMAGE_EDIT_FAILED_TEXT
}

/** Returns the text that users see for any failure of the media service. */
export function describeMediaError(failure: unknown, context: MediaErrorContext = 'edit'): string {
  const { code, status } = failure instanceof TarnMediaError ? failure : { code: '', status: 0 }
  return t(describeErrorCode(code, status, context))
}

export function isMediaSignInNeeded(failure: unknown): boolean {
  if (!(failure instanceof TarnMediaError)) return false
  return failure.status === 401 || failure.status === 403 || SIGN_IN_ERROR_CODES.has(failure.code)
}

const NEVER_SENT_CODES: ReadonlySet<string> = new Set(['invalid_request', 'unsupported_model'])

/**
 * Whether the request may have succeeded although it was reported as failed. A retry must then use the same key,
 * because the job could otherwise be paid for twice.
 */
export function isMediaRequestOutcomeUnknown(failure: unknown): boolean {
  if (!(failure instanceof TarnMediaError) || NEVER_SENT_CODES.has(failure.code)) return false
  const { status } = failure
  const isRejected = (status >= 400 && status <= 499 && status !== 408 && status !== 429) || status === 501
  return !isRejected
}
