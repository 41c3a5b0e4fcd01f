// Tarnbots and rooms as screens get to know them, on a demo desktop whose Tarnbots really talk.
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { QuestionReply } from '../adapter/records'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { roomErrorCode } from '../tarnbots/roomErrors'
import type { RoomView } from '../tarnbots/rooms'
import { pairedAdapter } from '../testing/pairedAdapter'
import { ifRead } from '../unread'
import type { Command } from './vocabulary'

/** Other tests may have the machine. */
const PATIENCE = { timeout: 8000 }

/**
 * One desktop and one adapter serve the whole file, so what a test changes is still there for the
 * next one. That is why several tests put Ada's name, model or projects back, or delete what they
 * made.
 */
let desktop: DemoDesktop
let adapter: TarnAdapter
/**
 * The cast gives the plain request function the types of the commands. The command id matters
 * where a test repeats a command, because the same id marks both calls as one command.
 */
const say = ((name, params, commandId) => adapter.request(name, params as object, commandId)) as Command

beforeAll(async () => {
  desktop = await startDemoDesktop({ speed: 50 })
  adapter = await pairedAdapter(desktop)
}, 60_000)

// The adapter goes first, so that it isn't still using the desktop when that closes.
afterAll(async () => {
  adapter.dispose()
  await desktop.close()
})

const tarnbots = async () => (await say('workspace.list', {})).tarnbots
/**
 * Looks a Tarnbot up by its current name in a fresh list, so a rename or a deletion shows up as
 * undefined under the old name.
 */
const named = async (name: string) => (await tarnbots()).find(each => each.name === name)
const chatOf = (tarnbotId: string) => `tarnbot:${tarnbotId}`

test('lists tell how each Tarnbot stands, what it said last, and who is archived', async () => {
  // The demo Tarnbots talk while the test runs, so the expectation is repeated until Ada's last
  // message is the awaited one. The row that passed is then checked further.
  const ada = await vi.waitFor(async () => {
    const row = await named('Ada')
    expect(row?.lastMessage).toMatch(/^Yes\. The old one/)
    return row
  }, PATIENCE)
  expect(ada).toMatchObject({ mascot: 'tarnbot-pebble', color: '#9955ff', status: 'idle', harness: 'claude' })
  // An exact comparison, so it also proves the order and that the archived Old Tom is missing
  // here.
  expect((await tarnbots()).map(({ name }) => name)).toEqual(['Ada', 'Moth', 'Miso'])
  const { tarnbots: archived } = await say('tarnbot.archived', {})
  expect(archived.map(({ name, lastMessage }) => `${name}: ${lastMessage}`)).toEqual([
    'Old Tom: Seven, and one that turned back.',
  ])
})

