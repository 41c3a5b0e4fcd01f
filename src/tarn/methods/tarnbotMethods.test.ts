// Tests the methods for Tarnbots and rooms against a demo desktop whose Tarnbots really talk.
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import type { QuestionReply } from '../adapter/workspaceCatalog'
import type { RoomView } from '../tarnbots/chatRoomData'
import { roomErrorCode } from '../tarnbots/roomErrors'
import { pairedAdapter } from '../testing/pairedAdapter'
import { valueOr } from '../unavailableResponseParts'
import type { RunCommand } from './command'

/** A long timeout, because other tests may slow down the machine. */
const WAIT_OPTIONS = { timeout: 8000 }

/**
 * Both are set once in beforeAll and shared by the tests below, so what one test changes is still
 * there for the next. A test that alters a demo Tarnbot has to keep the later expectations about
 * it true.
 */
let desktop: DemoDesktop
let adapter: TarnAdapter
/**
 * The adapter is looked up at each call, so this can be defined before beforeAll has assigned it.
 * A test passes a commandId itself when it wants to repeat the same command.
 */
const callMethod = ((name, params, commandId) =>
  adapter.request(name, params as object, commandId)) as RunCommand

beforeAll(async () => {
  desktop = await startDemoDesktop({ speed: 50 })
  adapter = await pairedAdapter(desktop)
}, 60_000)

afterAll(async () => {
  // The adapter goes first, while the desktop that it is connected to still runs.
  adapter.dispose()
  await desktop.close()
})

const listTarnbots = async () => (await callMethod('workspace.list', {})).tarnbots
/**
 * Undefined when no listed Tarnbot has the name. The tests use that to show that one was deleted,
 * or that a hub isn't listed.
 */
const findTarnbot = async (name: string) => (await listTarnbots()).find(each => each.name === name)
const conversationIdOf = (tarnbotId: string) => `tarnbot:${tarnbotId}`

test('lists the status and last message of each Tarnbot, and archived Tarnbots separately', async () => {
  // The expectation inside throws while the row or its message is missing, and waitFor then tries
  // again with a fresh list. The first row that passes is returned.
  const ada = await vi.waitFor(async () => {
    const row = await findTarnbot('Ada')
    expect(row?.lastMessage).toMatch(/^Yes\. The old one/)
    return row
  }, WAIT_OPTIONS)
  expect(ada).toMatchObject({ mascot: 'tarnbot-pebble', color: '#9955ff', status: 'idle', harness: 'claude' })
  // This compares the whole list in order, so an archived Tarnbot that slipped in would fail here
  // too.
  expect((await listTarnbots()).map(({ name }) => name)).toEqual(['Ada', 'Moth', 'Miso'])
  const { tarnbots: archived } = await callMethod('tarnbot.archived', {})
  expect(archived.map(({ name, lastMessage }) => `${name}: ${lastMessage}`)).toEqual([
    'Old Tom: Seven, and one that turned back.',
  ])
})

