/*
 * Runs the automation methods against a scripted computer and checks how they combine three
 * sources: the stream of tasks and runs, the full list, and the response to a change. Most tests
 * first push a snapshot or register a list, then make these sources disagree. A change passes
 * along `seen`, the task as the user last saw it, and must be refused if the computer's task has
 * become different. Where a change must not happen, the tests count the requests that were sent.
 */
import { expect, test } from 'vitest'
import { connectionLostError } from '../link/requestErrors'
import { automationTaskShape } from '../live/taskShapes'
import { sampleProject } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { automationsModule } from './automationMethods'

test('a run that fails before the response to "Run now" arrives is shown as failed', async () => {
  const computer = new ScriptedComputer([automationsModule])
  const { tasks } = computer.adapter.live
  tasks.subscribe(() => {})
  // The empty snapshot gives the live state a starting point, so the runs seen later come from the
  // calls below.
  computer.link.push('automation.subscribe', { type: 'snapshot', definitions: [], runs: [] })
  const run = {
    id: 'run',
    automationId: 'task',
    status: 'pending',
    trigger: { type: 'manual' },
    projectId: 'p',
    createdAt: '2026-05-02T07:00:00Z',
  }
  const statuses = () => tasks.snapshot().state.runs.map(({ status }) => status)
  // Nothing is pushed this first time, so the pending run can only have come from the response.
  computer.link.respond('automation.runNow', () => ({ run }))
  await computer.adapter.request('automations.runNow', { id: 'task' })
  expect(statuses()).toEqual(['pending'])
  // This time the stream reports the failure before the response arrives. The response still says
  // 'pending' for the same run id, and this older status must not replace 'failed' or add a second
  // run.
  computer.link.respond('automation.runNow', () => {
    computer.link.push('automation.subscribe', { type: 'run-upserted', run: { ...run, status: 'failed' } })
    return { run }
  })
  await computer.adapter.request('automations.runNow', { id: 'task' })
  expect(statuses()).toEqual(['failed'])
})

const task = {
  id: 'task',
  projectId: 'p',
  name: 'Lamp',
  prompt: 'Look at it',
  schedule: { type: 'daily', timeOfDay: '07:00' },
  modelSelection: { provider: 'codex', model: 'default' },
}

test("refuses to enable a task whose prompt has changed, even if the stream hasn't reported the change", async () => {
  const computer = new ScriptedComputer([automationsModule])
  computer.adapter.live.tasks.subscribe(() => {})
  computer.link.push('automation.subscribe', { type: 'snapshot', definitions: [task], runs: [] })
  // Taken from the live state, so it equals what the stream last reported, with the prompt 'Look
  // at it'.
  const [seen] = computer.adapter.live.tasks.snapshot().state.tasks
  // Only the full list has the new prompt. A check against the stream alone would find no
  // difference and enable a task that the user hasn't read.
  computer.link.respond('automation.list', () => ({
    definitions: [{ ...task, prompt: 'Paint it' }],
    runs: [],
  }))
  const enabling = computer.adapter.request('automations.setEnabled', { id: 'task', enabled: true, seen })
  await expect(enabling).rejects.toThrow('This has changed')
  expect(computer.link.requestCount('automation.update')).toBe(0)
})

// Both accounts belong to codex, and the task runs with 'codex_work'. While that account is ready,
// the new model keeps it. Once it needs a login, the task moves to 'codex', which is ready.
test.each([
  ['the user is signed in to', 'ready', 'codex_work'],
  ['the user has signed out of', 'needsLogin', 'codex'],
])(
  "changes the model of a task that runs with an account %s, before the computer's tasks have arrived",
  async (_, state, expected) => {
    const computer = new ScriptedComputer([automationsModule])
    computer.adapter.live.setProviderStatuses([
      { provider: 'codex', instanceId: 'codex', readiness: { state: 'ready' } },
      { provider: 'codex', instanceId: 'codex_work', readiness: { state } },
    ])
    computer.setLists([sampleProject({ id: 'p' })])
    const modelSelection = { ...task.modelSelection, instanceId: 'codex_work' }
    // The list below returns this same object, so the task counts as unchanged and the save goes
    // ahead. The stream is never started here, which leaves the list as the source of the task.
    const seen = automationTaskShape({ ...task, modelSelection })
    computer.link.respond('automation.list', () => ({ definitions: [seen], runs: [] }))
    computer.link.respond('automation.update', () => seen)
    const model = { harness: 'codex', model: 'gpt-6.2-astra' }
    await computer.adapter.request('automations.save', { id: 'task', model, seen })
    // The harness of the chosen model is sent as the provider, together with the account that was
    // picked for it.
    expect(computer.link.requests.find(({ tag }) => tag === 'automation.update')?.payload).toMatchObject({
      modelSelection: { provider: 'codex', instanceId: expected, model: 'gpt-6.2-astra' },
    })
  },
)

