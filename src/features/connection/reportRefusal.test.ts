/*
 * Checks that a refused change, and none of the three connection failures, loads the item again,
 * and that the dialog speaks of a change on the computer only after such a refusal. The failures
 * come from the link's own factories, so the expectations depend on how `deliveryStatus` sorts
 * them.
 */
import { expect, test, vi } from 'vitest'
import {
  connectionLostError,
  invalidResponseError,
  timeoutError,
  unreachableError,
} from '@/tarn/link/requestErrors'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { refreshIfRefusedAndRethrow, reportRefusal } from './reportRefusal'

test.each([
  ['refused by the computer', invalidResponseError(), 1],
  ['no response in time', timeoutError(), 0],
  ['connection lost', connectionLostError(), 0],
  ['computer unreachable', unreachableError(), 0],
])('refreshes the data only if the change was refused: %s', async (_, failure, readings) => {
  const refresh = vi.fn(async () => {})
  await expect(refreshIfRefusedAndRethrow(failure, refresh)).rejects.toBe(failure)
  expect(refresh).toHaveBeenCalledTimes(readings)
})

test.each([
  ['refused by the computer', invalidResponseError(), /^This has changed on your computer/],
  ['computer unreachable', unreachableError(), /^Can't reach your computer/],
])('a change that the phone has already loaded explains only a refusal: %s', async (_, failure, message) => {
  // Both rows share one dialog queue. A dialog left over from the first could otherwise still be
  // the active one in the second.
  clearDialogs()
  await reportRefusal("Couldn't update item", failure, {
    before: 'as the prompt was opened',
    // Differs from `before`, so the item counts as changed in both rows, and only the kind of
    // failure decides the message.
    current: () => 'as the computer has it',
    refresh: async () => {},
  })
  expect(getActiveDialog()?.message).toMatch(message)
})