test('a Tarnbot is created only once despite failures, can chat, and can be changed and deleted', async () => {
  const newTarnbot = {
    name: 'Wick',
    instructions: 'Look after the wick.',
    face: 'tarnbot-fox',
    color: 'blue',
  }
  // The refusal is used up by the first create: the second one gets past this step and fails at
  // "projectAgent.configure" instead. So creation is broken off once at each of its two steps.
  await desktop.refuse('orchestration.dispatchCommand', 'The disk is full.', {}, 1)
  await expect(callMethod('tarnbot.create', newTarnbot)).rejects.toThrow('The disk is full.')
  await desktop.refuse('projectAgent.configure', 'No such model.', {}, 1)
  await expect(callMethod('tarnbot.create', newTarnbot)).rejects.toThrow('No such model.')
  // Here the computer gives no answer instead of refusing. The create must still resolve, although
  // it can't learn from an answer whether the setup was done.
  await desktop.injectFault('projectAgent.configure', { kind: 'unanswered' })
  const { tarnbotId } = await callMethod('tarnbot.create', newTarnbot)
  // An array in toMatchObject must also have the same length, so this proves that three tries left
  // exactly one Wick. The color was sent as the key "blue" and is listed as a color value.
  expect((await listTarnbots()).filter(({ name }) => name === 'Wick')).toMatchObject([
    { id: tarnbotId, mascot: 'tarnbot-fox', color: '#718fa8' },
  ])

  await callMethod('conversation.send', { conversationId: conversationIdOf(tarnbotId), text: 'Good evening' })
  // The expected reply quotes the message just sent, so an older message can't satisfy it.
  const expectReply = async () =>
    expect((await findTarnbot('Wick'))?.lastMessage).toContain('“Good evening”: I’ve made a note of it')
  await vi.waitFor(expectReply, WAIT_OPTIONS)
  await callMethod('session.configure', {
    conversationId: conversationIdOf(tarnbotId),
    harness: 'codex',
    model: 'gpt-6.2-astra',
  })
  const { current } = await callMethod('models.list', { conversationId: conversationIdOf(tarnbotId) })
  expect(current).toMatchObject({ harness: 'codex', model: 'gpt-6.2-astra' })
  await callMethod('tarnbot.update', {
    tarnbotId,
    name: 'Wick II',
    color: null,
    addProject: 'project-lighthouse',
  })
  // With the color set to null, the listed color is no longer the "#718fa8" of "blue" but the
  // avatar's own. The harness is checked again because an update of name and color must not undo
  // the model chosen before.
  expect(await findTarnbot('Wick II')).toMatchObject({
    color: '#b28b4d',
    projectIds: ['project-lighthouse'],
    harness: 'codex',
  })

  const soul = await callMethod('tarnbot.file', { tarnbotId, file: 'soul' })
  expect(soul.text).toBe('Look after the wick.')
  // Nothing has been written to the notes yet. The hash of this first read is used for both saves
  // below.
  const memory = await callMethod('tarnbot.file', { tarnbotId, file: 'memory' })
  const saved = await callMethod('tarnbot.saveFile', {
    tarnbotId,
    file: 'memory',
    text: 'Oil!',
    expectedHash: memory.hash,
  })
  // The first save has moved the file to a new revision, so the same hash is now out of date. The
  // save must be refused, or "Old" would silently replace "Oil!".
  await expect(
    callMethod('tarnbot.saveFile', { tarnbotId, file: 'memory', text: 'Old', expectedHash: memory.hash }),
  ).rejects.toThrow('in the meantime')
  expect(await callMethod('tarnbot.file', { tarnbotId, file: 'memory' })).toEqual({
    text: 'Oil!',
    hash: saved.hash,
  })
  await callMethod('tarnbot.delete', { tarnbotId, seen: {} })
  expect(await findTarnbot('Wick II')).toBeUndefined()
  // Several requests of the profile can fail once the Tarnbot is gone. The profile waits for the
  // summary before it passes on a failed overview, so that the user gets this clearer message.
  await expect(callMethod('tarnbot.profile', { tarnbotId })).rejects.toThrow('no longer on your computer')
})

test('choosing a model and changing back at once restores the first model, in the open chat too', async () => {
  const conversationId = conversationIdOf('tarnbot-ada')
  const { current } = await callMethod('models.list', { conversationId })
  const choose = (pick: object) => callMethod('session.configure', { conversationId, ...pick })
  // Neither call waits for the other, and the one that restores the first model is started last.
  // The later choice must win, whatever the first is still doing.
  await Promise.all([choose({ harness: 'codex', model: 'gpt-6.2-astra' }), choose(current)])
  expect((await callMethod('models.list', { conversationId })).current).toMatchObject(current)
  // The Tarnbot's settings and its chat hold the model separately. The last update that the
  // desktop received for a chat must therefore carry the restored model as well.
  const lastUpdate = (await desktop.receivedRequests('thread.meta.update')).at(-1)
  expect(lastUpdate?.payload).toMatchObject({ modelSelection: { model: current.model } })
})

test('a model that was only partly saved for a Tarnbot can be chosen again', async () => {
  const pick = {
    conversationId: conversationIdOf('tarnbot-moth'),
    harness: 'claude',
    model: 'claude-fable-5-2',
  }
  await desktop.refuse('orchestration.dispatchCommand', 'The disk is full.', {}, 1)
  await expect(callMethod('session.configure', pick, 'chosen')).rejects.toThrow(
    'choose the new settings again',
  )
  // The command id is the same as in the failed try. The retry must be carried out again, not
  // answered with the earlier failure or skipped as already chosen.
  await callMethod('session.configure', pick, 'chosen')
  const chat = (await desktop.threads()).find(({ title }) => title === 'Moth')
  expect(chat?.modelSelection).toMatchObject({ model: 'claude-fable-5-2' })
})

