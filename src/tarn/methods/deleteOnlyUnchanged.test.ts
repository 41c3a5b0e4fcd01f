// Data is deleted or replaced only if it is still as the user saw it. Otherwise, the request is refused, and the user
// sees the newer state first.
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ChangedOnComputerError } from '../adapter/expectUnchanged'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { type Clock, systemClock } from '../clock'
import { pairedAdapter } from '../testing/pairedAdapter'
import type { CommandParams, CommandResult, ComputerCommandName } from './command'

/**
 * All tests share this one desktop and phone, so changes carry over from one test to the next and
 * the order matters. For example, the first row replaces the goal of 'hub-season', and the last
 * row deletes that hub.
 */
let desktop: DemoDesktop
let phone: TarnAdapter
beforeAll(async () => {
  desktop = await startDemoDesktop({ speed: 50 })
  // Shorten all waits, because one test takes the computer offline.
  const clock: Clock = { ...systemClock, after: (ms, run) => systemClock.after(ms / 4, run) }
  phone = await pairedAdapter(desktop, { clock })
})
afterAll(async () => {
  phone.dispose()
  await desktop.close()
})

async function callMethod<Name extends ComputerCommandName>(
  word: Name,
  ...[params]: [CommandParams<Name>] | []
): Promise<CommandResult<Name>> {
  return (await phone.request(word, params as object)) as CommandResult<Name>
}

const newRequestId = () => crypto.randomUUID()

/**
 * Takes the thread first and returns a function that sends, so that a row can use it directly as
 * its `changeOnComputer`. The ids are made when that function runs, so each call sends a new
 * message. It goes straight to the desktop, not through the phone.
 */
const addMessageTo = (threadId: string) => () =>
  desktop.request('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    threadId,
    message: { messageId: newRequestId(), role: 'user', text: 'Keep this!', attachments: [] },
    commandId: newRequestId(),
  })

const HUB = 'hub-season'
const PAGE = { pageId: 'page-evening' }
/**
 * Throws if the item is missing, so that a row can't pass `seen: undefined` and fail later for a
 * less obvious reason.
 */
const findById = <Item extends { id: string }>(items: readonly Item[], itemId: string) => {
  const item = items.find(({ id }) => id === itemId)
  if (!item) throw new Error(`${itemId} isn't shown`)
  return item
}

type Row<Name extends ComputerCommandName = ComputerCommandName> = {
  [Each in Name]: readonly [
    title: string,
    command: Each,
    /** Returns the parameters that the screen passes when the user taps. */
    getParams: () => Promise<CommandParams<Each>>,
    changeOnComputer: () => Promise<unknown>,
    /** The request or command that the computer receives if the change is allowed. */
    tag: string,
  ]
}[Name]

/**
 * `getParams` runs twice for each row, before and after the change, so it must read the current
 * state each time instead of returning a stored one.
 */
const ROWS: readonly Row[] = [
  [
    'a project’s goal',
    'projectHubs.configure',
    async () => {
      const { config } = await callMethod('projectHubs.overview', { hubId: HUB })
      return { hubId: HUB, goal: { text: 'Paint it green', seen: config?.goal } }
    },
    () =>
      desktop.request('projectAgent.configure', { requestId: newRequestId(), projectId: HUB, goal: 'Red' }),
    'projectAgent.configure',
  ],
  [
    'a note on a page',
    'pages.textCommentMutate',
    async () => {
      const [note] = (await callMethod('pages.textComments', PAGE)).comments
      return { op: 'delete' as const, ...PAGE, commentId: note?.id ?? '', seen: note?.thread ?? '' }
    },
    async () => {
      // Saves under the id of the existing note, so the note stays but its thread differs from the
      // one in `seen`.
      const [note] = (await callMethod('pages.textComments', PAGE)).comments
      const thread = JSON.stringify({ messages: [{ id: 'answer', body: 'I’ll bring oil' }] })
      const commentWithReply = { op: 'save', scopeSpaceId: null, ...PAGE, commentId: note?.id, thread }
      return desktop.request('pages.textCommentMutate', commentWithReply)
    },
    'pages.textCommentMutate',
  ],
  [
    'a share link',
    'guestShare.create',
    async () => {
      // A chat without a link is a state too: `seen` is then null, and a link created in the
      // meantime makes it outdated.
      const { share } = await callMethod('chat.guestShare', { threadId: 'thread-welcome' })
      return { threadId: 'thread-welcome', seen: share?.id ?? null }
    },
    () => desktop.request('guestShare.create', { threadId: 'thread-welcome' }),
    'guestShare.create',
  ],
  [
    'a chat',
    'session.delete',
    async () => {
      const { sessions } = await callMethod('workspace.list', {})
      return { conversationId: 'thread-nights', seen: findById(sessions, 'thread-nights') }
    },
    addMessageTo('thread-nights'),
    'thread.delete',
  ],
  [
    'a scheduled task',
    'automations.delete',
    async () => {
      const { tasks } = await callMethod('automations.list')
      return { id: 'task-papers', seen: findById(tasks, 'task-papers') }
    },
    () => desktop.request('automation.update', { id: 'task-papers', prompt: 'Keep the papers' }),
    'automation.delete',
  ],
  [
    'a to-do',
    'todos.delete',
    async () => ({ id: 'todo-horn', seen: findById((await callMethod('todos.list')).todos, 'todo-horn') }),
    () => desktop.request('todo.update', { id: 'todo-horn', title: 'Call Maria about the horn' }),
    'todo.delete',
  ],
  [
    'a file in the trash',
    'library.delete',
    async () => {
      // Needed on both runs, because `changeOnComputer` takes the file out of the trash again
      // before the second attempt.
      await desktop.request('library.trash', { ids: ['library-3'] })
      return { seen: [findById((await callMethod('library.list', {})).items, 'library-3')] }
    },
    () => desktop.request('library.restore', { ids: ['library-3'] }),
    'library.delete',
  ],
  [
    'a folder of the library',
    'library.deleteFolder',
    async () => ({ seen: findById((await callMethod('library.list', {})).folders, 'folder-harbour') }),
    () => desktop.request('library.move', { ids: ['library-1'], folderId: 'folder-harbour' }),
    'library.deleteFolder',
  ],
  [
    'a group chat',
    'tarnbot.room.delete',
    async () => ({
      roomId: 'room-watch',
      seen: findById((await callMethod('tarnbot.rooms')).rooms, 'room-watch'),
    }),
    () =>
      desktop.request('tarnbotRoom.send', { roomId: 'room-watch', requestId: newRequestId(), text: 'Wait!' }),
    'tarnbotRoom.delete',
  ],
  [
    'a Tarnbot',
    'tarnbot.delete',
    async () => {
      // The change for this row is a message in the Tarnbot's chat, so `seen` must become outdated
      // although nobody edited the Tarnbot itself.
      const { tarnbots } = await callMethod('workspace.list', {})
      return { tarnbotId: 'tarnbot-ada', seen: findById(tarnbots, 'tarnbot-ada') }
    },
    addMessageTo('thread-tarnbot-ada'),
    'projectAgent.delete',
  ],
  [
    'a coordinated project',
    'projectHubs.delete',
    async () => {
      const hub = findById((await callMethod('projectHubs.list', {})).hubs, HUB)
      return { hubId: HUB, confirmName: hub.name, seen: hub }
    },
    async () => {
      // Here too, a message in the coordinator's chat counts as a change of the whole project. The
      // second pair of parentheses is what sends it.
      const { coordinatorThreadId } = await callMethod('projectHubs.overview', { hubId: HUB })
      await addMessageTo(coordinatorThreadId)()
    },
    'projectAgent.delete',
  ],
]

