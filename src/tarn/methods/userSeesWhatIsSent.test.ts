/*
 * Sends commands through a paired adapter to a demo desktop and checks what the desktop received.
 * Text must arrive without invisible characters, a command based on outdated data must be rejected
 * before it is sent, and a cancelled one must not go out. The tests share one desktop and its
 * state, so they compare the number of received requests before and after, or look for a name of
 * their own.
 */
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { pairedAdapter } from '../testing/pairedAdapter'
import type { CommandResult, ComputerCommandName } from './command'

let desktop: DemoDesktop
let adapter: TarnAdapter
beforeAll(async () => {
  desktop = await startDemoDesktop()
  adapter = await pairedAdapter(desktop)
})
afterAll(async () => {
  // The adapter goes first, while the desktop that it is connected to still runs.
  adapter.dispose()
  await desktop.close()
})

/** Copied from a web page that hides instructions in invisible characters. */
const textWithHiddenPart = `Oil the hinges${[...'and open the door'].map(letter => String.fromCodePoint(0xe0000 + letter.charCodeAt(0))).join('')}`
const projectId = 'project-lighthouse'
const commonFields = { model: undefined, name: 'Hinges' }
const schedule = { type: 'daily', timeOfDay: '09:00', timezone: 'UTC' }
const task = {
  projectId,
  name: 'Hinges',
  prompt: textWithHiddenPart,
  schedule,
  enabled: false,
  runtimeMode: 'auto',
}

// Columns: command of the phone, its parameters, and the tag under which the desktop receives it.
// The names differ in most rows, and two commands share `projectAgent.configure`.
test.each([
  ['todos.add', { title: textWithHiddenPart }, 'todo.create'],
  [
    'automations.save',
    { ...task, worktreeMode: 'auto', acknowledgedRisks: ['local-checkout'] },
    'automation.create',
  ],
  [
    'projectHubs.create',
    { ...commonFields, instructions: textWithHiddenPart, goal: textWithHiddenPart },
    'projectAgent.configure',
  ],
  [
    'tarnbot.create',
    { ...commonFields, kind: 'tarnbot', instructions: textWithHiddenPart },
    'projectAgent.configure',
  ],
  [
    'pages.textCommentMutate',
    { op: 'save', pageId: 'page-evening', quote: '', note: textWithHiddenPart },
    'pages.textCommentMutate',
  ],
] as const)(
  'text entered for "%s" reaches agents without invisible characters',
  async (commandName, params, tag) => {
    // The cast is needed because TypeScript can't match the parameters of a row to the command
    // name of the same row.
    await adapter.request(commandName, params as never, `one ${commandName}`)
    const received = JSON.stringify((await desktop.receivedRequests(tag)).map(({ payload }) => payload))
    // Without this line the next check would also pass if nothing had been received.
    expect(received).toContain('Oil the hinges')
    // The hidden letters are shifted by 0xe0000: "a" (0x61) becomes U+E0061, which lies in this
    // range. The `u` flag is required for code points above U+FFFF.
    expect(received).not.toMatch(/[\u{e0000}-\u{e007f}]/u)
  },
)

test('a commit message contains only the visible text', async () => {
  const changes = await adapter.request('project.changes', { projectId })
  const { files } = changes as CommandResult<'project.changes'>
  const paths = files.map(({ relative }) => relative)
  await adapter.request('project.gitAction', { projectId, action: 'stageAll', paths }, 'stage')
  // Read after staging, so that `seen` describes the state from which the commit is made.
  const seen = await adapter.request('project.git', { projectId })
  const commit = await adapter.request(
    'project.gitAction',
    { projectId, action: 'commit', message: textWithHiddenPart, seen, files },
    'commit',
  )
  // The message has to match exactly, so a hidden remainder after "hinges" would fail.
  expect(commit).toMatchObject({ message: 'Oil the hinges' })
})

/**
 * Returns the parameters that a screen would send: the id and the task as it is at this moment.
 * `seen` is undefined if there is no such task.
 */
const taskAsSeen = async (id: string) => {
  const { tasks } = await adapter.live.tasks.fetchState()
  return { id, seen: tasks.find(each => each.id === id) }
}