test('a Tarnbot keeps the account that was chosen together with its agent, until the user signs out of it', async () => {
  const conversationId = conversationIdOf('tarnbot-miso')
  // Moving to another agent first makes the next pick change the agent and the account in one
  // step.
  await callMethod('session.configure', { conversationId, harness: 'codex', model: 'gpt-6.2-astra' })
  const pick = { harness: 'claude', model: 'claude-opus-5-5', providerAccountId: 'claude_work' }
  await callMethod('session.configure', { conversationId, ...pick })
  const accountOfChat = async () =>
    (await desktop.threads()).find(({ title }) => title === 'Miso')?.modelSelection.instanceId
  expect(await accountOfChat()).toBe('claude_work')

  const statuses = adapter.live.providerStatuses ?? []
  // The account "claude_work" is missing from this list, which stands for the user having signed
  // out of it. The pick below still names it, so the adapter has to fall back to "claudeAgent".
  adapter.live.setProviderStatuses([
    { provider: 'claudeAgent', instanceId: 'claudeAgent', readiness: { state: 'ready' } },
  ])
  await callMethod('session.configure', { conversationId, ...pick, model: 'claude-fable-5-2' })
  // The full list is put back before the checks, so that a failed check doesn't leave the shared
  // adapter with the short one.
  adapter.live.setProviderStatuses(statuses)
  expect(await accountOfChat()).toBe('claudeAgent')
  const coordinatorModelSelection = { instanceId: 'claudeAgent', model: 'claude-fable-5-2' }
  expect(await desktop.request('projectAgent.getOverview', { projectId: 'tarnbot-miso' })).toMatchObject({
    config: { coordinatorModelSelection },
  })
})

test('a project that is linked and unlinked at once stays unlinked, even on a slow link', async () => {
  const tarnbotId = 'tarnbot-ada'
  const { projectIds } = (await findTarnbot('Ada'))!
  // Holding back the link request for 300 ms gives the unlink request a chance to overtake it. If
  // that happened, the project would end up linked.
  await desktop.injectFault('projectAgent.linkProject', { kind: 'held', ms: 300 }, 1)
  // The two renames test the same order: if "Ada L." were applied last, the search for "Ada" below
  // would find nothing. The last calls also restore the original state for later tests.
  await Promise.all([
    callMethod('tarnbot.update', { tarnbotId, addProject: 'project-logbook' }),
    callMethod('tarnbot.update', { tarnbotId, removeProject: 'project-logbook' }),
    callMethod('tarnbot.update', { tarnbotId, name: 'Ada L.' }),
    callMethod('tarnbot.update', { tarnbotId, name: 'Ada' }),
  ])
  expect(await findTarnbot('Ada')).toMatchObject({ projectIds })
})

test("a hub is created in the same way, but isn't listed as a Tarnbot", async () => {
  const { tarnbotId } = await callMethod('tarnbot.create', { kind: 'hub', name: 'Harbour' })
  expect(await desktop.request('projectAgent.getOverview', { projectId: tarnbotId })).toMatchObject({
    config: { agentKind: 'hub', coordinatorName: 'Harbour', limits: { maxConcurrentWorkers: 3 } },
  })
  expect(await findTarnbot('Harbour')).toBeUndefined()
})

test('a hub that is created before the lists have arrived gets the model of the latest chat', async () => {
  const chat = { threadId: 'latest', messageId: 'm', text: 'Hello', projectId: 'project-lighthouse' }
  const chosenNow = () => ({ harness: 'codex', model: 'gpt-6.2-astra' })
  await callMethod('session.start', { ...chat, chosenNow })
  const restarted = await pairedAdapter(desktop)
  // The request id becomes the id of the new project, so the overview can be requested with it
  // below.
  const projectId = 'new-hub'
  await restarted.request('tarnbot.create', { kind: 'hub', name: 'Marina' }, projectId)
  restarted.dispose()
  expect(await desktop.request('projectAgent.getOverview', { projectId })).toMatchObject({
    config: { coordinatorModelSelection: { provider: 'codex', model: 'gpt-6.2-astra' } },
  })
})

