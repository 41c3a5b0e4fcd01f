/*
 * Checks class diagrams by drawing short texts and reading facts back from the SVG, with regular
 * expressions or with helpers that list the faults of lines and texts. Where exact boxes and
 * routes matter, a test runs the steps itself: parseClassDiagram, then layoutClassDiagram, then
 * placeRelationEndsAndCardinalities, which needs the finished layout. Drawing and checking share
 * one measurer, so expected sizes and reported faults rest on the same text widths. Random input
 * is made from seeds, so a failing case can be repeated with its number.
 */
import { describe, expect, it } from 'vitest'
import { KivaError } from '../../contract/diagramError.ts'
import type { RenderOptions } from '../../contract/options.ts'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { render } from '../../index.ts'
import { newLayoutLink, newLayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { lineFaults } from '../../testing/lineFaults.ts'
import { findLooseEnds, findOverlaps, type LineEnd } from '../../testing/placement.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { areaOf, readDrawing } from '../../testing/readDrawing.ts'
import { textFaults } from '../../testing/textFaults.ts'
import { layoutClassDiagram } from './layoutClassDiagram.ts'
import { packClassComponents } from './packClassComponents.ts'
import { parseClassDiagram } from './parseClassDiagram.ts'
import { placeRelationEndsAndCardinalities } from './relationEnds.ts'
import { drawRelationMarker } from './relationMarkers.ts'

const OPTIONS = { measurer: fallbackMeasurer }
/**
 * Adds the header line, so tests pass statements only. The given options are spread last and can
 * therefore replace the measurer.
 */
const renderLines = (lines: string | string[], options: RenderOptions = {}) =>
  render(`classDiagram\n${[lines].flat().join('\n')}`, { ...OPTIONS, ...options })
const svgOf = (...lines: string[]) => renderLines(lines).svg

// The tip lies at (10,0) and the shape reaches back against the x direction: 12 for the triangle,
// from 10 to -2, and 16 for the diamonds, from 10 to -6. Composition and aggregation share an
// outline and differ in the fill.
it.each([
  ['extension', 'M10,0L-2,6L-2,-6Z', ''],
  ['composition', 'M10,0L2,5L-6,0L2,-5Z', ' fill="F"'],
  ['aggregation', 'M10,0L2,5L-6,0L2,-5Z', ''],
])('draws the marker for %s', (marker, d, fill) => {
  expect(drawRelationMarker(marker, 10, 0, 1, 0, 'F')).toBe(
    `<path class="kiva-marker" d="${d}" stroke-linejoin="round"${fill}/>`,
  )
})

describe('a class', () => {
  // Reads width and height of the first class in the SVG. They stay strings, which is why the
  // expected sizes are quoted.
  const sizeOf = (svg: string) =>
    /kiva-class"[^>]*><rect [^>]*width="([\d.]+)" height="([\d.]+)"/.exec(svg)!.slice(1)

  it('has space for its name and two compartments, unless empty compartments are hidden', () => {
    expect(sizeOf(svgOf('class A'))).toEqual(['64', '60'])
    const hiding = { config: { class: { hideEmptyMembersBox: true } } }
    // Hiding the empty compartments saves 20 of the height, from 60 to 40. A single member brings
    // its compartment back, which leads to 83 in the next check.
    expect(sizeOf(renderLines('class A', hiding).svg)).toEqual(['64', '40'])
    expect(sizeOf(renderLines('class A\nA : x', hiding).svg)).toEqual(['64', '83'])
    // Three cardinalities on one side of A need a height of 2 * (line height + 8) + 24, which is
    // more than the 40 of a class without compartments. A therefore grows, and its title has to
    // take up the new height without a divider appearing.
    const level = ['direction LR', ...[...'BCD'].map(end => `A "1" --> "*" ${end}`)]
    expect(renderLines(level, hiding).svg).not.toContain('kiva-divider')
  })

  it('is wide enough for its members in the font size that the user set', () => {
    const [width] = sizeOf(svgOf('class A', 'A : count', 'style A fill:red,font-size:28px'))
    // The member is wider than the name "A", so it decides the width. The 24 is the space beside
    // the text.
    expect(Number(width)).toBeCloseTo(fallbackMeasurer.width('count', 28, 0) + 24)
  })

  it('shows stereotypes and generic types, and marks static and abstract members', () => {
    const svg = svgOf('class List~T~ {', '<<interface>>', 'int count$', 'get(i) T*', '}')
    expect(svg).toContain('>«interface»</text>')
    expect(svg).toContain('List&lt;T&gt;</tspan>')
    // The "$" becomes an underline and the "*" becomes italics, and neither character may remain
    // in the text. The return type moves behind a colon.
    expect(svg).toMatch(/kiva-attribute kiva-static"[^>]* style="text-decoration:underline">int count</)
    expect(svg).toMatch(/kiva-method kiva-abstract"[^>]* font-style="italic">get\(i\) : T</)
  })

  it("has stereotypes that are readable on the user's fill, even if the user also set a text color", () => {
    const svg = svgOf('class A {', '<<interface>>', '}', 'style A fill:#123,color:#fff')
    // The color for text on dark fills has to win over the user's #fff here.
    expect(svg).toMatch(/kiva-annotation"[^>]* fill="var\(--kiva-fg-on-dark/)
  })

  it('can be a link if the host allows links', () => {
    // Class A is linked twice, the first time before its declaration. That must still give a
    // single entry in links.
    const lines = [
      'link A "https://example.com" "Read <it>" _top',
      'class A',
      'link A "https://example.com" _top',
    ]
    const { svg, links } = renderLines(lines)
    expect(links).toEqual([{ id: 'A', href: 'https://example.com', internal: false }])
    expect(svg).toMatch(
      /class="kiva-node kiva-class clickable" data-id="A"[^>]*><a href="[^"]*" target="_top"/,
    )
    expect(renderLines(lines, { links: false }).links).toEqual([])
    // The address must not show up in the SVG in any form, so the test searches the whole text and
    // not just the href attributes.
    expect(svgOf('class A', 'click A href "javascript:alert(1)"')).not.toContain('javascript')
  })
})

describe('a class diagram', () => {
  it('is empty if it contains no classes', () => {
    const { svg, width, height } = renderLines('direction LR')
    expect([width, height]).toEqual([16, 16])
    expect(svg).toMatch(/><g class="kiva-nodes"><\/g><\/svg>$/)
  })

  it('has dashed, dotted or solid lines, depending on their meaning', () => {
    // The note has its own numbering, so "A --> C" is relation 2 although it is the third
    // statement. Writing "A~T~" in the note still leads to class A.
    const svg = svgOf('A ..|> B', 'note for A~T~ "x"', 'A --> C')
    expect(svg).toMatch(/kiva-relation" data-id="id_A_B_1"><path d="[^"]*" stroke-dasharray="6 4"/)
    expect(svg).toMatch(/kiva-note-edge" data-id="edgeNote0"><path d="[^"]*" stroke-dasharray="2 4"/)
    expect(svg).toMatch(/data-id="id_A_C_2"><path d="[^"]*"\/>/)
  })

  it('nests namespaces, or shows them next to each other with their full paths', () => {
    // Collects the titles in drawing order. A is named by the path only, so it has a box in the
    // nested view and none in the flat one.
    const titles = (config: object) =>
      [
        ...renderLines('namespace A.B {\nclass C\n}', { config: { class: config } }).svg.matchAll(
          /kiva-cluster-label"[^>]*>([^<]*)/g,
        ),
      ].map(([, title]) => title)
    expect(titles({})).toEqual(['A', 'B'])
    expect(titles({ hierarchicalNamespaces: false })).toEqual(['A.B'])
  })

  it('places self-relations where no other relations start', () => {
    // The translation is the center of the class, and the rect's x and y are offsets from it, so x
    // - left is the right border and y - top the bottom one.
    const box = /data-id="A" transform="translate\(([\d.]+),([\d.]+)\)"><rect x="(\S+)" y="(\S+)"/
    const loop = /data-id="id_A_A_1"><path d="M([\d.]+),([\d.]+)C/
    const [x, y, left, top] = box.exec(svgOf('A -- A', 'A --> B'))!.slice(1).map(Number) as [
      number,
      number,
      number,
      number,
    ]
    // "A --> B" leaves at the bottom in a vertical layout, so the loop starts on the right border,
    // 8 above the center.
    expect(loop.exec(svgOf('A -- A', 'A --> B'))!.slice(1).map(Number)).toEqual([x - left, y - 8])
    // In a horizontal layout the other relation leaves on the right, so the loop moves to the
    // bottom border, 8 left of the center.
    const level = svgOf('direction LR', 'A -- A', 'A --> B')
    const [x1, y1] = box.exec(level)!.slice(1).map(Number) as [number, number]
    expect(loop.exec(level)!.slice(1).map(Number)).toEqual([x1 - 8, y1 - top])
  })

  it('uses several rows or another direction if it is too wide', () => {
    const lines = Array.from({ length: 12 }, (_, i) => `class Separate${i}`)
    expect(renderLines(lines).width).toBeGreaterThan(1000)
    expect(renderLines(lines, { maxWidth: 400 }).width).toBeLessThanOrEqual(400)
    // Eleven relations join the twelve classes into one chain. It can't be split into rows, so a
    // different direction is what makes it narrow enough, and without autoDirection it stays too
    // wide.
    const chain = ['direction LR', ...lines.slice(1).map((_, i) => `Separate${i} --> Separate${i + 1}`)]
    expect(renderLines(chain, { maxWidth: 400 }).width).toBeLessThan(400)
    expect(renderLines(chain, { maxWidth: 400, autoDirection: false }).width).toBeGreaterThan(400)
  })

  it('keeps connected classes together when they are arranged in rows', () => {
    // The three boxes are 40 wide and 20 high, with centers at x = 20, 120 and 220. Giving the
    // last one the second as its parent makes those two a group that spans 100 to 240.
    const nodes = [0, 100, 200].map(x => ({ ...newLayoutNode(40, 20), x: x + 20, y: 10 }))
    nodes[2]!.parent = 1
    // The first box and the group would need 40 + 10 + 140 = 190, more than 140. The group
    // therefore moves left by 100 into a second row, whose center is at 20 + 10 + 10 = 40, and the
    // height becomes 20 + 10 + 20 = 50.
    expect(packClassComponents(nodes, [], 140, 10)).toEqual({ width: 140, height: 50 })
    expect(nodes.map(({ x, y }) => [x, y])).toEqual([
      [20, 10],
      [20, 40],
      [120, 40],
    ])
    // The link joins everything into one group, so there is nothing to arrange, however small the
    // width is.
    expect(packClassComponents(nodes, [newLayoutLink(0, 1)], 10, 10)).toBeUndefined()
  })
})

/** Returns random classes, some of them in namespaces, with relations between random pairs. */
function randomClassDiagram(random: () => number): string {
  // The upper limit is excluded, so the result can be used as a list index.
  const randomBelow = (max: number) => Math.floor(random() * max)
  const pick = <T>(list: readonly T[]) => list[randomBelow(list.length)]!
  const count = 2 + randomBelow(10)
  const lines = [`direction ${pick(['TB', 'BT', 'LR', 'RL'])}`]
  for (let i = 0; i < count; i++) {
    const body = random() < 0.4 ? ` {\n+member${i}\n+method(${'x'.repeat(randomBelow(20))})\n}` : ''
    const text = `class C${i}${body}`
    // There are just three namespace names, so several classes can share one and a namespace can
    // be opened repeatedly.
    lines.push(random() < 0.4 ? `namespace N${randomBelow(3)} {\n${text}\n}` : text)
  }
  // Both ends are drawn independently, which also yields self-relations, duplicates and pairs in
  // both directions.
  for (let i = randomBelow(3 * count); i > 0; i--) {
    const [from, to] = [randomBelow(count), randomBelow(count)]
    const ends = () => (random() < 0.4 ? ` "${pick(['1', '0..*', 'many of them'])}" ` : ' ')
    const label = random() < 0.3 ? ` : ${'label '.repeat(1 + randomBelow(5))}` : ''
    lines.push(`C${from}${ends()}${pick(['-->', '<|--', '*--', '..>', '--'])}${ends()}C${to}${label}`)
  }
  if (random() < 0.5) lines.push(`note for C${randomBelow(count)} "a note"`)
  return lines.join('\n')
}

it.each(seeds(60))('boxes never overlap, and lines end at their boxes (seed %i)', seed => {
  const text = randomClassDiagram(randomFrom(seed))
  const model = parseClassDiagram(`classDiagram\n${text}\n`, {}, undefined)
  const layout = layoutClassDiagram(model, {}, OPTIONS, { topDown: false, compact: false })
  // This step has to run before the checks, because they are about the final ends of the
  // relations.
  placeRelationEndsAndCardinalities(layout)
  const { nodes, edges } = layout
  expect(findOverlaps(nodes)).toEqual([])
  // Self-relations are left out. The route is a flat list: its first two entries are the start,
  // and the third and second from the end are the end point.
  const ends = edges
    .filter(({ loopIndex }) => loopIndex < 0)
    .flatMap(({ link: { src, dst, route } }): LineEnd[] => [
      [nodes[src]!, route[0]!, route[1]!],
      [nodes[dst]!, route.at(-3)!, route.at(-2)!],
    ])
  expect(findLooseEnds(ends)).toEqual([])
})

it.each(seeds(3))('any text results in a drawing or a KivaError (seed %i)', seed => {
  const random = randomFrom(seed)
  const tokens = [
    'A',
    'B',
    '类',
    '~T~',
    ' "1" ',
    ' : x',
    '()',
    '<<x>>',
    '[',
    ']',
    '"',
    '`',
    '.',
    '\n',
    ' ',
    '{',
    '}',
  ]
  const starts = [
    'class A',
    'class B {',
    'namespace N',
    'note "x"',
    'note for A "y"',
    'style A fill:red',
    'A --> B',
  ]
  const lines = [
    'classDef x fill:red',
    'cssClass "A" x',
    'link A "x"',
    'direction LR',
    'A ()-- B',
    'A *..o A',
  ]
  // The extra line breaks make 5 of the 34 pieces a line break, so that more statements are
  // finished before the next one starts.
  const pieces = [...tokens, ...starts, ...lines, '\n', '\n', '\n', '\n']
  for (let round = 0; round < 700; round++) {
    // The length is cut to a whole number from 0 to 24, so empty diagrams occur as well.
    const parts = Array.from({ length: random() * 25 }, () => pieces[Math.floor(random() * pieces.length)])
    // Joining without a separator makes pieces run into each other, such as "class AB", while line
    // breaks keep them as separate statements.
    const text = parts.join(random() < 0.5 ? '' : '\n')
    try {
      renderLines(text)
    } catch (error) {
      // A KivaError is an accepted result. Other errors are thrown again with the text in the
      // message, so that the input can be tried on its own.
      if (!(error instanceof KivaError)) throw new Error(JSON.stringify(text), { cause: error })
    }
  }
})

it('a style that hundreds of classes share is resolved only once', () => {
  const classes = Array.from({ length: 500 }, (_, at) => `class C${at}:::x`).join('\n')
  // Together with "fill:blue", the class definition has 2001 declarations. Resolving them for each
  // of the 500 classes would handle about a million.
  const styles = 'fill:red,'.repeat(2000)
  const plain = cpuTime(() => renderLines(classes))
  // The limit is relative to the same classes without the definition, so it scales with the speed
  // of the machine. The constant absorbs the noise of short runs.
  expect(cpuTime(() => renderLines(`${classes}\nclassDef x ${styles}fill:blue`))).toBeLessThan(
    1.5 * plain + 200,
  )
})

it('a class is large enough to keep the markers of its relations apart', () => {
  // Add and Mul are related to Expr in both directions, so their four relations and the one of Num
  // may all end on the same side of Expr.
  const kinds = ['Num', 'Add', 'Mul']
  const svg = svgOf(
    ...kinds.map(kind => `Expr <|-- ${kind}`),
    ...kinds.slice(1).map(kind => `${kind} --> "2" Expr`),
  )
  // Here the height has to grow. Five relations without cardinalities need 4 * 14 + 24 = 80, while
  // a class with two empty compartments is 60 high.
  const level = svgOf('direction LR', ...[...'ABCDE'].map(kind => `Expr <|-- ${kind}`))
  for (const drawing of [svg, level])
    expect(lineFaults(drawing, fallbackMeasurer).join()).not.toContain('shared end')
})

it('a relation never runs through the diamond next to it', () => {
  // The two compositions run in opposite directions, so at both classes a diamond sits right
  // beside the plain end of the other relation.
  const svg = svgOf('Order <--> Payment', 'Order --* Shipment', 'Shipment --* Order')
  expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
})

it('the marker of a self-relation never touches other self-relations of the class', () => {
  // Loops are on the right side in one direction and at the bottom in the other, so the spacing is
  // checked along both axes.
  for (const direction of ['TB', 'LR']) {
    const svg = svgOf(`direction ${direction}`, 'Node o-- Node : children', 'Node --> Node : parent')
    expect(lineFaults(svg, fallbackMeasurer)).toEqual([])
  }
})

it('relations stay straight if their ends already have enough space', () => {
  const user = ['class User {', 'String id', 'String emailAddress', '}']
  const svg = svgOf(...user, 'User "1" *-- "1..3" Address : lives at', 'User o-- Role')
  // In this top-down drawing, a line whose points span a width of 0 is exactly vertical.
  const widths = readDrawing(svg, fallbackMeasurer).lines.map(({ points }) => {
    const { left, right } = areaOf(points)
    return right - left
  })
  expect(widths).toEqual([0, 0])
})

it('each further self-relation runs around the previous ones, regardless of their markers', () => {
  const { lines } = readDrawing(svgOf('Node *-- Node : children', 'Node --> Node : parent'), fallbackMeasurer)
  // The inner loop carries the diamond and the outer one an arrow. The order of their right
  // borders must follow the order of the statements and not the size of the markers.
  const [inner, outer] = lines.map(({ points }) => areaOf(points).right)
  expect(outer! - inner!).toBeGreaterThan(4)
})

it('cardinalities and labels of several self-relations never overlap', () => {
  for (const direction of ['TB', 'LR']) {
    const loops = 'A "1" --> "0..1" A : next\nA "1" --> "0..1" A : previous'
    const model = parseClassDiagram(`classDiagram\ndirection ${direction}\n${loops}\n`, {}, undefined)
    const layout = layoutClassDiagram(model, {}, OPTIONS, { topDown: false, compact: false })
    // Brings cardinalities into the same form as the labels below, a center with a size, so that
    // one comparison serves both.
    const labels = placeRelationEndsAndCardinalities(layout).map(({ text, x, y }) => ({
      x,
      y,
      w: text.width,
      h: text.height,
    }))
    const names = layout.edges.map(({ link }) => ({
      x: link.labelX,
      y: link.labelY,
      w: link.labelW,
      h: link.labelH,
    }))
    for (const texts of [labels, names])
      texts.forEach((a, index) => {
        // Two boxes are apart if their centers are further from each other than half the sum of
        // their sizes, on at least one axis. Both sides are doubled to avoid halves, and 0.01
        // allows for rounding when boxes touch.
        for (const b of texts.slice(index + 1))
          expect(
            Math.abs(a.x - b.x) * 2 > a.w + b.w - 0.01 || Math.abs(a.y - b.y) * 2 > a.h + b.h - 0.01,
          ).toBe(true)
      })
  }
})

// The first entry of a row completes the test name, and the others are the statements of the
// diagram.
it.each([
  [
    'at the edge of the drawing',
    'A "1..*" -- "0..1 primary" Order',
    'A <|-- "*" Product',
    'Order "1" -- Product',
  ],
  [
    'of relations that end next to each other',
    'direction LR',
    'Cart "*" <|-- "1" User',
    'Item "1" --> "1" User',
    'Item "*" --> "1" Cart',
    'Item "1" --> "*" Cart',
    'User "*" --> "many" Item',
    'Cart "*" --> "*" Cart',
  ],
  ['at both ends of a short relation', 'direction LR', 'Teacher "exactly one" --> "zero or more" Student'],
  [
    'next to labels',
    'direction LR',
    'Cart "1" --> "zero or more" Order : has',
    'Order "*" <|-- "1 owner" Cart : has',
  ],
  [
    'of neighbors',
    'Company --> "zero or more currently active persons" Person',
    'Company --> "zero or more currently active offices" Office',
    'Company --> "zero or more currently active students" Student',
    'Company --> "zero or more currently active suppliers" Supplier',
  ],
  [
    'of self-relations',
    'Doc --> Page',
    'Doc --> Author',
    'Page "0..1 previously published version" --> "1" Page',
  ],
])('cardinalities %s are readable', (_, ...lines) => {
  expect(textFaults(svgOf(...lines), fallbackMeasurer)).toEqual([])
})
