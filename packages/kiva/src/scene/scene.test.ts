/*
 * Tests the steps that refine a graph after its layout: spreading and moving the ends of links,
 * bending lines behind markers, reserving room for loops, coloring labels on filled groups and
 * placing labels beside crossing lines. Most of the tested functions change the links, nodes or
 * labels they receive, so the tests keep references to their inputs and read the results from
 * them. Link routes hold three numbers per point, starting with x and y, whereas the lines given
 * to the label placement hold two.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../drawing/widths.ts'
import { newLayoutLink, newLayoutNode } from '../layout/cluster/clusterLayoutTypes.ts'
import { splitStyle } from '../svg/shapeAndTextStyles.ts'
import { layoutLabel } from '../text/layoutLabel.ts'
import { addBackground, createGroupBackgroundRegions, groupStyleOnBackground } from './diagramBackgrounds.ts'
import { writeEdges } from './graphEdges.ts'
import { createMeasuredEdge, type MeasuredGraphNode } from './graphLayout.ts'
import { createGroupWriter } from './groups.ts'
import { LabelObstacles } from './labelObstacles.ts'
import {
  bendBehindMarkers,
  LINE_WITHOUT_MARKER,
  type LinkEndAtNode,
  linkEndsBySide,
  moveLinkEnd,
  routeBetweenOutlines,
  spreadLinkEnds,
} from './linkEnds.ts'
import { placeLabels } from './placeLabels.ts'
import { revertConflictingMoves } from './revertConflictingMoves.ts'

const labelOf = (text: string) => layoutLabel(text, false, fallbackMeasurer, 14, 200)

/** Creates a node at (100, 100). Its box in the layout may be wider than its outline. */
function boxOf(w: number, h: number, layoutWidth = w): MeasuredGraphNode {
  // The expected numbers in the tests rest on this center: a node with a height of 40 has its top
  // at y = 80 and its bottom at y = 120.
  return { w, h, loops: 0, loopLabelsLength: 0, box: { ...newLayoutNode(layoutWidth, h), x: 100, y: 100 } }
}

