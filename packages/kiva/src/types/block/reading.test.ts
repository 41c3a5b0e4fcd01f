/*
 * Checks the reading of block diagrams step by step: first the tokens of short texts, then the
 * errors, the tree of blocks, and the edges and styles in the model. Most cases are tables of a
 * text and its expected result, with tokens and trees written as compact strings. The last test
 * joins random pieces into whole diagrams and draws the ones that are accepted.
 */
import { expect, it } from 'vitest'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import type { BlockDiagramNode } from './blockDiagramElements.ts'
import { lexBlock } from './lexBlockDiagram.ts'
import { parseBlock } from './parseBlockDiagram.ts'

const modelOf = (...lines: string[]) => parseBlock(`block-beta\n${lines.join('\n')}\n`)
/** Returns "a(b c)" for a composite "a" that contains "b" and "c". */
const treeOf = ({ id, children }: BlockDiagramNode): string =>
  id + (children.length > 0 ? `(${children.map(treeOf).join(' ')})` : '')
/**
 * Leaves out the root and joins the blocks directly under it, so "a b:2 c" is expected as "a b c".
 */
const tree = (...lines: string[]) =>
  modelOf(...lines)
    .root.children.map(treeOf)
    .join(' ')

// Each token is written as its kind, a colon and its text, with "_" for a white space character.
// The lexer doesn't ask for the "block-beta" line, so these texts go without it. After INVALID no
// further tokens follow.
it.each([
  ['a --xb', 'NODE_ID:a LINK:--x NODE_ID:b EOF: $end:'],
  ['a -- "b" -->c', 'NODE_ID:a START_LINK:--_ LINK_LABEL:" STR:b LINK:_--> NODE_ID:c EOF: $end:'],
  ['a-b', 'NODE_ID:a INVALID:'],
  ['a.b c]', 'NODE_ID:a.b NODE_ID:c] EOF: $end:'],
  ['columns\n3 columns auto columns x', 'COLUMNS:3 COLUMNS:-1 NODE_ID:columns NODE_ID:x EOF: $end:'],
  ['space:x', 'SPACE_BLOCK:1 INVALID:'],
  ['spacer blocks block-betax', 'NODE_ID:spacer NODE_ID:blocks BLOCK_DIAGRAM_KEY:block INVALID:'],
  ['classDef c\n', 'classDef:classDef_ CLASSDEF_ID:c_ CLASSDEF_STYLEOPTS: $end:'],
  ['accDescr { }', 'EOF: $end:'],
  ['"a', 'STR:a STR: $end:'],
  [
    'a<["b"]>(rightleft, up)',
    'NODE_ID:a BLOCK_ARROW_START:<[ STR:b DIR:right DIR:left DIR:up BLOCK_ARROW_END:]> EOF: $end:',
  ],
  ['a["b"]:2', 'NODE_ID:a NODE_DSTART:[ STR:b NODE_DEND:] SIZE:2 EOF: $end:'],
])('splits %j into the right tokens', (text, expected) => {
  const { kinds, texts } = lexBlock(text)
  expect(kinds.map((kind, index) => `${kind}:${texts[index]!.replace(/\s/g, '_')}`).join(' ')).toBe(expected)
})

/**
 * Written out again, as the parser doesn't export its list. A change to the message there has to
 * be repeated here.
 */
const STATEMENT =
  "'NODE_ID', 'COLUMNS', 'SPACE_BLOCK', 'BLOCK_DIAGRAM_KEY', 'id-block', 'classDef', 'class', 'style'"

