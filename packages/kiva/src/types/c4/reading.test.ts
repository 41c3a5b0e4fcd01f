/*
 * Checks how C4 texts are read, mostly by parsing short texts and comparing the resulting model or
 * error message. Small helpers add the header and the final line break, so the cases contain only
 * the statements that matter. Besides fixed cases, random mixtures of fragments check that nothing
 * but a `KivaError` is thrown, and long repetitive texts check the speed of the lexer alone.
 */
import { expect, it } from 'vitest'
import { KivaError } from '../../contract/diagramError.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { seeds } from '../../testing/random.ts'
import { randomText } from '../../testing/renderDiagram.ts'
import type { C4Model } from './c4Model.ts'
import { c4ElementKindByToken, c4Keywords } from './keywords.ts'
import { lexC4 } from './lexC4.ts'
import { parseC4 } from './parseC4.ts'

const modelOf = (...lines: string[]): C4Model => parseC4(`${['C4Context', ...lines].join('\n')}\n`)

/**
 * Returns the message of a rejected text on one line, without its second and third lines, or
 * `none` if the text is valid. Other errors are thrown again, so a crash in the parser fails the
 * test instead of looking like a rejected text.
 */
function errorOf(text: string): string {
  try {
    parseC4(`${text}\n`)
  } catch (error) {
    if (error instanceof KivaError) return error.message.split('\n').toSpliced(1, 2).join(' ')
    throw error
  }
  return 'none'
}

/** Returns the attributes of a statement: a container stores them in these fields, in this order. */
function attributesOf(list: string): (string | undefined)[] {
  const [shape] = modelOf(`Container(${list})`).shapes
  return [shape!.alias, shape!.label, shape!.techn, shape!.descr, shape!.sprite]
}

it('there are 48 keywords, and each element has a kind', () => {
  expect(c4Keywords.size).toBe(48)
  // A map keeps the order of insertion, so this also fails if the keywords are only reordered.
  expect([...c4ElementKindByToken.values()]).toEqual([
    ...['person', 'external_person'],
    ...['system', 'system_db', 'system_queue'],
    ...['external_system', 'external_system_db', 'external_system_queue'],
    ...['container', 'container_db', 'container_queue'],
    ...['external_container', 'external_container_db', 'external_container_queue'],
    ...['component', 'component_db', 'component_queue'],
    ...['external_component', 'external_component_db', 'external_component_queue'],
  ])
})

// Two or three commas in a row both leave one empty attribute, and four leave two. A keyed
// attribute uses up its position: in `a, "A", $sprite="db", "d"` it's the third, so `techn` stays
// undefined and `"d"`, the fourth, becomes `descr`.
it.each([
  ['a,,"d"', ['a', '', 'd', '', undefined]],
  ['a,,,"d"', ['a', '', 'd', '', undefined]],
  ['a,,,,"d"', ['a', '', '', 'd', undefined]],
  [',"A"', ['', 'A', '', '', undefined]],
  ['"a" "A"', ['a', 'A', '', '', undefined]],
  ['" a ", "", "t", "", "s"', ['a', '', 't', '', 's']],
  ['"银行", "Q&A ) ,", "t"', ['银行', 'Q&A ) ,', 't', '', undefined]],
  ['a, "A", $sprite="db", "d"', ['a', 'A', undefined, 'd', 'db']],
  ['a, $label="L", $descr="x", $constructor="y"', ['a', 'L', undefined, undefined, undefined]],
])('reads the attributes of (%s)', (list, attributes) => {
  const actual = attributesOf(list)
  // For the row with `$descr`, the map of unknown keys is compared instead of the fields. Plain
  // objects inherit a property named `constructor`, so this key shows that it's treated like any
  // other.
  if (list.includes('$descr'))
    expect(modelOf(`Container(${list})`).shapes[0]!.extra).toEqual(new Map([['constructor', 'y']]))
  else expect(actual).toEqual(attributes)
})

/**
 * Has to match the list in `parseC4.ts` word for word, because some cases compare the whole
 * message.
 */
const FIRST =
  "'title', 'accDescription', 'acc_title', 'acc_descr', 'acc_descr_multiline_value', 'PERSON', 'REL'"
/**
 * A text that starts with a direction is rejected with the list of all headers, so the token that
 * was found is also among the expected ones.
 */
const HEADER = /^Parse error on line 1: Expecting 'direction_tb', .*'C4_DEPLOYMENT', got 'direction_tb'$/

