/*
 * Checks the reading of use case diagrams from tokens to the finished model. The lexer and the
 * JSON helpers are called directly, while everything else goes through the public `parse`, with a
 * header line put before the given text. The tables of errors tell semantic errors, where
 * statements contradict each other, from syntax errors, and pin down wording and positions. The
 * last group feeds long, repetitive texts to the parser and limits the CPU time, whether or not
 * the text is valid.
 */
import { describe, expect, it } from 'vitest'
import { KivaError } from '../../contract/diagramError.ts'
import { parse } from '../../index.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { jsonErrorPosition, jsonPointerEntries, parseJsonObjectRoot } from './jsonTable.ts'
import { lexUsecase } from './lexUsecase.ts'
import type { UsecaseModel } from './usecaseModel.ts'
import type { UsecaseStatement } from './usecaseSyntaxTree.ts'

const modelOf = (...lines: string[]) =>
  parse(['usecase-beta', ...lines].join('\n')) as unknown as UsecaseModel

/**
 * Returns the error so that tests can look at several of its fields. If parsing succeeds or fails
 * with an error of another class, this throws and the test fails.
 */
function errorOf(...lines: string[]): KivaError {
  try {
    modelOf(...lines)
  } catch (error) {
    if (error instanceof KivaError) return error
  }
  throw new Error('No error of the library')
}

// Several cases depend on context. `%%` starts a comment only at the start of a line, after
// optional spaces, and is two PERCENT tokens elsewhere. `accDescr {` without a closing brace falls
// back to a plain identifier and LBRACE. `--o` is one arrow, but `---o` is a line followed by the
// identifier `o`.
it.each([
  ['usecase-beta\n', 'USECASE NEWLINE'],
  [
    'actor Actor actors INCLUDE eXtend END endpoint',
    'ACTOR IDENTIFIER IDENTIFIER INCLUDE EXTEND IDENTIFIER IDENTIFIER',
  ],
  ['style-x font-size a-b-', 'STYLE DASH IDENTIFIER CSS_IDENTIFIER CSS_IDENTIFIER DASH'],
  ['12 2px 1.5em .5 1.5e3', 'IDENTIFIER IDENTIFIER NUMBER NUMBER NUMBER IDENTIFIER'],
  [
    '--> ---> -- --- --o ---o --|>',
    'FORWARD_SOLID FORWARD_SOLID MARKERLESS_SOLID MARKERLESS_SOLID FORWARD_CIRCLE MARKERLESS_SOLID IDENTIFIER GENERALIZATION',
  ],
  [
    '---|> <-- <--- <- ..>',
    'MARKERLESS_SOLID CSS_PUNCTUATION LABEL_PUNCTUATION BACKWARD_SOLID BACKWARD_SOLID LABEL_PUNCTUATION DASH DEPENDENCY_ARROW',
  ],
  ['o-- x--> o -->', 'BACKWARD_CIRCLE BACKWARD_CROSS LABEL_PUNCTUATION IDENTIFIER FORWARD_SOLID'],
  ['  %% a\na %% b', 'COMMENT NEWLINE IDENTIFIER PERCENT PERCENT IDENTIFIER'],
  [
    '<<>> << a >> << >>',
    'STEREOTYPE_START STEREOTYPE_END STEREOTYPE_START STEREOTYPE_TEXT STEREOTYPE_END STEREOTYPE_START UNCLOSED_STEREOTYPE_TEXT',
  ],
  [
    '#f90 #x \\, \\ ; ::: ::',
    'HASH_COLOR CSS_PUNCTUATION IDENTIFIER CSS_ESCAPED_COMMA LABEL_PUNCTUATION LABEL_PUNCTUATION CLASS_SEPARATOR COLON COLON',
  ],
  [
    '用户 登录 "a\'b" "`a\nb`" "`a',
    'LABEL_SYMBOL LABEL_SYMBOL PLAIN_STRING MARKDOWN_STRING UNCLOSED_MARKDOWN_STRING',
  ],
  [
    'accTitle: a\na accTitle: b\naccDescr {\na}',
    'ACC_TITLE_LINE NEWLINE IDENTIFIER IDENTIFIER COLON IDENTIFIER NEWLINE ACC_DESCR_BLOCK',
  ],
  ['accDescr {', 'IDENTIFIER LBRACE'],
  ['json a@{"b": "}\\"}"} json', 'JSON_DECLARATION_START JSON_OBJECT_LITERAL JSON'],
  ['json a @ {"b": 1', 'JSON_DECLARATION_START UNCLOSED_JSON_OBJECT_LITERAL'],
])('splits %j into the tokens %j', (text, types) => {
  // The lexer ends its list with three EOF entries, so looking two tokens beyond the first one
  // still finds EOF.
  expect(lexUsecase(text).types.join(' ')).toBe(`${types} EOF EOF EOF`)
})

