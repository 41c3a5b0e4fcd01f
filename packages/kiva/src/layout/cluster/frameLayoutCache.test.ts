/*
 * Checks that the cache returns a stored layout for the same input, and computes a new one when a
 * sort key differs.
 */
import { expect, it } from 'vitest'
import { newGraphNode } from '../layered/layeredLayoutTypes.ts'
import { type LayoutCacheByGroup, layoutFrameCached } from './frameLayoutCache.ts'

it("reuses a layout only for identical values: a missing key isn't an infinite one", () => {
  const cache: LayoutCacheByGroup = new Map()
  const gaps = { nodeSep: 10, edgeSep: 10, rankSep: 10, portSep: 10 }
  const places = (key: number) => {
    const vertices = [key, 1].map(value => ({ ...newGraphNode(20, 20), key: value }))
    return layoutFrameCached(cache, 0, vertices, [], gaps).vertices
  }
  const first = places(Number.NaN)
  expect(first.map(({ x }) => x)).toEqual([10, 40])
  // Infinity sorts after 1, so the boxes swap places.
  expect(places(Number.POSITIVE_INFINITY).map(({ x }) => x)).toEqual([40, 10])
  // `toBe` compares identity, which a recomputed array would fail.
  expect(places(Number.NaN)).toBe(first)
})