describe('ends on the same side of a node', () => {
  // Each link comes down at its own x and then heads for (100, 80), the middle of the top side, so
  // all ends coincide before they are spread.
  const linksFrom = (...sources: number[]) =>
    sources.map(x => ({ ...newLayoutLink(1, 0), route: [x, 0, 0, x, 40, 0, 100, 80, 0] }))

  // The gap is at most maxGap and shrinks with the side. On a width of 120, links from 10, 100 and
  // 300 end at 72, 100 and 128, which are 28 apart. On a width of 48 the gap is only 10.
  it.each([
    ['are spread in the order in which their links arrive', 120, 28, [300, 10, 100], [128, 72, 100]],
    ['are closer to each other on a short side', 48, 28, [10, 300, 100], [90, 110, 100]],
    ['stay together if there is no space between them', 20, 28, [10, 300], [100, 100]],
    ['stay where they are if there is only one', 120, 28, [10], [100]],
  ])('%s', (_, width, maxGap, from, positions) => {
    const links = linksFrom(...from)
    spreadLinkEnds([boxOf(width, 40), boxOf(10, 10)], links, maxGap)
    expect(links.map(({ route }) => route.slice(-3))).toEqual(positions.map(x => [x, 80, 0]))
  })

  it('only include ends of links between two nodes', () => {
    // The loop touches the outline with both ends but has only one node. The other link connects
    // two nodes, but its ends at (0, 0) and (1, 1) lie on neither outline.
    const loop = { ...newLayoutLink(0, 0), route: [100, 80, 0, 100, 120, 0] }
    const inTheAir = { ...newLayoutLink(0, 0), dst: 1, route: [0, 0, 0, 1, 1, 0] }
    expect(linkEndsBySide([boxOf(40, 40), boxOf(40, 40)], [loop, inTheAir])).toEqual([])
  })

  it.each([
    ['bends behind the marker next to it', 14, 12],
    ['never crosses another line just behind its marker', 40, 12],
    ['never runs past its next point', 6, 6],
  ])('a line %s', (_, depth, straightLength) => {
    // Both links use the bottom side, at x = 90 and x = 110. The leaving one heads left and so has
    // to pass the end of the arriving one.
    const arriving = { ...newLayoutLink(1, 0), route: [90, 200, 0, 90, 120, 0] }
    const leaving = { ...newLayoutLink(0, 1), route: [110, 120, 0, -100, 120 + depth, 0, -100, 200, 0] }
    const sides = linkEndsBySide([boxOf(120, 40), boxOf(10, 10)], [arriving, leaving])
    bendBehindMarkers(sides, [LINE_WITHOUT_MARKER, { width: 7, length: 8, inset: 7 }])
    // The line first runs straight down for 12, which is more than the marker's length of 8. If
    // its next point is only 6 below, it stops there instead of turning back up.
    expect(leaving.route.slice(3, 6)).toEqual([110, 120 + straightLength, 0])
    expect(arriving.route).toHaveLength(6)
  })

  it('a line that bends behind a marker is not crossed by the line next to it', () => {
    const arriving = { ...newLayoutLink(1, 0), route: [90, 200, 0, 90, 120, 0] }
    // The first two lines head left, the third heads right. Without a bend of its own, the second
    // would pass x = 102 at a y of about 126.5 and cross the straight piece of the first, which
    // reaches down to 132.
    const leaving = [
      [102, 0],
      [130, 0],
      [150, 300],
    ].map(([x, end]) => ({ ...newLayoutLink(0, 1), route: [x!, 120, 0, end!, 150, 0, end!, 300, 0] }))
    const sides = linkEndsBySide([boxOf(120, 40), boxOf(10, 10)], [arriving, ...leaving])
    bendBehindMarkers(sides, [LINE_WITHOUT_MARKER, { width: 7, length: 8, inset: 7 }])
    expect(leaving.map(({ route }) => route.slice(3, 5))).toEqual([
      [102, 132],
      [130, 132],
      [300, 150],
    ])
  })

  it('lines bend behind the markers at both of their ends', () => {
    const markers = [LINE_WITHOUT_MARKER, { width: 7, length: 8, inset: 7 }]
    // The numbers in markers are indexes into the list of markers above, so this link has one at
    // both ends and the lines next to it have none.
    const other = { ...newLayoutLink(0, 1), markers: [1, 1] as const, route: [90, 120, 0, 90, 180, 0] }
    const lines = [
      [102, 0],
      [130, 10],
    ].map(([x, middle]) => {
      const route = [x!, 120, 0, middle!, 150, 0, x!, 180, 0]
      return { ...newLayoutLink(0, 1), markers: [0, 0] as const, route }
    })
    // The top of this node is at y = 180, so a straight piece of 12 above it begins at y = 168.
    const below = { w: 120, h: 40, box: { ...newLayoutNode(120, 40), x: 100, y: 200 } }
    bendBehindMarkers(linkEndsBySide([boxOf(120, 40), below], [other, ...lines]), markers)
    expect(lines.map(({ route }) => [route.slice(3, 5), route.slice(-6, -4)])).toEqual([
      [
        [102, 132],
        [102, 168],
      ],
      [
        [130, 132],
        [130, 168],
      ],
    ])
  })
})

