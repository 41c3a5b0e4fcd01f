// Finds the boxes near a line without asking all of them: in most diagrams they stand in rows.

type Rect = readonly [left: number, top: number, right: number, bottom: number]

/** So many numbers are looked at one after the other in less time than it takes to halve them. */
const MAX_LINEAR_SEARCH = 8

interface BoxWithEdges<Box> {
  edges: Rect
  box: Box
}

/** Boxes that begin at the same height, from left to right. */
interface Row<Box> {
  top: number
  maxBottom: number
  boxes: BoxWithEdges<Box>[]
  /** How far to the right the boxes up to each one reach. */
  maxEndSoFar: number[]
}

export class BoxIndex<Box> {
  readonly all: readonly Box[]
  /** From the highest to the lowest. */
  private readonly rows: readonly Row<Box>[]
  /** How far down the rows up to each one reach. */
  private readonly maxEndSoFar: readonly number[]

  constructor(boxes: readonly Box[], edgesOf: (box: Box) => Rect) {
    this.all = boxes
    const rows = new Map<number, Row<Box>>()
    let row: Row<Box> | undefined
    for (const box of boxes) {
      const edges = edgesOf(box)
      const top = edges[1]
      if (row?.top !== top) row = rows.get(top)
      if (!row) {
        row = { top, maxBottom: edges[3], boxes: [], maxEndSoFar: [] }
        rows.set(top, row)
      }
      if (edges[3] > row.maxBottom) row.maxBottom = edges[3]
      row.boxes.push({ edges, box })
    }
    this.rows = [...rows.values()].sort((a, b) => a.top - b.top)
    for (const { boxes, maxEndSoFar } of this.rows) {
      boxes.sort((a, b) => a.edges[0] - b.edges[0])
      appendRunningMax(boxes, ({ edges }) => edges[2], maxEndSoFar)
    }
    this.maxEndSoFar = appendRunningMax(this.rows, ({ maxBottom }) => maxBottom, [])
  }

  /** Those that share a place with this area; a common edge is enough. */
  boxesTouching(left: number, top: number, right: number, bottom: number): Box[] {
    const found: Box[] = []
    const { rows } = this
    for (let index = lowerBound(this.maxEndSoFar, top); index < rows.length; index++) {
      const { top: start, maxBottom, boxes, maxEndSoFar } = rows[index]!
      if (start > bottom) break
      if (maxBottom < top) continue
      for (
        let at = boxes.length > MAX_LINEAR_SEARCH ? lowerBound(maxEndSoFar, left) : 0;
        at < boxes.length;
        at++
      ) {
        const { edges, box } = boxes[at]!
        if (edges[0] > right) break
        if (edges[2] >= left && edges[3] >= top) found.push(box)
      }
    }
    return found
  }
}

/** Of boxes that know where they stand. */
export const createBoxIndex = <Box extends { area: Rect }>(boxes: readonly Box[]) =>
  new BoxIndex(boxes, ({ area }) => area)

/** The farthest so far, of each. */
function appendRunningMax<Each>(
  all: readonly Each[],
  endOf: (each: Each) => number,
  maxima: number[],
): number[] {
  let farthest = Number.NEGATIVE_INFINITY
  for (const each of all) {
    farthest = Math.max(farthest, endOf(each))
    maxima.push(farthest)
  }
  return maxima
}

/** Where the first of these rising numbers stands that isn't below `value`. It is looked for between `from` and `to`. */
export function lowerBound(
  sortedNumbers: ArrayLike<number>,
  value: number,
  from = 0,
  to = sortedNumbers.length,
): number {
  let low = from
  let high = to
  while (high - low > MAX_LINEAR_SEARCH) {
    const middle = (low + high) >> 1
    if (sortedNumbers[middle]! < value) low = middle + 1
    else high = middle
  }
  while (low < high && sortedNumbers[low]! < value) low++
  return low
}
