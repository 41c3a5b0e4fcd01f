// Converts a task's form into the request that saves the task. The form shows only some of a task's properties, so
// everything that the user didn't change is sent back as it was.
import type { TaskSchedule, TaskWatch, WatchSource } from '@tarn/shared/automations/task'
import { t } from '@/i18n'
import type { TaskSaveInput } from '@/tarn/methods/automationMethods'
import { structuralEqual } from '@/tarn/structuralEqual'
import { truncate } from '@/tarn/tools/payloadValues'
import { cronPreview, parseCron } from '@/tarn/words/cronScheduleTexts'
import { isWatchSourceKind, scheduleToFormFields, type TaskForm, watchTriggerToFormFields } from './taskForm'

// ---- Schedule

/**
 * Returns the moment at which a task that runs only once will run. The form's date and time are in the phone's time
 * zone.
 */
export function onceInstant({ onceDate, timeOfDay }: Pick<TaskForm, 'onceDate' | 'timeOfDay'>): Date {
  const [year = 0, month = 1, day = 1] = onceDate.split('-').map(Number)
  const [hour = 0, minute = 0] = timeOfDay.split(':').map(Number)
  return new Date(year, month - 1, day, hour, minute)
}

export function scheduleFromForm(form: TaskForm): TaskSchedule {
  const schedule = buildSchedule(form)
  const { original, originalWatch } = form
  if (!original) return schedule
  const originalFields = {
    ...scheduleToFormFields(original, new Date()),
    ...watchTriggerToFormFields(originalWatch, original),
  }
  const before = buildSchedule({ ...form, ...originalFields })
  return structuralEqual(schedule, before) ? original : applyDifference(original, before, schedule)
}

/**
 * Applies the user's changes, which are the differences between `before` and `after`, to `original`. Properties that
 * the form doesn't know stay as they are.
 */
function applyDifference<Value extends object>(original: Value, before: Value, after: Value): Value {
  const removedNames = Object.keys(before).filter(name => !(name in after))
  const isChanged = ([name, value]: [string, unknown]) =>
    !(name in original) || !structuralEqual(value, Reflect.get(before, name))
  return {
    ...original,
    ...Object.fromEntries(removedNames.map(name => [name, undefined])),
    ...Object.fromEntries(Object.entries(after).filter(isChanged)),
  }
}

function buildSchedule(form: TaskForm): TaskSchedule {
  const { kind, timeOfDay, dayOfWeek, timezone, cron } = form
  if (form.triggerMode === 'watch')
    return { type: 'interval', everySeconds: form.watchIntervalSeconds || 900 }
  switch (kind) {
    case 'daily':
    case 'weekdays':
      return { type: kind, timeOfDay, timezone }
    case 'weekly':
      return { type: kind, dayOfWeek, timeOfDay, timezone }
    case 'hourly':
      return { type: 'interval', everySeconds: 3600 }
    case 'interval':
      return { type: 'interval', everySeconds: form.intervalSeconds }
    case 'once':
      return { type: 'once', runAt: onceInstant(form).toISOString() }
    case 'cron': {
      const parsed = parseCron(cron)
      return { type: 'cron', expression: parsed.ok ? parsed.expression : cron.trim(), timezone }
    }
    case 'keep':
      return form.original ?? { type: 'manual' }
    case 'manual':
      return { type: 'manual' }
  }
}

// ---- Watch

/** True if this phone can't change what the task watches, for example because it is a connector. */
export const isWatchSourceReadOnly = ({ originalWatch }: Pick<TaskForm, 'originalWatch'>): boolean =>
  originalWatch !== null && !isWatchSourceKind(originalWatch.sources[0]?.type)

/**
 * Returns what the task should watch. Null removes the task's current watch. Undefined means that there is nothing to
 * watch or remove.
 */
