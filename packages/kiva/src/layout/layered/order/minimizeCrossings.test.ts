/*
 * Checks `minimizeCrossings` on small graphs, some written out by hand and some generated from
 * seeds. The hand-written ones state the exact crossing counts and the resulting rows. The
 * generated ones are compared with a slow count over all pairs of segments, or checked for groups
 * that stay together. The tests go through `improve`, which reorders the graph in place, so
 * whatever concerns the original order has to be read before that call.
 */
import { expect, it } from 'vitest'
import {
  createLayerGraph,
  type LayerGraphSpec,
  randomLayerGraph,
  verticesByRank,
} from '../../../testing/layerGraph.ts'
import { randomFrom, seeds } from '../../../testing/random.ts'
import { type LayerGraph, newGraphNode } from '../layeredLayoutTypes.ts'
import { EdgeCrossingCounter } from './edgeCrossingCounter.ts'
import { minimizeCrossings } from './minimizeCrossings.ts'

/**
 * `pins` is indexed by vertex, and missing entries count as 0. The result is the number of
 * crossings after and before the reordering, in that order.
 */
function improve(graph: LayerGraph, pins: readonly (-1 | 0 | 1)[] = []) {
  const vertices = Array.from({ length: graph.real }, (_, at) => ({
    ...newGraphNode(10, 10),
    pin: pins[at] ?? 0,
  }))
  return minimizeCrossings(graph, vertices)
}

/** Counts crossings by comparing every pair of segments. Ends at the same vertex are compared by their offsets. */
function crossingsByPairs({ EF, ET, EFD, ETD, RANK, pos }: LayerGraph): number {
  // Gives -1 if segment `a` ends to the left of `b`, 1 if to the right, and 0 if both end at the
  // same point. Offsets only decide within one vertex, where the positions are equal.
  const side = (ends: Int32Array, places: Float64Array, a: number, b: number) =>
    Math.sign(pos[ends[a]!]! - pos[ends[b]!]! || places[a]! - places[b]!)
  let crossings = 0
  for (let a = 0; a < EF.length; a++) {
    for (let b = 0; b < a; b++) {
      // Two segments cross if their order flips between the ranks, which makes the product
      // negative. With rows [0, 1] and [2, 3], the segments 0 to 3 and 1 to 2 give -1 above and 1
      // below, so they cross. A shared end gives 0 and doesn't count.
      if (RANK[EF[a]!] === RANK[EF[b]!] && side(EF, EFD, a, b) * side(ET, ETD, a, b) < 0) crossings++
    }
  }
  return crossings
}

// A segment is written as upper vertex, lower vertex, and optionally its offsets at the two. With
// offsets 4 and -4 at vertex 2, the segments from 0 and 1 cross until 1 stands to the left of 0.
// `result` holds the final count, then the original one.
it.each<[name: string, graph: LayerGraphSpec, result: [number, number], rows: number[][]]>([
  ['a single column', { rows: [[0], [1]], segments: [[0, 1]] }, [0, 0], [[0], [1]]],
  [
    'two crossing edges, and keeps the original order where possible',
    {
      rows: [
        [0, 1],
        [3, 2],
      ],
      segments: [
        [0, 2],
        [1, 3],
      ],
    },
    [0, 1],
    [
      [0, 1],
      [2, 3],
    ],
  ],
  [
    'edges that have to cross',
    {
      rows: [
        [0, 1],
        [2, 3],
      ],
      segments: [
        [0, 2],
        [0, 3],
        [1, 2],
        [1, 3],
      ],
    },
    [1, 1],
    [
      [0, 1],
      [2, 3],
    ],
  ],
  [
    'edges that end at the same point of a vertex',
    {
      rows: [[0, 1], [2]],
      segments: [
        [0, 2, 0, 5],
        [1, 2, 0, 5],
      ],
    },
    [0, 0],
    [[0, 1], [2]],
  ],
  [
    'edges that end on opposite sides of a vertex',
    {
      rows: [[0, 1], [2]],
      segments: [
        [0, 2, 0, 4],
        [1, 2, 0, -4],
      ],
    },
    [0, 1],
    [[1, 0], [2]],
  ],
  [
    'a graph for which the second pass gets closer to the original order',
    {
      rows: [
        [0, 1],
        [2, 3, 4],
      ],
      segments: [
        [1, 4],
        [1, 3],
        [0, 4],
        [1, 2],
        [0, 3],
      ],
    },
    [1, 3],
    [
      [1, 0],
      [2, 3, 4],
    ],
  ],
  [
    'a graph that has to be mirrored',
    {
      rows: [
        [0, 1, 2, 3],
        [4, 5],
      ],
      segments: [
        [1, 4],
        [0, 5],
        [0, 4],
        [3, 4],
        [3, 4],
        [3, 5],
      ],
    },
    [1, 3],
    [
      [1, 2, 3, 0],
      [4, 5],
    ],
  ],
  [
    'a graph that needs sweeps which reverse equal vertices',
    {
      rows: [
        [0, 1, 2],
        [3, 4, 5],
      ],
      segments: [
        [1, 5],
        [0, 5],
        [1, 5],
        [0, 3],
        [0, 4],
        [2, 4],
      ],
    },
    [0, 3],
    [
      [2, 0, 1],
      [4, 3, 5],
    ],
  ],
  [
    'a graph for which the first passes leave a crossing',
    {
      rows: [[0, 1, 2, 3], [4, 5, 6], [7]],
      segments: [
        [0, 5],
        [2, 6],
        [3, 6],
        [1, 4],
        [1, 6],
        [0, 5],
        [3, 5],
        [5, 7],
        [5, 7],
        [5, 7],
        [4, 7],
      ],
    },
    [0, 4],
    [[1, 2, 3, 0], [4, 6, 5], [7]],
  ],
  [
    'a group whose members are apart',
    { rows: [[0, 1, 2]], segments: [], groups: { of: [0, -1, 0], parent: [-1] } },
    [0, 0],
    [[0, 2, 1]],
  ],
])('finds the best order for %s', (_name, spec, result, rows) => {
  const graph = createLayerGraph(spec)
  expect(improve(graph)).toEqual(result)
  expect(verticesByRank(graph)).toEqual(rows)
})

