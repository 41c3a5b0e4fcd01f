/*
 * Checks when a repeated command keeps its id, using a hand-set time and numbered ids, so that a
 * reused id is distinguishable from a new one.
 */
import { beforeEach, expect, test } from 'vitest'
import { createCommandIds, RETRY_WINDOW_MS, type RetryCommandIdProvider } from './retryCommandIds'

let now: number
let ids: RetryCommandIdProvider

beforeEach(() => {
  now = 0
  let idCount = 0
  ids = createCommandIds(
    () => `id-${++idCount}`,
    () => now,
  )
})

const failAfterTaking = (key: string) => {
  const id = ids.take(key)
  ids.settle(key, id, false)
  return id
}

test('a command that is repeated within a minute after a failure gets the same id', () => {
  const id = failAfterTaking('send')
  // The failure was at 0, and the window's end still counts as inside.
  now = RETRY_WINDOW_MS
  expect(ids.take('send')).toBe(id)
})

test('a command gets a new id if it is repeated later, after a success, or while the first one is still running', () => {
  const id = failAfterTaking('send')
  now = RETRY_WINDOW_MS + 1
  const second = ids.take('send')
  expect(second).not.toBe(id)
  // `second` hasn't been settled yet, so its id isn't shared.
  expect(ids.take('send')).not.toBe(second)
  ids.settle('send', second, true)
  expect(ids.take('send')).not.toBe(second)
})

test('only a limited number of failed commands is remembered', () => {
  const first = failAfterTaking('first')
  // These 128 distinct keys push out `first`, although no time has passed.
  for (let other = 0; other < 128; other++) failAfterTaking(`other ${other}`)
  expect(ids.take('first')).not.toBe(first)
})