export function watchFromForm(form: TaskForm): TaskWatch | null | undefined {
  const before = form.originalWatch
  if (form.triggerMode !== 'watch') return before ? null : undefined
  const originalForm = before && { ...form, ...watchTriggerToFormFields(before, { type: '' }) }
  const source = buildWatchSource(form)
  const originalSource = originalForm && buildWatchSource(originalForm)
  const keepsSource = isWatchSourceReadOnly(form) || structuralEqual(source, originalSource)
  const [currentSource, ...otherSources] = before?.sources ?? []
  const isSameKind = currentSource?.type === source.type
  const needsNewState = !keepsSource && !isSameKind
  return {
    mode: 'on-change',
    ...before,
    sources: keepsSource
      ? before!.sources
      : [
          isSameKind
            ? applyDifference(removePullRequestAndBranch(currentSource), originalSource!, source)
            : source,
          ...otherSources,
        ],
    ...(needsNewState && { state: source.type === 'web' ? { op: 'diff' } : { op: 'new_items' } }),
    eventFilter: buildEventFilter(form, originalForm),
  }
}

/** Used when another repository is watched, because the pull request and the branch belong to the previous one. */
function removePullRequestAndBranch(source: WatchSource): WatchSource {
  if (source.type !== 'github') return source
  const { pullRequest: _, ciBranch: __, ...rest } = source
  return rest
}

function buildWatchSource(form: TaskForm): WatchSource {
  switch (form.watchSourceKind) {
    case 'folder':
      return { type: 'folder', path: form.watchFolderPath.trim() }
    case 'web':
      return { type: 'web', url: form.watchWebUrl.trim(), format: 'text' }
    case 'github':
      return { type: 'github', repository: form.watchGithubRepo.trim() }
    case 'tarn':
      return { type: 'tarn', event: 'thread-turn-finished' }
  }
}

function buildEventFilter(form: TaskForm, originalForm: TaskForm | null): TaskWatch['eventFilter'] {
  const before = form.originalWatch?.eventFilter
  const { watchMinConfidence: minConfidence } = form
  const fire = form.watchClassifyFire.trim()
  if (fire === originalForm?.watchClassifyFire.trim() && minConfidence === originalForm.watchMinConfidence)
    return before
  const { classify, ...rest } = before ?? {}
  if (fire) return { ...rest, classify: { ...classify, fire, minConfidence } }
  const { filter, ...unknown } = rest
  // `classify` stays as a field without a value, so that a lost request isn't mistaken for a saved change.
  return filter?.length || Object.keys(unknown).length > 0 ? { ...rest, classify: undefined } : undefined
}

// ---- Validation

const TIME_OF_DAY = /^([01]\d|2[0-3]):[0-5]\d$/

/** Returns the first thing that is missing or invalid, or null if the form can be saved. */
export function formProblem(form: TaskForm, now = Date.now()): string | null {
  if (!form.prompt.trim()) return t('Say what the task should do.')
  if (!form.projectId) return t('Pick where the task runs.')
  if (form.triggerMode === 'watch') return watchProblem(form)
  if (!TIME_OF_DAY.test(form.timeOfDay)) return t('Enter a time between 00:00 and 23:59.')
  if (form.kind === 'cron') return cronPreview(form.cron, form.timezone, now).problem
  if (form.kind === 'once' && onceInstant(form).getTime() <= now) return t('Pick a time in the future.')
  return null
}

function watchProblem(form: TaskForm): string | null {
  if (isWatchSourceReadOnly(form)) return null
  const source = buildWatchSource(form)
  if (source.type === 'folder' && !source.path) return t('Enter a folder path to watch.')
  if (source.type === 'web' && !isWebUrl(source.url)) return t('Enter a valid webpage URL.')
  if (source.type === 'github' && !/^[^/\s]+\/[^/\s]+$/.test(source.repository))
    return t('Enter a GitHub repository as owner/name.')
  return null
}

const isWebUrl = (text: string) => URL.canParse(text) && ['http:', 'https:'].includes(new URL(text).protocol)

