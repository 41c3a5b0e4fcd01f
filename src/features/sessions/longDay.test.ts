// Simulates a day with the phone: chats are opened, written to, scrolled back and closed, while the computer also works
// on its own. The connection breaks at any moment, the app goes to the background or is killed, and the phone's clock
// is corrected. After each hour, the phone must show the same as one that was just paired. To replay a failure, use the
// seed from the test's title: SEED=… vitest run longDay
import { randomUUID } from 'node:crypto'
import { expect, test } from 'vitest'
import { ConversationBuilder } from '@/tarn/conversation/buildConversation'
import { NEW_TODO_FIELD_ID } from '@/tarn/outgoing/drafts'
import { bindPairingScope, currentPairingScope } from '@/tarn/pairing/pairingStorageScope'
import { structuralEqual, withoutNulls } from '@/tarn/structuralEqual'
import type { TestPhone } from '../connection/testing/testPhone'
import { isPlainDesktop, seed, startStorm } from './testing/storm'

const HOURS = 4
const EVENTS_AN_HOUR = 40
const TASKS = [
  'Hello',
  'run the tests',
  'approval',
  'ask me',
  'fail',
  'long run',
  'step by step',
  'usage limit',
]

type Listing = Record<string, unknown>

test(`after a long day the phone shows the same as the computer (seed ${seed})`, async () => {
  const { random, below, oneOf, clock, desktop, pairedPhone } = await startStorm({ plain: isPlainDesktop })
  // Leaves out the open chat, and the branches: git takes real time, which the test clock doesn't control.
  const listsOf = ({ now }: TestPhone) =>
    JSON.parse(JSON.stringify(now.catalog, (key, value) => (/^(branch|open)$/.test(key) ? undefined : value)))
  const phone = await pairedPhone()
  const scope = currentPairingScope()
  const workspace = () => phone.workspace.value()
  const chats = (await desktop.threads()).slice(0, 5).map(({ id }) => id)
  let chat = oneOf(chats)
  let leave = workspace().watch(chat)
  const open = (id: string) => {
    leave()
    chat = id
    leave = workspace().watch(id)
  }
  const atComputer = (threadId: string, command: object) =>
    desktop.request('orchestration.dispatchCommand', { commandId: randomUUID(), threadId, ...command })
  const message = () => ({ messageId: randomUUID(), role: 'user', text: oneOf(TASKS), attachments: [] })
  /** Ignores failures: only the resulting state counts here. */
  const tries = (work: Promise<unknown>) => void work.catch(() => {})

  const liveOf = ({ connection }: TestPhone) =>
    connection.dependencies.computerAdapters.adapterFor(connection.pairingManager.current!).live
  /** Subscribes to tasks and to-dos, as their pages do. Returns a function that reads what these pages show. */
  const pagesOf = (testPhone: TestPhone) => {
    const { tasks, todos } = liveOf(testPhone)
    for (const liveList of [tasks, todos]) liveList.subscribe(() => {})
    return () => withoutNulls({ ...tasks.snapshot().state, todos: todos.snapshot().state })
  }
  const pages = pagesOf(phone)
  await clock.advance(3000)
  const taskIds = pages().tasks.map(({ id }) => id)
  const todoIds = pages().todos.map(({ id }) => id)
  const task = () => ({
    projectId: 'project-lighthouse',
    name: `Task ${below(100)}`,
    prompt: oneOf(['night log', 'Please fail', 'approval']),
    schedule: { type: 'interval', everySeconds: 600 + below(6000) },
    enabled: true,
    runtimeMode: 'approval-required',
    // Without a worktree: git takes real time, which the test clock doesn't control.
    worktreeMode: 'local',
    acknowledgedRisks: ['local-checkout'],
  })

  const todoTexts: string[] = []
  const events = [
    () => open(oneOf(chats)),
    () =>
      tries(
        phone.outgoing.outbox.submitMessage({ conversationId: chat, text: oneOf(TASKS), attachments: [] }),
      ),
    () => tries(phone.workspace.turns(chat).loadOlder()),
    () => tries(workspace().stop(chat)),
    () => tries(workspace().pinSession(oneOf(chats), random() < 0.5)),
    function answer() {
      const { question } = phone.workspace.status(chat)
      if (question) tries(workspace().answerQuestion(chat, question, { kind: 'skipped' }))
    },
    () => tries(atComputer(oneOf(chats), { type: 'thread.turn.start', message: message() })),
    () => tries(atComputer(oneOf(chats), { type: 'thread.meta.update', title: `Name ${below(100)}` })),
    () => tries(phone.now.command('automations.save', task())),
    () => tries(phone.now.command('automations.setEnabled', { id: oneOf(taskIds), enabled: random() < 0.5 })),
    () => tries(desktop.request('automation.update', { id: oneOf(taskIds), ...task() })),
    () => tries(phone.now.command('automations.runNow', { id: oneOf(taskIds) })),
    function writeTodo() {
      const text = `To-do ${todoTexts.push('')}`
      todoTexts[todoTexts.length - 1] = text
      tries(phone.outgoing.outbox.submitMessage({ conversationId: NEW_TODO_FIELD_ID, text }))
    },
    () => tries(phone.now.command('todos.update', { id: oneOf(todoIds), completed: random() < 0.5 })),
    () => tries(desktop.request('todo.delete', { id: oneOf(todoIds) })),
    function pocket() {
      phone.setAppState('background')
      clock.after(below(40_000), () => phone.setAppState('active'))
    },
    () => desktop.dropConnections(),
    function silence() {
      void desktop.stall()
      clock.after(below(60_000), () => void desktop.resume())
    },
    function appDies() {
      phone.killAndRelaunch()
      leave = workspace().watch(chat)
    },
    () => clock.adjust((random() - 0.5) * 60_000),
  ]

  for (let hour = 0; hour < HOURS; hour++) {
    await desktop.startRandomFaults({ seed: below(1e9), oneIn: 6, upToMs: 4000 })
    for (let event = 0; event < EVENTS_AN_HOUR; event++) {
      await oneOf(events)()
      await clock.advance(below(random() < 0.1 ? 30_000 : 2500))
    }
    await desktop.clearFaults()
    phone.setAppState('active')
    await clock.advance(150_000)
    for (const id of chats) await atComputer(id, { type: 'thread.turn.interrupt', requestedBy: 'user' })
    await clock.advance(150_000)

    const fresh = await pairedPhone()
    const displayedLists = pagesOf(phone)
    const desktopLists = async () => {
      const { definitions: tasks, runs } = (await desktop.request('automation.list')) as Listing
      const { todos } = (await desktop.request('todo.list')) as Listing
      return withoutNulls({ tasks, runs, todos })
    }
    await clock.advance(35_000)
    // A task may be starting at this very moment.
    if (isPlainDesktop && !structuralEqual(displayedLists(), await desktopLists())) await clock.advance(2000)
    expect(displayedLists()).toEqual(await desktopLists())
    const titles = displayedLists().todos.map(({ title }) => title)
    expect(titles.filter(title => todoTexts.includes(title)).sort()).toEqual([...todoTexts].sort())
    expect(phone.now.error).toBeNull()
    expect(listsOf(phone)).toEqual(listsOf(fresh))
    for (const id of chats) {
      open(id)
      const leaveFresh = fresh.workspace.value().watch(id)
      await clock.advance(3000)
      expect(phone.workspace.status(id)).toEqual({
        ...fresh.workspace.status(id),
        question: phone.workspace.status(id).question && expect.anything(),
      })
      const { turns } = phone.workspace.turns(id)
      // Copy the thread, as if it came over the connection, so that it shares no objects with the phone's data.
      const thread = JSON.parse(JSON.stringify(await desktop.thread(id)))
      const desktopTurns = new ConversationBuilder().build(thread, clock.now()).turns
      expect(turns.length).toBeGreaterThan(0)
      expect(structuredClone(turns)).toEqual(structuredClone(desktopTurns.slice(-turns.length)))
      leaveFresh()
    }
    fresh.close()
    // All phones of a test share the pairing scope, and closing the other phone has cleared it.
    bindPairingScope(scope)
  }
  phone.close()
  await desktop.close()
}, 60_000)
