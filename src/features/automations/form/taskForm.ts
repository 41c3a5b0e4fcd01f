// The values that the forms for scheduled tasks edit, as one flat record. It is created from a task, from a template,
// or with default values.
import type { AutomationTask, TaskSchedule, TaskWatch } from '@tarn/shared/automations/task'
import { draftModel, type NamedModel } from '@/features/models/modelSettings'
import type { Language, PerLanguage } from '@/i18n'
import { deviceTimezone } from '@/tarn/words/formatScheduledTasks'

/** "hourly" is stored as an interval of one hour. "keep" is a schedule that the forms can't show. */
export type ScheduleKind =
  'daily' | 'weekdays' | 'weekly' | 'hourly' | 'interval' | 'once' | 'cron' | 'manual' | 'keep'
export type WatchSourceKind = 'folder' | 'web' | 'github' | 'tarn'

export interface TaskForm {
  /** Absent for a new task. */
  id?: string
  name: string
  prompt: string
  /** Id of the project or Tarnbot. Empty until one is known. */
  projectId: string
  triggerMode: 'schedule' | 'watch'

  kind: ScheduleKind
  /** "09:00" */
  timeOfDay: string
  /** 0 is Sunday, 6 is Saturday. */
  dayOfWeek: number
  intervalSeconds: number
  /** Such as "2026-12-24", in the phone's time zone. */
  onceDate: string
  timezone: string
  cron: string
  /** The task's schedule before the user changed anything. */
  original?: TaskSchedule

  watchSourceKind: WatchSourceKind
  watchFolderPath: string
  watchWebUrl: string
  watchGithubRepo: string
  /** Describes in plain language which changes matter. */
  watchClassifyFire: string
  watchMinConfidence: number
  watchIntervalSeconds: number
  originalWatch: TaskWatch | null

  runtimeMode: string
  worktreeMode: string
  originalWorktreeMode?: string
  enabled: boolean
  /** True if an agent suggested the task and the user hasn't accepted it yet. */
  isSuggested?: boolean
  acknowledgedRisks: string[]
  /** Set only after the user has selected a model. */
  model?: NamedModel
  originalModel?: NamedModel
}

/** Returns the computer's value for each field that the user can change. An unedited form has no `model` yet. */
export const fillInOriginalModel = (uneditedForm: TaskForm): TaskForm => ({
  ...uneditedForm,
  model: uneditedForm.originalModel,
})

/** What the form needs of a `TaskTemplate`. */
export interface TaskFormTemplate {
  id: string
  title: PerLanguage
  prompt: PerLanguage
  schedule: { kind: 'daily' | 'weekdays' | 'weekly'; timeOfDay: string; dayOfWeek?: number }
}

export const DEFAULT_CRON = '0 9 * * *'
const DEFAULT_WATCH_SECONDS = 900
/**
 * Minimum interval, in seconds, that is kept when a schedule is turned into a watch. Shorter intervals are replaced
 * with `DEFAULT_WATCH_SECONDS`.
 */
const MIN_DEFAULT_WATCH_SECONDS = 300

const twoDigits = (value: number) => String(value).padStart(2, '0')

/** Returns a date such as "2026-12-24" in the phone's time zone. */
export const localDay = (dateToFormat: Date): string =>
  [
    dateToFormat.getFullYear(),
    twoDigits(dateToFormat.getMonth() + 1),
    twoDigits(dateToFormat.getDate()),
  ].join('-')

export function formFromTask(
  task: AutomationTask | null | undefined,
  defaultTarget: string,
  now = new Date(),
): TaskForm {
  if (!task)
    return {
      name: '',
      prompt: '',
      projectId: defaultTarget,
      ...scheduleToFormFields({ type: 'daily', timezone: deviceTimezone() }, now),
      ...watchTriggerToFormFields(null, { type: 'daily' }),
      originalWatch: null,
      runtimeMode: 'approval-required',
      worktreeMode: 'auto',
      enabled: true,
      acknowledgedRisks: [],
    }
  const { id, name, prompt, projectId, schedule, watch = null, worktreeMode } = task
  const { runtimeMode, enabled, acknowledgedRisks } = task
  const isSuggested = task.proposalState === 'pending'
  return {
    id,
    name,
    prompt,
    projectId,
    ...scheduleToFormFields(schedule, now),
    original: schedule,
    ...watchTriggerToFormFields(watch, schedule),
    originalWatch: watch,
    runtimeMode,
    worktreeMode,
    originalWorktreeMode: worktreeMode,
    enabled,
    isSuggested,
    originalModel: draftModel({}, task, null) ?? undefined,
    // The risks that an agent's suggestion lists as acknowledged don't count, because the user hasn't agreed to it yet.
    acknowledgedRisks: isSuggested || task.proposalState === 'dismissed' ? [] : acknowledgedRisks,
  }
}

