/*
 * Checks that a prefetched response is handed out once, per pairing and for a limited time.
 * Responses are numbered by a counter, so a token tells which request it came from.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { RunCommand } from '@/tarn/methods/command'
import { prefetch, queryWithPrefetch } from './prefetch'

const url = 'http://localhost:5173'
let requestCount = 0
const command = (async () => ({ token: String(++requestCount) })) as unknown as RunCommand
const phone = { command, deviceKey: 'a' }
const requestPreview = (requester = phone) =>
  queryWithPrefetch(requester, 'media.localPreviewSession', { url })

beforeEach(() => {
  vi.useFakeTimers()
  requestCount = 0
})

test('a prefetched response is used only once, and only for the same pairing', async () => {
  prefetch(phone, 'media.localPreviewSession', { url })
  prefetch(phone, 'media.localPreviewSession', { url })
  expect(requestCount).toBe(1)
  // The device key is part of the cache key, so `b` sends request 2. Then `a` takes and removes
  // response 1, and its next call sends request 3.
  expect(await requestPreview({ ...phone, deviceKey: 'b' })).toEqual({ token: '2' })
  expect(await requestPreview()).toEqual({ token: '1' })
  expect(await requestPreview()).toEqual({ token: '3' })
})

test('a prefetched response expires if no screen requests it', async () => {
  prefetch(phone, 'media.localPreviewSession', { url })
  vi.advanceTimersByTime(60_000)
  expect(await requestPreview()).toEqual({ token: '2' })
})
