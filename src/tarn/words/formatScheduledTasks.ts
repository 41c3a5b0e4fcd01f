// Texts for scheduled tasks and their runs.
import type { AutomationRun, AutomationTask, TaskSchedule } from '@tarn/shared/automations/task'
import { type TextKey, t } from '@/i18n'
import { createDateFormatter } from '@/i18n/formats'
import { DONE_LABEL } from '@/i18n/localizedLabels'
import { taskState } from '../live/automationTasks'
import { cronWords, parseCron, WEEKDAYS_FROM_SUNDAY } from './cronScheduleTexts'
import { isSameTimeZone } from './timeZones'

// ---- Times

const dateTime = createDateFormatter({
  month: 'short',
  day: 'numeric',
  hour: '2-digit',
  minute: '2-digit',
  hourCycle: 'h23',
})

/** Returns "Dec 24, 07:30", for example. An invalid time is returned unchanged. */
export function dateTimeWords(isoTime: string | null | undefined): string {
  const at = Date.parse(isoTime ?? '')
  return Number.isNaN(at) ? (isoTime ?? '') : dateTime(at)
}

/** Says when the next run starts, such as "in 5 min". Null if there is no next run. */
export function nextRunWords(nextRunTime: string | null | undefined, now: number): string | null {
  const at = Date.parse(nextRunTime ?? '')
  if (Number.isNaN(at)) return null
  const seconds = Math.round((at - now) / 1000)
  if (seconds < 60) return t('any moment')
  const minutes = Math.round(seconds / 60)
  if (minutes < 60) return t('in {n} min', { n: minutes })
  const hours = Math.round(minutes / 60)
  return hours < 24 ? t('in {n} h', { n: hours }) : t('in {n} d', { n: Math.round(hours / 24) })
}

export function deviceTimezone(): string {
  try {
    return Intl.DateTimeFormat().resolvedOptions().timeZone || 'UTC'
  } catch {
    return 'UTC'
  }
}

// ---- Runs

export type RunStatusTone = 'good' | 'bad' | 'caution' | 'busy' | 'muted'

const STATUSES: ReadonlyMap<string, [label: TextKey, tone: RunStatusTone]> = new Map<
  string,
  [TextKey, RunStatusTone]
>([
  ['pending', ['Queued', 'busy']],
  ['claimed', ['Starting', 'busy']],
  ['running', ['Running', 'busy']],
  ['waiting-for-approval', ['Needs approval', 'caution']],
  ['succeeded', ['Succeeded', 'good']],
  ['failed', ['Failed', 'bad']],
  ['cancelled', ['Cancelled', 'muted']],
  ['interrupted', ['Interrupted', 'muted']],
  ['skipped', ['Skipped', 'muted']],
])

/** A status that this version doesn't know is shown as the computer sent it, with spaces between its words. */
export function runStatusLabel(runStatus: string): string {
  const label = STATUSES.get(runStatus)?.[0]
  const text = runStatus.replace(/[-_]+/g, ' ').trim()
  return label ? t(label) : text.charAt(0).toUpperCase() + text.slice(1)
}

export function runTone({ status, result }: AutomationRun): RunStatusTone {
  const tone = STATUSES.get(status)?.[1] ?? 'muted'
  const needsAttention = result?.outcome === 'needs-attention' || result?.severity === 'error'
  return status === 'succeeded' && needsAttention ? 'caution' : tone
}

/** Summaries that start like this only say that the task has run. */
const EMPTY_SUMMARY_PREFIX = 'Automation run '

export function runSummary({ status, error, result }: AutomationRun): string {
  if (status === 'failed' && error) return error
  if (status === 'waiting-for-approval') return t('Open the conversation to answer it.')
  const summary = result?.summary ?? result?.title ?? error
  return summary && !summary.startsWith(EMPTY_SUMMARY_PREFIX) ? summary : runStatusLabel(status)
}

/** Returns the time at which the run started, or else the time for which it is scheduled. */
export const runWhen = ({ startedAt, scheduledFor }: AutomationRun): string =>
  dateTimeWords(startedAt ?? scheduledFor)

// ---- Tasks

const DISABLED_REASONS: ReadonlyMap<string, TextKey> = new Map<string, TextKey>([
  ['failures', 'Paused after repeated failures'],
  ['max-iterations', 'Reached its run limit'],
  ['completion', 'Finished: its stop condition was met'],
  ['schedule', 'Its schedule has no more runs'],
])

