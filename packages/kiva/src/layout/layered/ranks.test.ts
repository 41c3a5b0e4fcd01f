/*
 * Checks that edges which would close a cycle or run against a border are reversed, and that ranks
 * then respect the minimum lengths. `rank` builds vertices and edges from short tuples and runs
 * both steps on them. `breakCycles` has to come first, because `assignRanks` reads `reversed` to
 * point each edge downward. A table covers single rules, and random graphs cover the minimum
 * length in general.
 */
import { expect, it } from 'vitest'
import { randomFrom, seeds } from '../../testing/random.ts'
import {
  type LayoutEdge,
  type LayoutVertex,
  makeLayoutEdge,
  newGraphNode,
  type VertexKind,
} from './layeredLayoutTypes.ts'
import { assignRanks, breakCycles } from './ranks.ts'

type Ends = readonly [tail: number, head: number, minlen?: number]

function rank(kinds: readonly VertexKind[], ends: readonly Ends[], step: 1 | 2 = 1) {
  const vertices: LayoutVertex[] = kinds.map(kind => ({ ...newGraphNode(10, 10), kind }))
  const edges: LayoutEdge[] = ends.map(([tail, head, minlen]) => makeLayoutEdge(tail, head, minlen))
  breakCycles(vertices, edges)
  assignRanks(vertices, edges, step)
  return {
    ranks: vertices.map(vertex => vertex.rank),
    reversed: edges.map(edge => edge.reversed),
    vertices,
    edges,
  }
}

// `reversed` lists indices of edges. In the case with five vertices, vertex 4 has targets on ranks
// 3 and 2, so it moves down to min(3 - 1, 2 - 1) = 1. A length of 3 with a step of 2 gives rank 6,
// and a length of -2 counts as 1. With border ends only, the missing inner vertices count as rank
// 0, so the ends lie one step above and below it, which becomes 0 and 2.
it.each<[name: string, kinds: VertexKind[], edges: Ends[], step: 1 | 2, ranks: number[], reversed: number[]]>(
  [
    [
      'the edge that closes a cycle runs upward',
      [0, 0],
      [
        [0, 1],
        [1, 0],
      ],
      1,
      [0, 1],
      [1],
    ],
    [
      'an edge to the upper border runs upward',
      [0, 3, 0],
      [
        [0, 1],
        [0, 2],
      ],
      1,
      [1, 0, 2],
      [0],
    ],
    [
      'an edge from the lower border runs upward',
      [4, 0, 0],
      [
        [0, 1],
        [1, 2],
      ],
      1,
      [2, 0, 1],
      [0],
    ],
    ['a vertex without edges stays on top', [0, 0, 0], [[0, 1]], 1, [0, 1, 0], []],
    ['a vertex without edges stays below the upper border', [0, 0, 3], [[2, 1]], 2, [2, 2, 0], []],
    [
      'a vertex without incoming edges moves down to the closer of its targets',
      [0, 0, 0, 0, 0],
      [
        [0, 1],
        [1, 2],
        [2, 3],
        [4, 3],
        [4, 2],
      ],
      1,
      [0, 1, 2, 3, 1],
      [],
    ],
    [
      'a vertex with a single incoming edge moves up to its source',
      [0, 0, 0, 0],
      [
        [0, 1],
        [1, 2],
        [0, 3],
      ],
      1,
      [0, 1, 2, 1],
      [],
    ],
    ['an edge can require more than one rank', [0, 0], [[0, 1, 3]], 2, [0, 6], []],
    ['an edge spans at least one rank', [0, 0], [[0, 1, -2]], 1, [0, 1], []],
    ['a graph may consist of border ends only', [3, 4], [[0, 1]], 1, [0, 2], []],
  ],
)('%s', (_name, kinds, ends, step, ranks, reversed) => {
  const result = rank(kinds, ends, step)
  expect(result.ranks).toEqual(ranks)
  expect(result.reversed.flatMap((up, edge) => (up ? edge : []))).toEqual(reversed)
})

it.each(seeds(40))('every edge of a random graph has at least its minimum length, seed %i', seed => {
  const random = randomFrom(seed)
  const count = 2 + Math.floor(random() * 40)
  const ends = Array.from({ length: Math.floor(random() * 90) }, (): Ends => {
    const tail = Math.floor(random() * count)
    // Adds 1 to `count - 1` to the tail before wrapping around, so that an edge never joins a
    // vertex to itself. Cycles and parallel edges can still occur.
    return [tail, (tail + 1 + Math.floor(random() * (count - 1))) % count, Math.floor(random() * 4)]
  })
  const { vertices, edges } = rank(Array(count).fill(0), ends, 2)
  for (const edge of edges) {
    // A reversed edge has its head above its tail, so the sign is flipped to get a positive span.
    const span = (vertices[edge.head]!.rank - vertices[edge.tail]!.rank) * (edge.reversed ? -1 : 1)
    expect(span).toBeGreaterThanOrEqual(2 * Math.max(1, edge.minlen))
  }
  expect(Math.min(...vertices.map(vertex => vertex.rank))).toBe(0)
})
