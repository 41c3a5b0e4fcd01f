// Which turns of a conversation have rows: those around the reader, and as many more as were asked for.
import { startTransition, useEffect, useRef, useState } from 'react'
import type { Turn } from '@/tarn/conversation/types'
import { type Circumstances, type Destination, type DrawnTurns, drawnFirst } from './openWindow'

/** From the list's first sight to the first older turns, so that they don't hold it up. */
const REVEAL_FIRST_DELAY_MS = 320
const REVEAL_STEP_MS = 32
const REVEAL_STEP_TURNS = 2

export type Side = 'older' | 'newer'

interface Range {
  /** Indices; `end` is the first that isn't drawn. */
  start: number
  end: number
}

export function useDrawnTurns(turns: readonly Turn[], to: Destination, circumstances: Circumstances) {
  const [held, setDrawn] = useState<DrawnTurns | null>(null)
  const drawn = held ?? drawnFirst(turns, to, circumstances)
  if (drawn !== held) setDrawn(drawn)
  const range = rangeOf(turns, drawn, circumstances)

  const latest = useRef({ turns, circumstances })
  useEffect(() => {
    latest.current = { turns, circumstances }
  })
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  useEffect(() => () => clearTimeout(timer.current), [])

  const more = (side: Side) => (now: DrawnTurns | null) => {
    const { turns, circumstances } = latest.current
    return now && grown(turns, rangeOf(turns, now, circumstances), side)
  }
  const revealedAt = useRef(Number.POSITIVE_INFINITY)
  return {
    range,
    /** Rows that the reader doesn't see yet are drawn in the gaps between frames. */
    drawMore(side: Side, atOnce: boolean) {
      if (atOnce) {
        setDrawn(more(side))
        return
      }
      if (timer.current !== undefined) return
      const wait = Math.max(REVEAL_STEP_MS, revealedAt.current + REVEAL_FIRST_DELAY_MS - Date.now())
      timer.current = setTimeout(() => {
        timer.current = undefined
        startTransition(() => setDrawn(more(side)))
      }, wait)
    },
    draw: (to: Destination) => setDrawn(drawnFirst(latest.current.turns, to, latest.current.circumstances)),
    revealed() {
      revealedAt.current = Date.now()
    },
  }
}

function rangeOf(turns: readonly Turn[], drawn: DrawnTurns | null, circumstances: Circumstances): Range {
  if (!drawn) return { start: 0, end: turns.length }
  const { from, to } = drawn
  const last = to === undefined ? -1 : turns.findIndex(({ id }) => id === to)
  const end = last < 0 ? turns.length : last + 1
  const first = turns.findIndex(({ id }) => id === from)
  // The turn is gone: another answer took its place, or its messages were deleted.
  const start =
    first < 0 ? turns.findIndex(({ id }) => id === drawnFirst(turns, 'end', circumstances)?.from) : first
  return { start: Math.max(0, Math.min(start, end)), end }
}

function grown(turns: readonly Turn[], { start, end }: Range, side: Side): DrawnTurns | null {
  const from = turns[Math.max(0, side === 'older' ? start - REVEAL_STEP_TURNS : start)]
  const last = side === 'newer' ? end + REVEAL_STEP_TURNS : end
  if (!from) return null
  return last >= turns.length ? { from: from.id } : { from: from.id, to: turns[last - 1]!.id }
}
