// Decides which turns show their start time.
import type { Turn } from './conversationTypes'

/** After a pause of this length, the next turn shows its start time. */
const STAMP_GAP_MS = 30 * 60_000

/** True for the first turn, the first one of a day, and the first one after a pause. */
export function needsTimeStamp(previousStart: number | null, start: number): boolean {
  return (
    previousStart === null ||
    start - previousStart >= STAMP_GAP_MS ||
    new Date(previousStart).toDateString() !== new Date(start).toDateString()
  )
}

/**
 * The time stamp for a new turn that the computer hasn't reported yet. The computer's own turn will have the same one,
 * so the layout doesn't shift when it arrives.
 */
export function timeStampForNewTurn(turns: readonly Turn[], startedAt: number): Pick<Turn, 'stampAt'> {
  const last = turns.at(-1)
  const userItem = last?.items.find(item => item.type === 'user')
  const previousStart = userItem?.at ?? last?.stampAt ?? null
  return (last && previousStart === null) || !needsTimeStamp(previousStart, startedAt)
    ? {}
    : { stampAt: startedAt }
}
