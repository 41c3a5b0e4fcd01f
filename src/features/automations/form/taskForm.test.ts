/*
 * Checks the path from a saved task, a template or nothing to a `TaskForm`, and from there to the
 * input that is sent to save it. Most tests build a form with `formFromTask`, spread the user's
 * changes over it, and compare the resulting input, problem or risks. The main rule under test is
 * that parts the form can't show, or that the user didn't touch, are neither rewritten nor lost.
 * The option lists and the reasons for empty ones are checked as well. The tests share a fixed
 * time and sample tasks and watches, which they copy instead of changing.
 */
import type { AutomationTask, TaskSchedule, TaskWatch } from '@tarn/shared/automations/task'
import { expect, test } from 'vitest'
import type { ModelCatalog } from '@/tarn/models/modelCatalog'
import { matchesRequestedValues } from '@/tarn/structuralEqual'
import { deviceTimezone } from '@/tarn/words/formatScheduledTasks'
import { noOptionsReason } from './taskFields'
import { formFromTask, formFromTemplate, type TaskForm } from './taskForm'
import {
  buildSaveInputForChanges,
  findRisksToConfirm,
  formProblem,
  saveInputFromForm,
  taskNameFrom,
  timeOfDayFrom,
} from './taskSaveInput'
import { formChangesForScheduleKind, intervalOptionsInSeconds, timezoneChoices } from './taskScheduleChoices'

/**
 * 12 May 2024, 10:30, because months count from 0. The date is built from local parts, so times of
 * day in the form are the same in whichever time zone the tests run.
 */
const NOW = new Date(2024, 4, 12, 10, 30)

/**
 * `fields` comes last and replaces whole properties: a test that passes a schedule gets exactly
 * that schedule, with nothing merged in from the daily one.
 */
const taskWith = (fields: Partial<AutomationTask>): AutomationTask => ({
  id: 'task-1',
  projectId: 'harbour',
  name: 'Ships',
  prompt: 'Which ships are expected?',
  schedule: { type: 'daily', timeOfDay: '07:00' },
  enabled: true,
  runtimeMode: 'auto',
  worktreeMode: 'auto',
  acknowledgedRisks: ['local-checkout'],
  modelSelection: { provider: 'codex', model: 'default' },
  createdAt: '2024-05-01T08:00:00Z',
  ...fields,
})

/**
 * Holds several parts that the form doesn't show: the pull request, the second source, the state
 * and the filter. Tests use them to notice when saving drops something.
 */
const watch: TaskWatch = {
  mode: 'on-change',
  sources: [
    { type: 'github', repository: 'acme/lighthouse', pullRequest: 41 },
    { type: 'folder', path: '/logs' },
  ],
  state: { op: 'crossed', field: 'price', below: 10, rearmAt: 20 },
  eventFilter: {
    filter: [{ field: 'title', op: 'contains', value: 'lamp' }],
    classify: { fire: 'The lamp is out', minConfidence: 0.85 },
  },
}
/**
 * "mcp-tool" isn't a `WatchSourceKind`, so the form falls back to "folder" with an empty path.
 */
const connector: TaskWatch = {
  mode: 'on-change',
  sources: [{ type: 'mcp-tool', connectorId: 'mail', tool: 'list' }],
}

test('a new task runs every morning, asks for approval, and needs only a prompt', () => {
  const form = formFromTask(null, 'harbour', NOW)
  expect(formProblem(form)).toBe('Say what the task should do.')
  // The name is empty in the form, so it comes from the first line of the trimmed prompt.
  expect(saveInputFromForm({ ...form, prompt: ` Read the log.\nThen sum it up. ` })).toEqual({
    projectId: 'harbour',
    name: 'Read the log.',
    prompt: 'Read the log.\nThen sum it up.',
    schedule: { type: 'daily', timeOfDay: '09:00', timezone: deviceTimezone() },
    enabled: true,
    runtimeMode: 'approval-required',
    worktreeMode: 'auto',
    acknowledgedRisks: ['local-checkout'],
  })
  expect(taskNameFrom('a'.repeat(40))).toHaveLength(40)
  // A name has at most 40 characters, including the ellipsis: 41 letters become 39 and "…".
  expect(taskNameFrom('a'.repeat(41))).toBe(`${'a'.repeat(39)}…`)
  // The bird takes up two UTF-16 units, at positions 38 and 39. Cutting after 39 units would leave
  // half of it, so it is dropped completely.
  expect(taskNameFrom(`${'a'.repeat(38)}🐦 flies`)).toBe(`${'a'.repeat(38)}…`)
})

