import { expect, test } from 'vitest'
import { hashCacheKey } from './hashCacheKey'
import { ResponseCache } from './responseCache'

function createCache(limit: number) {
  const requests: string[] = []
  const released: string[] = []
  const cache = new ResponseCache<string>(limit, value => released.push(value))
  const load = (key: string) => () => {
    requests.push(key)
    return Promise.resolve(`${key}${requests.length}`)
  }
  return {
    answers: cache,
    asked: requests,
    dropped: released,
    ask: load,
    get: (key: string) => cache.getOrLoad(key, load(key)),
  }
}

test('views of the same key share one request, and the oldest value without a view is evicted', async () => {
  const { answers, asked, dropped, ask, get } = createCache(2)
  const closeOne = answers.loadWhileViewed('a', ask('a'))
  const closeOther = answers.loadWhileViewed('a', ask('a'))
  await get('a')
  closeOne()
  await get('b')
  await get('c')
  expect(asked).toEqual(['a', 'b', 'c'])
  expect(dropped).toEqual(['b2'])
  expect(answers.getCachedResult('a')).toEqual({ value: 'a1' })
  closeOther()
  await get('a')
  await get('d')
  expect(dropped).toEqual(['b2', 'a1'])
})

test('a new mention requests the value again, and the old value stays until the new one arrives', async () => {
  const { answers, asked, dropped, ask, get } = createCache(2)
  const look = (namedBy: string) => answers.loadWhileViewed('a', ask('a'), namedBy)
  look('first reply')
  await get('a')
  look('first reply')
  answers.loadWhileViewed('a', ask('a'))
  expect(asked).toEqual(['a'])
  look('second reply')
  expect(answers.getCachedResult('a')).toEqual({ value: 'a1' })
  await Promise.resolve()
  expect([answers.getCachedResult('a'), dropped]).toEqual([{ value: 'a2' }, ['a1']])
  answers.loadWhileViewed('a', () => Promise.reject(new Error('lost')), 'third reply')
  await Promise.resolve()
  await Promise.resolve()
  expect(answers.getCachedResult('a')).toEqual({ value: 'a2' })
  look('third reply')
  await Promise.resolve()
  expect(answers.getCachedResult('a')).toEqual({ value: 'a3' })
})

test('reports a failure to everyone who waits for it, and loads the value again for the next request', async () => {
  const { answers, get } = createCache(2)
  const failure = new Error('lost')
  answers.loadWhileViewed('a', () => Promise.reject(failure))
  await expect(answers.getOrLoad('a', () => Promise.reject(failure))).rejects.toBe(failure)
  expect(answers.getCachedResult('a')).toEqual({ failure })
  expect(await get('a')).toBe('a1')
  expect(answers.getCachedResult('a')).toEqual({ value: 'a1' })
})

test('releases a value that arrives after its entry was deleted', async () => {
  const { answers, dropped, get } = createCache(2)
  const late = get('a')
  answers.delete('a')
  expect(await get('a')).toBe('a2')
  await late
  expect(dropped).toEqual(['a1'])
  answers.set('a', 'own')
  expect(dropped).toEqual(['a1', 'a2'])
  expect(answers.getCachedResult('a')).toEqual({ value: 'own' })
  const tooLate = get('b')
  answers.clear()
  await tooLate
  expect(dropped).toEqual(['a1', 'a2', 'own', 'b3'])
  expect([answers.getCachedResult('a'), answers.getCachedResult('b')]).toEqual([null, null])
})

test('hashes keys to short names', () => {
  expect(hashCacheKey('')).toBe('811c9dc501000193')
  expect(hashCacheKey('abc')).toBe('1a47e90b5d4dbc66')
})
