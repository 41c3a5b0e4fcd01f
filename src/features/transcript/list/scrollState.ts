// The situations in which a list can be, and how one leads to another. What may move the list in each:
//
//   coming     nobody sees it: it takes its place, and shows itself there
//   led        itself, to what its reader asked to see
//   following  whatever moves its end
//   reading    nothing
//   inHand     the finger; what happens meanwhile counts once it lets go
import type { TranscriptScrollTarget } from './initialScroll'
import {
  AT_END_DISTANCE,
  afterNewContent,
  afterScroll,
  FOLLOW_START,
  type FollowState,
  JUMP_SHOW_DISTANCE,
} from './scrollRules'

export type TranscriptScrollState = Opening | ScrollingToTarget | Following | Reading | Dragging

interface Opening {
  is: 'coming'
  to: TranscriptScrollTarget
  follow: FollowState
  /** A finger doesn't wait until there is something to see. */
  isDragging: boolean
}

interface ScrollingToTarget {
  is: 'led'
  to: TranscriptScrollTarget
  follow: FollowState
  animated: boolean
}

interface Following {
  is: 'following'
  /** Where its end was when the list went there; null once its reader has moved it, who may stand a little above. */
  end: number | null
}

interface Reading {
  is: 'reading'
  follow: FollowState
  /** The list was led there, and nobody has moved it since. */
  isAtTarget: boolean
  /** Something else moves the list just now, and it will go back. */
  isHeld: boolean
}

interface Dragging {
  is: 'inHand'
  follow: FollowState
  /** So many points of new words came below meanwhile: for him the end is where it was. */
  addedBelow: number
  /** A message came, to which the list goes. */
  hasNewMessage: boolean
}

const NOT_FOLLOWING: FollowState = { following: false, unseen: false }

export const followStateOf = (state: TranscriptScrollState): FollowState =>
  state.is === 'following' ? FOLLOW_START : state.follow

/** The list itself moved last. */
export const wasLastScrolledByApp = (state: TranscriptScrollState): boolean =>
  state.is === 'following' ? state.end !== null : state.is === 'reading' && state.isAtTarget

const startReading = (follow: FollowState): Reading => ({
  is: 'reading',
  follow,
  isAtTarget: false,
  isHeld: false,
})

// ---- The list is sent somewhere

export function openAt(
  to: TranscriptScrollTarget,
  follow = typeof to === 'object' ? NOT_FOLLOWING : FOLLOW_START,
): Opening {
  return { is: 'coming', to, follow, isDragging: false }
}

export function createScrollToTargetState(
  to: TranscriptScrollTarget,
  animated: boolean,
  unseen = false,
): ScrollingToTarget {
  return {
    is: 'led',
    to,
    follow: typeof to === 'object' ? { following: false, unseen } : FOLLOW_START,
    animated,
  }
}

/** A message came that belongs under the header. */
export function scrollStateAfterNewMessage(state: TranscriptScrollState): TranscriptScrollState {
  if (state.is === 'coming') return { ...state, to: 'end', follow: FOLLOW_START }
  if (state.is === 'inHand') return { ...state, follow: FOLLOW_START, hasNewMessage: true }
  return createScrollToTargetState('end', true)
}

export interface DistanceToListEnd {
  /** How far down the list has to be scrolled for it. */
  end: number
  /** How far below the reader that is. */
  distance: number
}

export function afterTargetReached(
  state: Opening | ScrollingToTarget,
  { end, distance }: DistanceToListEnd,
): TranscriptScrollState {
  const isAtEnd = distance <= AT_END_DISTANCE
  if (state.is === 'coming' && state.isDragging)
    return {
      is: 'inHand',
      follow: isAtEnd ? FOLLOW_START : state.follow,
      addedBelow: 0,
      hasNewMessage: false,
    }
  if (isAtEnd) return { is: 'following', end }
  return { ...startReading({ following: false, unseen: state.follow.unseen }), isAtTarget: true }
}

// ---- What is drawn changes

interface LayoutChange extends DistanceToListEnd {
  /** So many points more below the reader. */
  addedBelow: number
  /** An agent writes: new words are what its reader waits for. */
  busy: boolean
  /** The reader has just pressed something there, and looks at what that shows. */
  isExpanding: boolean
  animated: boolean
}

