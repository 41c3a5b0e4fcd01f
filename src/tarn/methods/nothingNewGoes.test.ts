// What is deleted or replaced goes as the user saw it. What somebody added at the computer since is shown first.
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { ChangedSince } from '../adapter/asSeen'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { type Clock, systemClock } from '../clock'
import { pairedAdapter } from '../testing/pairedAdapter'
import type { CommandName, ParamsOf, ReplyOf } from './vocabulary'

/**
 * One desktop serves all tests in turn, so whatever a test deletes is gone for those after it.
 */
let desktop: DemoDesktop
let phone: TarnAdapter
beforeAll(async () => {
  desktop = await startDemoDesktop({ speed: 50 })
  // Short waits: one of these computers is away.
  const clock: Clock = { ...systemClock, after: (ms, run) => systemClock.after(ms / 4, run) }
  phone = await pairedAdapter(desktop, { clock })
})
afterAll(async () => {
  phone.dispose()
  await desktop.close()
})

async function shown<Name extends CommandName>(
  word: Name,
  ...[params]: [ParamsOf<Name>] | []
): Promise<ReplyOf<Name>> {
  return (await phone.request(word, params as object)) as ReplyOf<Name>
}

const requestId = () => crypto.randomUUID()

/**
 * Returns a function instead of sending at once, so that a row can hold it as its `atComputer`
 * step. Each call makes new ids, so that a repeated message isn't the same command again.
 */
const sayIn = (threadId: string) => () =>
  desktop.ask('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    threadId,
    message: { messageId: requestId(), role: 'user', text: 'Keep this!', attachments: [] },
    commandId: requestId(),
  })

const HUB = 'hub-season'
const PAGE = { pageId: 'page-evening' }
/**
 * Throws if the item isn't there, so that a test stops with a clear message instead of sending an
 * undefined `seen`.
 */
const byId = <Item extends { id: string }>(items: readonly Item[], wanted: string) => {
  const found = items.find(({ id }) => id === wanted)
  if (!found) throw new Error(`${wanted} isn't shown`)
  return found
}

/**
 * Indexing the mapped type by `Name` gives a union with one tuple per command. That ties the
 * result of `look` to the params of the very command in the same row, which a single tuple over
 * all commands wouldn't do.
 */
type Row<Name extends CommandName = CommandName> = {
  [Each in Name]: readonly [
    what: string,
    word: Each,
    /** As the screen shows it at the tap. */
    look: () => Promise<ParamsOf<Each>>,
    atComputer: () => Promise<unknown>,
    /** What the computer is told once it may go. */
    tag: string,
  ]
}[Name]

/**
 * The order matters: the first row sets the goal of the same hub that the last row deletes. `look`
 * runs twice per row and has to read the current state each time.
 */
const ROWS: readonly Row[] = [
  [
    'a project’s goal',
    'projectHubs.configure',
    async () => {
      const { config } = await shown('projectHubs.overview', { hubId: HUB })
      return { hubId: HUB, goal: { text: 'Paint it green', seen: config?.goal } }
    },
    () => desktop.ask('projectAgent.configure', { requestId: requestId(), projectId: HUB, goal: 'Red' }),
    'projectAgent.configure',
  ],
  [
    'a note on a page',
    'pages.textCommentMutate',
    async () => {
      const [note] = (await shown('pages.textComments', PAGE)).comments
      return { op: 'delete' as const, ...PAGE, commentId: note?.id ?? '', seen: note?.thread ?? '' }
    },
    async () => {
      // The note is read again to get its id, then saved under that id with another thread, so
      // that the thread seen by the phone is outdated.
      const [note] = (await shown('pages.textComments', PAGE)).comments
      const thread = JSON.stringify({ messages: [{ id: 'answer', body: 'I’ll bring oil' }] })
      const answered = { op: 'save', scopeSpaceId: null, ...PAGE, commentId: note?.id, thread }
      return desktop.ask('pages.textCommentMutate', answered)
    },
    'pages.textCommentMutate',
  ],
  [
    'a share link',
    'guestShare.create',
    async () => {
      const { share } = await shown('chat.guestShare', { threadId: 'thread-welcome' })
      // Null states that no link was on the screen. It is a claim that can become outdated like an
      // id.
      return { threadId: 'thread-welcome', seen: share?.id ?? null }
    },
    () => desktop.ask('guestShare.create', { threadId: 'thread-welcome' }),
    'guestShare.create',
  ],
  [
    'a chat',
    'session.delete',
    async () => {
      const { sessions } = await shown('workspace.list', {})
      return { conversationId: 'thread-nights', seen: byId(sessions, 'thread-nights') }
    },
    sayIn('thread-nights'),
    'thread.delete',
  ],
  [
    'a scheduled task',
    'automations.delete',
    async () => {
      const { tasks } = await shown('automations.list')
      return { id: 'task-papers', seen: byId(tasks, 'task-papers') }
    },
    () => desktop.ask('automation.update', { id: 'task-papers', prompt: 'Keep the papers' }),
    'automation.delete',
  ],
  [
    'a to-do',
    'todos.delete',
    async () => ({ id: 'todo-horn', seen: byId((await shown('todos.list')).todos, 'todo-horn') }),
    () => desktop.ask('todo.update', { id: 'todo-horn', title: 'Call Maria about the horn' }),
    'todo.delete',
  ],
  [
    'a file in the trash',
    'library.delete',
    async () => {
      // The row's `atComputer` step takes the file out of the trash again. Without this line, the
      // second `look` wouldn't find it there and `byId` would throw.
      await desktop.ask('library.trash', { ids: ['library-3'] })
      return { seen: [byId((await shown('library.list', {})).items, 'library-3')] }
    },
    () => desktop.ask('library.restore', { ids: ['library-3'] }),
    'library.delete',
  ],
  [
    'a folder of the library',
    'library.deleteFolder',
    async () => ({ seen: byId((await shown('library.list', {})).folders, 'folder-harbour') }),
    () => desktop.ask('library.move', { ids: ['library-1'], folderId: 'folder-harbour' }),
    'library.deleteFolder',
  ],
  [
    'a group chat',
    'tarnbot.room.delete',
    async () => ({
      roomId: 'room-watch',
      seen: byId((await shown('tarnbot.rooms')).rooms, 'room-watch'),
    }),
    () => desktop.ask('tarnbotRoom.send', { roomId: 'room-watch', requestId: requestId(), text: 'Wait!' }),
    'tarnbotRoom.delete',
  ],
  [
    'a Tarnbot',
    'tarnbot.delete',
    async () => {
      const { tarnbots } = await shown('workspace.list', {})
      return { tarnbotId: 'tarnbot-ada', seen: byId(tarnbots, 'tarnbot-ada') }
    },
    sayIn('thread-tarnbot-ada'),
    'projectAgent.delete',
  ],
  [
    'a coordinated project',
    'projectHubs.delete',
    async () => {
      const hub = byId((await shown('projectHubs.list', {})).hubs, HUB)
      return { hubId: HUB, confirmName: hub.name, seen: hub }
    },
    async () => {
      // The message has to go to the thread of the hub's coordinator, whose id is only known from
      // the overview.
      const { coordinatorThreadId } = await shown('projectHubs.overview', { hubId: HUB })
      await sayIn(coordinatorThreadId)()
    },
    'projectAgent.delete',
  ],
]

