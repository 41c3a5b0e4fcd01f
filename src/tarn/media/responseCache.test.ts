/*
 * Checks when `ResponseCache` requests, keeps, replaces and releases values. The loaders record
 * each key they are asked for and number their values, so an expected value such as `b2` tells
 * which request produced it. Promises that are already resolved make the order of steps
 * predictable: awaiting one lets the pending callbacks of the cache run. A last test pins the
 * names that `hashCacheKey` gives.
 */
import { expect, test } from 'vitest'
import { hashCacheKey } from './hashCacheKey'
import { ResponseCache } from './responseCache'

function createCache(limit: number) {
  const requests: string[] = []
  const released: string[] = []
  // Records what the cache gives up, in order, so a value released twice or too early shows up in
  // the list.
  const cache = new ResponseCache<string>(limit, value => released.push(value))
  // Returns a loader, so a key is recorded when the cache calls it, not when a test passes it in.
  const load = (key: string) => () => {
    requests.push(key)
    // The number counts the requests for all keys: b after a gives `b2`, not `b1`.
    return Promise.resolve(`${key}${requests.length}`)
  }
  return {
    responseCache: cache,
    requestedKeys: requests,
    releasedValues: released,
    loadValue: load,
    get: (key: string) => cache.getOrLoad(key, load(key)),
  }
}

test('views of the same key share one request, and the oldest value without a view is evicted', async () => {
  const { responseCache, requestedKeys, releasedValues, loadValue, get } = createCache(2)
  const closeOne = responseCache.loadAndRetain('a', loadValue('a'))
  const closeOther = responseCache.loadAndRetain('a', loadValue('a'))
  await get('a')
  // One of two views is still open, so a stays retained. When c exceeds the limit of 2, a is
  // skipped although it is the oldest, and b is evicted.
  closeOne()
  await get('b')
  await get('c')
  expect(requestedKeys).toEqual(['a', 'b', 'c'])
  expect(releasedValues).toEqual(['b2'])
  expect(responseCache.getCachedResult('a')).toEqual({ value: 'a1' })
  closeOther()
  // Reading a cached value doesn't move it to the end. So a is still the oldest, and now that no
  // view retains it, d evicts it.
  await get('a')
  await get('d')
  expect(releasedValues).toEqual(['b2', 'a1'])
})

test('a new mention requests the value again, and the old value stays until the new one arrives', async () => {
  const { responseCache, requestedKeys, releasedValues, loadValue, get } = createCache(2)
  const openView = (reloadKey: string) => responseCache.loadAndRetain('a', loadValue('a'), reloadKey)
  openView('first reply')
  await get('a')
  openView('first reply')
  // Without a reload key, a view accepts the cached value and never triggers a reload.
  responseCache.loadAndRetain('a', loadValue('a'))
  expect(requestedKeys).toEqual(['a'])
  openView('second reply')
  expect(responseCache.getCachedResult('a')).toEqual({ value: 'a1' })
  // One turn of the microtask queue is enough, because the loader's promise is already resolved.
  await Promise.resolve()
  expect([responseCache.getCachedResult('a'), releasedValues]).toEqual([{ value: 'a2' }, ['a1']])
  // The failed reload leaves `a2` in place and removes its key from the reload keys, so the next
  // view with "third reply" requests the value again. This loader doesn't record a request, which
  // is why that value is `a3`.
  responseCache.loadAndRetain('a', () => Promise.reject(new Error('lost')), 'third reply')
  await Promise.resolve()
  await Promise.resolve()
  expect(responseCache.getCachedResult('a')).toEqual({ value: 'a2' })
  openView('third reply')
  await Promise.resolve()
  expect(responseCache.getCachedResult('a')).toEqual({ value: 'a3' })
})

