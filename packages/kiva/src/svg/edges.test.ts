/*
 * Pins down the exact SVG text and numbers that edge drawing yields, from a route to its path,
 * markers, self-loops, casings and the titles of filled groups. Most expectations are complete
 * strings, so a change in rounding, spacing or attribute order fails here even if the picture
 * looks the same. Paths are also turned back into points, because the checks for crossed groups
 * work on polylines.
 */
import { describe, expect, it } from 'vitest'
import { newLayoutLink, newLayoutNode } from '../layout/cluster/clusterLayoutTypes.ts'
import { randomFrom } from '../testing/random.ts'
import {
  findEnclosingRegion,
  placeClusterTitleX,
  writeClusterTitle,
  writeEdgeStroke,
} from './edgeAndTitleContrast.ts'
import { createMarkerInsets, routeSelfLoop, writeMarker } from './edgeMarkersAndLabels.ts'
import { buildEdgePath, edgePathPoints } from './edgePath.ts'
import { parsePathData, polylineCrossesBox } from './polyline.ts'

/**
 * Routes are flat triples: x, y, and 0 where the edge runs vertically at that point or 1 where it
 * runs horizontally.
 */
const DIAGONAL = [0, 0, 0, 40, 100, 0]

describe('edge paths', () => {
  // Each row gives route, curve, end inset, clearance and path. An inset of 7 stops the line at
  // 100 - 7 = 93 and ends the bend 6 earlier, at 87. A clearance of 13 ends the bend at 87 too,
  // but the line still runs to 100, so edges with and without arrows bend alike.
  it.each([
    ['a smooth curve', DIAGONAL, undefined, 7, undefined, 'M0,0C0,43.5 40,43.5 40,87L40,93'],
    ['an end next to an arrow', DIAGONAL, undefined, 0, 13, 'M0,0C0,43.5 40,43.5 40,87L40,100'],
    ['a step in the middle', DIAGONAL, 'step', 0, undefined, 'M0,0L0,38Q0,50 12,50L28,50Q40,50 40,62L40,100'],
    ['a step at the start', DIAGONAL, 'stepBefore', 0, undefined, 'M0,0L28,0Q40,0 40,12L40,100'],
    ['a step at the end', DIAGONAL, 'stepAfter', 0, undefined, 'M0,0L0,88Q0,100 12,100L40,100'],
    [
      'a horizontal step',
      [0, 0, 1, 100, 40, 1],
      'step',
      7,
      undefined,
      'M0,0L38,0Q50,0 50,12L50,28Q50,40 62,40L93,40',
    ],
    [
      'rounded corners',
      [0, 0, 0, 0, 50, 0, 40, 50, 1, 40, 100, 0],
      undefined,
      0,
      undefined,
      'M0,0C0,31 7.6,50 20,50C32.4,50 40,69 40,100',
    ],
    [
      'a bend closer to the end than the marker is long',
      [0, 0, 0, 40, 90, 0, 40, 100, 0],
      undefined,
      16,
      undefined,
      'M0,0C0,39 40,39 40,78L40,84',
    ],
    [
      'a small sideways step as one curve',
      [0, 0, 0, 0, 50, 0, 20, 50, 0, 20, 200, 0],
      undefined,
      0,
      undefined,
      'M0,0L0,38C0,50 20,50 20,62L20,200',
    ],
    ['a straight line', [0, 0, 0, 0, 50, 0, 0, 100, 0], 'linear', 0, undefined, 'M0,0L0,100'],
  ])('draws %s', (_, route, curve, inset, clearance, d) => {
    expect(buildEdgePath(route, curve, 0, inset, undefined, clearance).d).toBe(d)
  })

  it('include the positions and directions of markers', () => {
    const path = buildEdgePath(DIAGONAL, undefined, 0, 7)
    // The end stays at y = 100, where the marker's tip belongs, although the drawn line stops at
    // 93. Both directions point outwards, hence `sdy` is -1 on an edge that runs down.
    expect(path).toMatchObject({ ex: 40, ey: 100, edx: 0, edy: 1, sdy: -1 })
    expect(writeMarker('arrow_point', 40, 100, 0, 1, 'red')).toContain('d="M40,100L36.64,92L43.36,92Z"')
    expect(writeMarker('arrow_open', 0, 0, 0, 1, 'red')).toBe('')
  })

  // Half the foot width grows as 8, 14, 20, but is capped at 40 / 2 - 4 = 16, which the third row
  // reaches. The reach grows by 8 per loop: 50 + 26 = 76, then 84, then 92.
  it.each([
    [0, false, 'M50,-8C76,-16 76,16 56.69,10.06'],
    [1, false, 'M50,-14C84,-28 84,28 56.47,16.67'],
    [2, false, 'M50,-16C92,-32 92,32 56.54,18.49'],
    [0, true, 'M-8,20C-16,46 16,46 10.06,26.69'],
  ])('draws self-loop %d', (loop, sideways, d) => {
    const edge = newLayoutLink(0, 0)
    expect(routeSelfLoop({ x: 0, y: 0 }, 100, 40, loop, sideways, 26, 7, edge).d).toBe(d)
    expect(sideways ? edge.labelY : edge.labelX).toBeGreaterThan(sideways ? 40 : 70)
  })

  it('start to bend at the same distance from one side of a node', () => {
    const insets = createMarkerInsets()
    insets.add(3, 2, 'arrow_point')
    insets.add(3, 2, 'arrow_cross')
    insets.add(3, -1, 'arrow_circle')
    // The longest marker wins: max(7, 4) + 6 = 13. Side -1 must not be stored, since its key 3 * 4
    // - 1 = 11 is also that of node 2, side 3.
    expect([insets.of(3, 2), insets.of(3, 1), insets.of(3, -1)]).toEqual([13, 0, 0])
  })
})

