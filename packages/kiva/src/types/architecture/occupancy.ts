// Which cells of a grid are taken, and how far something has to move until it fits.

export interface CellBox {
  x: number
  y: number
  w: number
  h: number
}

/** Larger boxes aren't noted cell by cell. */
const MOST_CELLS = 64
const OFFSET = 2 ** 25
const STRIDE = 2 ** 26

const keyOf = (x: number, y: number) => (x + OFFSET) * STRIDE + y + OFFSET
const isLarge = ({ w, h }: CellBox) => w * h > MOST_CELLS

function overlaps(a: CellBox, b: CellBox): boolean {
  return a.x < b.x + b.w && b.x < a.x + a.w && a.y < b.y + b.h && b.y < a.y + a.h
}

export class Occupancy {
  private readonly cells = new Map<number, CellBox>()
  private readonly large: CellBox[] = []
  private readonly all: CellBox[] = []
  /** Boxes are only ever added, so what wasn't free stays taken: a hub's thousandth neighbour starts where the last one fitted. */
  private readonly distances = new Map<string, number>()

  add(box: CellBox): void {
    this.all.push(box)
    if (isLarge(box)) this.large.push(box)
    else
      for (let y = box.y; y < box.y + box.h; y++)
        for (let x = box.x; x < box.x + box.w; x++) this.cells.set(keyOf(x, y), box)
  }

  private boxWithin(place: CellBox): CellBox | undefined {
    if (isLarge(place)) return this.all.find(box => overlaps(box, place))
    for (let y = place.y; y < place.y + place.h; y++)
      for (let x = place.x; x < place.x + place.w; x++) {
        const box = this.cells.get(keyOf(x, y))
        if (box) return box
      }
    return this.large.find(box => overlaps(box, place))
  }

  /** The fewest cells that `place` has to move along (dx, dy), which is one step along one axis. */
  freeDistance({ x, y, w, h }: CellBox, dx: number, dy: number): number {
    const key = `${x},${y},${w},${h},${dx},${dy}`
    let distance = this.distances.get(key) ?? 0
    for (;;) {
      const box = this.boxWithin({ x: x + dx * distance, y: y + dy * distance, w, h })
      if (!box) break
      if (dx !== 0) distance = dx > 0 ? box.x + box.w - x : x + w - box.x
      else distance = dy > 0 ? box.y + box.h - y : y + h - box.y
    }
    this.distances.set(key, distance)
    return distance
  }
}
