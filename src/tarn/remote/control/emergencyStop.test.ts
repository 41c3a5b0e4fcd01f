/*
 * Runs the emergency stop against fake requests that record their order and settle on demand, to
 * check what is sent, when, and how failures are reported.
 */
import { expect, test } from 'vitest'
import { TarnRpcError, tooLate } from '../../link/failures'
import { dispatchDesktopEmergencyStop } from './emergencyStop'

test('every stop leaves at once, and it is "stopped" only when all of them were confirmed', async () => {
  const asked: string[] = []
  // Stays pending until both stops have begun, so a cancellation that waited for it would be
  // missing from `asked`.
  const switchOff = Promise.withResolvers<void>()
  const stop = (cancel: (id: string) => Promise<void>) =>
    dispatchDesktopEmergencyStop(
      {
        switchOffControl: id => {
          asked.push(`off ${id}`)
          return switchOff.promise
        },
        cancel: id => {
          asked.push(id)
          return cancel(id)
        },
      },
      ['t1', 't1', ' ', undefined, 't2'],
    )
  const lost = stop(async id => {
    if (id === 't2') throw tooLate()
  })
  // Must precede the second stop, which adds to the same list. The repeated, blank and undefined
  // ids are gone.
  expect(asked).toEqual(['off t1', 't1', 't2'])
  const whole = stop(async () => {})
  switchOff.resolve()
  expect(await lost).toEqual({ ok: false, isControlOff: true, unconfirmed: ['t2'] })
  expect(await whole).toMatchObject({ ok: true })
})

test.each([
  [new TarnRpcError('Update Tarn on your computer.', 'UNSUPPORTED'), true],
  [tooLate(), false],
])('a computer without screen control has none to switch off: %s', async (failure, ok) => {
  // With no chats, only the kind of failure decides the result.
  const result = await dispatchDesktopEmergencyStop(
    { switchOffControl: () => Promise.reject(failure), cancel: async () => {} },
    [],
  )
  expect(result).toEqual({ ok, isControlOff: ok, unconfirmed: [] })
})
