// Moves the ends of edges along the sides of their vertices, towards the vertex at the other end. More edges then run
// straight.

import { MARKER_TO_LINE_DISTANCE } from '../../routes.ts'
import { sortByKey } from '../compactLists.ts'
import { edgeSegmentBottomX, edgeSegmentTopX, skipPassThroughDummies } from '../edgeSegments.ts'
import type { LayerGraph, LayoutVertex } from '../layeredLayoutTypes.ts'
import {
  type EdgeEndCountsByVertexSide,
  type EdgeSegmentsOnVertexSide,
  portGaps,
  type SlidableEdgeEnds,
  upperAndLowerSidePorts,
  usablePortSpan,
} from './portGaps.ts'

const MAX_ROUNDS = 6
const MIN_MOVE = 0.01
/** Minimum distance between an end that can be moved and one that is fixed. */
const CLEARANCE = 16
/** If an edge can't run straight, its end stays at least this far from the corner of the vertex. */
const CORNER_DISTANCE = 40
const TOLERANCE = 0.5

interface SpreadSide {
  vertex: number
  side: EdgeSegmentsOnVertexSide
  span: number
  /**
   * `segments` contains all segments of the side from left to right. `gaps` contains the gap before each end that can
   * be moved.
   */
  segments: Int32Array
  gaps: Float64Array
}

export function refinePortOffsets(
  graph: LayerGraph,
  vertices: readonly LayoutVertex[],
  xs: Float64Array,
  ends: SlidableEdgeEnds,
  counts: EdgeEndCountsByVertexSide,
  passRanks: Uint8Array | undefined,
): void {
  const [upper, lower] = upperAndLowerSidePorts(graph, ends)
  const spread: SpreadSide[] = []
  for (let vertex = 0; vertex < graph.real; vertex++) {
    const span = usablePortSpan(graph, vertices, vertex)
    if (span === 0) continue
    for (const side of [upper, lower]) {
      const first = side.start[vertex]!
      const isSettled = side.start[vertex + 1]! - first === 1 && side.offsets[side.segments[first]!] === 0
      if (isSettled) continue
      const { segments, free, gaps } = portGaps(side, vertex, span)
      if (free.length === 0) continue
      // The fixed ends of lines that cross are in reverse order.
      const fixed = segments.filter(segment => side.ends[segment] === 0)
      sortByKey(fixed, side.offsets)
      let at = 0
      const sortedSegments = segments.map(segment => (side.ends[segment] === 0 ? fixed[at++]! : segment))
      spread.push({ vertex, side, span, segments: sortedSegments, gaps })
    }
  }

  /** Returns the ideal position of an end, relative to the center of its vertex. */
  const desiredPortOffset = (
    { vertex, side, span }: SpreadSide,
    segment: number,
    isLaterRound: boolean,
  ): number => {
    if ((side.down ? counts.leaving : counts.arriving)[vertex]! < 2) return 0
    const last = skipPassThroughDummies(graph, passRanks, segment, side.down)
    const other = side.down ? graph.ET[last]! : graph.EF[last]!
    const otherEndX = side.down ? edgeSegmentBottomX(graph, xs, last) : edgeSegmentTopX(graph, xs, last)
    const x = xs[vertex]!
    const half = span / 2
    if (isLaterRound && Math.abs(otherEndX - x) <= half + TOLERANCE) return clamp(otherEndX - x, -half, half)
    // If the other end can move as well, the two meet halfway.
    const canOtherEndMove = (side.down ? ends.lowerEnds : ends.upperEnds)[last] !== 0
    const otherSideEndCount = (side.down ? counts.arriving : counts.leaving)[other]!
    const otherSpan = canOtherEndMove && otherSideEndCount >= 2 ? usablePortSpan(graph, vertices, other) : 0
    const center = otherSpan > 0 ? xs[other]! : otherEndX
    const from = Math.max(x - half, center - otherSpan / 2)
    const to = Math.min(x + half, center + otherSpan / 2)
    if (from > to + TOLERANCE) {
      const reach = Math.max(0, half - CORNER_DISTANCE)
      return clamp(otherEndX - x, -reach, reach)
    }
    return clamp((x * otherSpan + center * span) / (otherSpan + span), from, to) - x
  }

  for (let round = 0; round < MAX_ROUNDS; round++) {
    let furthest = 0
    for (const spreadSide of spread) {
      const { vertex, side, span, segments, gaps } = spreadSide
      let lo = -span / 2
      let freeBefore = 0
      let run: number[] = []
      /** Places the movable ends between two fixed ones. */
      const placeRun = (hi: number) => {
        const idealOffsets = run.map(segment => desiredPortOffset(spreadSide, segment, round > 0))
        const offsets = fitOffsets(idealOffsets, gaps.subarray(freeBefore - run.length, freeBefore), lo, hi)
        for (let at = 0; at < run.length; at++) {
          const segment = run[at]!
          // There may be no room left next to a fixed end, but the line must still end on its vertex.
          const offset = clamp(offsets[at]!, -graph.W[vertex]! / 2, graph.W[vertex]! / 2)
          furthest = Math.max(furthest, Math.abs(side.offsets[segment]! - offset))
          side.offsets[segment] = offset
        }
        run = []
      }
      for (const segment of segments) {
        if (side.ends[segment] !== 0) {
          run.push(segment)
          freeBefore++
          continue
        }
        const fixedOffset = side.offsets[segment]!
        const width = gaps
          .subarray(freeBefore - run.length + 1, freeBefore)
          .reduce((sum, gap) => sum + gap, 0)
        // Without enough room before this fixed end, the movable ones are placed after it. Otherwise, some lines would
        // start on top of each other.
        if (lo + width <= fixedOffset + CLEARANCE - 2 * MARKER_TO_LINE_DISTANCE)
          placeRun(fixedOffset - CLEARANCE)
        lo = fixedOffset + CLEARANCE
      }
      placeRun(span / 2)
    }
    if (furthest <= MIN_MOVE) return
  }
}

/**
 * Places ends as close as possible to their ideal positions, between `lo` and `hi`. Keeps their order, and at least the
 * given gaps between them.
 */
function fitOffsets(idealOffsets: readonly number[], gaps: Float64Array, lo: number, hi: number): number[] {
  // Ends that are too close to each other become a block, which gets the mean of their ideal positions.
  const blocks: { sum: number; count: number }[] = []
  const shifts: number[] = []
  let width = 0
  const mean = (block: { sum: number; count: number }) => block.sum / block.count
  for (let at = 0; at < idealOffsets.length; at++) {
    if (at > 0) width += gaps[at]!
    shifts.push(width)
    blocks.push({ sum: idealOffsets[at]! - width, count: 1 })
    let sharesPoint = at > 0 && gaps[at] === 0
    while (blocks.length > 1) {
      const last = blocks[blocks.length - 1]!
      const before = blocks[blocks.length - 2]!
      if (!sharesPoint && mean(before) <= mean(last)) break
      before.sum += last.sum
      before.count += last.count
      blocks.pop()
      sharesPoint = false
    }
  }
  const offsets: number[] = []
  for (const block of blocks) {
    const blockOffset = hi - width < lo ? (lo + hi - width) / 2 : clamp(mean(block), lo, hi - width)
    for (let at = 0; at < block.count; at++) offsets.push(blockOffset + shifts[offsets.length]!)
  }
  return offsets
}

function clamp(value: number, lo: number, hi: number): number {
  return Math.min(hi, Math.max(lo, value))
}