/** Returns a time such as "09:05", or null if the input isn't a time of day. */
export function timeOfDayFrom(hour: string, minute: string): string | null {
  const parts = [hour.trim(), minute.trim()]
  if (!parts.every(part => /^\d{1,2}$/.test(part))) return null
  const time = parts.map(part => part.padStart(2, '0')).join(':')
  return TIME_OF_DAY.test(time) ? time : null
}

// ---- Risks that the user has to confirm

export type TaskPermissionRisk = 'full-access' | 'local-checkout'

/**
 * Only "worktree" guarantees a separate working copy. With "auto", a task works directly in the project folder if the
 * project doesn't use Git.
 */
export function risksOf({ runtimeMode, worktreeMode }: TaskForm): TaskPermissionRisk[] {
  return [
    ...(runtimeMode === 'full-access' ? (['full-access'] as const) : []),
    ...(worktreeMode === 'worktree' ? [] : (['local-checkout'] as const)),
  ]
}

/**
 * Risks that the user has to confirm before saving. Changing to the project folder always needs a confirmation, because
 * with "auto" its risk was acknowledged without asking the user.
 */
export function findRisksToConfirm(form: TaskForm): TaskPermissionRisk[] {
  const { worktreeMode, originalWorktreeMode, acknowledgedRisks } = form
  return risksOf(form).filter(risk => {
    if (risk === 'local-checkout' && worktreeMode !== 'local') return false
    if (!acknowledgedRisks.includes(risk)) return true
    return risk === 'local-checkout' && originalWorktreeMode !== 'local'
  })
}

// ---- Save request

const MAX_NAME_LENGTH = 40

/** First line of the prompt, shortened. */
export const taskNameFrom = (prompt: string): string =>
  truncate(prompt.trim().split('\n', 1)[0]!.trim(), MAX_NAME_LENGTH)

/** A task that runs once is disabled after its run, and has no on/off switch. Setting a new time enables it again. */
function isOneTimeRunRescheduled({ isSuggested, original }: TaskForm, schedule: TaskSchedule): boolean {
  if (!original || isSuggested || schedule === original) return false
  return original.type === 'once' || schedule.type === 'once'
}

export function saveInputFromForm(form: TaskForm): TaskSaveInput {
  const { id, projectId, name, prompt, enabled, runtimeMode, worktreeMode, acknowledgedRisks, model } = form
  const schedule = scheduleFromForm(form)
  const watch = watchFromForm(form)
  // The computer may know more about a watch than this phone can read, so an unchanged watch isn't sent at all.
  const isWatchUnchanged =
    watch === undefined || (watch !== null && structuralEqual(watch, form.originalWatch))
  return {
    ...(id && { id }),
    projectId,
    name: name.trim() || taskNameFrom(prompt),
    prompt: prompt.trim(),
    schedule,
    ...(!isWatchUnchanged && { watch }),
    enabled: enabled || isOneTimeRunRescheduled(form, schedule),
    runtimeMode,
    worktreeMode,
    acknowledgedRisks: [...new Set([...acknowledgedRisks, ...risksOf(form)])],
    ...(model && {
      model: { harness: model.harness, model: model.model, modelSettings: model.modelSettings },
    }),
  }
}

/**
 * For an existing task, returns only what the user changed, because the rest may have changed at the computer. Null if
 * nothing was changed. New tasks and suggestions are returned completely.
 */
export function buildSaveInputForChanges(form: TaskForm, uneditedForm: TaskForm): TaskSaveInput | null {
  const input = saveInputFromForm(form)
  const { id } = input
  if (!id || form.isSuggested) return input
  // Compare with the risks that the task itself has acknowledged. `saveInputFromForm` also adds those in the form,
  // which the computer may not have yet.
  const { acknowledgedRisks } = uneditedForm
  const before = new Map<string, unknown>(
    Object.entries({ ...saveInputFromForm(uneditedForm), acknowledgedRisks }),
  )
  const changed = Object.entries(input).filter(([name, value]) => !structuralEqual(value, before.get(name)))
  return changed.length > 0 ? { id, ...Object.fromEntries(changed) } : null
}
