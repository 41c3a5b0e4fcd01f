/*
 * Runs the whole cluster layout on small diagrams and compares sizes, positions and routes with
 * exact numbers, then checks general rules on random diagrams. `layoutClusters` returns the total
 * size but writes the other results into the nodes and links passed to it, so the tests keep
 * references to these and read them afterwards. Positions are centers, and a route is a flat list
 * with three numbers per point, of which the first two are x and y. The small factories at the top
 * fill in defaults for each diagram.
 */
import { expect, it } from 'vitest'
import { randomFrom, seeds } from '../../testing/random.ts'
import { randomDiagram } from '../../testing/randomDiagram.ts'
import type { LayoutOptions } from '../layered/layeredLayoutTypes.ts'
import {
  type LayoutDirection,
  type LayoutLink,
  type LayoutNode,
  newLayoutLink,
  newLayoutNode,
} from './clusterLayoutTypes.ts'
import { countRouteCrossings } from './countRouteCrossings.ts'
import { clearCrossingGroupDirections, layoutClusters } from './layoutClusters.ts'

const gaps: LayoutOptions = { nodeSep: 50, edgeSep: 20, rankSep: 50, portSep: 25, headRoom: 8 }

const box = (fields: Partial<LayoutNode> = {}) => ({ ...newLayoutNode(40, 20), ...fields })
const group = (fields: Partial<LayoutNode> = {}) =>
  box({ w: 0, h: 0, isGroup: true, padX: 10, padTop: 30, padBottom: 10, ...fields })
const link = (src: number, dst: number, fields: Partial<LayoutLink> = {}) => ({
  ...newLayoutLink(src, dst),
  ...fields,
})

// The first group is 2 * 10 wide and 30 + 10 high from padding alone, and `minW` widens the second
// to 50. A group takes its `seq` from its first member, so without members it keeps 7.
it('an empty diagram has no size, and an empty group is as large as its padding', () => {
  expect(layoutClusters([], [], 'TB', gaps)).toEqual({ width: 0, height: 0 })
  const empty = [group({ seq: 7 }), group({ minW: 50 })]
  layoutClusters(empty, [], 'TB', gaps)
  expect(empty).toMatchObject([
    { w: 20, h: 40, seq: 7 },
    { w: 50, h: 40 },
  ])
})

// Boxes are 40 by 20 with a rank gap of 50. Vertically, the second center is at 20 + 50 + 10 = 80;
// horizontally, at 40 + 50 + 20 = 110.
it.each<[dir: LayoutDirection, places: number[][], size: { width: number; height: number }]>([
  [
    'TB',
    [
      [20, 10],
      [20, 80],
    ],
    { width: 40, height: 90 },
  ],
  [
    'BT',
    [
      [20, 80],
      [20, 10],
    ],
    { width: 40, height: 90 },
  ],
  [
    'LR',
    [
      [20, 10],
      [110, 10],
    ],
    { width: 130, height: 20 },
  ],
  [
    'RL',
    [
      [110, 10],
      [20, 10],
    ],
    { width: 130, height: 20 },
  ],
])('lays out a link in the direction %s', (direction, places, size) => {
  const nodes = [box(), box()]
  expect(layoutClusters(nodes, [link(0, 1)], direction, gaps)).toEqual(size)
  expect(nodes.map(({ x, y }) => [x, y])).toEqual(places)
})

