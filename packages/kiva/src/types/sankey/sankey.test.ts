/*
 * Checks Sankey diagrams from the raw rows to the finished SVG: cleanup of blanks, parsed links,
 * error messages, layout and drawing. The layout tests call `layoutSankey` directly with a fixed
 * area, while the drawing tests read coordinates and colors back from the SVG with regular
 * expressions, so they also depend on the order of its attributes. Tests with random input use
 * numbered seeds, and put the seed or the text in the failure message so that a failing case can
 * be repeated.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { type KivaError, parse } from '../../index.ts'
import { mapOffsetThroughEdits } from '../../reading/edits.ts'
import { parsePathData } from '../../svg/polyline.ts'
import { agentDiagram } from '../../testing/agentDiagrams.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { layoutSankey } from './layoutSankey.ts'
import { normalizeCsvText } from './normalizeCsvText.ts'
import type { SankeyModel } from './sankeyModel.ts'
import { stringHash } from './stringHash.ts'

/**
 * Adds the header, so that the cases below consist of rows only.
 */
const modelOf = (rows: string) => parse(`sankey\n${rows}`) as unknown as SankeyModel
const formatLinks = ({ links }: SankeyModel) =>
  links.map(({ source, target, value }) => `${source.id}>${target.id} ${value}`).join('; ')

it('removes invisible characters from the rows, and maps positions back to the original text', () => {
  // Covers each kind of blank: the spaces before ", c" stay because they form an empty first
  // field, and those before "e" stay because they are quoted. Blank lines go in both places, even
  // within the quotes.
  const text = ' \n a , b\t \r\n \n\n  , c  \n"d ""\n\n  e" \n\n'
  const edits: [number, number, number][][] = []
  const rows = normalizeCsvText(text, edits as never)
  expect(rows).toBe('a , b\n  , c\n"d ""\n  e"')
  // A line break in the result can replace a whole run of characters, so it has no single
  // counterpart to compare. The index from `entries` counts code points, which equals the string
  // offset here because the text is ASCII.
  for (const [at, char] of [...rows].entries())
    if (char !== '\n') expect(text[mapOffsetThroughEdits(edits[0]!, at)], `${at}`).toBe(char)
})

// Shows how lenient the values are. "1,200.5" has groups of three digits, so its comma is dropped,
// but "1,20" doesn't and is read as 1. "0x10" is read up to the "x", which gives 0. The unit of a
// zero isn't compared, and "100 guests" has no unit because a space follows the digits. In "
// ,b,-3" the kept spaces are the text token that makes an empty name possible.
it.each([
  ['Solar , Grid , 12 kg\n\n \n灯塔,Grid,1e3  ', 'Solar>Grid 12; 灯塔>Grid 1000'],
  ['"a, b","say ""so""\n\nnow",.5', 'a, b>say "so"\nnow 0.5'],
  ['  ,b,-3\na,b,0x10', '>b -3; a>b 0'],
  ['a,b,"1,200.5"\nb,c,"1,20"', 'a>b 1200.5; b>c 1'],
  ['a,b,1.2M\nb,c,0.8M', 'a>b 1.2; b>c 0.8'],
  ['a,b,0\nb,c,5k\nb,d,0', 'a>b 0; b>c 5; b>d 0'],
  ['a,b,100 guests\nb,c,50\nb,d,50%', 'a>b 100; b>c 50; b>d 50'],
  ['__proto__,constructor,1', '__proto__>constructor 1'],
])('reads %j as %j', (rows, expected) => {
  expect(formatLinks(modelOf(rows))).toBe(expected)
})

