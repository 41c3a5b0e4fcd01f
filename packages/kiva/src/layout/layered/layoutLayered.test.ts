/*
 * Runs the layered layout on small graphs and checks ranks, orders, coordinates and edge points.
 * Small factories create new vertices and edges for the tests, because the layout writes its
 * results into the objects it is given. Most tests call `layoutLayered` and read those objects
 * afterwards. Tests of ranks, dummies or initial order look into the result of `buildLayerGraph`,
 * which relies on the ranks already stored in the vertices. The last test searches random graphs
 * for edges that look merged.
 */
import { expect, it } from 'vitest'
import { randomFrom, seeds } from '../../testing/random.ts'
import { buildLayerGraph } from './buildLayerGraph.ts'
import {
  type LayoutEdge,
  type LayoutOptions,
  type LayoutVertex,
  makeLayoutEdge,
  newGraphNode,
} from './layeredLayoutTypes.ts'
import { layoutLayered } from './layoutLayered.ts'
import { assignRanks, breakCycles } from './ranks.ts'
import { hasMergedEdges } from './routes/mergedEdges.ts'

const gaps: LayoutOptions = { nodeSep: 50, edgeSep: 20, rankSep: 50, portSep: 30 }

const vertex = (fields: Partial<LayoutVertex> = {}) => ({ ...newGraphNode(40, 30), ...fields })
const vertices = (count: number, fields?: Partial<LayoutVertex>) =>
  Array.from({ length: count }, () => vertex(fields))
const edge = (tail: number, head: number, fields: Partial<LayoutEdge> = {}) => ({
  ...makeLayoutEdge(tail, head),
  ...fields,
})
const label = { labelW: 30, labelH: 20 }

it('an empty graph has no size, and a single vertex has its own', () => {
  expect(layoutLayered([], [], gaps)).toEqual({ width: 0, height: 0 })
  const alone = vertex()
  expect(layoutLayered([alone], [], gaps)).toEqual({ width: 40, height: 30 })
  expect(alone).toMatchObject({ x: 20, y: 15, rank: 0 })
})

it('a single rank is as high as its tallest vertex', () => {
  // The width is 40 + 50 + 40: two vertices and one `nodeSep`.
  expect(layoutLayered([vertex(), vertex({ h: 70 })], [], gaps)).toEqual({ width: 130, height: 70 })
})

it('an edge runs from the bottom of its tail to the top of its head, or back up', () => {
  const down = edge(0, 1)
  const up = edge(2, 0)
  const all = vertices(3)
  layoutLayered(all, [down, edge(1, 2), up], gaps)
  // The first rank ends at y = 30, and `rankSep` puts the top of the next one at 80. The third
  // rank starts at 80 + 30 + 50 = 160, where the upward edge leaves its tail.
  expect(down.points).toEqual([all[0]!.x, 30, all[1]!.x, 80])
  expect(up.reversed).toBe(true)
  expect([up.points[1], up.points.at(-1)]).toEqual([160, 30])
})

// Parallel edges count regardless of direction, so 0 to 1 and 1 to 0 also double the rank step.
it.each<[name: string, edges: LayoutEdge[], ranks: number[]]>([
  ['a label', [edge(0, 1, label), edge(1, 2)], [0, 2, 4]],
  ['two edges between the same vertices', [edge(0, 1), edge(1, 0), edge(1, 2)], [0, 2, 4]],
  ['neither', [edge(0, 1), edge(1, 2)], [0, 1, 2]],
])(
  'adds ranks between those of the vertices only for labels and parallel edges: %s',
  (_name, edges, ranks) => {
    const all = vertices(3)
    layoutLayered(all, edges, gaps)
    expect(all.map(({ rank }) => rank)).toEqual(ranks)
  },
)

