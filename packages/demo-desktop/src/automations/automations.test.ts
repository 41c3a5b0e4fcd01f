/*
 * Sends requests to a demo desktop and checks what becomes of its scheduled, watched and
 * hand-started tasks. Each test gets a fresh desktop on its own temporary folder, with a clock
 * that the test moves itself. A typical test creates a task, advances the clock past a due time
 * and reads the runs back from the task list. Starting a run only records it, so tests go through
 * `settledRun` when they need its outcome.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import { afterEach, beforeEach, expect, test } from 'vitest'
import type { DemoDesktop } from '../demoDesktop.ts'
import { startDemoDesktop } from '../startDemoDesktop.ts'

const MINUTE = 60_000
const HOUR = 60 * MINUTE

let desktop: DemoDesktop
let folder: string
// A new desktop for each test keeps tasks and runs apart, and lets tests use fixed request ids
// such as 'pause' or 'same'.
beforeEach(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'tarn-automations-'))
  desktop = await startDemoDesktop({ time: 'by hand', folder })
})
afterEach(async () => {
  // The desktop is closed first, so that it is no longer working in the folder when the folder is
  // deleted.
  await desktop.close()
  rmSync(folder, { recursive: true, force: true })
})

/**
 * One loose type covers the replies to different requests, and a reply fills just part of it:
 * 'list' gives `definitions` and `runs`, 'runNow' gives `run`, 'getMemory' gives `content`, while
 * 'create' and 'update' give the task itself. The compiler can't notice when a test reads a field
 * that its request doesn't return.
 */
interface AutomationResponse extends AutomationTask {
  definitions: AutomationTask[]
  runs: AutomationRun[]
  run: AutomationRun
  content: string
}

const requestAutomation = (tag: string, payload = {}) =>
  desktop.request(`automation.${tag}`, payload) as Promise<AutomationResponse>
/**
 * The defaults form a valid task that runs every 3600 seconds, which is one `HOUR`. The given
 * fields come last and replace a default as a whole, so a new `schedule` must be complete. The
 * random request id makes two calls create two tasks.
 */
const create = (fields = {}) =>
  requestAutomation('create', {
    requestId: crypto.randomUUID(),
    projectId: 'project-lighthouse',
    name: 'Log',
    prompt: 'Read the night log.',
    schedule: { type: 'interval', everySeconds: 3600 },
    enabled: true,
    runtimeMode: 'approval-required',
    worktreeMode: 'auto',
    acknowledgedRisks: ['local-checkout'],
    modelSelection: { provider: 'codex', model: 'default' },
    ...fields,
  })
/**
 * The list holds the runs of all tasks in the order in which they were added, so the last one left
 * after filtering is the newest.
 */
const runsOf = async ({ id }: { id: string }) =>
  (await requestAutomation('list')).runs.filter(run => run.automationId === id)

/**
 * Returns the newest run once it has finished or waits for approval. Advances the clock in small steps, because git
 * takes real time.
 */
async function settledRun(task: { id: string }): Promise<AutomationRun | undefined> {
  // The loop has no limit of its own. If no run ever appears, the test ends by its timeout.
  for (;;) {
    const run = (await runsOf(task)).at(-1)
    // A finished older run ends the loop too, so the run that a test means must be recorded before
    // it calls this.
    if (run && !['pending', 'claimed', 'running'].includes(run.status)) return run
    await desktop.advance(500)
    await new Promise(resolve => setTimeout(resolve, 5))
  }
}

test('a task runs when it is due, in its own chat and worktree, and stores a summary of the result', async () => {
  const task = await create()
  // 59 of the 60 minutes have passed, so nothing is due yet.
  await desktop.advance(HOUR - MINUTE)
  expect(await runsOf(task)).toEqual([])
  // Renaming the task doesn't delay its next run.
  await requestAutomation('update', { id: task.id, name: 'Night log' })
  // This completes the 60 minutes since the task was created. Had the renaming started the
  // interval anew, the run would be due only at minute 119.
  await desktop.advance(MINUTE)
  const run = await settledRun(task)
  expect(run).toMatchObject({ status: 'succeeded', trigger: { type: 'schedule' }, result: { unread: true } })
  expect(run?.result?.summary).toContain('lit on time')
  const thread = await desktop.thread(run?.threadId ?? '')
  // The title shows that the run used the new name, and the path that the 'auto' mode gave it a
  // worktree.
  expect(thread).toMatchObject({
    title: 'Night log',
    worktreePath: expect.stringContaining('.worktrees'),
  })
  expect(thread?.messages[0]).toMatchObject({ text: 'Read the night log.', dispatchOrigin: 'automation' })
  // The summary of a successful run is also kept in the task's memory.
  expect((await requestAutomation('getMemory', { automationId: task.id })).content).toContain('lit on time')
})

