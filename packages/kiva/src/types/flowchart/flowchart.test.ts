import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { KivaError, parse, render } from '../../index.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import { destructLink } from './destructLink.ts'
import { lexFlowchart } from './lexFlowchart.ts'
import type { FlowchartModel } from './model.ts'

const modelOf = (...lines: string[]) =>
  parse(['flowchart TD', ...lines].join('\n')) as unknown as FlowchartModel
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

describe('tokens', () => {
  it.each([
    ['A --> B', 'NODE_STRING:A LINK: -->  NODE_STRING:B'],
    ['A-- text -->B', 'NODE_STRING:A START_LINK:--  EDGE_TEXT:text LINK: --> NODE_STRING:B'],
    ['A -->|x| B', 'NODE_STRING:A LINK: --> PIPE:| TEXT:x PIPE:| SPACE:  NODE_STRING:B'],
    ['A e1@--> B', 'NODE_STRING:A SPACE:  LINK_ID:e1@ LINK:-->  NODE_STRING:B'],
    ['A@{ shape: rect }', 'NODE_STRING:A SHAPE_DATA: SHAPE_DATA: shape: rect '],
    ['A["direction LR"]', 'direction_lr:A["direction LR"]'],
    ['A[f(x) y]', 'NODE_STRING:A SQS:[ TEXT:f PS:( TEXT:x PE:) TEXT: y SQE:]'],
    ['A -. step 1.2 .-> B', 'NODE_STRING:A START_LINK: -.  EDGE_TEXT:step 1 INVALID:'],
    ['endpoint o--o x', 'NODE_STRING:endpoint LINK: o--o  NODE_STRING:x'],
    [
      'A-->B; x-->o',
      'NODE_STRING:A LINK:--> NODE_STRING:B SEMI:; SPACE:  NODE_STRING:x LINK:--> NODE_STRING:o',
    ],
    ['A=B', 'NODE_STRING:A INVALID:'],
  ])('%s', (text, expected) => {
    const { kinds, texts } = lexFlowchart(text)
    const shown = kinds.map((kind, i) => `${kind}:${texts[i]}`).filter(each => !/^(?:EOF|\$end):/.test(each))
    expect(shown.join(' ')).toBe(expected)
  })
})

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
])('%s after %s is %s', (link, opening, expected) => {
  const { type, stroke, length } = destructLink(link, opening)
  expect(`${type} ${stroke} ${length}`).toBe(expected)
})

describe('statements', () => {
  it('join vertices, each pair once more under another id', () => {
    const { edges, nodes } = modelOf('A & B --> C', 'A --> C', 'A e1@--> C', 'A e1@--> B')
    expect(edges.map(({ id }) => id)).toEqual(['L_A_C_0', 'L_B_C_0', 'L_A_C_2', 'e1', 'L_A_B_0'])
    expect([...nodes.keys()]).toEqual(['A', 'B', 'C'])
  })

  it('tell shapes by their brackets, and labels by their quotes', () => {
    const shapes = ['[x]', '(x)', '((x))', '{x}', '{{x}}', '[/x/]', '[/x\\]', '>x]', '[(x)]', '(-x-)']
    const { nodes } = modelOf(...shapes.map((shape, i) => `n${i}${shape}`), 'q["`*a*`"]:::big')
    expect([...nodes.values()].map(({ type }) => type)).toEqual([
      ...['square', 'round', 'circle', 'diamond', 'hexagon', 'lean_right', 'trapezoid', 'odd'],
      ...['cylinder', 'ellipse', 'square'],
    ])
    expect(nodes.get('q')).toMatchObject({ text: '*a*', labelType: 'markdown', classes: ['big'] })
  })

  it('file vertices in the subgraph that closes first', () => {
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
    expect(subgraphs).toMatchObject([
      { id: 'I', nodes: ['B', 'A'] },
      { id: 'O', title: 'Outer', dir: 'LR', nodes: ['I', 'C'] },
      { id: 'subGraph2', title: 'My group' },
    ])
  })

  it('style, class and link what exists', () => {
    const model = modelOf(
      'A --> B',
      'classDef c color:red,fill:blue',
      'class A c',
      'style B fill:#f9f,stroke:#333',
      'linkStyle 0 stroke:red',
      'click A "javascript:x" "tip" _blank',
      'A@{ shape: lean-r, w: 12 }',
    )
    expect(model.nodes.get('A')).toMatchObject({
      classes: ['c', 'clickable'],
      link: 'about:blank',
      linkTarget: '_blank',
      type: 'lean-r',
      assetWidth: 12,
    })
    expect(model.tooltips.get('A')).toBe('tip')
    expect(model.edges[0]!.style).toEqual(['stroke:red', 'fill:none'])
    expect(model.nodes.get('B')!.styles).toEqual(['fill:#f9f', 'stroke:#333'])
  })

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
  ])('%j: %s', (text, message) => expect(messageOf(text)).toBe(message))
})