test("reads a Tarnbot's profile, library and documents", async () => {
  // These two requests give Ada a suggested task and then decline it, so that the profile has
  // something to leave out.
  await desktop.request('automation.update', { id: 'task-tides', projectId: 'tarnbot-ada' })
  await desktop.request('automation.resolveProposal', { automationId: 'task-tides', resolution: 'dismissed' })
  const profile = await callMethod('tarnbot.profile', { tarnbotId: 'tarnbot-ada' })
  expect(profile).toMatchObject({ name: 'Ada', paused: false, state: 'idle', library: { files: 3 } })
  // Without the declined suggestion.
  expect(profile).toMatchObject({ tasks: { total: 1, enabled: 1 } })
  const { files, notes: notesOrUnavailable } = await callMethod('tarnbot.library', {
    tarnbotId: 'tarnbot-ada',
  })
  const notes = valueOr(notesOrUnavailable, [])
  expect(files.map(({ name }) => name)).toEqual(['pictures', 'letter-to-the-harbour.md', 'oil.csv'])
  expect(notes.map(({ path }) => path)).toEqual(['notes.md', 'instructions.md'])
  // An item missing from the list gives an undefined id, which becomes an empty one here. No
  // document can be opened with that, so the test fails.
  const readDocument = async (documentId = '') => (await callMethod('tarnbot.document', { documentId })).body
  expect(await readDocument(files[2]?.id)).toBe('```\nday,litres\n2024-03-01,12\n2024-03-08,11\n\n```')
  expect(await readDocument(notes[0]?.id)).toContain('tea, not coffee')
  // The id has the right form, but its path climbs out of Ada's library into Moth's. A path with a
  // ".." part is refused before anything is read.
  await expect(readDocument('lib:tarnbot-ada:../../moth/library/sources/1911.txt')).rejects.toThrow(
    'can’t be opened',
  )
})

const readRoom = (roomId: string) => callMethod('tarnbot.room', { roomId })
const untilRoom = (roomId: string, condition: (room: RoomView) => boolean) =>
  vi.waitFor(async () => {
    const room = await readRoom(roomId)
    // waitFor reports the last error when time runs out, so the end of the room's state goes into
    // the message. The members are emptied to leave space for the rest.
    if (!condition(room)) throw new Error(`Still ${JSON.stringify({ ...room, members: [] }).slice(-900)}`)
    return room
  }, WAIT_OPTIONS)
const speakers = ({ entries }: RoomView) => entries.map(({ member, own }) => (own ? 'me' : member?.name))

