import { expect, test } from 'vitest'
import { summarizeSuggestedEdit } from './summarizeSuggestedEdit'

const block = (id: string, text: string) => ({ type: 'p', id, children: [{ text }] })
const page = JSON.stringify([
  block('a', 'Light the lamp.'),
  { type: 'ul', id: 'b', children: [block('c', 'Wipe'), block('d', 'Wait')] },
  block('f', 'One'),
  block('f', 'Two'),
  { type: 'img', id: 'e', children: [{ text: '' }] },
])

test.each<[string, object, string[], string[]]>([
  [
    'what removes adds nothing',
    { kind: 'remove', blockId: 'a', markdown: 'Step 1' },
    ['Light the lamp.'],
    [],
  ],
  ['a list goes whole', { kind: 'deleteBlock', blockId: 'b' }, ['Wipe\nWait'], []],
  ['either of two with one id', { kind: 'remove', blockId: 'f' }, ['One\nTwo'], []],
  ['both', { kind: 'replace', blockId: 'a', markdown: 'Dark.' }, ['Light the lamp.'], ['Dark.']],
  ['only new', { kind: 'insert', blockId: 'a', markdown: ' New ' }, [], ['New']],
  ['a picture', { kind: 'remove', blockId: 'e' }, ['e?'], []],
  ['a part that nobody knows', { kind: 'update', blockId: 'x' }, ['x?'], ['update (x)']],
])('%s', (_, op, goes, comes) => {
  const changes = summarizeSuggestedEdit([{ kind: '', markdown: undefined, blockId: undefined, ...op }], page)
  expect(changes.removed.map(({ text, blockId }) => text ?? `${blockId}?`)).toEqual(goes)
  expect(changes.added).toEqual(comes)
})

test('a page without a sound document has parts, but no words for them', () => {
  for (const odd of [undefined, '', '{', '[{"id":"a"}]'])
    expect(summarizeSuggestedEdit([{ kind: 'remove', blockId: 'a' }], odd).removed).toEqual([
      { text: null, blockId: 'a' },
    ])
})
