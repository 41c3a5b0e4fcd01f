/*
 * Checks architecture diagrams at each stage: parsing into a model, placing nodes in grid cells,
 * and drawing the SVG. The parser and grid tests compare exact models, messages and cells, while
 * the drawing tests mostly read coordinates back out of the SVG with regular expressions. The
 * small helpers at the top put the header line before the statements, so the examples contain
 * statements alone. The seeded tests at the end build random diagrams and check general rules
 * instead of fixed results.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { parsePathData, polylineCrossesBox } from '../../svg/polyline.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { ellipsizeLabel } from '../../text/ellipsizeLabel.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import { layoutArchitecture } from './layoutArchitecture.ts'
import { parseArchitecture } from './parseArchitecture.ts'
import { placeArchitectureGrid } from './placeArchitectureGrid.ts'
import { renderArchitecture } from './renderArchitecture.ts'
import { roundedRoutePath } from './routeBetweenPorts.ts'

/**
 * Without arguments, this returns the bare header, which is a valid diagram without elements.
 */
const textOf = (...lines: string[]) => ['architecture-beta', ...lines].join('\n')
const modelOf = (...lines: string[]) => parseArchitecture(textOf(...lines))
const draw = (...lines: string[]) => renderDiagram(textOf(...lines)).svg

describe('the parser', () => {
  // The service "api" names the group "core" three statements before that group is declared, so
  // parents can't be resolved while a service is being read.
  it('accepts services before their groups, icons, titles, and edges with and without a label', () => {
    const model = modelOf(
      'service api(server)["Q & \\"A\\""] in core',
      'service db "a\\nb"',
      'junction mid',
      'group core(cloud)[云]',
      "api{group}:B <-['calls']-> T:db",
      'db : R -- L : mid',
      'align row db mid',
      'title Shop',
      'accDescr { one\n  two }',
    )
    // The nodes keep the order of their declaration. The escaped quotes are resolved in the title,
    // and the two characters \n become a line break in the icon text.
    expect([...model.nodes.values()]).toEqual([
      { id: 'api', type: 'service', icon: 'server', title: 'Q & "A"', in: 'core' },
      { id: 'db', type: 'service', iconText: 'a\nb' },
      { id: 'mid', type: 'junction' },
    ])
    expect([...model.groups.values()]).toEqual([{ id: 'core', icon: 'cloud', title: '云' }])
    // "<-" sets lhsInto and "->" sets rhsInto, so each end has its own arrowhead flag. The {group}
    // after "api" affects the left end alone.
    expect(model.edges[0]).toEqual({
      ...{ lhsId: 'api', lhsDir: 'B', lhsInto: true, lhsGroup: true },
      ...{ rhsId: 'db', rhsDir: 'T', rhsInto: true, rhsGroup: false, title: 'calls' },
    })
    expect(model.edges[1]).toMatchObject({ lhsDir: 'R', lhsInto: false, rhsDir: 'L', rhsInto: false })
    expect(model.layoutHints).toEqual([{ direction: 'row', members: ['db', 'mid'] }])
    expect(model).toMatchObject({ title: 'Shop', accDescr: 'one\ntwo' })
  })

  // The cases cover syntax errors first, and then statements that are well formed but refer to ids
  // that are taken, missing or of the wrong type.
  it.each([
    ['service Backend', "Expecting token of type 'ID' but found `B`."],
    ['service a service b', 'Expecting a line break or the end of input but found `service`.'],
    ['service a\na:R', "Expecting '--' or '-' but found"],
    ['service a\na:R -[t]--> L:a', "Expecting token of type '-' but found `--`."],
    ['align a b', "Expecting 'row' or 'column' but found `a`."],
    ['-- a', 'Expecting a group, a service, a junction, an edge, an alignment, a title, or a line break'],
    ['service a\nservice a', 'The service id [a] is already in use by another node'],
    ['service a\ngroup a', 'The service id [a] is already in use by another group'],
    ['group a in a', 'The group [a] cannot be placed within itself'],
    [
      'group a in b\ngroup b',
      "The group [a]'s parent does not exist. Please make sure the parent is created",
    ],
    ['service a\nservice b in a', "The service [b]'s parent is not a group"],
    ['service a\na:R -- L:b', 'The right-hand id [b] does not yet exist.'],
    ['service a\ngroup g\ng:R -- L:a', 'The left-hand id [g] is a group. Add {group} to a service inside'],
    [
      'group g\nservice a in g\nservice b in g\na:R -- L:b{group}',
      'The right-hand id [b] is modified to traverse the group boundary',
    ],
    ['service a\nservice b\nalign row a b a', 'align row lists [a] more than once'],
    [
      'service a\ngroup g\nalign column a g',
      'align column references [g], which is not a service or junction',
    ],
  ])('rejects %j', (lines, message) => {
    // Compares a part of the message, so the cases can leave out its end. If the text is accepted,
    // there is no message and the test fails.
    expect(errorOf(textOf(lines))?.message).toContain(message)
  })
})