test('deletes a task without reading the full list if the stream is up to date, and refuses if the task has changed', async () => {
  const computer = new ScriptedComputer([automationsModule])
  computer.adapter.live.tasks.subscribe(() => {})
  computer.link.push('automation.subscribe', { type: 'snapshot', definitions: [task], runs: [] })
  const [seen] = computer.adapter.live.tasks.snapshot().state.tasks
  computer.link.respond('automation.delete', () => ({}))
  const remove = () => computer.adapter.request('automations.delete', { id: 'task', seen })
  // The delete requests the environment before it decides, and the change is pushed during that
  // request. A comparison made any earlier would miss it and delete a task with a different
  // prompt.
  computer.link.respond('server.getEnvironment', () => {
    const definition = { ...task, prompt: 'Paint it' }
    computer.link.push('automation.subscribe', { type: 'definition-upserted', definition })
  })
  await expect(remove()).rejects.toThrow('This has changed')
  expect(computer.link.requestCount('automation.delete')).toBe(0)
  // Pushing the original task again makes it equal to `seen`, so the same call now succeeds.
  computer.link.respond('server.getEnvironment', () => {
    computer.link.push('automation.subscribe', { type: 'definition-upserted', definition: task })
  })
  await remove()
  // One delete for two attempts shows that the refused one sent nothing. The full list was never
  // requested, because the stream was enough.
  expect([
    computer.link.requestCount('automation.delete'),
    computer.link.requestCount('automation.list'),
  ]).toEqual([1, 0])
})

test('offers projects and unarchived Tarnbots for new tasks, and still names archived Tarnbots and hubs', async () => {
  const computer = new ScriptedComputer([automationsModule])
  // Either `pausedAt` or a `coordinatorStatus` of 'paused' makes a Tarnbot inactive, but it can
  // still get new tasks. An archived one can't, and neither can a hub, although a hub has no
  // inactive reason.
  const agents = {
    ada: { agentKind: 'tarnbot', pausedAt: '2026-05-02T08:00:00Z' },
    ben: { agentKind: 'tarnbot', coordinatorStatus: 'paused' },
    tom: { agentKind: 'tarnbot', archivedAt: '2026-05-02T07:00:00Z' },
    season: { agentKind: 'hub' },
  }
  computer.link.respond('projectAgent.listSummaries', () => ({
    summaries: Object.entries(agents).map(([projectId, agent]) => ({ projectId, ...agent })),
  }))
  // These projects are all of the kind 'group', so whether one is a Tarnbot or a hub has to come
  // from the summaries. The plain project is put first in the list, yet the answer is in order of
  // name.
  const groups = Object.keys(agents).map(id => sampleProject({ id, title: id, kind: 'group' }))
  computer.setLists([sampleProject({ id: 'lamp', title: 'lamp' }), ...groups])
  const answer = await computer.adapter.request('automations.targets', {})
  expect(answer).toEqual({
    targets: [
      { id: 'ada', name: 'ada', kind: 'tarnbot', canAddTasks: true, inactiveReason: 'paused' },
      { id: 'ben', name: 'ben', kind: 'tarnbot', canAddTasks: true, inactiveReason: 'paused' },
      { id: 'lamp', name: 'lamp', kind: 'project', canAddTasks: true, inactiveReason: null },
      { id: 'season', name: 'season', kind: 'hub', canAddTasks: false, inactiveReason: null },
      { id: 'tom', name: 'tom', kind: 'tarnbot', canAddTasks: false, inactiveReason: 'archived' },
    ],
  })
})

/**
 * Has no `mode`, unlike the change that is sent below. The two must still count as equal, because
 * 'on-change' is the default that the computer leaves out.
 */
const folderWatch = { sources: [{ type: 'folder', path: 'docs' }] }
test.each([
  [folderWatch, true],
  [null, false],
])(
  'after a lost response to a new watch, a computer that leaves out default values and has %j has saved it: %s',
  async (watch, isSaved) => {
    const computer = new ScriptedComputer([automationsModule])
    computer.setLists([sampleProject({ id: 'p' })])
    computer.link.respond('automation.list', () => ({ definitions: [{ ...task, watch }], runs: [] }))
    // The update is never confirmed, so the method has to compare the listed task with the change.
    // A listed watch of null means that the change didn't arrive, and the save must be reported as
    // failed.
    computer.link.respond('automation.update', () => Promise.reject(connectionLostError()))
    const change = { id: 'task', watch: { mode: 'on-change', ...folderWatch } }
    // Handles both outcomes before the clock is advanced, so a rejection during those 60 seconds
    // is not left unhandled.
    const wasReportedAsSaved = computer.adapter.request('automations.save', change).then(
      () => true,
      () => false,
    )
    await computer.clock.advance(60_000)
    expect(await wasReportedAsSaved).toBe(isSaved)
  },
)