describe('a JSON table', () => {
  // Writes each row as `key=value`. Further values of a list have an empty key, which is why rows
  // such as `=2` appear.
  const rowsOf = (text: string) => {
    // The function gives the place of the table in the diagram. A fixed place will do, as these
    // texts are valid JSON.
    const { value, propertyOrder } = parseJsonObjectRoot(text, () => [1, 1])
    return jsonPointerEntries(value, propertyOrder).map(({ key, value: cellText }) => `${key}=${cellText}`)
  }

  // Plain objects would list the keys `2` and `10` in ascending order, so the rows need the
  // separate `propertyOrder` to keep `10` first. A repeated key keeps its first place but takes
  // its last value. Integers beyond 2^53, such as 9007199254740993, must keep their digits, which
  // a JavaScript number can't guarantee. A list that contains an object gets one row per entry
  // with an index.
  it.each([
    ['{}', ['={}']],
    ['{"b": 1, "a": {"x": true}}', ['b=1', 'a.x=true']],
    ['{"10": 1, "2": 1.50, "a": 1e3}', ['10=1', '2=1.5', 'a=1000']],
    ['{"tags": ["x", 2, null, false]}', ['tags=x', '=2', '=null', '=false']],
    ['{"list": [1, {"k": "v"}], "e": [], "o": {}}', ['list[0]=1', 'list[1].k=v', 'e=[]', 'o={}']],
    ['{"a": {"x": 1}, "b": 2, "a": 3}', ['a=3', 'b=2']],
    ['{"a/b~c": {"2": "\\u00e9", "1": 0}}', ['a/b~c.2=é', 'a/b~c.1=0']],
    [
      '{"id": 175928847299117063, "n": -9007199254740993, "m": [9007199254740992]}',
      ['id=175928847299117063', 'n=-9007199254740993', 'm=9007199254740992'],
    ],
  ])('%s has the rows %j', (text, rows) => expect(rowsOf(text)).toEqual(rows))

  // The map goes from the JSON pointer of an object to its keys, with the empty pointer for the
  // root. The first `a` had the key `x`, but 3 replaces it, so there is no entry for `/a`. The
  // list `/b` has none either, as only objects have keys.
  it('ignores the keys of objects that a later value replaces', () => {
    const { propertyOrder } = parseJsonObjectRoot('{"a": {"x": 1}, "b": [{"y": {}}], "a": 3}', () => [1, 1])
    expect([...propertyOrder]).toEqual([
      ['', ['a', 'b']],
      ['/b/0', ['y']],
      ['/b/0/y', []],
    ])
  })

  // JavaScript engines word these errors differently: some give line and column, some an offset,
  // some neither.
  it.each([
    ['bad at line 1 column 7', [4, 16]],
    ['bad at line 2 column 3', [5, 3]],
    ['bad at position 12', [5, 3]],
    ['Unexpected end of JSON input', [5, 5]],
    ['bad', undefined],
  ])('finds the position of the error %j', (message, position) => {
    expect(jsonErrorPosition(message, '{"a": 1,\r\n"b"}', 4, 10)).toEqual(position)
  })

  it('reports the position of an error in the text that the user wrote', () => {
    const { message, line, code } = errorOf('%% a comment', 'a', 'json x@{"a": 1,', '  b}')
    expect([line, code]).toEqual([5, 'syntax'])
    expect(message).toMatch(/^Invalid JSON: .* \(line 5, column 3\)$/)
  })
})