test('a new Tarnbot is made once, has its chat, changes, and goes', async () => {
  const wanted = { name: 'Wick', instructions: 'Look after the wick.', face: 'tarnbot-fox', color: 'blue' }
  // Each of the first two attempts fails at a different step: the first at the dispatched command,
  // the second at the configuration. In the third, the configuration gets no answer, yet the
  // creation must still succeed.
  await desktop.refuse('orchestration.dispatchCommand', 'The disk is full.', {}, 1)
  await expect(say('tarnbot.create', wanted)).rejects.toThrow('The disk is full.')
  await desktop.refuse('projectAgent.configure', 'No such model.', {}, 1)
  await expect(say('tarnbot.create', wanted)).rejects.toThrow('No such model.')
  await desktop.misbehave('projectAgent.configure', { kind: 'unanswered' })
  const { tarnbotId } = await say('tarnbot.create', wanted)
  // An array in toMatchObject must also have the same length, so a second Wick left behind by a
  // failed attempt would fail here. The colour was sent as "blue" and comes back as a hex value.
  expect((await tarnbots()).filter(({ name }) => name === 'Wick')).toMatchObject([
    { id: tarnbotId, mascot: 'tarnbot-fox', color: '#718fa8' },
  ])

  await say('conversation.send', { conversationId: chatOf(tarnbotId), text: 'Good evening' })
  const spoke = async () =>
    expect((await named('Wick'))?.lastMessage).toContain('“Good evening”: I’ve made a note of it')
  await vi.waitFor(spoke, PATIENCE)
  await say('session.configure', {
    conversationId: chatOf(tarnbotId),
    harness: 'codex',
    model: 'gpt-6.2-astra',
  })
  const { current } = await say('models.list', { conversationId: chatOf(tarnbotId) })
  expect(current).toMatchObject({ harness: 'codex', model: 'gpt-6.2-astra' })
  // Null takes the chosen colour back. The Tarnbot then still shows a colour, but a different one
  // from the blue it was made with. The agent chosen above must survive this update.
  await say('tarnbot.update', { tarnbotId, name: 'Wick II', color: null, addProject: 'project-lighthouse' })
  expect(await named('Wick II')).toMatchObject({
    color: '#b28b4d',
    projectIds: ['project-lighthouse'],
    harness: 'codex',
  })

  const soul = await say('tarnbot.file', { tarnbotId, file: 'soul' })
  expect(soul.text).toBe('Look after the wick.')
  const memory = await say('tarnbot.file', { tarnbotId, file: 'memory' })
  const saved = await say('tarnbot.saveFile', {
    tarnbotId,
    file: 'memory',
    text: 'Oil!',
    expectedHash: memory.hash,
  })
  // The hash is the one from before "Oil!" was saved, so it no longer fits the file and the save
  // is refused. The read below proves that the refused text didn't replace anything.
  await expect(
    say('tarnbot.saveFile', { tarnbotId, file: 'memory', text: 'Old', expectedHash: memory.hash }),
  ).rejects.toThrow('in the meantime')
  expect(await say('tarnbot.file', { tarnbotId, file: 'memory' })).toEqual({ text: 'Oil!', hash: saved.hash })
  await say('tarnbot.delete', { tarnbotId, seen: {} })
  expect(await named('Wick II')).toBeUndefined()
  await expect(say('tarnbot.profile', { tarnbotId })).rejects.toThrow('no longer on your computer')
})

test('a model that is chosen and taken back at once is the one before, in the open chat too', async () => {
  const conversationId = chatOf('tarnbot-ada')
  const { current } = await say('models.list', { conversationId })
  const choose = (pick: object) => say('session.configure', { conversationId, ...pick })
  // The second choice is sent without waiting for the first, so the two must take effect in the
  // order of the calls. If they could overtake each other, the Tarnbot might end up with the Codex
  // model.
  await Promise.all([choose({ harness: 'codex', model: 'gpt-6.2-astra' }), choose(current)])
  expect((await say('models.list', { conversationId })).current).toMatchObject(current)
  // The last change that the desktop received for a thread must carry the earlier model too, or
  // the open chat would go on with a model that the Tarnbot no longer has.
  const told = (await desktop.received('thread.meta.update')).at(-1)
  expect(told?.payload).toMatchObject({ modelSelection: { model: current.model } })
})

test('a model that only half came to a Tarnbot can be chosen again', async () => {
  const pick = { conversationId: chatOf('tarnbot-moth'), harness: 'claude', model: 'claude-fable-5-2' }
  // The choice is refused once, halfway through. The repeat uses the same command id, so a failed
  // attempt must not be remembered as if it were done.
  await desktop.refuse('orchestration.dispatchCommand', 'The disk is full.', {}, 1)
  await expect(say('session.configure', pick, 'chosen')).rejects.toThrow('choose the new settings again')
  await say('session.configure', pick, 'chosen')
  const chat = (await desktop.threads()).find(({ title }) => title === 'Moth')
  expect(chat?.modelSelection).toMatchObject({ model: 'claude-fable-5-2' })
})

test('a Tarnbot goes on with the account that was chosen with its agent', async () => {
  const conversationId = chatOf('tarnbot-miso')
  // Going through Codex first makes the next pick a change of agent and account together. The
  // account must then arrive in the chat as the instance id of its model selection.
  await say('session.configure', { conversationId, harness: 'codex', model: 'gpt-6.2-astra' })
  const pick = { harness: 'claude', model: 'claude-opus-5-5', providerAccountId: 'claude_work' }
  await say('session.configure', { conversationId, ...pick })
  const chat = (await desktop.threads()).find(({ title }) => title === 'Miso')
  expect(chat?.modelSelection).toMatchObject({ instanceId: 'claude_work' })
})

