/*
 * Checks requirement diagrams from tokens to finished SVG. Small helpers put the header in front
 * of the given lines and then parse or render them, and a fixed measurer lets the drawing tests
 * compare exact coordinates. Tables and single cases cover tokens, error messages, the model and
 * the drawing. The tests with random input read boxes and lines back from the SVG text, or only
 * require that nothing except a `KivaError` is thrown. The last table limits the time for texts
 * that could be slow to read.
 */
import { describe, expect, it } from 'vitest'
import { KivaError } from '../../contract/diagramError.ts'
import type { RenderOptions } from '../../contract/options.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { parse, render } from '../../index.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { findLooseEnds, findOverlaps, type LineEnd, type PlacedBox } from '../../testing/placement.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import { lexRequirement } from './lexRequirementDiagram.ts'
import { restyleLabel } from './measureRequirements.ts'
import { RequirementModel } from './requirementModel.ts'

const modelOf = (...lines: string[]) =>
  parse(['requirementDiagram', ...lines].join('\n')) as unknown as RequirementModel
/**
 * `options` is spread last, so a test can add a `maxWidth` or replace the measurer.
 */
const renderLines = (lines: string[], options: RenderOptions = {}) =>
  render(['requirementDiagram', ...lines].join('\n'), { measurer: fallbackMeasurer, ...options })

function errorOf(...lines: string[]): string {
  try {
    modelOf(...lines)
  } catch (error) {
    // Joins the first line of the message with what follows its next two lines: `A\nB\nC\nD`
    // becomes `A … D`. The patterns can then check the start and the end of a message as one line.
    if (error instanceof KivaError) return error.message.replace(/\n.*\n.*\n/, ' … ')
  }
  // No pattern in the table of rejected texts matches this word, so a text that is accepted by
  // mistake fails there.
  return 'none'
}

// Unquoted text ends at a hyphen, and keywords are also recognized inside values, which is why
// `test coverage` starts with `VERIFY_TEST`. A word that merely begins with a keyword, such as
// `requirement1`, remains text.
it.each([
  ['requirementDiagram', 'RD'],
  ['text: a > b', 'TEXT COLONSEP unqString=a INVALID'],
  ['id: REQ-001', 'ID COLONSEP unqString=REQ LINE unqString=001'],
  ['text: test coverage', 'TEXT COLONSEP VERIFY_TEST unqString=coverage'],
  ['requirement1', 'unqString=requirement1'],
  ['Requirement-x', 'REQUIREMENT LINE unqString=x'],
  ['b <- satisfies - a', 'unqString=b END_ARROW_L SATISFIES LINE unqString=a'],
  ['text: set DIRECTION lr\nDIRECTION lr', 'TEXT COLONSEP unqString=set DIRECTION lr NEWLINE direction_lr'],
  ['title Plan # x', 'title'],
  ['title', 'unqString=title'],
  ['style x stroke-dash: 5 5', 'STYLE ALPHA ALPHA MINUS ALPHA COLON ALPHA ALPHA'],
  ['style x a:1.5px', 'STYLE ALPHA ALPHA COLON ALPHA INVALID'],
  ['"" "灯塔"', 'qString=灯塔'],
  ['灯塔', 'INVALID'],
  ['a 灯塔 } # %', 'unqString=a 灯塔 } # %'],
  ['accTitle: x', 'acc_title acc_title_value'],
])('splits %j into tokens', (text, tokens) => {
  const { kinds, texts } = lexRequirement(`${text}\n`)
  // Only the two kinds of strings show their text. For all other tokens the kind is enough.
  const actualTokens = kinds.map((kind, at) => (kind.endsWith('String') ? `${kind}=${texts[at]}` : kind))
  // Removes the tokens that end the input, including the line break added above, so that the table
  // lists only what the text itself produces.
  expect(actualTokens.join(' ').replace(/( NEWLINE)?( EOF)?( \$end)?$/, '')).toBe(tokens)
})

