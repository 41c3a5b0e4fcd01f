/*
 * Checks how often `TarnbotRoomStore` requests a room and which response it keeps. Fake timers
 * drive the polling, and promises settled by hand decide the order of the responses.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { systemClock } from '@/tarn/clock'
import type { RoomView } from '@/tarn/tarnbots/chatRoomData'
import { TarnbotRoomStore } from './tarnbotRoomStore'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

const room = (name: string, working = false) => ({ name, working }) as RoomView

test('loads a working room every second and an idle room every five seconds, until polling stops', async () => {
  let working = true
  const fetchRoom = vi.fn(async () => room('crew', working))
  const stop = new TarnbotRoomStore(systemClock, fetchRoom).startPolling()
  // Requests go out at 0, 1000, 2000 and 3000 ms.
  await vi.advanceTimersByTimeAsync(3500)
  expect(fetchRoom).toHaveBeenCalledTimes(4)
  working = false
  // The timer set at 3000 ms still fires at 4000. That response is idle, so the next request
  // follows at 9000, and the one after it would come at 14,000, past the 13,500 reached here.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(fetchRoom).toHaveBeenCalledTimes(6)
  stop()
  await vi.advanceTimersByTimeAsync(60_000)
  expect(fetchRoom).toHaveBeenCalledTimes(6)
})

test('ignores a late response, and keeps the last view if a request fails', async () => {
  const responses: PromiseWithResolvers<RoomView>[] = []
  const reader = new TarnbotRoomStore(systemClock, () => {
    const answer = Promise.withResolvers<RoomView>()
    responses.push(answer)
    return answer.promise
  })
  const readings = [reader.refresh(), reader.refresh()]
  responses[1]?.resolve(room('new'))
  // The older request is answered last, and its response must not replace the newer one.
  responses[0]?.resolve(room('old'))
  await Promise.all(readings)
  expect(reader.snapshot().view?.name).toBe('new')

  const failing = reader.refresh()
  responses[2]?.reject(new Error('away'))
  await failing
  expect(reader.snapshot()).toMatchObject({ view: { name: 'new' }, error: { message: 'away' } })
})
