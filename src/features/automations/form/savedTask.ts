// What a form says to the computer. What the user left alone goes back as it came: a form shows only part of what
// a task can be.
import type { TaskSchedule, TaskWatch, WatchSource } from '@tarn/shared/automations/task'
import { t } from '@/i18n'
import type { TaskSaveInput } from '@/tarn/methods/automations'
import { structuralEqual } from '@/tarn/structuralEqual'
import { clip } from '@/tarn/tools/payload'
import { cronPreview, parseCron } from '@/tarn/words/cron'
import { isWatchSourceKind, scheduleFields, type TaskForm, watchFields } from './taskForm'

// ---- When it runs

/** By this phone's clocks. */
export function onceInstant({ onceDate, timeOfDay }: Pick<TaskForm, 'onceDate' | 'timeOfDay'>): Date {
  const [year = 0, month = 1, day = 1] = onceDate.split('-').map(Number)
  const [hour = 0, minute = 0] = timeOfDay.split(':').map(Number)
  return new Date(year, month - 1, day, hour, minute)
}

export function scheduleFromForm(form: TaskForm): TaskSchedule {
  const made = madeSchedule(form)
  const { original, originalWatch } = form
  if (!original) return made
  const asItCame = { ...scheduleFields(original, new Date()), ...watchFields(originalWatch, original) }
  const before = madeSchedule({ ...form, ...asItCame })
  return structuralEqual(made, before) ? original : changedIn(original, before, made)
}

/** What a form made of something, without what it would have made anyway: the rest stays as it came. */
function changedIn<Held extends object>(held: Held, before: Held, made: Held): Held {
  const gone = Object.keys(before).filter(name => !(name in made))
  const isNew = ([name, value]: [string, unknown]) =>
    !(name in held) || !structuralEqual(value, Reflect.get(before, name))
  return {
    ...held,
    ...Object.fromEntries(gone.map(name => [name, undefined])),
    ...Object.fromEntries(Object.entries(made).filter(isNew)),
  }
}

