/*
 * Checks, with a hand-set clock and counted ids, when a command gets its earlier id back. Before
 * each test the time returns to 0 and the memory of failures is new.
 */
import { beforeEach, expect, test } from 'vitest'
import { createCommandIds, RETRY_WINDOW_MS, type ReusableCommandIds } from './commandIds'

let now: number
let ids: ReusableCommandIds

beforeEach(() => {
  now = 0
  let made = 0
  ids = createCommandIds(
    () => `id-${++made}`,
    () => now,
  )
})

const failAfterTaking = (key: string) => {
  const id = ids.take(key)
  ids.settle(key, id, false)
  return id
}

test('a repetition within a minute of the failure carries the same id', () => {
  const id = failAfterTaking('send')
  // The window includes its last millisecond: 60,000 - 0 <= 60,000.
  now = RETRY_WINDOW_MS
  expect(ids.take('send')).toBe(id)
})

test('a later one, one after a success and one beside the first carry another', () => {
  const id = failAfterTaking('send')
  now = RETRY_WINDOW_MS + 1
  const second = ids.take('send')
  expect(second).not.toBe(id)
  expect(ids.take('send')).not.toBe(second)
  ids.settle('send', second, true)
  expect(ids.take('send')).not.toBe(second)
})

test('only so many failures are remembered', () => {
  const first = failAfterTaking('first')
  // The 128th of these makes 129 remembered keys, one too many, so the oldest, `first`, is
  // dropped.
  for (let other = 0; other < 128; other++) failAfterTaking(`other ${other}`)
  expect(ids.take('first')).not.toBe(first)
})