it.each<[minlen: number, up: boolean, rank: number]>([
  [1, false, 1],
  [2, false, 2],
  [3, false, 2],
  [3, true, 4],
  [4, false, 4],
])('the label of an edge over %i ranks is in the middle, or closer to the tail', (minlen, up, rank) => {
  // An upward edge has its tail at the bottom, so "closer to the tail" means a higher rank: 4
  // instead of 2 for a `minlen` of 3.
  const all = vertices(2)
  const edges = up ? [edge(0, 1, { minlen }), edge(1, 0, label)] : [edge(0, 1, { ...label, minlen })]
  breakCycles(all, edges)
  assignRanks(all, edges, 2)
  const { graph, chains } = buildLayerGraph(all, edges, gaps)
  // The labeled edge is the last one in both variants, hence `at(-1)`.
  expect(graph.RANK[chains.labelVertex.at(-1)!]).toBe(rank)
})

it('an edge over too many ranks is drawn straight across everything', () => {
  const all = vertices(3)
  const edges = [edge(0, 1, { minlen: 20_002 }), edge(0, 2, { minlen: 3 })]
  layoutLayered(all, edges, { ...gaps, rankSep: 0 })
  expect(edges.map(({ points }) => points.length)).toEqual([4, 4])
  const { chains } = buildLayerGraph(all, edges, gaps)
  // -1 means that the first edge has no dummies. The chain of the second starts at 3, the first
  // index after the three vertices from the caller.
  expect(Array.from(chains.firstDummy)).toEqual([-1, 3])
})

it.each<[name: string, fields: Partial<LayoutVertex>[], order: number[]]>([
  ['keys', [{ key: 3 }, { key: 1 }, { key: 2 }], [1, 2, 0]],
  ['edges if a key is missing', [{ key: 3 }, {}, { key: 2 }], [0, 1, 2]],
  ['pins before keys', [{ key: 1, pin: 1 }, { key: 3, pin: -1 }, { key: 2 }], [1, 2, 0]],
])('a rank is initially ordered by %s', (_name, fields, order) => {
  // `assignRanks` isn't needed here, because `newGraphNode` already puts all vertices on rank 0.
  const { graph } = buildLayerGraph(fields.map(vertex), [], gaps)
  expect(Array.from(graph.order)).toEqual(order)
})

it('ends of edges on the border are ordered by their hints, and stand above the vertices that they lead to', () => {
  const ends = [2, 1].map(hint => vertex({ w: 0, h: 0, kind: 3, hint }))
  const all = [...ends, ...vertices(2)]
  const { height } = layoutLayered(all, [edge(0, 2), edge(1, 3)], gaps)
  expect(all.map(({ x }) => x)).toEqual([110, 20, 110, 20])
  // `portSep` (30) replaces `rankSep` below the border, and the vertices add their height of 30.
  expect(height).toBe(60)
})

it('an order-only layout returns crossings, ranks and positions', () => {
  const all = vertices(4)
  const edges = [edge(0, 3), edge(1, 2), edge(0, 2), edge(2, 1)]
  expect(layoutLayered(all, edges, { ...gaps, orderOnly: true })).toEqual({
    width: 0,
    height: 0,
    crossings: 0,
    declared: expect.any(Number),
  })
  // The second edge runs up, but its points are also listed from top to bottom.
  expect(edges[1]!.reversed).toBe(true)
  // The numbers 2, 3 and 4 are ranks, not heights. Two edges join vertices 1 and 2, so nodes are
  // two ranks apart, and a dummy lies on rank 3.
  expect(edges[1]!.points).toEqual([2, all[2]!.x, 3, expect.any(Number), 4, all[1]!.x])
  expect(all.every(({ y }) => y === 0)).toBe(true)
})

it('the distance between ranks grows if edges travel far sideways', () => {
  const fan = (children: number) => {
    const edges = Array.from({ length: children }, (_, at) => edge(0, at + 1))
    // Subtracting both rows of 30 leaves the gap between the ranks.
    return layoutLayered(vertices(children + 1), edges, gaps).height - 60
  }
  expect(fan(2)).toBe(50)
  // The outermost of 13 children is 540 pixels away from the middle, that of 31 children 1350 pixels.
  expect(fan(13)).toBe(540 / 8)
  // An eighth of 1350 would be 168.75, so this checks that the gap stops growing at 150.
  expect(fan(31)).toBe(150)
})