// A tab within a field ends the text token, and an empty token of the same kind follows, which is
// why these messages name a text kind. A number without a unit letter counts as a unit of its own,
// so 900 and "1k" can't be mixed.
it.each([
  ['sankey', "Expecting 'NEWLINE', got 'EOF'"],
  ['sankey a,b,1', "Expecting 'NEWLINE', got 'NON_ESCAPED_TEXT'"],
  ['sankey\na\tb,c,1', "Expecting 'COMMA', 'NEWLINE', 'EOF', got 'NON_ESCAPED_TEXT'"],
  ['sankey\n"a\tb",c,1', "Expecting 'DQUOTE', got 'ESCAPED_TEXT'"],
  ['sankey\n"",c,1', "Expecting 'ESCAPED_TEXT', got 'DQUOTE'"],
  ['sankey\na,c,1\t2', "Expecting 'NEWLINE', 'EOF', got 'NON_ESCAPED_TEXT'"],
  ['sankey\na,b,1,2', "Expecting 'NEWLINE', 'EOF', got 'COMMA'"],
  ['sankey\na,b', "Expecting 'COMMA', 'NEWLINE', 'EOF', got 'EOF'"],
  ['sankey\na,b,abc', 'Expecting a number'],
  ['sankey\na,b,1.2M\na,c,800k', 'Expecting a number in the same unit as the first one'],
  ['sankey\na,b,900\na,c,1k', 'Expecting a number in the same unit as the first one'],
  ['sankey\na,b,1.2亿\na,c,800万', 'Expecting a number in the same unit as the first one'],
  ['sankey\na,&#1;,1', 'Invalid XML character in node name'],
  ['sankey\na,b,1\nc,c,1', 'Sankey diagrams cannot have circular links, and "c" is part of one.'],
  ['sankey\nx,a,1\na,b,1\nb,a,2', 'Sankey diagrams cannot have circular links, and "a" is part of one.'],
])('rejects %j', (text, message) => {
  expect(errorOf(text)?.message).toContain(message)
})

it('reports the position of an error in the original text', () => {
  const { line, column } = errorOf('sankey\n\n\n  a,b,1\n\n  c,d,x') as KivaError
  expect([line, column]).toEqual([6, 7])
})

/** Returns the y coordinate of a line at `x`. The line is a list of alternating x and y coordinates. */
function yAt(line: readonly number[], x: number): number {
  for (let index = 0; index + 3 < line.length; index += 2) {
    const [x1, y1, x2, y2] = line.slice(index, index + 4) as [number, number, number, number]
    if (x1 !== x2 && (x - x1) * (x - x2) <= 0) return y1 + ((y2 - y1) * (x - x1)) / (x2 - x1)
  }
  // Comparisons with NaN are false, so a line that doesn't reach `x` never counts as hiding a
  // band.
  return Number.NaN
}

