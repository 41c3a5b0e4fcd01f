// Places along an axis, from the first to the last. They are asked for so often that to halve them each time takes long.
import { firstFrom } from './boxRows.ts'

export class Ruler {
  readonly places: Float64Array
  private readonly least: number
  /** How many parts of equal length there are to a pixel, and how many places lie before each. */
  private readonly scale: number
  private readonly before: Int32Array

  constructor(places: Float64Array) {
    const parts = 2 * places.length
    this.places = places
    this.least = places[0] ?? 0
    this.scale = parts / ((places.at(-1) ?? 0) - this.least || 1)
    this.before = new Int32Array(parts + 2).fill(places.length)
    for (let at = places.length - 1; at >= 0; at--) this.before[this.partAt(places[at]!)] = at
    for (let part = parts; part >= 0; part--)
      this.before[part] = Math.min(this.before[part]!, this.before[part + 1]!)
  }

  private partAt(value: number): number {
    return Math.max(0, Math.min(this.before.length - 2, Math.floor((value - this.least) * this.scale)))
  }

  /** Where the first place stands that isn't before `value`. */
  firstFrom(value: number): number {
    const part = this.partAt(value)
    return firstFrom(this.places, value, this.before[part], this.before[part + 1])
  }
}
