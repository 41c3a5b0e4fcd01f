// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type { Turn } from '@/tarn/conversation/types'
import { leave, read } from '../testing/reader'
import { drawnFirst } from './openWindow'
import { useDrawnTurns } from './useDrawnTurns'

afterEach(leave)

const turnsOf = (...ids: string[]): Turn[] => ids.map(id => ({ id, items: [], copyText: '' }))
/**
 * Each id contains the turn's index, so `range.start` can be compared with the ids directly.
 */
const many = turnsOf(...Array.from({ length: 40 }, (_, i) => `turn-${i}`))
/**
 * Each render of `List` replaces this with the hook's latest result, so the tests read it again
 * after every `act`.
 */
let list: ReturnType<typeof useDrawnTurns>

function List({ turns = many }: { turns?: Turn[] }) {
  list = useDrawnTurns(turns, 'end', to => drawnFirst(turns, to, { busy: false, agent: false }))
  return null
}

test('rows that are due around one place are not cut from another that the reader was led to meanwhile', async () => {
  vi.useFakeTimers()
  await read(<List />)
  await act(async () => list.slide(undefined, { from: 'turn-4', to: 'turn-12' }, 1, 0))
  await act(async () => list.draw({ turnId: 'turn-3', into: 0 }))
  await act(async () => list.drawMore('newer'))
  await act(async () => vi.advanceTimersByTime(1000))
  // `turn-3` has index 3. If the range that was handed to `slide` were still applied when the
  // timers run, the start would be 4.
  expect(list.range.start).toBe(3)
  vi.useRealTimers()
})

test('the first message of a new chat stays when the next one is written, though it has another id by then', async () => {
  // In the second step the only id is replaced, so a range that still started at `waiting` would
  // match no turn.
  for (const ids of [['waiting'], ['sent'], ['sent', 'next']]) {
    await read(<List turns={turnsOf(...ids)} />)
    expect(list.range).toEqual({ start: 0, end: ids.length })
  }
})
