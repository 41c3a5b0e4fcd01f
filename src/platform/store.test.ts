import { expect, test } from 'vitest'
import { store } from '@/platform/store'

test('a key that was never written or was removed has the value null', () => {
  expect(store.get('constructor')).toBeNull()
  store.set('constructor', 'x')
  expect([store.get('constructor'), store.keys()]).toEqual(['x', ['constructor']])
  store.remove('constructor')
  expect(store.get('constructor')).toBeNull()
})
