// Options for the schedule and the watch of a task.
import { type TextKey, t } from '@/i18n'
import { createDateFormatter } from '@/i18n/formats'
import { deviceTimezone } from '@/tarn/words/formatScheduledTasks'
import { isSameTimeZone } from '@/tarn/words/timeZones'
import { localDay, type ScheduleKind, type TaskForm, type WatchSourceKind } from './taskForm'

interface KindChoice<Kind> {
  kind: Kind
  label: TextKey
}

export const SCHEDULE_KINDS: readonly KindChoice<ScheduleKind>[] = [
  { kind: 'daily', label: 'Every day' },
  { kind: 'weekdays', label: 'Weekdays' },
  { kind: 'weekly', label: 'Every week' },
  { kind: 'hourly', label: 'Every hour' },
  { kind: 'interval', label: 'Every few minutes or hours' },
  { kind: 'once', label: 'Once' },
  { kind: 'cron', label: 'Custom (cron)' },
  { kind: 'manual', label: 'Manual only' },
]

export const WATCH_SOURCE_KINDS: readonly KindChoice<WatchSourceKind>[] = [
  { kind: 'folder', label: 'Folder' },
  { kind: 'web', label: 'Webpage' },
  { kind: 'github', label: 'GitHub repo' },
  { kind: 'tarn', label: 'Tarn conversation' },
]

export const WATCH_SENSITIVITY_PRESETS: readonly { value: number; label: TextKey }[] = [
  { value: 0.7, label: 'Loose' },
  { value: 0.8, label: 'Balanced' },
  { value: 0.9, label: 'Strict' },
]
/** Returns the preset closest to the value, or undefined if none is close. */
export const findSensitivityPreset = (value: number) =>
  WATCH_SENSITIVITY_PRESETS.find(preset => Math.abs(value - preset.value) <= 0.05)

export const INTERVAL_SECONDS: readonly number[] = [900, 1800, 7200, 21600, 43200]
export const WATCH_INTERVAL_SECONDS: readonly number[] = [300, 900, 1800, 3600]

/** Includes the form's current interval. One hour is missing because "hourly" is a separate kind of schedule. */
export const intervalOptionsInSeconds = (currentSeconds: number): number[] =>
  [...new Set([currentSeconds, ...INTERVAL_SECONDS])]
    .filter(seconds => seconds !== 3600)
    .sort((a, b) => a - b)

const DAILY_TIME_KINDS = new Set<ScheduleKind>(['daily', 'weekdays', 'weekly'])
export const isDailyOrWeekly = (kind: ScheduleKind): boolean => DAILY_TIME_KINDS.has(kind)
/** Whether this kind of schedule depends on a time zone. */
export const scheduleUsesTimeZone = (kind: ScheduleKind): boolean => isDailyOrWeekly(kind) || kind === 'cron'

/**
 * Returns the changes to the form when the user selects another kind of schedule. If the task had no time zone so far,
 * it gets the phone's instead of the placeholder "UTC".
 */
export function formChangesForScheduleKind(form: TaskForm, kind: ScheduleKind): Partial<TaskForm> {
  const { original, timezone } = form
  const hadNoTimezone =
    original !== undefined &&
    !scheduleUsesTimeZone(form.kind) &&
    !original.timezone &&
    !original.timeOfDay &&
    !original.expression
  return {
    kind,
    ...(hadNoTimezone && timezone === 'UTC' && scheduleUsesTimeZone(kind) && { timezone: deviceTimezone() }),
  }
}

const formatDay = createDateFormatter({ weekday: 'short', month: 'short', day: 'numeric' })

/** Days in the phone's time zone, starting today. */
export function dayChoices(firstDay = new Date(), dayCount = 14): { value: string; label: string }[] {
  return Array.from({ length: dayCount }, (_, ahead) => {
    const day = new Date(firstDay.getFullYear(), firstDay.getMonth(), firstDay.getDate() + ahead)
    const label = ahead === 0 ? t('Today') : ahead === 1 ? t('Tomorrow') : formatDay(day.getTime())
    return { value: localDay(day), label }
  })
}

const TIMEZONES = [
  'UTC',
  'Asia/Shanghai',
  'Asia/Tokyo',
  'Asia/Singapore',
  'Asia/Kolkata',
  'Europe/London',
  'Europe/Berlin',
  'America/New_York',
  'America/Chicago',
  'America/Los_Angeles',
  'Australia/Sydney',
]

/**
 * The phone's time zone and the form's come first. If both names mean the same zone, only the form's is listed, so that
 * it is marked as selected.
 */
export const timezoneChoices = (selectedTimeZone: string, phoneTimezone = deviceTimezone()): string[] => {
  const first = isSameTimeZone(selectedTimeZone, phoneTimezone)
    ? [selectedTimeZone]
    : [phoneTimezone, selectedTimeZone]
  const others = TIMEZONES.filter(zone => !first.some(known => isSameTimeZone(known, zone)))
  return [...first, ...others].filter(Boolean)
}
