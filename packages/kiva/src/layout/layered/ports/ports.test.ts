/*
 * Checks how the ends of edges are placed along the sides of their vertices, and how vertices
 * shift so that edges run straight. The first two tables use `fan`, where one upper vertex has a
 * segment to each of several lower ones, and read the result from `EFD`. Refinement runs after
 * spreading because it starts from the spread offsets. The last two tables change an array of x
 * positions in place.
 */
import { expect, it } from 'vitest'
import { createLayerGraph, type LayerGraphSpec } from '../../../testing/layerGraph.ts'
import { newGraphNode } from '../layeredLayoutTypes.ts'
import { alignPinnedEndNodes } from './pinnedEnds.ts'
import { countFreeEnds, spreadPortOffsets } from './portGaps.ts'
import { refinePortOffsets } from './refinePorts.ts'
import { removeSmallJogs } from './smallJogs.ts'

/**
 * `refinePortOffsets` only tests these values against 0, but spreading tells them apart: at a span
 * of 12, three `TAIL` ends stand 6 apart, while three `HEAD` ends share offset 0.
 */
const TAIL = 1
const HEAD = 4
const HEAD_WITHOUT_MARKER = 2
const HEAD_WITH_CROSS = 8

/** Creates a graph with vertex 0 above one vertex for each of its ends. An end of 0 is fixed. */
function fan(ends: readonly number[], width: number, span = width) {
  const graph = createLayerGraph({
    rows: [[0], ends.map((_, at) => at + 1)],
    segments: ends.map((_, at) => [0, at + 1]),
    widths: [width],
  })
  const vertices = Array.from({ length: graph.n }, () => newGraphNode(width, 10))
  vertices[0]!.span = span
  // `lowerEnds` is all zeros, so the lower ends are fixed. An upper end then aims at the lower end
  // itself and not at a point halfway between them.
  return {
    graph,
    vertices,
    ends: { upperEnds: Uint8Array.from(ends), lowerEnds: new Uint8Array(ends.length) },
  }
}

it.each<[ends: number[], span: number, offsets: number[]]>([
  [[TAIL, TAIL], 100, [-8, 8]],
  [[HEAD, HEAD, HEAD], 20, [-10, 0, 10]],
  [[HEAD, HEAD, HEAD], 12, [0, 0, 0]],
  [[TAIL, TAIL, TAIL], 12, [-6, 0, 6]],
  [[TAIL, TAIL, HEAD, HEAD], 20, [-10, -6, 2, 10]],
  [[HEAD, HEAD_WITHOUT_MARKER, HEAD], 12, [-6, 0, 6]],
  // Ends with the same marker only become adjacent if there isn't enough room otherwise.
  [[HEAD, HEAD_WITH_CROSS, HEAD, HEAD_WITH_CROSS], 24, [-12, -4, 4, 12]],
  [[HEAD, HEAD_WITH_CROSS, HEAD, HEAD_WITH_CROSS], 12, [-6, 6, -6, 6]],
  [[TAIL], 100, [0]],
])('spreads the ends %j over a width of %i', (ends, span, offsets) => {
  const { graph, vertices, ends: free } = fan(ends, 100, span)
  spreadPortOffsets(graph, vertices, free)
  expect(Array.from(graph.EFD)).toEqual(offsets)
})

/**
 * Returns the offsets of the ends after refinement. `places` contains the x of the lower vertices, relative to the
 * upper one.
 */
function refine(ends: readonly number[], width: number, places: readonly number[]): number[] {
  const { graph, vertices, ends: free } = fan(ends, width)
  spreadPortOffsets(graph, vertices, free)
  refinePortOffsets(
    graph,
    vertices,
    Float64Array.of(0, ...places),
    free,
    countFreeEnds(graph, free),
    undefined,
  )
  return Array.from(graph.EFD)
}

