/*
 * Checks that overlapping calls never run the function simultaneously, yet finish with the latest
 * state.
 */
import { expect, test } from 'vitest'
import { coalesceCalls } from './coalesceCalls'

test('a hundred calls cause only two reads, and the second one includes every change', async () => {
  let state = 0
  let running = 0
  const readStates: number[] = []
  const refresh = coalesceCalls(async () => {
    expect(++running).toBe(1)
    const current = state
    // The first call has read 1 before this pause; the other 99 share one repeat, which reads 100.
    await Promise.resolve()
    running--
    readStates.push(current)
  })
  const calls = Array.from({ length: 100 }, () => {
    state++
    return refresh()
  })
  await Promise.all(calls)
  expect(readStates).toEqual([1, 100])
  state++
  await refresh()
  expect(readStates).toEqual([1, 100, 101])
})