/** Says why the desktop disabled a task. Null if the reason is unknown, or if the task is enabled. */
export function disabledWords({ enabled, disabledReason }: AutomationTask): string | null {
  const reason = enabled ? undefined : DISABLED_REASONS.get(disabledReason ?? '')
  return reason === undefined ? null : t(reason)
}

export const weekdayWord = (indexFromSunday: number | undefined): string =>
  t(WEEKDAYS_FROM_SUNDAY[indexFromSunday ?? 0] ?? 'Sunday')

/**
 * Says when a task runs. Includes the time zone only if it differs from `localTimeZone`. Schedules without a time zone
 * use UTC. Empty if this version doesn't know the kind of schedule.
 */
export function scheduleWords(schedule: TaskSchedule, localTimeZone = deviceTimezone()): string {
  const { type, timeOfDay: time = '', everySeconds = 0 } = schedule
  const timezone = schedule.timezone || 'UTC'
  const zoneSuffix = !isSameTimeZone(timezone, localTimeZone) ? ` (${timezone})` : ''
  switch (type) {
    case 'manual':
      return t('Manual only')
    case 'project-event':
      return t('On project events')
    case 'once':
      return t('Once, {when}', { when: dateTimeWords(schedule.runAt) })
    case 'interval':
      return formatRepeatInterval(everySeconds)
    case 'daily':
      return t('Daily at {time}', { time }) + zoneSuffix
    case 'weekdays':
      return t('Weekdays at {time}', { time }) + zoneSuffix
    case 'weekly':
      return t('Every {day} at {time}', { day: weekdayWord(schedule.dayOfWeek), time }) + zoneSuffix
    case 'cron': {
      const { expression = '' } = schedule
      const parsed = parseCron(expression)
      return (parsed.ok ? cronWords(parsed.cron) : t('Custom ({expression})', { expression })) + zoneSuffix
    }
    default:
      return ''
  }
}

const MINUTE = 60
const HOUR = 60 * MINUTE
const DAY = 24 * HOUR

export function formatRepeatInterval(seconds: number): string {
  if (seconds === HOUR) return t('Every hour')
  if (seconds > DAY && seconds % DAY === 0) return t('Every {n} days', { n: seconds / DAY })
  if (seconds % HOUR === 0) return t('Every {n} hours', { n: seconds / HOUR })
  if (seconds === MINUTE) return t('Every minute')
  if (seconds % MINUTE === 0) return t('Every {n} min', { n: seconds / MINUTE })
  return t('Every {n} sec', { n: seconds })
}

type TaskTarnbot = Readonly<{ name: string; inactiveReason: 'paused' | 'archived' | null }>

/**
 * Says that the task's Tarnbot is paused or archived. Shown instead of the next run, because such a task doesn't start
 * on schedule.
 */
export function inactiveTarnbotText(
  { nextRunAt }: AutomationTask,
  tarnbot: TaskTarnbot | undefined,
): string | null {
  if (tarnbot?.inactiveReason === 'archived') return t('{name} is archived', { name: tarnbot.name })
  return tarnbot?.inactiveReason && nextRunAt ? t('{name} is paused', { name: tarnbot.name }) : null
}

/** The second line of a task in a list: its schedule, and its status or next run. */
export function taskDetail(task: AutomationTask, now: number, tarnbot?: TaskTarnbot): string {
  const state = taskState(task)
  const statusOrNextRun =
    state === 'suggested'
      ? t('Suggested')
      : state === 'paused'
        ? t('Paused')
        : state === 'done'
          ? t(DONE_LABEL)
          : inactiveTarnbotText(task, tarnbot) || nextRunWords(task.nextRunAt, now)
  return [scheduleWords(task.schedule), statusOrNextRun].filter(Boolean).join(' · ')
}

// ---- Usage and other tools

export function formatAutomationUsageCost(usage: { costUsd: number; costEstimated: boolean }): string {
  const { costUsd, costEstimated } = usage
  const cost = costUsd > 0 && costUsd < 0.01 ? '<$0.01' : `$${costUsd.toFixed(2)}`
  return costEstimated ? `≈${cost}` : cost
}

const CLI_TOOLS: ReadonlyMap<string, string> = new Map([
  ['claude', 'Claude'],
  ['codex', 'Codex'],
  ['opencode', 'OpenCode'],
  ['gemini', 'Gemini'],
])

/** Name of the command-line tool to which a scheduled task belongs. */
export const externalCliSourceLabel = (source: string): string | undefined => CLI_TOOLS.get(source)