describe('the grid', () => {
  // Returns the cells as "id column,row" in the order of declaration. The grid has no ids and
  // lists its columns and rows by the index of the node, so the ids must come from the same map.
  const cellsOf = (...lines: string[]) => {
    const { nodes, groups, edges, layoutHints } = modelOf(...lines)
    const grid = placeArchitectureGrid([...nodes.values()], [...groups.values()], edges, layoutHints)
    return [...nodes.keys()].map((id, index) => `${id}${grid.col[index]},${grid.row[index]}`).join(' ')
  }
  const services = (ids: string) => [...ids].map(id => `service ${id}`)

  // In the first case, b is to the right of a at 1,0, and c is below b at 1,1. Two equal sides put
  // the second node in the next row (R to R) or the next column (T to T). If b and c both claim
  // the cell 1,0, the later one moves down to 1,1. Five services without edges fill four columns,
  // and the fifth starts a new row.
  it.each([
    [services('abc'), ['a:R--L:b', 'b:B--T:c'], 'a0,0 b1,0 c1,1'],
    [services('ab'), ['a:R--R:b'], 'a0,0 b0,1'],
    [services('ab'), ['a:T--T:b'], 'a0,0 b1,0'],
    [services('ab'), ['a:R--T:b'], 'a0,0 b1,1'],
    [services('ba'), ['a:R--T:b'], 'b1,1 a0,0'],
    [services('abc'), ['a:R--L:b', 'a:R--L:c'], 'a0,0 b1,0 c1,1'],
    [services('abcde'), [], 'a0,0 b1,0 c2,0 d3,0 e0,1'],
    [services('abc'), ['align column a b c'], 'a0,0 b0,1 c0,2'],
    [services('abcd'), ['align column a b c', 'a:R--L:d', 'b:R--L:d', 'c:R--L:d'], 'a0,0 b0,1 c0,2 d1,1'],
    [services('abcd'), ['align column a b c', 'a:R--L:d', 'b:R--L:d'], 'a0,0 b0,1 c0,2 d1,0'],
    [
      ['group g', 'group h', 'service a in g', 'service b in g', 'service c in h'],
      ['a:R--L:b', 'b:R--L:c'],
      'a0,0 b1,0 c2,0',
    ],
    [services('a'), ['a:R--R:a'], 'a0,0'],
  ])('places %j with the edges or alignments %j', (nodes, links, cells) => {
    expect(cellsOf(...nodes, ...links)).toBe(cells)
  })
})