it('a group has its own direction, unless links cross its border', () => {
  const draw = (...outside: LayoutLink[]) => {
    const nodes = [group({ dir: 'LR' }), box({ parent: 0 }), box({ parent: 0 }), box()]
    const links = [link(1, 2), ...outside]
    // Has to run before the layout, which would otherwise still find `LR` on the group.
    clearCrossingGroupDirections(
      nodes,
      links.map(({ src, dst }) => [src, dst]),
    )
    layoutClusters(nodes, links, 'TB', gaps)
    return [nodes[0]!.w, nodes[0]!.h]
  }
  // Side by side, the members need 40 + 50 + 40 plus 20 of padding, which is 150, and 20 + 40 = 60
  // in height.
  const across = [150, 60]
  expect(draw()).toEqual(across)
  // This link ends at the group itself, so it doesn't cross the border and the direction stays.
  expect(draw(link(0, 3))).toEqual(across)
  // Stacked, the height is 30 + 20 + 50 + 20 + 10 = 130, plus the `portSep` of 25 between the port
  // and the nearest member.
  expect(draw(link(2, 3))).toEqual([60, 155])
  expect(draw(link(0, 1))).toEqual([60, 155])
})

it('a link that leaves a group is a single line through its border', () => {
  const nodes = [group(), box({ parent: 0 }), box()]
  const out = link(1, 2)
  layoutClusters(nodes, [out], 'TB', gaps)
  // The box ends at y = 50, the port follows 25 lower, and the bottom padding of 10 leads to the
  // border at 85. The point at the border appears once, although both frames contribute it.
  expect(out.route).toEqual([30, 50, 0, 30, 75, 0, 30, 85, 0, 30, 135, 0])
})

it('a link that runs against the flow enters a group from the opposite side', () => {
  const nodes = [group(), box({ parent: 0 }), box(), box()]
  const back = link(3, 1)
  layoutClusters(nodes, [link(1, 2), link(2, 3), back], 'TB', gaps)
  // Counted from the end, these are the y of the third last point, where the link crosses the
  // border, and of the last one. Both must be at the bottom: of the group, and of the box, whose
  // half height is 10.
  const [border, end] = [back.route.length - 8, back.route.length - 2].map(at => back.route[at])
  expect(end).toBe(nodes[1]!.y + 10)
  expect(border).toBe(nodes[0]!.y + nodes[0]!.h / 2)
})

it('a link between a group and its member starts or ends at the border, with room for its label', () => {
  const nodes = [group(), box({ parent: 0 })]
  const selfLoop = link(1, 1, { labelW: 20, labelH: 10 })
  const [into, out] = [link(0, 1, { labelW: 20, labelH: 10 }), link(1, 0)]
  layoutClusters(nodes, [selfLoop, into, out], 'TB', gaps)
  const { x, y, h } = nodes[1]!
  // A link from a node to itself gets no route, just a place for its label. In the sum, 20 is half
  // the box width and 10 half the label width.
  expect(selfLoop).toMatchObject({ route: [], labelX: x + 20 + 28 + 10, labelY: y })
  expect([into.route.slice(0, 2), into.route.slice(-3, -1)]).toEqual([
    [x, 0],
    [x, y - h / 2],
  ])
  expect([out.route.slice(0, 2), out.route.slice(-3, -1)]).toEqual([
    [x, y + h / 2],
    [x, nodes[0]!.h],
  ])
  // Half the label height is 5, so the label fits completely between the group's border and the
  // box.
  expect([into.labelX, into.labelY > 5 && into.labelY < y - h / 2 - 5]).toEqual([x, true])
})

it("a node moves to the top level if its parent isn't a group, or to break a cycle of parents", () => {
  const nodes = [
    box({ parent: 1 }),
    box({ parent: 1 }),
    group({ parent: 3 }),
    group({ parent: 2 }),
    box({ parent: 9 }),
    box({ parent: 3 }),
  ]
  layoutClusters(nodes, [link(0, 5)], 'TB', gaps)
  // Node 0 names a box as its parent, node 1 itself, and node 4 an index that doesn't exist.
  // Groups 2 and 3 contain each other; the cycle opens at the lower index, so 3 stays in 2.
  expect(nodes.map(({ parent }) => parent)).toEqual([-1, -1, -1, 2, -1, 3])
})

type Ends = readonly [src: number, dst: number, label?: 'label']

