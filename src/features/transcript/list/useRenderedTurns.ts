// Which turns of a conversation have rows: those around the reader, and as many more as were asked for.
import { startTransition, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { HistoryDirection, TranscriptScrollTarget, TurnIdRange } from './initialScroll'

const MIN_DELAY_MS = 16

/** Indices of turns; `end` is the first that isn't in it. */
interface IndexRange {
  start: number
  end: number
}

/** What else a list shows one below the other is a turn to it too. */
export type TranscriptListEntry = { readonly id: string }

/** `drawnFirst` tells those that fill the screen when the list opens somewhere, or leaps there. */
export function useRenderedTurns(
  turns: readonly TranscriptListEntry[],
  to: TranscriptScrollTarget,
  getInitialRange: (to: TranscriptScrollTarget) => TurnIdRange | null,
) {
  const [idRange, setIdRange] = useState(() => getInitialRange(to))
  const range = toIndexRange(turns, idRange)
  const first = turns[0]?.id
  // The only turn of a new chat gets another id on its way, and is the first of many later.
  if (idRange && first !== undefined && range.start === 0 && idRange.from !== first)
    setIdRange({ ...idRange, from: first })

  const latest = useRef({ turns, drawnFirst: getInitialRange })
  useLayoutEffect(() => {
    latest.current = { turns, drawnFirst: getInitialRange }
  })
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  return {
    range,
    renderMore: (direction: HistoryDirection) =>
      setIdRange(now => now && moveRange(latest.current.turns, now, direction)),
    /** Rows that the reader doesn't see yet are drawn a few at a time, in the gaps between frames. */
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
      // What was near the reader before the leap isn't any more.
      clearTimeout(timer.current)
      timer.current = undefined
      setIdRange(latest.current.drawnFirst(to))
    },
  }
}

function toIndexRange(turns: readonly TranscriptListEntry[], idRange: TurnIdRange | null): IndexRange {
  if (!idRange) return { start: 0, end: turns.length }
  const { from, to } = idRange
  const last = to === undefined ? -1 : turns.findIndex(({ id }) => id === to)
  const end = last < 0 ? turns.length : last + 1
  const first = turns.findIndex(({ id }) => id === from)
  // Gone with its turn, which another answer replaced or the user deleted: begin at the end.
  return { start: first < 0 ? Math.max(0, end - 1) : Math.min(first, end), end }
}

/** More rows on a side, and only rows that are near. */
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