export function scrollStateAfterLayoutChange(
  state: TranscriptScrollState,
  change: LayoutChange,
): TranscriptScrollState {
  const { distance, addedBelow, busy, isExpanding } = change
  switch (state.is) {
    case 'following':
      return Number.isFinite(change.end) ? followAfterLayoutChange(state, change) : state
    case 'reading':
      // Folded again.
      return isExpanding && addedBelow < 0 && distance <= AT_END_DISTANCE
        ? createScrollToTargetState('end', false)
        : state
    case 'inHand':
      return busy && Math.abs(addedBelow) >= 1
        ? { ...state, addedBelow: state.addedBelow + addedBelow }
        : state
    default:
      return state
  }
}

function followAfterLayoutChange(
  state: Following,
  { end, distance, addedBelow, busy, isExpanding, animated }: LayoutChange,
): TranscriptScrollState {
  if (state.end !== null && !isExpanding)
    return Math.abs(end - state.end) < 1 ? state : createScrollToTargetState('end', animated)
  // Who stands there by himself is moved by new words, and by what comes right where he looks.
  if (addedBelow < 1) return state
  if (!isExpanding && (busy || distance - addedBelow <= AT_END_DISTANCE))
    return createScrollToTargetState('end', animated)
  return distance < JUMP_SHOW_DISTANCE ? { is: 'following', end: null } : startReading(NOT_FOLLOWING)
}

export function scrollStateAfterNewContent(state: TranscriptScrollState): TranscriptScrollState {
  if (state.is === 'following') return state
  const follow = afterNewContent(state.follow)
  return follow === state.follow ? state : { ...state, follow }
}

// ---- The reader's hand

export function scrollStateAfterDragStart(
  state: TranscriptScrollState,
  distanceFromEnd: number,
): TranscriptScrollState {
  if (state.is === 'coming') return { ...state, isDragging: true }
  if (state.is === 'inHand') return state
  // A list that follows words is always a little behind them.
  const isBehind = state.is === 'following' && state.end !== null && distanceFromEnd < JUMP_SHOW_DISTANCE
  return {
    is: 'inHand',
    follow: followStateOf(state),
    addedBelow: isBehind ? distanceFromEnd : 0,
    hasNewMessage: false,
  }
}

/** No end is further down than the list reaches, as when a keyboard has gone meanwhile. */
const distanceFromPreviousEnd = ({ addedBelow }: Dragging, distance: number) =>
  distance - Math.max(0, addedBelow)

export function scrollStateAfterDragEnd(
  state: TranscriptScrollState,
  change: Omit<LayoutChange, 'addedBelow'>,
): TranscriptScrollState {
  if (state.is === 'coming') return { ...state, isDragging: false }
  if (state.is !== 'inHand') return state
  if (!state.follow.following && change.distance > AT_END_DISTANCE) return startReading(state.follow)
  if (state.hasNewMessage) return createScrollToTargetState('end', true)
  // Stopped on the way there.
  if (distanceFromPreviousEnd(state, change.distance) >= JUMP_SHOW_DISTANCE)
    return startReading(NOT_FOLLOWING)
  return scrollStateAfterLayoutChange(
    { is: 'following', end: null },
    { ...change, addedBelow: state.addedBelow },
  )
}

/** Only a hand leads away from the end; whoever comes there stays, however he came. */
export function scrollStateAfterScroll(
  state: TranscriptScrollState,
  distanceFromEnd: number,
  movedUp: boolean,
): TranscriptScrollState {
  if (state.is === 'inHand') {
    const movement = {
      distanceFromEnd: distanceFromPreviousEnd(state, distanceFromEnd),
      byPerson: true,
      movedUp,
    }
    const follow = afterScroll(state.follow, movement)
    return follow === state.follow ? state : { ...state, follow }
  }
  // On its way to a line, a list still passes its end.
  const hasReachedEnd = state.is === 'reading' && !state.isAtTarget && distanceFromEnd <= AT_END_DISTANCE
  return hasReachedEnd ? { is: 'following', end: null } : state
}