describe('the drawing', () => {
  // The size of 16 by 16 remains although nothing is drawn. The pattern also makes sure that the
  // root element has no children.
  it('is empty for a diagram without elements', () => {
    expect(renderDiagram('architecture-beta')).toMatchObject({ width: 16, height: 16, links: [] })
    expect(draw()).toMatch(/aria-roledescription="architecture"><\/svg>$/)
  })

  it('connects the facing sides of two icons, and leaves space for arrowheads', () => {
    const svg = draw('service a', 'service b', 'a:R <--> L:b')
    // The icons are 48 wide and b is centered at x = 112, so the gap runs from 48 to 88. Each
    // arrowhead shortens the line by 7, which gives 55 and 81.
    expect(svg).toContain('data-id="b" transform="translate(112,0)"')
    expect(svg).toContain('<g class="kiva-edge" data-id="a-b"><path d="M55,24L81,24"/>')
    // This edge has an arrowhead at the junction but none at the service, so its line starts
    // directly at the icon's side, x = 48.
    expect(draw('service a', 'junction b', 'a:R --> L:b')).toContain('d="M48,24L102,24"')
  })

  it('rounds the corners of edges', () => {
    // The corner at 20,0 has a radius of 6: the line stops at x = 14 and the curve ends at y = 6.
    // In the second route, the first leg is just 0.8 long, so the corner stays sharp.
    expect(roundedRoutePath([0, 0, 20, 0, 20, 20], 0, 0)).toBe('M0,0L14,0Q20,0 20,6L20,20')
    expect(roundedRoutePath([0, 0, 0.8, 0, 0.8, 20], 0, 0)).toBe('M0,0L0.8,0L0.8,20')
  })

  it("prefers the host's icons to the built-in ones, and leaves a space for unknown icons", () => {
    const lines = textOf('service a(server)', 'service b(odd:name)')
    expect(renderDiagram(lines).svg).toContain('<path d="M3 4h18v7H3z')
    expect(renderDiagram(lines).svg).toMatch(/data-icon="odd:name"[^>]*><\/svg>/)
    // The host's function answers for "server" alone and returns null for other names.
    const icons = (name: string) => (name === 'server' ? '<circle r="9"/>' : null)
    expect(renderDiagram(lines, { icons }).svg).toMatch(/data-icon="server"[^>]*><circle r="9"\/><\/svg>/)
  })

  it('truncates text that is shown instead of an icon', () => {
    // The text needs more than two lines at a width of 40, so the cut to two lines must end in an
    // ellipsis that still fits into the 40.
    const label = layoutLabel('one two three four five six', false, fallbackMeasurer, 12, 40)
    const cut = ellipsizeLabel(label, 40, 2, fallbackMeasurer)
    expect(cut.lines).toHaveLength(2)
    expect(cut.lines[1]!.at(-1)!.text).toMatch(/…$/)
    expect(cut.width).toBeLessThanOrEqual(40)
    // Checks identity, not equality: a label that already fits is returned as the same object.
    expect(ellipsizeLabel(label, 400, 9, fallbackMeasurer)).toBe(label)
  })

  it('draws no line through the name of a service', () => {
    // The icon is centered above its name, which puts its right side at 41 + 24 = 65, where the
    // line starts. Both ends use the right side, so b is below a and the line has to go down past
    // the name. It does so at x = 94, which is 12 beyond the name's end.
    const svg = draw('service a[A very long name]', 'service b', 'a:R -- R:b')
    // The name extends to x = 82.
    expect(svg).toContain('data-id="a-b"><path d="M65,24L88,24Q94,24 94,30L94,152')
  })

  it.each(['--', '-->'])(
    'draws a straight line through a junction if its edges are written as a %s b',
    arrow => {
      const edges = [`a:R ${arrow} L:j`, `j:R ${arrow} L:b`, `b:R ${arrow} L:c`]
      const svg = draw('service a', 'junction j', 'service b', 'service c', ...edges)
      // Both points must have y = 24, the middle of the icons in the first row. A step at the
      // junction would change the second one.
      expect(svg).toMatch(/data-id="j-b"><path d="M[\d.]+,24L[\d.]+,24"/)
    },
  )

  it('routes an edge around a service between its ends', () => {
    const svg = draw('service a', 'service b', 'service c', 'a:R --> L:b', 'a:R -[far]-> L:c')
    const [, d] = /data-id="a-c"><path d="([^"]*)"/.exec(svg)!
    // The box is the 48 by 48 square from x = 88 to 136 in the top row, which the longer edge must
    // not enter.
    expect(polylineCrossesBox(parsePathData(d!), 88, 0, 136, 48)).toBe(false)
    // The first edge isn't rerouted.
    expect(svg).toMatch(/data-id="a-b"><path d="M48,24L[\d.]+,24"/)
  })

  it('routes an edge between the bottom sides of two services below all services', () => {
    // The first two edges put the services in the order c, b, a, so the last edge has to pass
    // below b.
    const svg = draw('service a', 'service b', 'service c', 'c:R --> L:b', 'b:R --> L:a', 'a:B --> B:c')
    // The parsed path is a flat list of x and y in turn, so the odd positions are the heights. The
    // icons end at y = 48.
    const heights = parsePathData(/data-id="a-c"><path d="([^"]*)"/.exec(svg)![1]!).filter((_, at) => at % 2)
    expect(Math.min(...heights)).toBeGreaterThanOrEqual(48)
  })

  it('gives a label inside a group the background color of that group', () => {
    const svg = draw('group g', 'service a in g', 'service b in g', 'a:R -[x]- L:b')
    // Looks at the rectangle behind the label, whose fill must contain the tint of the group and
    // not just the page color.
    expect(svg).toMatch(/kiva-edge-label"[^>]*><rect [^>]*fill="color-mix\(in srgb,var\(--_a\) 50%/)
  })

  it('moves a label off an edge that crosses the middle of its line', () => {
    const services = [...'abcdef'].map(id => `service ${id}`)
    // The alignments form two rows of three. The edge from c to d therefore has to cross the
    // vertical line from b to e, which is at x = 112.
    const svg = draw(...services, 'align row a b c', 'align row d e f', 'b:B -- T:e', 'c:B -[x]- T:d')
    expect(svg).toContain('data-id="b-e"><path d="M112,48L112,88"/>')
    // Number turns the full match into NaN, which the empty first place of the pattern skips.
    const [, x, width] = /kiva-edge-label"[^>]*><rect x="([\d.]+)"[^>]* width="([\d.]+)"/
      .exec(svg)!
      .map(Number)
    // The label must lie completely on one side of the crossing line, either to the right or to
    // the left of x = 112.
    expect(x! > 112 || x! + width! < 112).toBe(true)
  })

  it('keeps a label on its line even if only a short segment is free next to a name', () => {
    const svg = draw(
      ...['service a[A wide name]', 'service b[A wide name]', 'service c[A wide name]'],
      ...['align column a b', 'a:R -- L:c', 'b:R -[SQL]- L:c'],
    )
    // The control point of the first curve has the x of the vertical leg, which is where the label
    // has to be centered.
    const [, turn] = /data-id="b-c"><path d="M[\d.,]+L[\d.,]+Q([\d.]+),/.exec(svg)!.map(Number)
    const [, x, width] = /kiva-edge-label"[^>]*><rect x="([\d.]+)"[^>]* width="([\d.]+)"/
      .exec(svg)!
      .map(Number)
    expect(x! + width! / 2).toBeCloseTo(turn!, 1)
  })

  it('keeps edges away from group borders, and writes a group title on top of the edges that cross it', () => {
    const svg = draw(
      'group g[A title that has no room beside the edges]',
      ...['service a', 'service b', 'service c in g', 'service d in g'],
      ...['a:R -- L:b', 'b:B -- T:c', 'a:B -- T:d', 'c:R -- L:d'],
    )
    // The rectangle with a fill opacity is the group, and its y is the upper border. If it isn't
    // found, the value becomes NaN and the comparison below fails.
    const border = Number(/<rect x="[^"]*" y="([^"]*)" [^>]*fill-opacity/.exec(svg)?.[1])
    // The y of each corner's control point is the height of a horizontal leg, so these are the
    // distances between such legs and the border.
    const legs = [...svg.matchAll(/Q[\d.]+,([\d.]+) /g)].map(([, y]) => Math.abs(Number(y) - border))
    // Without this check, an empty list would pass, because Math.min returns Infinity for it.
    expect(legs.length).toBeGreaterThan(0)
    expect(Math.min(...legs)).toBeGreaterThanOrEqual(5)
    expect(svg).toContain('<g class="kiva-cluster-titles"><g class="kiva-cluster-title" data-id="g">')
  })

  it('adds space if an edge would otherwise run along a group title', () => {
    const svg = draw(
      'group g(cloud)[Core]',
      ...['service stock(disk)[Stock] in g', 'service login', 'service web', 'service jobs in g'],
      ...['stock:R --> L:login', 'web:B -- T:stock'],
    )
    const [, left, top, width, height] =
      /<rect x="([^"]*)" y="([^"]*)" width="([^"]*)" height="([^"]*)" fill="var\(--_a\)/
        .exec(svg)!
        .map(Number)
    const lines = [...svg.matchAll(/<g class="kiva-edge"[^>]*><path d="([^"]*)"/g)].map(([, d]) =>
      parsePathData(d!),
    )
    // Makes sure that an edge really enters the group. If none did, the missing title layer would
    // prove nothing.
    const inGroup = lines.filter(line =>
      polylineCrossesBox(line, left!, top!, left! + width!, top! + height!),
    )
    expect(inGroup.length).toBeGreaterThan(0)
    // The quotes matter: they match the class of a single title that was lifted above the edges,
    // but not the class of the layer, which ends in "s".
    expect(svg).not.toContain('"kiva-cluster-title"')
  })

  // The axis is the number of the capture group in the translate pattern: 1 for x and 2 for y. It
  // is the direction in which the edges run.
  it.each([
    ['B', 'T', 2],
    ['T', 'B', 2],
    ['R', 'L', 1],
    ['L', 'R', 1],
  ])('leaves room between services that all use the same databases (%s to %s)', (side, otherSide, axis) => {
    // Combines both services with both databases, which results in the four edges a-c, a-d, b-c
    // and b-d.
    const edges = ['a', 'b'].flatMap(api => ['c', 'd'].map(db => `${api}:${side} --> ${otherSide}:${db}`))
    const svg = draw(...[...'abcd'].map(id => `service ${id}(server)[Orders ${id}]`), ...edges)
    const services = [...svg.matchAll(/kiva-service"[^>]*translate\(([^,]*),([^)]*)/g)].map(at =>
      Number(at[axis]),
    )
    const lines = [...svg.matchAll(/<g class="kiva-edge"[^>]*><path d="([^"]*)"/g)]
    // The axis counts from 1 but the flat path list from 0, so axis - 1 selects the even positions
    // for x and the odd ones for y.
    const positions = lines.flatMap(([, d]) => parsePathData(d!).filter((_, at) => at % 2 === axis - 1))
    expect(lines).toHaveLength(4)
    // An edge around the services would look like the border of a group.
    expect(Math.min(...positions)).toBeGreaterThanOrEqual(Math.min(...services))
    expect(Math.max(...positions)).toBeLessThanOrEqual(Math.max(...services))
  })

  it('has smaller gaps if it would otherwise be too wide', () => {
    const text = textOf('group g[Group]', ...[...'abcd'].map(id => `service ${id}[Service ${id}] in g`))
    const wide = renderDiagram(text)
    // A limit equal to the natural width must not change the drawing at all, and a limit that is
    // smaller by 1 must already make it narrower.
    expect(renderDiagram(text, { maxWidth: wide.width }).svg).toBe(wide.svg)
    expect(renderDiagram(text, { maxWidth: wide.width - 1 }).width).toBeLessThan(wide.width)
  })
})

