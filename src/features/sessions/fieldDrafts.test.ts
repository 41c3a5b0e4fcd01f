import { expect, test } from 'vitest'
import { fieldDraft } from './fieldDrafts'

test.each([
  ['Charts', ''],
  ['Maps', 'Maps'],
  ['Charts of the north', 'Charts of the north'],
])('the folder "Charts" was made late, and %j stands in the prompt: %j stays', (now, left) => {
  const words = fieldDraft('new folder')
  words.write(now)
  words.removeAnswer('Charts')
  expect(words.read()).toBe(left)
})

test.each([
  ['Ferry', { text: 'Boats', hasConflict: false }],
  ['Boats', { text: '', hasConflict: false }],
  ['Harbour', { text: 'Boats', hasConflict: true }],
  ['Ferry', { text: 'Boats', hasConflict: false }],
])('"Boats" was typed over "Ferry", and the computer has %j now', (now, kept) => {
  const words = fieldDraft('chat name')
  words.write('Boats', 'Ferry')
  expect(words.restore(now)).toEqual(kept)
})
