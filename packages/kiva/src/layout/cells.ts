// Finds what lies near a place without asking all there is, where that stands in no rows: by the cells of a coarse grid.

const ACROSS = 64

export class Cells {
  private readonly left: number
  private readonly top: number
  private readonly cellWidth: number
  private readonly cellHeight: number
  /** Of each cell, its last entry, counted from 1; each entry knows the one before it. */
  private readonly last = new Int32Array(ACROSS * ACROSS)
  private readonly before: number[] = [0]
  private readonly items: number[] = [0]
  /** Of each item, the search that found it last. */
  private readonly foundBy: number[] = []
  private searches = 0
  private readonly found: number[] = []

  /** What lies outside of the area is kept at its border. */
  constructor([left, top, right, bottom]: readonly [number, number, number, number]) {
    this.left = left
    this.top = top
    this.cellWidth = (right - left) / ACROSS || 1
    this.cellHeight = (bottom - top) / ACROSS || 1
  }

  private columnAt(x: number): number {
    return Math.max(0, Math.min(ACROSS - 1, Math.floor((x - this.left) / this.cellWidth)))
  }

  private rowAt(y: number): number {
    return Math.max(0, Math.min(ACROSS - 1, Math.floor((y - this.top) / this.cellHeight)))
  }

  /** Items are numbers from 0 on. */
  add(item: number, left: number, top: number, right: number, bottom: number): void {
    const { last, before, items } = this
    this.foundBy[item] = 0
    const [firstColumn, lastColumn] = [this.columnAt(left), this.columnAt(right)]
    const lastRow = this.rowAt(bottom)
    for (let row = this.rowAt(top); row <= lastRow; row++)
      for (let column = firstColumn; column <= lastColumn; column++) {
        const cell = row * ACROSS + column
        before.push(last[cell]!)
        last[cell] = items.push(item) - 1
      }
  }

  /** All items in the cells that an area touches, in any order. The next search takes the same list. */
  near(left: number, top: number, right: number, bottom: number): readonly number[] {
    const { last, before, items, foundBy, found } = this
    found.length = 0
    const search = ++this.searches
    const [firstColumn, lastColumn] = [this.columnAt(left), this.columnAt(right)]
    const lastRow = this.rowAt(bottom)
    for (let row = this.rowAt(top); row <= lastRow; row++)
      for (let column = firstColumn; column <= lastColumn; column++)
        for (let entry = last[row * ACROSS + column]!; entry > 0; entry = before[entry]!) {
          const item = items[entry]!
          if (foundBy[item] === search) continue
          foundBy[item] = search
          found.push(item)
        }
    return found
  }
}