// Each row has something that would be lost or altered if the form's values were turned back into
// a schedule or watch. The form has no seconds, for example, so 08:00:17 would become 08:00.
test.each<[string, TaskSchedule, (TaskWatch | null)?]>([
  ['a watch with two sources', { type: 'interval', everySeconds: 120 }, watch],
  ['a watched connector', { type: 'daily', timeOfDay: '07:00' }, connector],
  ['a daily schedule without a time zone', { type: 'daily', timeOfDay: '07:00' }],
  ['an hourly schedule', { type: 'interval', everySeconds: 3600 }],
  ['the seconds of a start time', { type: 'once', runAt: '2099-05-01T08:00:17Z' }],
  ['extra spaces in a cron expression', { type: 'cron', expression: '0  9 * * 1-5', timezone: 'Asia/Tokyo' }],
  ['a schedule that the form cannot show', { type: 'project-event' }],
])('renaming a task does not change %s', (_, schedule, watched = null) => {
  // The default target "other" must be ignored, because a saved task brings its own project.
  const form = formFromTask(taskWith({ schedule, watch: watched }), 'other', NOW)
  const renamed = saveInputFromForm({ ...form, name: 'New name' })
  expect(formProblem(form)).toBeNull()
  expect(renamed).toMatchObject({ id: 'task-1', name: 'New name', projectId: 'harbour' })
  // `toBe` requires the very same object, which proves that the schedule was passed through and
  // not rebuilt. The watch is left out entirely, which differs from null: null removes it.
  expect(renamed.schedule).toBe(schedule)
  expect(renamed).not.toHaveProperty('watch')
})

const saveInputAfter = (task: Partial<AutomationTask>, change: Partial<TaskForm>) =>
  saveInputFromForm({ ...formFromTask(taskWith(task), '', NOW), ...change })

test('changing one part of a watch keeps the other parts', () => {
  const [, logs] = watch.sources
  expect(saveInputAfter({ watch }, { watchClassifyFire: 'The horn is silent' }).watch).toEqual({
    ...watch,
    eventFilter: { ...watch.eventFilter, classify: { fire: 'The horn is silent', minConfidence: 0.85 } },
  })
  // The trailing space is trimmed. The pull request number disappears, because it belonged to the
  // previous repository.
  expect(saveInputAfter({ watch }, { watchGithubRepo: 'acme/horn ' }).watch).toEqual({
    ...watch,
    sources: [{ type: 'github', repository: 'acme/horn' }, logs],
  })
  // A different kind of source also replaces the state, since a condition on the field "price"
  // came with the old source. The second source and the event filter stay.
  expect(
    saveInputAfter({ watch }, { watchSourceKind: 'web', watchWebUrl: 'https://a.example' }).watch,
  ).toEqual({
    ...watch,
    sources: [{ type: 'web', url: 'https://a.example', format: 'text' }, logs],
    state: { op: 'diff' },
  })
  // The connector remains the source although "tarn" is selected. Its confidence of 0.8 is the
  // form's default for a watch without a condition.
  expect(
    saveInputAfter({ watch: connector }, { watchSourceKind: 'tarn', watchClassifyFire: 'A bill' }).watch,
  ).toEqual({
    ...connector,
    eventFilter: { classify: { fire: 'A bill', minConfidence: 0.8 } },
  })
  expect(saveInputAfter({ watch }, { triggerMode: 'schedule' })).toMatchObject({ watch: null })
  // The task had a daily schedule, which has no interval to take over, so the watch gets the
  // default of 900 seconds.
  expect(saveInputAfter({}, { triggerMode: 'watch', watchFolderPath: '/logs' })).toMatchObject({
    schedule: { type: 'interval', everySeconds: 900 },
    watch: { mode: 'on-change', sources: [{ type: 'folder', path: '/logs' }], state: { op: 'new_items' } },
  })
})