it('a pinned vertex stays at its end of the rank, even if that causes crossings', () => {
  const graph = createLayerGraph({
    rows: [
      [0, 1, 2],
      [3, 4, 5],
    ],
    segments: [
      [2, 3],
      [1, 4],
      [0, 5],
      [0, 4],
    ],
  })
  // Both [2, 1, 0] above [3, 4, 5] and its mirror image are free of crossings. The pin on vertex 5
  // rules out the mirror image.
  improve(graph, [0, 0, 0, 0, 0, 1])
  expect(verticesByRank(graph)[1]!.at(-1)).toBe(5)
})

it('swaps neighbors if that removes a crossing', () => {
  const rows = [[0, 1, 2, 3], [4, 5, 6], [7]]
  const upper = [
    [0, 5],
    [2, 6],
    [3, 6],
    [1, 4],
    [1, 6],
    [0, 5],
    [3, 5],
  ] as const
  const lower = [
    [5, 7],
    [5, 7],
    [5, 7],
    [4, 7],
  ] as const
  const graph = createLayerGraph({ rows, segments: [...upper, ...lower] })
  // Vertex 7 is alone in its rank, so its pin restricts no order, but any pin turns off the random
  // shuffles. The same graph without the pin reaches 0 crossings in the table above; here one
  // remains.
  expect(improve(graph, [0, 0, 0, 0, 0, 0, 0, 1])).toEqual([1, 4])
})

it('a fixed rank is never reordered', () => {
  const graph = createLayerGraph({
    rows: [
      [0, 1],
      [2, 3],
    ],
    segments: [
      [0, 3],
      [1, 2],
    ],
  })
  // Reversing either rank would remove the crossing. Fixing the lower one leaves [1, 0] above as
  // the only solution.
  graph.fixed[1] = 1
  expect(improve(graph)).toEqual([0, 1])
  expect(verticesByRank(graph)).toEqual([
    [1, 0],
    [2, 3],
  ])
})

it.each(seeds(60))(
  'the count matches a comparison of every pair, and the order never gets worse, seed %i',
  seed => {
    const random = randomFrom(seed)
    const spec = randomLayerGraph(random, 2 + Math.floor(random() * 5), 14)
    // Odd seeds draw offsets of -4, 0 or 4, so that segments often share a point of a vertex and
    // often don't. Even seeds leave all ends at the center.
    const offset = () => (seed % 2 ? Math.floor(random() * 3) * 4 - 4 : 0)
    const segments = spec.segments.map(([upper, lower]) => [upper, lower, offset(), offset()] as const)
    const graph = createLayerGraph({ ...spec, segments })
    // Has to be counted before `improve` changes the order.
    const declared = crossingsByPairs(graph)
    expect(new EdgeCrossingCounter(graph).countCrossings()).toBe(declared)
    const [final, counted] = improve(graph)
    expect(counted).toBe(declared)
    expect(final).toBeLessThanOrEqual(declared)
    // Counts again in the new order, so a returned number that doesn't fit the positions in the
    // graph is noticed.
    expect(crossingsByPairs(graph)).toBe(final)
    // No vertex may be lost, duplicated or moved to another rank. The order within a rank is free,
    // so both sides are compared in ascending order.
    expect(verticesByRank(graph).map(row => row.toSorted((a, b) => a - b))).toEqual(spec.rows)
  },
)

it.each(seeds(30))('members of a group are next to each other in every rank, seed %i', seed => {
  const random = randomFrom(seed)
  const spec = randomLayerGraph(random, 5, 12)
  // Groups 2 and 3 lie in group 0, group 4 in group 2.
  const parent = [-1, -1, 0, 0, 2]
  // Draws -1 to 4 for each vertex, that is, no group or one of the five.
  const of = spec.rows.flat().map(() => Math.floor(random() * 6) - 1)
  const graph = createLayerGraph({ ...spec, groups: { of, parent } })
  improve(graph)
  // Climbs from the innermost group outward, so a vertex in group 4 also counts as a member of
  // groups 2 and 0.
  const isIn = (vertex: number, group: number) => {
    let around = of[vertex]!
    while (around >= 0 && around !== group) around = parent[around]!
    return around === group
  }
  for (const row of verticesByRank(graph)) {
    for (const group of parent.keys()) {
      const places = row.flatMap((vertex, index) => (isIn(vertex, group) ? index : []))
      // `places` is ascending, so its members are adjacent exactly if the distance from first to
      // last is one less than their number: [2, 3, 4] passes with 2, while [1, 3] fails with 2
      // instead of 1. A group without members in this rank passes.
      expect(places.length === 0 || places.at(-1)! - places[0]! === places.length - 1).toBe(true)
    }
  }
})
