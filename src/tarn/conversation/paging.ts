// Selects which turns of a long conversation are shown, and which earlier turns are added when the user scrolls up.
import type { Turn } from './conversationTypes'

export interface TurnRange {
  /** Number of newest turns to show. 0 or undefined means all turns. */
  tail?: number
  /** Id of the first turn to show. Takes precedence over `tail` if the turn exists. */
  from?: string
}

/** Returns the index of the first turn to show. */
export function windowStart(turns: readonly Turn[], { tail = 0, from }: TurnRange): number {
  const start = from === undefined ? -1 : turns.findIndex(turn => turn.id === from)
  if (start >= 0) return start
  return tail > 0 ? Math.max(0, turns.length - tail) : 0
}

/** Returns the last `count` turns before the given one. `older` is true if there are more before them. */
export function pageBefore(
  turns: readonly Turn[],
  turnId: string,
  count: number,
): { turns: Turn[]; older: boolean } {
  const end = turns.findIndex(turn => turn.id === turnId)
  const start = Math.max(0, end - count)
  return end <= 0 ? { turns: [], older: false } : { turns: turns.slice(start, end), older: start > 0 }
}