describe('a line whose end is moved', () => {
  const upright = (x: number) => ({ ...newLayoutLink(1, 0), route: [x, 0, 0, x, 400, 0] })
  const nodes = [boxOf(120, 40), boxOf(10, 10)]
  // Moves the end at the bottom of node 0 along that side, then lets the move be checked against
  // an upright line at x = other. Returns every point but the last, which stays at (300, 400).
  const move = (other: number, position: number, length: number) => {
    const link = { ...newLayoutLink(0, 1), route: [100, 120, 0, 100, 120 + length, 0, 300, 400, 0] }
    const end: LinkEndAtNode = { link, at: 0, node: 0, side: 2, toward: 100 }
    // moveLinkEnd changes the route right away. Its result is what revertConflictingMoves needs to
    // bring the old route back.
    revertConflictingMoves([moveLinkEnd(end, position, nodes)], [link, upright(other)])
    return link.route.slice(0, -3)
  }

  // A reverted line still starts at the new position, but slants back to x = 100 within 40. Merely
  // crossing the other line is no conflict: in the first case, the last segment crosses x = 200
  // and the move stays.
  it.each([
    ['moves with its end', 200, 110, 200, [110, 120, 0, 110, 320, 0]],
    [
      'returns to its old route if it would overlap another line',
      111,
      110,
      200,
      [110, 120, 0, 100, 160, 0, 100, 320, 0],
    ],
    [
      'returns to its old route if its end moved too far',
      200,
      130,
      200,
      [130, 120, 0, 100, 160, 0, 100, 320, 0],
    ],
    ['leans towards its next bend if that is near', 200, 130, 50, [130, 120, 0, 100, 170, 0]],
  ])('%s', (_, other, position, length, route) => {
    expect(move(other, position, length)).toEqual(route)
  })

  it('also moves its first turn if that is near', () => {
    // The second segment is level, so the turn can slide along it from x = 100 to x = 140 and the
    // first segment stays upright.
    const link = { ...newLayoutLink(0, 1), route: [100, 120, 0, 100, 160, 0, 300, 160, 1, 300, 400, 0] }
    moveLinkEnd({ link, at: 0, node: 0, side: 2, toward: 100 }, 140, nodes)
    expect(link.route).toEqual([140, 120, 0, 140, 160, 0, 300, 160, 1, 300, 400, 0])
  })
})

it('a link ends at the visible outline, not at the wider box of the layout', () => {
  // The layout's box reaches from x = 40 to x = 160, the outline only from 80 to 120. The start
  // therefore moves from 160 to 120.
  const link = { ...newLayoutLink(0, 1), route: [160, 100, 1, 400, 100, 1] }
  expect(routeBetweenOutlines(link, [boxOf(40, 40, 120), boxOf(10, 10)])).toEqual([120, 100, 1, 400, 100, 1])
})

it('a loop reserves space on the sides that other links don’t use', () => {
  // Both loops are added to this one node, so the second call builds on the first. A reach of 26
  // on both sides widens 40 to 92. The second loop reaches 34, which makes the height 108 and
  // leaves the width alone.
  const node = boxOf(40, 40)
  const upright = createMeasuredEdge({ nodes: [node], direction: 'TB' }, 0, 0, labelOf(''))
  expect([upright.loopIndex, node.box.w, node.box.h]).toEqual([0, 92, 40])
  const level = createMeasuredEdge({ nodes: [node], direction: 'LR' }, 0, 0, labelOf(''))
  expect([level.loopIndex, node.box.w, node.box.h]).toEqual([1, 92, 108])
})

