// Stores where relations run, so that later relations keep a distance from them.
import type { C4Box, LeftRightTopBottomIndex } from './boxes.ts'

/** Minimum distance between parallel relations. */
const MIN_RELATION_DISTANCE = 6
/** Minimum distance between a relation and the border of a boundary. */
const MIN_FRAME_DISTANCE = 3
const MIN_PORT_DISTANCE = 12
const MAX_PORTS = 4

/** Steps away from the preferred position, in the order in which they are tried. */
export const ROUTE_OFFSETS_TO_TRY = [0, 1, -1, 2, -2, 3, -3, 4, -4]

/**
 * A set of vertical or horizontal segments. `at` is the coordinate that both ends of a segment share. `low` and `high`
 * are the ends on the other axis.
 */
class ParallelSegments {
  private readonly segments: number[] = []
  /**
   * The same segments, grouped by their `at`. `hasNearby` is called for every possible route, so checking all segments
   * would be slow.
   */
  private readonly segmentsByBand = new Map<number, number[]>()
  private static readonly BAND_SIZE = 8

  add(at: number, from: number, to: number): void {
    const segment = [at, Math.min(from, to), Math.max(from, to)]
    this.segments.push(...segment)
    const band = Math.floor(at / ParallelSegments.BAND_SIZE)
    const bandSegments = this.segmentsByBand.get(band)
    if (bandSegments) bandSegments.push(...segment)
    else this.segmentsByBand.set(band, segment)
  }

  /**
   * Whether a segment of this set runs next to a part of the given one, at a distance below `gap`. `gap` must not
   * exceed `BAND_SIZE`.
   */
  hasNearby(at: number, low: number, high: number, gap: number): boolean {
    const band = Math.floor(at / ParallelSegments.BAND_SIZE)
    for (let each = band - 1; each <= band + 1; each++) {
      const segments = this.segmentsByBand.get(each)
      if (segments && hasSegmentWithin(segments, at, low, high, gap)) return true
    }
    return false
  }

  /** Returns how many of the segments a perpendicular segment crosses. */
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
  /** Number of relations for which no free route was found. */
  squeezed = 0
  private readonly upright = new ParallelSegments()
  private readonly level = new ParallelSegments()
  private readonly frames = { upright: new ParallelSegments(), level: new ParallelSegments() }
  /** The occupied ports of each box: `[side, coordinate, side, coordinate, …]`. */
  private readonly taken = new Map<C4Box, number[]>()

  /** Stores the border of a boundary. Relations may cross it, but not run along it. */
  frame({ x, y, w, h }: C4Box): void {
    for (const side of [x, x + w]) this.frames.upright.add(side, y, y + h)
    for (const side of [y, y + h]) this.frames.level.add(side, x, x + w)
  }

  /** Stores where a relation runs. Diagonal lines aren't stored. */
  take(routeToMarkOccupied: readonly number[]): void {
    for (let at = 0; at + 4 <= routeToMarkOccupied.length; at += 2) {
      const [x0, y0, x1, y1] = [
        routeToMarkOccupied[at]!,
        routeToMarkOccupied[at + 1]!,
        routeToMarkOccupied[at + 2]!,
        routeToMarkOccupied[at + 3]!,
      ]
      if (x0 === x1) this.upright.add(x0, y0, y1)
      else if (y0 === y1) this.level.add(y0, x0, x1)
    }
  }

  /** Whether a segment at this position is far enough from parallel relations and borders. */
  free(isVertical: boolean, positionToCheck: number, from: number, to: number): boolean {
    const [low, high] = [Math.min(from, to), Math.max(from, to)]
    const direction = isVertical ? 'upright' : 'level'
    return (
      !this[direction].hasNearby(positionToCheck, low, high, MIN_RELATION_DISTANCE) &&
      !this.frames[direction].hasNearby(positionToCheck, low, high, MIN_FRAME_DISTANCE)
    )
  }

  /** Returns how many stored segments a route crosses. */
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

  /** Returns positions on a side where a relation may start or end, the best one first. Always returns at least one. */
  ports(
    box: C4Box,
    side: LeftRightTopBottomIndex,
    preferredPosition: number,
    minPosition: number,
    maxPosition: number,
  ): number[] {
    const occupied = this.taken.get(box) ?? []
    const isOccupied = (port: number) =>
      occupied.some(
        (each, at) => at % 2 === 1 && occupied[at - 1] === side && Math.abs(each - port) < MIN_PORT_DISTANCE,
      )
    const ports: number[] = []
    for (const offset of ROUTE_OFFSETS_TO_TRY) {
      const port = preferredPosition + offset * MIN_PORT_DISTANCE
      if (port >= minPosition && port <= maxPosition && !isOccupied(port)) ports.push(port)
      if (ports.length === MAX_PORTS) break
    }
    return ports.length > 0 ? ports : [preferredPosition]
  }

  /** Marks a port as occupied. */
  claim(box: C4Box, side: LeftRightTopBottomIndex, portPositionToReserve: number): void {
    const occupied = this.taken.get(box)
    if (occupied) occupied.push(side, portPositionToReserve)
    else this.taken.set(box, [side, portPositionToReserve])
  }
}
