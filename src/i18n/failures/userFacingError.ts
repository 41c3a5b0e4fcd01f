// Which failures the app words itself, so that people can read them as they are. What any other error says may come from
// the computer, or from the system of the phone.

import type { TextKey } from '../index'

export class UserFacingError extends Error {
  override name = 'OwnFailure'
  /** False for one that quotes somebody else. */
  readonly isWordedByApp: boolean = true
  /** Heads a dialog about it where “Could not …” would say more than is known. */
  readonly title: TextKey | null = null
}

export const isErrorWordedByApp = (failure: unknown): boolean =>
  failure instanceof UserFacingError && failure.isWordedByApp