describe('on a group that the user filled', () => {
  const draw = (fill: string, innerFill?: string) => {
    const backgrounds = createGroupBackgroundRegions()
    addBackground(backgrounds, [0, 0, 200, 200], splitStyle([`fill:${fill}`]).shape)
    // Only undefined leaves out the inner group. Its style is determined while the outer group is
    // the only background, and only then does it become a background itself.
    if (innerFill !== undefined) {
      const { shape } = groupStyleOnBackground({ x: 100, y: 100 }, splitStyle([innerFill]), backgrounds)
      addBackground(backgrounds, [50, 50, 150, 150], shape)
    }
    // The label's center lies in both groups, so the inner one decides if there is one.
    const link = { ...newLayoutLink(0, 1), labelX: 100, labelY: 100 }
    const styleOf = () => ({ id: 'e', path: undefined, writeMarkers: () => '' })
    return writeEdges(
      [{ label: labelOf('x'), link, loopIndex: -1, loopLabelOffset: 0 }],
      styleOf,
      backgrounds,
      undefined,
    ).labels
  }

  it.each([
    ['dark', '#263238', undefined, 'fill="#263238"', '--kiva-fg-on-dark'],
    ['light', '#e8f5e9', undefined, 'fill="#e8f5e9"', '--kiva-fg-on-light'],
    ['inner group', '#263238', 'fill:#fff', 'fill="#fff"', '--kiva-fg-on-light'],
    ['unfilled inner group', '#263238', '', 'fill="#263238"', '--kiva-fg-on-dark'],
    ['unknown color around an unfilled inner group', 'var(--x)', '', 'fill="var(--_bg)"', '<text x='],
    ['unknown color', 'var(--x)', undefined, 'fill="var(--_bg)"', '<text x='],
  ])('a label is readable on its background: %s', (_, fill, inner, plate, ink) => {
    expect(draw(fill, inner)).toContain(plate)
    expect(draw(fill, inner)).toContain(ink)
  })

  it('a title that an edge crosses has a halo in the group’s color', () => {
    const group = { ...boxOf(60, 100), box: { ...newLayoutNode(60, 100), x: 100, y: 100, isGroup: true } }
    // The line enters the group through its top border at y = 50 and continues to y = 80. A
    // loopIndex of -1 marks it as an ordinary link, although both of its ends are node 0.
    const link = { ...newLayoutLink(0, 0), route: [100, 0, 0, 100, 50, 0, 100, 80, 0] }
    const edges = [{ label: labelOf(''), link, loopIndex: -1, loopLabelOffset: 0 }]
    const titleOf = (...declarations: string[]) =>
      createGroupWriter(
        { nodes: [group], edges, direction: 'TB' },
        20,
        createGroupBackgroundRegions(),
        undefined,
      )(0, {
        id: 'S',
        title: labelOf('Backend'),
        style: splitStyle(declarations),
        classNames: '',
      }).title
    // A text color set by the user wins. With only a fill, the title gets a color that is readable
    // on it, and without either, both halo and text use the defaults.
    expect(titleOf('fill:#263238', 'color:#fff')).toMatch(/stroke="#263238".*style="fill:#fff;"/)
    expect(titleOf('fill:#263238')).toMatch(/stroke="#263238".*fill="var\(--kiva-fg-on-dark/)
    expect(titleOf()).toMatch(/stroke="color-mix.*fill="var\(--_m\)"/)
  })
})

// The label covers x = 80 to x = 120, so the crossing line runs through it at 110 and only 1
// beside it at 121.
it.each([
  ['through its preferred position', 110],
  ['right next to its preferred position', 121],
])('a label is not right next to a line that crosses its own line %s', (_, x) => {
  const line = [0, 0, 200, 0]
  const label = { x: 100, y: 0, w: 40, h: 14, line }
  placeLabels([label], new LabelObstacles([], [line, [x, -50, x, 50]]))
  expect(label).toMatchObject({ y: 0 })
  // The right edge must end up at least 6 to the left of the crossing line, so for x = 110 the
  // label's center may be at 84 at most. Moving to the other side would make the difference
  // negative.
  expect(x - (label.x + label.w / 2)).toBeGreaterThanOrEqual(6)
})

it('a label stays on a short segment if another line passes beyond the end of the segment', () => {
  // The label belongs to the upright segment from y = 0 to y = 24. The other line is only 5 above
  // the label's top edge at y = 4, but it passes beyond the segment's end and must not push the
  // label away.
  const line = [-50, 0, 0, 0, 0, 24, 50, 24]
  const label = { x: 0, y: 12, w: 40, h: 16, line }
  placeLabels([label], new LabelObstacles([], [line, [-50, -1, 50, -1]]))
  expect(label).toMatchObject({ x: 0, y: 12 })
})
