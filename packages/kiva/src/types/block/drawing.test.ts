/*
 * Checks where blocks, edges and labels end up in a block diagram, mostly as exact pixel numbers.
 * `arrange` takes a text through parsing, measuring and routing and returns the geometry, while
 * `draw` goes on to the finished SVG, for checks of markup and paint order. Many expected numbers
 * rest on the text sizes of `fallbackMeasurer` and on a gap of 12 between blocks, so a change to
 * either shifts them. Blocks are placed by their centres, and y grows downwards. Random diagrams
 * at the end test general rules instead of exact places.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { markerLength } from '../../svg/edgeMarkersAndLabels.ts'
import { lineFaults } from '../../testing/lineFaults.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { arrangeBlocks } from './arrangeBlocks.ts'
import { blockArrowDirections, blockArrowPolygon, blockArrowShape } from './blockArrow.ts'
import { type BlockItem, blockSettings, compositeHeadingY, measureBlocks } from './blockDiagramLayout.ts'
import { loopArc, outlineXAt, outlineYAt, rayToOutline } from './outlineIntersections.ts'
import { parseBlock } from './parseBlockDiagram.ts'
import { createBlockConnections, routePathData } from './routeBlockEdge.ts'

const OPTIONS = { measurer: fallbackMeasurer }
const draw = (...lines: string[]) => renderDiagram(`block-beta\n${lines.join('\n')}`).svg

/**
 * Runs the steps in the order in which they depend on each other: edges are connected to measured
 * items, and both are then arranged. The returned `items` are the same objects that
 * `arrangeBlocks` received, so tests read positions and routes that belong together.
 */
function arrange(lines: string[], compact = false) {
  const model = parseBlock(`block-beta\n${lines.join('\n')}\n`)
  const settings = blockSettings({}, OPTIONS, compact, model.edges.length > 0)
  const items = measureBlocks(model, settings)
  const edges = createBlockConnections(model, items, fallbackMeasurer, settings.smallSize)
  const { routed } = arrangeBlocks(items, edges, settings, OPTIONS)
  return { items, routed, byId: new Map(items.map(item => [item.block.id, item])) }
}

describe('the grid', () => {
  // Writes each block as "id:x,y,w,h" with rounded numbers, where x and y are the centre of its
  // cell. The first item is the root, which is left out.
  const positionsOf = (...lines: string[]) => {
    const { items } = arrange(lines)
    return items
      .slice(1)
      .map(({ block, x, y, w, h }) => `${block.id}:${[x, y, w, h].map(Math.round).join()}`)
      .join(' ')
  }

  // With a gap of 12, the block after `a` has its centre at 48 + 12 + 24 = 84, and one that spans
  // two columns is 48 + 12 + 48 = 108 wide. A group adds 12 on each side: 108 + 24 = 132. `b:5`
  // gets only the one column that is left beside `a`. A space without an id gets a generated one,
  // and each of its cells adds its index, as in "id-1-0".
  it.each([
    // A block with a single letter is 48 × 48 pixels.
    [['columns 2', 'a b', 'c:2'], 'a:24,24,48,48 b:84,24,48,48 c:54,84,108,48'],
    [['a b c'], 'a:24,24,48,48 b:84,24,48,48 c:144,24,48,48'],
    [['columns 3', 'a b'], 'a:24,24,48,48 b:84,24,48,48'],
    [['columns 2', 'a b:5', 'c'], 'a:24,24,48,48 b:84,24,48,48 c:24,84,48,48'],
    [['a space b'], 'a:24,24,48,48 id-1-0:84,24,48,48 b:144,24,48,48'],
    [['block:g', 'a b', 'end'], 'g:66,36,132,72 a:36,36,48,48 b:96,36,48,48'],
    // Nothing else in this grid determines the height of a row.
    [
      ['columns 1', 'block:g', 'a', 'end', 'space', 'block:h', 'b', 'end'],
      'g:36,36,72,72 id-2-0:36,120,72,72 h:36,204,72,72 a:36,36,48,48 b:36,204,48,48',
    ],
  ])('places the blocks of %j', (lines, places) => {
    expect(positionsOf(...lines)).toBe(places)
  })

  // The 90,000 spaces stay below the model's limit of 100,000, so the text reaches the layout
  // instead of throwing. The second `a:1000` mentions the same block again and adds no other.
  it('supports rows that span thousands of columns', () => {
    expect(renderDiagram(`block\n${'a:1000 '.repeat(2)}space:90000`).width).toBeGreaterThan(0)
  })
})

