/*
 * The tests hand both installers small objects of their own, because importing the module already
 * runs them on the real Array and globalThis.
 */
import { expect, test } from 'vitest'
import { installPolyfills, installRandom } from './polyfills'

test('adds toSorted to engines without it, and leaves the original array unchanged', () => {
  // This prototype has no parent, so the installer's `in` check can't find an inherited toSorted.
  const Bare = { prototype: Object.create(null) as { toSorted?: typeof Array.prototype.toSorted } }
  installPolyfills(Bare)
  const numbers = [10, 9, 1]
  // Without a compare function, numbers are sorted as text, so 10 comes before 9.
  expect(Bare.prototype.toSorted?.call(numbers)).toEqual([1, 10, 9])
  expect(Bare.prototype.toSorted?.call(numbers, (a: number, b: number) => a - b)).toEqual([1, 9, 10])
  expect(numbers).toEqual([10, 9, 1])
  expect(Object.keys(Bare.prototype)).toEqual([])
})

test('keeps an existing source of random values', () => {
  const getRandomValues = () => {}
  const target = { crypto: { getRandomValues } }
  installRandom(target)
  expect(target.crypto.getRandomValues).toBe(getRandomValues)
})
