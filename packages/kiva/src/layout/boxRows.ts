// Finds the boxes near a line without asking all of them: in most diagrams they stand in rows.

type Edges = readonly [left: number, top: number, right: number, bottom: number]

/** Boxes that begin at the same height. */
interface Row<Box> {
  top: number
  lowest: number
  boxes: { edges: Edges; box: Box }[]
}

export class BoxRows<Box> {
  /** From the highest to the lowest. */
  private readonly rows: readonly Row<Box>[]
  /** How far down the rows up to each one reach. */
  private readonly reach: readonly number[]

  constructor(boxes: readonly Box[], edgesOf: (box: Box) => Edges) {
    const rows = new Map<number, Row<Box>>()
    for (const box of boxes) {
      const edges = edgesOf(box)
      const [, top, , bottom] = edges
      const row = rows.get(top) ?? { top, lowest: bottom, boxes: [] }
      row.lowest = Math.max(row.lowest, bottom)
      row.boxes.push({ edges, box })
      rows.set(top, row)
    }
    this.rows = [...rows.values()].sort((a, b) => a.top - b.top)
    let lowest = Number.NEGATIVE_INFINITY
    this.reach = this.rows.map(row => {
      lowest = Math.max(lowest, row.lowest)
      return lowest
    })
  }

  /** Those that share a place with this area; a common edge is enough. */
  near(left: number, top: number, right: number, bottom: number): Box[] {
    const found: Box[] = []
    for (let index = this.firstRowAt(top); index < this.rows.length; index++) {
      const row = this.rows[index]!
      if (row.top > bottom) break
      if (row.lowest < top) continue
      for (const { edges, box } of row.boxes)
        if (edges[0] <= right && edges[2] >= left && edges[3] >= top) found.push(box)
    }
    return found
  }

  private firstRowAt(top: number): number {
    let low = 0
    let high = this.rows.length
    while (low < high) {
      const middle = (low + high) >> 1
      if (this.reach[middle]! < top) low = middle + 1
      else high = middle
    }
    return low
  }
}