// `errorOf` adds the final line break. The first case therefore gets past the header line and
// fails at the end of the text, where a first statement is required.
it.each<[string, string | RegExp]>([
  ['C4Context', `Parse error on line 1: Expecting ${FIRST}, got 'EOF'`],
  ['direction TB', HEADER],
  ['C4Contexts', 'Lexical error on line 1. Unrecognized text.'],
  ['C4Context\nPerson(a, "A")\ndirection LR', /'NEWLINE', 'EOF', got 'direction_lr'$/],
  ['C4Context\nRel(a, b, "direction LR")', /^none$/],
  ['C4Context\nPerson(a, "A") %% c\nPerson(b, "B")', /^none$/],
  ['C4Context\nPerson (a, "A")', /^Lexical error on line 2/],
  ['C4Context\nPerson(a, "A"); Person(b, "B")', /^Lexical/],
  ['C4Context\ntitle a # b', /^Lexical/],
  ['C4Context\nPerson()', /Expecting 'STR', 'STR_KEY', 'ATTRIBUTE', 'ATTRIBUTE_EMPTY', got 'NEWLINE'$/],
  ['C4Context\nPerson(a,\n"A")', /'NEWLINE', 'EOF', got '\$end'$/],
  ['C4Context\nPerson(a, $tags="")', /Expecting 'STR_VALUE', got/],
  ['C4Context\nPerson(a, $tags=x)', /^Lexical/],
  ['C4Context\nBoundary(b, "B") { Person(a, "A")', /Expecting 'NEWLINE', got 'PERSON'$/],
  ['C4Context\nBoundary(b, "B")\nPerson(a, "A")', /Expecting 'LBRACE', got 'PERSON'$/],
  ['C4Context\nBoundary(b, "B") }', /Expecting 'NEWLINE', 'LBRACE', got 'RBRACE'$/],
  ['C4Context\nBoundary(b, "B") {\n}', `Parse error on line 3: Expecting ${FIRST}, got 'RBRACE'`],
  ['C4Context\nBoundary(b, "B") {\ntitle x\n}', /got 'title'$/],
  ['C4Context\nBoundary(b, "B") {\nPerson(a, "A")', /Expecting 'NEWLINE', 'RBRACE', got 'EOF'$/],
  ['C4Context\nPerson(a, "A")\n}', /Expecting 'NEWLINE', 'EOF', got 'RBRACE'$/],
])('parsing %j reports the expected error, if any', (text, message) => {
  // Strings must equal the whole message, while patterns check a part of it. Joining the remaining
  // lines may leave a space at the end, hence `trim`.
  if (typeof message === 'string') expect(errorOf(text).trim()).toBe(message)
  else expect(errorOf(text).trim()).toMatch(message)
})

// Covers each place where a brace may stand: at the end of the macro's line, alone on the next
// line, before a statement on the same line, and closing right after a statement.
it('reads all forms of boundaries', () => {
  const { boundaries, shapes } = modelOf(
    'Enterprise_Boundary("b") {',
    '  Person(p, "P") }',
    'System_Boundary(s, "S", "tag", "link")',
    '{',
    '  Container_Boundary(c, "C")',
    '  { System(x, "X")',
    '    title In a boundary',
    '  }',
    '  Node_L(n, "N", "Linux", "d", "db") {',
    '    System(y, "Y")',
    '  }',
    '}',
    'System(z, "Z")',
  )
  // The global boundary is always first, so `s` has index 2 and `n` index 4 below.
  // `Enterprise_Boundary("b")` has no label, so the inserted type `ENTERPRISE` ends up as its
  // label and `type` keeps the value `system`.
  expect(boundaries.map(({ alias, label, type, parent }) => [alias, label, type, parent?.alias])).toEqual([
    ['global', 'global', 'global', undefined],
    ['b', 'ENTERPRISE', 'system', 'global'],
    ['s', 'S', 'SYSTEM', 'global'],
    ['c', 'C', 'CONTAINER', 's'],
    ['n', 'N', 'Linux', 's'],
  ])
  // The inserted type moves the attributes after the label back by one, so `"tag"` and `"link"`
  // are read as the fourth and fifth.
  expect(boundaries[2]).toMatchObject({ tags: 'tag', link: 'link' })
  expect(boundaries[4]).toMatchObject({ descr: 'd', sprite: 'db', nodeType: 'nodeL' })
  expect(shapes.map(({ alias, parent }) => `${alias} in ${parent.alias}`)).toEqual([
    ...['p in b', 'x in c', 'y in n', 'z in global'],
  ])
})

