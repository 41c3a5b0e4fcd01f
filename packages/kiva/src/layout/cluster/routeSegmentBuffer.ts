// Splits routes into straight pieces that approximate the lines as they will be drawn.
import type { EdgeRouteStyle } from '../layered/layeredLayoutTypes.ts'
import type { LayoutLink } from './clusterLayoutTypes.ts'
import { isRouteCorner, isSegmentAxisAligned } from './layoutGeometry.ts'

/**
 * Factor for finding the middle of a rounded corner. It is applied to the sum of the vectors from the corner to both
 * ends of the curve.
 */
const CORNER_CUT = (1 + 3 * 0.38) / 8
const CURVE_PIECES = 3

/** Flags of pieces in the first segment of a route, and of pieces in the last one. */
export const FIRST_SEGMENT_FLAG = 1
export const LAST_SEGMENT_FLAG = 2

/** Piece p belongs to `link[p]` and runs from its left end (x1, y1) to its right end (x2, y2). */
export class RouteSegmentBuffer {
  count = 0
  readonly link: Int32Array
  readonly segmentFlags: Uint8Array
  readonly x1: Float64Array
  readonly y1: Float64Array
  readonly x2: Float64Array
  readonly y2: Float64Array
  /** The last piece runs from (`fromX`, `fromY`) to (`penX`, `penY`), in the direction of its route. */
  private fromX = 0
  private fromY = 0
  private penX = 0
  private penY = 0

  constructor(links: readonly LayoutLink[], style: EdgeRouteStyle) {
    // A route has three numbers for each point, and at most three pieces between two points. So its length is enough
    // room for its pieces.
    const room = links.reduce((sum, { route }) => sum + route.length, 0)
    this.link = new Int32Array(room)
    this.segmentFlags = new Uint8Array(room)
    this.x1 = new Float64Array(room)
    this.y1 = new Float64Array(room)
    this.x2 = new Float64Array(room)
    this.y2 = new Float64Array(room)
    for (const [at, { src, dst, route }] of links.entries())
      if (src !== dst) this.flattenRoute(at, route, style)
  }

  private flattenRoute(linkIndex: number, route: readonly number[], style: EdgeRouteStyle): void {
    const last = route.length / 3 - 1
    this.penX = route[0]!
    this.penY = route[1]!
    for (let pointIndex = 1; pointIndex <= last; pointIndex++) {
      const segmentFlags =
        (pointIndex === 1 ? FIRST_SEGMENT_FLAG : 0) | (pointIndex === last ? LAST_SEGMENT_FLAG : 0)
      if (style === 0 && isRouteCorner(route, pointIndex)) {
        this.addCorner(
          linkIndex,
          pointIndex + 1 === last ? segmentFlags | LAST_SEGMENT_FLAG : segmentFlags,
          segmentFlags,
          route,
          pointIndex,
        )
        continue
      }
      if (style !== 2 && !isSegmentAxisAligned(route, pointIndex)) {
        if (style === 1) this.addStepTurns(linkIndex, segmentFlags, route, pointIndex)
        else this.addCurve(linkIndex, segmentFlags, route, pointIndex)
      }
      this.addCrossingPiece(linkIndex, segmentFlags, route[3 * pointIndex]!, route[3 * pointIndex + 1]!)
    }
  }

  /**
   * Adds the curve at a corner, which reaches up to both neighboring points. If a neighbor is a corner as well, the
   * curve ends halfway.
   */
  private addCorner(
    linkIndex: number,
    segmentFlags: number,
    previousSegmentFlags: number,
    route: readonly number[],
    pointIndex: number,
  ): void {
    const at = 3 * pointIndex
    const x = route[at]!
    const y = route[at + 1]!
    const into = isRouteCorner(route, pointIndex - 1) ? 0.5 : 1
    const out = isRouteCorner(route, pointIndex + 1) ? 0.5 : 1
    const startX = (route[at - 3]! - x) * into
    const startY = (route[at - 2]! - y) * into
    const endX = (route[at + 3]! - x) * out
    const endY = (route[at + 4]! - y) * out
    this.addCrossingPiece(linkIndex, previousSegmentFlags, x + startX, y + startY)
    this.addCrossingPiece(
      linkIndex,
      segmentFlags,
      x + (startX + endX) * CORNER_CUT,
      y + (startY + endY) * CORNER_CUT,
    )
    this.addCrossingPiece(linkIndex, segmentFlags, x + endX, y + endY)
  }

  /**
   * Adds the two corners of a step, which connects two points by horizontal and vertical lines. The caller adds the end
   * point.
   */
  private addStepTurns(
    linkIndex: number,
    segmentFlags: number,
    route: readonly number[],
    pointIndex: number,
  ): void {
    const at = 3 * pointIndex
    const middleX = (route[at - 3]! + route[at]!) / 2
    const middleY = (route[at - 2]! + route[at + 1]!) / 2
    const upright = route[at + 2] === 0
    this.addCrossingPiece(
      linkIndex,
      segmentFlags,
      upright ? route[at - 3]! : middleX,
      upright ? middleY : route[at - 2]!,
    )
    this.addCrossingPiece(
      linkIndex,
      segmentFlags,
      upright ? route[at]! : middleX,
      upright ? middleY : route[at + 1]!,
    )
  }

  /** Adds an S-curve, which starts and ends in the direction of the point's axis. The caller adds the end point. */
  private addCurve(
    linkIndex: number,
    segmentFlags: number,
    route: readonly number[],
    pointIndex: number,
  ): void {
    const at = 3 * pointIndex
    const dx = route[at]! - route[at - 3]!
    const dy = route[at + 1]! - route[at - 2]!
    const upright = route[at + 2] === 0
    const along = Math.abs(upright ? dy : dx)
    const across = Math.abs(upright ? dx : dy)
    const bend = Math.min(0.5, Math.max(0.25, (4 * along) / (across || 1)))
    for (let piece = 1; piece < CURVE_PIECES; piece++) {
      const t = piece / CURVE_PIECES
      const rest = 1 - t
      const sideways = t * t * (3 - 2 * t)
      const onward = 3 * bend * t * rest * rest + 3 * (1 - bend) * t * t * rest + t * t * t
      const x = route[at - 3]! + dx * (upright ? sideways : onward)
      this.addCrossingPiece(linkIndex, segmentFlags, x, route[at - 2]! + dy * (upright ? onward : sideways))
    }
  }

  /**
   * Adds a piece from the current position to a point. If it continues a horizontal or vertical piece in the same
   * direction, that piece is extended instead.
   */
  private addCrossingPiece(linkIndex: number, segmentFlags: number, toX: number, toY: number): void {
    const { fromX, fromY, penX, penY } = this
    const last = this.count - 1
    const continues =
      last >= 0 &&
      this.link[last] === linkIndex &&
      this.segmentFlags[last] === segmentFlags &&
      ((fromX === penX && penX === toX) || (fromY === penY && penY === toY)) &&
      (penX - fromX) * (toX - penX) + (penY - fromY) * (toY - penY) > 0
    if (!continues) {
      this.count++
      this.fromX = penX
      this.fromY = penY
    }
    const piece = this.count - 1
    const backwards = toX < this.fromX
    this.link[piece] = linkIndex
    this.segmentFlags[piece] = segmentFlags
    this.x1[piece] = backwards ? toX : this.fromX
    this.y1[piece] = backwards ? toY : this.fromY
    this.x2[piece] = backwards ? this.fromX : toX
    this.y2[piece] = backwards ? this.fromY : toY
    this.penX = toX
    this.penY = toY
  }
}
