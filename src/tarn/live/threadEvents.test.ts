/*
 * Checks how a thread takes in single events and how a newly read copy is merged into the one
 * already held. Results are judged by content and by identity: `toBe` demands the very same
 * object, which is what tells a reader of the thread that nothing changed, while `toEqual` and
 * `toMatchObject` compare fields. The sample builders fill in a complete thread, message or
 * activity, and the tests override the fields that matter to them.
 */
import { describe, expect, test } from 'vitest'
import { messageSent, sampleActivity, sampleMessage, sampleThread } from '../testing/sampleThreads'
import { mergeSnapshot } from './mergeSnapshot'
import type { Thread, ThreadMessage } from './projectAndThreadRecords'
import { applyEvent, isInteraction, isRunning } from './threadEvents'

/**
 * Used as an attachment that an event with an empty list must not erase, and later as the one
 * difference that makes a merged message count as changed.
 */
const ref = { type: 'file', id: 'a', name: 'a.txt', mimeType: 'text/plain', sizeBytes: 1 } as const

describe('a message', () => {
  test('grows with each event and ends with its full text', () => {
    const first = sampleMessage({ id: 'first' })
    const start = sampleThread({ messages: [first, sampleMessage({ text: 'Hel', streaming: true })] })
    // A streaming event carries only the next piece, so "Hel" and "lo" become "Hello". The
    // untouched neighbour stays the same object, and the starting thread still reads "Hel".
    const grown = applyEvent(start, messageSent({ text: 'lo', streaming: true }))
    expect(grown.messages?.[1]).toMatchObject({ text: 'Hello', streaming: true })
    expect(grown.messages?.[0]).toBe(first)
    expect(start.messages?.[1]?.text).toBe('Hel')

    // The event that ends the stream carries the whole text, which replaces the pieces. Appending
    // it would give "HelloHello!".
    const done = applyEvent(grown, messageSent({ text: 'Hello!' }))
    expect(done.messages?.[1]).toMatchObject({ text: 'Hello!', streaming: false })
  })

  // Each row holds a title, the fields of the message before, the payload of the event, and the
  // fields expected afterwards.
  test.each<[string, Partial<ThreadMessage>, object, Partial<ThreadMessage>]>([
    [
      'keeps its text if the final event has none',
      { text: 'Hi', streaming: true },
      {},
      { text: 'Hi', streaming: false },
    ],
    [
      'keeps its text if the new one is invalid',
      { text: 'Hi' },
      { text: 7, streaming: true },
      { text: 'Hi', streaming: true },
    ],
    [
      'keeps its attachments if the event has none',
      { attachments: [ref] },
      { attachments: [] },
      { attachments: [ref] },
    ],
    ['keeps its turn if the event has an empty turn id', { turnId: 't1' }, { turnId: '' }, { turnId: 't1' }],
    ['gets a new turn id', { turnId: null }, { turnId: 't1' }, { turnId: 't1' }],
    ['gets a new time', {}, { updatedAt: '2027' }, { updatedAt: '2027' }],
    ['keeps fields that events do not contain', { dispatchOrigin: 'agent' }, {}, { dispatchOrigin: 'agent' }],
  ])('%s', (_, before, payload, after) => {
    const thread = sampleThread({ messages: [sampleMessage(before)] })
    // Laying `after` over `before` means that any field a row doesn't name in `after` has to come
    // through the event unchanged.
    expect(applyEvent(thread, messageSent(payload)).messages).toEqual([
      sampleMessage({ ...before, ...after }),
    ])
  })

  test('is added at the end if it is new, without missing or invalid fields', () => {
    const now = Date.parse('2026-05-06T07:08:09.010Z')
    // Neither "later" nor "yes" is a valid value here. Both fields are dropped, and the message is
    // still added.
    const event = messageSent({ role: 'user', text: 'Go', dispatchMode: 'later', startsNewTurn: 'yes' })
    expect(applyEvent(sampleThread(), event, now).messages).toEqual([
      {
        id: 'message',
        role: 'user',
        text: 'Go',
        attachments: [],
        turnId: null,
        streaming: false,
        createdAt: '2026-05-06T07:08:09.010Z',
        updatedAt: '2026-05-06T07:08:09.010Z',
      },
    ])
    // `startsNewTurn: false` is a real value and has to survive, so the code may test that field
    // only against undefined, not for truthiness.
    const steered = { dispatchMode: 'steer', startsNewTurn: false, dispatchOrigin: 'agent' }
    expect(applyEvent(sampleThread(), messageSent(steered)).messages).toMatchObject([steered])
  })
})

test('an activity replaces the one with the same id, or is added at the end', () => {
  const start = sampleThread({ activities: [sampleActivity({ id: 'a' }), sampleActivity({ id: 'b' })] })
  const activity = sampleActivity({ id: 'a', summary: 'Done' })
  const replaced = applyEvent(start, { type: 'thread.activity-appended', payload: { activity } })
  expect(replaced.activities).toEqual([activity, sampleActivity({ id: 'b' })])
  // This event is applied to `start` again, not to `replaced`, so the new id lands behind the two
  // original activities.
  const added = { ...activity, id: 'c' }
  const appended = applyEvent(start, { type: 'thread.activity-appended', payload: { activity: added } })
  expect(appended.activities?.map(({ id }) => id)).toEqual(['a', 'b', 'c'])
})

