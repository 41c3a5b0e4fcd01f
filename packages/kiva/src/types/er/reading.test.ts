/*
 * Checks how entity relationship diagrams are read, from single tokens to the finished model. The
 * token tables call `lexEr` directly, while the other tests go through the public `parse` function
 * and look at the model or the error message. The last table measures the CPU time for long,
 * repetitive texts, where it doesn't matter whether they parse. The helpers put the `erDiagram`
 * line before the given text, so the line numbers in error messages are one higher than in the
 * test data.
 */
import { describe, expect, it } from 'vitest'
import { KivaError } from '../../contract/diagramError.ts'
import { parse } from '../../index.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import type { ErModel } from './erModel.ts'
import { lexEr } from './lexEr.ts'

const modelOf = (...lines: string[]) => parse(['erDiagram', ...lines].join('\n')) as unknown as ErModel

/**
 * Returns 'none' if the text parses, but also if something other than a `KivaError` is thrown.
 * Tests for rejected text therefore need to look for a specific message.
 */
function errorOf(...lines: string[]): string {
  try {
    modelOf(...lines)
  } catch (error) {
    // Replaces the two lines after the first one with an ellipsis, which brings the position and
    // the expected tokens onto one line. Patterns with `.*` can then match across both.
    if (error instanceof KivaError) return error.message.replace(/\n.*\n.*\n/, ' … ')
  }
  return 'none'
}

it.each([
  [
    'CUSTOMER ||--o{ ORDER : places',
    'UNICODE_TEXT ONLY_ONE IDENTIFYING ZERO_OR_MORE UNICODE_TEXT COLON UNICODE_TEXT',
  ],
  ['A--B', 'UNICODE_TEXT'],
  ['A||--o{B', 'UNICODE_TEXT ONLY_ONE IDENTIFYING ZERO_OR_MORE UNICODE_TEXT'],
  ['one-to-many u-turn', 'ONLY_ONE UNICODE_TEXT MD_PARENT UNICODE_TEXT'],
  [
    'classroom Order tomato endpoint one_thing',
    'UNICODE_TEXT UNICODE_TEXT UNICODE_TEXT UNICODE_TEXT UNICODE_TEXT',
  ],
  ['Zero Or More optionally to ONLY ONE', 'ZERO_OR_MORE NON_IDENTIFYING ONLY_ONE'],
  [
    'many(1) many(0) many }o |o }| o|',
    'ONE_OR_MORE ZERO_OR_MORE ZERO_OR_MORE ZERO_OR_MORE ZERO_OR_ONE ONE_OR_MORE ZERO_OR_ONE',
  ],
  ['1 to many', 'ONLY_ONE IDENTIFYING ZERO_OR_MORE'],
  ['1--1', 'ONLY_ONE IDENTIFYING ENTITY_ONE'],
  ['1+ .. 0+', 'ONE_OR_MORE NON_IDENTIFYING ZERO_OR_MORE'],
  ['12 1.5 1a', 'NUM DECIMAL_NUM NUM UNICODE_TEXT'],
  ['"a b" "" "50%" "', 'ENTITY_NAME WORD WORD CHAR'],
  ['A : "which direction LR is"\n\u00a0direction LR', 'UNICODE_TEXT COLON ENTITY_NAME NEWLINE direction_lr'],
  ['accTitle:\nA shop', 'acc_title acc_title_value'],
  [
    '{ varchar(255) a List~String~ b',
    'BLOCK_START ATTRIBUTE_WORD ATTRIBUTE_WORD ATTRIBUTE_WORD ATTRIBUTE_WORD',
  ],
  [
    '{ decimal(10,2) a pk, fk "x"',
    'BLOCK_START ATTRIBUTE_WORD ATTRIBUTE_WORD ATTRIBUTE_KEY CHAR ATTRIBUTE_KEY COMMENT',
  ],
  ['{ `a b` 名称 2fa }', 'BLOCK_START ATTRIBUTE_WORD ATTRIBUTE_WORD CHAR ATTRIBUTE_WORD BLOCK_STOP'],
  ['style A fill:#f9f;', 'STYLE STYLE_TEXT STYLE_TEXT COLON BRKT STYLE_TEXT SEMI'],
  ['style A stroke-width:2.5px', 'STYLE STYLE_TEXT STYLE_TEXT COLON STYLE_TEXT INVALID'],
])('splits %j into the right tokens', (text, kinds) => {
  const actualKinds = lexEr(text).kinds.join(' ')
  // Removes the closing `EOF` and `$end`, so that the rows list only the tokens of their own text.
  expect(actualKinds.replace(/( EOF)?( \$end)?$/, '')).toBe(kinds)
})

