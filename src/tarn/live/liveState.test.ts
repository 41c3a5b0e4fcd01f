/*
 * Checks how the store of automation tasks merges three sources: events pushed over a stream, full
 * lists that it requests, and responses to changes sent from the phone. A scripted link plays the
 * computer and a manual clock moves time, so each test decides in which order messages, failures
 * and timeouts happen. The store's snapshot then shows the result. Other tests need no store and
 * pass plain arrays to the functions that select tasks and runs.
 */
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import { expect, test } from 'vitest'
import { unsupportedRequestError } from '../link/requestErrors'
import { ManualClock, settle } from '../testing/manualClock'
import { ScriptedLink } from '../testing/scriptedLink'
import {
  activeRun,
  createLiveTaskStore,
  type LiveTaskStore,
  latestRun,
  listedTasks,
  runsOf,
  unreadRunCount,
} from './automationTasks'
import { PROJECTS_AND_THREADS_TOPIC, SyncStatusTracker } from './syncStatusTracker'

/**
 * All tasks share the same creation time unless `more` replaces it, so a test about order must set
 * its own `createdAt`.
 */
const task = (id: string, more: Partial<AutomationTask> = {}): AutomationTask => ({
  id,
  projectId: 'p',
  name: id,
  prompt: 'Do it',
  schedule: { type: 'daily', timeOfDay: '07:00' },
  enabled: true,
  runtimeMode: 'auto',
  worktreeMode: 'auto',
  acknowledgedRisks: [],
  modelSelection: { provider: 'codex', model: 'default' },
  createdAt: '2026-05-01T07:00:00Z',
  ...more,
})
/**
 * A finished run by default, created a day after the default task. Tests of running, unread or
 * hidden runs override `status` or `result`.
 */
const run = (id: string, automationId: string, more: Partial<AutomationRun> = {}): AutomationRun => ({
  id,
  automationId,
  status: 'succeeded',
  trigger: { type: 'schedule' },
  projectId: 'p',
  createdAt: '2026-05-02T07:00:00Z',
  ...more,
})
const TAG = 'automation.subscribe'

function startLiveTasks() {
  const link = new ScriptedLink()
  const clock = new ManualClock()
  const tasks = createLiveTaskStore(link, clock, new SyncStatusTracker())
  let notificationCount = 0
  // Subscribing does more than count: it also opens the stream that the tests push events to.
  tasks.subscribe(() => notificationCount++)
  const names = () => tasks.snapshot().state.tasks.map(({ name }) => name)
  return { link, clock, tasks, names, countNotifications: () => notificationCount }
}

test('is not loaded before the first snapshot, and does not notify listeners of equal data', async () => {
  const { link, clock, tasks, names, countNotifications } = startLiveTasks()
  // A single event says nothing about the other tasks, so it must not make the store count as
  // loaded.
  link.push(TAG, { type: 'definition-upserted', definition: task('early') })
  expect(tasks.snapshot().isLoaded).toBe(false)
  link.push(TAG, { type: 'snapshot', definitions: [task('a'), task('b')], runs: [run('1', 'a')] })
  expect([tasks.snapshot().isLoaded, names()]).toEqual([true, ['a', 'b']])
  const { state } = tasks.snapshot()
  const before = countNotifications()
  // The equal snapshot, the change that returns an equal task, and the event of unknown type must
  // all leave the listener uncalled.
  link.push(TAG, { type: 'snapshot', definitions: [task('a'), task('b')], runs: [run('1', 'a')] })
  await tasks.sendChange(
    async () => task('b'),
    definition => ({ type: 'definition-upserted', definition }),
  )
  link.push(TAG, { type: 'something-new' })
  // Once a snapshot has arrived, a minute of silence must not lead to a request for the list.
  await clock.advance(60_000)
  expect([countNotifications(), tasks.snapshot().state, link.requests]).toEqual([before, state, []])
  link.push(TAG, { type: 'definition-deleted', automationId: 'a' })
  expect(tasks.snapshot().state).toEqual({ tasks: [task('b')], runs: [] })
})