// The second case mixes marks with characters that belong to the text. The asterisks and backticks
// must go, but the underscore in `read_gauge`, the sign between 4 and 3 and the # before 7 must
// stay.
test.each([
  ['Open a pull request', 'The pull request is open: #42.'],
  ['**Read** `read_gauge` 4 > 3 of #7', '“Read read_gauge 4 > 3 of #7”'],
])('the summary of the run "%s" is plain text and keeps names and numbers', async (prompt, summary) => {
  // With a manual schedule, advancing the clock can't start a second run.
  const task = await create({ prompt, schedule: { type: 'manual' } })
  await requestAutomation('runNow', { automationId: task.id })
  expect((await settledRun(task))?.result?.summary).toContain(summary)
})

test('tasks of a paused Tarnbot wait, and run once it is resumed', async () => {
  const task = await create({ projectId: 'tarnbot-ada', worktreeMode: 'local' })
  const changeAda = (tag: string) =>
    desktop.request(`projectAgent.${tag}`, { requestId: tag, projectId: 'tarnbot-ada' })
  await changeAda('pause')
  // Three due times pass during the pause.
  await desktop.advance(3 * HOUR)
  expect(await runsOf(task)).toEqual([])
  await changeAda('resume')
  expect((await settledRun(task))?.status).toBe('succeeded')
  // The three missed times lead to one late run, not to three.
  expect(await runsOf(task)).toHaveLength(1)
})

test('an archived Tarnbot accepts no new tasks and runs none of its own', async () => {
  const projectId = 'tarnbot-ada'
  const task = await create({ projectId, worktreeMode: 'local' })
  // This task belongs to the default project. The update below tries to move it to the archived
  // Tarnbot, which must fail like creating one there.
  const other = await create()
  await desktop.request('projectAgent.archive', { requestId: 'archive', projectId })
  const archived = 'Ada is archived'
  await expect(create({ projectId })).rejects.toThrow(archived)
  await expect(requestAutomation('update', { id: other.id, projectId })).rejects.toThrow(archived)
  await expect(requestAutomation('runNow', { automationId: task.id })).rejects.toThrow(archived)
  // The Tarnbot's own tasks can still be edited, because they return when it is unarchived.
  expect(await requestAutomation('update', { id: task.id, projectId, name: 'Later' })).toMatchObject({
    name: 'Later',
  })
})

test("a Tarnbot's task runs in the Tarnbot's own chat, after the current turn and with the permissions of the task", async () => {
  const threadId = 'thread-tarnbot-ada'
  // The chat is requested anew at each call, because an earlier answer doesn't show later
  // messages.
  const chat = async () => (await desktop.thread(threadId))!
  const task = await create({
    projectId: 'tarnbot-ada',
    prompt: 'Deploy, with approval.',
    worktreeMode: 'local',
  })
  // The user's own turn keeps the chat busy, so the run that follows has to wait for it.
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.turn.start',
    commandId: crypto.randomUUID(),
    threadId,
    message: { messageId: 'own', role: 'user', text: 'Which ships are expected today?', attachments: [] },
  })
  const { run } = await requestAutomation('runNow', { automationId: task.id })
  // 600 ms is more than the 400 ms for which a new run is queued. The run has been taken up by now
  // and is waiting for the chat, so its prompt isn't there yet.
  await desktop.advance(600)
  expect((await chat()).messages.at(-1)?.text).not.toBe('Deploy, with approval.')
  // Cancelling the run while it waits doesn't stop the user's own turn.
  await requestAutomation('cancelRun', { runId: run.id })
  await desktop.advance(MINUTE)
  expect((await chat()).latestTurn?.state).toBe('completed')

  await requestAutomation('runNow', { automationId: task.id })
  // The chat is free this time, so the prompt is sent. The request for approval appears in the
  // Tarnbot's existing chat, not in a new one.
  expect(await settledRun(task)).toMatchObject({ status: 'waiting-for-approval', threadId })
  expect(await chat()).toMatchObject({ hasPendingApprovals: true })

  // If Ada is paused while the next run waits for this one, that run doesn't start.
  const { run: next } = await requestAutomation('runNow', { automationId: task.id })
  // Again past the 400 ms, so that the pause hits a run that is already waiting for the chat, not
  // one that is still queued.
  await desktop.advance(600)
  await desktop.request('projectAgent.pause', { requestId: 'pause', projectId: 'tarnbot-ada' })
  await desktop.advance(MINUTE)
  // The run is looked up by its id, because the list also holds the earlier runs of this task.
  expect((await runsOf(task)).find(({ id }) => id === next.id)).toMatchObject({ error: 'Ada was paused.' })
})

