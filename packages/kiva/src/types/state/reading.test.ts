/*
 * Checks how text becomes tokens, error messages and a model with its graph. Short helpers turn
 * lines of text into a compact string or a model, so that most cases fit into tables of input and
 * expected output. The token table calls the lexer directly, the error table goes through `parse`,
 * and the block after them inspects the states, relations, styles, links and graph nodes of a
 * parsed model. The last table limits the CPU time that long, repetitive texts may take.
 */
import { describe, expect, it } from 'vitest'
import { KivaError } from '../../contract/diagramError.ts'
import { parse } from '../../index.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { lexStateDiagram } from './lexStateDiagram.ts'
import { StateDiagramModel } from './stateDiagramModel.ts'

const modelOf = (...lines: string[]) =>
  parse(['stateDiagram-v2', ...lines].join('\n')) as unknown as StateDiagramModel

/**
 * Returns the message instead of throwing, so that a table can compare it, or "none" if no
 * KivaError was thrown.
 */
function errorOf(...lines: string[]): string {
  try {
    modelOf(...lines)
  } catch (error) {
    // Cuts out the two lines between the first line of a message and the rest, so "a:", two more
    // lines and "Expecting" become "a: … Expecting". Messages with fewer than three line breaks
    // stay as they are.
    if (error instanceof KivaError) return error.message.replace(/\n.*\n.*\n/, ' … ')
  }
  return 'none'
}

/**
 * Joins the parallel lists of the lexer to `kind=text`, or to the bare kind if the text is blank.
 */
const tokensOf = (text: string) => {
  const { kinds, texts } = lexStateDiagram(`${text}\n`)
  const tokens = kinds.map((kind, index) => (texts[index]!.trim() ? `${kind}=${texts[index]!.trim()}` : kind))
  // Removes the line break that was added above and the end token, so "ID=A NL $end" becomes
  // "ID=A". Line breaks between statements remain visible as NL.
  return tokens.join(' ').replace(/( NL)*( \$end)?$/, '')
}

