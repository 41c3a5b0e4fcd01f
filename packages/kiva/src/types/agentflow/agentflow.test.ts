/*
 * Tests agentflow diagrams from single tokens up to the finished SVG. The tables at the start call
 * the lexer and the link parser directly; the later tests go through `parse` and `render`, mostly
 * by way of small helpers that put the `agentflow-beta` header before the given lines. Drawings
 * are checked by searching the SVG for class names, ids and coordinates, always with
 * `fallbackMeasurer`. The last two tests feed in random and very long texts, to show that bad
 * input ends in a `KivaError` and that the lexer's time stays limited.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { KivaError, parse, render } from '../../index.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { lexAgentflow } from './lexAgentflow.ts'
import type { AgentflowModel } from './model.ts'
import { parseAgentflowLink } from './parseAgentflowLink.ts'
import { dropTrailingCommas } from './parseAgentflowMetadata.ts'

const textOf = (lines: string[]) => ['agentflow-beta', ...lines].join('\n')
const modelOf = (...lines: string[]) => parse(textOf(lines)) as unknown as AgentflowModel
const draw = (...lines: string[]) => render(textOf(lines), { measurer: fallbackMeasurer }).svg
/**
 * Returns undefined if the text can be parsed. Other exceptions are thrown again, so a crash in
 * the parser fails the test and doesn't pass as a reported error.
 */
const errorOf = (text: string): KivaError | undefined => {
  try {
    parse(text)
  } catch (error) {
    if (error instanceof KivaError) return error
    throw error
  }
  return undefined
}

// Each token is written as its kind, a colon and its exact text, including spaces and line breaks.
// That is why some expected strings contain double spaces: `LINK: -->  NODE_STRING:B` is the token
// ` --> ` followed by the separator. An `INVALID` token has no text. A comment inside brackets is
// left out and splits the label into two `TEXT` tokens.
it.each([
  ['A-->B', 'NODE_STRING:A LINK:--> NODE_STRING:B'],
  ['A -- waits for --> B', 'NODE_STRING:A START_LINK: --  EDGE_TEXT:waits for LINK: -->  NODE_STRING:B'],
  ['A -.-> B', 'NODE_STRING:A LINK: -.- TAGEND:> TEXT: B'],
  ['A --- B', 'NODE_STRING:A START_LINK: -- EDGE_TEXT:- B'],
  ['A==B', 'NODE_STRING:A INVALID:'],
  ['A\n --> B', 'NODE_STRING:A LINK:\n -->  NODE_STRING:B'],
  ['A@{shape: tool}', 'NODE_STRING:A SHAPE_DATA: SHAPE_DATA:shape: tool'],
  ['A@b', 'LINK_ID:A@ NODE_STRING:b'],
  ['A[50% done]', 'NODE_STRING:A SQS:[ TEXT:50% done SQE:]'],
  ['A[a %% no\nb]', 'NODE_STRING:A SQS:[ TEXT:a  TEXT:\nb SQE:]'],
  ['A  %% note', 'NODE_STRING:A COMMENT:  %% note'],
  ['flow-x', 'flow:flow NODE_STRING:-x'],
  ['A[/a?]', 'NODE_STRING:A TRAPSTART:[/ TEXT:a? INVALID:'],
  ['global  end \nv v1', 'global:global   end:end  NEWLINE:\n DOWN:v SPACE:  NODE_STRING:v1'],
])('splits %j into the tokens %j', (text, expected) => {
  const { kinds, texts } = lexAgentflow(text)
  // `kinds` and `texts` are parallel arrays. The end markers are removed, as they would otherwise
  // end every expected string.
  const tokens = kinds.map((kind, i) => `${kind}:${texts[i]}`).filter(each => !/^(?:EOF|\$end):/.test(each))
  expect(tokens.join(' ')).toBe(expected)
})

// The second column is the start of a link that has its label in the middle, as in `-- text -->`.
// In the last row a dotted start meets a solid end, which makes both type and stroke `INVALID`.
it.each([
  ['-->', undefined, 'arrow_point normal 1 sequence'],
  ['--x', undefined, 'arrow_cross normal 1 failure'],
  ['-.-', undefined, 'arrow_open dotted 1 reference'],
  ['-.->', undefined, 'arrow_point dotted 1 undefined'],
  ['---', undefined, 'arrow_open normal 2 undefined'],
  ['-->', '-.', 'INVALID INVALID undefined undefined'],
])('link %s after the opening %s is parsed as %s', (link, opening, expected) => {
  const { type, stroke, length, edgeSemantic } = parseAgentflowLink(link, opening)
  // The template turns a missing value into the word `undefined`, which the table uses for links
  // without a meaning.
  expect(`${type} ${stroke} ${length} ${edgeSemantic}`).toBe(expected)
})

