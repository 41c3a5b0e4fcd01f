// Sorted coordinates with a fast search. They are searched so often that a binary search would take too long.
import { lowerBound } from './spatialBoxIndex.ts'

export class CoordinateSearchIndex {
  readonly values: Float64Array
  private readonly min: number
  /**
   * To speed up the search, the range of the coordinates is divided into equal parts. These are the number of parts per
   * pixel, and the number of coordinates before each part.
   */
  private readonly partsPerPixel: number
  private readonly countBefore: Int32Array

  constructor(values: Float64Array) {
    const parts = 2 * values.length
    this.values = values
    this.min = values[0] ?? 0
    this.partsPerPixel = parts / ((values.at(-1) ?? 0) - this.min || 1)
    this.countBefore = new Int32Array(parts + 2).fill(values.length)
    for (let at = values.length - 1; at >= 0; at--) this.countBefore[this.intervalIndexOf(values[at]!)] = at
    for (let part = parts; part >= 0; part--)
      this.countBefore[part] = Math.min(this.countBefore[part]!, this.countBefore[part + 1]!)
  }

  private intervalIndexOf(value: number): number {
    return Math.max(
      0,
      Math.min(this.countBefore.length - 2, Math.floor((value - this.min) * this.partsPerPixel)),
    )
  }

  /** Returns the index of the first coordinate that isn't below `value`. */
  lowerBound(value: number): number {
    const part = this.intervalIndexOf(value)
    return lowerBound(this.values, value, this.countBefore[part], this.countBefore[part + 1])
  }
}