test('requests the full state if the stream does not begin with a snapshot, and applies newer events on top', async () => {
  const { link, clock, tasks, names } = startLiveTasks()
  // Holds back the response, so that events can arrive between the request and its answer.
  let answer = (_: unknown) => {}
  link.respond('automation.list', () => new Promise(resolve => (answer = resolve)))
  await clock.advance(2000)
  expect(link.requestCount('automation.list')).toBe(1)
  // Both events arrive while the request is pending, so they are newer than the list it returns.
  // The response has a, b and c. With the rename and the deletion applied again on top, "renamed"
  // and c remain.
  link.push(TAG, { type: 'definition-upserted', definition: task('a', { name: 'renamed' }) })
  link.push(TAG, { type: 'definition-deleted', automationId: 'b' })
  answer({ definitions: [task('a'), task('b'), task('c')], runs: [] })
  await clock.advance(0)
  expect(names()).toEqual(['renamed', 'c'])

  tasks.scheduleRefreshIfOutdated()
  link.respond('automation.list', () => {
    throw new Error('away')
  })
  // A failed refresh sets the error but keeps the tasks that were already loaded.
  await clock.advance(2000)
  expect([tasks.snapshot().error, names()]).toEqual(['away', ['renamed', 'c']])
  link.respond('automation.list', () => ({ definitions: [task('d')], runs: [] }))
  // Nothing schedules this second attempt: the store retries by itself after the failure. Its
  // success clears the error and replaces the old list.
  await clock.advance(4000)
  expect([tasks.snapshot().error, names()]).toEqual([null, ['d']])
})

test('is not requested again from a computer that does not support it, until the lists arrive again', async () => {
  const { link, clock, tasks, names } = startLiveTasks()
  link.respond('server.getEnvironment', () => ({}))
  link.respond('automation.list', () => {
    throw unsupportedRequestError()
  })
  // An ordinary failure would be retried within this minute. An unsupported request must not be,
  // so the count stays at one.
  await clock.advance(60_000)
  expect(link.requestCount('automation.list')).toBe(1)
  // The computer was updated.
  link.respond('automation.list', () => ({ definitions: [task('a')], runs: [] }))
  // `TarnLive` makes the same call whenever a snapshot of the projects and threads arrives.
  tasks.scheduleRefreshIfOutdated()
  await clock.advance(2000)
  expect([tasks.snapshot().error, names()]).toEqual([null, ['a']])
})

test('does not request a long list that is already on its way over a slow network, even for a caller that needs the current state', async () => {
  const { link, clock, tasks, names } = startLiveTasks()
  const brought: (() => void)[] = []
  // While this request has no answer, the connection looks slow, and the store must wait instead
  // of asking for the list.
  link.respond('server.getEnvironment', () => new Promise<void>(resolve => brought.push(resolve)))
  await clock.advance(20_000)
  // This caller starts to wait before any state exists. The snapshot from the stream must satisfy
  // it without a separate request.
  const now = tasks.getSyncedState()
  link.push(TAG, { type: 'snapshot', definitions: [task('a')], runs: [] })
  for (const bring of brought) bring()
  expect([(await now).tasks, names()]).toEqual([[task('a')], ['a']])
  await clock.advance(60_000)
  expect(link.requestCount('automation.list')).toBe(0)
})

test.each<
  [
    when: string,
    happen: (at: { clock: ManualClock; lists: SyncStatusTracker; tasks: LiveTaskStore }) => unknown,
  ]
>([
  ['once the lists have arrived', ({ lists }) => lists.markSynced(PROJECTS_AND_THREADS_TOPIC)],
  ['at once if a page subscribes to the tasks', ({ tasks }) => tasks.subscribe(() => {})],
  ['after a timeout if no lists arrive', ({ clock }) => clock.advance(10_000)],
])('subscribeAfterLists opens the stream %s', async (_, happen) => {
  const [link, clock, lists] = [new ScriptedLink(), new ManualClock(), new SyncStatusTracker()]
  const tasks = createLiveTaskStore(link, clock, lists)
  tasks.subscribeAfterLists(() => {})
  // The stream must still be closed after 20 seconds. The timeout case adds 10 more, so it expects
  // the stream at 30 seconds at the latest.
  await clock.advance(20_000)
  expect(link.openStreams(TAG)).toHaveLength(0)
  await happen({ clock, lists, tasks })
  await settle()
  expect(link.openStreams(TAG)).toHaveLength(1)
})

