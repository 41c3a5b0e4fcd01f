// Spreads the ends of edges over the sides of their vertices, so that they don't all meet at one point.
import { MARKER_DISTANCE, MARKER_TO_LINE_DISTANCE } from '../../routes.ts'
import { sortByKey } from '../compactLists.ts'
import type { LayerGraph, LayoutVertex } from '../layeredLayoutTypes.ts'

const MAX_PORT_GAP = 16
const COMFORTABLE_GAP = 8

/**
 * For each segment, the kind of its upper and lower end. 0 means that the end can't be moved. Tails of edges have odd
 * numbers, and heads even ones. 1 and 2 have no marker, and each marker has the next two numbers. Only ends of the same
 * kind may share a point.
 */
export interface SlidableEdgeEnds {
  upperEnds: Uint8Array
  lowerEnds: Uint8Array
}

/** The segments on one side of all vertices: above them, where edges arrive, or below them, where edges leave. */
export interface EdgeSegmentsOnVertexSide {
  /** True if this is the lower side, so that the other ends are below. */
  down: boolean
  start: Int32Array
  segments: Int32Array
  /**
   * For each segment, the kind of its end on this side (as in `SlidableEdgeEnds`), and the distance of that end from
   * the center of the vertex.
   */
  ends: Uint8Array
  offsets: Float64Array
  /** The position of each segment's other end within its rank. */
  positions: Int32Array
}

export function upperAndLowerSidePorts(
  graph: LayerGraph,
  { upperEnds, lowerEnds }: SlidableEdgeEnds,
): [EdgeSegmentsOnVertexSide, EdgeSegmentsOnVertexSide] {
  const { predStart, predE, succStart, succE, EF, ET, EFD, ETD, pos } = graph
  const positionsOf = (vertices: Int32Array) => vertices.map(vertex => pos[vertex]!)
  return [
    {
      down: false,
      start: predStart,
      segments: predE,
      ends: lowerEnds,
      offsets: ETD,
      positions: positionsOf(EF),
    },
    {
      down: true,
      start: succStart,
      segments: succE,
      ends: upperEnds,
      offsets: EFD,
      positions: positionsOf(ET),
    },
  ]
}

/** Returns the width over which a vertex spreads the ends of edges on each side, or 0 if it doesn't spread them. */
export function usablePortSpan(
  { W, KIND }: LayerGraph,
  vertices: readonly LayoutVertex[],
  vertex: number,
): number {
  return KIND[vertex] === 0 ? Math.max(0, Math.min(vertices[vertex]!.span, W[vertex]!)) : 0
}

/** Returns the segments on one side of a vertex, in the order of their other ends. */
export function segmentsOnSide(
  { start, segments, positions }: EdgeSegmentsOnVertexSide,
  vertex: number,
): Int32Array {
  const list = segments.slice(start[vertex], start[vertex + 1])
  sortByKey(list, positions)
  return list
}

interface GapsBetweenPorts {
  /** All segments on the side, from left to right. */
  segments: Int32Array
  /** The segments whose ends can be moved, from left to right, and the gap before each of these ends. */
  free: Int32Array
  gaps: Float64Array
  /** Distance between the first and the last end. */
  total: number
}

/**
 * Returns the gaps between the movable ends on one side of a vertex. If room is short, tails move closer together
 * first, unless both have a marker. If that isn't enough, adjacent ends of the same kind share a point. As a last
 * resort, all ends of the same kind become adjacent, although their edges then cross others.
 */