it('a generic type extends to the last "~" of its line', () => {
  // The slice skips `BLOCK_START`. The type keeps the comma and the space between its tildes, and
  // the search for the last tilde doesn't go on to the next line.
  expect(lexEr('{ Map~K, V~ entries\nint b').texts.slice(1, 5)).toEqual(['Map~K, V~', 'entries', 'int', 'b'])
})

describe('the parser', () => {
  it('reads entities, and the cardinalities of their relationships', () => {
    // The label is only `places`. The word `order` after it becomes a third entity, distinct from
    // `ORDER` because case matters.
    const { entities, relationships } = modelOf(
      'CUSTOMER ||--o{ ORDER : places order',
      'CUSTOMER }|..o| ORDER : ""',
    )
    expect([...entities.values()].map(({ id }) => id)).toEqual([
      'entity-CUSTOMER-0',
      'entity-ORDER-1',
      'entity-order-2',
    ])
    expect(relationships).toEqual([
      {
        entityA: 'entity-CUSTOMER-0',
        roleA: 'places',
        entityB: 'entity-ORDER-1',
        relSpec: { cardB: 'ONLY_ONE', relType: 'IDENTIFYING', cardA: 'ZERO_OR_MORE' },
      },
      {
        entityA: 'entity-CUSTOMER-0',
        roleA: '',
        entityB: 'entity-ORDER-1',
        relSpec: { cardB: 'ONE_OR_MORE', relType: 'NON_IDENTIFYING', cardA: 'ZERO_OR_ONE' },
      },
    ])
  })

  it('reads attributes, including those in a later block', () => {
    // A exists without attributes before its first block, and then gets a second block with
    // another alias.
    const { entities } = modelOf(
      'A ||--|| B : x',
      'A["A long name"] {',
      '  int id PK, fk "Never & changes"',
      '  string? nickname',
      '}',
      'A["Another"] { date `born on` }',
      'B { }',
    )
    // The first alias stays, although a later statement gives "Another". The attributes below come
    // from both blocks, in the order of the text.
    expect(entities.get('A')).toMatchObject({ id: 'entity-A-0', alias: 'A long name' })
    expect(entities.get('A')!.attributes).toEqual([
      { type: 'int', name: 'id', keys: ['PK', 'fk'], comment: 'Never & changes' },
      { type: 'string?', name: 'nickname', keys: [], comment: '' },
      { type: 'date', name: 'born on', keys: [], comment: '' },
    ])
    expect(entities.get('B')!.attributes).toEqual([])
  })

  it('reads nested groups, and adds each entity only to the first group that ends', () => {
    // B occurs in both groups, but Inner ends first and keeps it. Outer therefore lists only Inner
    // and C.
    const { subgraphs, direction, relationships } = modelOf(
      'subgraph Outer [The outer part]',
      '  direction LR',
      '  subgraph Inner',
      '    A ||--|| B : x',
      '  end',
      '  B ||--|| C : y',
      'end',
      'Outer ||--|| D : z',
    )
    // Groups are in the order in which they end, so the inner one comes first.
    expect(subgraphs).toMatchObject([
      { id: 'Inner', nodes: ['A', 'B'], title: 'Inner' },
      { id: 'Outer', nodes: ['Inner', 'C'], title: 'The outer part', dir: 'LR' },
    ])
    // The `direction LR` inside Outer doesn't change the direction of the diagram. `Outer` in the
    // last relationship means the group, so its id is used and no entity of that name is created.
    expect([direction, relationships[2]!.entityA]).toEqual(['TB', 'Outer'])
  })

  it('reads the styles of entities and groups', () => {
    // `class A early` comes before A exists and has no effect on it, so `early` is missing from
    // the classes below.
    const { entities, subgraphs, classes } = modelOf(
      'class A early',
      'subgraph G',
      'A:::hot,big',
      'end',
      'class A,G late',
      'classDef hot,big fill:#f00,color:white',
      'style A,G stroke-dasharray:5 5;',
    )
    expect(entities.get('A')).toMatchObject({
      cssClasses: 'default hot big late',
      cssStyles: ['stroke-dasharray:55'],
    })
    expect(subgraphs[0]).toMatchObject({ classes: ['late'], cssStyles: ['stroke-dasharray:55'] })
    // Both names of the `classDef` get the same styles. Only the `color` style is also listed as a
    // text style.
    expect(classes.get('big')).toEqual({
      id: 'big',
      styles: ['fill:#f00', 'color:white'],
      textStyles: ['color:white'],
    })
  })

  // A string has to occur somewhere in the message, while a pattern can also fix its start or end,
  // for example to show that 'END' is expected only inside an open subgraph.
  it.each([
    ['A ||--|| B', "Expecting 'COLON', got 'NEWLINE'"],
    ['A[two words]', "Expecting 'SQE', got 'UNICODE_TEXT'"],
    ['A { int b', "Expecting 'ATTRIBUTE_WORD', got '$end'"],
    ['A { int }', "Expecting 'ATTRIBUTE_WORD', '?', got 'BLOCK_STOP'"],
    ['A { int? }', "Expecting 'ATTRIBUTE_WORD', got 'BLOCK_STOP'"],
    ['A || B : x', "Expecting 'NON_IDENTIFYING', 'IDENTIFYING', got 'UNICODE_TEXT'"],
    ['A ||-- B : x', "Expecting 'ZERO_OR_ONE', 'ZERO_OR_MORE', 'ONE_OR_MORE', 'ONLY_ONE', 'MD_PARENT', got"],
    ['subgraph S\nA', /^Parse error on line 3.*Expecting 'END', 'EOF', 'NEWLINE', .*, got '\$end'$/],
    ['end', /Expecting 'EOF', 'NEWLINE', 'title', .*, got 'END'$/],
    ['A ?', /got '\?'$/],
    ['A\nstyle A stroke-width:2.5px', 'Lexical error on line 3. Unrecognized text.'],
  ])('rejects %j', (text, message) => {
    if (typeof message === 'string') expect(errorOf(text)).toContain(message)
    else expect(errorOf(text)).toMatch(message)
  })
})

