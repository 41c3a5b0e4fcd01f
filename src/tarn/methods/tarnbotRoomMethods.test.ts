/*
 * Exercises sending to, reading and deleting rooms through the adapter of a scripted computer,
 * whose responses, uploads and clock the tests control. A fresh computer with default send and
 * read responses is set up before each test, and a test replaces a response by registering the
 * same tag again. Time passes only when a test advances the clock, so a read that may wait for a
 * thread is started first, then the clock is moved, and only then is the read awaited. The
 * question tests build on earlier reads of the same computer, so the order of their steps matters.
 */
import { beforeEach, expect, test } from 'vitest'
import { connectionLostError, RequestOutcomeUnknownError } from '../link/requestErrors'
import { setLastEmergencyStopAt } from '../stopping/lastEmergencyStopAt'
import type { RoomView } from '../tarnbots/chatRoomData'
import { sampleActivity, sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { tarnbotRoomsModule } from './tarnbotRoomMethods'

let computer: ScriptedComputer
const photo = { name: 'a.png', mimeType: 'image/png', data: 'aGk=' }
/**
 * The text is a single space, so a message without attachments goes out with an empty text.
 * Reusing a command id stands for a retry of the same message.
 */
const send = (commandId: string, attachments = [photo]) =>
  computer.adapter.request(
    'tarnbot.room.send',
    { roomId: 'room', text: ' ', picked: [], attachments },
    commandId,
  )

beforeEach(() => {
  computer = new ScriptedComputer([tarnbotRoomsModule])
  computer.link.respond('tarnbotRoom.send', () => ({}))
  // The project id `place` comes back as the `threadId` in the upload URL.
  computer.link.respond('tarnbotRoom.get', () => ({ room: { id: 'room', projectId: 'place' }, replies: [] }))
})

test("a computer that doesn't support files in rooms gets no request for a message with files, but still gets plain text", async () => {
  computer.link.hasCapability = () => false
  await expect(send('one')).rejects.toMatchObject({ code: 'UNSUPPORTED' })
  // Even the request that reads the room must not be sent.
  expect(computer.link.requests).toEqual([])
  await send('one', [])
  expect(computer.link.requests).toEqual([
    { tag: 'tarnbotRoom.send', payload: { roomId: 'room', requestId: 'one', text: '' } },
  ])
})

test('uploads the files of a message only once, unless the upload failed or many other messages were sent since', async () => {
  computer.uploadResponse = 'lost'
  await expect(send('one')).rejects.toThrow('dropped')
  computer.uploadResponse = { status: 200, text: '{"id":"file"}' }
  await send('one')
  await send('one')
  // The lost upload counts as one and its retry as the second. The third send reuses the uploaded
  // file.
  expect(computer.uploads).toHaveLength(2)
  expect(computer.uploads[0]?.url).toContain('threadId=place')
  for (let later = 0; later < 8; later++) await send(`later-${later}`)
  await send('one')
  // The eight later messages bring the count from 2 to 10. By then the upload for `one` is no
  // longer remembered, so sending it again makes 11.
  expect(computer.uploads).toHaveLength(11)
})

test("doesn't send a message again after an emergency stop, nor claims that it wasn't sent", async () => {
  computer.link.respond('tarnbotRoom.send', async () => {
    await computer.clock.advance(1000)
    // The stop falls after the request was sent but before its connection is lost, so the outcome
    // is unknown and a retry is ruled out.
    setLastEmergencyStopAt(computer.clock.now())
    throw connectionLostError()
  })
  await expect(send('one', [])).rejects.toBeInstanceOf(RequestOutcomeUnknownError)
  // This time is kept outside the scripted computer, so `beforeEach` doesn't reset it for the
  // following tests.
  setLastEmergencyStopAt(0)
  expect(computer.link.requests).toHaveLength(1)
})

/**
 * Member ids double as thread ids, so `askIn('moth')` puts a question into the thread of that
 * member.
 */
const members = ['ada', 'moth'].map(id => ({ id, name: id, threadId: id }))
const adaRuns = { memberId: 'ada', state: 'running' }
const mothWaits = { memberId: 'moth', state: 'running', waiting: true }
const respondWithDeliveries = (...deliveries: object[]) =>
  computer.link.respond('tarnbotRoom.get', () => ({ room: { id: 'room', members, deliveries }, replies: [] }))
const readRoom = () => computer.adapter.request('tarnbot.room', { roomId: 'room' }) as Promise<RoomView>
async function readRoomSlowly() {
  const room = readRoom()
  // Lets the wait for threads that never load run out, so that the read can finish.
  await computer.clock.advance(1000)
  return room
}
function askIn(threadId: string) {
  const questions = [{ id: 'when', header: 'Lamp', question: 'When?', options: [{ label: 'Now' }] }]
  const payload = { requestId: `question of ${threadId}`, questions }
  const activities = [sampleActivity({ kind: 'user-input.requested', payload })]
  const pendingInteractions = [{ requestId: payload.requestId, status: 'pending' }]
  computer.setThread(sampleThread({ id: threadId, activities, pendingInteractions }))
}

test("shows the question of a waiting member first, and doesn't wait long for slow threads", async () => {
  respondWithDeliveries(adaRuns, mothWaits)
  const first = readRoom()
  await computer.clock.advance(500)
  // Undefined means that the question isn't known yet. Null would close the question card and lose the text that the
  // user has typed there.
  expect((await first).question).toBeUndefined()

  askIn('moth')
  const question = (await readRoom()).question
  expect(question).toMatchObject({ conversationId: 'moth', prompt: { requestId: 'question of moth' } })

  // After a minute, the cached thread has expired and loads slowly again. The question card must stay open, because the
  // user may be typing in it.
  await computer.clock.advance(61_000)
  const later = readRoom()
  await computer.clock.advance(1000)
  // `toBe` requires the very same object, not just an equal question.
  expect((await later).question).toBe(question)
})

test('keeps the question that is shown when another member asks, too, until the first one is answered', async () => {
  respondWithDeliveries(adaRuns, mothWaits)
  await readRoomSlowly()
  askIn('moth')
  const { question } = await readRoomSlowly()
  expect(question?.conversationId).toBe('moth')
  // Ada now waits too and comes first in the list, yet Moth's question must stay.
  respondWithDeliveries({ ...adaRuns, waiting: true }, mothWaits)
  askIn('ada')
  expect((await readRoomSlowly()).question).toEqual(question)

  // After a minute, the cached threads have expired. Moth's thread loads slowly, Ada's quickly.
  await computer.clock.advance(61_000)
  const later = readRoom()
  await computer.clock.advance(500)
  askIn('ada')
  expect((await later).question).toEqual(question)

  // A thread without a pending question means that Moth's question has been answered, which makes
  // room for Ada's.
  computer.setThread(sampleThread({ id: 'moth' }))
  const last = readRoom()
  await computer.clock.advance(100)
  askIn('ada')
  expect((await last).question?.conversationId).toBe('ada')
})

test("shows the next question after the first one is answered, even if the first member's thread loads slowly", async () => {
  respondWithDeliveries(adaRuns, mothWaits)
  await readRoomSlowly()
  askIn('moth')
  expect((await readRoomSlowly()).question?.conversationId).toBe('moth')

  await computer.clock.advance(61_000)
  // Moth no longer waits, so Ada's question must appear although Moth's thread isn't supplied
  // again after it expired.
  respondWithDeliveries({ ...adaRuns, waiting: true }, { ...mothWaits, waiting: false })
  const room = readRoom()
  await computer.clock.advance(100)
  askIn('ada')
  await computer.clock.advance(1000)
  expect((await room).question?.conversationId).toBe('ada')
})

test('after a reconnection, shows no question that was answered in the meantime', async () => {
  respondWithDeliveries(adaRuns, mothWaits)
  await readRoomSlowly()
  askIn('moth')
  computer.setThread(sampleThread({ id: 'ada' }))
  expect((await readRoom()).question?.conversationId).toBe('moth')

  computer.switchConnection()
  const room = readRoom()
  await computer.clock.advance(100)
  for (const id of ['ada', 'moth']) computer.setThread(sampleThread({ id }))
  await computer.clock.advance(1000)
  // Both threads have loaded without a question, so the answer is known to be null rather than
  // undefined.
  expect((await room).question).toBeNull()
})

test('deleting a room succeeds if it was already deleted at the computer', async () => {
  computer.link.respond('tarnbotRoom.list', () => [])
  // The computer refuses the deletion while its room list is empty, so the room is already gone
  // and the request still resolves.
  computer.link.respond('tarnbotRoom.delete', () => Promise.reject(new Error('tarnbot.room_not_found')))
  computer.link.respond('server.getEnvironment', () => ({}))
  const deletion = { roomId: 'room', seen: {} }
  expect(await computer.adapter.request('tarnbot.room.delete', deletion)).toEqual({})
})