it('keeps the content of a boundary that is opened again inside itself', () => {
  const { boundaries } = modelOf(
    'Boundary(a, "A") {',
    '  Boundary(b, "B") {',
    '    Boundary(a, "A again") {',
    '      Boundary(a, "And again") {',
    '        Person(p, "P")',
    '      }',
    '    }',
    '  }',
    '}',
    'Boundary(c, "C") {',
    '  Boundary(b, "Moved") {',
    '    Person(q, "Q")',
    '  }',
    '}',
  )
  // `a` keeps its first parent when it's opened again inside itself; otherwise it would be its own
  // ancestor. `b` does move to `c`, because `c` isn't inside `b`. Both take the latest label but
  // keep their place in the list, so `b` comes before `c`.
  expect(boundaries.map(({ label, parent }) => [label, parent?.alias])).toEqual([
    ...[
      ['global', undefined],
      ['And again', 'global'],
      ['Moved', 'c'],
      ['C', 'global'],
    ],
  ])
})

it('later statements update existing elements and relations', () => {
  const { shapes, rels } = modelOf(
    'Person(a, "A", "first", "db", "t")',
    'Rel(a, b, "uses", "HTTP")',
    'Rel(b, a, "answers")',
    'Container_Ext(a, "", "Go")',
    'BiRel(a, b, "talks")',
    'BiRel(a, b, "uses")',
    'BiRel(a, b, "listens")',
    'Rel(a, b, "tells")',
    'RelIndex(7, b, c, "x")',
    'Rel(a, "c")',
    'Rel($x="1", b, "keyed")',
    'UpdateElementStyle(a, "red", $borderColor="blue", $shape="Queue")',
    'UpdateElementStyle(late, "red")',
    'UpdateRelStyle(a, b, $offsetY="-40px", $offsetX="12")',
    'UpdateRelStyle(b, a, "red", "blue", "x", "0x1f")',
    'System(late, "Late")',
  )
  // `Container_Ext` replaces the kind, the label and the technology of `a`, even with an empty
  // label. The description and the sprite that it doesn't mention remain from `Person`.
  expect(shapes[0]).toMatchObject({ label: '', kind: 'external_container', techn: 'Go', descr: 'first' })
  expect(shapes[0]).toMatchObject({ sprite: 'db', bgColor: 'red', borderColor: 'blue', shape: 'Queue' })
  // The style for `late` comes before the element exists, so it has no effect.
  expect(shapes[1]!.bgColor).toBeUndefined()
  // `BiRel(a, b, "uses")` turns the first relation into a `birel` instead of adding one, while new
  // labels add relations. `Rel(a, "c")` is missing because it has only two attributes.
  expect(rels.map(({ type, from, to, label }) => [type, from, to, label].join(' '))).toEqual([
    ...[
      'birel a b uses',
      'rel b a answers',
      'birel a b talks',
      'birel a b listens',
      'rel a b tells',
      'rel b c x',
      'rel  b keyed',
    ],
  ])
  // One style statement reaches several relations from `a` to `b`: this one and `rels[2]`. Units
  // are dropped, so `"-40px"` gives -40.
  expect(rels[0]).toMatchObject({ techn: 'HTTP', offsetX: 12, offsetY: -40 })
  // Text without a number gives NaN, and hexadecimal is understood: `0x1f` is 31.
  expect(rels[1]).toMatchObject({ textColor: 'red', lineColor: 'blue', offsetX: Number.NaN, offsetY: 31 })
  expect(rels[2]).toMatchObject({ techn: '', offsetX: 12, offsetY: -40 })
  expect(rels[6]).toMatchObject({ fromAttr: { key: 'x', value: '1' } })
})

it.each([
  ['Rel(a, b, "Uses", "REST")', 'Rel(a, b, "Uses", "WebSocket")', ['rel REST', 'rel WebSocket']],
  ['Rel(a, b, "Uses")', 'Rel_Back(a, b, "Uses")', ['rel ', 'rel_b ']],
  ['Rel_Back(a, b, "Uses")', 'Rel(a, b, "Uses")', ['rel_b ', 'rel ']],
  ['Rel(a, b, "Uses", "REST")', 'Rel(a, b, "Uses", "REST")', ['rel REST']],
  ['Rel(a, b, "Uses", "REST")', 'BiRel(a, b, "Uses")', ['birel REST']],
  ['Rel(a, b, "Uses", "REST")', 'Rel_D(a, b, "Uses", "REST")', ['rel_d REST']],
])('%s and %s are separate relations only if direction or technology differ', (first, second, expected) => {
  // A merged relation takes the type of the second statement but keeps a technology that the
  // second one omits, as in `birel REST`.
  const { rels } = modelOf(first, second)
  expect(rels.map(({ type, techn = '' }) => `${type} ${techn}`)).toEqual(expected)
})