test('a project that is given to a Tarnbot and taken back at once is not its own, however slow the link', async () => {
  const tarnbotId = 'tarnbot-ada'
  const { projectIds } = (await named('Ada'))!
  // Giving the project is held up for 300 ms, so taking it away would overtake it if the calls
  // weren't kept in order.
  await desktop.misbehave('projectAgent.linkProject', { kind: 'held', ms: 300 }, 1)
  await Promise.all([
    say('tarnbot.update', { tarnbotId, addProject: 'project-logbook' }),
    say('tarnbot.update', { tarnbotId, removeProject: 'project-logbook' }),
    say('tarnbot.update', { tarnbotId, name: 'Ada L.' }),
    say('tarnbot.update', { tarnbotId, name: 'Ada' }),
  ])
  // This checks the names as well: if "Ada L." had won, no row would be found under "Ada".
  expect(await named('Ada')).toMatchObject({ projectIds })
})

test('a hub is made the same way, and is no Tarnbot', async () => {
  const { tarnbotId } = await say('tarnbot.create', { kind: 'hub', name: 'Harbour' })
  // The desktop is asked directly, because the list of Tarnbots leaves hubs out, as the last line
  // of this test shows.
  expect(await desktop.ask('projectAgent.getOverview', { projectId: tarnbotId })).toMatchObject({
    config: { agentKind: 'hub', coordinatorName: 'Harbour', limits: { maxConcurrentWorkers: 3 } },
  })
  expect(await named('Harbour')).toBeUndefined()
})

test('the pages about a Tarnbot find what it is, keeps and knows', async () => {
  const profile = await say('tarnbot.profile', { tarnbotId: 'tarnbot-ada' })
  expect(profile).toMatchObject({ name: 'Ada', paused: false, state: 'idle', library: { files: 3 } })
  const { files, notes: told } = await say('tarnbot.library', { tarnbotId: 'tarnbot-ada' })
  const notes = ifRead(told, [])
  expect(files.map(({ name }) => name)).toEqual(['pictures', 'letter-to-the-harbour.md', 'oil.csv'])
  expect(notes.map(({ path }) => path)).toEqual(['notes.md', 'instructions.md'])
  const read = async (documentId = '') => (await say('tarnbot.document', { documentId })).body
  // A CSV file is shown as a fenced code block, with an empty line before the closing fence.
  expect(await read(files[2]?.id)).toBe('```\nday,litres\n2024-03-01,12\n2024-03-08,11\n\n```')
  expect(await read(notes[0]?.id)).toContain('tea, not coffee')
  // The path climbs out of Ada's library into Moth's. An id must not reach files of another
  // Tarnbot.
  await expect(read('lib:tarnbot-ada:../../moth/library/sources/1911.txt')).rejects.toThrow('can’t be opened')
})

const view = (roomId: string) => say('tarnbot.room', { roomId })
/**
 * Fetches the room again and again until the condition holds. On a timeout, the error shows the
 * last 900 characters of the room's JSON, with the members emptied to leave space for what
 * matters.
 */
const until = (roomId: string, look: (room: RoomView) => boolean) =>
  vi.waitFor(async () => {
    const room = await view(roomId)
    if (!look(room)) throw new Error(`Still ${JSON.stringify({ ...room, members: [] }).slice(-900)}`)
    return room
  }, PATIENCE)
const speakers = ({ entries }: RoomView) => entries.map(({ member, own }) => (own ? 'me' : member?.name))

