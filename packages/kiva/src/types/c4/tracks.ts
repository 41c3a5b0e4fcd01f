// Remembers where relations run, so that later ones keep their distance.
import type { BoxSide, C4Box } from './boxes.ts'

/** Relations on the same track. */
const TRACK_GAP = 6
/** A relation on the border of a boundary. */
const FRAME_GAP = 3
const PORT_GAP = 12
const MOST_PORTS = 4

/** 0, then one step up and down, two steps up and down, and so on to four. */
export const PROBES = [0, 1, -1, 2, -2, 3, -3, 4, -4]

/** Upright or level stretches, each at a coordinate from `low` to `high` of the other one. */
class Lanes {
  private readonly lanes: number[] = []
  /** By coordinate, since a gap is asked for with every place that a route might take. */
  private readonly near = new Map<number, number[]>()
  private static readonly BAND = 8

  add(at: number, from: number, to: number): void {
    const lane = [at, Math.min(from, to), Math.max(from, to)]
    this.lanes.push(...lane)
    const band = Math.floor(at / Lanes.BAND)
    const others = this.near.get(band)
    if (others) others.push(...lane)
    else this.near.set(band, lane)
  }

  /** Whether one lies within `gap`, which is at most a band, beside some of this stretch. */
  has(at: number, low: number, high: number, gap: number): boolean {
    const band = Math.floor(at / Lanes.BAND)
    for (let each = band - 1; each <= band + 1; each++) {
      const lanes = this.near.get(each)
      if (lanes && beside(lanes, at, low, high, gap)) return true
    }
    return false
  }

  /** How many a stretch of the other direction crosses. */
  crossings(at: number, low: number, high: number): number {
    const { lanes } = this
    let count = 0
    for (let i = 0; i < lanes.length; i += 3)
      if (low < lanes[i]! && lanes[i]! < high && lanes[i + 1]! < at && at < lanes[i + 2]!) count++
    return count
  }
}

function beside(lanes: readonly number[], at: number, low: number, high: number, gap: number): boolean {
  for (let i = 0; i < lanes.length; i += 3)
    if (Math.abs(lanes[i]! - at) < gap && lanes[i + 1]! < high && lanes[i + 2]! > low) return true
  return false
}

export class C4EdgeTracks {
  /** Relations that found no way which is clear and free. */
  squeezed = 0
  private readonly upright = new Lanes()
  private readonly level = new Lanes()
  private readonly frames = { upright: new Lanes(), level: new Lanes() }
  /** The ports of each box: side and coordinate in turn. */
  private readonly taken = new Map<C4Box, number[]>()

  frame({ x, y, w, h }: C4Box): void {
    for (const side of [x, x + w]) this.frames.upright.add(side, y, y + h)
    for (const side of [y, y + h]) this.frames.level.add(side, x, x + w)
  }

  /** Slanted lines leave no track. */
  take(points: readonly number[]): void {
    for (let at = 0; at + 4 <= points.length; at += 2) {
      const [x0, y0, x1, y1] = [points[at]!, points[at + 1]!, points[at + 2]!, points[at + 3]!]
      if (x0 === x1) this.upright.add(x0, y0, y1)
      else if (y0 === y1) this.level.add(y0, x0, x1)
    }
  }

  free(upright: boolean, at: number, from: number, to: number): boolean {
    const [low, high] = [Math.min(from, to), Math.max(from, to)]
    const way = upright ? 'upright' : 'level'
    return !this[way].has(at, low, high, TRACK_GAP) && !this.frames[way].has(at, low, high, FRAME_GAP)
  }

  crossings(points: readonly number[]): number {
    let count = 0
    for (let at = 0; at + 4 <= points.length; at += 2) {
      const [x0, y0, x1, y1] = [points[at]!, points[at + 1]!, points[at + 2]!, points[at + 3]!]
      count +=
        x0 === x1
          ? this.level.crossings(x0, Math.min(y0, y1), Math.max(y0, y1))
          : this.upright.crossings(y0, Math.min(x0, x1), Math.max(x0, x1))
    }
    return count
  }

  /** Where on a side a relation may begin or end, the best place first. There is always one. */
  ports(box: C4Box, side: BoxSide, preferred: number, low: number, high: number): number[] {
    const taken = this.taken.get(box) ?? []
    const isTaken = (port: number) =>
      taken.some((each, at) => at % 2 === 1 && taken[at - 1] === side && Math.abs(each - port) < PORT_GAP)
    const ports: number[] = []
    for (const step of PROBES) {
      const port = preferred + step * PORT_GAP
      if (port >= low && port <= high && !isTaken(port)) ports.push(port)
      if (ports.length === MOST_PORTS) break
    }
    return ports.length > 0 ? ports : [preferred]
  }

  claim(box: C4Box, side: BoxSide, port: number): void {
    const taken = this.taken.get(box)
    if (taken) taken.push(side, port)
    else this.taken.set(box, [side, port])
  }
}
