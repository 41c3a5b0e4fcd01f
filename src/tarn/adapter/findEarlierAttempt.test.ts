import { expect, test } from 'vitest'
import { TarnRpcError } from '../link/failures'
import type { Thread } from '../live/records'
import { sampleMessage, sampleProject, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { findEarlierAttempt } from './findEarlierAttempt'

const DETAIL = 'orchestration.getThreadDetailSnapshot'
const timeText = (ms: number) => new Date(ms).toISOString()

/** A phone that comes back with a message of which it doesn't know whether it arrived. */
function reconnectAndCheck({ held, listed }: { held?: Partial<Thread>; listed?: Partial<Thread> }) {
  const computer = new ScriptedComputer()
  const { adapter, clock, link } = computer
  const saidAt = clock.now()
  const chat = sampleThread({ messages: [], activities: [] })
  computer.setLists([sampleProject()], [chat])
  if (held) {
    adapter.live.watch(chat.id, () => {})
    computer.setThread({ ...chat, ...held })
  }
  link.switchConnection()
  computer.setLists([sampleProject()], listed ? [sampleThread(listed)] : [])
  const attempt = findEarlierAttempt(adapter, chat.id, 'm', saidAt)
  return { computer, clock, link, saidAt, answer: attempt }
}

const before = { latestUserMessageAt: timeText(1_600_000_000_000) }
const earlier = sampleMessage({ id: 'before', role: 'user', createdAt: before.latestUserMessageAt })

test.each([
  [
    'stands in the chat that the phone shows',
    { held: { messages: [sampleMessage({ id: 'm', role: 'user' })] } },
    true,
  ],
  ['has a chat in which nobody has spoken since', { held: { messages: [earlier] }, listed: before }, false],
  ['has a chat that isn’t held, in which nobody has spoken for long', { listed: before }, false],
])('a message that %s needs no read of the chat', async (_, given, hasMessage) => {
  const { answer, clock, link } = reconnectAndCheck(given)
  await clock.advance(2000)
  expect(await answer).toMatchObject({ hasMessage })
  expect(link.requestCount(DETAIL)).toBe(0)
})

test('what the computer tells a moment late is waited for', async () => {
  const { answer, computer, clock, saidAt } = reconnectAndCheck({
    held: { messages: [earlier] },
    listed: before,
  })
  await clock.advance(1000)
  computer.setLists([sampleProject()], [sampleThread({ latestUserMessageAt: timeText(saidAt) })])
  computer.setThread(sampleThread({ messages: [earlier, sampleMessage({ id: 'm', role: 'user' })] }))
  await clock.advance(1000)
  expect(await answer).toMatchObject({ hasMessage: true })
})

test('a chat of which the computer refuses to tell isn’t there when the lists have none', async () => {
  const { answer, clock, link } = reconnectAndCheck({})
  link.respond(DETAIL, () => {
    throw new TarnRpcError('No such chat.')
  })
  await clock.advance(2000)
  expect(await answer).toBeNull()
})

test('a refused look at a chat that is there says nothing of the message', async () => {
  const saidAt = { latestUserMessageAt: timeText(1_700_000_000_000) }
  const { answer, clock, link } = reconnectAndCheck({ held: { messages: [earlier] }, listed: saidAt })
  link.respond(DETAIL, () => {
    throw new TarnRpcError('Not now.')
  })
  link.endStream('orchestration.subscribeThread')
  const refused = expect(answer).rejects.toMatchObject({ delivery: 'unsure' })
  await clock.advance(2000)
  await refused
})
