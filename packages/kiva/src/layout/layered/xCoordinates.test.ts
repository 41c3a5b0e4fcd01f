/*
 * Checks the x coordinates that `assignXCoordinates` gives to small layer graphs. Fixed graphs go
 * through `relativeXs` and are compared by their distances from vertex 0. Random graphs are
 * compared by a rule instead: neighbors in a rank must not come closer than their widths and gaps
 * allow.
 */
import { expect, it } from 'vitest'
import {
  createLayerGraph,
  type LayerGraphSpec,
  randomLayerGraph,
  verticesByRank,
} from '../../testing/layerGraph.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import type { VertexKind } from './layeredLayoutTypes.ts'
import { assignXCoordinates } from './xCoordinates.ts'

const gaps = { nodeSep: 20, edgeSep: 6 }

function relativeXs(spec: LayerGraphSpec): number[] {
  const xs = assignXCoordinates(createLayerGraph(spec), gaps)
  // The absolute position depends on which of the four alignments is narrowest, so only
  // differences are compared.
  return Array.from(xs, x => x - xs[0]!)
}

// Neighbors are half their widths plus half of each one's gap apart: 20 + 10 + 30 + 10 = 70 for
// nodes 40 and 60 wide, and 20 + 10 + 0 + 3 = 33 from a node to an edge.
it.each<[name: string, graph: LayerGraphSpec, xs: number[]]>([
  ['vertices of one rank', { rows: [[0, 1]], segments: [], widths: [40, 60] }, [0, 70]],
  [
    'edges that cross the rank',
    { rows: [[0, 1, 2]], segments: [], widths: [40, 0, 0], kinds: [0, 1, 1] },
    [0, 33, 39],
  ],
  [
    'a parent above the middle of its children',
    {
      rows: [[0], [1, 2]],
      segments: [
        [0, 1],
        [0, 2],
      ],
      widths: [10, 10, 10],
    },
    [0, -15, 15],
  ],
  [
    'an edge is vertical, even if it ends away from the centers',
    { rows: [[0], [1]], segments: [[0, 1, 8, -3]], widths: [40, 40] },
    [0, 11],
  ],
])('assigns x coordinates: %s', (_name, graph, xs) => {
  expect(relativeXs(graph)).toEqual(xs)
})

it('a long edge stays straight, and the edge that crosses it gives way', () => {
  const long = [0, 2, 3, 5]
  // The segment from 1 to 4 crosses the one from 2 to 3, whose ends are both of kind 1. It is
  // therefore marked and never used for alignment.
  const xs = relativeXs({
    rows: [[0], [1, 2], [3, 4], [5]],
    segments: [...long.slice(1).map((lower, at) => [long[at]!, lower] as const), [1, 4]],
    kinds: [0, 0, 1, 1, 0, 0],
    widths: [40, 40, 0, 0, 40, 40],
  })
  expect(xs[3]).toBe(xs[2])
})

it.each(seeds(60))('neighbors of a random graph keep their distance, seed %i', seed => {
  const random = randomFrom(seed)
  const spec = randomLayerGraph(random, 2 + Math.floor(random() * 6), 12)
  // A vertex on a long edge has exactly one segment above and one below.
  const kinds = spec.rows.flat().map((vertex): VertexKind => {
    const above = spec.segments.filter(segment => segment[1] === vertex).length
    const below = spec.segments.filter(segment => segment[0] === vertex).length
    return above === 1 && below === 1 ? 1 : 0
  })
  const graph = createLayerGraph({ ...spec, kinds })
  const xs = assignXCoordinates(graph, gaps)
  // Half the width plus half the gap, the same share that `assignXCoordinates` reserves on each
  // side of a vertex.
  const room = (vertex: number) => (graph.W[vertex]! + (kinds[vertex] ? gaps.edgeSep : gaps.nodeSep)) / 2
  for (const row of verticesByRank(graph)) {
    for (let at = 1; at < row.length; at++) {
      const [left, right] = [row[at - 1]!, row[at]!]
      // The small tolerance allows for rounding when shifts and positions are added up and
      // averaged.
      expect(xs[right]! - xs[left]!).toBeGreaterThanOrEqual(room(left) + room(right) - 1e-6)
    }
  }
})