describe('a use case diagram', () => {
  it('contains elements, boundaries, relationships and notes', () => {
    const { actors, useCases, systemBoundaries, relationships, notes, direction } = modelOf(
      'actor Customer, Clerk("The clerk") <<staff>>',
      'systemBoundary Shop["The shop"]',
      '  order("Order a lamp"):::hot',
      '  stock["Stock"]',
      'end',
      'Customer -- often --> order',
      'order ..> : INCLUDE pay',
      'p e1@--> q',
      'Clerk --|> Customer',
      'note for order Only in stock',
      'direction TD',
    ) as UsecaseModel
    expect([...actors.values()]).toMatchObject([
      { id: 'Customer', type: 'normal' },
      { id: 'Clerk', label: 'The clerk', stereotype: 'staff' },
    ])
    // `pay`, `p` and `q` are never declared on their own. They become use cases because a
    // relationship mentions them, and they follow the others in the order of the text.
    expect([...useCases.values()]).toMatchObject([
      { id: 'order', label: 'Order a lamp', shape: 'ellipse', classes: ['hot'], parentId: 'Shop' },
      { id: 'stock', shape: 'rect', parentId: 'Shop' },
      { id: 'pay', shape: 'ellipse' },
      { id: 'p' },
      { id: 'q' },
    ])
    expect(systemBoundaries.get('Shop')).toMatchObject({ label: 'The shop', members: ['order', 'stock'] })
    // The relationship with the id `e1` uses up no number, so the one after it is `edge-2`.
    // `INCLUDE` is accepted in capitals and shown in lower case.
    expect(relationships).toMatchObject([
      { id: 'edge-0', source: 'Customer', target: 'order', label: 'often', arrowType: 0 },
      { id: 'edge-1', type: 'include', label: 'include' },
      { id: 'e1', explicitId: true },
      { id: 'edge-2', type: 'generalization' },
    ])
    // Notes are numbered from 0, and the direction TD is stored as TB.
    expect([notes.get('note-0')!.label, direction]).toEqual(['Only in stock', 'TB'])
  })

  // Characters outside Latin script become underscores, so `登录`, `注册` and `支付` would all be `__`.
  // The later ones get a number, while the repeated `登录` must find its first id again. `Log_in`
  // refers to the use case labelled `Log in`, because that is the id generated from the label.
  it("has a separate id for each label that isn't in Latin script", () => {
    const { useCases, relationships } = modelOf(
      '"登录" --> "注册"',
      '"登录" --> "Log in"',
      'Log_in --> "支付"',
    )
    expect([...useCases.values()].map(({ id, label }) => `${id} ${label}`)).toEqual([
      '__ 登录',
      '__2 注册',
      'Log_in Log in',
      '__3 支付',
    ])
    expect(relationships.map(({ source, target }) => `${source} ${target}`)).toEqual([
      '__ __2',
      '__ Log_in',
      'Log_in __3',
    ])
  })

  // The name on the left is the source even if the arrow points to it, as in `a <-- b`; only
  // `arrowType` tells the difference. More dashes make a pointed or plain line longer: two give a
  // `minlen` of 1, four give 3. A line that starts with a circle stays at 1 even though it closes
  // with three dashes.
  it.each([
    ['a --> b', 0, 1],
    ['a ----> b', 0, 3],
    ['a <-- b', 1, 1],
    ['a <-- x y --- b', 1, 2],
    ['a --- b', 2, 2],
    ['a -- x --o b', 3, 1],
    ['a --x b', 4, 1],
    ['a o-- x --- b', 5, 1],
    ['a x-- b', 6, 1],
  ])('supports the arrow in %s', (text, arrowType, minlen) => {
    expect(modelOf(text).relationships).toMatchObject([{ source: 'a', target: 'b', arrowType, minlen }])
  })

  // Ids are case-sensitive, so the actor `A` and the use case `a` are separate. `class edge-0 big`
  // comes before the relationship it names and before the definition of `big`, so references must
  // be resolved after the whole text is read.
  it('applies metadata, classes and styles', () => {
    const { actors, relationships, systemBoundaries, statements, classDefs } = modelOf(
      'actor A@{',
      '  icon: "user"',
      '',
      '',
      '  business: false,',
      '',
      '',
      '}',
      'systemBoundary S@{ type: package }',
      'end',
      'a e@--> b',
      'e@{ animation: slow }',
      'class A,e hot',
      'class edge-0 big',
      'A --> b',
      'style A font-family:a\\, b, --mine: 1px',
      'classDef hot,big fill:#f90, stroke-width:2px',
    )
    // The doubled backslash is a single one in the diagram. It keeps the comma within the value,
    // so `font-family:a, b` is one style and `--mine: 1px` the next.
    expect(actors.get('A')).toMatchObject({
      type: 'icon',
      icon: 'user',
      classes: ['hot'],
      styles: ['font-family:a, b', '--mine: 1px'],
    })
    // Setting `animation` alone also turns `animate` on.
    expect(relationships).toMatchObject([
      { id: 'e', animate: true, animation: 'slow', classes: ['hot'] },
      { id: 'edge-0', classes: ['big'] },
    ])
    expect(systemBoundaries.get('S')!.type).toBe('package')
    // The parser records such a statement as `metadata`. The kind in the model shows that the
    // target turned out to be a relationship.
    expect(statements.find(({ kind }) => kind === 'edgeMetadata')).toMatchObject({ edges: [{ id: 'e' }] })
    expect(classDefs.get('big')!.styles).toEqual(['fill:#f90', 'stroke-width:2px'])
  })

  it('has an outline with the position of each statement', () => {
    const { statements, source, headerSpan } = modelOf(
      '',
      'systemBoundary S',
      'a(A)',
      'end',
      'actor B --> a',
      'a -- x --> "c d"',
      'json t@{}:::k',
      'note for a hello',
    )
    // Slices the source by offsets, so the test compares readable text and fails if a span is off
    // by one character.
    const at = ([start, end]: readonly [number, number]) => source.slice(start, end)
    expect(at(headerSpan)).toBe('usecase-beta')
    const describeStatements = (list: UsecaseStatement[]) =>
      list.map(({ kind, span }) => `${kind}: ${at(span)}`)
    // Only the blank line has its line break in its span. The group runs through `end`, and its
    // child isn't repeated at this level.
    expect(describeStatements(statements)).toEqual([
      'blank: \n',
      'group: systemBoundary S\na(A)\nend',
      'edge: actor B --> a',
      'edge: a -- x --> "c d"',
      'json: json t@{}:::k',
      'note: note for a hello',
    ])
    const [, group, first, second, json, note] = statements
    expect(describeStatements(group!.children!)).toEqual(['node: a(A)'])
    expect(at(group!.endSpan!)).toBe('end')
    // `actor B` defines its node, while `a` is a reference here, so its flag is missing instead of
    // false.
    expect(first!.nodes!.map(({ defines }) => defines)).toEqual([true, undefined])
    // The quoted name `c d` is mentioned by its generated id, `c_d`.
    expect(second).toMatchObject({ edges: [{ id: 'edge-1' }], nodes: [{ id: 'a' }, { id: 'c_d' }] })
    expect(second!.edges![0]!.labelSpan && at(second!.edges![0]!.labelSpan)).toBe('x')
    expect([json!.nodes![0]!.idSpan, note!.refSpan!].map(at)).toEqual(['t', 'hello'])
  })
})

