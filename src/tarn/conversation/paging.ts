// Which turns of a long conversation are shown, and which come next when the user scrolls back.
import type { Turn } from './types'

export interface TurnWindow {
  /** How many of the newest turns; 0 and none mean all. */
  tail?: number
  /** The first turn to show; it wins over `tail` when it is there. */
  from?: string
}

export function windowStart(turns: readonly Turn[], { tail = 0, from }: TurnWindow): number {
  const start = from === undefined ? -1 : turns.findIndex(turn => turn.id === from)
  if (start >= 0) return start
  return tail > 0 ? Math.max(0, turns.length - tail) : 0
}

/** The turns right before the given one, and whether there are still older ones. */
export function pageBefore(
  turns: readonly Turn[],
  turnId: string,
  count: number,
): { turns: Turn[]; older: boolean } {
  const end = turns.findIndex(turn => turn.id === turnId)
  const start = Math.max(0, end - count)
  return end <= 0 ? { turns: [], older: false } : { turns: turns.slice(start, end), older: start > 0 }
}
