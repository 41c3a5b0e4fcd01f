/*
 * Deletes a chat on a scripted computer to check when the deletion goes out, waits or fails, then
 * compares plain values with `expectUnchanged` directly. The deletion tests start the request
 * without awaiting it, deliver lists or a thread, or advance the manual clock, and only then await
 * the result. Awaiting it first would hang, because nothing else moves that clock. `beforeEach`
 * replaces the shared `computer`, so commands and lists don't carry over between tests.
 */
import { beforeEach, expect, test } from 'vitest'
import { unreachableError } from '../link/requestErrors'
import { automationTaskShape } from '../live/taskShapes'
import { settle } from '../testing/manualClock'
import { sampleMessage, sampleProject, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { expectUnchanged } from './expectUnchanged'

const project = sampleProject()
const at = (minute: number) => `2026-03-01T10:0${minute}:00.000Z`
const chat = sampleThread({ id: 'chat', projectId: project.id, latestUserMessageAt: at(1) })
const changedChat = { ...chat, latestUserMessageAt: at(2) }
/**
 * The user saw the chat when its last message was from 10:01:00, so `changedChat`, with 10:02:00,
 * counts as written in since then.
 */
const seen = { saidAt: Date.parse(at(1)) }
const inFull = (thread: typeof chat) => ({
  ...thread,
  activities: [],
  messages: [sampleMessage({ role: 'user', createdAt: thread.latestUserMessageAt ?? '' })],
})

let computer: ScriptedComputer
const deleteChat = () => computer.adapter.request('session.delete', { conversationId: 'chat', seen })
const deleteCommand = { type: 'thread.delete', threadId: 'chat' }

beforeEach(() => {
  computer = new ScriptedComputer()
  computer.setLists([project], [chat])
})

/** After a reconnect, the phone waits this long for the lists to contain the latest messages. */
const LISTS_CATCH_UP_MS = 1300

/** Reconnects, before the lists are synced. */
const reconnect = () => computer.link.switchConnection()

test('a chat is deleted only once it is synced; the thread itself is enough while the lists are late', async () => {
  reconnect()
  const removing = deleteChat()
  await computer.clock.advance(LISTS_CATCH_UP_MS)
  expect(computer.commands).toEqual([])
  computer.setThread(inFull(chat))
  await removing
  expect(computer.commands).toEqual([deleteCommand])
})

test('the error about a changed chat appears only once the lists show the change', async () => {
  reconnect()
  let hasFailed = false
  // Notes the moment of the failure, then throws it again so that `removing` still rejects for the
  // assertion at the end.
  const removing = deleteChat().catch(failure => {
    hasFailed = true
    throw failure
  })
  await settle()
  computer.setThread(inFull(changedChat))
  await computer.clock.advance(LISTS_CATCH_UP_MS)
  // The thread alone already proves the change: its message counts as 10:01:59, later than the
  // 10:01:00 that was seen. The error is still held back until the lists are synced.
  expect(hasFailed).toBe(false)
  computer.setLists([project], [changedChat])
  await expect(removing).rejects.toThrow('This has changed')
  expect(computer.commands).toEqual([])
})

test('slow responses over an open link are reported as a slow connection, not as a lost one', async () => {
  reconnect()
  // The expectation is attached before the clock moves, so that the rejection is already handled
  // when it happens during `advance`.
  const removing = expect(deleteChat()).rejects.toThrow('slow right now')
  await computer.clock.advance(LISTS_CATCH_UP_MS + 8000)
  await removing
  expect(computer.commands).toEqual([])
})

test('the chat is checked again if the connection is lost before the deletion is sent', async () => {
  let isLost = false
  // The first attempt fails as not sent, and the chat changes during the reconnect. A second
  // attempt would be accepted, so the single recorded command proves that the repeated check
  // stopped it.
  computer.link.respond('orchestration.dispatchCommand', () => {
    if (isLost) return 'taken'
    isLost = true
    computer.link.switchConnection()
    computer.setLists([project], [changedChat])
    throw unreachableError()
  })
  const removing = expect(deleteChat()).rejects.toThrow('This has changed')
  await computer.clock.advance(LISTS_CATCH_UP_MS)
  await removing
  expect(computer.commands).toEqual([deleteCommand])
})

// The lists say 10:01:00 in each row, so the full thread decides. A person's message counts one
// second earlier there: 10:01:00.999 becomes 10:00:59.999, which isn't newer than what was seen,
// but 10:02:00 becomes 10:01:59, which is.
test.each([
  ['deleted', 'a task or an agent sent the last message', { createdAt: at(2), dispatchOrigin: 'agent' }],
  ['deleted', 'the lists have only whole seconds', { createdAt: at(1).replace('.000', '.999') }],
  ['not deleted', 'a person has written in the meantime', { createdAt: at(2) }],
])('an open chat is %s if %s', async (outcome, _, message) => {
  computer.adapter.live.watch('chat', () => {})
  computer.setThread({ ...chat, activities: [], messages: [sampleMessage({ role: 'user', ...message })] })
  const removing = deleteChat().then(
    () => 'deleted',
    () => 'not deleted',
  )
  await computer.clock.advance(LISTS_CATCH_UP_MS)
  expect(await removing).toBe(outcome)
})

test('a suggested edit has changed if its text is indented now', () => {
  const [seen, current] = [{ markdown: '- Oil the hinges' }, { markdown: '  - Oil the hinges' }]
  expect(() => expectUnchanged(seen, current)).toThrow('has changed')
})

test('a task is unchanged if a field is null in one response and left out in another', () => {
  // Parses the task with its real shape, as data from the computer would be. `watch` is at the top
  // level and `timezone` is nested, so nulls have to be ignored at both depths.
  const parseTask = (watch: object, timezone: object) =>
    automationTaskShape({
      ...{ id: 'task', projectId: project.id, modelSelection: chat.modelSelection, ...watch },
      schedule: { type: 'daily', timeOfDay: '09:00', ...timezone },
    })
  const [withNull, without] = [parseTask({ watch: null }, { timezone: null }), parseTask({}, {})]
  expectUnchanged(withNull, without)
  expectUnchanged(without, withNull)
  expect(() => expectUnchanged(without, parseTask({}, { timezone: 'Asia/Tokyo' }))).toThrow('has changed')
  expect(() => expectUnchanged(parseTask({}, { timezone: 'Asia/Tokyo' }), without)).toThrow('has changed')
})
