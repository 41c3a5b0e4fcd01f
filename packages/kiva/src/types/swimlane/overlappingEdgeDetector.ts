// Detects edges that look like a single line, because they run very close to each other over a long distance.

import { canShareRoute, type LineEndBoxes, type Rect } from '../../layout/routes.ts'
import { SpatialGrid } from '../../layout/spatialGrid.ts'
import { polylineCrossesBox } from '../../svg/polyline.ts'

export interface DrawnLine extends LineEndBoxes {
  /** The points of the line as it is drawn, as alternating x and y coordinates. */
  points: readonly number[]
  /** Whether the line has changed since the last check. */
  hasChanged: boolean
}

/** Maximum distance between two lines that look like one. */
const MAX_OVERLAP_DISTANCE = 4
/** Lines that run close to each other for at most this length are still distinguishable. */
const MIN_OVERLAP_LENGTH = 20
/**
 * Like `MIN_OVERLAP_LENGTH`, but for a line that starts at the node where the other one ends. The limit is higher,
 * because both ends are visible at that node.
 */
const MIN_OVERLAP_LENGTH_AT_NODE = 44
/** For short lines, this share of the shorter line's length is used instead of `MIN_OVERLAP_LENGTH_AT_NODE`. */
const MAX_COVERED_SHARE = 0.5
const SAMPLE_DISTANCE = 4

export class OverlappingEdgeDetector {
  /** The segments of all added lines, divided by whether their line has changed since the last check. */
  private readonly unchangedSegments: SpatialGrid
  private readonly changedSegments: SpatialGrid
  /**
   * Segment `i` belongs to `lines[i]`, and starts at the index `segmentStarts[i]` of that line's `points`. Segments of
   * the same line are consecutive.
   */
  private readonly lines: DrawnLine[] = []
  private readonly segmentStarts: Int32Array
  /** The part of each segment that is close to the line being checked, from 0 (start of the segment) to 1 (its end). */
  private readonly nearFrom: Float64Array
  private readonly nearUntil: Float64Array

  /** `lines` has to contain all lines that will be added, because their points determine the size of the arrays. */
  constructor(bounds: Rect, lines: readonly DrawnLine[]) {
    const maxSegmentCount = lines.reduce((sum, { points }) => sum + points.length / 2, 0)
    this.segmentStarts = new Int32Array(maxSegmentCount)
    this.nearFrom = new Float64Array(maxSegmentCount).fill(1)
    this.nearUntil = new Float64Array(maxSegmentCount)
    this.unchangedSegments = new SpatialGrid(bounds)
    this.changedSegments = new SpatialGrid(bounds)
  }

  add(line: DrawnLine): void {
    const { points, hasChanged } = line
    const grid = hasChanged ? this.changedSegments : this.unchangedSegments
    for (let at = 0; at + 3 < points.length; at += 2) {
      const x1 = points[at]!
      const y1 = points[at + 1]!
      const x2 = points[at + 2]!
      const y2 = points[at + 3]!
      const segment = this.lines.push(line) - 1
      this.segmentStarts[segment] = at
      grid.add(segment, Math.min(x1, x2), Math.min(y1, y2), Math.max(x1, x2), Math.max(y1, y2))
    }
  }

  /**
   * Whether the line and a previously added one look like a single line. Two unchanged lines aren't compared, because
   * the last check has already done that.
   */
  overlapsAddedLine(line: DrawnLine): boolean {
    const near = this.findNearbySegmentIndexes(line)
    const isOverlapping = this.overlapsNearbySegment(line, near)
    for (const segment of near) {
      this.nearFrom[segment] = 1
      this.nearUntil[segment] = 0
    }
    return isOverlapping
  }

