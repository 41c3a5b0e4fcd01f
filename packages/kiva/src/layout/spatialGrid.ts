// Finds items near an area with a coarse grid, without checking all items. For boxes that stand in rows,
// `SpatialBoxIndex` is better.

const CELLS_PER_SIDE = 64

export class SpatialGrid {
  private readonly left: number
  private readonly top: number
  private readonly cellWidth: number
  private readonly cellHeight: number
  /**
   * The entries of each cell form a linked list. `lastEntry` is the last one, and `previousEntry` leads from each entry
   * to the one before. 0 means none.
   */
  private readonly lastEntry = new Int32Array(CELLS_PER_SIDE * CELLS_PER_SIDE)
  private readonly previousEntry: number[] = [0]
  private readonly itemOfEntry: number[] = [0]
  /** For each item, the number of the last search that found it, so that no search returns an item twice. */
  private readonly lastSearchOf: number[] = []
  private searchCount = 0
  private readonly found: number[] = []

  /** Items outside of this area are stored in the cells at its border. */
  constructor([left, top, right, bottom]: readonly [number, number, number, number]) {
    this.left = left
    this.top = top
    this.cellWidth = (right - left) / CELLS_PER_SIDE || 1
    this.cellHeight = (bottom - top) / CELLS_PER_SIDE || 1
  }

  private columnAt(x: number): number {
    return Math.max(0, Math.min(CELLS_PER_SIDE - 1, Math.floor((x - this.left) / this.cellWidth)))
  }

  private rowAt(y: number): number {
    return Math.max(0, Math.min(CELLS_PER_SIDE - 1, Math.floor((y - this.top) / this.cellHeight)))
  }

  /** Adds an item. Items are identified by numbers, starting at 0. */
  add(itemId: number, left: number, top: number, right: number, bottom: number): void {
    const { lastEntry, previousEntry, itemOfEntry } = this
    this.lastSearchOf[itemId] = 0
    const [firstColumn, lastColumn] = [this.columnAt(left), this.columnAt(right)]
    const lastRow = this.rowAt(bottom)
    for (let row = this.rowAt(top); row <= lastRow; row++)
      for (let column = firstColumn; column <= lastColumn; column++) {
        const cell = row * CELLS_PER_SIDE + column
        previousEntry.push(lastEntry[cell]!)
        lastEntry[cell] = itemOfEntry.push(itemId) - 1
      }
  }

  /** Returns all items in the cells that the area touches, in any order. The next search reuses the returned array. */
  itemIdsNear(left: number, top: number, right: number, bottom: number): readonly number[] {
    const { lastEntry, previousEntry, itemOfEntry, lastSearchOf, found } = this
    found.length = 0
    const search = ++this.searchCount
    const [firstColumn, lastColumn] = [this.columnAt(left), this.columnAt(right)]
    const lastRow = this.rowAt(bottom)
    for (let row = this.rowAt(top); row <= lastRow; row++)
      for (let column = firstColumn; column <= lastColumn; column++)
        for (
          let entry = lastEntry[row * CELLS_PER_SIDE + column]!;
          entry > 0;
          entry = previousEntry[entry]!
        ) {
          const item = itemOfEntry[entry]!
          if (lastSearchOf[item] === search) continue
          lastSearchOf[item] = search
          found.push(item)
        }
    return found
  }
}