test('leaves out hidden tasks, and finds the latest run of each task', () => {
  const tasks = [
    task('old'),
    task('new', { createdAt: '2026-05-03T07:00:00Z' }),
    task('archived', { archivedAt: '2026-05-03T07:00:00Z' }),
    task('declined', { proposalState: 'dismissed', enabled: false }),
    task('declined and switched on', { proposalState: 'dismissed' }),
    task('kept for the project', { managedByProject: true }),
    task('events', { schedule: { type: 'project-event' } }),
    task('watches events', { watch: { mode: 'on-change', sources: [{ type: 'project-events' }] } }),
    task('watches an event', { watch: { mode: 'on-change', sources: [{ type: 'project-event' }] } }),
    // A task of the user that only looks like one of the desktop's own.
    task('Night · project events'),
    task('by hand', { schedule: { type: 'manual' }, targetThreadId: 'member', projectId: 'other' }),
    task('of the bot', { targetThreadId: 'member', projectId: 'other' }),
  ]
  const unread = { result: { unread: true } }
  const runs = [
    run('1', 'old', unread),
    run('2', 'old', { createdAt: '2026-05-04T07:00:00Z' }),
    run('3', 'old', { createdAt: '2026-05-05T07:00:00Z', result: { unread: true, archivedAt: 'then' } }),
    run('4', 'declined', unread),
  ]
  // Without a scope, "new" comes first because it was created two days later. The others have
  // equal times and keep their order.
  const names = (scope?: Parameters<typeof listedTasks>[1]) =>
    listedTasks({ tasks }, scope).map(({ id }) => id)
  expect(names()).toEqual([
    'new',
    'old',
    'declined and switched on',
    'Night · project events',
    'by hand',
    'of the bot',
  ])
  // Both tasks belong to the project "other", so only their target thread, a member, can bring
  // them into this scope.
  expect(names({ projectId: 'bot', coordinatorThreadId: null, memberThreadIds: ['member'] })).toEqual([
    'by hand',
    'of the bot',
  ])
  // Run 3 is the newest but is archived, so run 2 counts as the latest.
  expect(runsOf({ runs }, 'old').map(({ id }) => id)).toEqual(['2', '1'])
  expect([latestRun({ runs }, 'old')?.id, latestRun({ runs }, 'new')]).toEqual(['2', undefined])
  // Only run 1 counts: run 3 is archived, and run 4 belongs to a hidden task.
  expect(unreadRunCount({ tasks, runs })).toBe(1)
})

test('a run can still be stopped after the user has hidden it', () => {
  const running = (id: string, fields: object = {}) => run(id, 'task', { status: 'running', ...fields })
  const hidden = running('2', { createdAt: '2026-05-05T07:00:00Z', result: { archivedAt: 'then' } })
  const runs = [run('1', 'task'), running('3', { createdAt: '2026-05-04T07:00:00Z' }), hidden]
  // Run 2 is chosen over run 3 because it is newer, although it is archived and comes last in the
  // array.
  expect(activeRun({ runs }, 'task')?.id).toBe('2')
  expect(activeRun({ runs }, 'other')).toBeUndefined()
})

test('events that arrive after a change was requested are newer than its response', async () => {
  const { link, tasks, names } = startLiveTasks()
  const sendChange = (answer: Promise<AutomationTask>) =>
    tasks.sendChange(
      () => answer,
      definition => ({ type: 'definition-upserted', definition }),
    )
  link.push(TAG, { type: 'snapshot', definitions: [task('a')], runs: [] })
  let answer = (_: AutomationTask) => {}
  const changed = sendChange(new Promise(resolve => (answer = resolve)))
  // Arrives while the change is still waiting for its response, so the response must not overwrite
  // it.
  link.push(TAG, { type: 'definition-upserted', definition: task('a', { name: 'from the computer' }) })
  answer(task('a', { name: 'from the phone' }))
  await changed
  expect(names()).toEqual(['from the computer'])
  // No event arrives during this second change, so its response is applied.
  await sendChange(Promise.resolve(task('a', { name: 'later' })))
  expect(names()).toEqual(['later'])
})
