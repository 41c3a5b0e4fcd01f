import { expect, test } from 'vitest'
import { lineAt } from './FileRows'

test('each folder steps in, and leaves names their room however deep it lies', () => {
  expect([0, 1, 2].map(lineAt)).toEqual([44, 60, 76])
  expect(lineAt(16)).toBeGreaterThan(lineAt(15))
  expect(lineAt(16)).toBeLessThan(320 * 0.7)
})
