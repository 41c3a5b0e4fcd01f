// Combines every option of a task's form with every other one, for tasks of every kind. The saved task must have the
// settings that the form showed.
import type { AutomationTask, TaskSchedule, TaskWatch } from '@tarn/shared/automations/task'
import { expect, test } from 'vitest'
import { NO_FORM_EDITS } from '@/features/sessions/formEdits'
import { addTaskEdits } from './taskEdits'
import { optionGroupsOf, TASK_FIELD_TITLES, type TaskFormChoices, type TaskOptionField } from './taskFields'
import { formFromTask, type TaskForm } from './taskForm'
import { buildSaveInputForChanges, formProblem } from './taskSaveInput'
import { isDailyOrWeekly } from './taskScheduleChoices'

/**
 * Five days from now (5 × 86,400,000 ms), so that the single run lies in the future whenever the
 * test runs.
 */
const runAt = new Date(Date.now() + 5 * 86_400_000).toISOString()
const watch: TaskWatch = {
  mode: 'on-change',
  sources: [{ type: 'github', repository: 'acme/lamp', pullRequest: 3 }],
  eventFilter: { classify: { fire: 'The lamp is out', minConfidence: 0.82 } },
}
/**
 * Each entry is a schedule with an optional watch. `test.each` spreads it into the two parameters
 * of the test, so `watched` is undefined for all but the last one.
 */
const TASKS: readonly [TaskSchedule, TaskWatch?][] = [
  [{ type: 'daily', timeOfDay: '07:00' }],
  [{ type: 'weekly', timeOfDay: '07:00', dayOfWeek: 3, timezone: 'Asia/Tokyo' }],
  [{ type: 'interval', everySeconds: 600 }],
  [{ type: 'once', runAt }],
  [{ type: 'cron', expression: '0 9 * * 1', timezone: 'Asia/Tokyo' }],
  [{ type: 'monthly' }],
  [{ type: 'interval', everySeconds: 120 }, watch],
]
/**
 * Changes that are made by typing or by switching the mode. They are added to the options from the
 * lists. The empty condition covers removing a condition that a task already has.
 */
const TYPED_CHANGES: readonly Partial<TaskForm>[] = [
  { timeOfDay: '18:30' },
  { cron: '5 4 * * *' },
  { watchFolderPath: '/logs' },
  { watchClassifyFire: '' },
  { triggerMode: 'watch' },
  { triggerMode: 'schedule' },
]
/**
 * The task belongs to 'harbour', so 'tower' provides a real change of target.
 */
const choices: TaskFormChoices = {
  targets: ['harbour', 'tower'].map(id => ({
    id,
    name: id,
    kind: 'project',
    canAddTasks: true,
    inactiveReason: null,
  })),
  noTargetsReason: null,
  catalog: null,
  catalogError: null,
  reloadCatalog: () => {},
  model: null,
}

/**
 * The result depends on the form that is passed in, because the lists are built for it. Options
 * that are already chosen are left out, as they would change nothing.
 */
function possibleChanges(form: TaskForm): Partial<TaskForm>[] {
  const lists = (Object.keys(TASK_FIELD_TITLES) as TaskOptionField[]).flatMap(field =>
    optionGroupsOf(field, form, choices),
  )
  const options = lists.flatMap(list => list.options)
  return [...TYPED_CHANGES, ...options.filter(({ chosen }) => !chosen).map(({ change }) => change)]
}

/** The settings that the form shows for a task. */
function visibleSettings(form: TaskForm) {
  const { projectId, runtimeMode, worktreeMode, triggerMode, kind, timeOfDay, timezone } = form
  const { watchSourceKind, watchIntervalSeconds, watchClassifyFire, watchMinConfidence } = form
  const commonSettings = { projectId, runtimeMode, worktreeMode, triggerMode }
  // Returns only the settings of the active mode. A leftover weekday in a watch form, for example,
  // must not count as a difference after saving.
  if (triggerMode === 'watch') {
    // With an empty condition this is '' whatever the confidence is, so a confidence that has no
    // effect isn't compared.
    const sureness = watchClassifyFire && watchMinConfidence
    return { ...commonSettings, watchSourceKind, watchIntervalSeconds, watchClassifyFire, sureness }
  }
  // 'hourly' and an interval of 3600 seconds both become `{ every: 3600 }`, so they count as the
  // same setting. For other kinds this is false, and the kind itself is compared.
  const every = kind === 'hourly' ? 3600 : kind === 'interval' && form.intervalSeconds
  return {
    ...commonSettings,
    ...(every ? { every } : { kind }),
    ...(isDailyOrWeekly(kind) && { timeOfDay, timezone }),
    ...(kind === 'weekly' && { day: form.dayOfWeek }),
    ...(kind === 'once' && { timeOfDay, day: form.onceDate }),
    ...(kind === 'cron' && { cron: form.cron, timezone }),
  }
}

test.each(TASKS)('any two choices in a row are saved as displayed: %j', (schedule, watched) => {
  const task: AutomationTask = {
    id: 'task',
    projectId: 'harbour',
    name: 'Ships',
    prompt: 'Which ships are expected?',
    schedule,
    watch: watched,
    enabled: true,
    runtimeMode: 'auto',
    worktreeMode: 'auto',
    acknowledgedRisks: [],
    modelSelection: { provider: 'codex', model: 'default' },
    createdAt: '',
  }
  const fresh = formFromTask(task, '')
  for (const first of possibleChanges(fresh)) {
    const edits = addTaskEdits(NO_FORM_EDITS, first, fresh)
    // The second round starts from the form as the first change left it, since that change can
    // affect which options are offered and chosen.
    for (const then of possibleChanges({ ...fresh, ...edits.touched })) {
      const form = { ...fresh, ...addTaskEdits(edits, then, fresh).touched }
      // A form with a problem has no valid result to compare, so the pair is skipped.
      if (formProblem(form)) continue
      // Plays the save through: the input for the changes is laid over the original task, and a
      // new form is read from the result.
      const saved = formFromTask(
        { ...task, ...(buildSaveInputForChanges(form, fresh) as Partial<AutomationTask>) },
        '',
      )
      // Both changes appear on each side only so that a failure shows which pair caused it.
      expect([first, then, visibleSettings(saved)]).toEqual([first, then, visibleSettings(form)])
    }
  }
})