// Positions are given for some cases, and they count from the header. In the first case, `a`
// stands behind `actor ` at 13 + 6 = 19, and the second `a` at 21, after the line break. For
// quoted names, the range lies between the quotes, hence [20,23) for `a b`.
it.each([
  [
    'actor a\na("x")',
    "ID 'a' is declared as both actor and usecase at line 3, column 1 [21,22); previous declaration at line 2, column 7 [19,20)",
  ],
  [
    'actor "a b"\nactor "a b"',
    `Generated ID 'a_b' collides with another declaration at line 3, column 8 [32,35) (label "a b"); previous declaration at line 2, column 8 [20,23) (label "a b")`,
  ],
  ['a("x")\na("y")', "ID 'a' has conflicting labels"],
  ['a("x")\na["x"]', "Use case 'a' has conflicting shapes"],
  [
    'systemBoundary S\na\nend\nsystemBoundary T\na\nend',
    "Element 'a' belongs to more than one system boundary at line 5, column 16",
  ],
  ['a <<x>>\na <<y>>', "Element 'a' has conflicting stereotypes"],
  ['systemBoundary S[a]\nend\nsystemBoundary S[b]\nend', "Boundary 'S' has conflicting titles"],
  ['a\njson a@{}', "ID 'a' is declared more than once (usecase and json)"],
  ['actor a\nb a@--> c', "ID 'a' is declared more than once (actor and edge)"],
  ['a\na@{ color: red }', "Metadata property 'color' is invalid for usecase 'a' at line 3, column 5"],
  ['actor a@{ type: hollow }\nactor a@{ type: awesome }', "Actor 'a' has conflicting type metadata"],
  [
    'a@{ business: true }\na(a)@{ business: true }\na(a)@{ business: false }',
    "Use case 'a' has conflicting business metadata",
  ],
  ['a --> b:::x', "Relationship endpoint 'b' uses ::: without declaring the node"],
  ['systemBoundary S\nend\nS --> a', "Relationship source 'S' cannot be boundary"],
  ['a e@--> b\na --> e', "Relationship target 'e' cannot be edge"],
  ['actor a\na ..> : include b', 'include relationship requires use-case endpoints'],
  ['actor a\na --|> b', 'Generalization requires actor-to-actor or use-case-to-use-case endpoints'],
  ['json j@{}\nj --o b', "JSON relationship 'j' to 'b' permits only point"],
  ['x@{ animation: fast }', "Metadata target 'x' is unresolved (metadata implies edge)"],
  ['x@{ color: red }', "Metadata target 'x' is unresolved at"],
  ['a[a]@{ business: true }', "Rectangular use case 'a' cannot be a business use case"],
  ['actor a@{ icon: x, type: hollow }', "Actor 'a' cannot combine icon with type 'hollow'"],
  ['actor a@{ business: true, type: awesome }', "Business actor 'a' must use normal or hollow geometry"],
  ['note for x y', "Note target 'x' is unresolved"],
  [
    'systemBoundary S\nend\nnote for S y',
    "Note target 'S' must be an actor or use case, not boundary at line 4, column 10",
  ],
  ['style x fill:red', "Class/style target 'x' is unresolved or anonymous"],
])('reports a semantic error for %j', (text, message) => {
  const error = errorOf(text)
  expect(error.message).toContain(message)
  expect(error.code).toBe('semantic')
})

