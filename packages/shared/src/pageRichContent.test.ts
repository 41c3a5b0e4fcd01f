import { expect, test } from 'vitest'
import { parsePageRichContent } from './pageRichContent'

const element = (type: string, ...children: unknown[]) => ({ type, children })
const text = (value: string, marks: object = {}) => ({ text: value, ...marks })
const nested = (depth: number): unknown => (depth ? element('p', nested(depth - 1)) : text('x'))

test.each<[string, unknown, string]>([
  [
    'marks',
    element(
      'p',
      text('R&D', { bold: true }),
      text(' a|b', { italic: true, strike: true }),
      text('``', { code: true }),
    ),
    '**R&amp;D** ~~*a\\|b*~~``` `` ```',
  ],
  [
    'marks that take blanks along, or nothing but them',
    element('p', text('Note: ', { bold: true }), text('wait'), text(' ', { italic: true }), text('here')),
    '**Note:** wait here',
  ],
  ['a link', { ...element('a', text('x')), url: '/a b(1)' }, '[x](/a%20b%281%29)'],
  ['an address that no link may have', { ...element('link', text('x')), href: 'javascript:alert(1)' }, 'x'],
  ['a secret in an address', { ...element('link', text('x')), href: 'https://me:key@a.com' }, 'x'],
  ['a picture without an address', { ...element('img'), alt: 'sea' }, '[sea]'],
  ['a list', element('ol', element('li', text('a')), element('li', text('b'))), '1. a\n1. b'],
  [
    'a list in a list',
    element(
      'ol',
      element('li', element('lic', text('a')), element('ul', element('li', text('b')))),
      element('li', text('c')),
    ),
    '1. a\n  - b\n1. c',
  ],
  [
    'a list in a list with a line end behind it',
    element('ul', element('li', text('a'), element('ul', element('li', text('b'))), text('\n'))),
    '- a\n  - b',
  ],
  [
    'words behind a list in a list, in their order',
    element('ul', element('li', element('p', text('a')), element('ul', element('li', text('b'))), text('c'))),
    '- a\n\n- b\n\nc',
  ],
  ['a paragraph in a list', { ...element('p', text('a')), listStyleType: 'disc', indent: 2 }, '  - a'],
  [
    'what follows items without a list, outside of the last one',
    element('div', { ...element('p', text('a')), listStyleType: 'disc' }, element('p', text('b'))),
    '- a\n\nb',
  ],
  ['a box', { ...element('todo', text('a')), checked: true }, '- [x] a'],
  ['a heading that has a list style', { ...element('h2', text('a')), listStyleType: 'disc' }, '## a'],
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
    'code',
    { ...element('code_block', element('code_line', text('```'))), lang: 'c++;' },
    '````c++\n```\n````',
  ],
  ['a tab', { ...element('tarn_tab', text('gone')), title: ' Plan ' }, '# Plan'],
  ['an app', { ...element('tarn_visualization'), title: 'T', appPageId: 'a/../b' }, '[T](tarn-app-page:ab)'],
])('%s', (_, node, markdown) => {
  expect(parsePageRichContent(JSON.stringify([node])).content).toBe(markdown)
})

test.each<[string, string, string]>([
  ['what is no list', '{}', 'expected a JSON node array'],
  ['a number', '[1]', 'each node must be an object'],
  ['an element without children', '[{"type":"p"}]', 'elements require a type and children array'],
  ['a leaf with children', '[{"text":"","children":[]}]', 'a text leaf cannot have children'],
  ['a key that changes objects', '[{"text":"","more":{"constructor":1}}]', 'unsafe object key'],
  ['such a key at the root', '[{"text":"","__proto__":{}}]', 'unsafe object key'],
  ['a link to a script', '[{"type":"a","url":"javascript:x","children":[]}]', 'unsafe link URL'],
  [
    'a picture by mail',
    '[{"type":"img","url":"mailto:a@b.c","children":[]}]',
    'media requires a durable HTTP(S) or relative URL',
  ],
  ['33 levels', JSON.stringify([nested(32)]), 'document exceeds the depth limit'],
  ['too many nodes', `[${'{"text":""},'.repeat(20_000)}{"text":""}]`, 'document exceeds the node limit'],
  ['too many bytes', `["${'é'.repeat(1_000_000)}"]`, 'document exceeds the byte limit'],
])('%s is refused', (_, content, reason) => {
  expect(() => parsePageRichContent(content)).toThrow(`Invalid page richContent: ${reason}`)
})