test('a session starts and ends', () => {
  const session = { status: 'running', activeTurnId: 't' }
  const running = applyEvent(sampleThread(), { type: 'thread.session-set', payload: { session } })
  expect(running.session).toBe(session)
  // A payload without a session clears the current one to null instead of leaving it in place.
  expect(applyEvent(running, { type: 'thread.session-set', payload: {} }).session).toBeNull()
})

// In order: a type that no branch handles, a payload without an activity, no payload at all, which
// is read as an empty one, and a message without an id.
test.each([
  { type: 'thread.renamed', payload: { title: 'x' } },
  { type: 'thread.activity-appended', payload: {} },
  { type: 'thread.activity-appended' },
  { type: 'thread.message-sent', payload: { text: 'whose?' } },
])('an event without usable content keeps the thread object: %j', event => {
  const thread = sampleThread()
  expect(applyEvent(thread, event)).toBe(thread)
})

test('every question to the user is an interaction, even of an unknown kind', () => {
  const kinds = ['approval.requested', 'approval.resolved', 'user-input.requested', 'sign-in.requested']
  expect(kinds.map(kind => isInteraction({ kind }))).toEqual([true, true, true, true])
  // The kind must be a string with exactly one dot before the final word, so
  // "approval.requested.late" fails although it begins like a question.
  const otherActivities = [
    null,
    {},
    { kind: 1 },
    { kind: 'approval.requested.late' },
    { kind: 'tool.started' },
  ]
  expect(otherActivities.some(isInteraction)).toBe(false)
})

// "starting" suffices without a turn, "running" needs a turn id too, and a turn id left on a
// stopped session doesn't count.
test('a session is running while it starts or has an active turn', () => {
  expect(isRunning({ status: 'starting' })).toBe(true)
  expect(isRunning({ status: 'running', activeTurnId: 't' })).toBe(true)
  expect(isRunning({ status: 'running', activeTurnId: null })).toBe(false)
  expect(isRunning({ status: 'stopped', activeTurnId: 't' })).toBe(false)
  expect(isRunning(null)).toBe(false)
})

describe('merging a new copy of a thread', () => {
  const current = sampleThread({
    messages: [sampleMessage({ id: 'a' }), sampleMessage({ id: 'b' })],
    activities: [sampleActivity({ payload: { requestId: 'r' } })],
    session: { status: 'running', activeTurnId: 't' },
  })
  // The deep clone shares no object with `current`. Where a merged part passes `toBe` against
  // `current`, the merge must therefore have picked the old object.
  const fresh = (fields: Partial<Thread> = {}): Thread => ({ ...structuredClone(current), ...fields })

  test('keeps the current object if nothing has changed', () => {
    // A differing `isPinned` doesn't count as a change of the thread here, so the old object is
    // returned as it is.
    expect(mergeSnapshot(current, fresh({ isPinned: true }))).toBe(current)
    expect(mergeSnapshot(null, current)).toBe(current)
  })

  test('keeps both lists if only header fields have changed', () => {
    const merged = mergeSnapshot(current, fresh({ updatedAt: '2027' }))
    expect(merged.updatedAt).toBe('2027')
    expect(merged.messages).toBe(current.messages)
    expect(merged.activities).toBe(current.activities)
    expect(mergeSnapshot(current, fresh({ session: { status: 'stopped' } })).session?.status).toBe('stopped')
  })

  // Message "a" differs only in `updatedAt`, which isn't visible, so its old object is kept.
  // Message "b" gained an attachment and is replaced.
  test('keeps every message that looks the same', () => {
    const [a, b] = current.messages ?? []
    const merged = mergeSnapshot(
      current,
      fresh({
        messages: [
          sampleMessage({ id: 'a', updatedAt: '2027' }),
          sampleMessage({ id: 'b', attachments: [ref] }),
          sampleMessage({ id: 'c' }),
        ],
      }),
    )
    expect(merged.messages?.[0]).toBe(a)
    expect(merged.messages?.[1]).not.toBe(b)
    expect(merged.messages).toHaveLength(3)
    // Items are matched by id, not by position: the list is new because the order changed, yet its
    // first item is the old object of "b".
    const reordered = mergeSnapshot(current, fresh({ messages: structuredClone([b!, a!]) }))
    expect(reordered.messages).not.toBe(current.messages)
    expect(reordered.messages?.[0]).toBe(b)
  })

  test('adds the sender of a message, which events do not contain', () => {
    // Unlike a later `updatedAt`, a differing `dispatchOrigin` has to replace the held message, or
    // the sender would never appear.
    const messages = [sampleMessage({ id: 'a', dispatchOrigin: 'automation' }), sampleMessage({ id: 'b' })]
    expect(mergeSnapshot(current, fresh({ messages })).messages?.[0]?.dispatchOrigin).toBe('automation')
  })
})
