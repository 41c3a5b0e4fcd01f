/*
 * Checks how stored meanings merge when a message returns to a draft that has its own.
 */
import { expect, test } from 'vitest'
import { outgoing } from '@/features/sessions/outgoing'
import { draftKey } from '@/tarn/outgoing/drafts'
import { changeMeaning, meaningText } from './meaning'

test('a first message that comes back leaves “Plan first” on for the words that were written since', () => {
  const { drafts } = outgoing
  const key = draftKey('desk')
  drafts.writeDraft(key, 'Throw the old lamps away')
  changeMeaning(key, { plan: true })
  // `plan: false` is left out of the text, so the returning message cannot switch off the draft's
  // own `plan: true`.
  const meaning = meaningText({ plan: false, projectId: 'lighthouse' })
  drafts.restoreToDraft(key, {
    text: 'Oil the hinges',
    attachments: [],
    meanings: { '.meaning': meaning },
  })
  expect(JSON.parse(drafts.readMeaning(key))).toEqual({ plan: true, projectId: 'lighthouse' })
  // With false and undefined both dropped, nothing remains to store.
  changeMeaning(key, { plan: false, projectId: undefined })
  expect(drafts.readMeaning(key)).toBe('')
})
