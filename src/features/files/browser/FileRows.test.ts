/*
 * Checks the inset's growth: 16 per level at first, then less, staying below 224 at depth 16.
 */
import { expect, test } from 'vitest'
import { treeRowDividerInset } from './FileRows'

test('each folder steps in, and leaves names their room however deep it lies', () => {
  expect([0, 1, 2].map(treeRowDividerInset)).toEqual([44, 60, 76])
  expect(treeRowDividerInset(16)).toBeGreaterThan(treeRowDividerInset(15))
  expect(treeRowDividerInset(16)).toBeLessThan(320 * 0.7)
})