// Labels of dynamic diagrams are numbered by the position of their relation, so merging the
// repeated step would give later steps wrong numbers.
it('a dynamic diagram contains each step, even if it repeats an earlier one', () => {
  const { rels } = parseC4(
    'C4Dynamic\nRel(a, b, "asks")\nRel(b, c, "reads")\nRel(a, b, "asks")\nBiRel(a, b, "talks")\n',
  )
  expect(rels.map(({ type, label }) => `${type} ${label}`)).toEqual([
    'rel asks',
    'rel reads',
    'rel asks',
    'birel talks',
  ])
})

// The columns after the list are `shapeInRow` and `boundaryInRow`. The position decides and not
// the key: in the first row, the 1 comes first and becomes `shapeInRow`. Only the leading whole
// number counts, and values below 1 or without a number leave the defaults of 4 and 2.
it.each([
  ['$c4BoundaryInRow="1", $c4ShapeInRow="3"', 1, 3],
  ['"3.9"', 3, 2],
  ['"0", "-2"', 4, 2],
  ['"abc", "6 boxes"', 4, 6],
])('UpdateLayoutConfig(%s) sets the maximum number of items in a row', (list, shapeInRow, boundaryInRow) => {
  expect(modelOf('Person(a, "A")', `UpdateLayoutConfig(${list})`)).toMatchObject({
    shapeInRow,
    boundaryInRow,
  })
})

// `Front` is the title passed from outside; it stays if the title in the text is blank. An
// `accTitle:` without a value on its line takes the whole next line, so `Person(b, "B")` becomes
// the title and not an element.
it.each([
  ['title  Bank \nPerson(a, "A")', ' Bank ', undefined],
  ['title   \nPerson(a, "A")', 'Front', undefined],
  ['accTitle:  Bank \naccDescr { one\n\n   two\n } Person(a, "A")', 'Bank', 'one\ntwo'],
  ['accTitle:\nPerson(b, "B")\naccDescription  x', 'Person(b, "B")', ' x'],
])('reads the title and description of %j', (text, title, accDescr) => {
  const model = parseC4(`C4Dynamic\n${text}\n`, 'Front')
  expect(model).toMatchObject({ c4Type: 'C4Dynamic', title })
  expect(model.accDescr).toBe(accDescr)
})

/**
 * Mixes complete statements with fragments that are invalid on their own, such as a single quote
 * or an unclosed `UpdateElementStyle(a, `, to reach both valid texts and errors in many places.
 */
const PIECES = [
  ...[
    '\n',
    '\n',
    '\n',
    ' ',
    '{',
    '}',
    '{\n',
    'Person(a, "A")',
    'System_Ext(b,"B")',
    'Boundary(c, "C")',
    'Node(d)',
  ],
  ...[
    'Rel(a, b, "x")',
    'title x',
    'accDescr {',
    'accTitle:',
    '$a="b"',
    'UpdateElementStyle(a, ',
    '"',
    ',',
    '(',
    ')',
  ],
  ...['%% x', 'direction LR', 'UpdateRelStyle(a, b, $offsetX="1")', 'RelIndex(1,a,b,"y")', '灯塔'],
]

it('any text is either parsed or rejected with a KivaError', () => {
  let parsedCount = 0
  for (const seed of seeds(400))
    if (errorOf(randomText(seed, 'C4Context\n', PIECES, 8)) === 'none') parsedCount++
  // Without this, the test would also pass if every text were rejected.
  expect(parsedCount).toBeGreaterThan(0)
})

it('splits long texts into tokens quickly', () => {
  const pieces = [
    'Person(a, "A")\n',
    'Boundary(b, "B") {\n',
    'Person(a,',
    '"',
    '$',
    'title',
    '\n',
    'accDescr',
    '(',
  ]
  for (const piece of pieces) {
    // `repeat` rounds the count down, so each text has about 200,000 characters: `Person(a,` is
    // repeated 22,222 times. Many unclosed brackets and quotes would expose a lexer that searches
    // the rest of the text again at each of them.
    const text = `C4Context\n${piece.repeat(200_000 / piece.length)}`
    expect(
      cpuTime(() => lexC4(text)),
      piece,
    ).toBeLessThan(1000)
  }
})
