// The time windows to which usage limits apply, and when they reset.
import { type Language, t } from '@/i18n'

export interface UsageWindow {
  /** The provider's name for the window. */
  window?: string | null
  windowId?: string
  windowDurationMins?: number
  usedPercent: number
  resetsAt?: string | null
}

const LABEL_BY_NAME: ReadonlyMap<string, string> = new Map([
  ['5h', '5h'],
  ['five_hour', '5h'],
  ['5_hour', '5h'],
  ['weekly', 'Weekly'],
  ['seven_day', 'Weekly'],
  ['7d', 'Weekly'],
  ['daily', 'Daily'],
  ['one_day', 'Daily'],
])

/** Names that don't say how long the window is, with the duration in minutes that they usually have. */
const USUAL_DURATION_BY_NAME: ReadonlyMap<string, number | undefined> = new Map([
  ['', undefined],
  ['current', undefined],
  ['primary', 300],
  ['secondary', 10_080],
])

const DURATION_LABELS: readonly [minutes: number, label: string][] = [
  [300, '5h'],
  [1440, 'Daily'],
  [10_080, 'Weekly'],
  [43_200, 'Monthly'],
]
/** Months have different lengths, and some providers report a minute less. */
const DURATION_TOLERANCE = 0.1

function durationLabel(minutes: number | undefined): string | undefined {
  if (minutes === undefined) return undefined
  return DURATION_LABELS.find(([usual]) => Math.abs(minutes - usual) <= usual * DURATION_TOLERANCE)?.[1]
}

/** "5h", "Daily", "Weekly", "Monthly", or the provider's own name in title case. */
export function usageWindowLabel({ window, windowDurationMins }: UsageWindow): string {
  const reportedName = window ?? ''
  const name = reportedName
    .trim()
    .toLowerCase()
    .replace(/[_\s-]+/g, '_')
  const label = USUAL_DURATION_BY_NAME.has(name)
    ? durationLabel(windowDurationMins || USUAL_DURATION_BY_NAME.get(name))
    : LABEL_BY_NAME.get(name)
  return label ?? capitalizeWords(reportedName.replace(/[_-]+/g, ' ').trim())
}

function capitalizeWords(name: string): string {
  return name.replace(/(?<![\p{L}\p{N}'’])\p{Ll}/gu, letter => letter.toUpperCase())
}

/** Returns "5-hour limit" for "5h". A provider's own name is returned unchanged. */
export function usageWindowWords(shortWindowLabel: string): string {
  if (shortWindowLabel === '5h') return t('5-hour limit')
  if (shortWindowLabel === 'Weekly') return t('Weekly limit')
  if (shortWindowLabel === 'Monthly') return t('Monthly limit')
  return shortWindowLabel === 'Daily' ? t('Daily limit') : shortWindowLabel
}

/** Returns "Resets in 2h 5m", for example. Null if the reset time is missing or invalid. */
export function resetWords(limitResetTime: string | null | undefined, now: number): string | null {
  const minutes = Math.floor((Date.parse(limitResetTime ?? '') - now) / 60_000)
  if (Number.isNaN(minutes)) return null
  if (minutes <= 0) return t('Resets soon')
  const days = Math.floor(minutes / 1440)
  const hours = Math.floor((minutes % 1440) / 60)
  if (days > 0) return t('Resets in {days}d {hours}h', { days, hours })
  if (hours > 0) return t('Resets in {hours}h {minutes}m', { hours, minutes: minutes % 60 })
  return t('Resets in {minutes}m', { minutes })
}

const CHINESE_UNITS: ReadonlyMap<string, string> = new Map([
  ['d', '天'],
  ['h', '小时'],
  ['m', '分钟'],
])

/** Shortens a reset text in either language, so that it fits beside a meter. */
export function formatCompactUsageReset(resetText: string | null | undefined, language: Language): string {
  const text = resetText?.trim() ?? ''
  if (/^(?:reset due|resets soon|即将重置)$/i.test(text))
    return { en: 'Resets soon', zh: '即将重置' }[language]
  const duration = /^resets?\s+in\s+(\S[\s\S]*)$/i.exec(text)?.[1]
  if (duration) return { en: duration, zh: `${inChineseUnits(duration)}后重置` }[language]
  const time = /^([\s\S]*\S)\s*后重置$/.exec(text)?.[1]
  if (time) return { en: `Resets in ${time}`, zh: `${time}后重置` }[language]
  return text
}

function inChineseUnits(time: string): string {
  return time.replace(/(\d+)\s*([dhm])\b/gi, (_, count: string, unit: string) => {
    return count + CHINESE_UNITS.get(unit.toLowerCase())
  })
}
