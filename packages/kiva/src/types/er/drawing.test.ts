/*
 * Checks how entity relationship diagrams are drawn, at several levels. Some tests match exact
 * pieces of the SVG from `render`, others inspect the positions that `layoutEr` returns, and the
 * markers are drawn on their own. Where a test needs the ends of a line, `relationshipPath`
 * computes them from an edge and its whole layout. Random diagrams are checked for overlaps and
 * loose ends, random text just for unexpected kinds of errors. Expected sizes depend on the
 * fallback measurer, which all drawings and layouts here share.
 */
import { describe, expect, it } from 'vitest'
import { KivaError } from '../../contract/diagramError.ts'
import type { RenderOptions } from '../../contract/options.ts'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { render } from '../../index.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { lineFaults } from '../../testing/lineFaults.ts'
import { findLooseEnds, findOverlaps, type LineEnd } from '../../testing/placement.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { drawErMarker } from './erMarkers.ts'
import { parseErDiagram } from './parseErDiagram.ts'
import { relationshipPath } from './relationshipPaths.ts'
import { layoutEr } from './renderEr.ts'

const OPTIONS = { measurer: fallbackMeasurer }
/**
 * `options` come last, so a test can add settings such as `maxWidth` to the shared measurer.
 */
const renderLines = (lines: string[], options: RenderOptions = {}) =>
  render(`erDiagram\n${lines.join('\n')}`, { ...OPTIONS, ...options })
const svgOf = (...lines: string[]) => renderLines(lines).svg
/**
 * Calls the parser and the layout directly, both with an empty configuration, so that tests can
 * compare numbers instead of searching the SVG.
 */
const layoutOf = (...lines: string[]) =>
  layoutEr(parseErDiagram(`erDiagram\n${lines.join('\n')}\n`, {}, undefined), {}, OPTIONS, false)

describe('an entity', () => {
  it('is a box with its name if it has no attributes', () => {
    const { svg, width, height } = renderLines(['A'])
    // The box is 96 by 48, and the drawing adds 8 on each side. The center of the box is therefore
    // at (8 + 48, 8 + 24), which is the (56,32) in the SVG below.
    expect([width, height]).toEqual([96 + 16, 24 + 24 + 16])
    expect(svg).toContain(
      '<g class="kiva-node kiva-entity" data-id="A" transform="translate(56,32)"><rect x="-48" y="-24" width="96" height="48" fill="var(--_s)" stroke="var(--_b)" style="rx:var(--_r)"/><text class="kiva-label"',
    )
    expect(svg).not.toContain('kiva-er-')
  })

  it("distributes the space below a wide name over the columns that aren't empty", () => {
    // The cells of a row are type, name, keys and comment. A has no comments and B has no keys, so
    // a different column is empty in each table.
    const { nodes } = layoutOf(
      '"A name that is much wider than the table" { int a PK',
      'int b }',
      'B { int a "x" }',
    )
    // `columns` holds the position where each column starts, and `widths` the widest text in it.
    // The start of the next column minus both is the free space after the text.
    const [wide, narrow] = nodes.map(({ rows, columns, w }) => {
      const widths = [0, 1, 2, 3].map(at => Math.max(...rows.map(({ cells }) => cells[at]!.width)))
      return { columns, widths, w }
    }) as [
      { columns: number[]; widths: number[]; w: number },
      { columns: number[]; widths: number[]; w: number },
    ]
    const gaps = [0, 1].map(at => wide.columns[at + 1]! - wide.columns[at]! - wide.widths[at]!)
    expect(gaps[0]).toBeCloseTo(gaps[1]!)
    expect(gaps[0]).toBeGreaterThan(20)
    // The last column also gets its share, but the empty column after it doesn't.
    expect(wide.w - 12 - wide.columns[2]! - wide.widths[2]!).toBeCloseTo(gaps[0]! - 16)
    // B has no keys, so that column takes no space and the comments start at the same position.
    expect(narrow.columns[2]).toBe(narrow.columns[3])
  })

  it('shows types, keys and comments in striped rows', () => {
    const svg = svgOf('A {', 'List~int~ a PK, FK "x & <y>"', 'int b', 'int c', '}')
    expect(svg).toMatch(/<text class="kiva-er-type" fill="var\(--_m\)"[^>]*>List&lt;int&gt;</)
    expect(svg).toMatch(/<text class="kiva-er-keys" font-size="12" fill="var\(--_m\)"[^>]*>PK, FK</)
    // Takes just the content of the group of stripes, so that the rectangle of the entity itself
    // isn't counted below.
    const stripes = /<g class="kiva-er-stripes" fill="var\(--_bg\)">(.*?)<\/g>/.exec(svg)![1]!
    expect(stripes.match(/<rect /g)).toHaveLength(3)
    const filled = svgOf('A { int b }', 'style A fill:#fff')
    expect(filled).toContain('<g class="kiva-er-stripes" fill="var(--kiva-fg-on-dark,#fff)" opacity="0.6">')
    // The user's white text is hard to read on this color, so the stripes darken it.
    expect(svgOf('A { int b }', 'style A fill:#f60,color:white')).toContain(
      '<g class="kiva-er-stripes" fill="var(--kiva-fg-on-light,#1f1f1f)"',
    )
  })

  it('can be an internal link of the host', () => {
    // The alias of A becomes the address of its link, while B has no alias and uses its name. The
    // SVG gives the `javascript:` address no `href`, just `data-href`, but the list for the host
    // contains it unchanged.
    const lines = ['A["javascript:x"]:::internal-link', 'B:::internal-link']
    const { svg, links } = renderLines(lines)
    expect(links).toEqual([
      { id: 'A', href: 'javascript:x', internal: true },
      { id: 'B', href: 'B', internal: true },
    ])
    expect(svg).toContain('<a class="internal-link" data-href="javascript:x">')
    expect(svg).toContain('<a class="internal-link" href="B" rel="noopener" data-href="B">')
    expect(renderLines(lines, { links: false }).links).toEqual([])
  })
})

