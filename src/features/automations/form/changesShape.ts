// What the user has changed of a task's form, as it is kept while the form is open.
import { type Edits, edited, fieldsOf, standingOf, without } from '@/features/sessions/edits'
import type { TextKey } from '@/i18n'
import { automationTask } from '@/tarn/live/taskShapes'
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
  type Shaped,
  text,
} from '@/tarn/shapes/shapes'
import { structuralEqual } from '@/tarn/structuralEqual'
import { computersOwn, type TaskForm } from './taskForm'

type Given =
  | 'id'
  | 'original'
  | 'originalWatch'
  | 'originalWorktreeMode'
  | 'originalModel'
  | 'isSuggested'
  | 'acknowledgedRisks'

const changes: Shape<Partial<TaskForm>> = record<Partial<Omit<TaskForm, Given>>>({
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

export const taskEdits: Shape<Edits<TaskForm>> = record({ touched: or(changes, {}), from: or(changes, {}) })

/** Asks for a new task. Once that is there, it is kept as this phone has left it. */
export const taskRequest = record({
  askedAt: number,
  input: anything as Shape<TaskSaveInput>,
  made: optional(automationTask),
})
export type TaskRequest = Shaped<typeof taskRequest>

/** What people call the fields that are typed. */
export const TYPED_TITLES = new Map<keyof TaskForm, TextKey>([
  ['name', 'Name'],
  ['prompt', 'Instructions'],
  ['cron', 'Schedule (cron)'],
  ['watchFolderPath', 'Folder path'],
  ['watchWebUrl', 'Webpage URL'],
  ['watchGithubRepo', 'Repository (owner/name)'],
  ['watchClassifyFire', 'Notify condition (optional)'],
])

/**
 * What was changed back is no change any more, unless something else is being saved: `leaving` is then on its way to the
 * computer.
 */
export function changedForm(
  edits: Edits<TaskForm>,
  change: Partial<TaskForm>,
  fresh: TaskForm,
  leaving: Partial<TaskForm> | null = null,
) {
  const known = { ...computersOwn(fresh), ...leaving }
  const next = edited(edits, change, known, field => TYPED_TITLES.has(field))
  return leaving ? next : without(next, field => structuralEqual(next.touched[field], known[field]))
}

/** Nothing is kept of a form in which nothing was changed. */
export const toKeep = (edits: Edits<TaskForm>): Edits<TaskForm> | null =>
  fieldsOf(edits.touched).length > 0 ? edits : null

/**
 * What an earlier opening has left, the app having ended under it. A choice gives way where the computer has a newer one
 * by now; about words the user is asked.
 */
export function leftOver(edits: Edits<TaskForm>, fresh: TaskForm): Edits<TaskForm> {
  if (!fresh.id) return edits
  const now = computersOwn(fresh)
  // Of a task that doesn't run once, the day is that of the opening.
  const isAsked = (field: keyof TaskForm) =>
    TYPED_TITLES.has(field) || (field === 'onceDate' && fresh.kind !== 'once')
  return without(
    edits,
    field =>
      !isAsked(field) && standingOf(edits.touched[field], edits.from[field], now[field]) === 'overtaken',
  )
}