/**
 * Many pieces are incomplete or start with a line break, so random sequences give both valid
 * statements and broken ones. The quotes, "&" and "<" test the escaping in the SVG.
 */
const PIECES = [
  ...['service a', '(server)', '[A & "b"]', ' in g', '\ngroup g', '\nservice b in g', '\njunction j', '\n'],
  ...['\na:R -- L:b', '\nb{group}:B -[x]-> T:j', '\nj:L <-- R:a{group}', '\nalign row a b', '"', '<', ' '],
]

it.each(seeds(200))('any statements are either rejected or drawn without faults (seed %i)', seed => {
  const text = randomText(seed, 'architecture-beta\n', PIECES)
  // A rejected text passes, since the rule is just that whatever the parser accepts is drawn
  // without faults.
  if (!errorOf(text)) expect(svgFaults(renderDiagram(text).svg)).toEqual([])
})

it.each(seeds(40))('services never overlap, and groups enclose their services (seed %i)', seed => {
  // Unlike the pieces above, these are complete lines about declared services, because modelOf
  // would throw on a broken one.
  const edges = randomText(
    seed,
    '',
    [
      ...['a:R -- L:b', 'b:B --> T:c', 'c:L -[label]- R:d', 'd:T -- T:e', 'e:R -- T:f', 'a:B -- T:f'],
      ...['f:R -- L:g', 'g:L -- B:a', 'b:R -- L:e', 'c:T -- B:h', 'h:R -- L:a'],
    ].map(edge => `${edge}\n`),
  )
  const nodes = ['a', 'b in x', 'c in x', 'd in y', 'e in y', 'f in z', 'g', 'h in z']
  // The group y is inside x, which also tests nested groups. The replacement inserts the title
  // right after the id, so "b in x" becomes "b[Service b] in x".
  const model = modelOf(
    'group x[The first]\ngroup y[Second] in x\ngroup z',
    ...nodes.map(node => `service ${node.replace(/^./, '$&[Service $&]')}`),
    edges,
  )
  // The empty list stands for the alignments. The grid is made here and passed to the layout,
  // because the check below needs its parent indexes.
  const grid = placeArchitectureGrid(
    ...([[...model.nodes.values()], [...model.groups.values()], model.edges, []] as const),
  )
  const layout = layoutArchitecture(model, {}, { measurer: fallbackMeasurer }, false, grid)
  // The layout gives the center of a node for x but its upper edge for y, so only x is shifted by
  // half of the size.
  const boxes = layout.nodes.map(({ x, top, w, h }) => ({
    left: x - w / 2,
    right: x + w / 2,
    top,
    bottom: top + h,
  }))
  boxes.forEach((a, index) => {
    // Each pair is compared once. Boxes that merely touch are allowed, because one free axis with
    // equal edges is enough.
    for (const b of boxes.slice(index + 1))
      expect(a.right <= b.left || b.right <= a.left || a.bottom <= b.top || b.bottom <= a.top).toBe(true)
    // For a service outside of all groups, the lookup finds nothing and the check is skipped. The
    // comparisons are strict, so a group has to leave some space beside and below its services.
    const group = layout.groups[grid.nodeParent[index]!]?.box
    if (group) {
      expect(group.left).toBeLessThan(a.left)
      expect(group.bottom).toBeGreaterThan(a.bottom)
    }
  })
  expect(svgFaults(renderArchitecture(model, {}, { measurer: fallbackMeasurer }).svg)).toEqual([])
})