describe('the parser', () => {
  it('reads vertices, flows, connectors and their metadata', () => {
    const { vertices, connectors, subGraphs, edges } = modelOf(
      'A@{ shape: tool, label: "Search", cost: 3 }',
      'B[/In/] & C{Which?} e1@--> D',
      'flow F [First] %% the first one',
      '  accTitle: A pipeline',
      '  direction LR',
      '  A --> B',
      'end',
      'connector Out [Reply]@{ owner: me }',
      'global',
      '  B',
      'end',
    ).semanticModel()
    // `toMatchObject` ignores further properties of each vertex, but the number and order of the
    // vertices must match.
    expect(vertices).toMatchObject([
      { id: 'A', label: 'Search', shape: 'subroutine', vertexKind: 'tool', metadata: { cost: 3 } },
      { id: 'B', vertexKind: 'input' },
      { id: 'C', vertexKind: 'decision' },
      { id: 'D', vertexKind: 'task' },
    ])
    expect(connectors).toEqual([{ id: 'Out', title: 'Reply', metadata: { owner: 'me' } }])
    // B is linked inside F as well, but it is also listed in the `global` block, and F contains
    // only A. The `accTitle` line doesn't become a node either.
    expect(subGraphs).toEqual([{ id: 'F', nodes: ['A'], type: 'flow', title: 'First', direction: 'LR' }])
    // The `&` creates one link per source. The id `e1` belongs to the link from C, the source next
    // to it, while the link from B gets a generated id.
    expect(edges.map(({ id }) => id)).toEqual(['L_B_D_0', 'e1', 'L_A_B_0'])
  })

  it('stores the position of each element in the text', () => {
    const { mappings } = modelOf('flow F [x]', '  A[Read]@{ a: 1 } --> B', 'end')
    const positions = mappings.map(({ id, type, position: at }) => [
      `${type} ${id}`,
      `${at.startLine}:${at.startColumn}-${at.endLine}:${at.endColumn}`,
    ])
    // Lines count from 1 and columns from 0. B covers columns 23 to 24, so the end lies after its
    // last character, whereas the range of A ends at column 17, where its closing brace stands. An
    // edge is stored under the id of its target, and a flow comes after its content.
    expect(positions).toEqual([
      ['vertex A', '3:2-3:17'],
      ['vertex B', '3:23-3:24'],
      ['edge B', '3:2-3:24'],
      ['subgraph F', '2:0-4:3'],
    ])
  })

  it('reads metadata on several lines, with commas as in JSON', () => {
    const { nodes } = modelOf(
      'A@{',
      '  shape: action,',
      '  tags: [a,',
      '    b],',
      '  note: "x,"',
      '}',
      'A --> B',
    )
    // The comma in `"x,"` is part of a quoted string and has to survive, unlike those that end an
    // entry.
    expect(nodes.get('A')!.metadata).toMatchObject({ shape: 'hexagon', tags: ['a', 'b'], note: 'x,' })
    // In the block text after `|` a comma is content and stays. The one after `1` is dropped
    // although a comment follows, and the comma inside that comment is kept.
    expect(dropTrailingCommas('a: |\n  b,\nc: 1, # d,')).toBe('a: |\n  b,\nc: 1 # d,')
  })

  it('reports each problem only once, even if the diagram is drawn repeatedly', () => {
    const model = modelOf(
      'A((Round))',
      'flow B',
      ' flow A1',
      ' x',
      ' end',
      'end',
      'flow A1',
      ' B',
      'end',
      'I[/in/]',
    )
    // Both calls get the same model, so diagnostics added while drawing would pile up in it if
    // they weren't kept unique.
    render(model)
    render(model)
    expect(model.diagnostics.map(({ id, nodeId, position }) => [id, nodeId, position?.startLine])).toEqual([
      ['CONTAINMENT_VIOLATION', 'B', 3],
      ['SHAPE_REMOVED', 'A', 2],
      ['SHAPE_UNSUPPORTED', 'I', 11],
    ])
  })
})