// Each text repeats something thousands of times, so that work that grows with the square of the
// length would show in the measured time.
it.each([
  ['spaces', ' '.repeat(45_000)],
  ['lines that contain one space', ' \n'.repeat(22_000)],
  ['quotes', '"'.repeat(45_000)],
  ['directions', 'direction '.repeat(4_500)],
  ['digits', '1'.repeat(45_000)],
  ['ones', '1 '.repeat(22_000)],
  ['generic types', `A { ${'a~ '.repeat(15_000)}`],
  ['unpaired tildes', `A { ${'a~\n'.repeat(15_000)}`],
  ['many names with many styles', `${repeatName('A')}\nstyle ${repeatName(',A')}x ${repeatName(',a:b')}`],
  [
    'many names with many classes',
    `${repeatName(' A')}\nclass ${repeatName(',A').slice(1)} ${repeatName(',b').slice(1)}`,
  ],
])('parsing %s takes no longer than parsing other text', (_, text) => {
  // `errorOf` catches the `KivaError` of texts that don't parse, so only the time decides.
  expect(cpuTime(() => errorOf(text))).toBeLessThan(1000)
})

/**
 * Appends the numbers 0 to 1499 to copies of `start`. `repeatName(',b').slice(1)` gives a list
 * from `b0` to `b1499` without a comma in front.
 */
function repeatName(start: string): string {
  return Array.from({ length: 1500 }, (_, at) => `${start}${at}`).join('')
}
