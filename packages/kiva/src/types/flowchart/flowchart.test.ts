/*
 * Checks flowcharts at several depths: the tokens of a text, the model parsed from it, the
 * finished SVG, and the time that long texts take. The helpers `modelOf` and `svgOf` put
 * `flowchart TD` before the given lines, while tests that need another direction or special
 * options write the whole text themselves. Many drawing tests search the SVG string with patterns,
 * so they depend on class names and on the order of attributes. Nearly all of them pass
 * `fallbackMeasurer`, which makes text widths predictable. The last tests feed in random pieces
 * and very long texts, to catch unexpected errors and slow scanning.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { KivaError, parse, render } from '../../index.ts'
import { polylineCrossesBox } from '../../svg/polyline.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { readDrawing } from '../../testing/readDrawing.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { FlowchartModel } from './flowchartModel.ts'
import { flowchartToGraph } from './flowGraph.ts'
import { lexFlowchart } from './lexFlowchart.ts'
import { destructLink } from './parseFlowchartLink.ts'

const modelOf = (...lines: string[]) =>
  parse(['flowchart TD', ...lines].join('\n')) as unknown as FlowchartModel
/**
 * Reduces the outcome of parsing to one comparable value. Messages with "Expecting" carry the
 * useful part in their last line, the others in their first. An error of another class is returned
 * as it is, so it can't equal an expected string and the test shows it.
 */
const messageOf = (text: string) => {
  try {
    parse(text)
  } catch (error) {
    return error instanceof KivaError
      ? error.message.split('\n').at(error.message.includes('Expecting') ? -1 : 0)
      : error
  }
  return 'fine'
}
const svgOf = (...lines: string[]) =>
  render(['flowchart TD', ...lines].join('\n'), { measurer: fallbackMeasurer }).svg

describe('the lexer', () => {
  // Several cases differ only by context. `direction LR` is a statement on its own, but plain text
  // inside quotes, and `endpoint` isn't cut after `end`. The letter `o` belongs to the link in
  // `o--o`, whereas in `x-->o` both letters are nodes. A character that fits no token gives
  // INVALID, after which nothing more is read.
  it.each([
    ['A --> B', 'NODE_STRING:A LINK: -->  NODE_STRING:B'],
    ['A-- text -->B', 'NODE_STRING:A START_LINK:--  EDGE_TEXT:text LINK: --> NODE_STRING:B'],
    ['A -->|x| B', 'NODE_STRING:A LINK: --> PIPE:| TEXT:x PIPE:| SPACE:  NODE_STRING:B'],
    ['A e1@--> B', 'NODE_STRING:A SPACE:  LINK_ID:e1@ LINK:-->  NODE_STRING:B'],
    ['A@{ shape: rect }', 'NODE_STRING:A SHAPE_DATA: SHAPE_DATA: shape: rect '],
    ['A["direction LR"]', 'NODE_STRING:A SQS:[ STR:direction LR SQE:]'],
    ['direction LR; A', 'direction_lr:direction LR; SPACE:  NODE_STRING:A'],
    ['direction LR; %% a', 'direction_lr:direction LR; %% a'],
    ['A[direction TBD]', 'NODE_STRING:A SQS:[ TEXT:direction TBD SQE:]'],
    ['A[f(x) y]', 'NODE_STRING:A SQS:[ TEXT:f PS:( TEXT:x PE:) TEXT: y SQE:]'],
    ['A -. step 1.2 .-> B', 'NODE_STRING:A START_LINK: -.  EDGE_TEXT:step 1 INVALID:'],
    ['endpoint o--o x', 'NODE_STRING:endpoint LINK: o--o  NODE_STRING:x'],
    [
      'A-->B; x-->o',
      'NODE_STRING:A LINK:--> NODE_STRING:B SEMI:; SPACE:  NODE_STRING:x LINK:--> NODE_STRING:o',
    ],
    ['A=B', 'NODE_STRING:A INVALID:'],
  ])('splits %s into the right tokens', (text, expected) => {
    const { kinds, texts } = lexFlowchart(text)
    // The end markers are dropped, so that the expected strings hold only what comes from the
    // text.
    const tokens = kinds.map((kind, i) => `${kind}:${texts[i]}`).filter(each => !/^(?:EOF|\$end):/.test(each))
    expect(tokens.join(' ')).toBe(expected)
  })
})