it.each([
  ['LR x\nA', "Expecting 'NEWLINE', 'SPACE', got 'NODE_STRING'"],
  ['LR %% note\nA', 'fine'],
  [' %% note', 'Lexical error on line 1. Unrecognized text.'],
  ['\nA &B', "Expecting 'SPACE', got 'NODE_STRING'"],
  ['\nA -->|x|  B', "Expecting 'NODE_STRING', got 'SPACE'"],
  ['\nA@{ a: 1 }  \nB', 'fine'],
  ['\nA@{ a: 1 } ;', "Expecting 'AMP', got 'SEMI'"],
  ['\nA @{ a: 1 }', "Expecting 'COMMENT', 'SEMI', 'NEWLINE', 'EOF', got 'SHAPE_DATA'"],
  ['\nflow A [x] @{ a: 1 }\nend', "Expecting 'COMMENT', 'SEMI', 'NEWLINE', 'EOF', 'SHAPE_DATA', got 'SPACE'"],
  ['\nflow %% unnamed\nA\nend', 'fine'],
  ['\nflow\nA\n%% more\n', "Expecting 'end', got '$end'"],
  ['\nglobal x\nend', "Expecting 'COMMENT', 'SEMI', 'NEWLINE', 'EOF', got 'NODE_STRING'"],
  ['\nA@{ shape: roundedRect }', 'No such shape: roundedRect. Shape names should be lowercase.'],
  ['\nA@{ shape: blob }', 'No such shape: blob.'],
  ['\nA@{ shape: 5 }', 'No such shape: 5.'],
])('parsing "agentflow-beta" followed by %j reports: %s', (rest, message) => {
  // Rows that start with `LR` need a space after the header. The others bring their own space or
  // line break.
  const actual = errorOf(`agentflow-beta${rest.startsWith('LR') ? ' ' : ''}${rest}`)?.message ?? 'fine'
  // Messages with `Expecting` have that part on their last line; for other messages the first line
  // is compared.
  expect(actual.split('\n').at(actual.includes('Expecting') ? -1 : 0)).toBe(message)
})

it('errors contain the line and column in the original text', () => {
  const early = errorOf('---\ntitle: x\n---\nagentflow-beta\nA@{ a: 1 }   \nB == C')
  expect([early?.line, early?.column]).toEqual([6, 3])
  const late = errorOf('agentflow-beta\nflow\nA --> B\n\n%% to do\n')
  // The missing `end` is noticed only at the end of the text, but reported right after the last
  // statement. `A --> B` has 7 characters, which gives column 8, and the blank line and the
  // comment are skipped.
  expect([late?.line, late?.column]).toEqual([3, 8])
  expect(errorOf('agentflow-beta\nA\nB@{ a: [ }')?.message).toMatch(
    /^Metadata of "B" is not valid YAML\. .*\(3:2\)$/,
  )
})

