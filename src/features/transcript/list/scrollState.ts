// The states of a scrolling list, and the transitions between them. The state determines what can move the list:
// - `coming`: the list is hidden. It scrolls to its target and then appears.
// - `led`: the list scrolls to a target that the reader has requested.
// - `following`: the list follows its end.
// - `reading`: nothing moves the list.
// - `inHand`: only the reader's finger moves the list. Changes in the meantime are handled when the finger is lifted.

import {
  AT_END_DISTANCE,
  afterNewContent,
  afterScroll,
  FOLLOW_START,
  type FollowState,
  JUMP_SHOW_DISTANCE,
} from './autoScrollState'
import type { TranscriptScrollTarget } from './initialTranscriptScroll'

export type TranscriptScrollState = Opening | ScrollingToTarget | Following | Reading | Dragging

interface Opening {
  is: 'coming'
  to: TranscriptScrollTarget
  follow: FollowState
  /** True if the reader is already dragging the list, although it isn't visible yet. */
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
  /** The scroll offset of the list's end when the app last scrolled there. Null if the reader has scrolled since. */
  end: number | null
}

interface Reading {
  is: 'reading'
  follow: FollowState
  /** True if the list has scrolled to this position by itself, and the reader hasn't moved it since. */
  isAtTarget: boolean
  /** True while something else moves the list, such as the keyboard. The list returns to its position afterwards. */
  isHeld: boolean
}

interface Dragging {
  is: 'inHand'
  follow: FollowState
  /**
   * Height of the content that was added below during the drag, in points. It doesn't count as distance that the reader
   * has scrolled.
   */
  addedBelow: number
  /** True if a new message has arrived during the drag. The list scrolls to it afterwards. */
  hasNewMessage: boolean
}

const NOT_FOLLOWING: FollowState = { following: false, unseen: false }

export const followStateOf = (state: TranscriptScrollState): FollowState =>
  state.is === 'following' ? FOLLOW_START : state.follow

/** True if the last movement came from the list itself, not from the reader. */
export const wasLastScrolledByApp = (state: TranscriptScrollState): boolean =>
  state.is === 'following' ? state.end !== null : state.is === 'reading' && state.isAtTarget

const startReading = (follow: FollowState): Reading => ({
  is: 'reading',
  follow,
  isAtTarget: false,
  isHeld: false,
})

// ---- Scrolling to a target

export function createOpeningState(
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

/**
 * Returns the next state when the list has to show a new message. The list then scrolls to its end, where the message
 * is directly below the header.
 */
export function scrollStateAfterNewMessage(state: TranscriptScrollState): TranscriptScrollState {
  if (state.is === 'coming') return { ...state, to: 'end', follow: FOLLOW_START }
  if (state.is === 'inHand') return { ...state, follow: FOLLOW_START, hasNewMessage: true }
  return createScrollToTargetState('end', true)
}

export interface ListEndPosition {
  /** The scroll offset at the end of the list. */
  end: number
  /** Distance from the current scroll offset to the end. */
  distance: number
}

export function scrollStateAfterTargetReached(
  state: Opening | ScrollingToTarget,
  { end, distance }: ListEndPosition,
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

// ---- Changes of the content

interface LayoutChange extends ListEndPosition {
  /** Height that was added below the reader, in points. */
  addedBelow: number
  /** True while an agent is working, and the reader waits for new text. */
  busy: boolean
  /** True if the reader has just expanded something, and wants to see its content. */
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
      // If the reader has collapsed something, and the list is now at its end, follow the end again.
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
  // The reader has scrolled to the end by hand. Always follow new text from the agent, but other new content only if
  // the list was at its end, or very close to it.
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

// ---- Dragging by the reader

export function scrollStateAfterDragStart(
  state: TranscriptScrollState,
  distanceFromEnd: number,
): TranscriptScrollState {
  if (state.is === 'coming') return { ...state, isDragging: true }
  if (state.is === 'inHand') return state
  // A list that follows new text with an animation is always slightly above its end. The reader hasn't scrolled this
  // distance.
  const isBehind = state.is === 'following' && state.end !== null && distanceFromEnd < JUMP_SHOW_DISTANCE
  return {
    is: 'inHand',
    follow: followStateOf(state),
    addedBelow: isBehind ? distanceFromEnd : 0,
    hasNewMessage: false,
  }
}

/** Returns how far the reader has scrolled away from the end. Content that was added during the drag doesn't count. */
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
  // The reader has stopped the list on its way to the end, so don't follow the end any more.
  if (distanceFromPreviousEnd(state, change.distance) >= JUMP_SHOW_DISTANCE)
    return startReading(NOT_FOLLOWING)
  return scrollStateAfterLayoutChange(
    { is: 'following', end: null },
    { ...change, addedBelow: state.addedBelow },
  )
}

/**
 * Returns the state after the list has scrolled. Only a drag can stop a list from following its end. A list that
 * reaches its end starts to follow it.
 */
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
  // A list that scrolls to a line (`isAtTarget`) may pass its end on the way. Don't follow the end in this case.
  const hasReachedEnd = state.is === 'reading' && !state.isAtTarget && distanceFromEnd <= AT_END_DISTANCE
  return hasReachedEnd ? { is: 'following', end: null } : state
}