// The numbers in the list for `package a` follow from its parts: 11 keywords, 12 metadata
// sequences, 44 node sequences and the same 12 again make 79. Changing the tokens that can start a
// statement or follow a name changes these numbers.
it.each([
  ['a b', 'Expecting: one of these possible Token sequences:\n  1. [DEPENDENCY_ARROW]'],
  [
    'package a',
    /\n {2}12\. \[IDENTIFIER, METADATA_START, NEWLINE\]\n[\s\S]*\n {2}79\. \[MARKDOWN_STRING, METADATA_START, RBRACE\]\nbut found: 'package' at line 2, column 1 \[13,20\)$/,
  ],
  ['end', 'Redundant input, expecting EOF but found: end at line 2'],
  ['actor a, b --> c', "1. [NEWLINE]\n  2. [EOF]\nbut found: '-->'"],
  ['a --- x --> b', "1. [NEWLINE]\n  2. [EOF]\nbut found: '-->'"],
  [
    'systemBoundary S\nsystemBoundary T\nend\nend',
    "Expecting token of type --> END <-- but found --> 'systemBoundary' <--",
  ],
  ['json a@{', "Expecting token of type --> JSON_OBJECT_LITERAL <-- but found --> '{"],
  ['a@{ b: 1.5 }', "4. [FALSE]\nbut found: '1.5'"],
  [
    'style a fill:',
    'which starts with one of these possible Token sequences::\n  <[WORD] ,[PLAIN_STRING] ,[',
  ],
  [
    'a("x',
    'Error lexing usecase diagram: unexpected character: ->"<- at offset: 15, skipped 1 characters. at line 2, column 3 [15,16)',
  ],
  ['a <<\n', 'unexpected character: ->\n<- at offset: 17'],
])('reports a syntax error for %j', (text, message) => {
  const error = errorOf(text)
  // A pattern is used where the full list would be too long to write out. The other cases check a
  // part of the message.
  if (typeof message === 'string') expect(error.message).toContain(message)
  else expect(error.message).toMatch(message)
  expect([error.code, error.type]).toEqual(['syntax', 'usecase'])
})

