// The frames of a watched conversation, and the turns on screen brought up to date from them.
import type { QuestionPrompt, Turn, UsageLimit } from '../conversation/types'
import { sameList } from '../sameItems'
import { structuralEqual } from '../structuralEqual'
import { isRecord } from '../tools/payloadValues'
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
export function applyFrames(
  currentTurns: readonly Turn[],
  frames: readonly WatchFrame[],
): AppliedFrames | null {
  const applied: AppliedFrames = { turns: currentTurns, questions: [] }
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
    const turns = applyTurnChanges(applied.turns, frame, frame.order)
    if (!turns) return null
    applied.turns = turns
  }
  return applied
}

/** The order that a list of turns was put into. A watch hands over the same one until it changes. */
const orderByList = new WeakMap<readonly Turn[], readonly string[]>()

/** Most frames change the last turn of many: that must cost next to nothing for each of the others. */
function applyTurnChanges(
  currentTurns: readonly Turn[],
  { turns = [], patches = [] }: WatchFrame,
  order: readonly string[],
): readonly Turn[] | null {
  const inOrder: (Turn | undefined)[] =
    orderByList.get(currentTurns) === order ? currentTurns.slice() : putInOrder(currentTurns, order)
  for (const turn of turns) {
    const index = order.lastIndexOf(turn.id)
    if (index >= 0 && !structuralEqual(inOrder[index], turn)) inOrder[index] = turn
  }
  for (const patch of patches) {
    const index = order.lastIndexOf(patch.id)
    const patched = patchedTurn(inOrder[index], patch)
    if (!patched) return null
    inOrder[index] = patched
  }
  if (!isComplete(inOrder)) return null
  const after = sameList(currentTurns, inOrder)
  orderByList.set(after, order)
  return after
}

function putInOrder(currentTurns: readonly Turn[], order: readonly string[]): (Turn | undefined)[] {
  return order.map((id, index) => {
    const turnAtIndex = currentTurns[index]
    return turnAtIndex?.id === id ? turnAtIndex : currentTurns.find(turn => turn.id === id)
  })
}

function isComplete(turns: readonly (Turn | undefined)[]): turns is readonly Turn[] {
  return !turns.includes(undefined)
}

function patchedTurn(turn: Turn | undefined, { id, edits }: TurnPatch): Turn | null {
  if (!turn) return null
  try {
    const patched = edits.reduce<unknown>(editValue, turn)
    return isTurnWithId(id, patched) ? patched : null
  } catch {
    return null
  }
}

function isTurnWithId(id: string, value: unknown): value is Turn {
  return isRecord(value) && value.id === id && Array.isArray(value.items)
}
