// Spreads the ends of edges over the sides of their vertices: side by side, instead of all at one point.
import { sortByKey } from '../compactLists.ts'
import type { LayerGraph, LayoutVertex } from '../records.ts'

const MAX_PORT_GAP = 16
const COMFORTABLE_GAP = 8

/** Whose free end each segment carries: 1 an edge's tail, 2 its head, 0 nobody's. */
export interface MovableEdgeEnds {
  upperEnds: Uint8Array
  lowerEnds: Uint8Array
}

/** One side of all vertices: where edges arrive from above, or where they leave downward. */
export interface VertexSideSegments {
  /** Whether the other ends lie below. */
  down: boolean
  start: Int32Array
  segments: Int32Array
  /** Whose end each segment has on this side, and how far from the middle of its vertex. */
  ends: Uint8Array
  offsets: Float64Array
  /** The place of each segment's other end in its rank. */
  positions: Int32Array
}

export function upperAndLowerSidePorts(
  graph: LayerGraph,
  { upperEnds, lowerEnds }: MovableEdgeEnds,
): [VertexSideSegments, VertexSideSegments] {
  const { predStart, predE, succStart, succE, EF, ET, EFD, ETD, pos } = graph
  const placesOf = (vertices: Int32Array) => vertices.map(vertex => pos[vertex]!)
  return [
    {
      down: false,
      start: predStart,
      segments: predE,
      ends: lowerEnds,
      offsets: ETD,
      positions: placesOf(EF),
    },
    { down: true, start: succStart, segments: succE, ends: upperEnds, offsets: EFD, positions: placesOf(ET) },
  ]
}

/** Over how much of its sides a vertex spreads the ends of edges; 0 for one that doesn't. */
export function usablePortSpan(
  { W, KIND }: LayerGraph,
  vertices: readonly LayoutVertex[],
  vertex: number,
): number {
  return KIND[vertex] === 0 ? Math.max(0, Math.min(vertices[vertex]!.span, W[vertex]!)) : 0
}

/** The segments of one side of a vertex, in the order of their other ends. */
export function segmentsOnSide(
  { start, segments, positions }: VertexSideSegments,
  vertex: number,
): Int32Array {
  const list = segments.slice(start[vertex], start[vertex + 1])
  sortByKey(list, positions)
  return list
}

interface PortGaps {
  /** The segments whose ends are free, from left to right, and the gap before each. */
  free: Int32Array
  gaps: Float64Array
  /** How far the last lies from the first. */
  total: number
}

/** Where there is little room, heads keep their gaps longer than tails: arrowheads need them. */
export function portGaps(side: VertexSideSegments, vertex: number, maxWidth: number): PortGaps {
  const { ends } = side
  const free = segmentsOnSide(side, vertex).filter(segment => ends[segment] !== 0)
  const gaps = new Float64Array(free.length)
  if (free.length < 2) return { free, gaps, total: 0 }
  const weigh = (weight: (end: number, before: number) => number) => {
    let units = 0
    for (let at = 1; at < free.length; at++) {
      gaps[at] = weight(ends[free[at]!]!, ends[free[at - 1]!]!)
      units += gaps[at]!
    }
    return units
  }
  let units = weigh(() => 1)
  if (maxWidth / units < COMFORTABLE_GAP)
    units = weigh((end, before) => (end === 1 && before === 1 ? 0.5 : 1))
  if (maxWidth / units < COMFORTABLE_GAP) units = weigh((end, before) => (end === before ? 0 : 1))
  if (units === 0) return { free, gaps, total: 0 }
  const unit = Math.min(MAX_PORT_GAP, maxWidth / units)
  for (let at = 1; at < gaps.length; at++) gaps[at]! *= unit
  return { free, gaps, total: units * unit }
}

/** Before vertices have their x: the free ends of each side, around its middle. */
export function spreadPortOffsets(
  graph: LayerGraph,
  vertices: readonly LayoutVertex[],
  ends: MovableEdgeEnds,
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

/** How many free ends each vertex has on its upper and on its lower side. */
export interface MovableEndCounts {
  arriving: Int32Array
  leaving: Int32Array
}

export function countFreeEnds(
  { n, EF, ET }: LayerGraph,
  { upperEnds, lowerEnds }: MovableEdgeEnds,
): MovableEndCounts {
  const arriving = new Int32Array(n)
  const leaving = new Int32Array(n)
  for (let segment = 0; segment < EF.length; segment++) {
    if (lowerEnds[segment] !== 0) arriving[ET[segment]!]!++
    if (upperEnds[segment] !== 0) leaving[EF[segment]!]!++
  }
  return { arriving, leaving }
}
