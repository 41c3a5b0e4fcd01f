import { expect, test, vi } from 'vitest'
import {
  connectionLostError,
  invalidResponseError,
  timeoutError,
  unreachableError,
} from '@/tarn/link/failures'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { refreshIfRefusedAndRethrow, reportRefusal } from './reportRefusal'

test.each([
  ['refused by the computer', invalidResponseError(), 1],
  ['that got no answer in time', timeoutError(), 0],
  ['whose link broke', connectionLostError(), 0],
  ['without a link', unreachableError(), 0],
])(
  'what was shown is read again after a change %s, unless that would hold up the failure',
  async (_, failure, readings) => {
    const refresh = vi.fn(async () => {})
    await expect(refreshIfRefusedAndRethrow(failure, refresh)).rejects.toBe(failure)
    expect(refresh).toHaveBeenCalledTimes(readings)
  },
)

test('a refusal is put down to what changed at the computer, also when that was read before it came', async () => {
  clearDialogs()
  await reportRefusal("Couldn't update item", invalidResponseError(), {
    before: 'as the prompt was opened',
    current: () => 'as the computer has it',
    refresh: async () => {},
  })
  expect(getActiveDialog()?.message).toMatch(/^This has changed on your computer/)
})
