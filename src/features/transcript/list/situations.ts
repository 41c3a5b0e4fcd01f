// The situations in which a list can be, and how one leads to another. What may move the list in each:
//
//   coming     nobody sees it: it takes its place, and shows itself there
//   led        itself, to what its reader asked to see
//   following  whatever moves its end
//   reading    nothing
//   inHand     the finger; what happens meanwhile counts once it lets go
import type { Destination } from './openWindow'
import {
  AT_END_DISTANCE,
  afterNewContent,
  afterScroll,
  FOLLOW_START,
  type FollowState,
  JUMP_SHOW_DISTANCE,
} from './scrollRules'

export type Situation = Coming | Led | Following | Reading | InHand

interface Coming {
  is: 'coming'
  to: Destination
  follow: FollowState
  /** A finger doesn't wait until there is something to see. */
  inHand: boolean
}

interface Led {
  is: 'led'
  to: Destination
  follow: FollowState
  glides: boolean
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
  shown: boolean
  /** Something else moves the list just now, and it will go back. */
  held: boolean
}

interface InHand {
  is: 'inHand'
  follow: FollowState
  /** So many points of new words came below meanwhile: for him the end is where it was. */
  said: number
  /** A message came, to which the list goes. */
  called: boolean
}

const AWAY: FollowState = { following: false, unseen: false }

export const followOf = (now: Situation): FollowState => (now.is === 'following' ? FOLLOW_START : now.follow)

/** The list itself moved last. */
export const isOwnDoing = (now: Situation): boolean =>
  now.is === 'following' ? now.end !== null : now.is === 'reading' && now.shown

const read = (follow: FollowState): Reading => ({ is: 'reading', follow, shown: false, held: false })

// ---- The list is sent somewhere

export function coming(to: Destination, follow = typeof to === 'object' ? AWAY : FOLLOW_START): Coming {
  return { is: 'coming', to, follow, inHand: false }
}

export function ledTo(to: Destination, glides: boolean, unseen = false): Led {
  return {
    is: 'led',
    to,
    follow: typeof to === 'object' ? { following: false, unseen } : FOLLOW_START,
    glides,
  }
}

/** A message came that belongs under the header. */
export function called(now: Situation): Situation {
  if (now.is === 'coming') return { ...now, to: 'end', follow: FOLLOW_START }
  if (now.is === 'inHand') return { ...now, follow: FOLLOW_START, called: true }
  return ledTo('end', true)
}

export interface End {
  /** How far down the list has to be scrolled for it. */
  end: number
  /** How far below the reader that is. */
  distance: number
}

export function arrived(now: Coming | Led, { end, distance }: End): Situation {
  const isAtEnd = distance <= AT_END_DISTANCE
  if (now.is === 'coming' && now.inHand)
    return { is: 'inHand', follow: isAtEnd ? FOLLOW_START : now.follow, said: 0, called: false }
  if (isAtEnd) return { is: 'following', end }
  return { ...read({ following: false, unseen: now.follow.unseen }), shown: true }
}

// ---- What is drawn changes

interface Growth extends End {
  /** So many points more below the reader. */
  below: number
  /** An agent writes: new words are what its reader waits for. */
  busy: boolean
  /** The reader has just pressed something there, and looks at what that shows. */
  unfolds: boolean
  glides: boolean
}

export function grown(now: Situation, growth: Growth): Situation {
  const { distance, below, busy, unfolds } = growth
  switch (now.is) {
    case 'following':
      return Number.isFinite(growth.end) ? followed(now, growth) : now
    case 'reading':
      // Folded again.
      return unfolds && below < 0 && distance <= AT_END_DISTANCE ? ledTo('end', false) : now
    case 'inHand':
      return busy && Math.abs(below) >= 1 ? { ...now, said: now.said + below } : now
    default:
      return now
  }
}

function followed(now: Following, { end, distance, below, busy, unfolds, glides }: Growth): Situation {
  if (now.end !== null && !unfolds) return Math.abs(end - now.end) < 1 ? now : ledTo('end', glides)
  // Who stands there by himself is moved by new words, and by what comes right where he looks.
  if (below < 1) return now
  if (!unfolds && (busy || distance - below <= AT_END_DISTANCE)) return ledTo('end', glides)
  return distance < JUMP_SHOW_DISTANCE ? { is: 'following', end: null } : read(AWAY)
}

export function newContent(now: Situation): Situation {
  if (now.is === 'following') return now
  const follow = afterNewContent(now.follow)
  return follow === now.follow ? now : { ...now, follow }
}

// ---- The reader's hand

export function taken(now: Situation, distance: number): Situation {
  if (now.is === 'coming') return { ...now, inHand: true }
  if (now.is === 'inHand') return now
  // A list that follows words is always a little behind them.
  const isBehind = now.is === 'following' && now.end !== null && distance < JUMP_SHOW_DISTANCE
  return { is: 'inHand', follow: followOf(now), said: isBehind ? distance : 0, called: false }
}

/** No end is further down than the list reaches, as when a keyboard has gone meanwhile. */
const fromHisEnd = ({ said }: InHand, distance: number) => distance - Math.max(0, said)

export function letGo(now: Situation, growth: Omit<Growth, 'below'>): Situation {
  if (now.is === 'coming') return { ...now, inHand: false }
  if (now.is !== 'inHand') return now
  if (!now.follow.following && growth.distance > AT_END_DISTANCE) return read(now.follow)
  if (now.called) return ledTo('end', true)
  // Stopped on the way there.
  if (fromHisEnd(now, growth.distance) >= JUMP_SHOW_DISTANCE) return read(AWAY)
  return grown({ is: 'following', end: null }, { ...growth, below: now.said })
}

/** Only a hand leads away from the end; whoever comes there stays, however he came. */
export function scrolled(now: Situation, distanceFromEnd: number, movedUp: boolean): Situation {
  if (now.is === 'inHand') {
    const known = { distanceFromEnd: fromHisEnd(now, distanceFromEnd), byPerson: true, movedUp }
    const follow = afterScroll(now.follow, known)
    return follow === now.follow ? now : { ...now, follow }
  }
  // On its way to a line, a list still passes its end.
  const comesToEnd = now.is === 'reading' && !now.shown && distanceFromEnd <= AT_END_DISTANCE
  return comesToEnd ? { is: 'following', end: null } : now
}