test('a removed condition makes a watch differ from the saved one, so that a lost request is noticed', () => {
  const changed = saveInputAfter({ watch }, { watchClassifyFire: '' }).watch
  expect(changed).toEqual({ ...watch, eventFilter: { filter: watch.eventFilter?.filter } })
  // Everything left in `changed` also occurs in `watch`, so a comparison of just the requested
  // keys would wrongly report that the change was saved.
  expect(matchesRequestedValues(watch, changed)).toBe(false)
})

test('setting a new time enables a task that runs once, because such a task has no switch', () => {
  // The run time is before `NOW`, so this task is already over.
  const over = { enabled: false, schedule: { type: 'once', runAt: '2024-05-01T08:00:00Z' } }
  expect(saveInputAfter(over, { name: 'New name' }).enabled).toBe(false)
  expect(saveInputAfter(over, { onceDate: '2099-05-01' }).enabled).toBe(true)
  // A suggestion that is still pending stays disabled, even with a new date.
  expect(saveInputAfter({ ...over, proposalState: 'pending' }, { onceDate: '2099-05-01' }).enabled).toBe(
    false,
  )
  expect(saveInputAfter({ enabled: false }, { kind: 'once' }).enabled).toBe(true)
  expect(saveInputAfter({ enabled: false }, { timeOfDay: '08:00' }).enabled).toBe(false)
})

test('templates for watches also set what is watched', () => {
  const text = { en: 'Prices', zh: '价格' }
  // The weekly schedule names no day, so Monday (1) is expected. This template sets no interval of
  // its own either, which leaves 1800 seconds.
  const template = { title: text, prompt: text, schedule: { kind: 'weekly', timeOfDay: '17:00' } as const }
  expect(formFromTemplate({ id: 'competitor-price-watch', ...template }, 'p', 'zh', NOW)).toMatchObject({
    name: '价格',
    triggerMode: 'watch',
    watchSourceKind: 'web',
    watchIntervalSeconds: 1800,
    kind: 'weekly',
    dayOfWeek: 1,
  })
})

// 10:30 is exactly `NOW` and doesn't count as the future, while 10:31 does. The form's default day
// is the day of `NOW`.
test.each<[Partial<TaskForm>, string | null]>([
  [{ projectId: '' }, 'Pick where the task runs.'],
  [{ kind: 'cron', cron: '61 * * * *' }, 'Minute: use numbers from 0 to 59.'],
  [{ kind: 'cron', timezone: 'Nowhere' }, 'Pick a time zone.'],
  [{ kind: 'once', timeOfDay: '10:30' }, 'Pick a time in the future.'],
  [{ kind: 'once', timeOfDay: '10:31' }, null],
  [{ triggerMode: 'watch' }, 'Enter a folder path to watch.'],
  [
    { triggerMode: 'watch', watchSourceKind: 'web', watchWebUrl: 'file:///etc' },
    'Enter a valid webpage URL.',
  ],
  [
    { triggerMode: 'watch', watchSourceKind: 'github', watchGithubRepo: 'a/b/c' },
    'Enter a GitHub repository as owner/name.',
  ],
  [{ triggerMode: 'watch', watchSourceKind: 'tarn' }, null],
])('with %o, the form reports: %s', (fields, problem) => {
  // The prompt is filled in because an empty one is a problem in itself and would hide the one
  // being tested.
  const form = { ...formFromTask(null, 'p', NOW), prompt: 'Look', ...fields }
  expect(formProblem(form, NOW.getTime())).toBe(problem)
})

