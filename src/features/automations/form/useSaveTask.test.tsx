// @vitest-environment happy-dom
import type { AutomationTask } from '@tarn/shared/automations/task'
import { act, useMemo } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { ChangedOnComputerError } from '@/tarn/adapter/expectUnchanged'
import { connectionLostError, unreachableError } from '@/tarn/link/requestErrors'
import type { TaskSaveInput } from '@/tarn/methods/automationMethods'
import { getActiveDialog, resolveDialogAction } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { confirmDiscard } from '@/ui/forms/confirmDiscard'
import { type TaskFormDraft, useOwnDraft } from './taskDraft'
import { formFromTask, type TaskForm } from './taskForm'
import { useSaveTask } from './useSaveTask'

// The effect callback is dropped and never runs, so nothing here depends on a page gaining or
// losing focus.
vi.mock('expo-router', () => ({ useFocusEffect() {} }))

const TASK: AutomationTask = {
  id: 'lamp',
  projectId: 'harbour',
  name: 'Lamp',
  prompt: '',
  schedule: { type: 'daily', timeOfDay: '07:00' },
  enabled: true,
  runtimeMode: 'auto',
  worktreeMode: 'auto',
  acknowledgedRisks: ['local-checkout'],
  modelSelection: { provider: 'codex', model: 'default' },
  createdAt: '2024-05-01T08:00:00Z',
}

/**
 * Reassigned on each render of `TestForm`, like `draft`, so tests must read it at the moment of
 * use. A copy kept from before a render would belong to an older state of the form.
 */
let saving: ReturnType<typeof useSaveTask>
/**
 * Shared by all tests and not reset in `beforeEach`. A test that counts its calls has to clear it
 * first, except for the first test.
 */
const onSaved = vi.fn()

let draft: TaskFormDraft
function TestForm({ task, isOpen }: { task?: AutomationTask; isOpen: boolean }) {
  // A new task object produces a new fresh form, as if the computer had reported a change.
  // Rendering again with the same object keeps the old one.
  const fresh = useMemo(() => formFromTask(task, 'harbour'), [task])
  draft = useOwnDraft('task', fresh, isOpen).draft
  saving = useSaveTask(draft, 'Not saved', onSaved, task)
  return null
}

const requests: (TaskSaveInput & { isWanted?: () => boolean })[] = []
let respond: (input: TaskSaveInput) => object
const root = createRoot(document.createElement('div'))
/**
 * The input is recorded before `respond` runs, so inside `respond` `requests.length` is the number
 * of the current request, starting at 1. Because the function is async, an error thrown by
 * `respond` becomes a rejected promise.
 */
const command = async (_: string, input: TaskSaveInput) => {
  requests.push(input)
  return respond(input)
}
/**
 * Number of new tasks that were requested. A request with `askedAt` is a repetition: the computer is first searched for
 * a task from the earlier one.
 */
const countNewTasks = () => requests.filter(({ id, askedAt }) => !id && askedAt === undefined).length
/**
 * Only `command` exists on this connection. The source around it never notifies its subscribers,
 * so the connection stays the same for a whole test.
 */
const connection = { command } as unknown as ConnectionValue
const source = { subscribe: () => () => {}, value: () => connection }
const renderForm = (task?: AutomationTask, isOpen = true, app = root) =>
  act(async () =>
    app.render(
      <ConnectionContext value={source}>
        <TestForm task={task} isOpen={isOpen} />
      </ConnectionContext>,
    ),
  )
/** Makes these the only changes in the form. */
const changeOnly = (fields: Partial<TaskForm>) => {
  // Touched fields are first put back to their fresh values, then `fields` is applied on top.
  // After a save with `runtimeMode: 'auto'`, a save with only a prompt therefore sends the default
  // mode again.
  const { fresh, edits } = draft.snapshot()
  const before = Object.keys(edits.touched).map(name => [name, Reflect.get(fresh, name)])
  draft.change({ ...Object.fromEntries(before), ...fields })
}
/**
 * Saves the form with only these changes. First closes the dialogs about earlier failures, as the user would have done.
 */
const save = (fields: Partial<TaskForm>) => {
  clearDialogs()
  return act(async () => {
    changeOnly(fields)
    await saving.save()
  })
}
/** Resolves while the request is still pending. `end` resolves when the save is complete. */
async function startSaving(fields: Partial<TaskForm>): Promise<{ end: Promise<void> }> {
  let end = Promise.resolve()
  // `saving.save()` is deliberately not awaited, so `act` returns while the response or a dialog
  // is still pending. `end` is wrapped in an object because an async function that returned the
  // promise itself would wait for it.
  await act(async () => {
    changeOnly(fields)
    end = saving.save()
  })
  return { end }
}

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  // Emptied in place, because `command` and the helpers all refer to this one array.
  requests.length = 0
})
afterEach(async () => {
  clearDialogs()
  await act(async () => root.render(null))
})

