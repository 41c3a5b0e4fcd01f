// What the fields of a task's form can be set to.
import { type TextKey, t } from '@/i18n'
import { createDateFormatter } from '@/i18n/formats'
import { deviceTimezone } from '@/tarn/words/scheduledTaskTexts'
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
/** The preset that a value is close to. */
export const findSensitivityPreset = (value: number) =>
  WATCH_SENSITIVITY_PRESETS.find(preset => Math.abs(value - preset.value) <= 0.05)

export const INTERVAL_SECONDS: readonly number[] = [900, 1800, 7200, 21600, 43200]
export const WATCH_INTERVAL_SECONDS: readonly number[] = [300, 900, 1800, 3600]

/** The form's own interval among them. An hour is a kind of its own. */
export const intervalOptionsInSeconds = (currentSeconds: number): number[] =>
  [...new Set([currentSeconds, ...INTERVAL_SECONDS])]
    .filter(seconds => seconds !== 3600)
    .sort((a, b) => a - b)

const DAILY_TIME_KINDS = new Set<ScheduleKind>(['daily', 'weekdays', 'weekly'])
export const scheduleRepeatsAtTimeOfDay = (kind: ScheduleKind): boolean => DAILY_TIME_KINDS.has(kind)
/** Whether a time zone says something about it. */
export const scheduleUsesTimeZone = (kind: ScheduleKind): boolean =>
  scheduleRepeatsAtTimeOfDay(kind) || kind === 'cron'

/** A schedule that had no clocks before gets those of this phone: "UTC" only stood for none. */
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

const dayLabel = createDateFormatter({ weekday: 'short', month: 'short', day: 'numeric' })

/** Days by this phone's clocks, from today on. */
export function dayChoices(firstDay = new Date(), dayCount = 14): { value: string; label: string }[] {
  return Array.from({ length: dayCount }, (_, ahead) => {
    const day = new Date(firstDay.getFullYear(), firstDay.getMonth(), firstDay.getDate() + ahead)
    const label = ahead === 0 ? t('Today') : ahead === 1 ? t('Tomorrow') : dayLabel(day.getTime())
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

/** This phone's zone and the form's come first. The form's keeps its spelling, so that it is the chosen one. */
export const timezoneChoices = (selectedTimeZone: string, phoneTimezone = deviceTimezone()): string[] => {
  const first = isSameTimeZone(selectedTimeZone, phoneTimezone)
    ? [selectedTimeZone]
    : [phoneTimezone, selectedTimeZone]
  const others = TIMEZONES.filter(zone => !first.some(known => isSameTimeZone(known, zone)))
  return [...first, ...others].filter(Boolean)
}