it.each([
  ['', `Expecting ${STATEMENT}, got 'EOF'`],
  ['a[b]', 'Lexical error on line 2. Unrecognized text.\na[b]\n--^'],
  ['a[""]', "Expecting 'STR', got 'NODE_DEND'"],
  ['a["`b`"]', "Expecting 'STR', got 'MD_STR'"],
  ['block end', `Expecting ${STATEMENT}, got 'end'`],
  ['block a', `Expecting ${STATEMENT}, 'end', got 'EOF'`],
  ['a accTitle: x', `Expecting ${STATEMENT}, 'EOF', got 'acc_title'`],
  ['accTitle: x', `Expecting ${STATEMENT}, got 'acc_title'`],
  ['a<["b"]>()', "Expecting 'DIR', got 'BLOCK_ARROW_END'"],
  ['a["b', "Expecting 'NODE_DEND', got 'STR'"],
  ['columns 0\na', 'Columns must be an integer !== 0.'],
  ['space:100000 space', 'A block diagram can hold at most 100000 space blocks.'],
])('rejects %j', (text, message) => {
  // Only part of the message is compared. If a text is accepted, there is no message and the case
  // fails.
  expect(errorOf(`block-beta\n${text}`)?.message).toContain(message)
})

// Generated ids show the order of numbering: the first space takes id-1, the composite id-2 at its
// "end", and the last space id-3. The further "-0" is the index of the cell.
it.each([
  ['a b:2 c', 'a b c'],
  ['space block b end space', 'id-1-0 id-2(b) id-3-0'],
  ['block:g:2 a block b end end c', 'g(a id-1(b)) c'],
  ['a --> b --> a', 'a b'],
  ['a["x"] a a("y")', 'a'],
  // The content of a block is never lost, even if the block is mentioned or opened again.
  ['a --> b block:a x y end', 'a(x y) b'],
  ['block:a x end block:a y end', 'a(x y)'],
  ['block:a x block:a y end end', 'a(x y)'],
  ['block:a x end a["Name"] --> b', 'a(x) b'],
])('%j results in the tree %s', (text, expected) => {
  expect(tree(text)).toBe(expected)
})

it('reads links, including repeated ones', () => {
  // The first two links share a pair and count up, while "b-c" starts at 1 again.
  const { edges } = modelOf('a --> b', 'a -- "x" --> b', 'b <-.-> c')
  expect(edges.map(({ id, label }) => [id, label])).toEqual([
    ['1-a-b', ''],
    ['2-a-b', 'x'],
    ['1-b-c', ''],
  ])
  expect(edges[2]).toMatchObject({
    ...{ pattern: 'dotted', thickness: 'normal', arrowTypeStart: 'arrow_point', arrowTypeEnd: 'arrow_point' },
  })
})

it('a block keeps its name when it is opened later, and styles that were declared before it', () => {
  // The class and style statements come first on purpose: "a" and "b" exist only as placeholders
  // until the third line places them.
  const { byId, classes } = modelOf(
    'class a,b red',
    'style a fill:blue,stroke:red',
    'a["Name"] --> b',
    'block:a c end',
    'classDef red fill:red,color:white;',
  )
  expect(byId.get('a')).toMatchObject({
    label: 'Name',
    type: 'composite',
    styles: ['fill:blue', 'stroke:red'],
  })
  expect(byId.get('b')!.classes).toEqual(['red'])
  // "color" is kept in both lists, as "fill" in the one for texts, and the final semicolon is
  // gone.
  expect(classes.get('red')).toEqual({
    id: 'red',
    styles: ['fill:red', 'color:white'],
    textStyles: ['fill:white'],
  })
})

/**
 * Mixes complete statements with fragments such as a lone quote or an unclosed "accDescr {", so
 * that both outcomes of the test below can occur.
 */
const PIECES = [
  ...['a', 'b', ' c["x & y"]', ':2', ' --> ', ' -- "l" --> ', '\n', ' ', ' block:a\n', ' block ', ' end\n'],
  ...[
    'columns 2\n',
    'space:3 ',
    'd(("r"))',
    'e<["z"]>(x)',
    'classDef default fill:red\n',
    'style a fill:red\n',
  ],
  ...['<', '"', ')', 'accDescr {'],
]

it.each(seeds(200))('any statements are either rejected or drawn without faults (seed %i)', seed => {
  const text = randomText(seed, 'block-beta\n', PIECES)
  // A rejected text passes without further checks; only an accepted one has to give a drawing
  // without faults.
  if (!errorOf(text)) expect(svgFaults(renderDiagram(text).svg)).toEqual([])
})
