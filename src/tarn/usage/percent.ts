// How much of a limit is used, in whole percent, and how urgent that is.
import { getLanguage, type Language, messagesFrom } from '@/i18n'

export type UsageTone = 'healthy' | 'warning' | 'danger'

/** Whole and within 0 to 100; 0 for what is no number. */
export function clampUsagePercent(percent: number): number {
  // NaN would pass through `Math.min` and `Math.max`, so it is caught first. Infinity gives 0 too,
  // not 100.
  return Number.isFinite(percent) ? Math.min(100, Math.max(0, Math.round(percent))) : 0
}

export function usedPercentFromRemaining(remaining: number): number {
  return clampUsagePercent(100 - remaining)
}

export function usedPercentFromRatio(used: number, total: number): number {
  // Without a positive, finite total there is nothing to divide by, so the limit counts as unused.
  return Number.isFinite(total) && total > 0 ? clampUsagePercent((used / total) * 100) : 0
}

export function usedFraction(percent: number): number {
  return clampUsagePercent(percent) / 100
}

export const usageFillRatio = usedFraction

export function usageToneFromUsed(percent: number): UsageTone {
  // Rounds before comparing, so 89.5 counts as 90 and is already "danger".
  const used = clampUsagePercent(percent)
  if (used >= 90) return 'danger'
  return used >= 75 ? 'warning' : 'healthy'
}

/**
 * Takes what is left, not what is used. For whole percentages it agrees with `usageToneFromUsed`:
 * 25 left is 75 used, "warning" both ways. Nothing is rounded here.
 */
export function usageTone(remaining: number): UsageTone {
  if (remaining <= 10) return 'danger'
  return remaining <= 25 ? 'warning' : 'healthy'
}

const say = messagesFrom({
  used: { en: '{n}% used', zh: '已使用 {n}%' },
  model: { en: '{n} available model', zh: '{n} 个可用模型' },
  models: { en: '{n} available models', zh: '{n} 个可用模型' },
})

export function formatUsedPercent(percent: number, language: Language): string {
  return say(language, 'used', { n: clampUsagePercent(percent) })
}

export function usagePercentLabel(percent: number): string {
  return formatUsedPercent(percent, getLanguage())
}

export function formatAvailableModelCount(count: number, language: Language): string {
  // 1.7 becomes 1 and takes the singular; -2 becomes 0 and takes the plural.
  const n = Math.max(0, Math.floor(count))
  return say(language, n === 1 ? 'model' : 'models', { n })
}
