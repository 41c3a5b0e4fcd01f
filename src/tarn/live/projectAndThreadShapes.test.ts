/*
 * Checks that reading a thread tolerates damaged parts. A valid thread comes back as the very same
 * object, a damaged field is dropped or replaced, and a thread without a model selection is
 * rejected as a whole. The chat builder then confirms that the user's message survived the damage.
 */
import { expect, test } from 'vitest'
import { ConversationBuilder } from '../conversation/buildConversation'
import { readValue } from '../shapes/shapes'
import { sampleActivity, sampleMessage, sampleThread } from '../testing/sampleThreads'
import { threadShape } from './projectAndThreadShapes'

const readThread = (value: unknown) => readValue(threadShape, value, 'test')
const question = sampleMessage({ id: 'q', role: 'user', text: 'Go' })
const work = sampleActivity({ id: 'a', kind: 'tool.completed' })

test('a valid thread stays the same object', () => {
  const thread = sampleThread({ messages: [question], activities: [work] })
  expect(readThread(thread)).toBe(thread)
  // The model selection has no fallback, so null here makes the whole thread unreadable.
  expect(readThread({ ...thread, modelSelection: null })).toBeNull()
})

// Each row leaves the valid question in place next to the damage, so "Go" must still be the first
// item.
test.each<[string, object]>([
  ['a message', { messages: [null, question, { ...question, id: 'b', text: null, attachments: null }] }],
  ['an activity', { activities: [null, { id: 'b' }, { ...work, summary: 7 }, work] }],
  ['a list', { activities: null, pendingInteractions: 7 }],
  ['the title', { title: null }],
])('the chat is still shown if %s is invalid', (_, invalidFields) => {
  const thread = readThread({
    ...sampleThread({ messages: [question], activities: [work] }),
    ...invalidFields,
  })
  if (!thread) throw new Error('The chat is lost')
  expect(thread.title.trim()).toBe(thread.title)
  const [turn] = new ConversationBuilder().build(thread, 0).turns
  expect(turn?.items[0]).toMatchObject({ type: 'user', text: 'Go' })
})

test('attachments keep their type, so that selected text does not look like a file', () => {
  // The unfamiliar "quote" must pass through unchanged, while null falls back to "file".
  const attachments = ['quote', 'image', null].map((type, i) => ({ type, id: `a${i}`, name: '' }))
  const thread = readThread({ ...sampleThread({}), messages: [{ ...question, attachments }] })
  expect(thread?.messages?.[0]?.attachments?.map(({ type }) => type)).toEqual(['quote', 'image', 'file'])
})
