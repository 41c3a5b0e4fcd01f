// Calculates how full a turn's context window was.
import { createMessageFormatter, type Language } from '@/i18n'
import type { TurnMetrics } from '@/tarn/conversation/conversationTypes'
import type { TurnContextWindow } from '@/tarn/conversation/metrics'
import { clampUsagePercent, usedPercentFromRatio } from '@/tarn/usage/usagePercent'
import { formatMetricCount } from '@/tarn/words/formatTurnMetrics'

/**
 * Counts a turn's tokens in two ways: what was sent to the model, which fills the meter, and the
 * same plus the output, which is the turn's total. Counts that weren't reported are taken as 0.
 */
const getLabel = createMessageFormatter({ tokens: { en: '{count} tokens', zh: '{count} 个 token' } })

interface ContextMeter {
  usedPercent: number
  subtitle?: string
}

/**
 * Returns null if nothing is known about the context window. If the agent has reported a percentage, it is used instead
 * of a calculated one.
 */
export function contextMeter(
  metrics: TurnMetrics,
  { contextWindowTokens = 0, contextUsedPercent }: TurnContextWindow,
  language: Language,
): ContextMeter | null {
  // A reported percentage is enough without a window size. Otherwise the size must be above 0,
  // because it is the divisor.
  if (contextUsedPercent === undefined && contextWindowTokens <= 0) return null
  const usedTokens = countContextTokens(metrics)
  const total = countTurnTokens(metrics)
  // Without a window size, the total stands alone. A total of 0 gives false, and the subtitle is
  // left out.
  const countText =
    contextWindowTokens > 0
      ? `${formatMetricCount(usedTokens)}/${formatMetricCount(contextWindowTokens)}`
      : total > 0 && formatMetricCount(total)
  return {
    usedPercent:
      contextUsedPercent === undefined
        ? usedPercentFromRatio(usedTokens, contextWindowTokens)
        : clampUsagePercent(contextUsedPercent),
    ...(countText && { subtitle: getLabel(language, 'tokens', { count: countText }) }),
  }
}

/**
 * Cached tokens count too, since they also occupy the window.
 */
function countContextTokens({
  inputTokens = 0,
  cacheReadTokens = 0,
  cacheWriteTokens = 0,
}: TurnMetrics): number {
  return inputTokens + cacheReadTokens + cacheWriteTokens
}

export function countTurnTokens(metrics: TurnMetrics): number {
  return countContextTokens(metrics) + (metrics.outputTokens ?? 0)
}