/** Lays out boxes inside groups. The groups come first; `parents` contains the group of each box after them. */
function drawBoxes(groups: number, parents: readonly number[], ends: readonly Ends[]) {
  // The frame graph limits a group's span to its width without padding, so infinity means that
  // full width.
  const around = Array.from({ length: groups }, () => group({ span: Number.POSITIVE_INFINITY }))
  const nodes = [...around, ...parents.map(parent => box({ parent, span: 40 }))]
  const links = ends.map(([src, dst, label]) => link(src, dst, label && { labelW: 30, labelH: 20 }))
  layoutClusters(nodes, links, 'TB', { ...gaps, portSep: 25, headRoom: 8 })
  return { nodes, links }
}

// Link ends count the groups first: with 2 groups, the parents `[1, 1, 1, 0]` belong to the boxes
// 2 to 5.
it.each<[name: string, groups: number, parents: number[], ends: Ends[]]>([
  [
    'members are on the side to which their links lead',
    1,
    [-1, -1, 0],
    [
      [3, 1],
      [3, 2, 'label'],
      [3, 1],
    ],
  ],
  [
    'the order of all boxes is ignored where it adds crossings',
    2,
    [1, 1, 1, 0],
    [
      [5, 3],
      [5, 3, 'label'],
      [3, 5],
      [2, 5],
      [5, 2],
    ],
  ],
  [
    'links leave a group in the order in which they turn',
    2,
    [1, 0, 1],
    [
      [3, 2],
      [3, 4],
      [2, 3],
      [2, 4, 'label'],
    ],
  ],
])("links don't cross: %s", (_name, groups, parents, ends) => {
  const { nodes, links } = drawBoxes(groups, parents, ends)
  expect(countRouteCrossings(nodes, links, 0)).toBe(0)
})

// In the last case, the label takes the 20 from y = 69 to 49. That leaves 29 to the arrowhead at
// 20 but 21 at the other end, instead of 25 each.
it.each<[name: string, ends: Ends[], at: number, points: string]>([
  [
    'a straight line next to a label',
    [
      [0, 1],
      [0, 1, 'label'],
    ],
    0,
    '12,20 12,46 12,56 12,90',
  ],
  [
    'a line with one vertical part between its turns',
    [
      [0, 1],
      [1, 2, 'label'],
      [0, 2, 'label'],
      [0, 2],
    ],
    3,
    '106,20 115,70 115,90 106,160',
  ],
  [
    'one curve if no label is in the way',
    [
      [0, 2],
      [1, 2, 'label'],
    ],
    0,
    '20,20 57,90',
  ],
  [
    'a curve that starts below another one',
    [
      [0, 1],
      [2, 1, 'label'],
      [0, 1, 'label'],
      [2, 1],
    ],
    3,
    '127,20 127,46 127,56 127,89 85,129',
  ],
  [
    'a straight line whose label keeps away from the arrowhead above it',
    [
      [1, 2],
      [2, 1, 'label'],
    ],
    1,
    '127,90 127,69 127,49 127,20',
  ],
])('draws a line as %s', (_name, ends, at, points) => {
  const { route } = drawBoxes(0, [-1, -1, -1], ends).links[at]!
  const drawnPoints = Array.from(
    { length: route.length / 3 },
    (_, point) => `${route[3 * point]},${route[3 * point + 1]}`,
  )
  expect(drawnPoints.join(' ')).toBe(points)
})

it('a line first bends past a label, and then enters the rank of the label', () => {
  const ends: Ends[] = [
    [0, 1],
    [2, 3],
    [2, 1],
    [0, 3, 'label'],
    [2, 3, 'label'],
  ]
  const { links } = drawBoxes(0, [-1, -1, -1, -1], ends)
  const { labelX, labelY, labelH } = links[3]!
  // Skips the y and the third number of the first point, to get the x of the start and then the
  // second point.
  const [startX, , , bendX, bendY] = links[2]!.route
  expect([startX! > labelX, bendX! < labelX, bendY]).toEqual([true, true, labelY - labelH / 2])
})