test('a new task whose response got lost is not created twice, and gets the newest prompt', async () => {
  respond = input => {
    // Requests 1 and 2 fail after they may have arrived. The third save then sends two requests:
    // number 3 repeats the old prompt and yields the id, and number 4 updates that task with "at
    // six".
    if (requests.length < 3) throw connectionLostError()
    return { ...TASK, ...input, id: 'made-before' }
  }
  await renderForm()
  await save({ prompt: 'Light the lamp' })
  await save({ prompt: 'Light the lamp' })
  expect(onSaved).not.toHaveBeenCalled()
  await save({ prompt: 'Light the lamp at six' })
  expect(onSaved).toHaveBeenCalledOnce()
  // If the user leaves the page during the save, the form stays open and can be saved again.
  await save({ prompt: 'Light it at seven' })
  expect(requests.map(({ id, prompt }) => [id, prompt])).toEqual([
    [undefined, 'Light the lamp'],
    [undefined, 'Light the lamp'],
    // The first request is repeated unchanged, so that it finds the same task.
    [undefined, 'Light the lamp'],
    ['made-before', 'Light the lamp at six'],
    ['made-before', 'Light it at seven'],
  ])
})

test('a change of permissions is sent with the prompt that the user saw when the form opened, until the user learns that the prompt has changed', async () => {
  respond = () => {
    throw new ChangedOnComputerError()
  }
  const task = { ...TASK, prompt: 'Light the lamp' }
  const changed = { ...task, prompt: 'Sell the lamp' }
  await renderForm(task)
  // The task changes while the form is open. The first save still reports the prompt from the
  // opening, and its failure is what tells the user about "Sell the lamp", so the second save may
  // report that one.
  await renderForm(changed)
  await save({ worktreeMode: 'worktree' })
  await save({ worktreeMode: 'worktree' })
  expect(requests.map(({ seen }) => seen?.prompt)).toEqual(['Light the lamp', 'Sell the lamp'])
  const now = { prompt: 'Burn the lamp', modelSelection: { provider: 'codex', model: 'newest' } }
  await renderForm({ ...changed, ...now })
  // Fields that the user has changed are compared with the task's current values, not with those from when the form
  // opened, because the user's values replace them anyway.
  const model = { harness: 'codex', model: 'older', modelSettings: {}, name: 'Older' }
  await save({ worktreeMode: 'worktree', prompt: 'Clean the lamp', model })
  expect(requests.at(-1)?.seen).toMatchObject(now)
})

test.each([
  ['is closed', () => renderForm(undefined, false)],
  ['is unmounted with its page', () => act(async () => root.render(null))],
])('a form that %s cancels its waiting request, and reports no failure', async (_, leave) => {
  // Keeps the request pending until the test settles it, so that the form can be left in between.
  const link = Promise.withResolvers<object>()
  respond = () => link.promise
  await renderForm()
  const { end } = await startSaving({ prompt: 'Light the lamp' })
  expect(requests[0]?.isWanted?.()).toBe(true)
  await leave()
  expect(requests[0]?.isWanted?.()).toBe(false)
  // The failure arrives after the form is gone, when a dialog about it would have no form to
  // belong to.
  link.reject(unreachableError())
  await act(async () => end)
  expect(getActiveDialog()).toBeNull()
})

test('the question whether to discard the changes closes by itself once the form has been saved', async () => {
  const link = Promise.withResolvers<object>()
  respond = () => link.promise
  onSaved.mockClear()
  await renderForm()
  const { end } = await startSaving({ prompt: 'Light the lamp' })
  // Asks while the save is still running. The save answers the question with true, which already
  // lets the user leave, so `onSaved` must not lead back once more.
  const mayGo = confirmDiscard(true)
  link.resolve(TASK)
  await act(async () => end)
  expect(getActiveDialog()).toBeNull()
  expect(await mayGo).toBe(true)
  expect(onSaved, 'a second step back').not.toHaveBeenCalled()
})

const FULL = { prompt: 'Light the lamp', runtimeMode: 'full-access' }

/** Task id and permission mode of each request. */
const sentPermissions = () => requests.map(({ id, runtimeMode }) => [id, runtimeMode])

test.each([
  ['a new task, and the form stays open', undefined, undefined],
  ['an existing task, and the form stays open', TASK, undefined],
  ['a new task, and the form is closed', undefined, () => renderForm(undefined, false)],
])('full access that the user revokes during a save is removed from the task: %s', async (_, task, leave) => {
  const responseReady = Promise.withResolvers<void>()
  respond = async input => {
    await responseReady.promise
    return { ...TASK, ...input, id: 'lamp' }
  }
  onSaved.mockClear()
  await renderForm(task)
  const { end } = await startSaving(FULL)
  // Full access isn't among the acknowledged risks, so the save first opens a dialog. Its second
  // action lets the save continue, and only then is the request sent.
  await act(async () => resolveDialogAction(getActiveDialog()!.id, getActiveDialog()!.actions[1]!))
  // The first request is already on its way with full access, so revoking it takes a second
  // request to the task that the response names.
  await act(async () => changeOnly({ prompt: 'Light the', runtimeMode: 'approval-required' }))
  await leave?.()
  responseReady.resolve()
  await act(async () => end)
  expect(sentPermissions()).toEqual([
    [task?.id, 'full-access'],
    ['lamp', 'approval-required'],
  ])
  // A closed form sends the revoked permission without the half-typed prompt. A form that is still
  // open sends both.
  expect(requests[1]?.prompt).toBe(leave ? undefined : 'Light the')
  expect(onSaved).toHaveBeenCalledTimes(1)
  expect(getActiveDialog()).toBeNull()
})

