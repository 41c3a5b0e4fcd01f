import { expect, test } from 'vitest'
import { chatTextForRecap, parseRecapResponse, resolveRecapCwd } from './recap'

test('a recap is written from what was said', () => {
  const items = [
    { type: 'user', id: '1', text: 'A', at: 0 },
    { type: 'notice', id: '2', text: 'Stopped' },
    { type: 'text', id: '3', text: '**B**', fileScope: {} },
  ] as const
  expect(chatTextForRecap([{ id: 't', copyText: '', items: [...items] }], 'You')).toBe('You: A\nTarn: **B**')
})

test.each([
  [{ recap: ' Done. ' }, 'Done.'],
  [{ summary: '', recap: 'Done.' }, ''],
  [{ recap: null, bullets: ['One', 'Two'] }, '• One\n• Two'],
  [{}, ''],
  [null, ''],
])('the answer %j reads %j', (reply, text) => {
  expect(parseRecapResponse(reply)).toBe(text)
})

test.each([
  [' /chat ', ['/a'], '/chat'],
  ['', ['', ' /a '], '/a'],
  [undefined, [], '.'],
])('a chat in %j, with projects in %j, is summed up in %s', (cwd, paths, folder) => {
  expect(resolveRecapCwd(cwd, paths)).toBe(folder)
})
