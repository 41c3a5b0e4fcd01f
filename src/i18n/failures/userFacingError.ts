// Errors whose message was written for the user and can be shown unchanged. Messages of other errors may come from the
// computer or the phone's system.

import type { TextKey } from '../index'

export class UserFacingError extends Error {
  override name = 'OwnFailure'
  /** False if the message quotes somebody else, for example the computer. */
  readonly isMessageWrittenByApp: boolean = true
  /**
   * Title of the dialog about this error. Replaces the usual “Could not …” if it isn't certain that the action has
   * failed.
   */
  readonly title: TextKey | null = null
}

export const hasMessageWrittenByApp = (failure: unknown): boolean =>
  failure instanceof UserFacingError && failure.isMessageWrittenByApp

/** Whether the message quotes somebody else, usually the computer. */
export const hasQuotedMessage = (failure: unknown): failure is UserFacingError =>
  failure instanceof UserFacingError && !failure.isMessageWrittenByApp
