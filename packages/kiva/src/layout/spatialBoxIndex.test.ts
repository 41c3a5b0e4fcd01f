/*
 * Compares `SpatialBoxIndex` with a plain filter over the same random boxes. The seeds make each
 * run repeatable.
 */
import { describe, expect, it } from 'vitest'
import { randomFrom } from '../testing/random.ts'
import { SpatialBoxIndex } from './spatialBoxIndex.ts'

type Box = readonly [left: number, top: number, right: number, bottom: number]

describe('boxes near an area', () => {
  it.each([1, 2, 3])('are the same as when every box is checked (seed %i)', seed => {
    const random = randomFrom(seed)
    const any = (count: number) => Math.floor(random() * count)
    const anyBox = (maxSize: number): Box => {
      const [left, top] = [any(50), any(50)]
      return [left, top, left + any(maxSize), top + any(maxSize)]
    }
    const boxes = Array.from({ length: 60 }, () => anyBox(12))
    const rows = new SpatialBoxIndex(boxes, box => box)
    for (let round = 0; round < 100; round++) {
      const [left, top, right, bottom] = anyBox(20)
      // Equal edges count as touching: a box that ends at 10 is near an area that starts at 10.
      const near = boxes.filter(box => box[0] <= right && box[2] >= left && box[1] <= bottom && box[3] >= top)
      // Compared as sets, because the index returns boxes row by row, not in their original order.
      expect(new Set(rows.boxesTouching(left, top, right, bottom))).toEqual(new Set(near))
    }
  })
})
