// Finds the boxes near a line without asking all of them: in most diagrams they stand in rows.

type Edges = readonly [left: number, top: number, right: number, bottom: number]

/** So many numbers are looked at one after the other in less time than it takes to halve them. */
const FEW = 8

interface Placed<Box> {
  edges: Edges
  box: Box
}

/** Boxes that begin at the same height, from left to right. */
interface Row<Box> {
  top: number
  lowest: number
  boxes: Placed<Box>[]
  /** How far to the right the boxes up to each one reach. */
  reach: number[]
}

export class BoxRows<Box> {
  readonly all: readonly Box[]
  /** From the highest to the lowest. */
  private readonly rows: readonly Row<Box>[]
  /** How far down the rows up to each one reach. */
  private readonly reach: readonly number[]

  constructor(boxes: readonly Box[], edgesOf: (box: Box) => Edges) {
    this.all = boxes
    const rows = new Map<number, Row<Box>>()
    let row: Row<Box> | undefined
    for (const box of boxes) {
      const edges = edgesOf(box)
      const top = edges[1]
      if (row?.top !== top) row = rows.get(top)
      if (!row) {
        row = { top, lowest: edges[3], boxes: [], reach: [] }
        rows.set(top, row)
      }
      if (edges[3] > row.lowest) row.lowest = edges[3]
      row.boxes.push({ edges, box })
    }
    this.rows = [...rows.values()].sort((a, b) => a.top - b.top)
    for (const { boxes, reach } of this.rows) {
      boxes.sort((a, b) => a.edges[0] - b.edges[0])
      addUp(boxes, ({ edges }) => edges[2], reach)
    }
    this.reach = addUp(this.rows, ({ lowest }) => lowest, [])
  }

  /** Those that share a place with this area; a common edge is enough. */
  near(left: number, top: number, right: number, bottom: number): Box[] {
    const found: Box[] = []
    const { rows } = this
    for (let index = firstFrom(this.reach, top); index < rows.length; index++) {
      const { top: start, lowest, boxes, reach } = rows[index]!
      if (start > bottom) break
      if (lowest < top) continue
      for (let at = boxes.length > FEW ? firstFrom(reach, left) : 0; at < boxes.length; at++) {
        const { edges, box } = boxes[at]!
        if (edges[0] > right) break
        if (edges[2] >= left && edges[3] >= top) found.push(box)
      }
    }
    return found
  }
}

/** Of boxes that know where they stand. */
export const rowsOf = <Box extends { area: Edges }>(boxes: readonly Box[]) =>
  new BoxRows(boxes, ({ area }) => area)

/** The farthest so far, of each. */
function addUp<Each>(all: readonly Each[], endOf: (each: Each) => number, reach: number[]): number[] {
  let farthest = Number.NEGATIVE_INFINITY
  for (const each of all) {
    farthest = Math.max(farthest, endOf(each))
    reach.push(farthest)
  }
  return reach
}

/** Where the first of these rising numbers stands that isn't below `value`. It is looked for between `from` and `to`. */
export function firstFrom(numbers: ArrayLike<number>, value: number, from = 0, to = numbers.length): number {
  let low = from
  let high = to
  while (high - low > FEW) {
    const middle = (low + high) >> 1
    if (numbers[middle]! < value) low = middle + 1
    else high = middle
  }
  while (low < high && numbers[low]! < value) low++
  return low
}
