/*
 * Plays room conversations against a whole demo desktop, through the same kind of requests
 * throughout: send a message, advance the time by a minute so that replies can finish, then read
 * the room back. The time is controlled by hand, so whatever happens between sending and advancing
 * hits replies that are still pending. The tests use this gap to pause a member or to restart the
 * desktop. Each test starts its own desktop and closes it at the end.
 */
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { startDemoDesktop } from '../startDemoDesktop.ts'

interface Room {
  held: string[]
  deliveries: { memberId: string; state: string }[]
  lines: { senderId?: string; text: string }[]
}

async function startRoom() {
  const desktop = await startDemoDesktop({ time: 'by hand' })
  const roomId = 'room-watch'
  return {
    desktop,
    room: async () => {
      const { room } = (await desktop.request('tarnbotRoom.get', { roomId })) as { room: Room }
      return room
    },
    say: (text: string) =>
      desktop.request('tarnbotRoom.send', { roomId, text, requestId: randomUUID(), picked: [] }),
  }
}

test('a Tarnbot that is paused before its turn does not reply until it is resumed', async () => {
  const { desktop, room, say } = await startRoom()
  await say('@Ada and @Moth, discuss the lamp')
  // Both are addressed, but only one replies at a time, so Moth's reply is still queued here. It
  // is moved to `held` when its turn comes.
  await desktop.request('projectAgent.pause', { projectId: 'tarnbot-moth', requestId: 'pause' })
  await desktop.advance(60_000)
  const { held, deliveries, lines } = await room()
  expect([held, deliveries]).toEqual([['tarnbot-moth'], []])
  expect(lines.slice(-2).map(({ senderId }) => senderId)).toEqual([undefined, 'tarnbot-ada'])
  await desktop.close()
})

test('several replies of one Tarnbot that a restart interrupts are held as one', async () => {
  const { desktop, room, say } = await startRoom()
  await say('@Ada, is the lamp lit?')
  await say('@Ada, and the horn?')
  // One reply is running and the other is queued, so the restart has to merge replies in both
  // states.
  expect((await room()).deliveries).toHaveLength(2)
  await desktop.restart()
  const { held, deliveries } = await room()
  expect([held, deliveries]).toEqual([['tarnbot-ada'], []])
  await desktop.close()
})

test('a Tarnbot replies with its current model, even if it has replied in the room before', async () => {
  const { desktop, room, say } = await startRoom()
  await say('@Ada, which model is this?')
  await desktop.advance(60_000)
  // Makes sure that the later check can't pass just because the first reply already named this
  // model.
  expect((await room()).lines.at(-1)?.text).not.toContain('gpt-new')
  await desktop.request('projectAgent.configure', {
    projectId: 'tarnbot-ada',
    coordinatorModelSelection: { provider: 'codex', model: 'gpt-new' },
    requestId: 'configure',
  })
  await say('@Ada, which model is this?')
  await desktop.advance(60_000)
  expect((await room()).lines.at(-1)?.text).toContain('gpt-new')
  await desktop.close()
})

// The second case has a Chinese comma and no space after the name. In the third, the quote ends
// after 80 characters, 79 letters and one emoji, and the emoji must not be cut in half.
test.each([
  ['@Old Tom, how many ships?', '“how many ships?”'],
  ['@Old Tom，有多少船？', '“有多少船？”'],
  [`@Old Tom, ${'a'.repeat(79)}💡💡`, 'a💡”'],
])('the reply to "%s" quotes the message without the mention', async (text, quote) => {
  const desktop = await startDemoDesktop({ time: 'by hand' })
  const projectId = 'tarnbot-tom'
  await desktop.request('projectAgent.unarchive', { projectId, requestId: 'unarchive' })
  const { id: roomId } = (await desktop.request('tarnbotRoom.create', {
    name: 'Ships',
    memberProjectIds: [projectId],
    requestId: 'create',
  })) as { id: string }
  await desktop.request('tarnbotRoom.send', { roomId, text, requestId: 'send', picked: [] })
  await desktop.advance(60_000)
  const { room } = (await desktop.request('tarnbotRoom.get', { roomId })) as { room: Room }
  expect(room.lines.at(-1)?.text).toContain(quote)
  await desktop.close()
})