describe('block arrows', () => {
  // `dx` and `dy` lead from the arrow's centre to its label's, away from the head: -10 across for
  // an arrow to the right, -10 upwards for one that points down. Spaces around a direction don't
  // matter, and an unknown one counts as none, which leaves a square without an offset.
  it.each([
    [['right'], 40, 24, { w: 72, h: 46, dx: -10, dy: 0 }],
    [[' down '], 40, 24, { w: 70, h: 52, dx: 0, dy: -10 }],
    [['right'], 0, 0, { w: 30, h: 28, dx: -7, dy: 0 }],
    [['right', 'up'], 0, 0, { w: 36, h: 36, dx: -6, dy: 6 }],
    [['odd'], 0, 0, { w: 24, h: 24, dx: 0, dy: 0 }],
  ])('with the directions %j fit around a label of %i × %i pixels', (directions, width, height, size) => {
    expect(blockArrowShape(blockArrowDirections(directions), width, height)).toEqual(size)
  })

  it('point in the right directions', () => {
    const corners = (directions: string[], w: number, h: number) =>
      /points="([^"]*)"/.exec(blockArrowPolygon(blockArrowDirections(directions), w, h, ''))?.[1]
    // Around the centre of a 30 × 28 arrow, the body reaches from -15 to 1 and the head from 1 to
    // 15. The middle of the body is therefore at -7, the `dx` expected above for an arrow without
    // a label.
    expect(corners(['right'], 30, 28)).toBe('-15,-7 1,-7 1,-14 15,0 1,14 1,7 -15,7')
    expect(corners([], 20, 10)).toBe('-10,-5 10,-5 10,5 -10,5')
  })
})

describe('outlines', () => {
  // Centred on the origin, so the sides are at ±50 and ±20, and the circle has a radius of 50.
  const box = { kind: 'shape', shape: 'rect', mask: 0, x: 0, y: 0, bw: 100, bh: 40 } as const
  const round = { ...box, shape: 'circle', bh: 100 }

  it('have the right coordinates for each shape', () => {
    // The last argument chooses the side: 1 for below or right, -1 for above or left. The circle
    // at x = 30 gives √(50² - 30²) = 40, and x = 60 is beyond it, which gives the centre's height.
    // The diamond has lost half of its width halfway up: 50 × (1 - 10 / 20) = 25.
    expect(outlineYAt(box, 30, 1)).toBe(20)
    expect(outlineYAt(round, 30, -1)).toBe(-40)
    expect(outlineYAt(round, 60, 1)).toBe(0)
    expect(outlineXAt({ ...box, shape: 'diam' }, 10, 1)).toBe(25)
    expect(outlineYAt({ ...box, kind: 'arrow', shape: '', mask: 1 }, 0, 1)).toBe(13)
    expect(rayToOutline(box, 100, 20)).toEqual([50, 10])
    // A ray to the centre itself has no direction. The result is the centre, not a division by
    // zero.
    expect(rayToOutline(box, 0, 0)).toEqual([0, 0])
  })

  it('have loops around a corner, each larger than the previous one', () => {
    // The arc's centre is the upper right corner. With y downwards, it starts at (40, -20) on the
    // top side and ends at (50, -10) on the right side, so it runs around the outside of the
    // block.
    expect(loopArc(box, 1)).toEqual({ x: 50, y: -20, radius: 10, start: Math.PI, end: Math.PI / 2 })
    expect(loopArc(box, 4).radius).toBe(20)
  })
})