export type ScheduleFormFields = ReturnType<typeof scheduleToFormFields>

export function scheduleToFormFields(schedule: TaskSchedule, now: Date) {
  const { type, everySeconds, dayOfWeek, expression, timezone, timeOfDay } = schedule
  const runDate = new Date(type === 'once' ? (schedule.runAt ?? '') : Number.NaN)
  const isOnce = !Number.isNaN(runDate.getTime())
  return {
    kind: scheduleKindOf(schedule),
    timeOfDay: isOnce
      ? `${twoDigits(runDate.getHours())}:${twoDigits(runDate.getMinutes())}`
      : (timeOfDay ?? '09:00'),
    dayOfWeek: type === 'weekly' ? (dayOfWeek ?? 1) : 1,
    intervalSeconds: type === 'interval' ? (everySeconds ?? 1800) : 1800,
    onceDate: localDay(isOnce ? runDate : now),
    timezone: timezone || 'UTC',
    cron: (type === 'cron' && expression) || DEFAULT_CRON,
  }
}

const EDITABLE_SCHEDULE_TYPES = new Set<string>(['daily', 'weekdays', 'weekly', 'once', 'manual', 'cron'])

function scheduleKindOf({ type, everySeconds }: TaskSchedule): ScheduleKind {
  if (type === 'interval') return everySeconds === 3600 ? 'hourly' : 'interval'
  return EDITABLE_SCHEDULE_TYPES.has(type) ? (type as ScheduleKind) : 'keep'
}

export type WatchTriggerFormFields = ReturnType<typeof watchTriggerToFormFields>

/** The form shows only the first source of a watch. */
export function watchTriggerToFormFields(watch: TaskWatch | null, schedule: TaskSchedule) {
  const source = watch?.sources[0]
  const { fire = '', minConfidence = 0.8 } = watch?.eventFilter?.classify ?? {}
  const { type, everySeconds = 0 } = schedule
  return {
    triggerMode: watch ? ('watch' as const) : ('schedule' as const),
    watchSourceKind: isWatchSourceKind(source?.type) ? source.type : ('folder' as const),
    watchFolderPath: source?.type === 'folder' ? source.path : '',
    watchWebUrl: source?.type === 'web' ? source.url : '',
    watchGithubRepo: source?.type === 'github' ? source.repository : '',
    watchClassifyFire: fire,
    watchMinConfidence: minConfidence,
    watchIntervalSeconds:
      type === 'interval' && (watch || everySeconds >= MIN_DEFAULT_WATCH_SECONDS)
        ? everySeconds
        : DEFAULT_WATCH_SECONDS,
  }
}

const WATCH_KINDS = new Set<unknown>(['folder', 'web', 'github', 'tarn'] satisfies WatchSourceKind[])
export const isWatchSourceKind = (type: unknown): type is WatchSourceKind => WATCH_KINDS.has(type)

/**
 * Form values of the templates that run when something changes: what they watch, and how often. Currently unused,
 * because these templates open a chat instead of the form.
 */
const WATCH_FIELDS_BY_TEMPLATE_ID = new Map<string, Partial<TaskForm>>([
  ['project-error-watch', { triggerMode: 'watch', watchSourceKind: 'github', watchIntervalSeconds: 300 }],
  ['competitor-price-watch', { triggerMode: 'watch', watchSourceKind: 'web' }],
])

export function formFromTemplate(
  { id, title, prompt, schedule }: TaskFormTemplate,
  defaultTarget: string,
  language: Language,
  now = new Date(),
): TaskForm {
  const blank = formFromTask(null, defaultTarget, now)
  return {
    ...blank,
    name: title[language],
    prompt: prompt[language],
    watchIntervalSeconds: 1800,
    ...WATCH_FIELDS_BY_TEMPLATE_ID.get(id),
    kind: schedule.kind,
    timeOfDay: schedule.timeOfDay,
    dayOfWeek: schedule.kind === 'weekly' ? (schedule.dayOfWeek ?? 1) : blank.dayOfWeek,
  }
}
