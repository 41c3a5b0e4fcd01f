/*
 * Takes one key through reading, writing, listing and removing.
 */
import { expect, test } from 'vitest'
import { appKeyValueStore } from '@/platform/store'

test('a key that was never written or was removed has the value null', () => {
  // Every plain object inherits `constructor`, so a lookup in one would find a function instead of
  // null.
  expect(appKeyValueStore.get('constructor')).toBeNull()
  appKeyValueStore.set('constructor', 'x')
  expect([appKeyValueStore.get('constructor'), appKeyValueStore.keys()]).toEqual(['x', ['constructor']])
  appKeyValueStore.remove('constructor')
  expect(appKeyValueStore.get('constructor')).toBeNull()
})