// The length counts what goes beyond the shortest link: `-->` has 1, and the two dots of `-..->`
// give 2. An `x` at the start without its partner at the end is counted as part of the line, so
// `x-->` has 2. Two ends that contradict each other, such as `x--` and `--o`, make the link
// invalid and leave it without a length.
it.each([
  ['-->', undefined, 'arrow_point normal 1'],
  ['---', undefined, 'arrow_open normal 1'],
  ['<==>', undefined, 'double_arrow_point thick 1'],
  ['-..->', undefined, 'arrow_point dotted 2'],
  ['~~~~', undefined, 'arrow_open invisible 2'],
  ['x-->', undefined, 'arrow_point normal 2'],
  ['-->', '<--', 'double_arrow_point normal 1'],
  ['.->', '-.', 'arrow_point dotted 1'],
  ['--o', 'x--', 'INVALID INVALID undefined'],
])('link %s after the opening %s is parsed as %s', (link, opening, expected) => {
  const { type, stroke, length } = destructLink(link, opening)
  expect(`${type} ${stroke} ${length}`).toBe(expected)
})

describe('the parser', () => {
  it('connects vertices, and gives each link between the same two vertices its own id', () => {
    const { edges, nodes } = modelOf('A & B --> C', 'A --> C', 'A e1@--> C', 'A e1@--> B')
    // The first repeated link from A to C gets the number 2, so 1 is skipped. The id `e1` can be
    // used once; the second link that asks for it falls back to a generated id.
    expect(edges.map(({ id }) => id)).toEqual(['L_A_C_0', 'L_B_C_0', 'L_A_C_2', 'e1', 'L_A_B_0'])
    expect([...nodes.keys()]).toEqual(['A', 'B', 'C'])
  })

  it('determines shapes by brackets, and the type of a label by its quotes', () => {
    const shapes = ['[x]', '(x)', '((x))', '{x}', '{{x}}', '[/x/]', '[/x\\]', '>x]', '[(x)]', '(-x-)']
    // Backticks within the quotes make the label markdown, and they are removed from the text,
    // while the asterisks stay.
    const { nodes } = modelOf(...shapes.map((shape, i) => `n${i}${shape}`), 'q["`*a*`"]:::big')
    expect([...nodes.values()].map(({ type }) => type)).toEqual([
      ...['square', 'round', 'circle', 'diamond', 'hexagon', 'lean_right', 'trapezoid', 'odd'],
      ...['cylinder', 'ellipse', 'square'],
    ])
    expect(nodes.get('q')).toMatchObject({ text: '*a*', labelType: 'markdown', classes: ['big'] })
  })

  it('adds each vertex only to the first subgraph that ends', () => {
    const { subgraphs } = modelOf(
      'subgraph O [Outer]',
      'direction LR',
      'subgraph I',
      'A --> B',
      'end',
      'A --> C',
      'end',
      'subgraph My group',
      'end',
    )
    // Groups are listed in the order in which they end, so the inner one comes first. It claims A
    // and B, which leaves C and the group itself for `O`, although A is used there again. "My
    // group" contains a space and can't be an id, so it becomes the title, and the id is made from
    // the number of groups before it, here 2.
    expect(subgraphs).toMatchObject([
      { id: 'I', nodes: ['B', 'A'] },
      { id: 'O', title: 'Outer', dir: 'LR', nodes: ['I', 'C'] },
      { id: 'subGraph2', title: 'My group' },
    ])
  })

  it('applies styles, classes and links', () => {
    const model = modelOf(
      'A --> B',
      'classDef c color:red,fill:blue',
      'class A c',
      'style B fill:#f9f,stroke:#333',
      'linkStyle 0 stroke:red',
      'click A "javascript:x" "tip" _blank',
      'A@{ shape: lean-r, w: 12 }',
    )
    // A `javascript:` address is replaced by `about:blank`, and the click adds the class
    // `clickable` after the user's own class. The shape data comes last and replaces the type that
    // the plain `A` had.
    expect(model.nodes.get('A')).toMatchObject({
      classes: ['c', 'clickable'],
      link: 'about:blank',
      linkTarget: '_blank',
      type: 'lean-r',
      assetWidth: 12,
    })
    expect(model.tooltips.get('A')).toBe('tip')
    // A link style without a fill gets `fill:none` added, since SVG would otherwise fill the area
    // under a curved path.
    expect(model.edges[0]!.style).toEqual(['stroke:red', 'fill:none'])
    expect(model.nodes.get('B')!.styles).toEqual(['fill:#f9f', 'stroke:#333'])
  })

  it('applies styles to several nodes, or to one with a comma in its name', () => {
    // `C,D` exists as a node, so the whole name is matched. There is no node `A,B`, so that list
    // is split at the comma.
    const { nodes } = modelOf('A --> B', 'C,D --> A', 'style A,B fill:#f00', 'style C,D fill:#0f0')
    expect([...nodes.values()].map(({ id, styles }) => [id, ...styles])).toEqual([
      ['A', 'fill:#f00'],
      ['B', 'fill:#f00'],
      ['C,D', 'fill:#0f0'],
    ])
  })

  // The upper limit in the last message is the number of edges minus one, so a chart without edges
  // reports -1. Line numbers in messages start at 1 and include the header line.
  it.each([
    ['graph LR A-->B', "Expecting 'NEWLINE', 'SPACE', got 'NODE_STRING'"],
    ['graph TD\nA --> end', "Expecting 'NODE_STRING', got 'end'"],
    ['graph TD\nsubgraph S\nA', "Expecting 'end', got '$end'"],
    ['graph TD\nA-->B\nC=D', 'Lexical error on line 3. Unrecognized text.'],
    ['graph TD\nA@{ shape: Rect }', 'No such shape: Rect. Shape names should be lowercase.'],
    ['graph TD\nA@{ shape: circle }   \nB', 'fine'],
    [
      'graph TD\nlinkStyle 3 stroke:red',
      'The index 3 for linkStyle is out of bounds. Valid indices for linkStyle are between 0 and -1. (Help: Ensure that the index is within the range of existing edges.)',
    ],
  ])('parsing %j reports: %s', (text, message) => expect(messageOf(text)).toBe(message))
})

