/*
 * Compares the search with a plain count of the smaller values, from an empty array up to 60
 * coordinates.
 */
import { expect, it } from 'vitest'
import { randomFrom } from '../testing/random.ts'
import { CoordinateSearchIndex } from './coordinateSearchIndex.ts'

it('finds the same positions as a comparison with each value', () => {
  const random = randomFrom(1)
  for (const count of [0, 1, 2, 60]) {
    // The fourth power crowds coordinates towards 0, so they fill the equal parts unevenly.
    const coordinates = Array.from({ length: count }, () => random() ** 4 * 1000).sort((a, b) => a - b)
    const ruler = new CoordinateSearchIndex(new Float64Array(coordinates))
    // Covers values outside the range, exact matches and values just above them.
    for (const value of [-1, 2000, ...coordinates, ...coordinates.map(coordinate => coordinate + random())])
      expect(ruler.lowerBound(value)).toBe(coordinates.filter(coordinate => coordinate < value).length)
  }
})
