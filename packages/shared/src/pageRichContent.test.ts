import { expect, test } from 'vitest'
import { parsePageRichContent } from './pageRichContent'

const element = (type: string, ...children: unknown[]) => ({ type, children })
const text = (value: string, marks: object = {}) => ({ text: value, ...marks })
const nested = (depth: number): unknown => (depth ? element('p', nested(depth - 1)) : text('x'))

test.each<[string, unknown, string]>([
  [
    'formatted text',
    element(
      'p',
      text('R&D', { bold: true }),
      text(' a|b', { italic: true, strike: true }),
      text('``', { code: true }),
    ),
    '**R&amp;D** ~~*a\\|b*~~``` `` ```',
  ],
  [
    'formatted text that includes spaces',
    element('p', text('Note: ', { bold: true }), text('wait'), text(' ', { italic: true }), text('here')),
    '**Note:** wait here',
  ],
  ['a link', { ...element('a', text('x')), url: '/a b(1)' }, '[x](/a%20b%281%29)'],
  ['a link with an unsafe URL', { ...element('link', text('x')), href: 'javascript:alert(1)' }, 'x'],
  ['a link with a password in its URL', { ...element('link', text('x')), href: 'https://me:key@a.com' }, 'x'],
  ['an image without a URL', { ...element('img'), alt: 'sea' }, '[sea]'],
  ['a list', element('ol', element('li', text('a')), element('li', text('b'))), '1. a\n1. b'],
  [
    'a nested list',
    element(
      'ol',
      element('li', element('lic', text('a')), element('ul', element('li', text('b')))),
      element('li', text('c')),
    ),
    '1. a\n  - b\n1. c',
  ],
  [
    'a nested list before a line break',
    element('ul', element('li', text('a'), element('ul', element('li', text('b'))), text('\n'))),
    '- a\n  - b',
  ],
  [
    'text after a nested list',
    element('ul', element('li', element('p', text('a')), element('ul', element('li', text('b'))), text('c'))),
    '- a\n\n- b\n\nc',
  ],
  [
    'a paragraph with a list style',
    { ...element('p', text('a')), listStyleType: 'disc', indent: 2 },
    '  - a',
  ],
  [
    'a paragraph after list items without a list',
    element('div', { ...element('p', text('a')), listStyleType: 'disc' }, element('p', text('b'))),
    '- a\n\nb',
  ],
  ['a to-do item', { ...element('todo', text('a')), checked: true }, '- [x] a'],
  ['a heading with a list style', { ...element('h2', text('a')), listStyleType: 'disc' }, '## a'],
  [
    'a table',
    element(
      'table',
      element('tr', element('td', text('a')), element('td')),
      element('tr', element('td', text('1'))),
    ),
    '| a |  |\n| --- | --- |\n| 1 |',
  ],
  [
    'inline code with a pipe in a table',
    element('table', element('tr', element('td', text('a|b'), text('c|d', { code: true })))),
    '| a\\|b`c\\|d` |\n| --- |',
  ],
  [
    'a code block',
    { ...element('code_block', element('code_line', text('```'))), lang: 'c++;' },
    '````c++\n```\n````',
  ],
  ['a tab with a title', { ...element('tarn_tab', text('gone')), title: ' Plan ' }, '# Plan'],
  [
    'an embedded app',
    { ...element('tarn_visualization'), title: 'T', appPageId: 'a/../b' },
    '[T](tarn-app-page:ab)',
  ],
])('converts %s to Markdown', (_, node, markdown) => {
  expect(parsePageRichContent(JSON.stringify([node])).content).toBe(markdown)
})

test.each<[string, string, string]>([
  ['content that is not a list', '{}', 'expected a JSON node array'],
  ['a number', '[1]', 'each node must be an object'],
  ['an element without children', '[{"type":"p"}]', 'elements require a type and children array'],
  ['a text node with children', '[{"text":"","children":[]}]', 'a text leaf cannot have children'],
  ['an unsafe key below a node', '[{"text":"","more":{"constructor":1}}]', 'unsafe object key'],
  ['an unsafe key in a node', '[{"text":"","__proto__":{}}]', 'unsafe object key'],
  ['a link to a script', '[{"type":"a","url":"javascript:x","children":[]}]', 'unsafe link URL'],
  [
    'an image with a mailto URL',
    '[{"type":"img","url":"mailto:a@b.c","children":[]}]',
    'media requires a durable HTTP(S) or relative URL',
  ],
  ['nodes in more than 32 levels', JSON.stringify([nested(32)]), 'document exceeds the depth limit'],
  ['too many nodes', `[${'{"text":""},'.repeat(20_000)}{"text":""}]`, 'document exceeds the node limit'],
  ['too many bytes', `["${'é'.repeat(1_000_000)}"]`, 'document exceeds the byte limit'],
])('rejects %s', (_, content, reason) => {
  expect(() => parsePageRichContent(content)).toThrow(`Invalid page richContent: ${reason}`)
})
