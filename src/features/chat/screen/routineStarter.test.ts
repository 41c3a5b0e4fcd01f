/*
 * Begins several routines in the same draft to show which text gives way and which is kept.
 */
import { expect, test } from 'vitest'
import { outgoing } from '@/features/sessions/outgoing'
import { draftKey } from '@/tarn/outgoing/drafts'
import { beginRoutine } from './routineStarter'

test('one types on from the first words; another routine takes their place, and one’s own words stay', () => {
  const { drafts } = outgoing
  const key = draftKey('desk')
  beginRoutine(key)
  expect(drafts.readDraft(key)).toBe('Set up a routine: ')
  beginRoutine(key, 'Change the routine "Tides": ')
  expect(drafts.readDraft(key)).toBe('Change the routine "Tides": ')
  drafts.writeDraft(key, 'Oil the hinges')
  beginRoutine(key)
  // The draft no longer holds a starter, so the new one goes above the user's words, separated by
  // a blank line.
  expect(drafts.readDraft(key)).toBe('Set up a routine:\n\nOil the hinges')
})