test('Tarnbots in a room answer each other, pause, ask questions, fail, and can be stopped', async () => {
  const memberIds = ['tarnbot-ada', 'tarnbot-moth']
  // The name is blank, so the room is named after its members. The second call has the same
  // command id and must return the same room.
  const { roomId } = await callMethod('tarnbot.room.create', { name: ' ', memberIds }, 'room')
  expect(await callMethod('tarnbot.room.create', { name: ' ', memberIds }, 'room')).toEqual({ roomId })
  expect(await readRoom(roomId)).toMatchObject({ name: 'Ada, Moth', entries: [], responder: 'lead' })

  await callMethod('tarnbot.room.send', { roomId, text: 'Please discuss the new seal' }, 'first')
  await callMethod('tarnbot.room.send', { roomId, text: 'Please discuss the new seal' }, 'first')
  // Both conditions are needed: the room has come to rest only when a member is held and nobody
  // works any more.
  const pausedRoom = await untilRoom(roomId, ({ held, working }) => held.length > 0 && !working)
  // A single "me" shows that the message sent twice with the id "first" was entered once. Each
  // Tarnbot then spoke twice before the pause.
  expect(speakers(pausedRoom)).toEqual(['me', 'Ada', 'Moth', 'Ada', 'Moth'])
  await callMethod('tarnbot.room.resumeMember', { roomId, memberProjectId: 'tarnbot-ada' })
  // Resuming adds four entries to the five above, and then the room pauses again.
  await untilRoom(roomId, ({ entries, held }) => entries.length === 9 && held.length === 1)

  // The computer receives the photo, but its response is lost. The retry must use the same upload.
  const photo = { name: 'lamp.png', mimeType: 'image/png', data: 'aGk=' }
  const withPhoto = { roomId, text: '@Moth look', attachments: [photo] }
  await desktop.injectFault('tarnbotRoom.send', { kind: 'unanswered' })
  // Whether this call fails is not the point here, so its error is dropped. The retry with the
  // same id must leave one entry with a file and one upload.
  await callMethod('tarnbot.room.send', withPhoto, 'photo').catch(() => {})
  await callMethod('tarnbot.room.send', withPhoto, 'photo')
  const roomWithPhoto = await untilRoom(
    roomId,
    ({ entries, working }) => !working && /lamp\.png/.test(entries.at(-1)?.text ?? ''),
  )
  expect(roomWithPhoto.entries.filter(({ files }) => files.length > 0)).toHaveLength(1)
  expect(await desktop.receivedRequests('POST /api/attachments/upload')).toHaveLength(1)

  await callMethod('tarnbot.room.send', { roomId, text: '@Ada ask me' })
  const roomWithQuestion = await untilRoom(roomId, ({ question }) => question !== null)
  expect(roomWithQuestion.deliveries.map(({ member, state }) => `${member.name} ${state}`)).toEqual([
    'Ada waiting',
  ])
  // The question belongs to a conversation of its own, so it is answered through the session
  // method and not through the room. The defaults are for the types: untilRoom has already made
  // sure that there is a question.
  const { conversationId = '', prompt } = roomWithQuestion.question ?? {}
  const [{ id = '' } = {}] = prompt?.questions ?? []
  const reply: QuestionReply = { kind: 'answered', answers: { [id]: ['At sunset'] } }
  await callMethod('session.answerQuestion', { conversationId, requestId: prompt?.requestId ?? '', reply })
  const roomAfterAnswer = await untilRoom(roomId, ({ working }) => !working)
  expect(roomAfterAnswer.entries.at(-1)?.text).toContain('At sunset')

  await callMethod('tarnbot.room.send', { roomId, text: '@Moth ask me' })
  await untilRoom(roomId, ({ question }) => question !== null)
  // The restart comes while Moth's question is still open. The room must then show Moth as held
  // and not as working forever, and resuming must bring the question back.
  await desktop.restart()
  const stopped = await untilRoom(roomId, ({ held }) => held.length > 0)
  expect([stopped.held.map(({ name }) => name), stopped.working]).toEqual([['Moth'], false])
  await callMethod('tarnbot.room.resumeMember', { roomId, memberProjectId: 'tarnbot-moth' })
  await untilRoom(roomId, ({ question }) => question !== null)
  await callMethod('tarnbot.room.cancel', { roomId })
  await untilRoom(roomId, ({ working }) => !working)

  const unchanged = await readRoom(roomId)
  // toBe compares identity: while nothing has changed, a second read must return the very same
  // object, not an equal copy.
  expect(await readRoom(roomId)).toBe(unchanged)
  // The expected members leave out Ada, who is still in the room. That is the case of someone else
  // having changed the members, so the update must be refused.
  const change = {
    roomId,
    memberIds: ['tarnbot-moth'],
    expectedMemberIds: ['tarnbot-moth'],
  }
  // The failure is turned into a value, so that its error code can be checked instead of its text.
  const refusal = await callMethod('tarnbot.room.update', change).catch(failure => failure)
  expect(roomErrorCode(refusal)).toBe('members_changed')
  await callMethod('tarnbot.room.update', { ...change, expectedMemberIds: memberIds })
  const alone = await readRoom(roomId)
  expect(alone.members.map(({ name }) => name)).toEqual(['Moth'])
  // Ada is no longer a member, but what she said stays in the room under her name.
  expect(speakers(alone).slice(0, 2)).toEqual(['me', 'Ada'])
  await callMethod('tarnbot.room.delete', { roomId, seen: {} })
  expect(roomErrorCode(await readRoom(roomId).catch(failure => failure))).toBe('room_not_found')
}, 20_000)