// Most of these texts have 40,000 characters or more, and each repeats something that could make
// the work grow with the square of the length. An unclosed `accDescr {`, for example, could be
// searched to the end of the text every time. The labels are binary numbers written with two
// characters, so many have the same length and compete for the same generated id. Cutting them at
// 48,000 characters can split the last one, so it is removed.
it.each([
  ['names', 'a1 --> b2\n'.repeat(4_500)],
  [
    'labels in other scripts',
    Array.from(
      { length: 5_000 },
      (_, at) => `"登${at.toString(2).replaceAll('0', '录').replaceAll('1', '注')}"`,
    )
      .join('\n')
      .slice(0, 48_000)
      .replace(/\n[^\n]*$/, ''),
  ],
  ['unclosed descriptions', 'accDescr {\n'.repeat(4_000)],
  ['dashes', '-'.repeat(48_000)],
  ['unclosed stereotypes', 'a <<\n'.repeat(9_000)],
  ['quotes', `a${`"'`.repeat(20_000)}`],
  ['tables', 'json a @ '.repeat(5_000)],
  [
    'classes',
    `${repeatNumbered('\nA')}\nclass ${repeatNumbered(',A').slice(1)} ${repeatNumbered(',b').slice(1)}`,
  ],
])('parsing %s takes no longer than other text', (_, text) => {
  const attempt = () => {
    try {
      modelOf(text)
    } catch (error) {
      // Many of these texts are invalid, and the time until they are rejected counts just as much.
      // Other errors, such as a stack overflow, must still fail the test.
      if (!(error instanceof KivaError)) throw error
    }
  }
  expect(cpuTime(attempt)).toBeLessThan(1000)
})

function repeatNumbered(start: string): string {
  // The number keeps the names distinct. In the case with classes, 2000 targets each get 2000
  // classes, which makes 4,000,000 pairs. The callers cut off the first comma with `slice(1)`.
  return Array.from({ length: 2000 }, (_, at) => `${start}${at}`).join('')
}