describe('drawings', () => {
  it('end their edges as the text says', () => {
    expect(svgOf('A --- B').match(/kiva-marker/g)).toBeNull()
    expect(svgOf('A <--> B').match(/kiva-marker/g)).toHaveLength(2)
    expect(svgOf('A ==> B')).toContain('stroke-width="2.5"')
    expect(svgOf('A ~~~|x| B')).not.toContain('kiva-edge"')
  })

  it('show a collapsed group in place of what it holds', () => {
    const svg = svgOf('subgraph S', 'A --> B', 'end', 'S@{ view: collapsed }', 'A --> C')
    expect(svg).toContain('kiva-shape-collapsedGroup')
    expect(svg).not.toContain('data-id="A"')
    expect(svg.match(/class="kiva-edge"/g)).toHaveLength(1)
  })

  it.each([
    ['TD', ' "loop with words"'],
    ['LR', ' "loop with words"'],
  ])('keep the loop of an open group at its border and inside the drawing (%s)', (direction, label) => {
    const text = `flowchart ${direction}\nsubgraph S\nA\nend\nS --${label} --> S`
    const { svg, width, height } = render(text, { measurer: fallbackMeasurer })
    const numbers = (pattern: RegExp) =>
      pattern.exec(svg)!.slice(1).map(Number) as [number, number, number, number]
    const [left, top, w, h] = numbers(
      /kiva-cluster"[^>]*><rect x="(\S+)" y="(\S+)" width="(\S+)" height="(\S+)"/,
    )
    const [x, y] = numbers(/data-id="L_S_S_0"><path d="M([\d.]+),([\d.]+)C/)
    expect(direction === 'TD' ? x : y).toBeCloseTo(direction === 'TD' ? left + w : top + h, 1)
    const [labelX, labelY, labelW, labelH] = numbers(
      /kiva-edge-label"[^>]*><rect x="(\S+)" y="(\S+)" width="(\S+)" height="(\S+)"/,
    )
    expect(labelX + labelW).toBeLessThanOrEqual(width)
    expect(labelY + labelH).toBeLessThanOrEqual(height)
  })

  it('keep a blank label blank, and name a picture that nobody sees', () => {
    const lines = ['A[" "] --> B', 'A --> C', 'C@{ icon: "fa:cog" }', 'B --> C']
    const labels = (svg: string) => [...svg.matchAll(/kiva-label"[^>]*>([^<]*)/g)].map(([, text]) => text)
    expect(labels(svgOf(...lines))).toEqual(['B', 'C'])
    const text = ['flowchart TD', ...lines].join('\n')
    expect(labels(render(text, { icons: () => '<path d="M0,0H9"/>' }).svg)).toEqual(['B'])
  })

  it('keep the class of a group that an edge names later', () => {
    const svg = svgOf('subgraph S', 'A', 'end', 'class S blue', 'classDef blue fill:#cce', 'B --> S')
    expect(svg).toMatch(/kiva-cluster blue" data-id="S"><rect [^>]*fill:#cce/)
  })

  it('can be read where a text without a box stands on a filled group', () => {
    const svg = svgOf('subgraph G', 'A@{ shape: text, label: "plain" }', 'end', 'style G fill:#123')
    expect(svg).toMatch(/kiva-label" fill="var\(--kiva-fg-on-dark[^>]*>(?:<tspan[^>]*>)?plain/)
  })

  it('can be read beside a picture and without a box, in letters meant for a dark fill', () => {
    const nodes = ['A@{ shape: text, label: "plain" }', 'B@{ icon: "x:y", label: "store" }', 'C[box]']
    const svg = svgOf(...nodes, 'classDef dark fill:#123,color:#fff', 'class A,B,C dark')
    const white = [...svg.matchAll(/<text [^>]*fill:#fff[^>]*>(?:<tspan[^>]*>)?(\w+)/g)].map(
      ([, text]) => text,
    )
    expect(white).toEqual(['box'])
  })

  it('can be read where nothing fills them but the group behind', () => {
    const inner = ['subgraph I [Inner]', 'A -->|next| B', 'end']
    const styles = ['style G fill:#123', 'style I fill:none', 'style A fill:transparent']
    const svg = svgOf('subgraph G', ...inner, 'end', ...styles)
    for (const text of ['Inner', 'next', 'A'])
      expect(svg).toMatch(new RegExp(`fill="var\\(--kiva-fg-on-dark[^>]*>(?:<tspan[^>]*>)?${text}<`))
  })

  it('show a title that lines cross in a coloured group as clearly as any other', () => {
    const inner = ['subgraph I [Inner title]', 'A', 'end', 'X & Y & Z --> A']
    const svg = svgOf('subgraph G', ...inner, 'end', 'style G fill:#fff')
    expect(svg).toMatch(/kiva-cluster-title".*?stroke="#fff".*?label" fill="var\(--kiva-fg-on-light/)
  })

  it('have borders that are seen on a light group in the dark, and on a dark one in the light', () => {
    const inner = ['subgraph I', 'A[clear]', 'B@{ shape: brace, label: "why" }', 'end']
    const svg = svgOf('subgraph G', ...inner, 'end', 'style G fill:#fff', 'style A fill:none')
    const borders = svg.match(/<(?:rect|path) [^>]*stroke:var\(--kiva-fg-on-light/g)
    expect(borders).toHaveLength(3)
  })

  it('give letters of the user’s the room that they need', () => {
    const svg = svgOf(
      'A[illicit] -->|illicit| B',
      'style A font-family:monospace',
      'linkStyle 0 font-size:28px',
    )
    const wide = 16 * 0.6 * 'illicit'.length + 36
    expect(svg).toContain(`width="${formatNumber(wide)}" height="48"`)
    const label = layoutLabel('illicit', false, fallbackMeasurer, 28, 200)
    expect(svg).toContain(`width="${formatNumber(label.width + 8)}" height="${label.height}" rx="3"`)
    // Nobody knows how large these are.
    expect(svgOf('A', 'style A font-size:2em')).toBe(svgOf('A'))
  })

  it('are as wide and as dashed as the user wants, also those of a kind', () => {
    const pathOf = (link: string, style: string) =>
      /<g class="kiva-edge".*?(<path [^>]*>)/.exec(svgOf(`A ${link} B`, `linkStyle 0 ${style}`))![1]
    expect(pathOf('==>', 'stroke:red')).toContain('stroke-width="2.5"')
    expect(pathOf('==>', 'stroke-width:6px')).not.toContain('stroke-width')
    expect(pathOf('-.->', 'stroke-dasharray:12 4')).not.toContain('stroke-dasharray')
  })

  it('can be seen in the dark, also where the user draws links in black', () => {
    const svg = svgOf('A --> B', 'linkStyle 0 stroke:#333,stroke-width:2px')
    expect(svg).toContain('<g class="kiva-edge" data-id="L_A_B_0" style="stroke-width:2px;">')
    expect(svg).toContain('fill="var(--_l)"')
  })

  it('join groups within a coloured one in the ink that suits them all', () => {
    const groups = ['subgraph G', 'subgraph I', 'A', 'end', 'subgraph J', 'B', 'end', 'end', 'A --> B']
    const edgeOf = (inner: string) =>
      /<g class="kiva-edge"[^>]*>/.exec(
        svgOf(...groups, 'style G fill:#eef', 'style I fill:#dfd', `style J fill:${inner}`),
      )![0]
    expect(edgeOf('#fdd')).toContain('stroke="var(--kiva-fg-on-light')
    expect(edgeOf('#222')).not.toContain('stroke=')
  })

  it('show where a wide line leads, with the whole of its arrowhead', () => {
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

  it('end in whole crosses, however the user dashes them', () => {
    const svg = svgOf('A --x B', 'linkStyle 0 stroke-dasharray:5 5')
    expect(svg).toMatch(/<g stroke-dasharray="none"[^>]*><path class="kiva-marker"/)
  })

  it('let no style and no name out of its attribute', () => {
    const svg = svgOf('A["<script>x</script>"] --> constructor', 'linkStyle 0 stroke:red"x')
    expect(svg).not.toMatch(/<script|red"x/)
    expect(svg).toContain('data-id="constructor"')
  })

  it('turn when they are wider than their room', () => {
    const text = `flowchart LR\n${Array.from({ length: 8 }, (_, i) => `N${i}[A long name] --> N${i + 1}[A long name]`).join('\n')}`
    const widths = [{}, { maxWidth: 300 }, { maxWidth: 300, autoDirection: false }, { maxWidth: 700 }].map(
      options => render(text, { ...options, measurer: fallbackMeasurer }).width,
    )
    expect(widths[1]).toBeLessThan(300)
    expect(widths[2]).toBeGreaterThan(300)
    expect(widths[3]).toBe(widths[2])
    expect(widths[2]).toBeLessThan(widths[0]!)
  })
})

it.each(seeds(3))('any text ends in a drawing or in an error of the library (seed %i)', seed => {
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
    const parts = Array.from({ length: random() * 25 }, () => pieces[Math.floor(random() * pieces.length)])
    const text = `flowchart TD\n${parts.join('')}`
    try {
      render(text, { measurer: fallbackMeasurer })
    } catch (error) {
      if (!(error instanceof KivaError)) throw new Error(JSON.stringify(text), { cause: error })
    }
  }
})

it.each([
  ['lines of one blank', `${' \n'.repeat(24_000)}-`],
  ['blanks in an edge text', `A -- ${'x '.repeat(20_000)}`],
  ['at signs', 'a@'.repeat(20_000)],
  ['directions', `${'direction '.repeat(4_500)}`],
  ['dots', `A ${'.'.repeat(40_000)}`],
])('%s cost no more than other text', (_, text) => {
  expect(cpuTime(() => lexFlowchart(`flowchart TD\n${text}`))).toBeLessThan(2000)
})

const DECLARATIONS = `${'fill:red,'.repeat(2000)}fill:red`
const createTexts = (count: number, write: (at: number) => string) =>
  Array.from({ length: count }, (_, at) => write(at))

it.each([
  [
    'nodes',
    `classDef default ${DECLARATIONS}\n${createTexts(1500, at => `style N${at} fill:red`).join('\n')}`,
  ],
  ['edges', `A-->B\nlinkStyle default ${DECLARATIONS}\n${'A-->B\n'.repeat(2000)}`],
  ['classes', `classDef ${createTexts(6000, at => at.toString(36)).join(',')} ${DECLARATIONS}`],
])('a long style that thousands of %s share is read once', (_, text) => {
  expect(cpuTime(() => svgOf(text))).toBeLessThan(3000)
})
