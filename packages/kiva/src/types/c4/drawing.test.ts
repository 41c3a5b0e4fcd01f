/*
 * Checks C4 diagrams at three depths: the shape and place of elements, the routes of relations,
 * and the finished SVG. The first two groups mostly call the layout and routing functions
 * directly, with a parsed model or hand-made boxes, while the last one renders complete texts and
 * reads positions and colors back from the markup. Most expectations are exact coordinates, so a
 * changed gap, margin or font size shows up in several tests at once. Generated diagrams also
 * compare the router with a reference search.
 */
import { describe, expect, it } from 'vitest'
import type { RenderOptions } from '../../contract/options.ts'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { c4Text } from '../../testing/c4Text.ts'
import { seeds } from '../../testing/random.ts'
import { readDrawing } from '../../testing/readDrawing.ts'
import { referenceSearch } from '../../testing/referenceC4Search.ts'
import { errorOf, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import type { C4Box } from './boxes.ts'
import { c4OutlineHit } from './boxIntersections.ts'
import type { C4Shape } from './c4ModelTypes.ts'
import { layoutC4Boundaries } from './layoutC4.ts'
import { c4ShapeForm, c4ShapeSize } from './measureC4Elements.ts'
import { C4ObstacleIndex } from './obstacles.ts'
import { C4EdgeTracks } from './occupiedRoutes.ts'
import { parseC4 } from './parseC4.ts'
import { drawC4 } from './renderC4.ts'
import { routeRelations } from './routeAllRelations.ts'
import { c4RelationEnds, c4RelationPath, channelCandidates } from './routeRelation.ts'

const sizes = { measurer: fallbackMeasurer, fontSize: 16, smallSize: 13 }
const options = { measurer: fallbackMeasurer }
const draw = (lines: string[], more?: RenderOptions, header = 'C4Context') =>
  renderDiagram([header, ...lines].join('\n'), more)
const modelOf = (text: string) => parseC4(`${text}\n`)
/**
 * The form "rect" makes the outline equal to the box, so expected route ends can be read directly
 * from these numbers.
 */
const boxAt = (x: number, y: number, w = 100, h = 60): C4Box => ({ form: 'rect', x, y, w, h })
/**
 * Returns pairs of id and path data. The pattern needs the path to be the first child of the edge
 * group; an edge with other markup is left out silently, which is why tests compare the whole
 * list.
 */
const pathsOf = (svg: string) =>
  Array.from(svg.matchAll(/class="kiva-edge" data-id="([^"]*)"[^>]*><path d="([^"]*)"/g), ([, id, d]) => [
    id,
    d,
  ])

describe('elements', () => {
  // The rows show the precedence: shape, then sprite, then tags, then kind. An unknown value such
  // as "star" falls through to the next source, case doesn't matter, and tags are split at commas.
  // The tag "constructor" must not match, although a lookup in a plain object would find an
  // inherited property of that name.
  it.each<[Partial<C4Shape>, string]>([
    [{ shape: 'Queue', sprite: 'db' }, 'h-cyl'],
    [{ shape: 'star', sprite: 'database', tags: 'queue' }, 'cyl'],
    [{ tags: 'new, DB' }, 'cyl'],
    [{ kind: 'external_person' }, 'person'],
    [{ kind: 'container_queue' }, 'h-cyl'],
    [{ kind: 'external_system', tags: 'constructor' }, 'rect'],
  ])('%j is drawn as %s', (shape, form) => {
    expect(c4ShapeForm({ kind: 'system', ...shape } as C4Shape)).toBe(form)
  })

  // The text is 42 high in each row, so the form alone makes the difference: 24 more for a
  // rectangle or queue, 48 for a database and 50 for a person.
  it.each([
    ['person', 92],
    ['system_db', 90],
    ['system', 66],
    ['system_queue', 66],
  ])('a %s with a short name is 216 wide and %d high', (kind, h) => {
    expect(c4ShapeSize({ kind, label: 'A' } as C4Shape, sizes)).toMatchObject({ w: 216, h, textH: 42 })
  })

  it('are placed in rows, above the boundaries on the same level', () => {
    const { order, boxes } = layoutC4Boundaries(
      modelOf(
        'C4Context\nUpdateLayoutConfig("2", "1")\nSystem(a, "A")\nPerson(b, "B")\nBoundary(x, "X") {\nSystem(c, "C")\n}\nSystem(d, "D")',
      ),
      sizes,
    )
    // The width is two elements of 216 with a gap of 120. Rows of 92 and 66 are 88 apart, and the
    // boundary starts 48 below them, at 294. Its own height is 24 + 20 + 36 + 66 + 28 = 174, which
    // gives 468 in total.
    expect(order[0]).toMatchObject({ x: 0, y: 0, w: 552, h: 92 + 88 + 66 + 48 + 24 + 20 + 36 + 66 + 28 })
    // The order is a, b, d, x, c: "d" comes before the boundary although the text declares it
    // later. "a" is a system, but gets the height 92 of the person in its row.
    expect([...boxes.values()].map(({ x, y, h }) => [x, y, h])).toEqual([
      ...[
        [0, 0, 92],
        [336, 0, 92],
        [0, 180, 66],
      ],
      ...[
        [0, 294, 174],
        [28, 374, 66],
      ],
    ])
  })
})

describe('routes', () => {
  // The middle comes first, then the points halfway to each end. A gap of 11 is too narrow for any
  // channel, and 12 is just enough.
  it.each([
    [0, 11, []],
    [0, 12, [6]],
    [0, 120, [60, 90, 30]],
  ])('between %d and %d have the candidates %j', (low, high, channels) => {
    expect(channelCandidates(low, high)).toEqual(channels)
  })

  // Neighbors are joined in the middle of the range they share: y from 20 to 60 gives 40. If one
  // box contains the other, the line bridges the narrowest gap between their sides, here the 20 on
  // the right, and the offset of 7 leaves y at 130.
  it.each<[string, C4Box, C4Box, number, number[]]>([
    ['next to each other', boxAt(0, 0), boxAt(200, 20), 0, [100, 40, 200, 40]],
    ['in both directions', boxAt(0, 0), boxAt(200, 0), 7, [100, 37, 200, 37]],
    ['into a boundary', boxAt(0, 0, 400, 300), boxAt(280, 100), 0, [400, 130, 380, 130]],
    ['out of a boundary', boxAt(280, 100), boxAt(0, 0, 400, 300), 7, [380, 130, 400, 130]],
  ])('end at the outlines: %s', (_, a, b, offset, ends) => {
    expect(c4RelationEnds(a, b, offset)).toEqual(ends)
  })

  // The caller passes the tracks in, because routes only avoid each other if they share the same
  // instance.
  const route = (a: C4Box, b: C4Box, boxes: C4Box[], tracks: C4EdgeTracks) =>
    c4RelationPath(a, b, 0, new C4ObstacleIndex([a, b, ...boxes]), tracks, [0, 7])

  it('run around the elements between their ends, each on its own track', () => {
    const [a, b] = [boxAt(0, 0), boxAt(0, 240)]
    const elementsBetween = [boxAt(0, 120, 140), boxAt(-200, 120)]
    const tracks = new C4EdgeTracks()
    const first = route(a, b, elementsBetween, tracks)
    // The direct way down is blocked up to x = 140, so the route leaves on the right and passes
    // the obstacle at a distance of 20.
    expect(first.points).toEqual([100, 45, 160, 45, 160, 255, 100, 255])
    expect(first).toMatchObject({ nx: 1, lean: 30, room: 88 })
    // Corners are rounded by 8, and the path stops at 107 instead of 100 to leave 7 for the
    // arrowhead.
    expect(first.d()).toBe('M100,45H152Q160,45 160,53V247Q160,255 152,255H107')
    // The first route occupies x = 160, so the same request moves to the next track, 7 further
    // out.
    expect(route(a, b, elementsBetween, tracks).points[2]).toBe(167)
    expect(tracks.squeezed).toBe(0)
  })

  it('use a gap if a diagonal line is blocked, or a straight line if there is no gap', () => {
    const [a, b] = [boxAt(0, 0), boxAt(300, 200)]
    const tracks = new C4EdgeTracks()
    // The line between the centers would pass through (200, 130), inside the obstacle. The route
    // uses the free strip between its bottom at 140 and the top of "b" at 200.
    const { points } = route(a, b, [boxAt(170, 100, 60, 40)], tracks)
    expect(points).toEqual([87, 60, 87, 165, 313, 165, 313, 200])
    const walls = [boxAt(120, -500, 160, 2000)]
    // Four numbers are two points, so this is a straight line through the wall. It is counted as
    // squeezed instead of failing.
    expect(route(a, b, walls, tracks).points).toHaveLength(4)
    expect(tracks.squeezed).toBe(1)
  })

  it('end at the outlines of their elements, and are the same as in the reference search', () => {
    for (const seed of seeds(12)) {
      // With 40 elements, the router doesn't search for detours between elements. Both cases are tested.
      const model = modelOf(c4Text(seed % 4 === 0 ? 40 : 25, 50, seed, 3 + (seed % 9)))
      const layout = layoutC4Boundaries(model, sizes)
      for (const { rel, route: relationRoute } of routeRelations(model, layout, true).relations) {
        const [from, to] = [rel.from, rel.to].map(alias => layout.boxes.get(model.getC4Shape(alias)!)!)
        // A loop has both ends on the same element and isn't checked here.
        if (from === to) continue
        const { sx, sy, sdx, sdy, ex, ey, edx, edy } = relationRoute
        // The probe runs from one step before the end point to one step after it, so the point
        // itself is at 0.5. A hit there means that the end lies on the drawn outline and that the
        // direction points into the element, at both ends of the relation.
        for (const [box, x, y, dx, dy] of [
          [from!, sx, sy, sdx, sdy],
          [to!, ex, ey, edx, edy],
        ] as const)
          expect(
            c4OutlineHit(box, x - dx, y - dy, x + dx, y + dy),
            `${rel.from}-${rel.to} of ${seed}`,
          ).toBeCloseTo(0.5, 1)
      }
      for (const compact of [undefined, { columnGap: 60 }]) {
        const quick = drawC4(model, options, compact)
        // The complete result is compared, so the router may be faster than the reference search,
        // but must not choose a different route.
        expect(quick).toEqual(drawC4(model, options, compact, referenceSearch))
        expect(svgFaults(quick.drawing.svg)).toEqual([])
      }
    }
  })
})

describe('drawings', () => {
  // The margins add 16 to each dimension: 216 + 16 = 232 and 66 + 16 = 82. A title adds 36 to the
  // height.
  it.each([
    [['UpdateLayoutConfig("2")'], 48, 16],
    [['System(a, "A")'], 232, 82],
    [['title A', 'System(a, "A")'], 232, 118],
  ])('%j is %d wide and %d high', (lines, width, height) => {
    expect(draw(lines)).toMatchObject({ width, height })
  })

  it('an element can have a link, but not one that runs a script', () => {
    const { svg, links } = draw([
      'System_Ext(a, "Q&A", $link="https://example.com/#35;a?b=1")',
      'Person(b, "B", $link="javascript:alert(1)")',
    ])
    // Only "a" is listed, with its address unchanged, including "#35;". The link of "b" is
    // dropped, but the element is still drawn.
    expect(links).toEqual([{ id: 'a', href: 'https://example.com/#35;a?b=1', internal: false }])
    expect(svg).toContain(
      '<g class="kiva-node kiva-shape-rect kiva-c4-external_system kiva-c4-external" data-id="a" transform="translate(108,46)"><a href=',
    )
    expect(svg).toContain('fill="var(--_bg)" stroke="var(--_b)" stroke-dasharray="4 3"')
    expect(svg).toContain('Q&amp;A')
    expect(svg).not.toContain('javascript')
  })

  it('each kind of relation has its own arrows, and relations in dynamic diagrams are numbered', () => {
    const { svg } = draw(
      [
        ...['System(a, "A")', 'System(b, "B")', 'System(c, "C")', 'System(d, "D")'],
        ...['Rel_U(a, b, "x")', 'Rel_Back(b, c, "")', 'BiRel(c, d, "y")'],
      ],
      {},
      'C4Dynamic',
    )
    // Elements are 216 wide and 120 apart. Each end with an arrowhead stops 7 before the element:
    // 329 instead of 336 for "a-b", the start for "b-c", and both ends for "c-d".
    expect(pathsOf(svg)).toEqual([
      ['a-b', 'M216,33L329,33'],
      ['b-c', 'M559,33L672,33'],
      ['c-d', 'M895,33L1001,33'],
    ])
    expect(svg.match(/class="kiva-marker"/g)).toHaveLength(4)
    // A relation with an empty label still shows its step number.
    for (const text of ['1: x', '2:', '3: y']) expect(svg).toContain(`>${text}</text>`)
  })

  // The labels differ, so the model keeps two relations instead of updating the first.
  it('two relations to the element below are straight lines, and never cross', () => {
    const { svg } = draw([
      'Person(a, "A")',
      'Boundary(x, "X") {',
      'System(b, "B")',
      '}',
      'Rel(a, b, "asks")',
      'Rel(a, b, "tells")',
    ])
    // The pattern accepts only a single straight segment and extracts the x of both ends. Equal
    // values mean a vertical line, and the second one must be 14 to the right of the first.
    const paths = pathsOf(svg).map(([, path]) =>
      /^M([\d.]+),[\d.]+L([\d.]+),[\d.]+$/.exec(path!)!.slice(1).map(Number),
    )
    expect(paths).toEqual([
      [paths[0]![0], paths[0]![0]],
      [paths[0]![0]! + 14, paths[0]![0]! + 14],
    ])
  })

  it.each(['Rel_Back', 'BiRel'])('a %s and a Rel between the same elements run side by side', kind => {
    const { svg } = draw(['System(a, "A")', 'System(b, "B")', `${kind}(a, b, "x")`, 'Rel(a, b, "y")'])
    const [first, second] = readDrawing(svg, fallbackMeasurer).lines
    expect(Math.abs(first!.points[1]! - second!.points[1]!)).toBeGreaterThan(6)
  })

  it.each([
    ['next to', 2],
    ['below', 1],
  ])('the label of a relation leaves its arrowhead visible if one boundary is %s the other', (_, inRow) => {
    const { svg } = draw([
      ...['Boundary(x, "Shop") {', 'System(a, "A")', '}', 'Boundary(y, "Bank") {', 'System(b, "B")', '}'],
      ...['Rel(x, y, "Asks for money", "JSON")', `UpdateLayoutConfig("4", "${inRow}")`],
    ])
    const { lines, labels } = readDrawing(svg, fallbackMeasurer)
    const [arrow, { plate }] = [lines[0]!.markers[0]!, labels[0]!]
    // One positive distance is enough: the label may end to the left of the arrowhead or above it.
    expect(Math.max(arrow.left - plate.right, arrow.top - plate.bottom)).toBeGreaterThan(8)
  })

  it('a label with a technology does not touch the element that its relation runs around', () => {
    const { svg } = draw([
      ...['System(a, "Bot")', 'System(b, "Forecasts")', 'System(c, "Chat")'],
      'Rel(c, a, "Webhook", "HTTPS")',
    ])
    const { items, labels } = readDrawing(svg, fallbackMeasurer)
    const { area } = items.find(({ id }) => id === 'b')!
    const { plate } = labels[0]!
    // "b" is between the ends of the relation. The label must be completely above or below it.
    expect(Math.max(area.top - plate.bottom, plate.top - area.bottom)).toBeGreaterThan(1)
  })

  it('moves a loop away from a relation that leaves the same side', () => {
    const lines = ['System(a, "A")', 'System(b, "B")', 'Rel(a, a, "again")']
    expect(pathsOf(draw(lines).svg)).toEqual([['a-a', expect.stringMatching(/^M216,23C244,13 244,53 /)]])
    // Alone, the loop starts at y = 23. The relation to "b" leaves the same right side, so the
    // loop moves up to 4.
    expect(pathsOf(draw([...lines, 'Rel(a, b, "")']).svg)[0]![1]).toMatch(/^M216,4C/)
  })

  it('moves a label by the offset in the text, but not in a compact drawing', () => {
    const lines = [
      'System(a, "A")',
      'System(b, "B")',
      'Rel(a, b, "x")',
      'UpdateRelStyle(a, b, $offsetX="5000")',
    ]
    const { width } = draw(lines)
    // The drawing grows by far less than 5000, so the offset is limited.
    expect(width).toBeGreaterThan(2200)
    expect(width).toBeLessThan(2400)
    expect(draw(lines, { maxWidth: 600 }).width).toBeLessThan(600)
  })

  it('relations and titles are readable on boundaries that the user filled', () => {
    const { svg } = draw([
      ...['Boundary(o, "Outer") {', 'System(a, "A")', 'System(b, "B")'],
      ...['Boundary(i, "Inner") {', 'System(c, "C")', '}', '}', 'System(out, "Out")'],
      'UpdateElementStyle(o, $bgColor="navy")',
      ...['Rel(a, b, "in")', 'Rel(out, a, "enters")', 'Rel(b, a, "own")'],
      `UpdateRelStyle(b, a, $lineColor="var(--a' x)")`,
    ])
    const white = 'var(--kiva-fg-on-dark,#fff)'
    expect(svg).toContain(`data-id="a-b" stroke="${white}"`)
    expect(svg).toMatch(/data-id="out-a"><path/)
    // Counts only open paths without further attributes: a "Z" in the data or anything after it
    // prevents a match.
    expect(svg.match(/<g class="kiva-casings"[\s\S]*?<\/g>/)![0].match(/<path d="M[^"Z]*"\/>/g)).toHaveLength(
      2,
    )
    // "i" has no fill of its own, so its border and title must suit the navy of the boundary
    // around it.
    expect(svg).toMatch(/data-id="i"><rect [^>]*stroke:var\(--kiva-fg-on-dark/)
    expect(svg.match(/class="kiva-cluster-label"[^>]*/g)).toEqual([
      expect.stringContaining(`fill="${white}"`),
      expect.stringContaining(`fill="${white}"`),
    ])
  })

  // Behind the transparent element the navy of the boundary is visible, so its text needs the
  // light color. "b" keeps its own fill, and with it the usual text color.
  it('an element without a fill has a readable text color on its boundary', () => {
    const lines = ['Boundary(o, "Outer") {', 'System(a, "Clear")', 'System(b, "Filled")', '}']
    const styles = ['UpdateElementStyle(o, $bgColor="navy")', 'UpdateElementStyle(a, $bgColor="transparent")']
    const { svg } = draw([...lines, ...styles])
    expect(svg).toMatch(/data-id="a" [^>]*><rect [^>]*stroke:var\(--kiva-fg-on-dark/)
    expect(svg).toMatch(/fill="var\(--kiva-fg-on-dark[^>]*><tspan [^>]*>Clear</)
    expect(svg).not.toMatch(/fill="var\(--kiva-fg-on-dark[^>]*><tspan [^>]*>Filled</)
  })

  // "global" is the alias of the root, which is missing from the index of boundaries, so it is as
  // unknown as "none". With a named attribute as the first end, the alias stays empty, and the
  // message shows "".
  it.each(['Rel(a, global, "x")', 'Rel(a, none, "x")', 'Rel($from="a", a, "x")'])('rejects %s', line => {
    const error = errorOf(`C4Context\nSystem(a, "A")\n${line}`)
    expect(error).toMatchObject({ code: 'semantic', type: 'c4' })
    expect(error!.message).toMatch(
      /^C4 rel "a?" -> "(global|none|a)" references an unknown shape or boundary$/,
    )
  })
})