describe('the drawing', () => {
  it('marks vertices with their kind, and links with their meaning', () => {
    const svg = draw('A[[Search]] --> B', 'A --x C', 'A -.- D@{ shape: refdoc }', 'connector E')
    expect(svg).toContain('class="kiva-node kiva-shape-fr-rect kiva-kind-tool" data-id="A"')
    expect(svg).toContain('kiva-shape-rounded kiva-kind-connector')
    // None of the links may have a label, because the class `kiva-edge-label` would match this
    // pattern as well.
    expect(svg.match(/kiva-edge-\w+/g)).toEqual([
      'kiva-edge-sequence',
      'kiva-edge-failure',
      'kiva-edge-reference',
    ])
  })

  it('connects a node to the border of the flow around it', () => {
    const svg = draw('flow F', ' A --> B', ' B --> F', 'end')
    // The pattern expects a single straight segment. With more segments the last group would
    // contain further path data, `Number(y1)` would be NaN, and the comparison below would fail.
    const [, x0, y0, x1, y1] =
      /kiva-edge-sequence" data-id="L_B_F_0"><path d="M(.+?),(.+?)L(.+?),(.+?)"/.exec(svg)!
    // The link runs straight down from B to the border of F, so x stays the same and y grows.
    expect(x0).toBe(x1)
    expect(Number(y1)).toBeGreaterThan(Number(y0))
  })

  it.each(['LR', 'TB'])('has space for the labels of links to a border (%s)', direction => {
    const text = `agentflow-beta ${direction}\nflow F\nF -->|comes from far outside of it| A\nA -->|leaves it again, and much later than it came| F\nend`
    const { svg, width, height } = render(text, { measurer: fallbackMeasurer })
    const labels = /<g class="kiva-edge-label"[^>]*><rect x="(.+?)" y="(.+?)" width="(.+?)" height="(.+?)"/g
    const boxes = [...svg.matchAll(labels)].map(match => match.slice(1).map(Number))
    // Checked before the loop, which would pass without testing anything if the pattern found no
    // labels.
    expect(boxes).toHaveLength(2)
    for (const [x = 0, y = 0, w = 0, h = 0] of boxes) {
      expect(Math.min(x, y)).toBeGreaterThanOrEqual(0)
      expect(x + w).toBeLessThanOrEqual(width)
      expect(y + h).toBeLessThanOrEqual(height)
    }
  })

  it('shows a collapsed flow as one node, with its outgoing links and the loops inside it', () => {
    const svg = draw('flow F [Hidden]', ' A --> B', 'end', 'F@{ view: collapsed }', 'B --> C')
    expect(svg).toContain('kiva-shape-collapsed"')
    // `A --> B` disappears with the content of F, so the one remaining link is `B --> C`, now
    // leaving the collapsed flow.
    expect(svg.match(/kiva-edge-sequence/g)).toHaveLength(1)
    const withLoop = draw('flow F', ' A --> A', ' A --> B', 'end', 'F@{ view: collapsed }')
    // A loop from A to itself stays visible under its own id, while the link between the two
    // hidden nodes is dropped.
    expect(withLoop.match(/data-id="L_\w+"/g)).toEqual(['data-id="L_A_A_0"'])
  })

  it('has readable labels on a flow that the user filled, and on the flows inside it', () => {
    // Only G has a fill. H has none of its own, but its labels must still suit the dark color
    // behind it.
    const svg = draw('flow G', 'flow H [Inner]', 'A --> B', 'end', 'end', 'style G fill:#123')
    expect(svg.match(/label"[^>]* fill="var\(--kiva-fg-on-dark/g)).toHaveLength(4)
  })

  it('draws a flow on top of an outer flow that ends earlier in the text', () => {
    const svg = draw('flow G', 'H', 'end', 'flow H [Inner]', 'A --> B', 'end', 'style G fill:#ff0')
    // Later elements cover earlier ones in SVG. G ends first in the text although it contains H,
    // so drawing the flows in the order of their ends would hide H behind the yellow fill.
    expect(svg.indexOf('data-id="G"')).toBeLessThan(svg.indexOf('data-id="H"'))
  })

  it('changes its direction if it is too wide', () => {
    // Six links make a chain of seven nodes, N0 to N6, which is a long row in the direction `LR`.
    const text = `agentflow-beta LR\n${Array.from({ length: 6 }, (_, i) => `N${i} --> N${i + 1}`).join('\n')}`
    const widthFor = (options: object) => render(text, { ...options, measurer: fallbackMeasurer }).width
    expect(widthFor({ maxWidth: 400 })).toBeLessThan(400)
    // With `autoDirection` off, the limit must have no effect on the width at all.
    expect(widthFor({ maxWidth: 400, autoDirection: false })).toBe(widthFor({}))
  })
})

it.each(seeds(3))('any text results in a drawing or a KivaError (seed %i)', seed => {
  const random = randomFrom(seed)
  const pieces = [
    'A',
    'B',
    'F',
    'e1@',
    ' --> ',
    ' --x ',
    ' -.- ',
    '-- t -->',
    ' & ',
    '[',
    ']',
    '{',
    '}',
    '"',
    '|',
    ' ',
  ]
  pieces.push(
    '\nflow F\n',
    '\nflow A\n',
    '\nend\n',
    '\nglobal\n',
    '\nconnector C\n',
    '@{',
    'shape: tool',
    'view: collapsed',
  )
  // The line break is listed twice, which doubles its chance of being picked.
  pieces.push(
    '%% c\n',
    '\n',
    '\n',
    '[x]',
    '[[x]]',
    '\nF@{ view: collapsed }\n',
    '\nA@{ view: collapsed }\n',
    '\nstyle A fill:red\n',
  )
  for (let round = 0; round < 1000; round++) {
    // `Array.from` cuts the fractional length down to a whole number, so 24.7 gives 24 parts. The
    // list may also be empty, which leaves a diagram with only its header.
    const parts = Array.from({ length: random() * 25 }, () => pieces[Math.floor(random() * pieces.length)])
    const text = `agentflow-beta\n${parts.join('')}`
    try {
      const { svg } = render(text, { measurer: fallbackMeasurer })
      // None of the pieces contains these words, so a match comes from a value that went wrong
      // while drawing. The error thrown here lands in the `catch` below, which adds the text that
      // caused it.
      if (/NaN|undefined/.test(svg)) throw new Error('not a number')
    } catch (error) {
      // `JSON.stringify` shows the line breaks of the text as `\n`, ready to be copied into a test
      // of its own. The `cause` keeps the original stack.
      if (!(error instanceof KivaError)) throw new Error(JSON.stringify(text), { cause: error })
    }
  }
})

// Each text repeats something that could begin a longer token. A pattern that scanned the rest of
// the text again from each position would need about 45,000² / 2, or a billion, steps for the row
// with 45,000 spaces, so quadratic work shows up against the limit.
it.each([
  ['lines that contain one space', `${' \n'.repeat(24_000)}-`],
  ['spaces', `A${' '.repeat(45_000)}%`],
  ['spaces in an edge label', `A -- ${'x '.repeat(20_000)}`],
  ['dashes', `A -- ${'- '.repeat(20_000)}`],
  ['percent signs', `A[${'%'.repeat(40_000)}`],
  ['spaces before a node called x', `${' '.repeat(48_000)}x`],
])('splitting %s into tokens takes no longer than for other text', (_, text) => {
  expect(cpuTime(() => lexAgentflow(`agentflow-beta\n${text}`))).toBeLessThan(2000)
})
