// Selects the turns of a conversation that are rendered: those around the reader, and more on request.
import { startTransition, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { HistoryDirection, TranscriptScrollTarget, TurnIdRange } from './initialTranscriptScroll'

const MIN_DELAY_MS = 16

/** Indices of turns. `end` is exclusive. */
interface IndexRange {
  start: number
  end: number
}

/** A turn, or a row of another list that uses this hook, such as a group chat. */
export type TranscriptListEntry = { readonly id: string }

/** `getInitialRange` returns the turns that fill the screen when the list opens at a target or jumps to it. */
export function useRenderedTurns(
  turns: readonly TranscriptListEntry[],
  to: TranscriptScrollTarget,
  getInitialRange: (to: TranscriptScrollTarget) => TurnIdRange | null,
) {
  const [idRange, setIdRange] = useState(() => getInitialRange(to))
  const range = toIndexRange(turns, idRange)
  const first = turns[0]?.id
  // The first turn of a new chat gets another id once its message has been sent. Store the new id, because the turn
  // can't be found by the old one.
  if (idRange && first !== undefined && range.start === 0 && idRange.from !== first)
    setIdRange({ ...idRange, from: first })

  const latest = useRef({ turns, getInitialRange })
  useLayoutEffect(() => {
    latest.current = { turns, getInitialRange }
  })
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  return {
    range,
    renderMore: (direction: HistoryDirection) =>
      setIdRange(now => now && moveRange(latest.current.turns, now, direction)),
    /** Adds and removes rows outside the screen, a few at a time and between the frames. */
    shiftRange(direction: HistoryDirection | undefined, near: TurnIdRange, count: number, delay: number) {
      if (timer.current !== undefined) return
      const wait = Math.max(MIN_DELAY_MS, delay)
      timer.current = setTimeout(() => {
        timer.current = undefined
        startTransition(() =>
          setIdRange(now => now && moveRange(latest.current.turns, now, direction, near, count)),
        )
      }, wait)
    },
    renderAround(to: TranscriptScrollTarget) {
      // Cancel the delayed update, which was for rows around the previous position.
      clearTimeout(timer.current)
      timer.current = undefined
      setIdRange(latest.current.getInitialRange(to))
    },
  }
}

function toIndexRange(turns: readonly TranscriptListEntry[], idRange: TurnIdRange | null): IndexRange {
  if (!idRange) return { start: 0, end: turns.length }
  const { from, to } = idRange
  const last = to === undefined ? -1 : turns.findIndex(({ id }) => id === to)
  const end = last < 0 ? turns.length : last + 1
  const first = turns.findIndex(({ id }) => id === from)
  // The first turn of the range may have been deleted or replaced. If it can't be found, start again with the last turn
  // of the range.
  return { start: first < 0 ? Math.max(0, end - 1) : Math.min(first, end), end }
}

/** Adds rows on one side, and removes rows that aren't near the reader. */
function moveRange(
  turns: readonly TranscriptListEntry[],
  idRange: TurnIdRange,
  direction?: HistoryDirection,
  near?: TurnIdRange,
  count = 1,
): TurnIdRange {
  const currentRange = toIndexRange(turns, idRange)
  const allowedRange = near ? toIndexRange(turns, near) : currentRange
  const start = Math.max(
    0,
    Math.max(currentRange.start, allowedRange.start) - (direction === 'older' ? count : 0),
  )
  const end = Math.min(
    turns.length,
    Math.min(currentRange.end, allowedRange.end) + (direction === 'newer' ? count : 0),
  )
  const from = turns[start]
  const to = turns[end - 1]
  if (!from || !to || start >= end) return idRange
  return end === turns.length ? { from: from.id } : { from: from.id, to: to.id }
}