describe('the drawing', () => {
  it('has the arrowheads and line styles from the text', () => {
    expect(svgOf('A --- B').match(/kiva-marker/g)).toBeNull()
    expect(svgOf('A <--> B').match(/kiva-marker/g)).toHaveLength(2)
    expect(svgOf('A ==> B')).toContain('stroke-width="2.5"')
    // The closing quote in the pattern matters: without it, the class of the edge's label would
    // match too.
    expect(svgOf('A ~~~|x| B')).not.toContain('kiva-edge"')
  })

  it('shows a collapsed group instead of its contents', () => {
    const svg = svgOf('subgraph S', 'A --> B', 'end', 'S@{ view: collapsed }', 'A --> C')
    expect(svg).toContain('kiva-shape-collapsedGroup')
    expect(svg).not.toContain('data-id="A"')
    // The link from A to B disappears together with the contents of the group, which leaves one
    // edge for `A --> C`.
    expect(svg.match(/class="kiva-edge"/g)).toHaveLength(1)
  })

  // A bare `Backend` inside the group refers to the group itself. With a text or a shape of its
  // own it becomes a separate node that keeps the id, and the group is renamed to "Backend
  // (group)" so that the two stay distinct.
  it.each([
    ['Backend', 'Backend', ['B']],
    ['Backend[Node.js server]', 'Backend (group)', ['Backend', 'B']],
    ['Backend@{ shape: cyl }', 'Backend (group)', ['Backend', 'B']],
  ])('draws %s in the group "Backend" as a node only if it has its own text or shape', (node, group, ids) => {
    const svg = svgOf('A --> Backend', 'subgraph Backend', `${node} --> B`, 'end')
    const idsOf = (kind: string) =>
      [...svg.matchAll(new RegExp(`class="kiva-${kind}(?: [^"]*)?" data-id="([^"]*)"`, 'g'))].map(
        ([, id]) => id,
      )
    expect(idsOf('cluster')).toEqual([group])
    expect(idsOf('node')).toEqual(['A', ...ids])
  })

  it('draws a node inside an inner group, even if the outer group has the same id', () => {
    const { nodes } = flowchartToGraph(
      modelOf('subgraph Cloud', 'subgraph Services', 'API --> Cloud[Cloud API]', 'end', 'end'),
    )
    // The inner group points to its parent by the new name "Cloud (group)". With the old id,
    // `Services` would have the node `Cloud` as its parent, and that node lies inside `Services`.
    expect(nodes.map(({ label, parentId }) => [label, parentId])).toEqual([
      ['Cloud', undefined],
      ['Services', 'Cloud (group)'],
      ['API', 'Services'],
      ['Cloud API', 'Services'],
    ])
  })

  it('draws a group on top of an outer group that ends earlier in the text', () => {
    const svg = svgOf(
      'subgraph Web',
      'UI --> Auth',
      'end',
      'subgraph Auth',
      'Tokens',
      'end',
      'style Web fill:#ff0',
    )
    // SVG paints later elements over earlier ones. The link in `Web` makes `Auth` a member of it,
    // so the yellow fill of `Web` would hide `Auth` if it came second.
    expect(svg.indexOf('data-id="Web"')).toBeLessThan(svg.indexOf('data-id="Auth"'))
  })

  it.each([
    ['TD', ' "loop with words"'],
    ['LR', ' "loop with words"'],
  ])('places the loop of an open group at its border and inside the drawing (%s)', (direction, label) => {
    const text = `flowchart ${direction}\nsubgraph S\nA\nend\nS --${label} --> S`
    const { svg, width, height } = render(text, { measurer: fallbackMeasurer })
    const numbers = (pattern: RegExp) =>
      pattern.exec(svg)!.slice(1).map(Number) as [number, number, number, number]
    const [left, top, w, h] = numbers(
      /kiva-cluster"[^>]*><rect x="(\S+)" y="(\S+)" width="(\S+)" height="(\S+)"/,
    )
    const [x, y] = numbers(/data-id="L_S_S_0"><path d="M([\d.]+),([\d.]+)C/)
    // The loop starts at the right border if the chart runs down, and at the bottom border if it
    // runs sideways. Precision 1 allows a difference below 0.05, which covers rounded coordinates.
    expect(direction === 'TD' ? x : y).toBeCloseTo(direction === 'TD' ? left + w : top + h, 1)
    const [labelX, labelY, labelW, labelH] = numbers(
      /kiva-edge-label"[^>]*><rect x="(\S+)" y="(\S+)" width="(\S+)" height="(\S+)"/,
    )
    expect(labelX + labelW).toBeLessThanOrEqual(width)
    expect(labelY + labelH).toBeLessThanOrEqual(height)
  })

  it.each(['TD', 'LR'])('has space for the loop of an open group next to other nodes (%s)', direction => {
    const text = `flowchart ${direction}\nsubgraph A\nx\nend\nS --> A\nS --> B[Store results]\nA -->|retry 3 times| A`
    const { items, labels } = readDrawing(render(text, { measurer: fallbackMeasurer }).svg, fallbackMeasurer)
    const { left, top, right, bottom } = labels[0]!.plate
    // The comparisons are strict, so an item that merely touches the edge of the label isn't
    // counted as covered.
    const covered = items.filter(
      ({ area }) => area.left < right && area.right > left && area.top < bottom && area.bottom > top,
    )
    expect(covered).toEqual([])
  })

  it.each(['TD', 'LR'])('has no empty space on the side of a group without loops (%s)', direction => {
    const groupPosition = (loop: string) => {
      const text = `flowchart ${direction}\nsubgraph A\nx\nend\n${loop}`
      // The pattern stops after x and y, so the group may grow through its loop, but its top left
      // corner has to stay in place.
      return /<rect x="\S+" y="\S+"/.exec(render(text, { measurer: fallbackMeasurer }).svg)?.[0]
    }
    expect(groupPosition('A -->|retry| A')).toBe(groupPosition(''))
  })

  it.each([
    { FE: 'api', BE: 'w;pg', links: 'api --> w;api --> pg;FE --> BE;BE --> FE' },
    // The links between the nodes cross.
    { FE: 'list;form', BE: 'api;db;log', links: 'FE --> BE;form --> api;api --> list' },
  ])("doesn't draw links between groups on top of links between their nodes: $links", ({ FE, BE, links }) => {
    const svg = svgOf('subgraph FE', FE, 'end', 'subgraph BE', BE, 'end', links)
    const { lines } = readDrawing(svg, fallbackMeasurer)
    // A link counts as covered if a different link runs through the box of its first arrowhead.
    // Comparing the marker objects by identity skips the link itself, whose line naturally ends
    // there.
    const covered = lines.filter(({ markers: [marker] }) =>
      lines.some(
        ({ markers, points }) =>
          markers[0] !== marker &&
          polylineCrossesBox(points, marker!.left, marker!.top, marker!.right, marker!.bottom),
      ),
    )
    expect(covered.map(({ id }) => id)).toEqual([])
  })

  // Without an `icons` option the icon of C can't be found, so C becomes a rectangle labelled with
  // its id. With one, the picture stands alone and "C" is no longer written. The blank label of A
  // never falls back to its id.
  it("keeps blank labels blank, and shows a box with the id if a picture can't be displayed", () => {
    const lines = ['A[" "] --> B', 'A --> C', 'C@{ icon: "fa:cog" }', 'B --> C']
    const labels = (svg: string) => [...svg.matchAll(/kiva-label"[^>]*>([^<]*)/g)].map(([, text]) => text)
    expect(labels(svgOf(...lines))).toEqual(['B', 'C'])
    expect(svgOf(...lines)).toMatch(/data-id="C"[^>]*><rect /)
    const text = ['flowchart TD', ...lines].join('\n')
    expect(labels(render(text, { icons: () => '<path d="M0,0H9"/>' }).svg)).toEqual(['B'])
  })

  it('keeps the class of a group that an edge refers to later', () => {
    const svg = svgOf('subgraph S', 'A', 'end', 'class S blue', 'classDef blue fill:#cce', 'B --> S')
    expect(svg).toMatch(/kiva-cluster blue" data-id="S"><rect [^>]*fill:#cce/)
  })

  // The node has no fill of its own, so its text color has to follow the dark group behind it.
  it('has readable text in nodes without a box on a filled group', () => {
    const svg = svgOf('subgraph G', 'A@{ shape: text, label: "plain" }', 'end', 'style G fill:#123')
    expect(svg).toMatch(/kiva-label" fill="var\(--kiva-fg-on-dark[^>]*>(?:<tspan[^>]*>)?plain/)
  })

  it('only uses light text on the dark fill for which the user chose it', () => {
    const nodes = [
      'A@{ shape: text, label: "plain" }',
      'B@{ img: "https://x.test/y.png", label: "store" }',
      'C[box]',
    ]
    const svg = svgOf(...nodes, 'classDef dark fill:#123,color:#fff', 'class A,B,C dark')
    const white = [...svg.matchAll(/<text [^>]*fill:#fff[^>]*>(?:<tspan[^>]*>)?(\w+)/g)].map(
      ([, text]) => text,
    )
    // The class reaches all three nodes, but only the text of C lies on its dark fill. White text
    // for A and B would stand directly on the page, where it could be invisible.
    expect(white).toEqual(['box'])
  })

  it('has readable text in transparent nodes on a filled group', () => {
    const inner = ['subgraph I [Inner]', 'A -->|next| B', 'end']
    const styles = ['style G fill:#123', 'style I fill:none', 'style A fill:transparent']
    const svg = svgOf('subgraph G', ...inner, 'end', ...styles)
    // The title, the link label and the node text are checked separately. None of them has an
    // opaque fill of its own behind it, so the fill of the outer group decides the color for all
    // three.
    for (const text of ['Inner', 'next', 'A'])
      expect(svg).toMatch(new RegExp(`fill="var\\(--kiva-fg-on-dark[^>]*>(?:<tspan[^>]*>)?${text}<`))
  })

  it.each([
    ['no outline if its color is readable on the group', '#1976d2', 'fill:#e3f2fd', false],
    ['an outline if its color is unreadable on the group', '#1976d2', 'fill:#1565c0', true],
    ['an outline if the page shines through the group', '#1976d2', 'fill:#e3f2fd,fill-opacity:0.6', true],
  ])('a colored link within a filled group has %s', (_, stroke, fill, hasOutline) => {
    const group = ['subgraph S', 'A --> B', 'end', `style S ${fill}`, `linkStyle default stroke:${stroke}`]
    expect(svgOf(...group).includes('kiva-casings')).toBe(hasOutline)
    // The link to C leaves the group and crosses the page, whose color isn't known, so it needs an
    // outline whatever the group's fill is.
    expect(svgOf(...group, 'B --> C')).toContain('kiva-casings')
  })

  // The link from A to B starts in the inner group and ends in the outer one, so its color has to
  // be readable on both fills. The outer fill is the same in both cases, and only the inner one
  // decides.
  it.each([
    ['an outline if its color is unreadable on the inner group', '#64b5f6', true],
    ['no outline if its color is readable on both groups', '#fff', false],
  ])('a colored link that leaves a group within another has %s', (_, innerFill, hasOutline) => {
    const groups = ['subgraph O', 'subgraph I', 'A', 'end', 'A --> B', 'end', 'style O fill:#e3f2fd']
    const svg = svgOf(...groups, `style I fill:${innerFill}`, 'linkStyle default stroke:#1976d2')
    expect(svg.includes('kiva-casings')).toBe(hasOutline)
  })

  it('has a readable group title even if lines cross it inside a colored group', () => {
    const inner = ['subgraph I [Inner title]', 'A', 'end', 'X & Y & Z --> A']
    const svg = svgOf('subgraph G', ...inner, 'end', 'style G fill:#fff')
    // The inner group has no fill, so its title stands on the white of `G`. The outline around the
    // letters takes that same white and separates them from the lines behind.
    expect(svg).toMatch(/kiva-cluster-title".*?stroke="#fff".*?label" fill="var\(--kiva-fg-on-light/)
  })

  it('has visible borders on light groups in dark mode, and on dark groups in light mode', () => {
    const inner = ['subgraph I', 'A[clear]', 'B@{ shape: brace, label: "why" }', 'end']
    const svg = svgOf('subgraph G', ...inner, 'end', 'style G fill:#fff', 'style A fill:none')
    const borders = svg.match(/<(?:rect|path) [^>]*stroke:var\(--kiva-fg-on-light/g)
    // One border each for the inner group, the node without a fill and the brace, which all lie on
    // the white group.
    expect(borders).toHaveLength(3)
  })

  it("reserves enough space for text in the user's font and size", () => {
    const svg = svgOf(
      'A[illicit] -->|illicit| B',
      'style A font-family:monospace',
      'linkStyle 0 font-size:28px',
    )
    // Seven monospace letters of 0.6 em at 16px take 67.2, and with 36 of padding the node is
    // 103.2 wide. The word consists mostly of narrow letters, so a width measured in a
    // proportional font would be clearly smaller.
    const nodeWidth = 16 * 0.6 * 'illicit'.length + 36
    expect(svg).toContain(`width="${formatNumber(nodeWidth)}" height="48"`)
    // The user's 28px has to replace the usual size of edge labels for both the measuring and the
    // plate, which is 8 wider than the text.
    const label = layoutLabel('illicit', false, fallbackMeasurer, 28, 200)
    expect(svg).toContain(`width="${formatNumber(label.width + 8)}" height="${label.height}" rx="3"`)
    // The size of 2em is unknown, so it is ignored.
    expect(svgOf('A', 'style A font-size:2em')).toBe(svgOf('A'))
  })

  it('uses the line width and dashes that the user set, even for thick and dotted links', () => {
    const pathOf = (link: string, style: string) =>
      /<g class="kiva-edge".*?(<path [^>]*>)/.exec(svgOf(`A ${link} B`, `linkStyle 0 ${style}`))![1]
    expect(pathOf('==>', 'stroke:red')).toContain('stroke-width="2.5"')
    // The default width must be absent here, not just overridden, so that the user's value is the
    // only one on the link.
    expect(pathOf('==>', 'stroke-width:6px')).not.toContain('stroke-width')
    expect(pathOf('-.->', 'stroke-dasharray:12 4')).not.toContain('stroke-dasharray')
    // Round dashes would touch each other.
    expect(pathOf('-.->', 'stroke-width:4px')).toContain('stroke-linecap="butt"')
    // Round caps extend a dash by half the line width at each end. At a width of 4 they would
    // shrink a gap of 5 to 1.
    expect(pathOf('-->', 'stroke-width:4px,stroke-dasharray:5 5')).toContain('stroke-linecap="butt"')
  })

  it('has links that are visible in dark mode, even if the user made them black', () => {
    const svg = svgOf('A --> B', 'linkStyle 0 stroke:#333,stroke-width:2px')
    // The dark stroke is left out of the style, because an inline style would win over the color
    // that adapts to the page. The width from the same declaration is kept.
    expect(svg).toContain('<g class="kiva-edge" data-id="L_A_B_0" style="stroke-width:2px;">')
    expect(svg).toContain('fill="var(--_l)"')
  })

  it('draws links between groups in a color that is readable on all of these groups', () => {
    const groups = ['subgraph G', 'subgraph I', 'A', 'end', 'subgraph J', 'B', 'end', 'end', 'A --> B']
    const edgeOf = (inner: string) =>
      /<g class="kiva-edge"[^>]*>/.exec(
        svgOf(...groups, 'style G fill:#eef', 'style I fill:#dfd', `style J fill:${inner}`),
      )![0]
    expect(edgeOf('#fdd')).toContain('stroke="var(--kiva-fg-on-light')
    // With `#222` the link runs over light groups and a dark one. No single text color suits both,
    // so the link gets no color of its own.
    expect(edgeOf('#222')).not.toContain('stroke=')
  })

  it('shows the complete arrowhead of wide lines', () => {
    // Captures the y coordinate of the marker's first point, which is its position along the flow
    // in a chart that runs down, and the stroke around the marker.
    const marker = (width: number) =>
      /<path class="kiva-marker" d="M[^,]*,([^L]*)L[^"]*" fill="[^"]*" stroke="([^"]*)"/
        .exec(svgOf('A --> B', `linkStyle 0 stroke:red,stroke-width:${width}px`))
        ?.slice(1)
    const [tip] = marker(1)!
    expect([marker(1), marker(4)]).toEqual([
      [tip, 'none'],
      [String(Number(tip) - 2), 'red'],
    ])
  })

  it('never dashes the crosses at the ends of links', () => {
    const svg = svgOf('A --x B', 'linkStyle 0 stroke-dasharray:5 5')
    expect(svg).toMatch(/<g stroke-dasharray="none"[^>]*><path class="kiva-marker"/)
  })

  it('escapes styles and names in attributes', () => {
    // `constructor` is also a property that plain objects inherit, so a lookup by id in such an
    // object would find something that isn't a node.
    const svg = svgOf('A["<script>x</script>"] --> constructor', 'linkStyle 0 stroke:red"x')
    expect(svg).not.toMatch(/<script|red"x/)
    expect(svg).toContain('data-id="constructor"')
  })

  it('changes its direction if it is too wide', () => {
    const text = `flowchart LR\n${Array.from({ length: 8 }, (_, i) => `N${i}[A long name] --> N${i + 1}[A long name]`).join('\n')}`
    // Index 1 may turn the chart and fits into 300. Index 2 may not turn, so it gets narrower than
    // the unlimited chart but still exceeds 300. At 700 that narrower form is enough, so index 3
    // has the same width and keeps its direction.
    const widths = [{}, { maxWidth: 300 }, { maxWidth: 300, autoDirection: false }, { maxWidth: 700 }].map(
      options => render(text, { ...options, measurer: fallbackMeasurer }).width,
    )
    expect(widths[1]).toBeLessThan(300)
    expect(widths[2]).toBeGreaterThan(300)
    expect(widths[3]).toBe(widths[2])
    expect(widths[2]).toBeLessThan(widths[0]!)
  })
})

it.each(seeds(3))('any text results in a drawing or a KivaError (seed %i)', seed => {
  const random = randomFrom(seed)
  const pieces = [
    'A',
    'B',
    'e1@',
    ' --> ',
    '-.',
    '.->',
    ' & ',
    '[',
    ']',
    '((',
    '))',
    '{',
    '}',
    '"',
    '`',
    '|',
    '\n',
    ' ',
  ]
  pieces.push(
    'subgraph S',
    'end',
    'direction LR',
    '@{',
    'shape: rect',
    ':::',
    'click A ',
    'style A ',
    'fill:red',
    '~~~',
  )
  for (let round = 0; round < 1000; round++) {
    // `Array.from` cuts the fractional length down to a whole number, so a text can also be empty
    // after its header.
    const parts = Array.from({ length: random() * 25 }, () => pieces[Math.floor(random() * pieces.length)])
    const text = `flowchart TD\n${parts.join('')}`
    try {
      render(text, { measurer: fallbackMeasurer })
    } catch (error) {
      // A `KivaError` is a proper answer to a broken text. For anything else the text goes into
      // the message, since it is needed to repeat the failure.
      if (!(error instanceof KivaError)) throw new Error(JSON.stringify(text), { cause: error })
    }
  }
})

// Each text has 40,000 characters or more of a pattern that tempts a lexer to rescan the rest of
// the input at every position. Such quadratic work would mean hundreds of millions of steps and
// exceed the limit by far.
it.each([
  ['lines that contain one space', `${' \n'.repeat(24_000)}-`],
  ['spaces in an edge label', `A -- ${'x '.repeat(20_000)}`],
  ['at signs', 'a@'.repeat(20_000)],
  ['directions', `${'direction '.repeat(4_500)}`],
  ['dots', `A ${'.'.repeat(40_000)}`],
])('splitting %s into tokens takes no longer than for other text', (_, text) => {
  expect(cpuTime(() => lexFlowchart(`flowchart TD\n${text}`))).toBeLessThan(2000)
})

/**
 * Holds 2001 declarations. The last one stands apart so that the list doesn't end in a comma.
 */
const DECLARATIONS = `${'fill:red,'.repeat(2000)}fill:red`
const createTexts = (count: number, write: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => write(at))

// Parsing the style again for each user would multiply the work: 1500 nodes times 2001
// declarations are about 3 million, and 6000 classes make 12 million. Base 36 keeps the many class
// names short and distinct.
it.each([
  [
    'nodes',
    `classDef default ${DECLARATIONS}\n${createTexts(1500, at => `style N${at} fill:red`).join('\n')}`,
  ],
  ['edges', `A-->B\nlinkStyle default ${DECLARATIONS}\n${'A-->B\n'.repeat(2000)}`],
  ['classes', `classDef ${createTexts(6000, at => at.toString(36)).join(',')} ${DECLARATIONS}`],
])('a long style that thousands of %s share is only parsed once', (_, text) => {
  expect(cpuTime(() => svgOf(text))).toBeLessThan(3000)
})