it('a row of labels moves away from the arrowheads below it', () => {
  const edges = [edge(0, 1, label)]
  layoutLayered(vertices(2), edges, { ...gaps, headRoom: 8 })
  // Below the tail's bottom (30) comes half of `rankSep` (25), less half of `headRoom` (4). Half
  // the label's height (10) then leads to its center.
  expect(edges[0]!.labelY).toBe(30 + 25 - 4 + 10)
})

it('long edges run side by side through ranks without other vertices', () => {
  const run = (options: Partial<LayoutOptions>) => {
    const edges = [edge(0, 1, { minlen: 3 }), edge(0, 1, { minlen: 3 })]
    layoutLayered(vertices(2), edges, { ...gaps, ...options })
    return edges.map(({ points }) => points.filter((_, at) => at % 2 === 0))
  }
  const [left, right] = run({})
  // Even entries of `points` are x coordinates. Both edges start and end at the center, 20, and
  // run at 10 and 30 between, which is `edgeSep` apart.
  expect(new Set(left)).toEqual(new Set([20, 10]))
  expect(new Set(right)).toEqual(new Set([20, 30]))
  expect(run({ apart: true })).toEqual([
    [20, 20],
    [20, 20],
  ])
})

it('a long edge runs straight down from a wide vertex to another', () => {
  const wide = { w: 200, span: 200 }
  const long = edge(0, 2)
  layoutLayered([vertex(wide), vertex(), vertex(wide)], [edge(0, 1), edge(1, 2), long], gaps)
  expect(new Set(long.points.filter((_, at) => at % 2 === 0)).size).toBe(1)
  // Equal offsets keep the edge vertical, as both wide vertices have the same center. They aren't
  // 0, because the edge has to pass vertex 1.
  expect([long.tailDx, long.headDx]).toEqual([expect.any(Number), long.tailDx])
  expect(long.tailDx).not.toBe(0)
})

it.each(['below', 'above'])(
  'an edge %s a vertex runs straight past a taller neighbor before it bends',
  side => {
    const all = [vertex(), vertex(), vertex({ h: 150 }), vertex(), vertex()]
    const pairs = [edge(0, 1), edge(0, 2), edge(1, 3), edge(1, 4), edge(2, 4)]
    // The same graph upside down.
    if (side === 'above') for (const each of pairs) [each.tail, each.head] = [each.head, each.tail]
    layoutLayered(all, pairs, gaps)
    const past = pairs[3]!
    // The points are read outward from vertex 1. If the edge arrives from above, these are its
    // last two points, in reverse order.
    const [x, y, leadX, leadY] =
      side === 'below' ? past.points : [...past.points.slice(-2), ...past.points.slice(-4, -2)]
    // The bend is level with the border of the tall neighbor, 150 / 2 = 75 from its center. Vertex
    // 1 is centered in the same rank, so the straight part is (150 - 30) / 2 = 60 long.
    expect([x, Math.abs(leadY! - all[2]!.y)]).toEqual([leadX, 75])
    expect(Math.abs(leadY! - y!)).toBe(60)
    expect(pairs[2]!.points).toHaveLength(4)
  },
)

it.each(seeds(60))('no two edges look like one line (seed %i)', seed => {
  const random = randomFrom(seed)
  const count = 5 + Math.floor(5 * random())
  const all = vertices(count, { w: 90, span: 66 })
  // The first `count - 1` pairs join each vertex to an earlier one, which keeps the graph
  // connected. The others are arbitrary, so they may form cycles or repeat a pair. Loops are
  // filtered out, because an edge must connect two different vertices.
  const ends = (at: number) => [Math.floor(random() * Math.min(at + 1, count)), Math.floor(random() * count)]
  const pairs = Array.from({ length: 2 * count }, (_, at) =>
    at < count - 1 ? [Math.floor(random() * (at + 1)), at + 1] : ends(at),
  ).filter(([tail, head]) => tail !== head)
  const edges = pairs.map(([tail, head]) => edge(tail!, head!, random() < 0.6 ? label : {}))
  layoutLayered(all, edges, { ...gaps, headRoom: 7 })
  expect(hasMergedEdges(edges, [...edges.keys()], 14)).toBe(false)
})