// Several of these errors follow from the tokens above: `REQ-001` is rejected at its hyphen, and
// `test coverage` at the keyword. Most patterns end with `$` to fix the token at which parsing
// stops.
it.each([
  ['requirement a { id: 1', /Expecting 'NEWLINE', got 'ID'$/],
  ['requirement a {\ntext: test coverage', /Expecting 'qString', 'unqString', got 'VERIFY_TEST'$/],
  ['requirement a {\nid: REQ-001', /Expecting 'NEWLINE', got 'LINE'$/],
  [
    'requirement a {\ntype: x',
    /Expecting 'ID', 'TEXT', 'RISK', 'VERIFYMTHD', 'NEWLINE', 'STRUCT_STOP', got 'TYPE'$/,
  ],
  ['requirement a {\nrisk: huge', /Expecting 'LOW_RISK', 'MED_RISK', 'HIGH_RISK', got 'unqString'$/],
  ['requirement "" {', /Expecting 'qString', 'unqString', got 'STRUCT_START'$/],
  ['requirement a b', /Expecting 'STRUCT_START', 'STYLE_SEPARATOR', got 'NEWLINE'$/],
  ['title Plan', /Expecting 'NEWLINE', 'EOF', 'acc_title', .* 'STYLE', 'unqString', 'qString', got 'title'$/],
  ['a satisfies b', /Expecting 'STYLE_SEPARATOR', 'END_ARROW_L', 'LINE', got 'NEWLINE'$/],
  ['a - likes -> b', /Expecting 'CONTAINS', .*, 'TRACES', got 'unqString'$/],
  ['style x width:50%', /got 'PERCENT'$/],
  ['requirement a {\ntext: a > b', /^Lexical error on line 3\. Unrecognized text\./],
])('rejects %j', (text, message) => expect(errorOf(text)).toMatch(message))

it('rejects a diagram whose first line is a statement instead of the header', () => {
  // Calls `parse` directly, because `modelOf` would add the header that has to be absent here.
  expect(() => parse('requirement')).toThrow(
    "Expecting 'RD', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', got 'REQUIREMENT'",
  )
})

describe('a requirement diagram', () => {
  it('has requirements and elements, and keeps the first value of a field and the first definition of a name', () => {
    // The setters of the model overwrite earlier values, so keeping `HIGH` depends on how the
    // parser calls them. The second block with the same name must neither replace the record nor
    // pass on its id.
    const model = modelOf(
      'performanceRequirement "快速" {  ',
      'risk: HIGH ',
      'risk: low',
      'text: done "soon" 灯塔',
      'verifyMethod: Test',
      '}',
      'requirement "快速" {',
      'id: 2',
      '}',
      'element lens:::hot {',
      'docRef: docs/lens.md',
      '}',
      'direction RL',
    )
    expect([...model.requirements.values()]).toEqual([
      {
        name: '快速',
        type: 'Performance Requirement',
        requirementId: '',
        text: 'done "soon" 灯塔',
        risk: 'High',
        verifyMethod: 'Test',
        cssStyles: [],
        classes: ['default'],
      },
    ])
    expect(model.elements.get('lens')).toMatchObject({
      type: '',
      docRef: 'docs/lens.md',
      classes: ['default', 'hot'],
    })
    expect(model.direction).toBe('RL')
  })

  it('reads relationships in both directions', () => {
    // The arrow decides which end is the source: in `b <- satisfies - a` it is `a`, so both lines
    // give the same record.
    const relation = { type: 'satisfies', src: 'a', dst: 'b' }
    expect(modelOf('a - Satisfies -> b', 'b <- satisfies - a').relations).toEqual([relation, relation])
  })

  it('applies styles only to elements that are already defined', () => {
    // The first `style` comes before `a` is defined and has no effect. The later one stops at the
    // unknown `none`, so `c` gets nothing either.
    const model = modelOf(
      'style a fill:#111',
      ...['a', 'b', 'c'].flatMap(name => [`element ${name} {`, '}']),
      'style none,c fill:#222',
      'classDef hot fill:#333,color:#444',
      'class a,b hot',
      'classDef hot stroke: 5 5',
      'b:::cold',
    )
    const stylesOf = (name: string) => model.node(name)!.cssStyles
    expect([stylesOf('a'), stylesOf('c')]).toEqual([['fill:#333', 'color:#444', 'stroke:55'], []])
    expect(model.node('b')!.classes).toEqual(['default', 'hot', 'cold'])
    expect(model.classes.get('hot')!.textStyles).toEqual(['color:#444'])
    // Assigning `hot` copies two declarations each to `a` and `b`, which makes 4. Its second
    // definition adds one more to both, which makes 6. The undefined class `cold` copies nothing.
    expect(model.styleCopies).toBe(6)
  })

  it('can have semicolons between and after styles', () => {
    const model = modelOf(
      'element a {',
      '}',
      'classDef hot fill:red;stroke:blue;',
      'a:::hot',
      'style a color:navy;',
    )
    expect(model.node('a')!.cssStyles).toEqual(['fill:red', 'stroke:blue', 'color:navy'])
  })

  it('applies up to a million declarations', () => {
    const model = new RequirementModel()
    const { cssStyles } = model.addElement('a')
    // Reaches the limit exactly, which is still allowed. The single declaration afterwards would
    // be number 1,000,001 and is refused before it is added.
    model.setCssStyle(['a'], Array(1_000_000).fill('a:b'))
    expect(cssStyles).toHaveLength(1_000_000)
    expect(() => model.setCssStyle(['a'], ['a:b'])).toThrow('applies too many style declarations.')
  })
})

