/*
 * Calls the three recap helpers directly with plain values: the one that builds the source text,
 * the one that reads a reply in any of several shapes, and the one that picks the folder.
 */
import { expect, test } from 'vitest'
import { chatTextForRecap, parseRecapResponse, resolveRecapCwd } from './recap'

test('the source text of a recap contains messages and replies only', () => {
  const items = [
    { type: 'user', id: '1', text: 'A', at: 0 },
    { type: 'notice', id: '2', text: 'Stopped' },
    { type: 'text', id: '3', text: '**B**', fileScope: {} },
  ] as const
  expect(chatTextForRecap([{ id: 't', copyText: '', items: [...items] }], 'You')).toBe('You: A\nTarn: **B**')
})

// The second row holds a rule: an empty `summary` still wins over `recap`, because `??` passes
// over null and undefined only.
test.each([
  [{ recap: ' Done. ' }, 'Done.'],
  [{ summary: '', recap: 'Done.' }, ''],
  [{ recap: null, bullets: ['One', 'Two'] }, '• One\n• Two'],
  [{}, ''],
  [null, ''],
])('the response %j becomes the text %j', (reply, text) => {
  expect(parseRecapResponse(reply)).toBe(text)
})

test.each([
  [' /chat ', ['/a'], '/chat'],
  ['', ['', ' /a '], '/a'],
  [undefined, [], '.'],
])('for a chat in %j and projects in %j, the computer works in %s', (cwd, paths, folder) => {
  expect(resolveRecapCwd(cwd, paths)).toBe(folder)
})
