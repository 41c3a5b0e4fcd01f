// The frames of a watched conversation, and the turns on screen brought up to date from them.
import type { QuestionPrompt, Turn, UsageLimit } from '../conversation/types'
import { heldList } from '../sameItems'
import { structuralEqual } from '../structuralEqual'
import { isRecord } from '../tools/payload'
import { editValue, type PathEdit } from './pathEdits'

/** What changed in a conversation. An absent field did not change; null says that something is gone. */
export interface WatchFrame {
  /** Set on a frame that only tells that the computer has no such conversation, or not yet. */
  error?: string
  /** With `error`: it couldn't be read, and nobody knows how it stands. */
  unread?: true
  /** The ids of all turns in the window, oldest first. */
  order?: readonly string[]
  /** New or changed turns, each complete. */
  turns?: readonly Turn[]
  patches?: TurnPatch[]
  /** There are turns before the window. */
  older?: boolean
  busy?: boolean
  question?: QuestionPrompt | null
  usageLimit?: UsageLimit | null
  archived?: boolean
}

export interface TurnPatch {
  id: string
  edits: PathEdit[]
}

interface AppliedFrames {
  turns: readonly Turn[]
  /** Every question that the frames brought, in order. */
  questions: (QuestionPrompt | null)[]
  busy?: boolean
  older?: boolean
  usageLimit?: UsageLimit | null
  archived?: boolean
  error?: string
}

/**
 * Null when the frames don't fit the turns held: the watch has to start again. Turns that stay the same keep
 * their objects, and so does the list.
 */
export function applyFrames(held: readonly Turn[], frames: readonly WatchFrame[]): AppliedFrames | null {
  const applied: AppliedFrames = { turns: held, questions: [] }
  for (const frame of frames) {
    if (frame.error) {
      applied.error = frame.error
      continue
    }
    delete applied.error
    if (frame.usageLimit !== undefined) applied.usageLimit = frame.usageLimit
    if (frame.busy !== undefined) applied.busy = frame.busy
    if (frame.archived !== undefined) applied.archived = frame.archived
    if (frame.older !== undefined) applied.older = frame.older
    if (frame.question !== undefined) applied.questions.push(frame.question)
    if (!frame.order) continue
    const turns = turnsAfter(applied.turns, frame, frame.order)
    if (!turns) return null
    applied.turns = turns
  }
  return applied
}

/** The order that a list of turns was put into. A watch hands over the same one until it changes. */
const orderOf = new WeakMap<readonly Turn[], readonly string[]>()

/** Most frames change the last turn of many: that must cost next to nothing for each of the others. */
function turnsAfter(
  held: readonly Turn[],
  { turns = [], patches = [] }: WatchFrame,
  order: readonly string[],
): readonly Turn[] | null {
  const inOrder: (Turn | undefined)[] = orderOf.get(held) === order ? held.slice() : putInOrder(held, order)
  for (const turn of turns) {
    const place = order.lastIndexOf(turn.id)
    if (place >= 0 && !structuralEqual(inOrder[place], turn)) inOrder[place] = turn
  }
  for (const patch of patches) {
    const place = order.lastIndexOf(patch.id)
    const patched = patchedTurn(inOrder[place], patch)
    if (!patched) return null
    inOrder[place] = patched
  }
  if (!isWhole(inOrder)) return null
  const after = heldList(held, inOrder)
  orderOf.set(after, order)
  return after
}

function putInOrder(held: readonly Turn[], order: readonly string[]): (Turn | undefined)[] {
  return order.map((id, place) => {
    const there = held[place]
    return there?.id === id ? there : held.find(turn => turn.id === id)
  })
}

function isWhole(turns: readonly (Turn | undefined)[]): turns is readonly Turn[] {
  return !turns.includes(undefined)
}

function patchedTurn(turn: Turn | undefined, { id, edits }: TurnPatch): Turn | null {
  if (!turn) return null
  try {
    const patched = edits.reduce<unknown>(editValue, turn)
    return isTurnOf(id, patched) ? patched : null
  } catch {
    return null
  }
}

function isTurnOf(id: string, value: unknown): value is Turn {
  return isRecord(value) && value.id === id && Array.isArray(value.items)
}