test("a task that watches chats isn't triggered by its own runs or by the workers that they start", async () => {
  const watch = {
    mode: 'on-change',
    sources: [{ type: 'tarn', event: 'thread-turn-finished' }],
    state: { op: 'new_items', keyField: 'id' },
  }
  const task = await create({ watch, prompt: 'Delegate the rest.' })
  // The first check only notes which turns exist already, and starts no run.
  await desktop.advance(HOUR)
  const other = await create({ schedule: { type: 'manual' } })
  // The finished turn of this other task is the one change that the watch should react to.
  await requestAutomation('runNow', { automationId: other.id })
  await settledRun(other)
  await desktop.advance(HOUR)
  await settledRun(task)
  // Three more checks follow after the watching task's own turn has finished. If its own turn or
  // those of its workers counted as new items, more runs would appear here.
  for (let hour = 0; hour < 3; hour++) await desktop.advance(HOUR)
  expect(await runsOf(task)).toHaveLength(1)
})

test('a run can be cancelled, and a task that keeps failing is disabled', async () => {
  const task = await create({ prompt: 'Please fail.', schedule: { type: 'manual' } })
  const { run } = await requestAutomation('runNow', { automationId: task.id })
  // The clock hasn't moved since the run was requested, so the run is still queued. The minute
  // that follows shows that it doesn't start later.
  await requestAutomation('cancelRun', { runId: run.id })
  await desktop.advance(MINUTE)
  expect(await runsOf(task)).toMatchObject([{ status: 'cancelled' }])
  await expect(requestAutomation('cancelRun', { runId: run.id })).rejects.toThrow('already over')
  // Each run must settle before the next is requested. The cancelled run above doesn't count as a
  // failure, so the count ends at 3.
  for (let attempt = 0; attempt < 3; attempt++) {
    await requestAutomation('runNow', { automationId: task.id })
    expect(await settledRun(task)).toMatchObject({ status: 'failed' })
  }
  const { definitions } = await requestAutomation('list')
  expect(definitions.find(({ id }) => id === task.id)).toMatchObject({
    enabled: false,
    disabledReason: 'failures',
    consecutiveFailureCount: 3,
  })
})

test('a watch runs its task only for changes that pass the filter, and records the others as skipped', async () => {
  const watch = {
    mode: 'on-change',
    sources: [{ type: 'folder', path: '/home/demo/lighthouse/docs' }],
    state: { op: 'new_items' },
    eventFilter: { filter: [{ field: 'name', op: 'ne', value: 'draft.md' }] },
  }
  const task = await create({ watch })
  // The desktop knows this folder as /home/demo/lighthouse/docs. On the real disk it lies in the
  // temporary folder, without the 'demo' part.
  const write = (name: string) => writeFileSync(path.join(folder, 'home/lighthouse/docs', name), name)
  // The first check records the files that are there already, so they don't count as new.
  await desktop.advance(HOUR)
  expect(await runsOf(task)).toEqual([])
  write('draft.md')
  await desktop.advance(HOUR)
  // The filter lets through names other than draft.md. The change is still recorded, but the agent
  // doesn't work on it.
  expect(await runsOf(task)).toMatchObject([{ status: 'skipped' }])
  write('letter.md')
  await desktop.advance(HOUR)
  expect(await settledRun(task)).toMatchObject({ status: 'succeeded', trigger: { type: 'watch' } })
})

// The second condition shows that conditions in other languages work too. The relevant file name
// contains the word that the condition quotes.
test.each([
  ['Only if it is about a storm', 'storm.md', 'calm.md'],
  ['只有标题包含「报错」且确实影响核心功能时才通知我', '灯塔报错.md', '天气.md'],
])('a watch with the condition "%s" runs its task for %s, but not for %s', async (fire, relevant, other) => {
  const source = { type: 'folder', path: '/home/demo/lighthouse/docs' }
  const rules = { state: { op: 'new_items' }, eventFilter: { classify: { fire } } }
  const task = await create({ watch: { mode: 'on-change', sources: [source], ...rules } })
  await desktop.advance(HOUR)
  // The irrelevant file comes first, which gives the order of the statuses expected below. The
  // files are empty, so just their names can decide.
  for (const name of [other, relevant]) {
    writeFileSync(path.join(folder, 'home/lighthouse/docs', name), '')
    await desktop.advance(HOUR)
    await settledRun(task)
  }
  expect((await runsOf(task)).map(({ status }) => status)).toEqual(['skipped', 'succeeded'])
})

const watchSource = (source: object) => ({
  watch: { mode: 'on-change', sources: [source], state: { op: 'new_items' } },
})
const watchFolder = (name: string) => watchSource({ type: 'folder', path: `/home/demo/lighthouse/${name}` })