// Many rows concern semicolons. One ends a description only if a statement follows or nothing
// does: "a --> b : start; reset timer" stays one description, but "a --> b : x; b --> c" is split.
// In the row with the Chinese text, the first semicolon is kept, the second ends the description
// because a note follows, and the one inside the note text is kept again. Keywords match in any
// case, even inside a quoted note, where "Ask me" yields the token AS.
it.each([
  ['stateDiagram-V2', 'SD=stateDiagram-V2'],
  ['stateDiagramX', 'ID=stateDiagramX'],
  ['A-->B', 'ID=A -->=--> ID=B'],
  ['A->B', 'ID=A STRAY=- ID=>B'],
  ['A : x: y', 'ID=A DESCR=: x: y'],
  ['a --> b : x; b --> c : y;', 'ID=a -->=--> ID=b DESCR=: x ID=b -->=--> ID=c DESCR=: y'],
  ['a --> b : x; b:::hot --> c', 'ID=a -->=--> ID=b DESCR=: x ID=b STYLE_SEPARATOR=::: ID=hot -->=--> ID=c'],
  ['a --> b; b --> c;; c --> [*];', 'ID=a -->=--> ID=b ID=b -->=--> ID=c ID=c -->=--> EDGE_STATE=[*]'],
  [
    'a : x; class a hot\nb : y; style b fill:#f00',
    'ID=a DESCR=: x class=class CLASSENTITY_IDS=a STYLECLASS=hot NL ID=b DESCR=: y style=style STYLE_IDS=b STYLEDEF_STYLEOPTS=fill:#f00',
  ],
  ['a --> b : start; reset timer', 'ID=a -->=--> ID=b DESCR=: start; reset timer'],
  [
    'a : 启动;重置; note left of a : x; y',
    'ID=a DESCR=: 启动;重置 note=note left_of=left of ID=a NOTE_TEXT=x; y',
  ],
  ['state P { a --> b : x; }', 'COMPOSIT_STATE=P STRUCT_START={ ID=a -->=--> ID=b DESCR=: x STRUCT_STOP=}'],
  ['A:::hot', 'ID=A STYLE_SEPARATOR=::: ID=hot'],
  ['state A { DIRECTION lr', 'COMPOSIT_STATE=A STRUCT_START={ direction_lr=DIRECTION lr'],
  [
    'state A { direction LR; b }',
    'COMPOSIT_STATE=A STRUCT_START={ direction_lr=direction LR; ID=b STRUCT_STOP=}',
  ],
  ['state A { direction LR }', 'COMPOSIT_STATE=A STRUCT_START={ direction_lr=direction LR STRUCT_STOP=}'],
  ['direction LR; %% a; b', 'direction_lr=direction LR; %% a; b'],
  ['stateDiagram-v2 direction LR', 'SD=stateDiagram-v2 direction_lr=direction LR'],
  ['A%%b', 'ID=A'],
  ['}', 'ID=}'],
  ['state A : text', 'COMPOSIT_STATE=A COMPOSIT_STATE=: COMPOSIT_STATE=text'],
  ['state Long Name', 'COMPOSIT_STATE=Long COMPOSIT_STATE=Name'],
  ['state fork1 <<fork>>', 'FORK=fork1'],
  ['state j [[JOIN]]', 'JOIN=j'],
  ['state "订单" as O', 'STATE_DESCR=订单 AS=as ID=O'],
  ['state Idle\nstate Active { }', 'COMPOSIT_STATE=Idle COMPOSIT_STATE=Active STRUCT_START={ STRUCT_STOP=}'],
  ['state Foo\n{ }', 'COMPOSIT_STATE=Foo STRUCT_START={ STRUCT_STOP=}'],
  [
    'state A { x -- y ---- }',
    'COMPOSIT_STATE=A STRUCT_START={ ID=x CONCURRENT=-- ID=y CONCURRENT=-- CONCURRENT=-- STRUCT_STOP=}',
  ],
  ['state A { click }', 'COMPOSIT_STATE=A STRUCT_START={ ID=click STRUCT_STOP=}'],
  ['note left of A  : text', 'note=note left_of=left of ID=A NOTE_TEXT=text'],
  ['note right of A\n one\n  two\n END NOTE', 'note=note right_of=right of ID=A NOTE_TEXT=one\n  two'],
  ['note "Ask me" as N', 'note=note AS=As ID=k me" as N'],
  ['note "me" as N', 'note=note NOTE_TEXT=me AS=as ID=N'],
  ['scale 350 width', 'scale=scale WIDTH=350'],
  ['class a, b done', 'class=class CLASSENTITY_IDS=a, b STYLECLASS=done'],
  ['classDef a fill:red', 'classDef=classDef CLASSDEF_ID=a CLASSDEF_STYLEOPTS=fill:red'],
  ['accTitle: x', 'acc_title=accTitle: acc_title_value=x'],
])('splits %j into the tokens %j', (text, tokens) => expect(tokensOf(text)).toBe(tokens))

// The patterns are anchored at the end where the last token or the whole message matters. The last
// row has correct syntax, but fails because a composite state can have one description at most,
// and here "A : two" is the second.
it.each([
  ['A->B', /^Parse error on line 2: … Expecting '\$end', 'NL', 'ID', .*'EDGE_STATE', got 'INVALID'$/],
  ['state A {', /Expecting 'STRUCT_STOP', 'NL', .* got '\$end'$/],
  ['A {\n}', /Expecting '\$end', .* got 'STRUCT_START'$/],
  ['A --> : x', /Expecting 'ID', 'EDGE_STATE', got 'DESCR'$/],
  ['classDef default fill:red', /Expecting 'CLASSDEF_ID', got 'DEFAULT_CLASSDEF_ID'$/],
  ['click A "x"', /Expecting 'STRING', got 'NL'$/],
  ['click A href "x" "y"', /Expecting 'NL', got 'STRING'$/],
  ['note "Ask me" as N', /Expecting 'NOTE_TEXT', 'left_of', 'right_of', got 'AS'$/],
  ['state A { x --- y }', /^Lexical error on line 2\. Unrecognized text\./],
  ['note left of A\nno end', /^Lexical error on line 2/],
  ['classDef my-class fill:red', /^Lexical error on line 2/],
  ['state Long Name {\n}', /^Error: State name must be a single word\. Found: "Long Name {"$/],
  [
    'state A {\nx\n}\nA : one\nA : two',
    /^Group nodes can only have label\. Remove the additional description for node \[A\]$/,
  ],
])('rejects %j', (text, message) => expect(errorOf(text)).toMatch(message))

