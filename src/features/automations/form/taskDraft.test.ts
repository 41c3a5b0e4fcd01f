/*
 * Checks how a draft lays the user's edits over a task's form when the task changes, a save
 * outlasts the form, or the form is opened again. The edits are kept in a variable that outlives
 * each draft, so opening another draft over the same storage plays a restart of the app. Drafts
 * are driven directly, without React, and read back through `snapshot`, `findConflicts` and the
 * stored edits.
 */
import { expect, test } from 'vitest'
import type { FormEdits } from '@/features/sessions/formEdits'
import { TaskFormDraft } from './taskDraft'
import { formFromTask, type TaskForm } from './taskForm'

/** Stored edits of an open form. */
function createFormStorage(storedEdits: FormEdits<TaskForm> | null = null) {
  const edits = {
    subscribe: () => () => {},
    read: () => storedEdits,
    write(edits: typeof storedEdits) {
      storedEdits = edits
    },
  }
  // No earlier request for a new task is ever found here, and writes of one are dropped.
  const storage = { edits, request: { subscribe: () => () => {}, read: () => null, write() {} } }
  const open = (fresh: TaskForm) => {
    const draft = new TaskFormDraft(fresh, storedEdits)
    // The constructor only reads the edits. This call attaches the storage; without it
    // `isFormOpen` stays false and no change is stored.
    draft.rebaseEdits(fresh, storedEdits, storage)
    return draft
  }
  return { storage, open }
}

const blank = formFromTask(null, 'harbour')

test('typed text stays when the task changes, until the user chooses the other version', () => {
  const { storage, open } = createFormStorage()
  const draft = open(blank)
  const { snapshot } = draft
  draft.change({ prompt: 'Look at the lamp' })
  // After `change`, the draft goes by its own edits and ignores the stored ones passed here.
  // `enabled` was not edited, so the new false shows through.
  draft.rebaseEdits({ ...blank, prompt: 'Look', enabled: false }, storage.edits.read(), storage)
  expect(snapshot().form).toMatchObject({ prompt: 'Look at the lamp', enabled: false })
  expect(draft.findConflicts()).toEqual(['prompt'])
  // False gives up the user's text. No edit is left then, so null is stored.
  draft.resolveConflict('prompt', false)
  expect([snapshot().form.prompt, draft.findConflicts(), storage.edits.read()]).toEqual(['Look', [], null])
})

test("a closed draft keeps its values for a save that is still running, and doesn't affect later forms", () => {
  const { storage, open } = createFormStorage()
  const draft = open(blank)
  draft.change({ prompt: 'Look' })
  draft.stopStoringEdits()
  // Storing has stopped by now, so the rebase below can't write the edit back over this null.
  storage.edits.write(null)
  draft.rebaseOnSavedEdits({ prompt: 'Look' })
  expect([draft.isFormOpen, draft.snapshot().form.prompt, storage.edits.read()]).toEqual([
    false,
    'Look',
    null,
  ])
})

test('restored options give way to newer values from the computer, but restored text is kept as a conflict', () => {
  const task = {
    id: 'lamp',
    projectId: 'harbour',
    name: 'Lamp',
    prompt: 'Look',
    schedule: { type: 'daily', timeOfDay: '07:00', timezone: 'UTC' },
    enabled: true,
    runtimeMode: 'auto',
    worktreeMode: 'auto',
    acknowledgedRisks: [],
    modelSelection: { provider: 'codex', model: 'gpt' },
    createdAt: '2026-05-01T08:00:00Z',
  }
  const { storage, open } = createFormStorage()
  const first = open(formFromTask(task, ''))
  first.change({
    timeOfDay: '08:00',
    runtimeMode: 'full-access',
    onceDate: '2026-06-01',
    prompt: 'Look twice',
  })
  first.change({ model: { harness: 'codex', model: 'gpt-2', modelSettings: {}, name: 'GPT 2' } })

  const begin = (now: Partial<typeof task>) =>
    open(formFromTask({ ...task, ...now }, '', new Date(2026, 4, 9)))
  const userValues = {
    timeOfDay: '08:00',
    runtimeMode: 'full-access',
    onceDate: '2026-06-01',
    prompt: 'Look twice',
  }
  expect(begin({}).snapshot().form).toMatchObject({ ...userValues, model: { model: 'gpt-2' } })
  const schedule = { ...task.schedule, timeOfDay: '10:00' }
  // The user's 08:00 replaced 07:00, so it yields to 10:00. `open` also stores what remains, so
  // later openings no longer find the 08:00.
  const second = begin({ schedule, prompt: 'Listen' })
  expect(second.snapshot().form).toMatchObject({ ...userValues, timeOfDay: '10:00' })
  expect(second.findConflicts()).toContain('prompt')
  expect(
    begin({ modelSelection: { provider: 'codex', model: 'gpt-3' } }).snapshot().form.model,
  ).toBeUndefined()
  // At first, the form shows the task as cached on this phone.
  const third = open(formFromTask(task, ''))
  third.rebaseEdits(formFromTask({ ...task, schedule }, ''), storage.edits.read(), storage)
  expect(third.snapshot().form.timeOfDay).toBe('10:00')
})

test('restored edits that a browser loads late are applied, unless the user has changed something by then', () => {
  const { storage, open } = createFormStorage()
  const draft = open(blank)
  const storedEdits = { touched: { prompt: 'Count the ships' }, from: { prompt: '' } }
  draft.rebaseEdits(blank, storedEdits, storage)
  expect(draft.snapshot().form.prompt).toBe('Count the ships')
  draft.change({ prompt: 'Count them' })
  // The same stored edits are ignored this time, because `change` has marked the draft as touched.
  draft.rebaseEdits(blank, storedEdits, storage)
  expect(draft.snapshot().form.prompt).toBe('Count them')
})
