/*
 * Runs preferences against the real `appKeyValueStore`, which the tests share and which is emptied
 * before each one. A restart or another window is played by creating a second preference for the
 * same key, or by writing to the store directly. Failures come from spies on the store.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { appKeyValueStore } from './store'
import { parseOneOf, storedPreference, storedPreferenceByOwner } from './storedPreference'

beforeEach(() => {
  vi.restoreAllMocks()
  for (const key of appKeyValueStore.keys()) appKeyValueStore.remove(key)
})

/**
 * Drops unusable elements but keeps the rest, so `[2,"x"]` becomes `[2]`. Anything but an array
 * gives null, which selects the fallback.
 */
const numbers = (value: unknown) => (Array.isArray(value) ? value.filter(Number.isFinite) : null)

test.each([
  [null, 'calm', [1]],
  ['loud', 'loud', [1]],
  ['"loud"', 'loud', [1]],
  ['shrill', 'calm', [1]],
  ['[2,"x"]', 'calm', [2]],
  ['[', 'calm', [1]],
  ['null', 'calm', [1]],
])('the stored text %s is read as the word %s and as the list %j', (storedText, word, list) => {
  if (storedText !== null) appKeyValueStore.set('k', storedText)
  expect(storedPreference('k', parseOneOf('calm', 'loud'), 'calm').get()).toBe(word)
  expect(storedPreference('k', numbers, [1]).get()).toEqual(list)
})

test('a preference survives a restart until it is reset, and its subscribers are notified', () => {
  const first = storedPreference('tone', parseOneOf('calm', 'loud'), 'calm')
  const listener = vi.fn()
  const stop = first.subscribe(listener)
  first.set('loud')
  stop()
  expect([
    appKeyValueStore.get('tone'),
    storedPreference('tone', parseOneOf('calm', 'loud'), 'calm').get(),
  ]).toEqual(['loud', 'loud'])
  // The listener has been removed by now, so its count stays at the 1 from `set('loud')`.
  first.reset()
  expect([appKeyValueStore.get('tone'), first.get(), listener.mock.calls.length]).toEqual([null, 'calm', 1])
})

test('if the store fails, the preference is only lost at the next start', () => {
  vi.spyOn(appKeyValueStore, 'get').mockImplementation(() => {
    throw new Error('locked')
  })
  vi.spyOn(appKeyValueStore, 'set').mockImplementation(() => {
    throw new Error('full')
  })
  const tone = storedPreference('tone', parseOneOf('calm', 'loud'), 'calm')
  expect(tone.get()).toBe('calm')
  // The write throws, but `update` still caches the value, and `get` then no longer asks the
  // store.
  tone.set('loud')
  expect(tone.get()).toBe('loud')
})

test('each owner has its own preference', () => {
  const toneOf = storedPreferenceByOwner('tone.', parseOneOf('calm', 'loud'), 'calm')
  toneOf('a').set('loud')
  expect([toneOf('a').get(), toneOf('b').get(), appKeyValueStore.keys()]).toEqual([
    'loud',
    'calm',
    ['tone.a'],
  ])
  // Cache and listeners belong to the object, so a second object for the same owner wouldn't
  // notify the subscribers of the first.
  expect(toneOf('a')).toBe(toneOf('a'))
})

test('a window that changes a part of a preference keeps the changes of another window', () => {
  const preference = storedPreference('seen', numbers, [])
  const listener = vi.fn()
  preference.subscribe(listener)
  preference.set([1])
  appKeyValueStore.set('seen', '[1,2]')
  preference.set([...preference.readLatest(), 3])
  // The three calls come from `set([1])`, from `readLatest`, which finds `[1,2]` instead of the
  // cached `[1]`, and from the last `set`.
  expect([appKeyValueStore.get('seen'), listener.mock.calls.length]).toEqual(['[1,2,3]', 3])
  // A value that couldn't be stored is still valid in this window.
  vi.spyOn(appKeyValueStore, 'set').mockImplementation(() => {
    throw new Error('full')
  })
  // The cache now pairs `[4]` with the text that is still stored, `[1,2,3]`. `readLatest` finds
  // that text unchanged, so it keeps `[4]`.
  preference.set([4])
  expect(preference.readLatest()).toEqual([4])
})