describe('edges', () => {
  it('leave space for their markers, and have rounded corners', () => {
    // The line stops 7 early to leave room for the marker, but `ex` remains the true end, where
    // the marker's tip belongs. Corners are rounded over 8 pixels. A line of 7 pixels can't give
    // up 7 at both ends, so both meet in its middle at 3.5 instead of passing each other.
    expect(routePathData([0, 0, 100, 0], 0, 7)).toMatchObject({ d: 'M0,0L93,0', ex: 100, edx: 1 })
    expect(routePathData([0, 0, 100, 0, 100, 50], 0, 0).d).toBe('M0,0L92,0Q100,0 100,8L100,50')
    expect(routePathData([0, 0, 7, 0], 7, 7).d).toBe('M3.5,0L3.5,0')
  })

  const linesOf = (...lines: string[]) =>
    arrange(lines).routed.map(({ route }) => route.map(Math.round).join())

  it('run straight, in parallel, out of a group, or around a corner', () => {
    // Two edges between the same blocks keep 14 apart, 7 on each side of the centre at 24. An edge
    // from a block to the group around it goes from the block's lower side at 60 to the group's
    // own border at 72.
    expect(linesOf('a space b', 'a --> b', 'b --> a')).toEqual(['48,17,120,17', '120,31,48,31'])
    expect(linesOf('block:g', 'a b', 'end', 'a --> g')).toEqual(['36,60,36,72'])
    expect(linesOf('columns 2', 'a space space b', 'a --> b')).toEqual(['48,24,84,24,84,60'])
  })

  it.each([
    [
      'next to a loop',
      'columns 2\na b\na -- "notifies" --> b\nb -- "retry" --> a\nb -- "events" --> a\na -- "again" --> a',
    ],
    [
      'between circles next to other lines',
      'columns 1\na(("Gateway"))\nb(("Web app"))\nc["Stock"]\nd["Review"]\na -- "no" --> c\n' +
        'c -- "retry" --> b\nb -- "every 5 s" --> c\na -- "retry" --> d\na -- "events" --> b',
    ],
  ])('have separate ends and readable labels %s', (_, lines) => {
    expect(lineFaults(draw(lines), fallbackMeasurer)).toEqual([])
  })

  it('have enough space for their labels, and labels of parallel edges are stacked', () => {
    const { routed, byId } = arrange(['columns 1', 'a b', 'a -- "one" --> b', 'b -- "two" --> a'])
    const [one, two] = routed as [(typeof routed)[0], (typeof routed)[0]]
    const { height } = one.connection.label
    // Labels are placed by their centres, so this distance leaves 4 pixels between the two.
    expect(two.ly - one.ly).toBe(height + 4)
    const [a, b] = [byId.get('a')!, byId.get('b')!]
    expect(one.ly - height / 2).toBeGreaterThanOrEqual(a.y + a.bh / 2 + 8)
    expect(two.ly + height / 2).toBeLessThanOrEqual(b.y - b.bh / 2 - 8)
  })

  const labeledEdges = (a: string, b: string) =>
    ['reads', 'writes events', 'notifies'].map(label => `${a} -- "${label}" --> ${b}`)

  it.each([
    ['into a group', ['columns 1', 'a["Web app"]', 'block:g["Core"]', 'b["Orders"]', 'end']],
    ['around a corner', ['columns 3', 'a x y', 'z b c']],
    ['between narrow blocks', ['columns 1', 'a["Web app"]', 'b(("Report"))', ...labeledEdges('b', 'a')]],
  ])('have readable labels %s', (_, blocks) => {
    const lines = [...blocks, ...labeledEdges('a', 'b')]
    // Three labels don't fit next to each other between narrow blocks, so the upper ones may cover the next line.
    const faults = lineFaults(draw(...lines), fallbackMeasurer)
    expect(faults.filter(fault => !fault.startsWith('label on another line'))).toEqual([])
    const { routed, byId } = arrange(lines)
    const group = byId.get('g')
    // Only the first case has a group `g`. Its labels have to end above the group's heading, whose
    // place depends on the gap of 12.
    for (const { ly, connection } of group ? routed : [])
      expect(ly + connection.label.height / 2).toBeLessThan(
        compositeHeadingY(group!, 12) - group!.label.height / 2,
      )
  })

  it('remain visible next to a single label', () => {
    const lines = ['a b', 'a -- "a long label" --> b']
    const { route, connection } = arrange(lines).routed[0]!
    // Leaves at least 12 pixels of line visible on each side of the label.
    expect(route[2]! - route[0]!).toBeGreaterThanOrEqual(connection.label.width + 24)
    // In a compact drawing, columns don't grow. The edge runs around the blocks instead, so that its label covers no
    // name.
    const { byId, routed } = arrange(lines, true)
    const [a, b] = [byId.get('a')!, byId.get('b')!]
    expect(b.x - b.bw / 2 - (a.x + a.bw / 2)).toBe(10)
    expect(Math.abs(routed[0]!.ly - a.y)).toBeGreaterThan(a.bh / 2)
  })

  it('run around the blocks in a compact drawing instead of widening it for a short label', () => {
    const blocks = ['a["Load balancer"]', 'b["App server"]']
    const { byId } = arrange([...blocks, 'a -- "HTTP" --> b'], true)
    const [a, b] = [byId.get('a')!, byId.get('b')!]
    expect(b.x - b.bw / 2 - (a.x + a.bw / 2)).toBeCloseTo(10)
  })

  it('are longer than their arrowheads in a compact drawing', () => {
    const blocks = ['a["Web app"]', 'b["API gateway"]', 'c["Order service"]', 'd["Database"]']
    const { routed } = arrange([...blocks, 'a --> b', 'b --> c', 'c --> d'], true)
    for (const { route } of routed) expect(route[2]! - route[0]!).toBeGreaterThan(markerLength('arrow_point'))
  })

  it('run around a block between their ends, together with their label', () => {
    const { routed, byId } = arrange(['a b c', 'a --> b', 'b --> c', 'c -- "back" --> a'])
    const { route, ly } = routed[2]!
    const { y, bh } = byId.get('b')!
    // A route is a flat list of x and y, so odd indexes are heights. The edge from `c` back to `a`
    // has `b` in its way and must at some point be more than 5 pixels outside of it.
    expect(Math.max(...route.map((at, index) => (index % 2 ? Math.abs(at - y) : 0)))).toBeGreaterThan(
      bh / 2 + 5,
    )
    expect(Math.abs(ly - y)).toBeGreaterThan(bh / 2)
  })

  it('get longer if a label would be right next to a crossing edge', () => {
    const { routed } = arrange([
      'columns 3',
      'a["Idea"] --> b["Draft"] --> c["Review"]',
      'd{"OK?"} e["Publish"] f["Archive"]',
      'c --> d',
      'd -- "yes" --> e',
      'd -- "no" --> b',
    ])
    const [yes, no] = routed.slice(-2)
    const crossingX = no!.leg[0]!
    // Equal x at both ends means that this part of the edge is vertical. Only then is `crossingX`
    // the place where it passes the label "yes".
    expect(no!.leg[2]).toBe(crossingX)
    expect(crossingX - yes!.lx - yes!.connection.label.width / 2).toBeGreaterThanOrEqual(10)
  })

  it.each(['b --> e', 'a --> f'])('have readable labels at several loops, next to %s', other => {
    const loops = ['reads', 'retries later'].map(label => `e -- "${label}" --> e`)
    const svg = draw('columns 3', 'a b c d e f', ...loops, other)
    expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
  })

  it('never look like the continuation of another edge', () => {
    const [first, second] = linesOf('columns 3', 'a space b', 'space d space', 'a --> b', 'b --> d')
    // The height at which the first edge runs. Searching for it between commas keeps 24 from
    // matching 124. A point of the second edge at this height would make both look like one line.
    const height = first!.split(',')[1]
    expect(second).not.toContain(`,${height},`)
  })

  it('are drawn on top of blocks if there are too many to find routes around them, with the names on top of the edges', () => {
    const blocks = Array.from({ length: 500 }, (_, at) => `b${at}`)
    // Connects each block to the next but one, so that each of the 498 edges has a block in its
    // way: `b1` is between `b0` and `b2`, and its name has to come after the edges.
    const svg = draw('columns 500', blocks.join(' '), ...blocks.slice(2).map((id, at) => `b${at} --> ${id}`))
    expect(svg).toMatch(/<g class="kiva-passing".*<g class="kiva-passed">.*>b1<\/text>/)
  })

  it('have the line style from the text, and are readable on a group that the user filled', () => {
    const svg = draw(
      'block:g',
      'a b',
      'end',
      'c',
      'a ==> b',
      'a -.- b',
      'b --> c',
      'a --> a',
      'style g fill:#123',
    )
    // The number in front of an edge's id counts the edges with the same ends, so the thick one is
    // "1-a-b" and the dotted one "2-a-b".
    expect(svg).toMatch(
      /data-id="1-a-b" stroke="var\(--kiva-fg-on-dark,#fff\)"><path d="[^"]*" stroke-width="2.5"\/>/,
    )
    expect(svg).toMatch(/data-id="2-a-b"[^>]*><path d="[^"]*" stroke-dasharray="3 4"\/>/)
    // SVG paints in document order, so the casings have to come first to lie below the edges.
    expect(svg).toMatch(/<g class="kiva-casings"[^>]*>.*<g class="kiva-edges"/)
    expect(svgFaults(svg)).toEqual([])
  })
})

