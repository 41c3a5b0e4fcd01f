// Which turns of a conversation have rows: those around the reader, and as many more as were asked for.
import { startTransition, useEffect, useLayoutEffect, useRef, useState } from 'react'
import type { Destination, DrawnTurns, Side } from './openWindow'

const STEP_MS = 16

/** Indices of turns; `end` is the first that isn't in it. */
interface TurnRange {
  start: number
  end: number
}

/** What else a list shows one below the other is a turn to it too. */
export type AnyTurn = { readonly id: string }

/** `drawnFirst` tells those that fill the screen when the list opens somewhere, or leaps there. */
export function useDrawnTurns(
  turns: readonly AnyTurn[],
  to: Destination,
  drawnFirst: (to: Destination) => DrawnTurns | null,
) {
  const [drawn, setDrawn] = useState(() => drawnFirst(to))
  const range = rangeOf(turns, drawn)
  const first = turns[0]?.id
  // The only turn of a new chat gets another id on its way, and is the first of many later.
  if (drawn && first !== undefined && range.start === 0 && drawn.from !== first)
    setDrawn({ ...drawn, from: first })

  const latest = useRef({ turns, drawnFirst })
  useLayoutEffect(() => {
    latest.current = { turns, drawnFirst }
  })
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  return {
    range,
    drawMore: (side: Side) => setDrawn(now => now && slid(latest.current.turns, now, side)),
    /** Rows that the reader doesn't see yet are drawn a few at a time, in the gaps between frames. */
    slide(side: Side | undefined, near: DrawnTurns, count: number, delay: number) {
      if (timer.current !== undefined) return
      const wait = Math.max(STEP_MS, delay)
      timer.current = setTimeout(() => {
        timer.current = undefined
        startTransition(() => setDrawn(now => now && slid(latest.current.turns, now, side, near, count)))
      }, wait)
    },
    draw(to: Destination) {
      // What was near the reader before the leap isn't any more.
      clearTimeout(timer.current)
      timer.current = undefined
      setDrawn(latest.current.drawnFirst(to))
    },
  }
}

function rangeOf(turns: readonly AnyTurn[], drawn: DrawnTurns | null): TurnRange {
  if (!drawn) return { start: 0, end: turns.length }
  const { from, to } = drawn
  const last = to === undefined ? -1 : turns.findIndex(({ id }) => id === to)
  const end = last < 0 ? turns.length : last + 1
  const first = turns.findIndex(({ id }) => id === from)
  // Gone with its turn, which another answer replaced or the user deleted: begin at the end.
  return { start: first < 0 ? Math.max(0, end - 1) : Math.min(first, end), end }
}

/** More rows on a side, and only rows that are near. */
function slid(
  turns: readonly AnyTurn[],
  drawn: DrawnTurns,
  side?: Side,
  near?: DrawnTurns,
  count = 1,
): DrawnTurns {
  const now = rangeOf(turns, drawn)
  const kept = near ? rangeOf(turns, near) : now
  const start = Math.max(0, Math.max(now.start, kept.start) - (side === 'older' ? count : 0))
  const end = Math.min(turns.length, Math.min(now.end, kept.end) + (side === 'newer' ? count : 0))
  const from = turns[start]
  const to = turns[end - 1]
  if (!from || !to || start >= end) return drawn
  return end === turns.length ? { from: from.id } : { from: from.id, to: to.id }
}