describe('a state diagram', () => {
  it('can be empty', () => {
    // Blank lines add no statements, and without a direction statement the diagram runs from top
    // to bottom.
    expect(modelOf('', '')).toMatchObject({ rootDoc: [], graph: { nodes: [], edges: [] }, direction: 'TB' })
  })

  it('can have a semicolon at the end of each line', () => {
    const lines = [
      'classDef hot fill:#f00',
      'state "Long name" as A',
      'A --> B',
      'class A hot',
      'B --> [*] : done',
    ]
    // The three nodes are A, B and the end state.
    const { nodes, edges } = modelOf(...lines).graph
    expect(nodes).toHaveLength(3)
    // Compares the whole graph, so a semicolon that slipped into the class name, the id or the
    // label "done" would make this fail.
    expect(modelOf(...lines.map(line => `${line};`)).graph).toEqual({ nodes, edges })
  })

  it('names start and end states after the scope that contains them', () => {
    // The same `[*]` is a start state to the left of an arrow and an end state to the right. The
    // prefix is "root" at the top level and the id of the composite state inside it.
    const { states, relations, graph } = modelOf('[*] --> A', 'A --> [*]', 'state X {', '[*] --> B', '}')
    // `states` and `relations` hold the top level only. What lies in X shows up in the graph
    // alone.
    expect([...states.keys()]).toEqual(['root_start', 'A', 'root_end', 'X'])
    expect(relations.map(({ id1, id2 }) => [id1, id2])).toEqual([
      ['root_start', 'A'],
      ['A', 'root_end'],
    ])
    // A composite state comes before its content, and the content refers to it by `parentId`.
    expect(graph.nodes.map(({ id, shape, parentId }) => [id, shape, parentId])).toEqual([
      ['root_start', 'stateStart', undefined],
      ['A', 'rect', undefined],
      ['root_end', 'stateEnd', undefined],
      ['X', 'roundedWithTitle', undefined],
      ['X_start', 'stateStart', 'X'],
      ['B', 'rect', 'X'],
    ])
    // Edge numbers continue into composite states, so the transition inside X is edge2.
    expect(graph.edges.map(({ id }) => id)).toEqual(['edge0', 'edge1', 'edge2'])
  })

  it('numbers regions by the dividers after them, and the last regions after all dividers', () => {
    const { graph } = modelOf(
      'state X {',
      'A',
      '--',
      'B',
      '--',
      '[*] --> C',
      '}',
      'state Y {',
      'D',
      '--',
      'E',
      '}',
    )
    // X has two dividers and Y has one, which use up the numbers 1 to 3. The region after the last
    // divider of X then gets 4, and that of Y gets 5. The filter leaves out X and Y themselves. A
    // start state is named after its region, not after X.
    expect(
      graph.nodes
        .filter(({ shape }) => shape !== 'roundedWithTitle')
        .map(({ id, parentId }) => `${parentId}/${id}`),
    ).toEqual([
      'X/divider-id-1',
      'divider-id-1/A',
      'X/divider-id-2',
      'divider-id-2/B',
      'X/divider-id-4',
      'divider-id-4/divider-id-4_start',
      'divider-id-4/C',
      'Y/divider-id-3',
      'divider-id-3/D',
      'Y/divider-id-5',
      'divider-id-5/E',
    ])
  })

  it('keeps the dividers at its top level, but names start states after the regions between them', () => {
    // Fills the model without the parser, because the test needs the divider object itself to
    // compare it by identity.
    const model = new StateDiagramModel()
    const state = (id: string) => ({ stmt: 'state' as const, id, type: 'default' as const })
    const divider = { stmt: 'state' as const, id: model.getDividerId(), type: 'divider' as const }
    // The divider stands between the transition and B, so the start state belongs to the part
    // before it and takes its id as prefix.
    model.setRootDoc([{ stmt: 'relation', state1: state('[*]'), state2: state('A') }, divider, state('B')])
    expect(model.rootDoc).toHaveLength(3)
    expect(model.rootDoc[1]).toBe(divider)
    expect(model.graph.nodes.map(({ id, shape, label }) => [id, shape, label])).toEqual([
      ['divider-id-1_start', 'stateStart', 'divider-id-1_start'],
      ['A', 'rect', 'A'],
      ['divider-id-1', 'divider', ''],
      ['B', 'rect', 'B'],
    ])
  })

  // The first description is the label. A further one moves to the list and changes the shape to
  // "rectWithTitle". The name in `state "One" as A` counts as the first description. A choice
  // keeps its shape with such a name, wherever the statement stands, but becomes a rectangle
  // through "A : one?". A fork becomes a rectangle even through the name.
  it.each([
    [['A : one'], 'rect', 'one', []],
    [['A : one', 'A : two'], 'rectWithTitle', 'one', ['two']],
    [['state "One" as A', 'A : two'], 'rectWithTitle', 'One', ['two']],
    [['state "One" as A:more'], 'rectWithTitle', 'One', ['more']],
    [['state "One" as A {', 'B', '}'], 'roundedWithTitle', 'One', []],
    [['A --> A', 'state A {', 'B', '}', 'A : one'], 'roundedWithTitle', 'one', []],
    [['state A <<choice>>', '[*] --> A'], 'choice', 'A', []],
    [['[*] --> A', 'state A <<choice>>'], 'choice', 'A', []],
    [['state A <<choice>>', 'A : one?'], 'rect', 'one?', []],
    [['state "One?" as A <<choice>>', '[*] --> A'], 'choice', 'One?', []],
    [['[*] --> A', 'state "One?" as A <<choice>>'], 'choice', 'One?', []],
    [['state "Split" as A <<fork>>'], 'rect', 'Split', []],
  ])('shows %j as %s', (lines, shape, label, description) => {
    expect(modelOf(...lines).graph.nodes.find(({ id }) => id === 'A')).toMatchObject({
      shape,
      label,
      description,
    })
  })

  it('connects notes with their states', () => {
    const { graph } = modelOf(
      'note left of A : hello',
      'A --> B',
      'note right of A : again',
      'note left of [*] : begin',
    )
    // Both notes of A share one group node, which stands before the first of them. Transitions and
    // notes use one counter: note 0, edge 1, note 2, note 3.
    expect(graph.nodes.map(({ id, shape }) => [id, shape])).toEqual([
      ['A----parent', 'noteGroup'],
      ['A----note-0', 'note'],
      ['A', undefined],
      ['B', 'rect'],
      ['A----note-2', 'note'],
      ['root_start----parent', 'noteGroup'],
      ['root_start----note-3', 'note'],
      ['root_start', 'stateStart'],
    ])
    // An edge runs from a left note to its state, but from the state to a right note. The layout
    // plan reads the side of a note from this order.
    expect(graph.edges.map(({ id, pattern }) => [id, pattern])).toEqual([
      ['A----note-0-A', 'dashed'],
      ['edge1', undefined],
      ['A-A----note-2', 'dashed'],
      ['root_start----note-3-root_start', 'dashed'],
    ])
  })

  it('applies styles and style classes, and creates the states that they mention', () => {
    const model = modelOf(
      'classDef hot fill:red,color:white',
      'class A,B hot',
      'style A stroke:blue;, stroke-width:2px',
      'C:::hot --> D',
    )
    // A text color is also kept as `fill`, because SVG colors text with that property.
    expect(model.classes.get('hot')).toEqual({
      id: 'hot',
      styles: ['fill:red', 'color:white'],
      textStyles: ['fill:white'],
    })
    // The stray semicolon and the space around the comma in the style statement are dropped.
    expect(model.states.get('A')).toMatchObject({
      classes: ['hot'],
      styles: ['stroke:blue', 'stroke-width:2px'],
    })
    // A and B exist as states because `class` and `style` mention them, but that alone creates no
    // node, so C is the first node of the graph.
    expect([...model.states.keys()]).toEqual(['A', 'B', 'C', 'D'])
    expect(model.graph.nodes[0]).toMatchObject({
      id: 'C',
      cssClasses: 'hot statediagram-state',
      cssCompiledStyles: ['fill:red', 'color:white'],
    })
  })

  it.each(['A:::hot --> B', 'A --> B\nclass A hot', 'A --> B\nstyle A fill:red'])(
    'colors a state inside a composite state with %j',
    statements => {
      // A is first mentioned in one region, and the statement that colors it stands in the next.
      const { graph } = modelOf('classDef hot fill:red', 'state X {', '[*] --> A', '--', 'A', statements, '}')
      const { cssCompiledStyles, cssStyles } = graph.nodes.find(({ id }) => id === 'A')!
      // The color arrives through a class in two cases and through the state's own style in the
      // third, so both lists are joined. The exact comparison also fails if the style is applied
      // twice.
      expect([...cssCompiledStyles, ...cssStyles]).toEqual(['fill:red'])
    },
  )

  it('reads links, even if spaces follow them', () => {
    const { links, states } = modelOf('click A "https://a.b" "Read"  ', 'B --> C', 'click B href "x"')
    // The quotes stay in the model and are stripped when the link is drawn. A missing tooltip is
    // an empty string.
    expect([...links]).toEqual([
      ['A', { url: '"https://a.b"', tooltip: '"Read"' }],
      ['B', { url: '"x"', tooltip: '' }],
    ])
    // A link alone creates no state, so A is absent.
    expect([...states.keys()]).toEqual(['B', 'C'])
  })

  it('has an accessible title and description, even if a closing brace is missing', () => {
    expect(modelOf('accTitle: Orders', 'accDescr: short', 'A')).toMatchObject({
      accTitle: 'Orders',
      accDescr: 'short',
    })
    // Without the closing brace, the description extends to the end of the text. The indentation
    // of each line is removed.
    expect(modelOf('A', 'accDescr {', ' two', '  lines').accDescr).toBe('two\nlines')
  })

  it('has the direction of its last direction statement', () => {
    const model = modelOf('direction LR', 'state A {', 'direction BT', 'B', '}', 'direction RL')
    // The property has the last direction of the top level, while the method returns the first.
    // The direction inside A affects neither of them.
    expect([model.direction, model.getDirection()]).toEqual(['RL', 'LR'])
    expect(model.graph.nodes[0]!.dir).toBe('BT')
    // These four lines yield a single node.
    expect(modelOf('A', 'hide empty description', 'scale 350 width', 'state B').graph.nodes).toHaveLength(1)
  })
})