describe('filled groups', () => {
  const region = (...box: [number, number, number, number]) => ({ box, shape: `${box}` })
  const [outer, inner] = [region(0, 0, 100, 100), region(10, 10, 50, 50)]
  // Empty text and `undefined` are different answers: the first means that the edge leaves a group
  // it was in, the second that no group matters to it. `toBe` also demands the very region object
  // that was passed in.
  it.each([
    ['within two nested groups', 'M20,20L40,40', inner],
    ['within one group', 'M60,60L90,90', outer],
    ['that leaves a group', 'M60,60L190,90', ''],
    ['along a border', 'M0,0L0,100', undefined],
    ['outside all groups', 'M200,0L300,0', undefined],
  ])('finds the group of an edge %s', (_, d, expected) =>
    expect(findEnclosingRegion(d, [], [outer, inner])).toBe(expected),
  )

  it('edges have the same points whether they are calculated or parsed from the written path', () => {
    const random = randomFrom(1)
    // Eighths are exact in binary, so the inputs carry no rounding error of their own. With a
    // maximum of 2, `| 0` cuts the result to 0 or 1, the direction flag.
    const randomEighths = (max: number) => Math.floor(random() * max * 8) / 8
    for (let round = 0; round < 200; round++) {
      const route = Array.from({ length: 2 + Math.floor(random() * 4) }, () => [
        randomEighths(200),
        randomEighths(200),
        randomEighths(2) | 0,
      ])
      const clearance = randomEighths(20)
      const path = buildEdgePath(route.flat(), undefined, 0, 7, clearance)
      // Equality is exact, so both ways must sample curves at the same steps and round alike.
      expect(edgePathPoints(route.flat(), 0, 7, clearance)).toEqual(parsePathData(path.d))
    }
  })

  it('are crossed only by lines that pass through their inside', () => {
    // The line only touches the corner (5, 5): it enters and leaves at the same fraction, 0.5,
    // which doesn't count as crossing.
    expect(polylineCrossesBox([0, 10, 10, 0], 5, 5, 20, 20)).toBe(false)
    expect(polylineCrossesBox([0, 0, 30, 30], 5, 5, 20, 20)).toBe(true)
    expect(polylineCrossesBox([0, 0, Number.NaN, Number.NaN, 30, 30], 5, 5, 20, 20)).toBe(false)
    // Numbers before the first command are dropped, an arc with a zero radius becomes a straight
    // line to its end, and the second "M" adds the NaN pair.
    expect(parsePathData('1 2M0,0A0,5 0 0 1 9,9M1,1')).toEqual([0, 0, 9, 9, Number.NaN, Number.NaN, 1, 1])
  })

  // A casing adds 4 to the edge's own width, so 2px gives 6. Widths in em can't be summed as plain
  // numbers and go into `calc`. An edge without a stroke gets no casing.
  it.each([
    ['', false, '<path d="D"/>'],
    [' style="stroke-width:1;"', false, '<path d="D"/>'],
    [' style="stroke-width:2px;"', false, '<g stroke-width="6"><path d="D"/></g>'],
    [' style="stroke-width:0.2em;"', false, '<g style="stroke-width:calc(0.2em + 4px);"><path d="D"/></g>'],
    ['', true, '<g stroke-width="6.5"><path d="D"/></g>'],
    [' style="stroke:none;"', false, ''],
  ])('draws the casing of an edge with style %j', (style, thick, svg) => {
    expect(writeEdgeStroke('D', '', style, thick)).toBe(svg)
  })

  it('have their title where no edge enters', () => {
    const group = { x: 100, y: 50, w: 200, h: 100 }
    const titleX = (...xs: number[]) => placeClusterTitleX(group, 40, new Map([[0, xs]]), 20)
    expect(placeClusterTitleX(group, 40, new Map(), 20)).toBe(34)
    expect([titleX(34), titleX(34, 100)]).toEqual([100, 166])
    // Titles have five possible centers here: 34, 67, 100, 133 and 166. An edge at 50 also rules
    // out 67, as it is less than half the title's width, 20, away. When all five are taken, the
    // title falls back to the first.
    expect([titleX(34, 50, 100, 166), titleX(34, 67, 100, 133, 166)]).toEqual([133, 34])
    const nodes = [newLayoutNode(1, 1), { ...newLayoutNode(1, 1), parent: 0 }]
    const label = { lines: [], widths: [], width: 0, height: 0, size: 16, lineHeight: 24 }
    expect(writeClusterTitle(label, 0, 0, '', 'a', nodes, 1)).toBe(
      '<g class="kiva-cluster-title" data-id="a"></g>',
    )
  })
})