// Each row looks, lets the computer change the thing, and then taps with the outdated view. That
// request must fail without reaching the computer; a second one with a fresh view must go through.
test.each(ROWS)('%s ("%s") goes only as it was seen, and at the second tap', async (...row) => {
  const [, word, look, atComputer, tag] = row
  const sent = async () => (await desktop.received(tag)).length
  const seen = await look()
  await atComputer()
  // Counted only after the change at the computer, because in some rows that change uses the same
  // command as the tag, for example `guestShare.create`. Comparing counts also allows for commands
  // sent by earlier rows: two of them share `projectAgent.delete`.
  const before = await sent()
  await expect(phone.request(word, seen)).rejects.toThrow(ChangedSince)
  // The error alone wouldn't show that nothing was sent.
  expect(await sent()).toBe(before)
  await phone.request(word, await look())
  expect(await sent()).toBe(before + 1)
})

// Here the user's message is sent before the list is read, so only the agent's own work can make
// `seen` outdated. In the row for a chat, a message arrives after the look and the deletion is
// refused.
test('an agent that goes on working is no reason to ask again', async () => {
  const conversationId = 'thread-welcome'
  await sayIn(conversationId)()
  await desktop.ask('server.getEnvironment')
  const { sessions } = await shown('workspace.list', {})
  const seen = byId(sessions, conversationId)
  // Waits until the chat really has a later `updatedAt` than the one in `seen`. Otherwise the
  // deletion might succeed merely because nothing had changed yet.
  await expect
    .poll(async () => byId((await shown('workspace.list', {})).sessions, conversationId).updatedAt)
    .toBeGreaterThan(seen.updatedAt)
  await phone.request('session.delete', { conversationId, seen })
})

test('whoever changes the members of a group chat changes nothing else there', async () => {
  const memberIds = ['tarnbot-moth']
  const { roomId } = await shown('tarnbot.room.create', { name: 'Pier', memberIds })
  // Changes the responder at the computer while the members stay the same, so `expectedMemberIds`
  // below still holds and the update is accepted.
  await desktop.ask('tarnbotRoom.update', {
    roomId,
    memberProjectIds: memberIds,
    expectedMemberProjectIds: memberIds,
    responder: 'mentions',
  })
  // The phone sends no responder. If the update filled in a value of its own, `mentions` would be
  // lost.
  await phone.request('tarnbot.room.update', { roomId, memberIds, expectedMemberIds: memberIds })
  expect(await shown('tarnbot.room', { roomId })).toMatchObject({ responder: 'mentions' })
})

test('what is deleted without a link is never deleted later', async () => {
  const { todos } = await shown('todos.list')
  const [seen] = todos
  if (!seen) throw new Error('There is nothing to do')
  await desktop.goAway()
  // The request starts while the computer is away. It has to fail rather than wait in a queue,
  // since by the time the link returns the to-do may have changed.
  const deleting = phone.request('todos.delete', { id: seen.id, seen })
  await expect(deleting).rejects.toThrow("Can't reach")
  await desktop.comeBack()
  // Reading the list again needs the restored link, so a deletion held back until then would have
  // had its chance to be sent. The item must still equal what was seen, not just have the same id.
  expect((await shown('todos.list')).todos).toContainEqual(seen)
}, 30_000)
