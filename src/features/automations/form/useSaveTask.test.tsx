// @vitest-environment happy-dom
import type { AutomationTask } from '@tarn/shared/automations/task'
import { act, useMemo } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { ConnectionContext, type ConnectionValue } from '@/features/connection/useConnection'
import { ChangedSince } from '@/tarn/adapter/asSeen'
import { dropped, unreachable } from '@/tarn/link/failures'
import type { TaskSaveInput } from '@/tarn/methods/automations'
import { getActiveDialog, resolveDialogAction } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { mayDiscard } from '@/ui/forms/mayDiscard'
import { type TaskDraft, useOwnDraft } from './taskDraft'
import { formFromTask, type TaskForm } from './taskForm'
import { useSaveTask } from './useSaveTask'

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

let saving: ReturnType<typeof useSaveTask>
const onSaved = vi.fn()

let draft: TaskDraft
function Saver({ task, isOpen }: { task?: AutomationTask; isOpen: boolean }) {
  const fresh = useMemo(() => formFromTask(task, 'harbour'), [task])
  draft = useOwnDraft('task', fresh, isOpen).draft
  saving = useSaveTask(draft, 'Not saved', onSaved, task)
  return null
}

const sent: (TaskSaveInput & { isWanted?: () => boolean })[] = []
let answer: (input: TaskSaveInput) => object
const root = createRoot(document.createElement('div'))
const command = async (_: string, input: TaskSaveInput) => {
  sent.push(input)
  return answer(input)
}
/** How many tasks were asked for. Whoever may have made one already looks for it first. */
const askedFor = () => sent.filter(({ id, askedAt }) => !id && askedAt === undefined).length
const connection = { command } as unknown as ConnectionValue
const source = { subscribe: () => () => {}, value: () => connection }
const show = (task?: AutomationTask, isOpen = true, app = root) =>
  act(async () =>
    app.render(
      <ConnectionContext value={source}>
        <Saver task={task} isOpen={isOpen} />
      </ConnectionContext>,
    ),
  )
/** Nothing else is changed in the form then. */
const fill = (fields: Partial<TaskForm>) => {
  const { fresh, edits } = draft.snapshot()
  const before = Object.keys(edits.touched).map(name => [name, Reflect.get(fresh, name)])
  draft.change({ ...Object.fromEntries(before), ...fields })
}
/** Whoever was told that it failed has read that by now. */
const save = (fields: Partial<TaskForm>) => {
  clearDialogs()
  return act(async () => {
    fill(fields)
    await saving.save()
  })
}
/** Its request is still on its way when this resolves. */
async function begin(fields: Partial<TaskForm>): Promise<{ end: Promise<void> }> {
  let end = Promise.resolve()
  await act(async () => {
    fill(fields)
    end = saving.save()
  })
  return { end }
}

beforeEach(() => {
  vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
  sent.length = 0
})
afterEach(async () => {
  clearDialogs()
  await act(async () => root.render(null))
})

test('a task whose answer got lost is saved again as the same one, with the newest words', async () => {
  answer = input => {
    if (sent.length < 3) throw dropped()
    return { ...TASK, ...input, id: 'made-before' }
  }
  await show()
  await save({ prompt: 'Light the lamp' })
  await save({ prompt: 'Light the lamp' })
  expect(onSaved).not.toHaveBeenCalled()
  await save({ prompt: 'Light the lamp at six' })
  expect(onSaved).toHaveBeenCalledOnce()
  // Whoever had gone on finds the form again.
  await save({ prompt: 'Light it at seven' })
  expect(sent.map(({ id, prompt }) => [id, prompt])).toEqual([
    [undefined, 'Light the lamp'],
    [undefined, 'Light the lamp'],
    // Asked for with the same words, it is the same task.
    [undefined, 'Light the lamp'],
    ['made-before', 'Light the lamp at six'],
    ['made-before', 'Light it at seven'],
  ])
})

test('a task gets other rights with the order that stood there when its form opened, until the new one was told', async () => {
  answer = () => {
    throw new ChangedSince()
  }
  const task = { ...TASK, prompt: 'Light the lamp' }
  const changed = { ...task, prompt: 'Sell the lamp' }
  await show(task)
  await show(changed)
  await save({ worktreeMode: 'worktree' })
  await save({ worktreeMode: 'worktree' })
  expect(sent.map(({ seen }) => seen?.prompt)).toEqual(['Light the lamp', 'Sell the lamp'])
  const now = { prompt: 'Burn the lamp', modelSelection: { provider: 'codex', model: 'newest' } }
  await show({ ...changed, ...now })
  // What the user writes or chooses himself takes the place of whatever is there.
  const model = { harness: 'codex', model: 'older', modelSettings: {}, name: 'Older' }
  await save({ worktreeMode: 'worktree', prompt: 'Clean the lamp', model })
  expect(sent.at(-1)?.seen).toMatchObject(now)
})

test.each([
  ['is closed', () => show(undefined, false)],
  ['goes with its page', () => act(async () => root.render(null))],
])('a form that %s takes back what waits for the link, and nobody hears of a failure', async (_, leave) => {
  const link = Promise.withResolvers<object>()
  answer = () => link.promise
  await show()
  const { end } = await begin({ prompt: 'Light the lamp' })
  expect(sent[0]?.isWanted?.()).toBe(true)
  await leave()
  expect(sent[0]?.isWanted?.()).toBe(false)
  link.reject(unreachable())
  await act(async () => end)
  expect(getActiveDialog()).toBeNull()
})

