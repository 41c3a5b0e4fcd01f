// Selects the turns of a conversation that are rendered: those around the reader, and more on request.
import { startTransition, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { HistoryDirection, TranscriptScrollTarget, TurnIdRange } from './initialTranscriptScroll'

const MIN_DELAY_MS = 16

/** Indices of turns. `end` is exclusive. */
interface IndexRange {
  start: number
  end: number
}

interface RenderedRange extends TurnIdRange {
  /** The turn after `from`. Becomes the first one if the user hides `from`. */
  second?: string
}

/** A turn, or a row of another list that uses this hook, such as a group chat. */
export type TranscriptListEntry = { readonly id: string }

/** `getInitialRange` returns the turns that fill the screen when the list opens at a target or jumps to it. */
export function useRenderedTurns(
  turns: readonly TranscriptListEntry[],
  to: TranscriptScrollTarget,
  getInitialRange: (to: TranscriptScrollTarget) => TurnIdRange | null,
) {
  const [idRange, setIdRange] = useState(() => withSecondTurn(turns, getInitialRange(to)))
  const range = toIndexRange(turns, idRange)
  const from = turns[range.start]?.id
  const second = turns[range.start + 1]?.id
  // Store the new id of the first turn if the user has hidden the previous one, or if its message has been sent. The
  // message of a new chat then gets another id.
  const isStartFound = range.start === 0 || from === idRange?.from || from === idRange?.second
  if (idRange && from !== undefined && isStartFound && (idRange.from !== from || idRange.second !== second))
    setIdRange({ ...idRange, from, second })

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
      setIdRange(withSecondTurn(latest.current.turns, latest.current.getInitialRange(to)))
    },
  }
}

function withSecondTurn(
  turns: readonly TranscriptListEntry[],
  idRange: TurnIdRange | null,
): RenderedRange | null {
  return idRange && { ...idRange, second: turns[turns.findIndex(({ id }) => id === idRange.from) + 1]?.id }
}

function toIndexRange(turns: readonly TranscriptListEntry[], idRange: RenderedRange | null): IndexRange {
  if (!idRange) return { start: 0, end: turns.length }
  const { from, to, second } = idRange
  const last = to === undefined ? -1 : turns.findIndex(({ id }) => id === to)
  const end = last < 0 ? turns.length : last + 1
  let first = turns.findIndex(({ id }) => id === from)
  if (first < 0 && second !== undefined) first = turns.findIndex(({ id }) => id === second)
  // Both turns may have been deleted or replaced. If they can't be found, start again with the last turn of the range.
  return { start: first < 0 ? Math.max(0, end - 1) : Math.min(first, end), end }
}

/** Adds rows on one side, and removes rows that aren't near the reader. */
function moveRange(
  turns: readonly TranscriptListEntry[],
  idRange: RenderedRange,
  direction?: HistoryDirection,
  near?: TurnIdRange,
  count = 1,
): RenderedRange {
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
  const second = turns[start + 1]?.id
  return end === turns.length ? { from: from.id, second } : { from: from.id, second, to: to.id }
}
