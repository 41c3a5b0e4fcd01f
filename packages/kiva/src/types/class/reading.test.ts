/*
 * Runs tables of class diagram source through three stages and compares each result with a literal
 * expectation. The first table checks the lexer's token kinds, the second checks how `ClassMember`
 * splits one line of a class body, and the rest check the whole parser. Those go through
 * `modelOf`, which returns the parsed model, or `errorOf`, which turns a rejection into a string
 * that can be matched. The last table feeds long, repetitive text to the parser and limits its CPU
 * time.
 */
import { describe, expect, it } from 'vitest'
import { KivaError } from '../../contract/diagramError.ts'
import { parse } from '../../index.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import type { ClassDiagramModel } from './classDiagramModel.ts'
import { lexClassDiagram } from './lexClass.ts'
import { ClassMember } from './member.ts'

const modelOf = (...lines: string[]) =>
  parse(['classDiagram', ...lines].join('\n')) as unknown as ClassDiagramModel

/**
 * Replaces two whole lines in the middle of the message, with the newlines around them, by ' … '.
 * The result fits on one line, which patterns with `.*` need because a dot doesn't match a
 * newline. The result 'none' means that no `KivaError` was thrown.
 */
function errorOf(...lines: string[]): string {
  try {
    modelOf(...lines)
  } catch (error) {
    if (error instanceof KivaError) return error.message.replace(/\n.*\n.*\n/, ' … ')
  }
  return 'none'
}

// Several rows differ by a single character on purpose. In `A --o B` the `o` is a marker, but in
// `A --oB` it belongs to the name. An unknown character becomes an INVALID token here, and the
// lexer doesn't throw.
it.each([
  ['class Animal', 'CLASS ALPHA'],
  ['A <|-- B', 'ALPHA EXTENSION LINE ALPHA'],
  ['A ..> B', 'ALPHA DOTTED_LINE DEPENDENCY ALPHA'],
  ['A --o B', 'ALPHA LINE AGGREGATION ALPHA'],
  ['A --oB', 'ALPHA LINE ALPHA'],
  ['A---B', 'ALPHA LINE MINUS ALPHA'],
  ['A : +getArea() double', 'ALPHA LABEL'],
  ['A : x : y', 'ALPHA LABEL LABEL'],
  ['class A:::big', 'CLASS ALPHA STYLE_SEPARATOR ALPHA'],
  ['A::B', 'ALPHA COLON LABEL'],
  ['A --> B : turn direction LR', 'ALPHA LINE DEPENDENCY ALPHA LABEL'],
  ['class A {\n  +int x\n\n}', 'CLASS ALPHA STRUCT_START MEMBER STRUCT_STOP'],
  ['note ""', 'NOTE'],
  ['click A call go()', 'CLICK ALPHA CALLBACK_NAME'],
  ['click A call go(1, 2)', 'CLICK ALPHA CALLBACK_NAME CALLBACK_ARGS'],
  ['A --> B %% note\nclass C', 'ALPHA LINE DEPENDENCY ALPHA NEWLINE CLASS ALPHA'],
  ['A ;', 'ALPHA INVALID'],
  [
    'namespace A { namespace B { class C } }',
    'NAMESPACE ALPHA STRUCT_START NAMESPACE ALPHA STRUCT_START CLASS ALPHA STRUCT_STOP STRUCT_STOP',
  ],
])('splits %j into the right tokens', (text, kinds) => {
  // The added newline ends the last statement. The NEWLINE, EOF and $end tokens at the end are
  // then cut off, so that a row lists only the tokens of its own text. A NEWLINE between two
  // statements stays.
  const actualKinds = lexClassDiagram(`${text}\n`).kinds.join(' ')
  expect(actualKinds.replace(/( NEWLINE)?( EOF)?( \$end)?$/, '')).toBe(kinds)
})

