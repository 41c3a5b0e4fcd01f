// Whether a list keeps to its newest words, and when its reader wants older ones.

export interface FollowState {
  /** The list keeps to the end as it grows. */
  readonly following: boolean
  /** Something arrived below while it did not. */
  readonly unseen: boolean
}

/** Rules answer with this very record, or with the one they were given, when nothing changes. */
export const FOLLOW_START: FollowState = { following: true, unseen: false }

/** Nearer to its end than this, a list is at its end. */
export const AT_END_DISTANCE = 48
/** As far as this the reader has to go before the list lets go of its end. */
export const JUMP_SHOW_DISTANCE = 140

interface Scrolled {
  distanceFromEnd: number
  byPerson: boolean
  movedUp: boolean
}

export function afterScroll(
  state: FollowState,
  { distanceFromEnd, byPerson, movedUp }: Scrolled,
): FollowState {
  if (distanceFromEnd <= AT_END_DISTANCE) return state.following && !state.unseen ? state : FOLLOW_START
  const leaves = byPerson && movedUp && state.following && distanceFromEnd >= JUMP_SHOW_DISTANCE
  return leaves ? { ...state, following: false } : state
}

export function afterNewContent(state: FollowState): FollowState {
  return state.following || state.unseen ? state : { following: false, unseen: true }
}
