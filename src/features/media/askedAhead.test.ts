/*
 * Uses a command that counts its calls, together with fake timers, to check that an answer
 * requested early is shared, handed out once, kept apart by device key and dropped once its time
 * is up.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { Command } from '@/tarn/methods/vocabulary'
import { ask, askAhead } from './askedAhead'

const url = 'http://localhost:5173'
let asked = 0
const command = (async () => ({ token: String(++asked) })) as unknown as Command
const phone = { command, deviceKey: 'a' }
const preview = (asker = phone) => ask(asker, 'media.localPreviewSession', { url })

beforeEach(() => {
  vi.useFakeTimers()
  asked = 0
})

test('what was asked ahead is given once, and to its own pairing only', async () => {
  askAhead(phone, 'media.localPreviewSession', { url })
  askAhead(phone, 'media.localPreviewSession', { url })
  expect(asked).toBe(1)
  // Device b finds nothing stored and asks directly, which takes token 2 and leaves token 1 for
  // device a.
  expect(await preview({ ...phone, deviceKey: 'b' })).toEqual({ token: '2' })
  expect(await preview()).toEqual({ token: '1' })
  expect(await preview()).toEqual({ token: '3' })
})

test('an answer that nobody came for grows old', async () => {
  askAhead(phone, 'media.localPreviewSession', { url })
  vi.advanceTimersByTime(60_000)
  expect(await preview()).toEqual({ token: '2' })
})
