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

test('explains a refusal with a change on the computer, even if the phone has already loaded that change', async () => {
  clearDialogs()
  await reportRefusal("Couldn't update item", invalidResponseError(), {
    before: 'as the prompt was opened',
    current: () => 'as the computer has it',
    refresh: async () => {},
  })
  expect(getActiveDialog()?.message).toMatch(/^This has changed on your computer/)
})