// Two tails need a gap of 16. With targets 0 and 4, the second becomes 4 - 16 = -12 once the gap
// is subtracted; the mean of both is -6, which gives -6 and 10. Targets out of reach are limited
// to half the width minus 40: 60 for a width of 200, and 0 for 70, where the gap alone then gives
// -8 and 8. In the last case, the slot from -10 to -16 is negative, its middle of -13 lies outside
// the vertex, and the end is clamped to -10.
it.each<[name: string, ends: number[], width: number, places: number[], offsets: number[]]>([
  ['a single end stays in the middle', [TAIL], 100, [30], [0]],
  ['ends move straight above the vertices below', [TAIL, TAIL], 100, [-30, 40], [-30, 40]],
  ['ends keep their distance from each other', [TAIL, TAIL], 100, [0, 4], [-6, 10]],
  ['an end that cannot run straight stays away from the corner', [TAIL, TAIL], 200, [-400, 400], [-60, 60]],
  [
    'ends that cannot run straight stay near the middle of a narrow side',
    [TAIL, TAIL],
    70,
    [-400, 400],
    [-8, 8],
  ],
  [
    'free ends keep their distance from a fixed one',
    [TAIL, TAIL, 0, TAIL, TAIL],
    200,
    [-9, 0, 0, 0, 9],
    [-32, -16, 0, 16, 32],
  ],
  [
    'free ends without room between fixed ones move past them',
    [0, TAIL, TAIL, 0],
    100,
    [0, 0, 0, 0],
    [0, 16, 32, 0],
  ],
  ['a line ends on its vertex even next to a fixed end', [TAIL, 0], 20, [0, 0], [-10, 0]],
])('%s', (_name, ends, width, places, offsets) => {
  expect(refine(ends, width, places)).toEqual(offsets)
})

// If both sets are equally large, the upper one is tried first, so vertex 0 moves to 12 in the
// third case. A jog of 24 is closed only by the point of kind 1, since other kinds move by at most
// 12. In the last case, vertex 2 blocks vertex 0, so vertex 1 moves instead.
it.each<[name: string, graph: LayerGraphSpec, xs: number[], after: number[]]>([
  [
    'points of long edges are aligned with their vertices',
    {
      rows: [[0], [1], [2]],
      segments: [
        [0, 1],
        [1, 2],
      ],
      kinds: [0, 1, 0],
    },
    [0, 24, 60],
    [0, 0, 60],
  ],
  [
    'vertices that are 13 pixels apart stay in place',
    { rows: [[0], [1]], segments: [[0, 1]] },
    [0, 13],
    [0, 13],
  ],
  [
    'vertices that are 12 pixels apart are aligned',
    { rows: [[0], [1]], segments: [[0, 1]] },
    [0, 12],
    [12, 12],
  ],
  ['the vertex with more room moves', { rows: [[0, 2], [1]], segments: [[0, 1]] }, [0, 10, 30], [0, 0, 30]],
])('removes only small jogs: %s', (_name, graph, xs, after) => {
  const places = Float64Array.from(xs)
  removeSmallJogs(createLayerGraph(graph), places, undefined, {
    nodeSep: 20,
    edgeSep: 10,
    rankSep: 50,
    portSep: 25,
  })
  expect(Array.from(places)).toEqual(after)
})

it.each([
  [0.5, [0, 10]],
  [1, [50, 51]],
])('with targets that are %f apart, ends on the border stand at %j', (apart, after) => {
  const graph = createLayerGraph({
    rows: [
      [0, 1],
      [2, 3],
    ],
    segments: [
      [0, 2],
      [1, 3],
    ],
    kinds: [3, 3],
  })
  // The first two values belong to the border ends, the last two to the vertices below them.
  const xs = Float64Array.of(0, 10, 50, 50 + apart)
  alignPinnedEndNodes(graph, xs, undefined)
  expect(Array.from(xs.subarray(0, 2))).toEqual(after)
})
