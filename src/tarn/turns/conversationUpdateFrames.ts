// Frames contain the changes of a watched conversation. The phone creates them itself, in `conversationWatch.ts`.
// `applyFrames` applies them to the turns on screen.
import type { QuestionPrompt, Turn, UsageLimit } from '../conversation/conversationTypes'
import { sameList } from '../reuseUnchangedItems'
import { structuralEqual } from '../structuralEqual'
import { isRecord } from '../tools/payloadValues'
import { editValue, type PathEdit } from './jsonPathEdits'

/** Changes of a conversation. An absent field hasn't changed; null means that the value was removed. */
export interface WatchFrame {
  /**
   * Why the conversation can't be shown, for example because the computer doesn't have it yet. Such a frame contains no
   * changes.
   */
  error?: string
  /** With `error`: the conversation couldn't be read, so its state is unknown. */
  unread?: true
  /** The ids of all turns that the screen currently receives, oldest first. */
  order?: readonly string[]
  /** New or changed turns, each complete. */
  turns?: readonly Turn[]
  /** Edits inside turns. Not used yet: `conversationWatch.ts` always provides complete turns. */
  patches?: TurnPatch[]
  /** The conversation has older turns than those in `order`. */
  older?: boolean
  busy?: boolean
  question?: QuestionPrompt | null
  usageLimit?: UsageLimit | null
  archivedAt?: string | null
}

export interface TurnPatch {
  id: string
  edits: PathEdit[]
}

interface AppliedFrames {
  turns: readonly Turn[]
  /** All questions from the frames, in order. */
  questions: (QuestionPrompt | null)[]
  busy?: boolean
  older?: boolean
  usageLimit?: UsageLimit | null
  archivedAt?: string | null
  error?: string
}

/**
 * Returns null if the frames don't match the current turns, so that the caller has to watch the conversation again.
 * Unchanged turns stay the same objects.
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
    if (frame.archivedAt !== undefined) applied.archivedAt = frame.archivedAt
    if (frame.older !== undefined) applied.older = frame.older
    if (frame.question !== undefined) applied.questions.push(frame.question)
    if (!frame.order) continue
    const turns = applyTurnChanges(applied.turns, frame, frame.order)
    if (!turns) return null
    applied.turns = turns
  }
  return applied
}

/**
 * The `order` from which each list of turns was built. Frames contain the same array until the order changes, so
 * comparing references is enough.
 */
const orderByList = new WeakMap<readonly Turn[], readonly string[]>()

/**
 * Applies the changes of a frame. Most frames change only the last of many turns, so the others must cost as little
 * time as possible.
 */
function applyTurnChanges(
  currentTurns: readonly Turn[],
  { turns = [], patches = [] }: WatchFrame,
  order: readonly string[],
): readonly Turn[] | null {
  const orderedTurns: (Turn | undefined)[] =
    orderByList.get(currentTurns) === order ? currentTurns.slice() : putInOrder(currentTurns, order)
  for (const turn of turns) {
    const index = order.lastIndexOf(turn.id)
    if (index >= 0 && !structuralEqual(orderedTurns[index], turn)) orderedTurns[index] = turn
  }
  for (const patch of patches) {
    const index = order.lastIndexOf(patch.id)
    const patched = patchedTurn(orderedTurns[index], patch)
    if (!patched) return null
    orderedTurns[index] = patched
  }
  if (!isComplete(orderedTurns)) return null
  const updatedTurns = sameList(currentTurns, orderedTurns)
  orderByList.set(updatedTurns, order)
  return updatedTurns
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
