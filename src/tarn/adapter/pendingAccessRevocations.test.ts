/*
 * Plays an app restart by starting a second `ScriptedComputer` with the `storedTexts` of the
 * first, then looks at which requests reach the scripted method. Nothing is sent again until
 * `setLists` reports the lists, so each test calls it after a start and lets `settle` run the
 * pending work before it counts.
 */
import { expect, test } from 'vitest'
import { unreachableError } from '../link/requestErrors'
import { settle } from '../testing/manualClock'
import { ScriptedComputer } from '../testing/scriptedComputer'

const ASKS = { hubId: 'harbour', runtimeMode: 'approval-required' }

test('access that was being revoked when the app ended is revoked after the restart, unless the user has seen that it failed', async () => {
  const requests: object[] = []
  // Never resolves, as if the app ended before the response. `configure` reads this variable at
  // each call, so a new value also applies to computers that are already started.
  let answer: () => Promise<object> = () => new Promise(() => {})
  const configure = (_: unknown, params: object) => {
    requests.push(params)
    return answer()
  }
  const start = (storedTexts?: Map<string, string>) =>
    new ScriptedComputer([{ methods: { 'projectHubs.configure': configure } }], storedTexts)

  const first = start()
  // The goal must not come back after the restart: only the hub's id and the mode are stored.
  const request = { ...ASKS, goal: { text: 'Half a sentence' } }
  void first.adapter.request('projectHubs.configure', request)
  // Full access takes nothing away, so this request is sent but not stored.
  void first.adapter.request('projectHubs.configure', { hubId: 'pier', runtimeMode: 'full-access' })
  first.setLists([])
  await settle()
  expect(requests.splice(0)).toHaveLength(2)

  // An unreachable computer hasn't refused, so the stored request survives the failed repetition.
  answer = () => Promise.reject(unreachableError())
  const second = start(first.storedTexts)
  expect(requests).toEqual([])
  second.setLists([])
  await settle()
  answer = async () => ({})
  // Stored requests are sent once per uninterrupted connection. Without the switch, there would be
  // no second try.
  second.switchConnection()
  await settle()
  expect(requests.splice(0)).toEqual([ASKS, ASKS])

  answer = () => Promise.reject(unreachableError())
  await expect(second.adapter.request('projectHubs.configure', ASKS)).rejects.toThrow()
  start(first.storedTexts).setLists([])
  await settle()
  // This one is the user's own request. Its failure was reported to the caller, which removed the
  // stored copy, so the last start adds none.
  expect(requests).toEqual([ASKS])
})

test('if access is reduced twice in a row, the second choice is sent again after a restart', async () => {
  const responses: (() => void)[] = []
  const requests: object[] = []
  const save = (_: unknown, params: object) => {
    requests.push(params)
    return new Promise<object>(resolve => responses.push(() => resolve({})))
  }
  const start = (storedTexts?: Map<string, string>) =>
    new ScriptedComputer([{ methods: { 'automations.save': save } }], storedTexts)
  const first = start()
  void first.adapter.request('automations.save', { id: 'task', runtimeMode: 'auto' })
  await settle()
  const second = { id: 'task', runtimeMode: 'approval-required' }
  void first.adapter.request('automations.save', second)
  await settle()
  // Answers only the first request. The entry stored under the same key now belongs to the second
  // and has to stay.
  responses[0]?.()
  await settle()
  requests.length = 0
  first.setLists([])
  await settle()
  // The second request is still running here, so the same app doesn't repeat it.
  expect(requests).toEqual([])
  start(first.storedTexts).setLists([])
  await settle()
  expect(requests).toEqual([second])
})

test.each([
  ['full-access', 1],
  ['approval-required', 0],
])(
  'after a restart, “Approve for me” is only applied to a task that has more access: %s',
  async (runtimeMode, times) => {
    const requests: object[] = []
    const save = (_: unknown, params: object) => {
      requests.push(params)
      return new Promise<object>(() => {})
    }
    const start = (storedTexts?: Map<string, string>) =>
      new ScriptedComputer([{ methods: { 'automations.save': save } }], storedTexts)
    const first = start()
    void first.adapter.request('automations.save', { id: 'task', runtimeMode: 'auto' })
    await settle()
    requests.length = 0

    const second = start(first.storedTexts)
    const task = { id: 'task', projectId: 'p', name: 'Lamp', prompt: 'Light it', enabled: true, runtimeMode }
    const modelSelection = { provider: 'claudeAgent', model: 'default' }
    const definitions = [
      { ...task, worktreeMode: 'auto', modelSelection, schedule: { type: 'manual' }, createdAt: '' },
    ]
    // Has to be in place before `setLists`, which sets off the reading of the tasks. For a mode
    // other than the strictest, the task's current access decides: 'auto' lowers 'full-access' but
    // would raise 'approval-required'.
    second.link.respond('automation.list', () => ({ definitions, runs: [] }))
    second.setLists([])
    await settle()
    expect(requests).toHaveLength(times)
  },
)