type Box = Pick<LayoutNode, 'x' | 'y' | 'w' | 'h'>

/**
 * Boxes are apart if they are separated along at least one axis, hence the larger of the two gaps.
 * The tolerance lets boxes touch despite rounding.
 */
function areApart(a: Box, b: Box): boolean {
  const gap = Math.max(Math.abs(a.x - b.x) - (a.w + b.w) / 2, Math.abs(a.y - b.y) - (a.h + b.h) / 2)
  return gap > -1e-6
}

/**
 * Lists the innermost group first. It would not end on a cycle of parents, so call it after the
 * layout, which breaks cycles.
 */
function groupsAround(nodes: readonly LayoutNode[], node: number): number[] {
  const { parent } = nodes[node]!
  return parent < 0 ? [] : [parent, ...groupsAround(nodes, parent)]
}

/**
 * The centers may differ by half the spare room: a box 40 wide in a group 60 wide may be off by
 * 10.
 */
function isWithin(inner: LayoutNode, outer: Box): boolean {
  return (
    Math.abs(inner.x - outer.x) <= (outer.w - inner.w) / 2 + 0.01 &&
    Math.abs(inner.y - outer.y) <= (outer.h - inner.h) / 2 + 0.01
  )
}

it.each(seeds(150))(
  "nodes don't overlap, groups contain their members, lines end at their nodes, and labels cover no other node, seed %i",
  seed => {
    const random = randomFrom(seed)
    const { nodes, links } = randomDiagram(
      random,
      3 + Math.floor(random() * 40),
      seed % 6,
      Math.floor(random() * 60),
    )
    const direction = (['TB', 'LR', 'BT', 'RL'] as LayoutDirection[])[seed % 4]!
    if (seed % 3 === 0)
      for (const node of nodes) if (node.isGroup) node.dir = (['TB', 'LR'] as const)[seed % 2]
    // The remainders by 3, 4, 5 and 7 share no factor, so the seeds mix directions and options.
    const options = { ...gaps, tracks: seed % 5 === 0, straight: seed % 7 === 0 }
    const { width, height } = layoutClusters(nodes, links, direction, options)
    // Stands in as the parent of top-level nodes, for which `nodes[-1]` is undefined.
    const all = { x: width / 2, y: height / 2, w: width, h: height }
    for (const [at, node] of nodes.entries()) {
      expect(isWithin(node, nodes[node.parent] ?? all)).toBe(true)
      for (const other of nodes.slice(0, at)) {
        // Nodes with different parents may overlap rightly, such as a group and its member.
        if (other.parent !== node.parent) continue
        expect(areApart(node, other)).toBe(true)
      }
    }
    for (const { src, dst, route, labelX, labelY, labelW, labelH } of links) {
      expect(route.every(Number.isFinite) && Number.isFinite(labelX) && Number.isFinite(labelY)).toBe(true)
      if (src === dst) continue
      expect(isOn(route, 0, nodes[src]!)).toBe(true)
      expect(isOn(route, route.length - 3, nodes[dst]!)).toBe(true)
      // A label may lie inside the groups around either end of its link, so these don't count as
      // covered.
      const around = new Set([...groupsAround(nodes, src), ...groupsAround(nodes, dst)])
      if (labelW === 0 || around.has(src) || around.has(dst)) continue
      const label = { x: labelX, y: labelY, w: labelW, h: labelH }
      expect(nodes.filter((node, at) => !around.has(at) && !areApart(node, label))).toEqual([])
    }
  },
)

function isOn(route: readonly number[], at: number, node: LayoutNode): boolean {
  return (
    Math.abs(route[at]! - node.x) <= node.w / 2 + 0.01 &&
    Math.abs(route[at + 1]! - node.y) <= node.h / 2 + 0.01
  )
}