it.each([
  ['only_one', '<path class="kiva-marker" d="M94,-5L94,5M90,-5L90,5"/>'],
  [
    'zero_or_one',
    '<path class="kiva-marker" d="M94,-5L94,5"/><circle class="kiva-marker" cx="86.5" cy="0" r="3.5" fill="var(--_bg)"/>',
  ],
  ['one_or_more', '<path class="kiva-marker" d="M100,-6L90,0L100,6M86.5,-5L86.5,5"/>'],
  [
    'zero_or_more',
    '<path class="kiva-marker" d="M100,-6L90,0L100,6"/><circle class="kiva-marker" cx="86" cy="0" r="3.5" fill="var(--_bg)"/>',
  ],
  ['md_parent', '<path class="kiva-marker" d="M100,0L94,4L88,0L94,-4Z" fill="var(--_bg)"/>'],
  ['none', ''],
])('draws the marker %s', (kind, svg) => {
  // The line meets the box at (100, 0), and the box is to the right, so a distance from the box is
  // subtracted from x: a bar at 6 has x = 94, and a circle at 13.5 has its center at 86.5. An
  // unknown kind such as "none" draws nothing.
  expect(drawErMarker(kind, 100, 0, 1, 0)).toBe(svg)
})

describe('a relationship', () => {
  it('is dashed if it is non-identifying', () => {
    // The expected id consists of both entity ids and the index of the relationship. A is entity
    // 0, B is entity 1, and the solid line is relationship 0.
    const svg = svgOf('A ||--o{ B : x', 'A ||..o{ B : y')
    expect(svg).toMatch(
      /<g class="kiva-edge kiva-er-identifying" data-id="id_entity-A-0_entity-B-1_0"><path d="[^"]*"\/>/,
    )
    expect(svg).toMatch(
      /<g class="kiva-edge kiva-er-non-identifying"[^>]*><path d="[^"]*" stroke-dasharray="4 3"\/>/,
    )
  })

  it('of an entity with itself is on its right, or below it if the diagram is horizontal', () => {
    for (const [direction, side] of [
      ['TB', 'w'],
      ['LR', 'h'],
    ] as const) {
      const layout = layoutOf(
        `direction ${direction}`,
        ...Array.from({ length: 5 }, () => 'A ||--o{ A : again'),
      )
      const { box, ...size } = layout.nodes[0]!
      const places = layout.edges.map(edge => relationshipPath(edge, layout)!)
      // `out` is the axis that points away from the box, and `along` is the one parallel to the
      // side where the loops start.
      const [out, along] = side === 'w' ? (['x', 'y'] as const) : (['y', 'x'] as const)
      // `box` contains the center, so half the size leads to the right or bottom side.
      for (const path of places) expect(path[`s${out}`]).toBe(box[out] + size[side] / 2)
      const feet = places.flatMap(path => [path[`s${along}`], path[`e${along}`]])
      // The feet are listed as start and end of one loop after the other. If they are already
      // sorted, no loop encloses or crosses another. The copy is needed because `sort` changes its
      // array.
      expect(feet).toEqual([...feet].sort((a, b) => a - b))
    }
  })

  it('of a group with itself has enough space in the drawing', () => {
    const layout = layoutOf('subgraph G', 'A', 'end', 'G ||--|| G : "a long label"')
    const { box } = layout.nodes[0]!
    expect(layout.width).toBeGreaterThan(box.x + box.w / 2 + layout.edges[0]!.label.width + 45)
  })
})

