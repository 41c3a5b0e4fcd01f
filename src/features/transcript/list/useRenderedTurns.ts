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
  /** Index of `from`. If that turn can't be found, the range starts with the turn that is now at this index. */
  start: number
}

/** A turn, or a row of another list that uses this hook, such as a group chat. */
export type TranscriptListEntry = { readonly id: string }

/** `getInitialRange` returns the turns that fill the screen when the list opens at a target or jumps to it. */
export function useRenderedTurns(
  turns: readonly TranscriptListEntry[],
  to: TranscriptScrollTarget,
  getInitialRange: (to: TranscriptScrollTarget) => TurnIdRange | null,
) {
  const [idRange, setIdRange] = useState(() => withStart(turns, getInitialRange(to)))
  const range = toIndexRange(turns, idRange)
  const from = turns[range.start]?.id
  // Store the new first turn if the user has hidden the previous one, or if its message has been sent. The message then
  // gets another id.
  const isStartFound = from === idRange?.from || range.start === idRange?.start
  if (
    idRange &&
    from !== undefined &&
    isStartFound &&
    (idRange.from !== from || idRange.start !== range.start)
  )
    setIdRange({ ...idRange, from, start: range.start })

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
      setIdRange(withStart(latest.current.turns, latest.current.getInitialRange(to)))
    },
  }
}

const withStart = (
  turns: readonly TranscriptListEntry[],
  idRange: TurnIdRange | null,
): RenderedRange | null => idRange && { ...idRange, start: toIndexRange(turns, idRange).start }

function toIndexRange(
  turns: readonly TranscriptListEntry[],
  idRange: TurnIdRange | RenderedRange | null,
): IndexRange {
  if (!idRange) return { start: 0, end: turns.length }
  const { from, to } = idRange
  const last = to === undefined ? -1 : turns.findIndex(({ id }) => id === to)
  const end = last < 0 ? turns.length : last + 1
  const first = turns.findIndex(({ id }) => id === from)
  if (first >= 0) return { start: Math.min(first, end), end }
  const previousStart = 'start' in idRange ? idRange.start : end
  return { start: Math.max(0, Math.min(previousStart, end - 1)), end }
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
  return end === turns.length ? { from: from.id, start } : { from: from.id, start, to: to.id }
}
