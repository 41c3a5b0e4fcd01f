/*
 * Checks with fake timers that NameSaver sends a trimmed name once after a pause, skips blank or
 * unchanged names, and sends at once on flush.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { systemClock } from '@/tarn/clock'
import { NameSaver } from './nameSaver'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a name goes out once when the typing rests, or when the page closes', async () => {
  const sent: string[] = []
  const saver = new NameSaver(systemClock, 'Ada', async name => sent.push(name) > 0)
  // Each wait of 600 ms is shorter than the pause of 700 ms, so every new text restarts it.
  for (const typed of ['Adal', 'Adali', ' Adalin ']) {
    saver.typed(typed)
    await vi.advanceTimersByTimeAsync(600)
  }
  expect(sent).toEqual([])
  await vi.advanceTimersByTimeAsync(200)
  expect(sent).toEqual(['Adalin'])

  for (const nothingNew of ['Adalin  ', '   ']) {
    saver.typed(nothingNew)
    await vi.advanceTimersByTimeAsync(2000)
  }
  saver.typed('Bea')
  saver.flush()
  await vi.advanceTimersByTimeAsync(2000)
  expect(sent).toEqual(['Adalin', 'Bea'])
})
