// Places along an axis, from the first to the last. They are asked for so often that to halve them each time takes long.
import { lowerBound } from './boxIndex.ts'

export class SortedCoordinates {
  readonly values: Float64Array
  private readonly min: number
  /** How many parts of equal length there are to a pixel, and how many places lie before each. */
  private readonly partsPerPixel: number
  private readonly countBefore: Int32Array

  constructor(values: Float64Array) {
    const parts = 2 * values.length
    this.values = values
    this.min = values[0] ?? 0
    this.partsPerPixel = parts / ((values.at(-1) ?? 0) - this.min || 1)
    this.countBefore = new Int32Array(parts + 2).fill(values.length)
    for (let at = values.length - 1; at >= 0; at--) this.countBefore[this.bucketIndexOf(values[at]!)] = at
    for (let part = parts; part >= 0; part--)
      this.countBefore[part] = Math.min(this.countBefore[part]!, this.countBefore[part + 1]!)
  }

  private bucketIndexOf(value: number): number {
    return Math.max(
      0,
      Math.min(this.countBefore.length - 2, Math.floor((value - this.min) * this.partsPerPixel)),
    )
  }

  /** Where the first place stands that isn't before `value`. */
  lowerBound(value: number): number {
    const part = this.bucketIndexOf(value)
    return lowerBound(this.values, value, this.countBefore[part], this.countBefore[part + 1])
  }
}