it('a space draws nothing, and a wide block has its label on one line', () => {
  expect(renderDiagram('block\nspace:0').svg).toMatch(/<g class="kiva-nodes"><\/g><\/svg>$/)
  const long = 'A label that is a little longer than two hundred'
  // In one column the label is too wide and gets split, so its whole text isn't found in one
  // piece. Over three columns it is.
  expect(draw(`a["${long}"]`)).not.toContain(`${long}</text>`)
  expect(draw('columns 3', `a["${long}"]:3`, 'b["Another rather long label"] c d')).toContain(
    `${long}</text>`,
  )
})

it('a diagram that is too wide gets smaller gaps', () => {
  const text = 'block\na["A label of several words"] b["Another label of several words"]'
  const wide = renderDiagram(text)
  // At exactly its natural width, the drawing must not change at all. One pixel less is enough to
  // make it narrower.
  expect(renderDiagram(text, { maxWidth: wide.width }).svg).toBe(wide.svg)
  expect(renderDiagram(text, { maxWidth: wide.width - 1 }).width).toBeLessThan(wide.width)
})

it.each(seeds(40))('blocks never overlap, and edges end at their blocks (seed %i)', seed => {
  const random = randomFrom(seed)
  const pick = (limit: number) => Math.floor(random() * limit)
  // An empty string leaves a plain block with its id as its name, and ":2" makes it two columns
  // wide.
  const shapes = ['["x y"]', '(("round"))', '{"or"}', '', '[("data")]', '(["long label"])', ':2']
  const blocks = Array.from({ length: 9 }, (_, at) => `b${at}${shapes[pick(shapes.length)]}`)
  // Both ends are picked independently, so loops and parallel edges occur too.
  const edges = Array.from(
    { length: 8 },
    () => `b${pick(9)} ${random() < 0.5 ? '-->' : '-- "text" -->'} b${pick(9)}`,
  )
  const { items, routed } = arrange([
    `columns ${1 + pick(4)}`,
    ...blocks.slice(0, 5),
    `block:g["Group"]:2\ncolumns ${1 + pick(2)}`,
    ...blocks.slice(5),
    'end',
    ...edges,
  ])
  // Groups are left out because they overlap the blocks inside them.
  const leaves = items.filter(({ kind }) => kind === 'shape')
  leaves.forEach((a, index) => {
    for (const b of leaves.slice(index + 1)) {
      // Two blocks are apart if their centres are at least half of both sizes away from each other
      // along one axis. Both sides are doubled, and 0.01 allows for rounding.
      const isApart =
        2 * Math.abs(a.x - b.x) >= a.bw + b.bw - 0.01 || 2 * Math.abs(a.y - b.y) >= a.bh + b.bh - 0.01
      expect(isApart).toBe(true)
    }
  })
  // Tests the rectangle around a block, not its real outline, so a circle's corners count as on
  // it.
  const isOn = ({ x, y, bw, bh }: BlockItem, atX: number, atY: number) =>
    Math.abs(atX - x) <= bw / 2 + 0.01 && Math.abs(atY - y) <= bh / 2 + 0.01
  for (const { route, connection } of routed) {
    // An empty route has no ends. Without this line, the comparisons with undefined coordinates
    // would fail the test.
    if (route.length === 0) continue
    expect(isOn(connection.start, route[0]!, route[1]!)).toBe(true)
    expect(isOn(connection.end, route.at(-2)!, route.at(-1)!)).toBe(true)
  }
})