function madeSchedule(form: TaskForm): TaskSchedule {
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

// ---- What it watches

/** The task watches something that only the computer can set, such as a connector or what the phone can't read. */
export const watchesForeignSource = ({ originalWatch }: Pick<TaskForm, 'originalWatch'>): boolean =>
  originalWatch !== null && !isWatchSourceKind(originalWatch.sources[0]?.type)

/** Null takes a watch away; undefined says nothing of one. */
export function watchFromForm(form: TaskForm): TaskWatch | null | undefined {
  const before = form.originalWatch
  if (form.triggerMode !== 'watch') return before ? null : undefined
  const asItCame = before && { ...form, ...watchFields(before, { type: '' }) }
  const source = madeSource(form)
  const madeBefore = asItCame && madeSource(asItCame)
  const keepsSource = watchesForeignSource(form) || structuralEqual(source, madeBefore)
  const [held, ...others] = before?.sources ?? []
  const isSameKind = held?.type === source.type
  const isRule = !keepsSource && !isSameKind
  return {
    mode: 'on-change',
    ...before,
    sources: keepsSource
      ? before!.sources
      : [isSameKind ? changedIn(withoutPlace(held), madeBefore!, source) : source, ...others],
    ...(isRule && { state: source.type === 'web' ? { op: 'diff' } : { op: 'new_items' } }),
    eventFilter: madeFilter(form, asItCame),
  }
}

/** Its pull request and its branch are those of the repository that was watched before. */
function withoutPlace(source: WatchSource): WatchSource {
  if (source.type !== 'github') return source
  const { pullRequest: _, ciBranch: __, ...left } = source
  return left
}

function madeSource(form: TaskForm): WatchSource {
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

function madeFilter(form: TaskForm, asItCame: TaskForm | null): TaskWatch['eventFilter'] {
  const before = form.originalWatch?.eventFilter
  const { watchMinConfidence: minConfidence } = form
  const fire = form.watchClassifyFire.trim()
  if (fire === asItCame?.watchClassifyFire.trim() && minConfidence === asItCame.watchMinConfidence)
    return before
  const { classify, ...rest } = before ?? {}
  if (fire) return { ...rest, classify: { ...classify, fire, minConfidence } }
  const { filter, ...unknown } = rest
  return filter?.length || Object.keys(unknown).length > 0 ? rest : undefined
}

// ---- Whether it can be saved

const TIME_OF_DAY = /^([01]\d|2[0-3]):[0-5]\d$/

/** The first thing that is missing or wrong. */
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
  if (watchesForeignSource(form)) return null
  const source = madeSource(form)
  if (source.type === 'folder' && !source.path) return t('Enter a folder path to watch.')
  if (source.type === 'web' && !isWebAddress(source.url)) return t('Enter a valid webpage URL.')
  if (source.type === 'github' && !/^[^/\s]+\/[^/\s]+$/.test(source.repository))
    return t('Enter a GitHub repository as owner/name.')
  return null
}

const isWebAddress = (text: string) =>
  URL.canParse(text) && ['http:', 'https:'].includes(new URL(text).protocol)

/** Two digits each, or null for what is no time of the day. */
export function timeOfDayFrom(hour: string, minute: string): string | null {
  const parts = [hour.trim(), minute.trim()]
  if (!parts.every(part => /^\d{1,2}$/.test(part))) return null
  const time = parts.map(part => part.padStart(2, '0')).join(':')
  return TIME_OF_DAY.test(time) ? time : null
}

// ---- What the user has to agree to

export type TaskRisk = 'full-access' | 'local-checkout'

/** A copy of its own can't be had in a folder without Git, so only "worktree" rules the project's folder out. */
export function risksOf({ runtimeMode, worktreeMode }: TaskForm): TaskRisk[] {
  return [
    ...(runtimeMode === 'full-access' ? (['full-access'] as const) : []),
    ...(worktreeMode === 'worktree' ? [] : (['local-checkout'] as const)),
  ]
}

/**
 * What to ask before saving. The project's folder is asked for whenever it is newly chosen: the risk may have been
 * acknowledged for "auto", where nobody was asked.
 */
export function newRisks(form: TaskForm): TaskRisk[] {
  const { worktreeMode, originalWorktreeMode, acknowledgedRisks } = form
  return risksOf(form).filter(risk => {
    if (risk === 'local-checkout' && worktreeMode !== 'local') return false
    if (!acknowledgedRisks.includes(risk)) return true
    return risk === 'local-checkout' && originalWorktreeMode !== 'local'
  })
}

// ---- All of it

const NAME_LENGTH = 40

/** The first line of what the task is told. */
export const taskNameFrom = (prompt: string): string =>
  clip(prompt.trim().split('\n', 1)[0]!.trim(), NAME_LENGTH)

/** What runs once has no switch and is off after its run: a new time is what turns it on again. */
function isSetAnew({ isSuggested, original }: TaskForm, schedule: TaskSchedule): boolean {
  if (!original || isSuggested || schedule === original) return false
  return original.type === 'once' || schedule.type === 'once'
}

export function saveInputFromForm(form: TaskForm): TaskSaveInput {
  const { id, projectId, name, prompt, enabled, runtimeMode, worktreeMode, acknowledgedRisks, model } = form
  const schedule = scheduleFromForm(form)
  const watch = watchFromForm(form)
  // The computer may know more of a watch than this phone can read: what is left alone is not sent at all.
  const isWatchKept = watch === undefined || (watch !== null && structuralEqual(watch, form.originalWatch))
  return {
    ...(id && { id }),
    projectId,
    name: name.trim() || taskNameFrom(prompt),
    prompt: prompt.trim(),
    schedule,
    ...(!isWatchKept && { watch }),
    enabled: enabled || isSetAnew(form, schedule),
    runtimeMode,
    worktreeMode,
    acknowledgedRisks: [...new Set([...acknowledgedRisks, ...risksOf(form)])],
    ...(model && {
      model: { harness: model.harness, model: model.model, modelSettings: model.modelSettings },
    }),
  }
}

/** Only what the user changed of a task that is there: the rest may have changed at the computer. Null for nothing. */
export function changesOf(form: TaskForm, fresh: TaskForm): TaskSaveInput | null {
  const wanted = saveInputFromForm(form)
  const { id } = wanted
  if (!id || form.isSuggested) return wanted
  // What the form comes to goes without saying, except what is agreed to: the computer may not have it yet.
  const { acknowledgedRisks } = fresh
  const before = new Map<string, unknown>(Object.entries({ ...saveInputFromForm(fresh), acknowledgedRisks }))
  const changed = Object.entries(wanted).filter(([name, value]) => !structuralEqual(value, before.get(name)))
  return changed.length > 0 ? { id, ...Object.fromEntries(changed) } : null
}