test('whoever is asked whether a form may go when it has just been saved leaves it without an answer', async () => {
  const link = Promise.withResolvers<object>()
  answer = () => link.promise
  onSaved.mockClear()
  await show()
  const { end } = await begin({ prompt: 'Light the lamp' })
  const mayGo = mayDiscard(true)
  link.resolve(TASK)
  await act(async () => end)
  expect(getActiveDialog()).toBeNull()
  expect(await mayGo).toBe(true)
  expect(onSaved, 'a second step back').not.toHaveBeenCalled()
})

const FULL = { prompt: 'Light the lamp', runtimeMode: 'full-access' }

/** The last thing that each request said of it. */
const rights = () => sent.map(({ id, runtimeMode }) => [id, runtimeMode])

test.each([
  ['stays there until that is saved, too', undefined, undefined],
  ['stays there until that is saved in an older one, too', TASK, undefined],
  ['is left', undefined, () => show(undefined, false)],
])(
  'access that is taken back while a task is being saved is gone, and its form %s',
  async (_, task, leave) => {
    const made = Promise.withResolvers<void>()
    answer = async input => {
      await made.promise
      return { ...TASK, ...input, id: 'lamp' }
    }
    onSaved.mockClear()
    await show(task)
    const { end } = await begin(FULL)
    await act(async () => resolveDialogAction(getActiveDialog()!.id, getActiveDialog()!.actions[1]!))
    await act(async () => fill({ prompt: 'Light the', runtimeMode: 'approval-required' }))
    await leave?.()
    made.resolve()
    await act(async () => end)
    expect(rights()).toEqual([
      [task?.id, 'full-access'],
      ['lamp', 'approval-required'],
    ])
    expect(sent[1]?.prompt).toBe(leave ? undefined : 'Light the')
    expect(onSaved).toHaveBeenCalledTimes(1)
    expect(getActiveDialog()).toBeNull()
  },
)

test('a new task whose answer got lost is asked for as the same one until that is known, then gets the rights that are left of it', async () => {
  const answers = [dropped, unreachable]
  answer = input => {
    const failure = answers.shift()
    if (failure) throw failure()
    return { ...TASK, ...input, id: 'lamp' }
  }
  await show()
  await save({ prompt: 'Light the lamp', runtimeMode: 'auto' })
  await save({ prompt: 'Light it at six' })
  await save({ prompt: 'Light it at six' })
  expect(rights()).toEqual([
    [undefined, 'auto'],
    [undefined, 'auto'],
    [undefined, 'auto'],
    ['lamp', 'approval-required'],
  ])
  expect(askedFor()).toBe(1)
})

test.each([
  ['never left', unreachable],
  ['was refused', () => new Error('There is no such project.')],
])('a new task that %s is asked for as it stands in the form by then', async (_, failure) => {
  answer = input => {
    if (sent.length === 1) throw failure()
    return { ...TASK, ...input, id: 'lamp' }
  }
  await show()
  await save({ prompt: 'Light the lamp', runtimeMode: 'auto' })
  await save({ prompt: 'Light the lamp' })
  expect(rights()).toEqual([
    [undefined, 'auto'],
    [undefined, 'approval-required'],
  ])
  expect(askedFor()).toBe(2)
})

test.each([
  ['the same task', 'Light the lamp', 1],
  ['another task when another order stands in it', 'Feed the gulls', 2],
])('a form that is found again after the app ended asks for %s', async (_, prompt, tasks) => {
  answer = () => {
    throw dropped()
  }
  await show()
  await save({ prompt: 'Light the lamp' })
  // The first one is never closed.
  const later = createRoot(document.createElement('div'))
  await show(undefined, true, later)
  await save({ prompt })
  expect(askedFor()).toBe(tasks)
  await act(async () => later.unmount())
})

test('what is changed back to how a form began, after a task was made of it, is changed in the task', async () => {
  answer = input => {
    if (sent.length === 1) throw dropped()
    return { ...TASK, ...input, id: 'lamp' }
  }
  await show()
  await save({ prompt: 'Light the lamp', runtimeMode: 'auto', timeOfDay: '07:00' })
  await save({ prompt: 'Light the lamp' })
  const { fresh } = draft.snapshot()
  expect(sent.at(-1)).toMatchObject({
    id: 'lamp',
    runtimeMode: fresh.runtimeMode,
    schedule: { timeOfDay: fresh.timeOfDay },
  })
})

test('a form whose newer state can’t be saved stays, and saves it in the same task at the next try', async () => {
  answer = input => {
    if (sent.length === 1) fill({ prompt: 'Light it at six' })
    if (sent.length === 2) throw unreachable()
    return { ...TASK, ...input, id: 'lamp' }
  }
  onSaved.mockClear()
  await show()
  await save({ prompt: 'Light the lamp' })
  expect([onSaved.mock.calls.length, getActiveDialog()?.title]).toEqual([0, 'Some changes weren’t saved'])
  await save({ prompt: 'Light it at six' })
  expect(sent.map(({ id, prompt }) => [id, prompt])).toEqual([
    [undefined, 'Light the lamp'],
    ['lamp', 'Light it at six'],
    ['lamp', 'Light it at six'],
  ])
  expect(onSaved).toHaveBeenCalledOnce()
})
