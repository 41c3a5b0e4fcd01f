import { expect, test } from 'vitest'
import { draftKey } from '@/tarn/outgoing/drafts'
import { serializeDraftMessageOptions, updateDraftMessageOptions } from './draftMessageOptions'
import { outgoingMessageManager } from './outgoingMessages'

test('a first message that returns to the draft keeps “Plan first” on for text that was written since', () => {
  const { drafts } = outgoingMessageManager
  const key = draftKey('desk')
  drafts.writeDraft(key, 'Throw the old lamps away')
  updateDraftMessageOptions(key, { plan: true })
  const options = serializeDraftMessageOptions({ plan: false, projectId: 'lighthouse' })
  drafts.restoreToDraft(key, {
    text: 'Oil the hinges',
    attachments: [],
    meanings: { '.meaning': options },
  })
  expect(JSON.parse(drafts.readSerializedDraftOptions(key))).toEqual({ plan: true, projectId: 'lighthouse' })
  updateDraftMessageOptions(key, { plan: false, projectId: undefined })
  expect(drafts.readSerializedDraftOptions(key)).toBe('')
})

test.each([
  ["doesn't use the git worktree of another project", 'harbour', undefined],
  ['uses the git worktree that was chosen since for the same project', 'lighthouse', 'new'],
])('a first message that returns to the draft %s', (_, projectId, copy) => {
  const { drafts } = outgoingMessageManager
  const key = draftKey('desk')
  drafts.writeDraft(key, 'Throw the old lamps away')
  updateDraftMessageOptions(key, { projectId, copy: 'new' })
  const meanings = { '.meaning': serializeDraftMessageOptions({ projectId: 'lighthouse' }) }
  drafts.restoreToDraft(key, { text: 'Oil the hinges', attachments: [], meanings })
  expect(JSON.parse(drafts.readSerializedDraftOptions(key))).toEqual({ projectId: 'lighthouse', copy })
  drafts.deleteDraft(key)
})
