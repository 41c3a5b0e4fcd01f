/*
 * Checks when a field's stored draft survives; the cases of a test share one storage key, so each
 * writes its own text before clearing or restoring it.
 */
import { expect, test } from 'vitest'
import { fieldDraft } from './fieldDrafts'

test.each([
  ['Charts', ''],
  ['Maps', 'Maps'],
  ['Charts of the north', 'Charts of the north'],
])('once the folder "Charts" is created, a prompt with %j keeps %j', (now, remaining) => {
  const draft = fieldDraft('new folder')
  draft.write(now)
  // Compares the whole trimmed text, so "Charts of the north" stays although it begins with the
  // answer.
  draft.removeAnswer('Charts')
  expect(draft.read()).toBe(remaining)
})

test.each([
  ['Ferry', { text: 'Boats', hasConflict: false }],
  ['Boats', { text: '', hasConflict: false }],
  ['Harbour', { text: 'Boats', hasConflict: true }],
  ['Ferry', { text: 'Boats', hasConflict: false }],
])(
  'checks whether the draft "Boats", typed over "Ferry", conflicts with the current value %j',
  (now, expected) => {
    const draft = fieldDraft('chat name')
    // "Ferry" is stored as the base, so only "Harbour", which matches neither base nor draft,
    // counts as a conflict.
    draft.write('Boats', 'Ferry')
    expect(draft.restore(now)).toEqual(expected)
  },
)
