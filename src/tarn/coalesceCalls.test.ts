import { expect, test } from 'vitest'
import { coalesceCalls } from './coalesceCalls'

test('a hundred calls cause only two reads, and the second one includes every change', async () => {
  let state = 0
  let running = 0
  const seen: number[] = []
  const refresh = coalesceCalls(async () => {
    expect(++running).toBe(1)
    const read = state
    await Promise.resolve()
    running--
    seen.push(read)
  })
  const wishes = Array.from({ length: 100 }, () => {
    state++
    return refresh()
  })
  await Promise.all(wishes)
  expect(seen).toEqual([1, 100])
  state++
  await refresh()
  expect(seen).toEqual([1, 100, 101])
})