  private overlapsNearbySegment(line: DrawnLine, nearbySegmentIndexes: readonly number[]): boolean {
    let overlapLength = 0
    let previous = -1
    for (const segment of nearbySegmentIndexes) {
      const other = this.lines[segment]!
      const { points } = other
      const at = this.segmentStarts[segment]!
      const x = points[at]!
      const y = points[at + 1]!
      const w = points[at + 2]! - x
      const h = points[at + 3]! - y
      const length = Math.sqrt(w * w + h * h)
      const steps = Math.ceil(length / SAMPLE_DISTANCE)
      const first = Math.floor(this.nearFrom[segment]! * steps)
      const last = Math.min(steps - 1, Math.ceil(this.nearUntil[segment]! * steps))
      if (first > 0 || at === 0 || segment !== previous + 1) overlapLength = 0
      previous = segment
      const isAtNode = other.from === line.to || other.to === line.from
      const minLength = isAtNode
        ? Math.min(
            MIN_OVERLAP_LENGTH_AT_NODE,
            MAX_COVERED_SHARE * Math.min(lengthOf(points), lengthOf(line.points)),
          )
        : MIN_OVERLAP_LENGTH
      // Most lines only cross each other. Such a short contact needs no further check.
      const isCrossing = last < steps - 1 && overlapLength + ((last - first + 1) * length) / steps < minLength
      for (let step = first; step <= last && !isCrossing; step++) {
        const px = x + (w * step) / steps
        const py = y + (h * step) / steps
        const isNear = polylineCrossesBox(
          line.points,
          px - MAX_OVERLAP_DISTANCE,
          py - MAX_OVERLAP_DISTANCE,
          px + MAX_OVERLAP_DISTANCE,
          py + MAX_OVERLAP_DISTANCE,
        )
        overlapLength = isNear ? overlapLength + length / steps : 0
        if (overlapLength > minLength) return true
      }
      if (last < steps - 1) overlapLength = 0
    }
    return false
  }

  /**
   * Returns the segments that are close to the line, in ascending order. Lines that may share a part of their route
   * with it are left out.
   */
  private findNearbySegmentIndexes(line: DrawnLine): number[] {
    const near: number[] = []
    this.collectNearbySegments(line, this.changedSegments, near)
    if (line.hasChanged) this.collectNearbySegments(line, this.unchangedSegments, near)
    return near.sort((a, b) => a - b)
  }

  private collectNearbySegments(line: DrawnLine, segmentGrid: SpatialGrid, segmentIndexes: number[]): void {
    const { lines, segmentStarts, nearFrom, nearUntil } = this
    for (let at = 0; at + 3 < line.points.length; at += 2) {
      const x = line.points[at]!
      const y = line.points[at + 1]!
      const dx = line.points[at + 2]! - x
      const dy = line.points[at + 3]! - y
      const maxDistance = MAX_OVERLAP_DISTANCE * (Math.abs(dx) + Math.abs(dy))
      const left = Math.min(x, x + dx) - MAX_OVERLAP_DISTANCE
      const top = Math.min(y, y + dy) - MAX_OVERLAP_DISTANCE
      const right = Math.max(x, x + dx) + MAX_OVERLAP_DISTANCE
      const bottom = Math.max(y, y + dy) + MAX_OVERLAP_DISTANCE
      for (const segment of segmentGrid.itemIdsNear(left, top, right, bottom)) {
        const other = lines[segment]!
        if (canShareRoute(other, line)) continue
        const { points } = other
        const start = segmentStarts[segment]!
        const otherX = points[start]!
        const nextX = points[start + 2]!
        if ((otherX < left && nextX < left) || (otherX > right && nextX > right)) continue
        const otherY = points[start + 1]!
        const nextY = points[start + 3]!
        if ((otherY < top && nextY < top) || (otherY > bottom && nextY > bottom)) continue
        const offset = (otherX - x) * dy - (otherY - y) * dx
        const change = (nextX - otherX) * dy - (nextY - otherY) * dx
        if (change === 0 && Math.abs(offset) > maxDistance) continue
        // If both lines are parallel, they are close to each other over the full length.
        const middle = change === 0 ? 0 : -offset / change
        const reach = change === 0 ? 1 : maxDistance / Math.abs(change)
        const enter = Math.max(0, middle - reach)
        const leave = Math.min(1, middle + reach)
        if (enter > leave) continue
        if (nearFrom[segment]! > nearUntil[segment]!) segmentIndexes.push(segment)
        nearFrom[segment] = Math.min(nearFrom[segment]!, enter)
        nearUntil[segment] = Math.max(nearUntil[segment]!, leave)
      }
    }
  }
}

function lengthOf(points: readonly number[]): number {
  let length = 0
  for (let at = 0; at + 3 < points.length; at += 2)
    length += Math.hypot(points[at + 2]! - points[at]!, points[at + 3]! - points[at + 1]!)
  return length
}
