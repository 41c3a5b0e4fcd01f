/*
 * Follows which handler the lookup returns while three registrations, two of them for the same
 * chat, are closed one by one.
 */
import { expect, test } from 'vitest'
import { getChatEditHandler, setChatEditHandler } from './chatImageEditHandlers'

test("an edit goes to the image's own chat, or else to the last one that is still open", () => {
  const [first, second, again] = [async () => {}, async () => {}, async () => {}]
  const closeFirst = setChatEditHandler('first', first)
  const closeSecond = setChatEditHandler('second', second)
  const closeAgain = setChatEditHandler('first', again)
  expect(getChatEditHandler('second')).toBe(second)
  expect(getChatEditHandler()).toBe(again)
  closeAgain()
  expect(getChatEditHandler('first')).toBe(first)
  closeSecond()
  // Only the first registration is left, so a lookup without an id falls back to it.
  expect(getChatEditHandler()).toBe(first)
  closeFirst()
  expect(getChatEditHandler('first')).toBeUndefined()
})
