// @vitest-environment happy-dom
import { act } from 'react'
import { afterEach, expect, test, vi } from 'vitest'
import type { Turn } from '@/tarn/conversation/conversationTypes'
import { renderRows, unmount } from '../testing/renderRows'
import { initialTurnRange } from './initialTranscriptScroll'
import { useRenderedTurns } from './useRenderedTurns'

afterEach(unmount)

const turnsOf = (...ids: string[]): Turn[] => ids.map(id => ({ id, items: [], copyText: '' }))
const manyTurns = turnsOf(...Array.from({ length: 40 }, (_, i) => `turn-${i}`))
let list: ReturnType<typeof useRenderedTurns>

function List({ turns = manyTurns }: { turns?: Turn[] }) {
  list = useRenderedTurns(turns, 'end', to => initialTurnRange(turns, to, { busy: false, agent: false }))
  return null
}

test('a delayed update of the rendered rows is dropped when the reader jumps to another turn', async () => {
  vi.useFakeTimers()
  await renderRows(<List />)
  // Waits at least 16 ms even with a delay of 0, so the jump below comes first and clears the
  // timer. Had it fired, the start would have moved from 3 to 4, where this range begins.
  await act(async () => list.shiftRange(undefined, { from: 'turn-4', to: 'turn-12' }, 1, 0))
  await act(async () => list.renderAround({ turnId: 'turn-3', offset: 0 }))
  await act(async () => list.renderMore('newer'))
  await act(async () => vi.advanceTimersByTime(1000))
  expect(list.range.start).toBe(3)
  vi.useRealTimers()
})

test('the first message of a new chat stays rendered when its id changes and another message follows', async () => {
  // `waiting` is missing from the second list, so the range falls back to its stored index 0 and
  // takes over the id `sent`, which the third list still contains.
  for (const ids of [['waiting'], ['sent', 'next'], ['sent', 'next', 'last']]) {
    await renderRows(<List turns={turnsOf(...ids)} />)
    expect(list.range).toEqual({ start: 0, end: ids.length })
  }
})

test('when the first rendered turn is hidden, the list starts with the next one', async () => {
  await renderRows(<List />)
  for (const first of [0, 12]) {
    await act(async () => list.renderAround({ turnId: `turn-${first}`, offset: 0 }))
    const { start } = list.range
    await renderRows(<List turns={manyTurns.toSpliced(start, 1)} />)
    expect(list.range.start).toBe(start)
    // This also removes the turn that has just become the first one, so the fallback to the stored
    // index must work twice in a row.
    const remaining = manyTurns.toSpliced(start, 5)
    await renderRows(<List turns={remaining} />)
    expect(list.range.start).toBe(start)
    await renderRows(<List turns={[...turnsOf('older'), ...remaining]} />)
    // Here the id decides and not the index: the first turn is found one place further down, and
    // `older` stays outside the range.
    expect(list.range.start).toBe(start + 1)
    await renderRows(<List />)
  }
})