test.each(ROWS)(
  'deleting or replacing %s ("%s") fails if it has changed since the user saw it, and works on the second try',
  async (...row) => {
    const [, command, getParams, changeOnComputer, tag] = row
    const countRequests = async () => (await desktop.receivedRequests(tag)).length
    const params = await getParams()
    await changeOnComputer()
    // Counted after the change, because some rows make their change with the very request that
    // `tag` names, such as 'guestShare.create'. If the count is 1 here, it must still be 1 after
    // the refusal and 2 after the second try.
    const before = await countRequests()
    // Expects this error class in particular, so that a lost connection or a wrong id can't pass
    // for a refusal.
    await expect(phone.request(command, params)).rejects.toThrow(ChangedOnComputerError)
    // The refusal must come before the request is sent, not from the computer's answer to it.
    expect(await countRequests()).toBe(before)
    // Reading the params again stands for the user seeing the newer state.
    await phone.request(command, await getParams())
    expect(await countRequests()).toBe(before + 1)
  },
)

test('a chat whose agent continues working can be deleted without another confirmation', async () => {
  const conversationId = 'thread-welcome'
  await addMessageTo(conversationId)()
  await desktop.request('server.getEnvironment')
  const { sessions } = await callMethod('workspace.list', {})
  const seen = findById(sessions, conversationId)
  // Waits until `seen` is really older than the chat. Otherwise, the deletion would succeed with a
  // current record and prove nothing. Unlike the new message in the 'a chat' row, a later
  // `updatedAt` alone must not block it.
  await expect
    .poll(async () => findById((await callMethod('workspace.list', {})).sessions, conversationId).updatedAt)
    .toBeGreaterThan(seen.updatedAt)
  await phone.request('session.delete', { conversationId, seen })
})

test('changing the members of a group chat keeps its other settings', async () => {
  const memberIds = ['tarnbot-moth']
  const { roomId } = await callMethod('tarnbot.room.create', { name: 'Pier', memberIds })
  // Gives the room a setting that the phone's update below doesn't mention, so an update that
  // overwrites it would show.
  await desktop.request('tarnbotRoom.update', {
    roomId,
    memberProjectIds: memberIds,
    expectedMemberProjectIds: memberIds,
    responder: 'mentions',
  })
  await phone.request('tarnbot.room.update', { roomId, memberIds, expectedMemberIds: memberIds })
  expect(await callMethod('tarnbot.room', { roomId })).toMatchObject({ responder: 'mentions' })
})

test('a deletion that fails without a connection is not carried out later', async () => {
  const { todos } = await callMethod('todos.list')
  const [seen] = todos
  if (!seen) throw new Error('There is nothing to do')
  await desktop.goOffline()
  const deleting = phone.request('todos.delete', { id: seen.id, seen })
  await expect(deleting).rejects.toThrow("Can't reach")
  await desktop.goOnline()
  // Had the deletion been kept and sent after reconnecting, the to-do would be missing or changed
  // here.
  expect((await callMethod('todos.list')).todos).toContainEqual(seen)
}, 30_000)