// Each case gives the fields at creation and those of the update. In the second case the source
// stays the same and only the project changes, which also changes the chats that are watched.
test.each([
  ['another folder', watchFolder('docs'), watchFolder('src')],
  [
    'the chats of another project',
    watchSource({ type: 'tarn', event: 'thread-turn-finished' }),
    { projectId: 'project-logbook' },
  ],
])("a task doesn't run just because it watches %s now", async (_, before, after) => {
  const task = await create(before)
  // This check records the items of the first source. Compared with that record, everything in the
  // new source would look new, so the next check has to start afresh.
  await desktop.advance(HOUR)
  await requestAutomation('update', { id: task.id, ...after })
  await desktop.advance(HOUR)
  expect(await runsOf(task)).toEqual([])
})

test('a one-time task runs at its time, even if the user has just started it by hand', async () => {
  // The desktop has its own time, so the test takes it from a task that was just created. Runs of
  // that extra task don't matter, because `runsOf` filters them out.
  const runAt = new Date(Date.parse((await create()).createdAt!) + HOUR).toISOString()
  const task = await create({ schedule: { type: 'once', runAt } })
  // The run by hand starts one second before the due time, so that the two come close together.
  await desktop.advance(HOUR - 1000)
  await requestAutomation('runNow', { automationId: task.id })
  await desktop.advance(1000)
  expect((await runsOf(task)).map(({ trigger }) => trigger)).toEqual([
    { type: 'manual' },
    { type: 'schedule' },
  ])
})

// The mode 'auto' may fall back to working in the project itself, but 'worktree' insists on a
// copy.
test("a task that must work in its own copy fails if the project can't be copied", async () => {
  for (const [worktreeMode, status] of [
    ['auto', 'succeeded'],
    ['worktree', 'failed'],
  ]) {
    const task = await create({ projectId: 'project-home', worktreeMode, schedule: { type: 'manual' } })
    await requestAutomation('runNow', { automationId: task.id })
    expect(await settledRun(task)).toMatchObject({ status })
  }
})

test("a watched folder that can't be read counts as empty", async () => {
  // The unreadable folder comes first, so an error there could keep the second from being checked.
  const watch = {
    mode: 'on-change',
    sources: [
      { type: 'folder', path: '/Users/me/Downloads' },
      { type: 'folder', path: '/home/demo/lighthouse/docs' },
    ],
    state: { op: 'new_items' },
  }
  const task = await create({ watch })
  await desktop.advance(HOUR)
  writeFileSync(path.join(folder, 'home/lighthouse/docs/letter.md'), 'Dear keeper,')
  await desktop.advance(HOUR)
  expect(await settledRun(task)).toMatchObject({ status: 'succeeded', trigger: { type: 'watch' } })
})

test('a task with invalid fields is refused, and a repeated request creates only one task', async () => {
  const requestId = 'same'
  // The second request has another name but the same id, so it must return the first task.
  expect((await create({ requestId })).id).toBe((await create({ requestId, name: 'Again' })).id)
  // Each entry spoils a task that is otherwise valid, so the refusal must come from the fields
  // shown. The rules in the inner list are put into a watch with a source for the same reason.
  // Full access is refused because the defaults acknowledge only the risk 'local-checkout'.
  for (const invalidFields of [
    { projectId: 'none' },
    { prompt: ' ' },
    { schedule: { type: 'daily', timeOfDay: '25:00' } },
    { schedule: { type: 'cron', expression: 'whenever' } },
    { schedule: { type: 'once', runAt: '2001-01-01T00:00:00Z' } },
    { schedule: { type: 'daily', timeOfDay: '07:00', timezone: 'Sea/Shore' } },
    { runtimeMode: 'full-access' },
    { worktreeMode: 'local', acknowledgedRisks: [] },
    { watch: { mode: 'on-change', sources: [] } },
    ...[
      { state: { op: 'crossed', below: 5 } },
      { state: { op: 'transition', to: 'done' } },
      { state: { op: 'stale', timeField: 'date' } },
      { state: { op: 'new_items', keyField: 5 } },
      { state: { op: 'diff', watch: 'price' } },
      { state: { op: 'diff', watch: [5] } },
      { eventFilter: { filter: [{ op: 'exists' }] } },
      { eventFilter: { filter: 'price' } },
      { eventFilter: { classify: { minConfidence: 1 } } },
    ].map(rules => ({
      watch: { mode: 'on-change', sources: [{ type: 'web', url: 'https://a.b' }], ...rules },
    })),
  ]) {
    // The fields are passed as a message, so that a failure names the entry that was accepted.
    await expect(create(invalidFields), JSON.stringify(invalidFields)).rejects.toThrow()
  }
})

test('a task of a command-line tool can be disabled after it is imported', async () => {
  // The reply has a field that `AutomationResponse` lacks, hence the cast through unknown.
  const { imported } = (await requestAutomation('importExternal')) as unknown as {
    imported: AutomationTask[]
  }
  const [task] = imported
  expect(await requestAutomation('update', { id: task?.id, enabled: false })).toMatchObject({
    enabled: false,
  })
})