// The parts are visibility, id, parameters, return type and classifier, in the order in which the
// test reads them. The display text puts ` : ` before the return type, writes `~T~` as `<T>` and
// drops the classifier, so `+area(w, h) int$` becomes `+area(w, h) : int`.
it.each([
  ['+getName() String', 'method', ['+', 'getName', '', 'String', ''], '+getName() : String'],
  ['+area(w, h) int$', 'method', ['+', 'area', 'w, h', 'int', '$'], '+area(w, h) : int'],
  [
    '+connect(): Promise~void~',
    'method',
    ['+', 'connect', '', 'Promise~void~', ''],
    '+connect() : Promise<void>',
  ],
  ['someAbstractMethod()*', 'method', ['', 'someAbstractMethod', '', '', '*'], 'someAbstractMethod()'],
  ['+ run()', 'method', ['+', ' run', '', '', ''], '+ run()'],
  ['+()', 'method', ['', '+', '', '', ''], '+()'],
  ['foo(a(b)) int', 'method', ['', 'foo(a', 'b)', 'int', ''], 'foo(a(b)) : int'],
  ['+std::string name()', 'method', ['+', 'std::string name', '', '', ''], '+std::string name()'],
  ['+on(cb: () => void)', 'method', ['+', 'on(cb: ', ') => void', '', ''], '+on(cb: () => void)'],
  ['+on(id: ID): () => void', 'method', ['+', 'on', 'id: ID', '() => void', ''], '+on(id: ID) : () => void'],
  [
    '+on(f: () => A): (b: (c) => D) => (e: F) => void',
    'method',
    ['+', 'on', 'f: () => A', '(b: (c) => D) => (e: F) => void', ''],
    '+on(f: () => A) : (b: (c) => D) => (e: F) => void',
  ],
  [
    '+Get(id string) (*User, error)',
    'method',
    ['+', 'Get', 'id string', '(*User, error)', ''],
    '+Get(id string) : (*User, error)',
  ],
  [
    '+operator()(int x) bool',
    'method',
    ['+', 'operator()', 'int x', 'bool', ''],
    '+operator()(int x) : bool',
  ],
  [
    '+operator() (int x) bool',
    'method',
    ['+', 'operator()', 'int x', 'bool', ''],
    '+operator()(int x) : bool',
  ],
  [
    '+decltype(x)::type get()',
    'method',
    ['+', 'decltype(x)::type get', '', '', ''],
    '+decltype(x)::type get()',
  ],
  ['+load(id: int) -> User', 'method', ['+', 'load', 'id: int', 'User', ''], '+load(id: int) : User'],
  ['+bounds() -> (Int, Int)', 'method', ['+', 'bounds', '', '(Int, Int)', ''], '+bounds() : (Int, Int)'],
  ['+get<T: Item>(id: T)', 'method', ['+', 'get<T: Item>', 'id: T', '', ''], '+get<T: Item>(id: T)'],
  ['+map~T: Item~(to: T)', 'method', ['+', 'map~T: Item~', 'to: T', '', ''], '+map<T: Item>(to: T)'],
  ['~onClose: () => void', 'attribute', ['~', 'onClose: () => void', '', '', ''], '~onClose: () => void'],
  ['+onClick: () => void', 'attribute', ['+', 'onClick: () => void', '', '', ''], '+onClick: () => void'],
  ['x)', 'attribute', ['', 'x)', '', '', ''], 'x)'],
  ['count$', 'attribute', ['', 'count', '', '', '$'], 'count'],
  ['-List~Item~ items', 'attribute', ['-', 'List~Item~ items', '', '', ''], '-List<Item> items'],
] as const)('parses the member %j', (text, memberType, parts, displayText) => {
  // The second argument is only a first guess. `x)` is passed as a method because it contains a
  // parenthesis, but the constructor has to turn it into an attribute.
  const member = new ClassMember(text, text.includes(')') ? 'method' : 'attribute')
  const { visibility, id, parameters, returnType, classifier } = member
  expect(member.memberType).toBe(memberType)
  expect([visibility, id, parameters, returnType, classifier]).toEqual(parts)
  expect(member.getDisplayDetails().displayText).toBe(displayText)
})

