import { expect, test } from 'vitest'
import { fieldDraft } from './fieldDrafts'

test.each([
  ['Charts', ''],
  ['Maps', 'Maps'],
  ['Charts of the north', 'Charts of the north'],
])('once the folder "Charts" is created, a prompt with %j keeps %j', (now, left) => {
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
])(
  'checks whether the draft "Boats", typed over "Ferry", conflicts with the current value %j',
  (now, kept) => {
    const words = fieldDraft('chat name')
    words.write('Boats', 'Ferry')
    expect(words.restore(now)).toEqual(kept)
  },
)