it('relationships of a group are separate from those of the entities inside it', () => {
  const { edges } = layoutOf('subgraph G', 'A', 'end', 'A ||--|{ B : contains', 'G ||--|| C : feeds')
  const [within, from] = edges.map(({ link: { route } }) => route)
  // A route has three numbers per point, starting with x and y. This finds the point where the
  // inner relationship is at the height at which that of the group starts; the number before it is
  // its x. If there is no such point, the difference below is NaN and the test fails.
  const crossing = within!.findIndex((y, at) => at % 3 === 1 && y === from![1])
  expect(Math.abs(within![crossing - 1]! - from![0]!)).toBeGreaterThan(12)
})

it('a relationship that runs far sideways is horizontal there, so that it crosses others clearly', () => {
  const shop = ['Customer Order', 'Customer Address', 'Order Item', 'Product Item', 'Category Product']
  const more = ['Order Payment', 'Order Address', 'Customer Review', 'Product Review']
  const crossing = ['Customer Item', 'Order Review']
  const { edges } = layoutOf(
    ...[...shop, ...more, ...crossing].map(pair => `${pair.replace(' ', ' ||--o{ ')} : has`),
  )
  const slopes = edges.flatMap(({ link: { route } }) =>
    route.flatMap((x, at) => {
      // Skips numbers that aren't an x, the last point, which has no successor, and pieces that
      // run less than 100 sideways. For the others, the difference in height is collected.
      if (at % 3 > 0 || at + 3 >= route.length || Math.abs(route[at + 3]! - x) < 100) return []
      return [Math.abs(route[at + 4]! - route[at + 1]!)]
    }),
  )
  // Without this check, the test would pass if no piece were long enough, because the maximum of
  // an empty list is -Infinity.
  expect(slopes.length).toBeGreaterThan(0)
  expect(Math.max(...slopes)).toBeLessThan(1)
})

it('in a small diagram, relationships that cross between two rows have enough height there', () => {
  const pairs = ['Post Comment', 'User Post', 'Post Like', 'User Comment', 'User Like']
  const { edges } = layoutOf(...pairs.map(pair => `${pair.replace(' ', ' ||--o{ ')} : has`))
  // These are the relationships "Post Like" and "User Comment".
  for (const { link } of edges.slice(2, 4)) {
    // The last six numbers are the last two points. A line that runs 200 sideways between them
    // must descend by more than 80, because 200 / 80 is 2.5.
    const [x, y, , nextX, nextY] = link.route.slice(-6)
    expect(Math.abs(nextX! - x!) / (nextY! - y!)).toBeLessThan(2.5)
  }
})

it('an entity with attributes is drawn in a group of the same name, and has the relationships', () => {
  // Groups come first, so node 0 is the group A and node 1 the entity A. The entity has attributes
  // and therefore gets the relationship from C, although that is declared outside the group. A
  // parent of -1 means that a node is in no group.
  const { nodes, edges } = layoutOf(
    'subgraph A',
    'A { int id }',
    'A ||--|{ B : has',
    'end',
    'C ||--|| A : owns',
  )
  expect(nodes.map(({ node, box }) => [node.label, node.isGroup, box.parent])).toEqual([
    ['A', true, -1],
    ['A', false, 0],
    ['B', false, 0],
    ['C', false, -1],
  ])
  expect(edges.map(({ link }) => [link.src, link.dst])).toEqual([
    [1, 2],
    [3, 1],
  ])
})

it('draws groups that contain themselves or each other', () => {
  const loops = Array.from({ length: 300 }, (_, at) => `N${at} ||--|| N${at} : x`)
  // A name stays in the first group that claims it: group A takes A and B, which leaves C for
  // group B. Group A would then be its own parent, which `erToGraph` treats as having none, and
  // group B lies inside it.
  const lines = ['subgraph A', 'A', 'B', ...loops, 'end', 'subgraph B', 'A', 'C', 'end']
  expect(cpuTime(() => svgOf(...lines))).toBeLessThan(2000)
  expect(svgOf(...lines)).toMatch(/data-id="A".*data-id="C"/)
})