describe('the parser', () => {
  it('reads classes with members, labels and annotations', () => {
    const { classes } = modelOf(
      'class Shape~T~["A shape"]:::big {',
      '  <<interface>>',
      '  +name',
      '  +run()',
      '}',
      'Shape~U~ : int count$',
      '<<service>> Shape',
      'class 订单',
      'class A class B',
    )
    // The generic type isn't part of the key, so `Shape~U~` adds to the existing `Shape`. Words
    // that follow a class name are joined to it, which makes `class A class B` one class.
    expect([...classes.keys()]).toEqual(['Shape', '订单', 'AclassB'])
    const shape = classes.get('Shape')!
    // The type stays `T` although `~U~` comes later. Annotations from the body and from separate
    // statements end up in one list.
    expect(shape).toMatchObject({
      type: 'T',
      label: 'A shape',
      cssClasses: 'default big',
      annotations: ['interface', 'service'],
    })
    expect([shape.members.map(({ id }) => id), shape.methods.map(({ id }) => id)]).toEqual([
      ['name', 'int count'],
      ['run'],
    ])
  })

  // An end without a marker is 'none' and not 0, because 0 is the value for the `o` marker. A
  // truthiness check would confuse the two.
  it.each([
    ['A -- B', 'none', 'none', 0],
    ['A <|-- B', 1, 'none', 0],
    ['A ..|> B', 'none', 1, 1],
    ['A *-- B', 2, 'none', 0],
    ['A o-- B', 0, 'none', 0],
    ['A --> B', 'none', 3, 0],
    ['A <|--|> B', 1, 1, 0],
  ])('reads the relation %s', (text, type1, type2, lineType) => {
    expect(modelOf(text).relations[0]).toEqual({
      id1: 'A',
      id2: 'B',
      relation: { type1, type2, lineType },
      relationTitle1: 'none',
      relationTitle2: 'none',
    })
  })

  it('reads cardinalities, labels and lollipops', () => {
    const { relations, interfaces, classes } = modelOf('A "1" --> " * " B~T~ : owns', 'Port ()-- A')
    expect(relations[0]).toMatchObject({ id2: 'B', relationTitle1: '1', relationTitle2: '*', title: 'owns' })
    // The lollipop end gets a generated id, and its written name survives only as the label.
    // `Port` therefore doesn't appear among the classes.
    expect(relations[1]).toMatchObject({ id1: 'interface0', id2: 'A' })
    expect(interfaces).toEqual([{ id: 'interface0', label: 'Port', classId: 'A' }])
    expect([...classes.keys()]).toEqual(['A', 'B'])
  })

  it('reads the generic type of a class that a relation has mentioned without it', () => {
    // The first generic type that is given fills the gap, and the later `~U~` doesn't replace it.
    const { classes } = modelOf('Repo <|-- UserRepo', 'class Repo~T~', 'Repo~U~ : find()')
    expect(classes.get('Repo')).toMatchObject({ type: 'T', methods: [{ id: 'find' }] })
  })

  it('nests namespaces, including those that are written as a path', () => {
    const { namespaces, classes, notes } = modelOf(
      'namespace A.B["The B"] {',
      '  class C',
      '  note for C "hello"',
      '  namespace D { class E }',
      '}',
      'namespace A {',
      '  class C',
      '}',
    )
    // A path creates an entry for each of its prefixes, with the full path as the id. The written
    // label belongs to the last part only.
    expect(
      [...namespaces.values()].map(({ id, label, parent, explicit }) => [id, label, parent, explicit]),
    ).toEqual([
      ['A', 'A', undefined, true],
      ['A.B', 'The B', 'A', true],
      ['A.B.D', 'D', 'A.B', true],
    ])
    // `C` is declared in both `A.B` and `A`, and the last declaration decides its parent. The note
    // keeps the namespace in which it was written.
    expect([classes.get('C')!.parent, classes.get('E')!.parent, notes.get('note0')!.parent]).toEqual([
      'A',
      'A.B.D',
      'A.B',
    ])
  })

  it('reads the styles and links of classes', () => {
    const { classes, direction } = modelOf(
      'class A:::big',
      'classDef big,wide fill:#f9f,stroke:#333',
      'style A fill:#f00,stroke-width:2px',
      'link A "https://example.com" "Read it" _top',
      'cssClass "A, B" "x"'.replace(' "x"', ' x'),
      'direction RL',
    )
    // `big` is used before its `classDef`, but its styles still arrive. They come before those of
    // the `style` statement, and both fills are kept in that order.
    expect(classes.get('A')).toMatchObject({
      cssClasses: 'default big clickable x',
      styles: ['fill:#f9f', 'stroke:#333', 'fill:#f00', 'stroke-width:2px'],
      tooltip: 'Read it',
      link: 'https://example.com',
      linkTarget: '_top',
    })
    // Naming `B` in `cssClass` doesn't create a class.
    expect([direction, classes.size]).toEqual(['RL', 1])
  })

  // A hyphenated property is rejected only as the first one after `style A`. The test above
  // accepts `stroke-width` after a comma.
  it.each([
    ['A --> B C --> D', "Expecting 'EOF', got 'LINE'"],
    ['class Animal[]', "Expecting 'STR', got 'SQE'"],
    ['class List~List~int~~', "Expecting 'EOF', got 'ALPHA'"],
    [
      'A <| B',
      "Expecting 'AGGREGATION', 'EXTENSION', 'COMPOSITION', 'DEPENDENCY', 'LOLLIPOP', 'LINE', 'DOTTED_LINE', got 'ALPHA'",
    ],
    ['namespace A {\n}', "Expecting 'NAMESPACE', 'CLASS', 'NOTE_FOR', 'NOTE', got 'STRUCT_STOP'"],
    ['namespace A {\nclass B\nB --> C\n}', "Expecting 'STRUCT_STOP', got 'ALPHA'"],
    ['style A stroke-width:2px', "Expecting 'EOF', got 'MINUS'"],
    ['click A "x"', "Expecting 'CALLBACK_NAME', got 'STR'"],
    ['A --> B : ratio 1:2', "Expecting 'EOF', got 'LABEL'"],
  ])('rejects %j', (text, message) => expect(errorOf(text)).toContain(message))

  it('reports unknown characters, and headers without a statement', () => {
    expect(errorOf('class A ;')).toMatch(/^Lexical error on line 2\. Unrecognized text\./)
    expect(errorOf('')).toMatch(/^Parse error on line .*Expecting 'acc_title'.*, got 'EOF'$/)
  })

  it('rejects paths of namespaces that would use up the memory', () => {
    // The path has 20,001 parts. If each prefix were stored as an id, the ids would add up to
    // about 400 million characters.
    expect(errorOf(`namespace ${'a.'.repeat(20_000)}a {\nclass A\n}`)).toBe('Diagram is nested too deeply.')
  })
})

// Each text is long enough for quadratic work to show: 45,000 characters would take about two
// billion steps. In the last row, copying 6,001 default styles to each of 1,200 classes would
// create over seven million entries.
it.each([
  ['spaces', ' '.repeat(45_000)],
  ['lines that contain one space', ' \n'.repeat(22_000)],
  ['quotes', '"'.repeat(45_000)],
  ['directions', 'direction '.repeat(4_500)],
  ['a note', `note "${'x '.repeat(20_000)}`],
  ['names in backquotes', 'A`B` '.repeat(9_000)],
  ['colons', ':'.repeat(45_000)],
  [
    'classes with long styles',
    `classDef default ${'a:b,'.repeat(6_000)}a:b\n${Array.from({ length: 1200 }, (_, i) => `style A${i} fill:red\nclass A${i}`).join('\n')}`,
  ],
])('parsing %s takes no longer than parsing other text', (_, text) => {
  // Goes through `errorOf` because some of these texts are invalid, and rejecting them must be
  // fast too.
  expect(cpuTime(() => errorOf(text))).toBeLessThan(1000)
})
