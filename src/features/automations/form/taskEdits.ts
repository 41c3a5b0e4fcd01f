// The user's changes to a task's form, which are stored while the form is open.
import {
  addEdits,
  type FormEdits,
  fieldEditStatus,
  fieldNamesOf,
  removeFields,
} from '@/features/sessions/formEdits'
import type { TextKey } from '@/i18n'
import { automationTaskShape } from '@/tarn/live/taskShapes'
import type { TaskSaveInput } from '@/tarn/methods/automationMethods'
import {
  anything,
  entries,
  flag,
  number,
  oneOf,
  optional,
  or,
  record,
  type ShapeValidator,
  type ShapeValue,
  text,
} from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import { fillInOriginalModel, type TaskForm } from './taskForm'

type NonEditableField =
  | 'id'
  | 'original'
  | 'originalWatch'
  | 'originalWorktreeMode'
  | 'originalModel'
  | 'isSuggested'
  | 'acknowledgedRisks'

const changesShape: ShapeValidator<Partial<TaskForm>> = record<Partial<Omit<TaskForm, NonEditableField>>>({
  name: optional(text),
  prompt: optional(text),
  projectId: optional(text),
  triggerMode: optional(oneOf('schedule', 'watch')),
  kind: optional(
    oneOf('daily', 'weekdays', 'weekly', 'hourly', 'interval', 'once', 'cron', 'manual', 'keep'),
  ),
  timeOfDay: optional(text),
  dayOfWeek: optional(number),
  intervalSeconds: optional(number),
  onceDate: optional(text),
  timezone: optional(text),
  cron: optional(text),
  watchSourceKind: optional(oneOf('folder', 'web', 'github', 'tarn')),
  watchFolderPath: optional(text),
  watchWebUrl: optional(text),
  watchGithubRepo: optional(text),
  watchClassifyFire: optional(text),
  watchMinConfidence: optional(number),
  watchIntervalSeconds: optional(number),
  runtimeMode: optional(text),
  worktreeMode: optional(text),
  enabled: optional(flag),
  model: optional(
    record({ harness: text, model: text, modelSettings: or(entries(text), {}), name: or(text, '') }),
  ),
})

export const taskEditsShape: ShapeValidator<FormEdits<TaskForm>> = record({
  touched: or(changesShape, {}),
  from: or(changesShape, {}),
})

/** Request for a new task. Once the task exists, `made` holds it as this phone last saved it. */
export const newTaskRequestShape = record({
  askedAt: number,
  input: anything as ShapeValidator<TaskSaveInput>,
  made: optional(automationTaskShape),
})
export type NewTaskRequest = ShapeValue<typeof newTaskRequestShape>

/** Titles of the text fields, for asking the user about conflicts. */
export const TASK_TEXT_FIELD_TITLES = new Map<keyof TaskForm, TextKey>([
  ['name', 'Name'],
  ['prompt', 'Instructions'],
  ['cron', 'Schedule (cron)'],
  ['watchFolderPath', 'Folder path'],
  ['watchWebUrl', 'Webpage URL'],
  ['watchGithubRepo', 'Repository (owner/name)'],
  ['watchClassifyFire', 'Notify condition (optional)'],
])

/**
 * Adds a change to the edits. A field that is changed back to the computer's value is no longer an edit, unless a save
 * is running, which may change that value.
 */
export function addTaskEdits(
  edits: FormEdits<TaskForm>,
  change: Partial<TaskForm>,
  fresh: TaskForm,
  editsInFlight: Partial<TaskForm> | null = null,
) {
  const computerValues = { ...fillInOriginalModel(fresh), ...editsInFlight }
  const next = addEdits(edits, change, computerValues, field => TASK_TEXT_FIELD_TITLES.has(field))
  return editsInFlight
    ? next
    : removeFields(next, field => structuralEqual(next.touched[field], computerValues[field]))
}

/** Null if the user hasn't changed anything, so that nothing is stored. */
export const nonEmptyTaskEdits = (edits: FormEdits<TaskForm>): FormEdits<TaskForm> | null =>
  fieldNamesOf(edits.touched).length > 0 ? edits : null

/**
 * Removes outdated edits from before the app was restarted: selected options for which the computer has a newer value.
 * Typed text stays, and the user is asked which version to keep.
 */
export function removeOutdatedTaskEdits(
  edits: FormEdits<TaskForm>,
  uneditedForm: TaskForm,
): FormEdits<TaskForm> {
  if (!uneditedForm.id) return edits
  const current = fillInOriginalModel(uneditedForm)
  // Unless the task runs only once, `onceDate` is just the day on which the form was opened. A different day doesn't
  // mean that the computer has a newer value.
  const keepsEdit = (field: keyof TaskForm) =>
    TASK_TEXT_FIELD_TITLES.has(field) || (field === 'onceDate' && uneditedForm.kind !== 'once')
  return removeFields(
    edits,
    field =>
      !keepsEdit(field) &&
      fieldEditStatus(edits.touched[field], edits.from[field], current[field]) === 'overtaken',
  )
}