test('turns that appear one after another while their picture is loading share one request', async () => {
  const { responseCache, requestedKeys, loadValue } = createCache(2)
  // Stays pending until all three turns have appeared, so each finds an entry without a result.
  const response = Promise.withResolvers<string>()
  const load = () => {
    // Called just to record the request. Its value is ignored.
    void loadValue('a')()
    return response.promise
  }
  for (const turn of ['last turn', 'earlier turn', 'first turn']) {
    responseCache.loadAndRetain('a', load, turn)
    // A timer lets all pending callbacks run first, as if the turns were rendered separately.
    await new Promise(done => setTimeout(done))
  }
  response.resolve('picture')
  await new Promise(done => setTimeout(done))
  expect(requestedKeys).toEqual(['a'])
})

// The cache still holds the very value that the reload returns. Releasing it would free something
// that views are using.
test("a value that is unchanged after two reloads isn't released", async () => {
  const { responseCache, releasedValues, get } = createCache(2)
  const value = await get('a')
  for (const reloadKey of ['second reply', 'third reply'])
    responseCache.loadAndRetain('a', () => Promise.resolve(value), reloadKey)
  await Promise.resolve()
  expect([responseCache.getCachedResult('a'), releasedValues]).toEqual([{ value }, []])
})

test.each([
  ['in order', [0, 1]],
  ['in reverse order', [1, 0]],
])(
  'after two reloads at the same time, whose responses arrive %s, the newer value stays',
  async (_, order) => {
    const { responseCache, releasedValues, get } = createCache(2)
    await get('a')
    // Both reloads start before either response arrives. "older" gets reload number 1 and "newer"
    // gets 2, and the functions returned here deliver the responses in the order of the row.
    const responses = ['older', 'newer'].map(reloadKey => {
      const response = Promise.withResolvers<string>()
      responseCache.loadAndRetain('a', () => response.promise, reloadKey)
      return () => response.resolve(reloadKey)
    })
    for (const index of order) {
      responses[index]!()
      await Promise.resolve()
    }
    expect(responseCache.getCachedResult('a')).toEqual({ value: 'newer' })
    // In order, "older" replaces `a1` and is then replaced itself. In reverse, "older" finds an
    // entry with a higher reload number and is released without being stored.
    expect(releasedValues.toSorted()).toEqual(['a1', 'older'])
  },
)

test('reports a failure to everyone who waits for it, and loads the value again for the next request', async () => {
  const { responseCache, get } = createCache(2)
  const failure = new Error('lost')
  responseCache.loadAndRetain('a', () => Promise.reject(failure))
  // This loader is never called, because the first request is still pending and its promise is
  // shared.
  await expect(responseCache.getOrLoad('a', () => Promise.reject(failure))).rejects.toBe(failure)
  expect(responseCache.getCachedResult('a')).toEqual({ failure })
  // A stored failure doesn't count as cached, so this call loads again. The failing loaders
  // recorded nothing, hence `a1`.
  expect(await get('a')).toBe('a1')
  expect(responseCache.getCachedResult('a')).toEqual({ value: 'a1' })
})

test('releases a value that arrives after its entry was deleted', async () => {
  const { responseCache, releasedValues, get } = createCache(2)
  const late = get('a')
  // There is no result to release yet. `a1` is released when it arrives and finds another entry
  // under its key.
  responseCache.delete('a')
  expect(await get('a')).toBe('a2')
  await late
  expect(releasedValues).toEqual(['a1'])
  // `set` deletes the existing entry first, which releases `a2`.
  responseCache.set('a', 'own')
  expect(releasedValues).toEqual(['a1', 'a2'])
  expect(responseCache.getCachedResult('a')).toEqual({ value: 'own' })
  const tooLate = get('b')
  // Releases "own" at once, but `b3` only after its response arrives, so it comes last.
  responseCache.clear()
  await tooLate
  expect(releasedValues).toEqual(['a1', 'a2', 'own', 'b3'])
  expect([responseCache.getCachedResult('a'), responseCache.getCachedResult('b')]).toEqual([null, null])
})

// Fixed results, because a change to the hash would give existing keys other names.
test('hashes keys to short names', () => {
  expect(hashCacheKey('')).toBe('811c9dc501000193')
  expect(hashCacheKey('abc')).toBe('1a47e90b5d4dbc66')
})
