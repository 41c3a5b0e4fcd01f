// Which failures the app words itself, so that people can read them as they are. What any other error says may come from
// the computer, or from the system of the phone.

export class OwnFailure extends Error {
  override name = 'OwnFailure'
  /** False for one that quotes somebody else. */
  readonly isOwn: boolean = true
}

export const isOwnFailure = (failure: unknown): boolean => failure instanceof OwnFailure && failure.isOwn
