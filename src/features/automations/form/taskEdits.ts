// What the user has changed of a task's form, as it is kept while the form is open.
import {
  addEdits,
  type FormEdits,
  fieldEditStatus,
  fieldNamesOf,
  removeFields,
} from '@/features/sessions/formEdits'
import type { TextKey } from '@/i18n'
import { automationTaskShape } from '@/tarn/live/taskShapes'
import type { TaskSaveInput } from '@/tarn/methods/automations'
import {
  anything,
  entries,
  flag,
  number,
  oneOf,
  optional,
  or,
  record,
  type Shape,
  type ShapeValue,
  text,
} from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import { savedTaskFormValues, type TaskForm } from './taskForm'

type NonEditableField =
  | 'id'
  | 'original'
  | 'originalWatch'
  | 'originalWorktreeMode'
  | 'originalModel'
  | 'isSuggested'
  | 'acknowledgedRisks'

const changesShape: Shape<Partial<TaskForm>> = record<Partial<Omit<TaskForm, NonEditableField>>>({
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

export const taskEditsShape: Shape<FormEdits<TaskForm>> = record({
  touched: or(changesShape, {}),
  from: or(changesShape, {}),
})

/** Asks for a new task. Once that is there, it is kept as this phone has left it. */
export const newTaskRequestShape = record({
  askedAt: number,
  input: anything as Shape<TaskSaveInput>,
  made: optional(automationTaskShape),
})
export type NewTaskRequest = ShapeValue<typeof newTaskRequestShape>

/** What people call the fields that are typed. */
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
 * What was changed back is no change any more, unless something else is being saved: `inFlight` is then on its way to the
 * computer.
 */
export function addTaskEdits(
  edits: FormEdits<TaskForm>,
  change: Partial<TaskForm>,
  fresh: TaskForm,
  inFlight: Partial<TaskForm> | null = null,
) {
  const known = { ...savedTaskFormValues(fresh), ...inFlight }
  const next = addEdits(edits, change, known, field => TASK_TEXT_FIELD_TITLES.has(field))
  return inFlight ? next : removeFields(next, field => structuralEqual(next.touched[field], known[field]))
}

/** Nothing is kept of a form in which nothing was changed. */
export const taskEditsToStore = (edits: FormEdits<TaskForm>): FormEdits<TaskForm> | null =>
  fieldNamesOf(edits.touched).length > 0 ? edits : null

/**
 * What an earlier opening has left, the app having ended under it. A choice gives way where the computer has a newer one
 * by now; about words the user is asked.
 */
export function removeOutdatedTaskEdits(
  edits: FormEdits<TaskForm>,
  uneditedForm: TaskForm,
): FormEdits<TaskForm> {
  if (!uneditedForm.id) return edits
  const current = savedTaskFormValues(uneditedForm)
  // Of a task that doesn't run once, the day is that of the opening.
  const keepsEdit = (field: keyof TaskForm) =>
    TASK_TEXT_FIELD_TITLES.has(field) || (field === 'onceDate' && uneditedForm.kind !== 'once')
  return removeFields(
    edits,
    field =>
      !keepsEdit(field) &&
      fieldEditStatus(edits.touched[field], edits.from[field], current[field]) === 'overtaken',
  )
}
