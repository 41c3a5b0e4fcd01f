/*
 * Compares the whole result of `parseSlidesFromContent` with the expected slides for many small
 * texts, both JSON and Markdown. Each row of the first table goes through the parser once. The
 * second table builds large charts and tables that are nearly empty and limits the length of their
 * text. No test passes `toPlainText`, so headings go through its default, which returns them
 * unchanged.
 */
import { expect, test } from 'vitest'
import { parseSlidesFromContent } from './slides'

/**
 * Wraps one element in a list with a single untitled slide, so the expected body is the Markdown
 * of that element alone.
 */
const element = (fields: object) => JSON.stringify([{ elements: [fields] }])

// Among the simple slides, `{}` and `7` disappear, but `{"elements":[]}` stays as a slide with an
// empty body, because having a list of elements is enough to count as a slide.
test.each<[string, string, unknown[]]>([
  ['an empty document', '[]', []],
  ['an object without slides, read as Markdown', '{}', [{ body: '{}' }]],
  [
    'simple slides, without the empty ones',
    '[{"heading":" Lamp ","subtitle":"s","content":"c","text":"t","bullets":[1," ",true]},{"speakerNotes":"n"},{},7,{"elements":[]}]',
    [{ title: 'Lamp', body: 's\n\nc\n\n- 1\n- true' }, { body: '', notes: 'n' }, { body: '' }],
  ],
  [
    'the first heading among the elements becomes the title',
    '[{"elements":[{"type":"text","text":"Two\\n lines","body":{"style":"heading"}},{"type":"text","role":"title","text":"x"}]}]',
    [{ title: 'Two lines', body: 'x' }],
  ],
  [
    'the slide already has a title',
    '[{"title":"Own","elements":[{"type":"text","role":"title","text":"x"}]}]',
    [{ title: 'Own', body: 'x' }],
  ],
  [
    'numbering continues at its level and restarts after a bullet',
    element({
      type: 'shape',
      body: {
        paragraphs: ['number:a', 'number:b:1', 'number:c', 'bullet:d', 'number:e'].map(line => {
          // `number:a` has no third part, so its level is NaN, which `JSON.stringify` writes as
          // null. The parser reads that as level 0, so only `number:b:1` is indented.
          const [list, text, level] = line.split(':')
          return { list, runs: [{ text }], level: Number(level) }
        }),
      },
    }),
    [{ body: '1. a\n  1. b\n2. c\n- d\n1. e' }],
  ],
  [
    'a table with cell objects',
    element({ type: 'table', rows: [{ cells: ['a|b\nc'] }, { cells: [1, { body: { text: 'x\ny' } }] }] }),
    [{ body: '| a\\|b c |  |\n| --- | --- |\n| 1 | x y |' }],
  ],
  [
    'a table of arrays',
    element({
      type: 'table',
      rows: [
        ['a', null],
        [1, 2],
      ],
    }),
    [{ body: '| a |  |\n| --- | --- |\n| 1 | 2 |' }],
  ],
  [
    'a chart with labels',
    element({
      type: 'chart',
      labels: ['May\n1|2', ''],
      series: [{ name: 'High', values: [1, 2] }, { values: [3] }],
    }),
    [{ body: '|  | High | Value |\n| --- | --- | --- |\n| May 1\\|2 | 1 | 3 |\n| 2 | 2 |  |' }],
  ],
  [
    'a chart without labels',
    element({ type: 'chart', series: [{ values: [1, 2] }, { name: 'High\n\ntide', values: [3] }] }),
    [{ body: '- **Series**: 1, 2\n- **High tide**: 3' }],
  ],
  [
    'a paragraph after a list, separate from the last item',
    element({
      type: 'text',
      body: {
        paragraphs: [{ list: 'bullet', runs: [{ text: 'Oil' }] }, { runs: [{ text: 'Then light it.' }] }],
      },
    }),
    [{ body: '- Oil\n\nThen light it.' }],
  ],
  ['a picture', element({ type: 'image', alt: ' sea ', caption: 'c' }), [{ body: '[sea]' }]],
  ['an embed without a title', element({ type: 'embed', caption: 'c' }), [{ body: 'c' }]],
  [
    'slides between horizontal rules, except for a rule in a code block',
    'a\r\n---\n```\n---\n```\n',
    [{ body: 'a' }, { body: '```\n---\n```' }],
  ],
  ['a single rule at the end is part of the text', 'a\n\n---', [{ body: 'a\n\n---' }]],
  [
    'slides under headings, without the title of the deck',
    '# Deck\n\n## One\nx\n## Two\n### small\n# kept',
    [
      { title: 'One', body: 'x' },
      { title: 'Two', body: '### small\n# kept' },
    ],
  ],
  [
    'notes in a comment',
    '## A\nx <!-- Notes: say hello --> y',
    [{ title: 'A', body: 'x  y', notes: 'say hello' }],
  ],
  [
    'notes at the end',
    'Notes: not these\ntext\nspeaker notes: say\nhello',
    [{ body: 'Notes: not these\ntext', notes: 'say\nhello' }],
  ],
])('%s', (_, text, slides) => {
  // `toEqual` treats a missing key like an undefined one, so a row doesn't have to mention an
  // absent title or absent notes.
  expect(parseSlidesFromContent(text)).toEqual(slides)
})

// Filled up, each of these would have more than two million cells: 1500 × 1500 for the chart, 1501
// × 1500 for the table.
test.each([
  ['chart', { labels: Array(1500).fill('l'), series: Array(1500).fill({ values: [7] }) }],
  ['table', { rows: [{ cells: Array(1500).fill(7) }, ...Array(1500).fill({ cells: [7] })] }],
])('the text of a mostly empty %s stays short', (type, fields) => {
  const [slide] = parseSlidesFromContent(element({ type, ...fields }))
  // Guards against staying short by dropping values. The chart contains 1500 sevens and the table
  // 3000.
  expect(slide?.body.match(/7/g)?.length).toBeGreaterThanOrEqual(1500)
  // Both texts have about 24,000 characters when no empty cells are added.
  expect(slide?.body.length).toBeLessThan(50_000)
})