test('in a room Tarnbots answer each other, take a breath, ask, fail, and stop', async () => {
  const memberIds = ['tarnbot-ada', 'tarnbot-moth']
  // The name is blank after trimming, so the room is called "Ada, Moth" after its members. The
  // repeated call has the same command id and must return the same room.
  const { roomId } = await say('tarnbot.room.create', { name: ' ', memberIds }, 'room')
  expect(await say('tarnbot.room.create', { name: ' ', memberIds }, 'room')).toEqual({ roomId })
  expect(await view(roomId)).toMatchObject({ name: 'Ada, Moth', entries: [], responder: 'lead' })

  // Sent twice under one command id. The single "me" among the speakers below proves that it
  // arrived once.
  await say('tarnbot.room.send', { roomId, text: 'Please discuss the new seal' }, 'first')
  await say('tarnbot.room.send', { roomId, text: 'Please discuss the new seal' }, 'first')
  const breath = await until(roomId, ({ held, working }) => held.length > 0 && !working)
  expect(speakers(breath)).toEqual(['me', 'Ada', 'Moth', 'Ada', 'Moth'])
  await say('tarnbot.room.resumeMember', { roomId, memberProjectId: 'tarnbot-ada' })
  // Five entries were there before. Letting Ada answer brings four more, which makes nine, and
  // then an answer is held back again.
  await until(roomId, ({ entries, held }) => entries.length === 9 && held.length === 1)

  // The answer is lost after the photo was taken: the second try sends the very same one.
  const photo = { name: 'lamp.png', mimeType: 'image/png', data: 'aGk=' }
  const withPhoto = { roomId, text: '@Moth look', attachments: [photo] }
  await desktop.misbehave('tarnbotRoom.send', { kind: 'unanswered' })
  // Whether this attempt fails or not doesn't matter, so its failure is ignored. The second call
  // has the same command id and finds the upload already stored under it.
  await say('tarnbot.room.send', withPhoto, 'photo').catch(() => {})
  await say('tarnbot.room.send', withPhoto, 'photo')
  const looked = await until(
    roomId,
    ({ entries, working }) => !working && /lamp\.png/.test(entries.at(-1)?.text ?? ''),
  )
  expect(looked.entries.filter(({ files }) => files.length > 0)).toHaveLength(1)
  expect(await desktop.received('POST /api/attachments/upload')).toHaveLength(1)

  await say('tarnbot.room.send', { roomId, text: '@Ada ask me' })
  const asking = await until(roomId, ({ question }) => question !== null)
  expect(asking.deliveries.map(({ member, state }) => `${member.name} ${state}`)).toEqual(['Ada waiting'])
  const { conversationId = '', prompt } = asking.question ?? {}
  const [{ id = '' } = {}] = prompt?.questions ?? []
  const reply: QuestionReply = { kind: 'answered', answers: { [id]: ['At sunset'] } }
  // The reply goes to the conversation of the member who asks, not to the room. The room's
  // question names that thread as its conversation id.
  await say('session.answerQuestion', { conversationId, requestId: prompt?.requestId ?? '', reply })
  const answered = await until(roomId, ({ working }) => !working)
  expect(answered.entries.at(-1)?.text).toContain('At sunset')

  await say('tarnbot.room.send', { roomId, text: '@Moth ask me' })
  await until(roomId, ({ question }) => question !== null)
  // The restart interrupts Moth in the middle of a question. Afterwards the room isn't working,
  // but Moth's answer is held back, and resuming Moth brings a question again.
  await desktop.restart()
  const stopped = await until(roomId, ({ held }) => held.length > 0)
  expect([stopped.held.map(({ name }) => name), stopped.working]).toEqual([['Moth'], false])
  await say('tarnbot.room.resumeMember', { roomId, memberProjectId: 'tarnbot-moth' })
  await until(roomId, ({ question }) => question !== null)
  await say('tarnbot.room.cancel', { roomId })
  await until(roomId, ({ working }) => !working)

  const unchanged = await view(roomId)
  // Compares identity, not content: an unchanged room must be the same object as in the last
  // answer.
  expect(await view(roomId)).toBe(unchanged)
  const change = {
    roomId,
    memberIds: ['tarnbot-moth'],
    expectedMemberIds: ['tarnbot-moth'],
  }
  // The change expects Moth alone, but Ada is still in the room, so the computer refuses it. The
  // failure is turned into a value to read its code. With both members expected, the same change
  // passes below.
  const refusal = await say('tarnbot.room.update', change).catch(failure => failure)
  expect(roomErrorCode(refusal)).toBe('members_changed')
  await say('tarnbot.room.update', { ...change, expectedMemberIds: memberIds })
  const alone = await view(roomId)
  expect(alone.members.map(({ name }) => name)).toEqual(['Moth'])
  // Ada has left the room, but what she said stays in it under her name.
  expect(speakers(alone).slice(0, 2)).toEqual(['me', 'Ada'])
  await say('tarnbot.room.delete', { roomId, seen: {} })
  expect(roomErrorCode(await view(roomId).catch(failure => failure))).toBe('room_not_found')
}, 20_000)
