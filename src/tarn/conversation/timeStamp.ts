// Which turns say when they began.
import type { Turn } from './types'

/** After a pause of this length the next turn says when it began. */
const STAMP_GAP_MS = 30 * 60_000

/** The first turn, the first of a day and the first after a pause say when they began. */
export function needsTimeStamp(previousStart: number | null, start: number): boolean {
  return (
    previousStart === null ||
    start - previousStart >= STAMP_GAP_MS ||
    new Date(previousStart).toDateString() !== new Date(start).toDateString()
  )
}

/** The stamp of a turn that follows these and that the computer has not told of yet: with its own, nothing moves. */
export function timeStampForNextTurn(turns: readonly Turn[], at: number): Pick<Turn, 'stampAt'> {
  const last = turns.at(-1)
  const userItem = last?.items.find(item => item.type === 'user')
  const previousStart = userItem?.at ?? last?.stampAt ?? null
  return (last && previousStart === null) || !needsTimeStamp(previousStart, at) ? {} : { stampAt: at }
}
