// Remembers where relations run, so that later ones keep their distance.
import type { BoxSide, C4Box } from './boxes.ts'

/** Relations on the same track. */
const MIN_RELATION_DISTANCE = 6
/** A relation on the border of a boundary. */
const MIN_FRAME_DISTANCE = 3
const MIN_PORT_DISTANCE = 12
const MAX_PORTS = 4

/** 0, then one step up and down, two steps up and down, and so on to four. */
export const POSITION_SEARCH_STEPS = [0, 1, -1, 2, -2, 3, -3, 4, -4]

/** Upright or level stretches, each at a coordinate from `low` to `high` of the other one. */
class ParallelSegments {
  private readonly segments: number[] = []
  /** By coordinate, since a gap is asked for with every place that a route might take. */
  private readonly segmentsByBand = new Map<number, number[]>()
  private static readonly BAND_SIZE = 8

  add(at: number, from: number, to: number): void {
    const segment = [at, Math.min(from, to), Math.max(from, to)]
    this.segments.push(...segment)
    const band = Math.floor(at / ParallelSegments.BAND_SIZE)
    const others = this.segmentsByBand.get(band)
    if (others) others.push(...segment)
    else this.segmentsByBand.set(band, segment)
  }

  /** Whether one lies within `gap`, which is at most a band, beside some of this stretch. */
  hasNearby(at: number, low: number, high: number, gap: number): boolean {
    const band = Math.floor(at / ParallelSegments.BAND_SIZE)
    for (let each = band - 1; each <= band + 1; each++) {
      const segments = this.segmentsByBand.get(each)
      if (segments && hasSegmentWithin(segments, at, low, high, gap)) return true
    }
    return false
  }

  /** How many a stretch of the other direction crosses. */
  crossings(at: number, low: number, high: number): number {
    const { segments } = this
    let count = 0
    for (let i = 0; i < segments.length; i += 3)
      if (low < segments[i]! && segments[i]! < high && segments[i + 1]! < at && at < segments[i + 2]!) count++
    return count
  }
}

function hasSegmentWithin(
  segments: readonly number[],
  at: number,
  low: number,
  high: number,
  gap: number,
): boolean {
  for (let i = 0; i < segments.length; i += 3)
    if (Math.abs(segments[i]! - at) < gap && segments[i + 1]! < high && segments[i + 2]! > low) return true
  return false
}

export class C4EdgeTracks {
  /** Relations that found no way which is clear and free. */
  squeezed = 0
  private readonly upright = new ParallelSegments()
  private readonly level = new ParallelSegments()
  private readonly frames = { upright: new ParallelSegments(), level: new ParallelSegments() }
  /** The ports of each box: side and coordinate in turn. */
  private readonly taken = new Map<C4Box, number[]>()

  frame({ x, y, w, h }: C4Box): void {
    for (const side of [x, x + w]) this.frames.upright.add(side, y, y + h)
    for (const side of [y, y + h]) this.frames.level.add(side, x, x + w)
  }

  /** Slanted lines leave no track. */
  take(routePoints: readonly number[]): void {
    for (let at = 0; at + 4 <= routePoints.length; at += 2) {
      const [x0, y0, x1, y1] = [
        routePoints[at]!,
        routePoints[at + 1]!,
        routePoints[at + 2]!,
        routePoints[at + 3]!,
      ]
      if (x0 === x1) this.upright.add(x0, y0, y1)
      else if (y0 === y1) this.level.add(y0, x0, x1)
    }
  }

  free(isVertical: boolean, linePosition: number, from: number, to: number): boolean {
    const [low, high] = [Math.min(from, to), Math.max(from, to)]
    const direction = isVertical ? 'upright' : 'level'
    return (
      !this[direction].hasNearby(linePosition, low, high, MIN_RELATION_DISTANCE) &&
      !this.frames[direction].hasNearby(linePosition, low, high, MIN_FRAME_DISTANCE)
    )
  }

  crossings(routePoints: readonly number[]): number {
    let count = 0
    for (let at = 0; at + 4 <= routePoints.length; at += 2) {
      const [x0, y0, x1, y1] = [
        routePoints[at]!,
        routePoints[at + 1]!,
        routePoints[at + 2]!,
        routePoints[at + 3]!,
      ]
      count +=
        x0 === x1
          ? this.level.crossings(x0, Math.min(y0, y1), Math.max(y0, y1))
          : this.upright.crossings(y0, Math.min(x0, x1), Math.max(x0, x1))
    }
    return count
  }

  /** Where on a side a relation may begin or end, the best place first. There is always one. */
  ports(
    box: C4Box,
    side: BoxSide,
    preferredPosition: number,
    minPosition: number,
    maxPosition: number,
  ): number[] {
    const taken = this.taken.get(box) ?? []
    const isTaken = (port: number) =>
      taken.some(
        (each, at) => at % 2 === 1 && taken[at - 1] === side && Math.abs(each - port) < MIN_PORT_DISTANCE,
      )
    const ports: number[] = []
    for (const step of POSITION_SEARCH_STEPS) {
      const port = preferredPosition + step * MIN_PORT_DISTANCE
      if (port >= minPosition && port <= maxPosition && !isTaken(port)) ports.push(port)
      if (ports.length === MAX_PORTS) break
    }
    return ports.length > 0 ? ports : [preferredPosition]
  }

  claim(box: C4Box, side: BoxSide, portPosition: number): void {
    const taken = this.taken.get(box)
    if (taken) taken.push(side, portPosition)
    else this.taken.set(box, [side, portPosition])
  }
}
