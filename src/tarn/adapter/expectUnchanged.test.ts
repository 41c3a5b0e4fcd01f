import { beforeEach, expect, test } from 'vitest'
import { unreachableError } from '../link/failures'
import { settle } from '../testing/manualClock'
import { sampleMessage, sampleProject, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'

const project = sampleProject()
const at = (minute: number) => `2026-03-01T10:0${minute}:00.000Z`
const chat = sampleThread({ id: 'chat', projectId: project.id, latestUserMessageAt: at(1) })
const answered = { ...chat, latestUserMessageAt: at(2) }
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

/** Connected again, while all lists are still coming. */
const reconnect = () => computer.link.switchConnection()

test('a chat is deleted by what the computer tells now, and by its own record while the lists are late', async () => {
  reconnect()
  const removing = deleteChat()
  await settle()
  expect(computer.commands).toEqual([])
  computer.setThread(inFull(chat))
  await removing
  expect(computer.commands).toEqual([deleteCommand])
})

test('who is told that a chat has changed sees it in the lists', async () => {
  reconnect()
  let told = false
  const removing = deleteChat().catch(failure => {
    told = true
    throw failure
  })
  await settle()
  computer.setThread(inFull(answered))
  await settle()
  expect(told).toBe(false)
  computer.setLists([project], [answered])
  await expect(removing).rejects.toThrow('This has changed')
  expect(computer.commands).toEqual([])
})

test('a link that lives is not called lost when its answers are slow', async () => {
  reconnect()
  const removing = expect(deleteChat()).rejects.toThrow('slow right now')
  await settle()
  computer.clock.advance(8000)
  await removing
  expect(computer.commands).toEqual([])
})

test('what was looked at over a link that is lost before the deletion leaves is looked at again', async () => {
  let isLost = false
  computer.link.respond('orchestration.dispatchCommand', () => {
    if (isLost) return 'taken'
    isLost = true
    computer.link.switchConnection()
    computer.setLists([project], [answered])
    throw unreachableError()
  })
  await expect(deleteChat()).rejects.toThrow('This has changed')
  expect(computer.commands).toEqual([deleteCommand])
})
