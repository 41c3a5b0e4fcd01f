/*
 * Checks `parseMarkdown` by comparing whole block trees, so a wrong type, nesting, text or number
 * anywhere in the result fails the case. Small builder functions write the expected trees, and a
 * table pairs each Markdown source with its blocks. Two further tests cover plain text that has
 * gone through `textFileToMarkdown` first, and input nested far beyond the depth limit, where only
 * the depth is measured. The tests share no changing state and can run in any order.
 */
import { expect, test } from 'vitest'
import { textFileToMarkdown } from '@/tarn/words/textFileToMarkdown'
import { MAX_MARKDOWN_NESTING_DEPTH } from './markdownConstants'
import type { MarkdownBlock, MarkdownInline } from './markdownTree'
import { parseMarkdown } from './parseMarkdown'

/**
 * An empty text has no inline nodes at all, not one node with an empty string, just as
 * `parseInline` returns an empty array for it. The value isn't parsed, so markup in it stands for
 * literal characters: `p('#x')` expects a visible "#".
 */
const text = (value: string): MarkdownInline[] => (value === '' ? [] : [{ type: 'text', text: value }])
const p = (value: string): MarkdownBlock => ({ type: 'paragraph', inline: text(value) })
const h = (level: number, value: string): MarkdownBlock => ({ type: 'heading', level, inline: text(value) })
/**
 * Has no `open` key, so it describes a closed fence. The case with an unclosed fence spells out
 * its object to add `open: true`.
 */
const code = (lang: string, value: string): MarkdownBlock => ({ type: 'code', lang, text: value })
const inCode = (value: string): MarkdownBlock => ({
  type: 'paragraph',
  inline: [{ type: 'code', text: value }],
})
/**
 * Each argument is one item, and an item is an array of blocks. `bullets([p('a'), p('b')])` is one
 * item with two paragraphs, while `bullets([p('a')], [p('b')])` is two items. Lists without
 * numbers also expect `start: 1`. `as const` keeps the type `'list'` from widening to `string`,
 * which wouldn't fit `MarkdownBlock`.
 */
const bullets = (...items: MarkdownBlock[][]) => ({ type: 'list', ordered: false, start: 1, items }) as const
const numbers = (start: number, ...items: MarkdownBlock[][]) =>
  ({ type: 'list', ordered: true, start, items }) as const
const quote = (...children: MarkdownBlock[]): MarkdownBlock => ({ type: 'quote', children })
/**
 * The header is simply the first row, and the line of dashes leaves no trace. Rows aren't padded
 * or cut to the width of the header, so their lengths may differ.
 */
const table = (...rows: string[][]) => ({ type: 'table', rows: rows.map(row => row.map(text)) }) as const
const rule = { type: 'rule' } as const

/**
 * The sources are ordinary strings, so `\\|` is a single backslash before a bar. For numbered
 * lists only the first number counts: "3. a" followed by "4) b" is one list with `start: 3`.
 */
