/*
 * Checks how the options stored with a draft survive when a draft changes under them. The first
 * tests return an unsent first message to a draft that has been edited since, which merges two
 * sets of options. The last one adds text from other features to a draft in image mode. All tests
 * share the drafts of one `outgoingMessageManager` and mostly the same key, so leftovers of one
 * test would be visible to the next.
 */
import { expect, test, vi } from 'vitest'
import { insertTaskSetupPrompt } from '@/features/chat/screen/insertTaskSetupPrompt'
import { addAnnotationToDraft } from '@/features/remote/screen/addAnnotationToDraft'
import { openChatWithDraft, openNewChatWithDraft } from '@/features/space/openChatWithDraft'
import { draftKey } from '@/tarn/outgoing/drafts'
import { serializeDraftMessageOptions, updateDraftMessageOptions } from './draftMessageOptions'
import { outgoingMessageManager } from './outgoingMessages'

// Some of the tested functions also navigate. These mocks do nothing, so that only the effect on
// the draft remains.
vi.mock('@/features/shell/chatNavigation', () => ({
  chatHref: () => '',
  openConversationFromPage: () => {},
  openNewChat: () => {},
}))
vi.mock('@/ui/navigation/navigateIfStillOnPage', () => ({ guardNavigation: () => () => {} }))

test('a first message that returns to the draft keeps “Plan first” on for text that was written since', () => {
  const { drafts } = outgoingMessageManager
  const key = draftKey('desk')
  drafts.writeDraft(key, 'Throw the old lamps away')
  updateDraftMessageOptions(key, { plan: true })
  // The result is `{"projectId":"lighthouse"}`: a `plan` of false is left out, so the merge finds
  // nothing that could replace the true in the draft.
  const options = serializeDraftMessageOptions({ plan: false, projectId: 'lighthouse' })
  drafts.restoreToDraft(key, {
    text: 'Oil the hinges',
    attachments: [],
    meanings: { '.meaning': options },
  })
  expect(JSON.parse(drafts.readSerializedDraftOptions(key))).toEqual({ plan: true, projectId: 'lighthouse' })
  // Here false does turn the option off, because the change is spread over the stored options
  // before they are serialized. No option is left then, which is stored as '' and not as '{}'.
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
  // The project of the returning message wins in both cases, so 'new' may stay only if it was
  // chosen for 'lighthouse'. `toEqual` treats an undefined `copy` like a missing one.
  expect(JSON.parse(drafts.readSerializedDraftOptions(key))).toEqual({ projectId: 'lighthouse', copy })
  drafts.deleteDraft(key)
})

const lamp = { id: 'lamp', projectId: 'lighthouse' }
const annotation = { note: 'Why is this red?', frameUri: 'data:image/png;base64,AAAA' }

test.each<[string, string, () => void]>([
  ['the set-up of a scheduled task', draftKey('desk'), () => insertTaskSetupPrompt(draftKey('desk'))],
  ['a request for a new document', draftKey('desk'), () => openNewChatWithDraft('desk', 'Write a report')],
  [
    'a request to change a document',
    draftKey('desk', 'lamp'),
    () => openChatWithDraft('desk', lamp, '[Document] “Lamp”', 'Shorter.'),
  ],
  [
    'an annotated screenshot',
    draftKey('desk'),
    () => addAnnotationToDraft(annotation, { draftKey: draftKey('desk'), label: 'Computer screen' }),
  ],
])('%s turns off image mode only if the draft is empty', async (_, key, addText) => {
  const { drafts } = outgoingMessageManager
  for (const [text, options] of [
    ['', {}],
    ['A red lamp', { image: { ratio: '1:1', choosing: false } }],
  ] as const) {
    drafts.writeDraft(key, text)
    updateDraftMessageOptions(key, { image: { ratio: '1:1', choosing: false } })
    addText()
    // The text may be added asynchronously, so wait until the draft has grown.
    await vi.waitFor(() => expect(drafts.readDraft(key).length).toBeGreaterThan(text.length))
    // A draft without options reads as '', which `JSON.parse` would reject.
    expect(JSON.parse(drafts.readSerializedDraftOptions(key) || '{}')).toEqual(options)
    drafts.deleteDraft(key)
  }
})
