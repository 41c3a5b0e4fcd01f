// Finds the boxes that touch an area without checking all of them. Boxes are indexed by rows, because most diagrams
// place them in rows.

type Rect = readonly [left: number, top: number, right: number, bottom: number]

/** Up to this many numbers, a linear search is faster than a binary search. */
const MAX_LINEAR_SEARCH = 8

interface BoxWithArea<Box> {
  area: Rect
  box: Box
}

/** Boxes with the same top, sorted from left to right. */
interface Row<Box> {
  top: number
  maxBottom: number
  boxes: BoxWithArea<Box>[]
  /** For each box, the rightmost edge of all boxes up to it. If the boxes end at 5, 9 and 7, this is [5, 9, 9]. */
  maxEndSoFar: number[]
}

export class SpatialBoxIndex<Box> {
  readonly all: readonly Box[]
  /** Sorted from top to bottom. */
  private readonly rows: readonly Row<Box>[]
  /** For each row, the lowest bottom edge of this row and all rows before it. */
  private readonly maxEndSoFar: readonly number[]

  constructor(boxes: readonly Box[], areaOf: (box: Box) => Rect) {
    this.all = boxes
    const rows = new Map<number, Row<Box>>()
    let row: Row<Box> | undefined
    for (const box of boxes) {
      const area = areaOf(box)
      const top = area[1]
      if (row?.top !== top) row = rows.get(top)
      if (!row) {
        row = { top, maxBottom: area[3], boxes: [], maxEndSoFar: [] }
        rows.set(top, row)
      }
      if (area[3] > row.maxBottom) row.maxBottom = area[3]
      row.boxes.push({ area, box })
    }
    this.rows = [...rows.values()].sort((a, b) => a.top - b.top)
    for (const { boxes, maxEndSoFar } of this.rows) {
      boxes.sort((a, b) => a.area[0] - b.area[0])
      appendRunningMax(boxes, ({ area }) => area[2], maxEndSoFar)
    }
    this.maxEndSoFar = appendRunningMax(this.rows, ({ maxBottom }) => maxBottom, [])
  }

  /** Returns the boxes that overlap the area or touch its edge. */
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
        const { area, box } = boxes[at]!
        if (area[0] > right) break
        if (area[2] >= left && area[3] >= top) found.push(box)
      }
    }
    return found
  }
}

/** Creates an index of boxes that have an `area`. */
export const createSpatialBoxIndex = <Box extends { area: Rect }>(boxes: readonly Box[]) =>
  new SpatialBoxIndex(boxes, ({ area }) => area)

/** Appends the running maximum of the ends to `maxima`. For the ends 5, 9 and 7, it appends 5, 9 and 9. */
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

/**
 * Binary search in ascending numbers. Returns the index of the first number between `from` and `to` that isn't below
 * `value`, or `to` if there is none.
 */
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
