// Stores which cells of a grid are occupied, and finds out how far a box has to move to reach free cells.

export interface GridCellRect {
  x: number
  y: number
  w: number
  h: number
}

/** Boxes with more cells than this are kept in a list instead of being stored for each cell. */
const MAX_INDEXED_CELLS = 64
const OFFSET = 2 ** 25
const STRIDE = 2 ** 26

const cellKey = (x: number, y: number) => (x + OFFSET) * STRIDE + y + OFFSET
const isLarge = ({ w, h }: GridCellRect) => w * h > MAX_INDEXED_CELLS

function overlaps(a: GridCellRect, b: GridCellRect): boolean {
  return a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h
}

export class OccupiedCells {
  private readonly cells = new Map<number, GridCellRect>()
  private readonly largeBoxes: GridCellRect[] = []
  private readonly allBoxes: GridCellRect[] = []
  /**
   * How far boxes had to move in earlier searches. New searches start there, so that placing thousands of neighbors is
   * fast. This only works because boxes are never removed.
   */
  private readonly knownDistances = new Map<string, number>()

  add(box: GridCellRect): void {
    this.allBoxes.push(box)
    if (isLarge(box)) this.largeBoxes.push(box)
    else
      for (let y = box.y; y < box.y + box.h; y++)
        for (let x = box.x; x < box.x + box.w; x++) this.cells.set(cellKey(x, y), box)
  }

  private findOverlappingBox(area: GridCellRect): GridCellRect | undefined {
    if (isLarge(area)) return this.allBoxes.find(box => overlaps(box, area))
    for (let y = area.y; y < area.y + area.h; y++)
      for (let x = area.x; x < area.x + area.w; x++) {
        const box = this.cells.get(cellKey(x, y))
        if (box) return box
      }
    return this.largeBoxes.find(box => overlaps(box, area))
  }

  /**
   * Returns how many cells the box has to move in the direction (`directionX`, `directionY`) until it only covers free
   * cells. The direction is one step left, right, up or down.
   */
  distanceToFreeCells({ x, y, w, h }: GridCellRect, directionX: number, directionY: number): number {
    const key = `${x},${y},${w},${h},${directionX},${directionY}`
    let distance = this.knownDistances.get(key) ?? 0
    for (;;) {
      const box = this.findOverlappingBox({
        x: x + directionX * distance,
        y: y + directionY * distance,
        w,
        h,
      })
      if (!box) break
      if (directionX !== 0) distance = directionX > 0 ? box.x + box.w - x : x + w - box.x
      else distance = directionY > 0 ? box.y + box.h - y : y + h - box.y
    }
    this.knownDistances.set(key, distance)
    return distance
  }
}
