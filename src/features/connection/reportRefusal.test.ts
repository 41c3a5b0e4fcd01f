import { expect, test, vi } from 'vitest'
import { dropped, senseless, tooLate, unreachable } from '@/tarn/link/failures'
import { failAfterReading } from './reportRefusal'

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
