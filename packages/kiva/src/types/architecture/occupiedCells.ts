// Which cells of a grid are taken, and how far something has to move until it fits.

export interface GridCellRect {
  x: number
  y: number
  w: number
  h: number
}

/** Larger boxes aren't noted cell by cell. */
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
  /** Boxes are only ever added, so what wasn't free stays taken: a hub's thousandth neighbour starts where the last one fitted. */
  private readonly knownDistances = new Map<string, number>()

  add(box: GridCellRect): void {
    this.allBoxes.push(box)
    if (isLarge(box)) this.largeBoxes.push(box)
    else
      for (let y = box.y; y < box.y + box.h; y++)
        for (let x = box.x; x < box.x + box.w; x++) this.cells.set(cellKey(x, y), box)
  }

  private findOverlap(area: GridCellRect): GridCellRect | undefined {
    if (isLarge(area)) return this.allBoxes.find(box => overlaps(box, area))
    for (let y = area.y; y < area.y + area.h; y++)
      for (let x = area.x; x < area.x + area.w; x++) {
        const box = this.cells.get(cellKey(x, y))
        if (box) return box
      }
    return this.largeBoxes.find(box => overlaps(box, area))
  }

  /** The fewest cells that `area` has to move along (dx, dy), which is one step along one axis. */
  distanceToFreeCells({ x, y, w, h }: GridCellRect, dx: number, dy: number): number {
    const key = `${x},${y},${w},${h},${dx},${dy}`
    let distance = this.knownDistances.get(key) ?? 0
    for (;;) {
      const box = this.findOverlap({ x: x + dx * distance, y: y + dy * distance, w, h })
      if (!box) break
      if (dx !== 0) distance = dx > 0 ? box.x + box.w - x : x + w - box.x
      else distance = dy > 0 ? box.y + box.h - y : y + h - box.y
    }
    this.knownDistances.set(key, distance)
    return distance
  }
}