describe('the drawing of a Sankey diagram', () => {
  const area = {
    width: 600,
    height: 400,
    nodeWidth: 10,
    nodePadding: 12,
    // A constant height keeps the layout independent of font sizes, which `renderSankey` would
    // otherwise derive from the number of nodes per column.
    labelHeightFor: () => 16,
    alignment: 'justify',
  }
  const layout = (rows: string, changes = {}) =>
    layoutSankey(modelOf(rows), { ...area, ...changes } as Parameters<typeof layoutSankey>[1])

  it('outlines names that overlap the node of another name', () => {
    // With `maxWidth` set, the drawing can't widen to make room for the long name, so the name
    // keeps its outline. Without it, wider attempts are allowed and no outline is needed.
    const text = 'sankey\nTokens,Files,9\nFiles,src/features/chat/ChatScreen.tsx,9'
    const { svg } = renderDiagram(text, { maxWidth: 300 })
    expect(svg).toMatch(/stroke="var\(--_bg\)"[^>]*>src\/features/)
    expect(renderDiagram(text).svg).not.toContain('stroke="var(--_bg)"')
  })

  it('uses the full height for a single flow', () => {
    const { nodes, flows } = layout('Solar,Grid,5')
    // The second node starts at 590, which is the width of 600 minus the node width of 10.
    expect(nodes.map(({ x, y, height }) => [x, y, height])).toEqual([
      [0, 0, 400],
      [590, 0, 400],
    ])
    expect(flows[0]!.thickness).toBe(400)
  })

  // The layers are listed in the order a, b, c, d, e. Only d, which has no outgoing flow, and e,
  // which has no incoming flow, have a choice: "justify" moves d to the last column, "right" also
  // moves e next to its target, and "center" moves only e.
  it.each([
    ['justify', [0, 1, 2, 2, 0]],
    ['left', [0, 1, 2, 1, 0]],
    ['right', [0, 1, 2, 2, 1]],
    ['center', [0, 1, 2, 1, 1]],
  ])('supports the node alignment "%s"', (alignment, layers) => {
    const { nodes } = layout('a,b,1\nb,c,1\na,d,1\ne,c,1', { alignment })
    expect(nodes.map(node => node.layer)).toEqual(layers)
  })

  it('keeps nodes apart and within the height, and bands within their nodes', () => {
    for (const seed of seeds(60)) {
      const random = randomFrom(seed)
      const below = (limit: number) => Math.floor(random() * limit)
      const rows = Array.from({ length: 5 + below(30) }, () => {
        const from = below(15)
        // Each target has a higher number than its source, so the random rows can't form a circle.
        // Values go from 0 to 24.75 and include zero.
        return `n${from},n${from + 1 + below(5)},${below(100) / 4}`
      })
      const { nodes, flows } = layout(rows.join('\n'))
      for (const node of nodes) {
        // The small tolerance in these checks allows for rounding errors in floating-point sums.
        expect(node.y, `seed ${seed}`).toBeGreaterThan(-1e-6)
        expect(node.y + node.height, `seed ${seed}`).toBeLessThan(400 + 1e-6)
        for (const other of nodes)
          if (other.layer === node.layer && other.index < node.index)
            expect(
              Math.abs(other.y + other.height / 2 - node.y - node.height / 2),
              `seed ${seed}`,
            ).toBeGreaterThan((other.height + node.height) / 2)
      }
      // `offset` is the middle of the band within its node, so half of the thickness is added to
      // get its lower edge.
      for (const { source, target, thickness } of flows)
        for (const { offset, node } of [source, target])
          expect(offset + thickness / 2, `seed ${seed}`).toBeLessThan(node.height + 1e-6)
    }
  })

  it('never draws a band behind an unrelated node', () => {
    let passing = 0
    for (const seed of seeds(60)) {
      const { svg } = renderDiagram(agentDiagram('sankey', seed, 30))
      const nodes = Array.from(svg.matchAll(/<rect class="kiva-sankey-node"[^>]*>/g), ([tag]) => ({
        id: /data-id="([^"]*)"/.exec(tag)![1]!,
        box: ['x', 'y', 'width', 'height'].map(name =>
          Number(new RegExp(` ${name}="([^"]*)"`).exec(tag)![1]),
        ),
      }))
      for (const [, from, to, path] of svg.matchAll(/data-id="([^"]*)-&gt;([^"]*)" d="([^"]*)"/g)) {
        const points = parsePathData(path!)
        // The path contains one edge of the band from left to right, and then the other edge from right to left.
        const [topEdge, bottomEdge] = [points.slice(0, points.length / 2), points.slice(points.length / 2)]
        for (const { id, box } of nodes) {
          const [x, y, width, height] = box as [number, number, number, number]
          const middle = x + width / 2
          // Only nodes strictly between the ends of the band matter, and its own two nodes are
          // left out because it has to touch them.
          if (id === from || id === to || middle < topEdge[0]! || middle > topEdge.at(-2)!) continue
          passing++
          // Both edges are compared at the middle of the node, and an overlap of up to 1 is
          // tolerated. For a node from 100 to 150, the band counts as hidden if it starts above
          // 149 and ends below 101.
          const isHidden = yAt(topEdge, middle) < y + height - 1 && yAt(bottomEdge, middle) > y + 1
          expect(isHidden, `seed ${seed}: ${from} to ${to} behind ${id}`).toBe(false)
        }
      }
    }
    // Ensures that the check above ran often enough, because it would also succeed if no band
    // passed a node.
    expect(passing).toBeGreaterThan(100)
  })

  it('leaves enough space for nodes if many bands pass their column', () => {
    // The 80 equal rows stay separate flows, and each passes the four columns between a and f.
    // Full gaps of 12 between 80 bands would take 948, more than the height of 400, so the gaps
    // have to shrink for anything to keep a positive height.
    const chain = ['a,b,40', 'b,c,40', 'c,d,40', 'd,e,40', 'e,f,40', 'g,b,40', 'h,c,40', 'd,i,40']
    const { nodes, flows } = layout([...chain, ...Array.from({ length: 80 }, () => 'a,f,1')].join('\n'))
    expect(flows.at(-1)!.waypoints).toHaveLength(4)
    for (const { height, y } of [...nodes, ...flows.flatMap(flow => flow.waypoints)]) {
      expect(height).toBeGreaterThan(0)
      expect(y + height).toBeLessThan(400 + 1e-6)
    }
  })

  const draw = (sankey = {}, options = {}, rows = 'a,R&D,5\nb,R&D,1.239') =>
    renderDiagram(`sankey\n${rows}`, { config: { sankey }, ...options }).svg

  it('shows values with the configured prefix and suffix', () => {
    // The sum 6.239 is rounded to 6.24, and the suffix 3 is appended as text, which gives
    // "$6.243".
    expect(draw({ prefix: '$', suffix: 3 })).toContain(
      '>R&amp;D <tspan class="kiva-sankey-value" fill-opacity="0.75">$6.243<',
    )
    expect(draw()).toContain('<title>b → R&amp;D: 1.24</title>')
    expect(draw({}, {}, 'a,b,0.00234')).toContain('<title>a → b: 0.0023</title>')
    expect(draw({ showValues: false })).not.toContain('tspan')
  })

  it('uses the configured colors, and ignores invalid ones', () => {
    const fills = (svg: string) =>
      [...svg.matchAll(/kiva-sankey-link.*?(fill="[^"]*"(?: style="[^"]*")?)/g)].map(([, fill]) => fill)
    const series = (slot: number) =>
      expect.stringMatching(new RegExp(`^fill="var\\(--kiva-series-${slot},[^"]*"$`))
    // Colors follow the order in which nodes are first named: a is 1, R&D is 2 and b is 3. Bands
    // take the color of their source here, and both share that of R&D with "target".
    expect(fills(draw())).toEqual([series(1), series(3)])
    expect(fills(draw({ linkColor: 'target' }))).toEqual([series(2), series(2)])
    expect(fills(draw({ linkColor: '#ff0000' }))[0]).toMatch(/ style="fill:#ff0000;"$/)
    const coloredSvg = draw({ nodeColors: { a: 'navy', b: 'url(x)', __proto__: 'red' } })
    expect(coloredSvg.match(/style="fill:[^"]*"/g)).toEqual(['style="fill:navy;"', 'style="fill:navy;"'])
  })

  it('has gradients only if the caller sets a valid id prefix', () => {
    const svg = draw({}, { idPrefix: 'd1' }, 'a,b,1\na,b,2\na,c,2')
    const ids = [...svg.matchAll(/fill="url\(#(d1-sankey-\w+)\) /g)].map(([, id]) => id)
    // Three bands need only two gradients, because both bands from a to b use the same one.
    expect([ids.length, new Set(ids).size, svg.match(/<linearGradient /g)!.length]).toEqual([3, 2, 2])
    expect(draw({}, { idPrefix: 'a b' })).not.toContain('linearGradient')
    expect(stringHash('abc')).toBe('7aigaz3772q3')
  })

  it('becomes wider if names would overlap, unless the diagram or the caller sets a width', () => {
    const rows = Array.from({ length: 7 }, (_, at) => `The lighthouse ${at},The lighthouse ${at + 1},5`)
    const chain = `sankey\n${rows.join('\n')}`
    // The widest attempt is 2.25 times the default width of 600, so 1350, and the padding adds 16.
    // With a width set by the diagram or the caller, the result stays at 600 plus 16.
    expect(renderDiagram(chain).width).toBe(1366)
    expect(renderDiagram(chain, { config: { sankey: { width: 600 } } }).width).toBe(616)
    expect(renderDiagram(chain, { maxWidth: 700 }).width).toBe(616)
  })

  it("places names where they don't overlap other nodes", () => {
    const rows = [
      'Visitors,Sign-up page,1000',
      'Sign-up page,Left,620',
      'Sign-up page,Account made,380',
      'Account made,Paired a phone,240',
      'Account made,Never came back,140',
      'Paired a phone,Active after a week,180',
      'Paired a phone,Gone,60',
      'Active after a week,Pays,45',
      'Active after a week,Free,135',
    ]
    const { svg } = renderDiagram(`sankey\n${rows.join('\n')}`)
    const bars = [
      ...svg.matchAll(/data-id="([^"]*)" x="([\d.]+)" y="([\d.]+)" width="10" height="([\d.]+)"/g),
    ]
    // An outlined label has more attributes after `text-anchor` and doesn't match, so finding ten
    // names also shows that none needed an outline.
    const names = [
      ...svg.matchAll(
        /"kiva-label" data-id="([^"]*)"><text x="([\d.]+)" y="([\d.]+)" text-anchor="(\w+)">([^<]*)<[^>]*>(\d+)/g,
      ),
    ]
    expect([bars.length, names.length]).toEqual([10, 10])
    for (const [, name, x, y, anchor, text, value] of names) {
      // The captured text ends with the space before the value, so joining them gives the line as
      // drawn.
      const width = fallbackMeasurer.width(`${text}${value}`, 14, 0)
      const left = anchor === 'start' ? Number(x) : Number(x) - width
      // `y` is the baseline, so a name takes up roughly the 10 units above it. Its own node is
      // left out.
      const struck = bars.filter(
        ([, id, barX, top, height]) =>
          id !== name && +barX! > left && +barX! < left + width && +top! < +y! && +top! + +height! > +y! - 10,
      )
      expect(
        struck.map(([, id]) => id),
        name,
      ).toEqual([])
    }
  })

  it('becomes narrower if the available width is small', () => {
    const rows = 'sankey\na,b,1'
    expect(renderDiagram(rows, { maxWidth: 300 }).width).toBe(300)
    // The diagram stops shrinking at a width of 160, and the padding adds 16, so it can exceed the
    // available width.
    expect(renderDiagram(rows, { maxWidth: 20 }).width).toBe(176)
  })

  it('supports values whose sum is too large for a JavaScript number', () => {
    // Each value is just below 1e308 and finite, so the parser accepts it, but the sum of two is
    // Infinity.
    const huge = '9'.repeat(308)
    expect(svgFaults(draw({}, {}, `a,b,${huge}\nc,b,${huge}\nb,d,1\ne,f,0\ng,f,-3`))).toEqual([])
  })

  it('is valid SVG for every random text that the parser accepts', () => {
    const pieces = ['a,b,1\n', 'b,c,2\n', 'd,c,0.1\n', '"e ""f""",c,3\n', 'a', ',', '4', '"', '\n', ' ', '\t']
    // The complete rows are listed twice, so they make up 8 of 15 entries and more of the texts
    // can be parsed.
    for (const seed of seeds(300)) {
      const text = randomText(seed, 'sankey\n', [...pieces.slice(0, 4), ...pieces], 8)
      if (!errorOf(text)) expect(svgFaults(renderDiagram(text).svg), text).toEqual([])
    }
  })
})
