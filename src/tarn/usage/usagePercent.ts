// Usage of a limit in whole percent, and how urgent it is.
import { createMessageFormatter, getLanguage, type Language } from '@/i18n'

/**
 * Both tone functions below return one of these three values, one counting from the used percent
 * and the other from the remaining percent.
 */
export type UsageTone = 'healthy' | 'warning' | 'danger'

/** Rounds to a whole number from 0 to 100. Returns 0 for an invalid number. */
export function clampUsagePercent(percent: number): number {
  // Infinity is not finite, so it gives 0 and not 100. A value such as 99.6 rounds to 100, and 130
  // is cut to 100.
  return Number.isFinite(percent) ? Math.min(100, Math.max(0, Math.round(percent))) : 0
}

export function usedPercentFromRemaining(remainingPercent: number): number {
  return clampUsagePercent(100 - remainingPercent)
}

export function usedPercentFromRatio(used: number, total: number): number {
  // The check on the total keeps a division by zero out: a total of 0 gives 0%. With 30 used of
  // 40, the result is 75.
  return Number.isFinite(total) && total > 0 ? clampUsagePercent((used / total) * 100) : 0
}

export function usedFraction(usedPercent: number): number {
  // Rounding happens before the division, so 33.4 gives 0.33.
  return clampUsagePercent(usedPercent) / 100
}

export const usageFillRatio = usedFraction

export function usageToneFromUsed(usedPercent: number): UsageTone {
  const used = clampUsagePercent(usedPercent)
  // The limits apply to the rounded value: 89.5 becomes 90 and is already 'danger'.
  if (used >= 90) return 'danger'
  return used >= 75 ? 'warning' : 'healthy'
}

export function usageTone(remainingPercent: number): UsageTone {
  // Compares the value as given, without rounding. Both limits are inclusive: 10 is 'danger' and
  // 25 is 'warning'.
  if (remainingPercent <= 10) return 'danger'
  return remainingPercent <= 25 ? 'warning' : 'healthy'
}

const formatUsageMessage = createMessageFormatter({
  used: { en: '{n}% used', zh: '已使用 {n}%' },
  model: { en: '{n} available model', zh: '{n} 个可用模型' },
  models: { en: '{n} available models', zh: '{n} 个可用模型' },
})

export function formatUsedPercent(usedPercent: number, language: Language): string {
  return formatUsageMessage(language, 'used', { n: clampUsagePercent(usedPercent) })
}

export function usagePercentLabel(usedPercent: number): string {
  return formatUsedPercent(usedPercent, getLanguage())
}

export function formatAvailableModelCount(count: number, language: Language): string {
  // The fraction is dropped first, so 1.9 takes the singular text. Negative counts become 0, which
  // takes the plural.
  const n = Math.max(0, Math.floor(count))
  return formatUsageMessage(language, n === 1 ? 'model' : 'models', { n })
}