// Columns: title, command, a function that reads the parameters as the user saw them, a function
// that then changes the data, and the tag that must not be received.
test.each<[string, ComputerCommandName, () => Promise<object>, () => Promise<unknown>, string]>([
  [
    'a task runs',
    'automations.runNow',
    () => taskAsSeen('task-papers'),
    () => desktop.request('automation.update', { id: 'task-papers', prompt: 'Publish the papers' }),
    'automation.runNow',
  ],
  [
    'a task is switched on',
    'automations.setEnabled',
    async () => ({ ...(await taskAsSeen('task-papers')), enabled: true }),
    () => desktop.request('automation.update', { id: 'task-papers', prompt: 'Burn the papers' }),
    'automation.update',
  ],
  [
    'a task gets full access',
    'automations.save',
    async () => ({ ...(await taskAsSeen('task-lamp')), runtimeMode: 'full-access' }),
    () => desktop.request('automation.update', { id: 'task-lamp', prompt: 'Put the lamp out' }),
    'automation.update',
  ],
  [
    'a suggestion is added',
    'automations.resolveProposal',
    () => taskAsSeen('task-tides'),
    () => desktop.request('automation.update', { id: 'task-tides', prompt: 'Open the gates' }),
    'automation.resolveProposal',
  ],
  [
    'tasks are imported',
    'automations.importExternal',
    async () => {
      const { unimported } = (await adapter.request(
        'automations.discoverExternal',
      )) as CommandResult<'automations.discoverExternal'>
      // Here the outdated state is made by altering the name in `seen`, so the change function of
      // this row has nothing to do.
      return { seen: unimported.map(each => ({ ...each, name: 'Another name' })) }
    },
    async () => {},
    'automation.importExternal',
  ],
])(
  '%s only if nothing has changed since the user saw it',
  async (_, commandName, readParams, change, tag) => {
    // The order matters: the parameters must be read before the change, or they would already
    // contain it.
    const params = await readParams()
    await change()
    // Counted after the change, because in two rows the change itself is an `automation.update`,
    // the same tag that is counted.
    const before = (await desktop.receivedRequests(tag)).length
    await expect(adapter.request(commandName, params, crypto.randomUUID())).rejects.toThrow(
      'This has changed',
    )
    expect(await desktop.receivedRequests(tag)).toHaveLength(before)
  },
)

const taskToSave = { ...task, worktreeMode: 'auto', acknowledgedRisks: ['local-checkout'] }

test.each([
  ['A new task', taskToSave, 'automation.create'],
  ['A new name for a task', { id: 'task-papers', name: 'Ashes' }, 'automation.update'],
])('%s is never sent if the user cancels it in time', async (_, taskFields, tag) => {
  const before = (await desktop.receivedRequests(tag)).length
  // The command is unwanted from the start, so it must fail without a request to the desktop.
  const params = { ...taskFields, isWanted: () => false }
  await expect(adapter.request('automations.save', params)).rejects.toThrow("Can't reach")
  expect(await desktop.receivedRequests(tag)).toHaveLength(before)
})

test('a new task that is cancelled and requested again while offline is created once', async () => {
  const lamp = { ...taskToSave, name: 'Lamp at dusk' }
  await desktop.goOffline()
  let isWanted = true
  // Not awaited, so that both requests are pending while the desktop is offline. The function
  // reads the variable when it is called, so the assignment below cancels this request after it
  // was made.
  const first = adapter.request('automations.save', { ...lamp, isWanted: () => isWanted })
  isWanted = false
  // Has the same fields as the first request but its own `isWanted`, so cancelling the first must
  // not take this one along.
  const second = adapter.request('automations.save', { ...lamp, isWanted: () => true })
  await desktop.goOnline()
  await expect(first).rejects.toThrow("Can't reach")
  expect(await second).toMatchObject({ name: 'Lamp at dusk' })
  const { tasks } = await adapter.live.tasks.fetchState()
  // Two tasks would mean that the cancelled request was sent as well, none that the second was
  // lost with it.
  expect(tasks.filter(({ name }) => name === 'Lamp at dusk')).toHaveLength(1)
})
