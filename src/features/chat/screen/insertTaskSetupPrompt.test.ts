/*
 * Runs successive insertions against one real draft, since what each does depends on the text it
 * finds there.
 */
import { expect, test } from 'vitest'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { draftKey } from '@/tarn/outgoing/drafts'
import { insertTaskSetupPrompt } from './insertTaskSetupPrompt'

test('the user can continue typing after the starter; a new starter replaces it, but not the user’s own text', () => {
  const { drafts } = outgoingMessageManager
  const key = draftKey('desk')
  insertTaskSetupPrompt(key)
  expect(drafts.readDraft(key)).toBe('Set up a routine: ')
  insertTaskSetupPrompt(key, 'Change the routine "Tides": ')
  expect(drafts.readDraft(key)).toBe('Change the routine "Tides": ')
  drafts.writeDraft(key, 'Oil the hinges')
  insertTaskSetupPrompt(key)
  // These words match no known starter, so they are kept below the new one, whose trailing space
  // gives way to a blank line.
  expect(drafts.readDraft(key)).toBe('Set up a routine:\n\nOil the hinges')
})