test('a new task whose response got lost is requested again unchanged, and gets the newest permissions once it exists', async () => {
  // One failure for each of the first two requests; from the third on, `shift` returns undefined
  // and the request succeeds. The second failure means that nothing was sent, but the first
  // request may still have created a task, so it has to be repeated unchanged.
  const answers = [connectionLostError, unreachableError]
  respond = input => {
    const failure = answers.shift()
    if (failure) throw failure()
    return { ...TASK, ...input, id: 'lamp' }
  }
  await renderForm()
  await save({ prompt: 'Light the lamp', runtimeMode: 'auto' })
  await save({ prompt: 'Light it at six' })
  await save({ prompt: 'Light it at six' })
  expect(sentPermissions()).toEqual([
    [undefined, 'auto'],
    [undefined, 'auto'],
    [undefined, 'auto'],
    ['lamp', 'approval-required'],
  ])
  expect(countNewTasks()).toBe(1)
})

test.each([
  ['was not sent', unreachableError],
  ['was rejected', () => new Error('There is no such project.')],
])(
  'a new task whose request %s is requested again with the current values of the form',
  async (_, failure) => {
    respond = input => {
      // Unlike a lost response, both failures mean that no task was created. The second request is
      // therefore a new one without `askedAt`, which is why two new tasks are counted.
      if (requests.length === 1) throw failure()
      return { ...TASK, ...input, id: 'lamp' }
    }
    await renderForm()
    await save({ prompt: 'Light the lamp', runtimeMode: 'auto' })
    await save({ prompt: 'Light the lamp' })
    expect(sentPermissions()).toEqual([
      [undefined, 'auto'],
      [undefined, 'approval-required'],
    ])
    expect(countNewTasks()).toBe(2)
  },
)

test.each([
  ['the same task', 'Light the lamp', 1],
  ['another task if its prompt is different', 'Feed the gulls', 2],
])('a form that is restored after a restart of the app requests %s', async (_, prompt, tasks) => {
  respond = () => {
    throw connectionLostError()
  }
  await renderForm()
  await save({ prompt: 'Light the lamp' })
  // The first form is never closed, as if the app had been killed.
  const later = createRoot(document.createElement('div'))
  // The second form runs beside the first and takes over `draft` and `saving`. With the same
  // prompt its request counts as a repetition, with another prompt as a new task.
  await renderForm(undefined, true, later)
  await save({ prompt })
  expect(countNewTasks()).toBe(tasks)
  // `afterEach` only empties the shared root, so this one has to be unmounted here.
  await act(async () => later.unmount())
})

test('a value that is changed back to the default is also updated in a task that already exists', async () => {
  respond = input => {
    if (requests.length === 1) throw connectionLostError()
    return { ...TASK, ...input, id: 'lamp' }
  }
  await renderForm()
  await save({ prompt: 'Light the lamp', runtimeMode: 'auto', timeOfDay: '07:00' })
  // Mode and time are back at their defaults and no longer differ from the fresh form, but the
  // lost request may have stored "auto" and "07:00". The last request must therefore name both
  // values explicitly.
  await save({ prompt: 'Light the lamp' })
  const { fresh } = draft.snapshot()
  expect(requests.at(-1)).toMatchObject({
    id: 'lamp',
    runtimeMode: fresh.runtimeMode,
    schedule: { timeOfDay: fresh.timeOfDay },
  })
})

test("if newer changes can't be saved, the form stays open, and the next attempt saves them to the same task", async () => {
  respond = input => {
    // Simulates typing while the first request is being answered. That request still succeeds, the
    // same save sends the newer prompt as request 2, and this one fails. So the task exists, but
    // `onSaved` isn't called until request 3.
    if (requests.length === 1) changeOnly({ prompt: 'Light it at six' })
    if (requests.length === 2) throw unreachableError()
    return { ...TASK, ...input, id: 'lamp' }
  }
  onSaved.mockClear()
  await renderForm()
  await save({ prompt: 'Light the lamp' })
  expect([onSaved.mock.calls.length, getActiveDialog()?.title]).toEqual([0, 'Some changes weren’t saved'])
  await save({ prompt: 'Light it at six' })
  expect(requests.map(({ id, prompt }) => [id, prompt])).toEqual([
    [undefined, 'Light the lamp'],
    ['lamp', 'Light it at six'],
    ['lamp', 'Light it at six'],
  ])
  expect(onSaved).toHaveBeenCalledOnce()
})