test('the user has to confirm the project folder whenever it is newly selected', () => {
  const risks = (task: Partial<AutomationTask> | null, change: Partial<TaskForm>) =>
    findRisksToConfirm({ ...formFromTask(task && taskWith(task), 'p', NOW), ...change })
  expect(risks(null, { worktreeMode: 'local', runtimeMode: 'full-access' })).toEqual([
    'full-access',
    'local-checkout',
  ])
  expect(risks(null, {})).toEqual([])
  // With "Its own copy", the risk was acknowledged without asking the user.
  expect(risks({}, { worktreeMode: 'local' })).toEqual(['local-checkout'])
  // This task was already saved with the project folder and its risk acknowledged, so a new name
  // doesn't ask again.
  expect(risks({ worktreeMode: 'local' }, { name: 'x' })).toEqual([])
  // An agent that suggests a task can't acknowledge risks for the user.
  const suggested = {
    proposalState: 'pending',
    runtimeMode: 'full-access',
    acknowledgedRisks: ['full-access'],
  }
  expect(risks(suggested, {})).toEqual(['full-access'])
})

test("lists of options include the form's current value", () => {
  // 600 isn't a standard interval and is added in order. 3600 is left out even when it is the
  // current value, because the form shows it as "hourly".
  expect(intervalOptionsInSeconds(600)).toEqual([600, 900, 1800, 7200, 21600, 43200])
  expect(intervalOptionsInSeconds(3600)).not.toContain(3600)
  expect(timezoneChoices('Asia/Tokyo', 'UTC').slice(0, 3)).toEqual(['UTC', 'Asia/Tokyo', 'Asia/Shanghai'])
  // Both names mean the same time zone. It must be listed once, under the name that the form
  // holds, or no option would match the form.
  const inIndia = timezoneChoices('Asia/Kolkata', 'Asia/Calcutta')
  expect(inIndia.filter(zone => /Kolkata|Calcutta/.test(zone))).toEqual(['Asia/Kolkata'])
  const daily = formFromTask(taskWith({}), 'p', NOW)
  expect(formChangesForScheduleKind(daily, 'weekly')).toEqual({ kind: 'weekly' })
  const hourly = formFromTask(taskWith({ schedule: { type: 'interval', everySeconds: 3600 } }), 'p', NOW)
  // An hourly task has no time zone and the form fills in "UTC", so switching to weekly has to set
  // the phone's zone. The daily task above keeps its own.
  expect(formChangesForScheduleKind(hourly, 'weekly')).toEqual({ kind: 'weekly', timezone: deviceTimezone() })
  // Single digits are padded. Hour 24, minute 60 and a missing hour give null.
  expect(
    ['9:5', '24:0', '1:60', ':3'].map(text => timeOfDayFrom(...(text.split(':') as [string, string]))),
  ).toEqual(['09:05', null, null, null])
})

test('only the changed fields of a task are sent, because the others may have changed at the computer', () => {
  const fresh = formFromTask(taskWith({}), '', NOW)
  expect(buildSaveInputForChanges({ ...fresh, prompt: 'Count the boats' }, fresh)).toEqual({
    id: fresh.id,
    prompt: 'Count the boats',
  })
  // The copy is a different object with equal values, so null shows that fields are compared, not
  // the forms themselves.
  expect(buildSaveInputForChanges({ ...fresh }, fresh)).toBe(null)
  // A task imported from another tool may have no acknowledged risks. The computer rejects changes to such a task, so
  // the risks are sent with the change.
  const imported = formFromTask(taskWith({ acknowledgedRisks: [] }), '', NOW)
  expect(buildSaveInputForChanges({ ...imported, name: 'Boats' }, imported)).toEqual({
    id: fresh.id,
    name: 'Boats',
    acknowledgedRisks: ['local-checkout'],
  })
})

test('an empty list explains why it is empty, but not while options may still arrive', () => {
  const empty = { noTargetsReason: null, catalog: { models: [], harnesses: [] } as unknown as ModelCatalog }
  // The missing project is reported even before the catalog has arrived, because the user has to
  // act first.
  expect(noOptionsReason('model', { projectId: '' }, { ...empty, catalog: null })).toMatch(/^Pick where/)
  expect(noOptionsReason('model', { projectId: 'harbour' }, empty)).toMatch(/^No models/)
  expect(noOptionsReason('model', { projectId: 'harbour' }, { ...empty, catalog: null })).toBeNull()
  expect(noOptionsReason('target', { projectId: '' }, empty)).toBeNull()
})
