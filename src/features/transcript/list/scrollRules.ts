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

interface ScrollMovement {
  distanceFromEnd: number
  byPerson: boolean
  movedUp: boolean
}

export function afterScroll(
  followState: FollowState,
  { distanceFromEnd, byPerson, movedUp }: ScrollMovement,
): FollowState {
  if (distanceFromEnd <= AT_END_DISTANCE)
    return followState.following && !followState.unseen ? followState : FOLLOW_START
  const stopsFollowing = byPerson && movedUp && followState.following && distanceFromEnd >= JUMP_SHOW_DISTANCE
  return stopsFollowing ? { ...followState, following: false } : followState
}

export function afterNewContent(followState: FollowState): FollowState {
  return followState.following || followState.unseen ? followState : { following: false, unseen: true }
}
