/*
 * Runs single operations against one page given as JSON, and checks which texts are reported as
 * removed and as added. The page has a nested list, two blocks with the same ID and a picture
 * without text, so the table covers joined, repeated and empty texts. A second test passes missing
 * and malformed pages.
 */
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
  ['a removal adds no text', { kind: 'remove', blockId: 'a', markdown: 'Step 1' }, ['Light the lamp.'], []],
  ['a list is removed with all its items', { kind: 'deleteBlock', blockId: 'b' }, ['Wipe\nWait'], []],
  ['two blocks with the same ID are both shown', { kind: 'remove', blockId: 'f' }, ['One\nTwo'], []],
  [
    'a replacement removes and adds text',
    { kind: 'replace', blockId: 'a', markdown: 'Dark.' },
    ['Light the lamp.'],
    ['Dark.'],
  ],
  ['an insertion only adds text', { kind: 'insert', blockId: 'a', markdown: ' New ' }, [], ['New']],
  ['a removed picture has no text', { kind: 'remove', blockId: 'e' }, ['e?'], []],
  ['an unknown block is shown by its ID', { kind: 'update', blockId: 'x' }, ['x?'], ['update (x)']],
])('%s', (_, op, removed, added) => {
  // The blank fields come first, so that a row's own `kind`, `blockId` and `markdown` replace
  // them.
  const changes = summarizeSuggestedEdit([{ kind: '', markdown: undefined, blockId: undefined, ...op }], page)
  // A null text becomes the ID with a question mark. `e?` therefore shows that no text was found,
  // and that the ID is still reported.
  expect(changes.removed.map(({ text, blockId }) => text ?? `${blockId}?`)).toEqual(removed)
  expect(changes.added).toEqual(added)
})

test('reports removed blocks without their text if the document is malformed', () => {
  for (const malformedDocument of [undefined, '', '{', '[{"id":"a"}]'])
    expect(summarizeSuggestedEdit([{ kind: 'remove', blockId: 'a' }], malformedDocument).removed).toEqual([
      { text: null, blockId: 'a' },
    ])
})
