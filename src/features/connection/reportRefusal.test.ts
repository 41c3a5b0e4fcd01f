import { expect, test, vi } from 'vitest'
import { dropped, senseless, tooLate, unreachable } from '@/tarn/link/failures'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { failAfterReading, reportRefusal } from './reportRefusal'

test.each([
  ['refused by the computer', senseless(), 1],
  ['that got no answer in time', tooLate(), 0],
  ['whose link broke', dropped(), 0],
  ['without a link', unreachable(), 0],
])(
  'what was shown is read again after a change %s, unless that would hold up the failure',
  async (_, failure, readings) => {
    const refresh = vi.fn(async () => {})
    await expect(failAfterReading(failure, refresh)).rejects.toBe(failure)
    expect(refresh).toHaveBeenCalledTimes(readings)
  },
)

test('a refusal is put down to what changed at the computer, also when that was read before it came', async () => {
  clearDialogs()
  await reportRefusal("Couldn't update item", senseless(), {
    seen: 'as the prompt was opened',
    read: () => 'as the computer has it',
    refresh: async () => {},
  })
  expect(getActiveDialog()?.message).toMatch(/^This has changed on your computer/)
})
