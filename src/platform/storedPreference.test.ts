import { beforeEach, expect, test, vi } from 'vitest'
import { store } from './store'
import { parseOneOf, storedPreference, storedPreferenceByOwner } from './storedPreference'

beforeEach(() => {
  vi.restoreAllMocks()
  for (const key of store.keys()) store.remove(key)
})

const numbers = (kept: unknown) => (Array.isArray(kept) ? kept.filter(Number.isFinite) : null)

test.each([
  [null, 'calm', [1]],
  ['loud', 'loud', [1]],
  ['"loud"', 'loud', [1]],
  ['shrill', 'calm', [1]],
  ['[2,"x"]', 'calm', [2]],
  ['[', 'calm', [1]],
  ['null', 'calm', [1]],
])('%s is read as the word %s and as the list %j', (kept, word, list) => {
  if (kept !== null) store.set('k', kept)
  expect(storedPreference('k', parseOneOf('calm', 'loud'), 'calm').get()).toBe(word)
  expect(storedPreference('k', numbers, [1]).get()).toEqual(list)
})

test('a choice outlives the app until it is forgotten, and everybody hears of it', () => {
  const first = storedPreference('tone', parseOneOf('calm', 'loud'), 'calm')
  const heard = vi.fn()
  const stop = first.subscribe(heard)
  first.set('loud')
  stop()
  expect([store.get('tone'), storedPreference('tone', parseOneOf('calm', 'loud'), 'calm').get()]).toEqual([
    'loud',
    'loud',
  ])
  first.reset()
  expect([store.get('tone'), first.get(), heard.mock.calls.length]).toEqual([null, 'calm', 1])
})

test('a store that refuses costs only the next start', () => {
  vi.spyOn(store, 'get').mockImplementation(() => {
    throw new Error('locked')
  })
  vi.spyOn(store, 'set').mockImplementation(() => {
    throw new Error('full')
  })
  const tone = storedPreference('tone', parseOneOf('calm', 'loud'), 'calm')
  expect(tone.get()).toBe('calm')
  tone.set('loud')
  expect(tone.get()).toBe('loud')
})

test('each owner has its own', () => {
  const toneOf = storedPreferenceByOwner('tone.', parseOneOf('calm', 'loud'), 'calm')
  toneOf('a').set('loud')
  expect([toneOf('a').get(), toneOf('b').get(), store.keys()]).toEqual(['loud', 'calm', ['tone.a']])
  expect(toneOf('a')).toBe(toneOf('a'))
})

test('two windows share it: who changes a part of it leaves what the other one wrote', () => {
  const here = storedPreference('seen', numbers, [])
  const heard = vi.fn()
  here.subscribe(heard)
  here.set([1])
  store.set('seen', '[1,2]')
  here.set([...here.readLatest(), 3])
  expect([store.get('seen'), heard.mock.calls.length]).toEqual(['[1,2,3]', 3])
  // One that found no room holds all the same.
  vi.spyOn(store, 'set').mockImplementation(() => {
    throw new Error('full')
  })
  here.set([4])
  expect(here.readLatest()).toEqual([4])
})