const cases: [name: string, markdown: string, blocks: MarkdownBlock[]][] = [
  ['an empty text', ' \n\t\n', []],
  ['all kinds of line breaks', 'a\rb\r\n\r\nc', [p('a\nb'), p('c')]],
  ['a <br> between blocks', 'a\n\n<br />\n\nb', [p('a'), p('b')]],
  ['a <br> in a paragraph', 'a\n<br>\nb', [p('a\n\n\nb')]],

  ['code keeps its indentation', '```Ts title=x\n  a\n\n b\n```', [code('Ts', '  a\n\n b')]],
  [
    'an unclosed fence continues to the end of the text',
    '```\na\n\n# b',
    [{ type: 'code', lang: '', text: 'a\n\n# b', open: true }],
  ],
  ['other fences inside a fence', '~~~\n```\n~~~\n````\n```\n````', [code('', '```'), code('', '```')]],
  [
    'a fence that is closed on the same line is inline code',
    '```npm test```\n\n- ```a```\n# b',
    [inCode('npm test'), bullets([inCode('a')]), h(1, 'b')],
  ],
  ['a closing fence may be indented and followed by text', '```\na\n    ``` js\nb', [code('', 'a'), p('b')]],

  ['a formula block', '$$\na+b\nc\n$$\nd', [{ type: 'math', tex: 'a+b\nc' }, p('d')]],
  ['a formula that begins on the line of its "$$"', '$$ a\n+ b\n$$', [{ type: 'math', tex: 'a\n+ b' }]],
  [
    'a formula that ends on the line of its "$$"',
    '$$\\begin{aligned}\na\n\\end{aligned}$$\nd',
    [{ type: 'math', tex: '\\begin{aligned}\na\n\\end{aligned}' }, p('d')],
  ],
  ['a formula on one line', '$$x$$', [{ type: 'paragraph', inline: [{ type: 'math', tex: 'x' }] }]],

  ['headings', '# C#\n###### a # b ##\n#\tt', [h(1, 'C'), h(6, 'a # b'), h(1, 't')]],
  ['lines that are not headings', '#x\n####### x', [p('#x\n####### x')]],
  ['rules', '* * *\n- - -\n___', [rule, rule, rule]],
  ['a rule under a paragraph', 'a\n---', [p('a'), rule]],

  [
    'a quote includes all lines up to a blank line',
    '> a\nb\n# c\n\nd',
    [quote(p('a\nb'), h(1, 'c')), p('d')],
  ],
  ['quotes in quotes', '> a\n>\n> > b', [quote(p('a'), quote(p('b')))]],
  ['an alert', '> [!Tip] \n> Use it.', [{ type: 'quote', children: [p('Use it.')], alert: 'tip' }]],
  ['an alert without content', '> [!NOTE]', [{ type: 'quote', children: [], alert: 'note' }]],
  ['an alert marker followed by text is an ordinary quote', '> [!NOTE] Title', [quote(p('[!NOTE] Title'))]],

  [
    'a table with uneven rows',
    'a | b\n:-:|--\n| 1 |\n|2|3|4|\nend',
    [table(['a', 'b'], ['1'], ['2', '3', '4']), p('end')],
  ],
  ['a single column is not a table', '| a |\n| --- |', [p('| a |\n| --- |')]],
  ['an escaped bar belongs to its cell', 'a|b\n-|-\nc\\|d|e\\|', [table(['a', 'b'], ['c|d', 'e|'])]],
  ['a table ends a paragraph', 'x\na|b\n-|-', [p('x'), table(['a', 'b'])]],

  ['a list in a list', '- a\n  - b\n- c', [bullets([p('a'), bullets([p('b')])], [p('c')])]],
  ['two list markers on one line', '- - x', [bullets([bullets([p('x')])])]],
  ['numbered lists with any first number, and "." or ")"', '3. a\n4) b', [numbers(3, [p('a')], [p('b')])]],
  ['leading zeros', '007) a', [numbers(7, [p('a')])]],
  ['another kind of marker begins a new list', '- a\n1. b', [bullets([p('a')]), numbers(1, [p('b')])]],
  [
    'a number directly after a paragraph begins a list',
    'It was\n2024. What a year',
    [p('It was'), numbers(2024, [p('What a year')])],
  ],
  ['a single blank line does not end a list', '- a\n\n  b\n\n- c', [bullets([p('a'), p('b')], [p('c')])]],
  ['two blank lines end a list', '- a\n\n\n- b', [bullets([p('a')]), bullets([p('b')])]],
  [
    'lines without indentation belong to the item above',
    '- a\nb\n---\n> c',
    [bullets([p('a\nb'), rule, quote(p('c'))])],
  ],
  ['a heading ends a list', '- a\n# b', [bullets([p('a')]), h(1, 'b')]],
  ['code in an item', '10. a\n    ```\n      x\n    ```', [numbers(10, [p('a'), code('', '  x')])]],
  [
    'code in an item, with blank lines',
    '1. ```py\n   a\n\n\n   b\n   ```\n\n\n2. c',
    [numbers(1, [code('py', 'a\n\n\nb')]), numbers(2, [p('c')])],
  ],
  [
    'code in an item, with a quoted fence and blank lines',
    '1. ```md\n   > ```\n\n\n   b\n   ```\n2. c',
    [numbers(1, [code('md', '> ```\n\n\nb')], [p('c')])],
  ],
  [
    'code that is indented further than its list item',
    '- a\n    ```\n    b\n      c\n    ```',
    [bullets([p('a'), code('', 'b\n  c')])],
  ],
  [
    'code in an item, indented with tabs',
    '- a\n\t```\n\tb\n\t\tc\n\t```\n\t- d\n\t\t- e',
    [bullets([p('a'), code('', 'b\n\tc'), bullets([p('d'), bullets([p('e')])])])],
  ],
  [
    'text in an item, less indented than the first line',
    '1. a\n  - b',
    [numbers(1, [p('a'), bullets([p('b')])])],
  ],
  [
    'tasks',
    '- [x] a\n- [ ] b\n- c\n- [X]',
    [{ ...bullets([p('a')], [p('b')], [p('c')], []), checked: [true, false, null, true] }],
  ],
  ['no tasks in numbered lists', '1. [x] a', [numbers(1, [p('[x] a')])]],
]