// The lengths make repeated scanning visible: if each of 45,000 characters caused a scan of the
// rest, that would be about a billion steps. Many of these texts are no valid diagrams, which
// doesn't matter, because only the time is checked.
it.each([
  ['spaces', ' '.repeat(45_000)],
  ['lines that contain one space', ' \n'.repeat(22_000)],
  ['quotes', '"'.repeat(45_000)],
  ['directions', 'direction '.repeat(4_500)],
  ['a note without an end', `note left of A${'\n end'.repeat(9_000)}`],
  ['words after "state"', `state ${'a '.repeat(22_000)}`],
  ['many "state"', 'state a <<fork>> state b <<join>>'.repeat(1_300)],
  ['colons', `A ${':'.repeat(45_000)}`],
  ['descriptions', 'A : x\n'.repeat(7_000)],
  ['classes of one state', `${'class A x\n'.repeat(3_000)}${'A --> A\n'.repeat(1_500)}`],
  [
    'states with long styles',
    `classDef x ${'fill:red,'.repeat(2_500)}fill:red\n${Array.from({ length: 1500 }, (_, i) => `A${i}:::x`).join('\n')}`,
  ],
  ['nested composite states', `${'state a{\n'.repeat(4_000)}${'}\n'.repeat(4_000)}`],
])('parsing %s takes no longer than other text', (_, text) => {
  expect(cpuTime(() => errorOf(text))).toBeLessThan(1000)
})
