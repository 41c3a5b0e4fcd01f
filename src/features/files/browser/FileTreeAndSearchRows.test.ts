/*
 * Checks insets at depths 0 to 2, then that depth 16 still indents further but stays below 224.
 */
import { expect, test } from 'vitest'
import { treeRowDividerInset } from './FileTreeAndSearchRows'

test('indents each level further, but leaves enough space for names at any depth', () => {
  expect([0, 1, 2].map(treeRowDividerInset)).toEqual([44, 60, 76])
  expect(treeRowDividerInset(16)).toBeGreaterThan(treeRowDividerInset(15))
  expect(treeRowDividerInset(16)).toBeLessThan(320 * 0.7)
})