// `toEqual` treats a key that is `undefined` like a missing one, so the parser may leave `alert`,
// `open` or `checked` undefined. Any other value in a key that isn't expected fails the case.
test.each(cases)('%s', (_name, markdown, blocks) => {
  expect(parseMarkdown(markdown)).toEqual(blocks)
})

test('a plain text file is shown as it was written, and its links can be opened', () => {
  // Each line would mean something in Markdown if it weren't neutralized. The unclosed fence comes
  // last, because it would otherwise swallow the address that is appended below.
  const lines = [
    'Disallow: /*?sort=*',
    '# *a* _b_ ~~c~~ [d](e) `f` $g$ \\* &amp; <br>',
    '  - h',
    '\t1. i',
    '2. j',
    '> k',
    '| l | m |',
    '|---|---|',
    '---',
    '```',
  ]
  // The tab has to become four spaces first, so that the next step also turns them into no-break
  // spaces: "\t1. i" ends up with four of them, "  - h" with two. Spaces inside a line stay as
  // they are. `replace` with a string changes only the first match, which suffices for a single
  // tab.
  const shown = lines
    .join('\n')
    .replace('\t', '    ')
    .replace(/^ +/gm, indent => '\u00a0'.repeat(indent.length))
  // Contains "_" and "&", which must come out unchanged in both the target and the label of the
  // link.
  const address = 'https://a.io/b_c?d=1&e=2'
  const markdown = textFileToMarkdown('notes.txt', `${lines.join('\n')}\n\n[${address}]`)
  const link: MarkdownInline = { type: 'link', href: address, children: text(address) }
  // All the lines must end up in one text node of one paragraph, with their line breaks. The
  // brackets around the address stay outside the link.
  expect(parseMarkdown(markdown)).toEqual([
    p(shown),
    { type: 'paragraph', inline: [...text('['), link, ...text(']')] },
  ])
})

// "> - " opens a quote and a list each time, so it asks for 40,000 levels, the others for 20,000.
test.each(['>', '- ', '1. ', '> - '])(
  'thousands of nested "%s" become plain text beyond the maximum depth',
  marker => {
    const levels = depth(parseMarkdown(`${marker.repeat(20_000)}deep`))
    // The limit counts the nested quotes and lists. The extra level is the block inside the
    // innermost one, which holds the remaining markers as text.
    expect(levels).toBe(MAX_MARKDOWN_NESTING_DEPTH + 1)
  },
)

/**
 * Goes down one level per call and gathers the children of all blocks on that level, so the
 * deepest branch decides the result. For "> a\n>\n> > b" the levels are the outer quote, then "a"
 * with the inner quote, then "b", which gives 3.
 */
function depth(blocks: readonly MarkdownBlock[]): number {
  // Flattening the items makes a list count as one level, like a quote, instead of two. Other
  // blocks add nothing, so the recursion ends at an empty level.
  const inner = blocks.flatMap(block =>
    block.type === 'quote' ? block.children : block.type === 'list' ? block.items.flat() : [],
  )
  return blocks.length === 0 ? 0 : 1 + depth(inner)
}