it('a diagram that is too wide changes its direction', () => {
  const lines = ['direction LR', ...Array.from({ length: 6 }, (_, at) => `E${at} ||--|| E${at + 1} : x`)]
  const fullWidth = renderLines(lines).width
  expect(fullWidth).toBeGreaterThan(640)
  // The chain of seven entities doesn't fit into 500 and is drawn downwards, which makes it
  // narrow. A limit of 700 leaves it as it is.
  expect(renderLines(lines, { maxWidth: 500 }).width).toBeLessThan(200)
  expect(renderLines(lines, { maxWidth: 700 }).width).toBe(fullWidth)
})

/**
 * Takes all its choices from `random`, so a seed reproduces its diagram. There are 2 to 11
 * entities, about half of them with 1 to 6 attributes and a quarter in a group of their own.
 */
function randomErDiagram(random: () => number): string[] {
  const randomBelow = (max: number) => Math.floor(random() * max)
  const pick = <T>(list: readonly T[]) => list[randomBelow(list.length)]!
  const count = 2 + randomBelow(10)
  const lines = [`direction ${pick(['TB', 'BT', 'LR', 'RL'])}`]
  for (let at = 0; at < count; at++) {
    const entity = `E${at}${random() < 0.5 ? ` { ${'int a PK "x"\n'.repeat(1 + randomBelow(6))} }` : ''}`
    lines.push(
      random() < 0.25 ? `subgraph G${at}\ndirection ${pick(['TB', 'LR'])}\n${entity}\nI${at}\nend` : entity,
    )
  }
  // Up to 3 * count - 1 relationships, so 0 to 5 for two entities. Both ends are chosen
  // independently, which also produces loops and repeated pairs.
  for (let at = randomBelow(3 * count); at > 0; at--)
    lines.push(
      `E${randomBelow(count)} ${pick(['||--o{', '}|..|{', 'o|--||'])} E${randomBelow(count)} : "${'label '.repeat(randomBelow(4))}"`,
    )
  return lines
}

it.each(seeds(60))('entities never overlap, and lines end at their entities (seed %i)', seed => {
  const layout = layoutOf(...randomErDiagram(randomFrom(seed)))
  const { nodes, edges } = layout
  expect(findOverlaps(nodes)).toEqual([])
  // Each relationship contributes two ends: its start must touch the source node, and its end the
  // target node.
  const ends = edges.flatMap((relationship): LineEnd[] => {
    const { sx, sy, ex, ey } = relationshipPath(relationship, layout)!
    const { src, dst } = relationship.link
    return [
      [nodes[src]!, sx, sy],
      [nodes[dst]!, ex, ey],
    ]
  })
  expect(findLooseEnds(ends)).toEqual([])
})

it.each(seeds(3))('any text results in a drawing or a KivaError (seed %i)', seed => {
  const random = randomFrom(seed)
  const pieces = [
    ...['A', 'B', '订单', ' ||--o{ ', ' : x', ':::x', '1', '{', '}', '"', '\n', '\n', '\n', ' ', '["x"]'],
    ...[
      'A ||--|| B : x\n',
      'B }o..o{ B : "y"\n',
      'subgraph A\n',
      'subgraph B\n',
      'end\n',
      'A { int b PK }\n',
    ],
    ...[
      'class A x\n',
      'classDef x fill:red\n',
      'style B fill:#000\n',
      'direction LR\n',
      '`',
      '~',
      '__proto__',
    ],
  ]
  for (let round = 0; round < 700; round++) {
    // `Array.from` rounds the length down, so there are 0 to 24 pieces. Joined without a
    // separator, they can merge into new words; joined by line breaks, each starts its own line.
    const parts = Array.from({ length: random() * 25 }, () => pieces[Math.floor(random() * pieces.length)]!)
    const text = parts.join(random() < 0.5 ? '' : '\n')
    try {
      renderLines([text])
    } catch (error) {
      // A KivaError is a valid answer to malformed text. Other errors are thrown again with the
      // text as JSON, which keeps its line breaks and quotes visible.
      if (!(error instanceof KivaError)) throw new Error(JSON.stringify(text), { cause: error })
    }
  }
})

it('relationships of an entity with itself never touch its other relationships, even if the diagram changes its direction', () => {
  const text = ['A ||--o{ A : "parent of"', 'A ||--o{ B : has', 'B ||--o{ C : has'].join('\n')
  const { svg, width, height } = render(`erDiagram\ndirection LR\n${text}`, {
    measurer: fallbackMeasurer,
    maxWidth: 300,
  })
  // Confirms that the limit of 300 has turned the diagram, since the next check is about the
  // changed direction.
  expect(height).toBeGreaterThan(width)
  expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
})
