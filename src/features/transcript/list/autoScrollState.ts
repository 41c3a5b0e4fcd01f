// Rules for when a list follows its newest content, and when it stops because the reader has scrolled up.

export interface FollowState {
  /** True if the list stays at its end while content is added. */
  readonly following: boolean
  /** True if new content has arrived below while the list wasn't following. */
  readonly unseen: boolean
}

/**
 * The state of a list at its end. If nothing changes, the functions below return the same object, so that callers can
 * compare states with `===`.
 */
export const FOLLOW_START: FollowState = { following: true, unseen: false }

/** In points. A list that is at most this far from its end counts as being at its end. */
export const AT_END_DISTANCE = 48
/**
 * In points. The list stops following its end, and the button for jumping there appears, when the reader has scrolled
 * up by at least this distance.
 */
export const JUMP_SHOW_DISTANCE = 140

interface ScrollMovement {
  distanceFromEnd: number
  byPerson: boolean
  movedUp: boolean
}

export function afterScroll(
  previousState: FollowState,
  { distanceFromEnd, byPerson, movedUp }: ScrollMovement,
): FollowState {
  if (distanceFromEnd <= AT_END_DISTANCE)
    return previousState.following && !previousState.unseen ? previousState : FOLLOW_START
  const stopsFollowing =
    byPerson && movedUp && previousState.following && distanceFromEnd >= JUMP_SHOW_DISTANCE
  return stopsFollowing ? { ...previousState, following: false } : previousState
}

export function afterNewContent(previousState: FollowState): FollowState {
  return previousState.following || previousState.unseen ? previousState : { following: false, unseen: true }
}
