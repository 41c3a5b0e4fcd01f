// The token counts, speed and duration of a turn, formatted for its details sheet.
import { t } from '@/i18n'
import type { TurnMetrics } from '@/tarn/conversation/conversationTypes'
import { formatElapsed } from './formatTimesAndDurations'

export interface MetricStat {
  label: string
  value: string
  unit?: string
}

export interface FormattedTurnMetrics {
  highlights: MetricStat[]
  tokens: MetricStat[]
}

/**
 * Tells whether there is anything to show. Token counts of 0 don't count as known values, but a
 * cache hit rate of 0% does.
 */
export function hasTurnMetrics(metrics: TurnMetrics | undefined): metrics is TurnMetrics {
  if (!metrics) return false
  const { inputTokens, outputTokens, cacheReadTokens, cacheWriteTokens, cacheHitPercent } = metrics
  const counts = [inputTokens, outputTokens, cacheReadTokens, cacheWriteTokens]
  return cacheHitPercent !== undefined || counts.some(count => count !== undefined && count > 0)
}

export function turnMetricsSheet(metrics: TurnMetrics, elapsedMs?: number | null): FormattedTurnMetrics {
  const { cacheHitPercent, outputTokens } = metrics
  const highlights: MetricStat[] = []
  if (cacheHitPercent !== undefined)
    highlights.push({ label: t('Cache hit'), value: String(Math.round(cacheHitPercent)), unit: '%' })
  // Speed needs a duration above 0, which also prevents a division by zero. For example, 1200
  // tokens in 4000 ms give 300 tok/s.
  if (outputTokens !== undefined && elapsedMs && elapsedMs > 0) {
    const speed = formatMetricCount(outputTokens / (elapsedMs / 1000))
    highlights.push({ label: t('Output speed'), value: speed, unit: 'tok/s' })
  }
  // A missing duration yields undefined and is left out, while 0 ms yields "1s".
  const duration = formatElapsed(elapsedMs)
  if (duration) highlights.push({ label: t('Duration'), value: duration })

  // Only undefined counts are dropped; a known 0 stays in the list as "0".
  const tokens = [
    { label: t('Input'), count: metrics.inputTokens },
    { label: t('Output'), count: outputTokens },
    { label: t('Cache read'), count: metrics.cacheReadTokens },
    { label: t('Cache write'), count: metrics.cacheWriteTokens },
  ].flatMap(({ label, count }) => (count === undefined ? [] : { label, value: groupDigits(count) }))
  return { highlights, tokens }
}

/**
 * Negative counts become 0, so the formatters below handle only whole numbers from 0 up.
 */
const toWholeCount = (value: number) => Math.max(0, Math.round(value))

/** Formats numbers as "1,234,567" in both languages. */
export function groupDigits(value: number): string {
  // Puts a comma wherever the digits left to the end form full groups of three: 1234567 is split
  // after the 1 and the 4. `\B` prevents a leading comma in numbers such as 123456.
  return String(toWholeCount(value)).replace(/\B(?=(?:\d{3})+$)/g, ',')
}

/** Formats numbers as "12.3K". A count just below the next unit keeps its own unit ("1000K"). */
export function formatMetricCount(tokenCount: number): string {
  const count = toWholeCount(tokenCount)
  // Units must run from largest to smallest, because the first one that fits is used. The unit is
  // chosen before the division is rounded, so 999,999 becomes 1000.0 and, without its ".0",
  // "1000K".
  for (const [unit, suffix] of [
    [1e9, 'B'],
    [1e6, 'M'],
    [1e3, 'K'],
  ] as const)
    if (count >= unit) return (count / unit).toFixed(1).replace(/\.0$/, '') + suffix
  return String(count)
}