describe('the drawing of a requirement diagram', () => {
  const lamp = ['requirement lamp {', 'id: 1', 'risk: low', '}']
  const element = (name: string) => [`element ${name} {`, '}']

  it('is empty if only unknown names are related', () => {
    // Neither name is defined, so the relationship is dropped and there is no edge layer, only the
    // empty group for the nodes.
    const { svg, width, height } = renderLines(['a - copies -> b'])
    expect([width, height]).toEqual([16, 16])
    expect(svg).toMatch(/><g class="kiva-nodes"><\/g><\/svg>$/)
  })

  it('shows a table only for fields that have a value', () => {
    const { svg } = renderLines([...lamp, ...element('lens')])
    expect([...svg.matchAll(/kiva-field"[^>]*>([^<]+)/g)].map(([, key]) => key)).toEqual(['ID', 'Risk'])
    // The height consists of 20 for padding, a line in font size 14, and a line in font size 16.
    expect(svg).toMatch(/kiva-element" data-id="lens"[^>]*><rect x="-60" y="-32.5" width="120" height="65"/)
  })

  it('shows "contains" differently from other relationships', () => {
    const { svg } = renderLines([...element('a'), ...element('b'), 'a - contains -> b', 'a - traces -> b'])
    // The box of `a` ends at y = 73, and the center of the ring lies one radius of 6 below it, at
    // 79.
    expect(svg).toMatch(
      /kiva-edge kiva-relationship-contains" data-id="a-b-0"><path d="[^"]*"\/><circle class="kiva-marker" cx="[\d.]+" cy="79" r="6"\/><path /,
    )
    expect(svg).toMatch(
      /kiva-relationship-arrow" data-id="a-b-1"><path d="[^"]*" stroke-dasharray="5 4"\/><path /,
    )
    expect(svg).toMatch(/kiva-edge-labels" font-size="14" fill="var\(--_m\)">.*«contains».*«traces»/)
  })

  it('keeps the ends of relationships and loops apart', () => {
    const { svg } = renderLines([
      ...element('a'),
      ...element('b'),
      'a - traces -> b',
      'a - copies -> b',
      'a - refines -> a',
    ])
    const starts = [...svg.matchAll(/data-id="a-b-\d"><path d="M([\d.]+),/g)].map(([, x]) => Number(x))
    expect(Math.abs(starts[0]! - starts[1]!)).toBe(28)
    // The feet are 12 above and below the center of the box at 40.5. The back reference requires
    // both to have the same x, the right border of the box.
    expect(svg).toMatch(/data-id="a-a-2"><path d="M([\d.]+),28.5C[\d.]+,28.5 [\d.]+,52.5 \1,52.5"/)
  })

  it('connects all lines to their boxes, even if loops need more space than their box', () => {
    const loops = ['a - refines -> a', 'a - copies -> a']
    const { svg } = renderLines([
      'direction LR',
      ...element('a'),
      ...element('b'),
      'a - traces -> b',
      ...loops,
    ])
    const middle = Number(/data-id="a" transform="translate\(([\d.]+)/.exec(svg)![1])
    // The line has to start at the border, half of the width of 120 from the center. Space
    // reserved for the loops must not move that point.
    expect(Number(/data-id="a-b-0"><path d="M([\d.]+)/.exec(svg)![1])).toBeCloseTo(middle + 60, 1)
  })

  it('changes to a vertical layout if it is too wide', () => {
    const lines = [
      'direction LR',
      ...['a', 'b', 'c', 'd'].flatMap(element),
      'a - copies -> b',
      'b - copies -> c',
      'c - copies -> d',
    ]
    // Four boxes of width 120 take 480 in a row, and the gaps with their labels add the rest. Top
    // down, the width is that of one column.
    expect(renderLines(lines).width).toBeGreaterThan(700)
    expect(renderLines(lines, { maxWidth: 500 }).width).toBeLessThan(200)
  })

  it('measures a label again if its font weight changes', () => {
    const label = layoutLabel('lamp<br>lens', false, fallbackMeasurer, 16, 280)
    const bold = restyleLabel(label, BOLD_BIT, fallbackMeasurer)
    // `lamp` is the wider of the two lines, so its bold width has to be the width of the whole
    // label.
    expect(bold.width).toBeCloseTo(fallbackMeasurer.width('lamp', 16, BOLD_BIT))
    // `toBe` checks identity: without a change of style, the same label comes back instead of a
    // copy.
    expect(restyleLabel(label, 0, fallbackMeasurer)).toBe(label)
  })
})

it.each(seeds(30))('boxes never overlap, and lines end at their boxes (seed %i)', seed => {
  const random = randomFrom(seed)
  const randomBelow = (max: number) => Math.floor(random() * max)
  const count = 2 + randomBelow(9)
  const lines = [`direction ${['TB', 'BT', 'LR', 'RL'][randomBelow(4)]}`]
  // About half of the requirements get a text of 1 to 20 words, so that boxes of very different
  // sizes are placed next to each other.
  for (let at = 0; at < count; at++)
    lines.push(
      `requirement n${at} {`,
      ...(random() < 0.5 ? [`text: ${'word '.repeat(1 + randomBelow(20))}`] : []),
      '}',
    )
  // Adds up to 3 * count - 1 relationships. Both ends are drawn independently, so loops and
  // repeated pairs occur as well.
  for (let at = randomBelow(3 * count); at > 0; at--)
    lines.push(`n${randomBelow(count)} - traces -> n${randomBelow(count)}`)
  const { svg } = renderLines(lines)

  const box =
    /data-id="(\w+)" transform="translate\((\S+?),(\S+?)\)"><rect x="\S+" y="\S+" width="(\S+)" height="(\S+)"/g
  // Reads the boxes back from the SVG, so the checks apply to what is written and not to values
  // inside the layout.
  const boxes = new Map(
    [...svg.matchAll(box)].map(([, id = '', ...numbers]): [string, PlacedBox] => {
      const [x, y, w, h] = numbers.map(Number) as [number, number, number, number]
      return [id, { w, h, box: { x, y, w, h, isGroup: false }, node: { id } }]
    }),
  )
  // Without this, a box that the pattern misses would silently be left out of the search for
  // overlaps.
  expect(boxes.size).toBe(count)
  expect(findOverlaps([...boxes.values()])).toEqual([])
  // Captures the start of the line and the second point of the marker, which is the tip of the
  // arrow.
  const edge =
    /data-id="(\w+)-(\w+)-\d+"><path d="M([^,]+),([\d.-]+)[^>]*><path class="kiva-marker" d="M[^L]+L([^,]+),([\d.-]+)L/g
  const ends = [...svg.matchAll(edge)].flatMap(([, from, to, sx, sy, ex, ey]): LineEnd[] => [
    [boxes.get(from!)!, Number(sx), Number(sy)],
    [boxes.get(to!)!, Number(ex), Number(ey)],
  ])
  // Two ends for each relationship prove that the pattern has found every line before the ends are
  // checked.
  expect(ends).toHaveLength(2 * lines.filter(line => line.includes('traces')).length)
  expect(findLooseEnds(ends)).toEqual([])
})

it.each(seeds(3))('any text results in a drawing or a KivaError (seed %i)', seed => {
  const random = randomFrom(seed)
  const pieces = [
    ...[
      'a',
      'b',
      '灯',
      '"',
      '\n',
      '\n',
      '\n',
      ' ',
      '{',
      '}',
      ':',
      ':::',
      ' - ',
      ' -> ',
      ' <- ',
      'contains',
      ',',
    ],
    ...[
      'requirement a {\nid: 1\n}\n',
      'element b {\n}\n',
      'a - contains -> b',
      'a - copies -> a',
      'direction LR',
    ],
    ...['classDef x fill:red', 'class a,b x', 'style b fill:#000', 'title x', 'accTitle: x', 'risk: low\n'],
  ]
  for (let round = 0; round < 700; round++) {
    // `Array.from` drops the fraction of the length, so a text has between 0 and 24 pieces.
    const parts = Array.from({ length: random() * 25 }, () => pieces[Math.floor(random() * pieces.length)]!)
    // Joining without a separator creates unusual tokens, while line breaks give more complete
    // statements that get as far as the drawing.
    const text = parts.join(random() < 0.5 ? '' : '\n')
    try {
      renderLines([text])
    } catch (error) {
      // The text is part of the message, with escaped line breaks, so that a failure can be
      // repeated. The original error is kept as the cause.
      if (!(error instanceof KivaError)) throw new Error(JSON.stringify(text), { cause: error })
    }
  }
})

const elements = (count: number) => Array.from({ length: count }, (_, at) => `element e${at} {\n}`).join('\n')
/**
 * `names(3, 'c')` gives `c0,c1,c2`. With the default letter, the names match those from
 * `elements`.
 */
const names = (count: number, letter = 'e') => Array.from({ length: count }, (_, at) => letter + at).join(',')

// 900 elements with 4000 classes would be 3.6 million assignments, so that case ends at the limit
// of a million. The last case stays within it: 500,000 assignments, then 1000 definitions that
// each copy one declaration to 500 elements.
it.each([
  ['spaces', ' '.repeat(45_000)],
  ['quotes', '"'.repeat(45_000)],
  ['directions', 'direction '.repeat(4_500)],
  ['titles', 'title '.repeat(7_500)],
  ['many classes for many elements', `${elements(900)}\nclass ${names(900)} ${names(4000, 'c')}`],
  [
    'classes again and again',
    `${elements(500)}\nclass ${names(500)} ${names(1000, 'c')}\n${'classDef c1 a:b\n'.repeat(1000)}`,
  ],
])('takes no longer to read %s than other text', (_, text) => {
  // `errorOf` returns a string even if the text is rejected, so only the time counts here and not
  // whether the text is valid.
  expect(cpuTime(() => errorOf(text))).toBeLessThan(1500)
})