export function portGaps(side: EdgeSegmentsOnVertexSide, vertex: number, maxWidth: number): GapsBetweenPorts {
  const { ends } = side
  let segments = segmentsOnSide(side, vertex)
  let free = segments.filter(segment => ends[segment] !== 0)
  const gaps = new Float64Array(free.length)
  if (free.length < 2) return { segments, free, gaps, total: 0 }
  const weigh = (weight: (end: number, before: number) => number) => {
    let units = 0
    for (let at = 1; at < free.length; at++) {
      gaps[at] = weight(ends[free[at]!]!, ends[free[at - 1]!]!)
      units += gaps[at]!
    }
    return units
  }
  const weighChangesOfKind = () => weigh((end, before) => (end === before ? 0 : 1))
  let units = weigh(() => 1)
  if (maxWidth / units < COMFORTABLE_GAP)
    units = weigh((end, before) => (isTail(end) && isTail(before) && !areMarkers(end, before) ? 0.5 : 1))
  if (maxWidth / units < COMFORTABLE_GAP) units = weighChangesOfKind()
  const hasAdjacentMarkers = free.some(
    (segment, at) =>
      at > 0 && ends[segment] !== ends[free[at - 1]!] && areMarkers(ends[segment]!, ends[free[at - 1]!]!),
  )
  const minGap = hasAdjacentMarkers ? MARKER_DISTANCE : MARKER_TO_LINE_DISTANCE
  // Ends next to a fixed one keep their order.
  if (maxWidth / units < minGap && free.length === segments.length) {
    segments = free = groupByKind(free, ends)
    units = weighChangesOfKind()
  }
  if (units === 0) return { segments, free, gaps, total: 0 }
  const unit = Math.min(MAX_PORT_GAP, maxWidth / units)
  for (let at = 1; at < gaps.length; at++) gaps[at]! *= unit
  return { segments, free, gaps, total: units * unit }
}

const isTail = (end: number) => end % 2 === 1
/** Whether both ends have a marker. */
const areMarkers = (end: number, other: number) => end > 2 && other > 2

/** Makes ends of the same kind adjacent. The kinds are sorted by the average position of their ends. */
function groupByKind(segments: Int32Array, ends: Uint8Array): Int32Array<ArrayBuffer> {
  /** For each kind, the positions of its ends. */
  const positions: number[][] = []
  segments.forEach((segment, at) => {
    const kind = ends[segment]!
    if (positions[kind]) positions[kind].push(at)
    else positions[kind] = [at]
  })
  const mean = (list: readonly number[]) => list.reduce((sum, at) => sum + at, 0) / list.length
  const groups = positions.filter(Boolean).sort((a, b) => mean(a) - mean(b))
  return Int32Array.from(groups.flat(), at => segments[at]!)
}

/** Spreads the movable ends around the middle of each side. Runs before the vertices have an x. */
export function spreadPortOffsets(
  graph: LayerGraph,
  vertices: readonly LayoutVertex[],
  ends: SlidableEdgeEnds,
): void {
  const sides = upperAndLowerSidePorts(graph, ends)
  for (let vertex = 0; vertex < graph.real; vertex++) {
    const span = usablePortSpan(graph, vertices, vertex)
    if (span === 0) continue
    for (const side of sides) {
      if (side.start[vertex + 1]! - side.start[vertex]! < 2) continue
      const { free, gaps, total } = portGaps(side, vertex, span)
      if (total === 0) continue
      let offset = -total / 2
      for (let at = 0; at < free.length; at++) {
        offset += gaps[at]!
        side.offsets[free[at]!] = offset
      }
    }
  }
}

/** Number of movable ends on the upper and on the lower side of each vertex. */
export interface EdgeEndCountsByVertexSide {
  arriving: Int32Array
  leaving: Int32Array
}

export function countFreeEnds(
  { n, EF, ET }: LayerGraph,
  { upperEnds, lowerEnds }: SlidableEdgeEnds,
): EdgeEndCountsByVertexSide {
  const arriving = new Int32Array(n)
  const leaving = new Int32Array(n)
  for (let segment = 0; segment < EF.length; segment++) {
    if (lowerEnds[segment] !== 0) arriving[ET[segment]!]!++
    if (upperEnds[segment] !== 0) leaving[EF[segment]!]!++
  }
  return { arriving, leaving }
}
