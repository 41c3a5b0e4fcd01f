// Extracts the token counts of a turn, and how full the model's context window was, from the agents' reports.
import type { ThreadActivity } from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import {
  firstNumber,
  isRecord,
  omitUndefined,
  recordOrEmpty,
  type UnknownRecord,
} from '../tools/payloadValues'
import type { TurnMetrics } from './conversationTypes'

/**
 * A missing field means that no usable value was reported. A window size of 0 counts as missing.
 */
export interface TurnContextWindow {
  contextWindowTokens?: number
  /** From 0 to 100, not rounded. */
  contextUsedPercent?: number
}

interface TurnMetricsAndContext extends TurnContextWindow {
  metrics?: TurnMetrics
}

/**
 * Returns the token counts and the context window of a turn. If a value is reported several times, the last one counts.
 */
export const extractTurnMetricsAndContext = memoizePerObject(
  (activities: readonly ThreadActivity[]): TurnMetricsAndContext => {
    // Both objects are filled field by field across the activities. If one report has 100 input
    // and 5 output tokens and a later one has only 9 output tokens, the result is 100 and 9.
    const tokens: TurnMetrics = {}
    const window: TurnContextWindow = {}
    for (const { kind, payload } of activities) {
      if (!isRecord(payload)) continue
      // Usage has no activity kind of its own, so `readUsage` looks at the payload of any other
      // kind and returns early if it finds none.
      if (kind === 'context-window.updated') readContextWindow(payload, tokens, window)
      else readUsage(payload, tokens, window)
    }
    // The window is returned even if there are no token counts worth showing.
    return { ...window, ...metricsOf(tokens) }
  },
)

function readContextWindow(payload: UnknownRecord, tokens: TurnMetrics, window: TurnContextWindow): void {
  // 0 stands for an unknown size. It is never stored, and it rules out a division by 0 below.
  const size = firstNumber(payload.maxTokens) ?? 0
  const used = firstNumber(payload.usedTokens)
  assignDefined(tokens, {
    inputTokens: firstNumber(payload.lastInputTokens, payload.inputTokens),
    outputTokens: firstNumber(payload.lastOutputTokens, payload.outputTokens),
    cacheReadTokens: firstNumber(
      payload.lastCachedInputTokens,
      payload.cachedInputTokens,
      payload.cacheReadTokens,
    ),
    cacheWriteTokens: firstNumber(payload.cacheWriteTokens),
  })
  // A reported percentage wins over the derived one. Otherwise, 50,000 used of 200,000 gives 25,
  // and 250,000 used is capped at 100.
  assignDefined(window, {
    contextWindowTokens: size > 0 ? size : undefined,
    contextUsedPercent:
      firstNumber(payload.usedPercent) ??
      (used !== undefined && size > 0 ? Math.min(100, (used / size) * 100) : undefined),
  })
}

const USAGE_FIELDS = [
  'inputTokens',
  'outputTokens',
  'cacheReadTokens',
  'cacheWriteTokens',
  'contextWindowTokens',
]

function readUsage(payload: UnknownRecord, tokens: TurnMetrics, window: TurnContextWindow): void {
  const data = recordOrEmpty(payload.data)
  // The first container that is present is used alone. Containers are not merged, but the counts
  // below can still fall back to fields of the payload itself.
  const reported = payload.usage ?? data.usage ?? payload.metrics ?? data.metrics
  // Most activities don't report token usage.
  if (reported === undefined && !USAGE_FIELDS.some(field => payload[field] !== undefined)) return
  const usage = recordOrEmpty(reported)
  // Here the payload's own field goes before the one in the usage record, the reverse of the order
  // for the counts.
  const size = firstNumber(payload.contextWindowTokens, usage.contextWindowTokens) ?? 0
  assignDefined(tokens, {
    inputTokens: firstNumber(usage.inputTokens, usage.input_tokens, payload.inputTokens),
    outputTokens: firstNumber(usage.outputTokens, usage.output_tokens, payload.outputTokens),
    cacheReadTokens: firstNumber(
      usage.cacheReadTokens,
      usage.cache_read_input_tokens,
      usage.cachedInputTokens,
      payload.cacheReadTokens,
    ),
    cacheWriteTokens: firstNumber(
      usage.cacheWriteTokens,
      usage.cache_creation_input_tokens,
      payload.cacheWriteTokens,
    ),
  })
  assignDefined(window, { contextWindowTokens: size > 0 ? size : undefined })
}

/**
 * Without `omitUndefined`, `Object.assign` would copy undefined fields too and wipe out values
 * from earlier reports.
 */
function assignDefined<Values extends object>(target: Values, source: Values): void {
  Object.assign(target, omitUndefined(source))
}

function metricsOf(tokens: TurnMetrics): { metrics?: TurnMetrics } {
  const { inputTokens, outputTokens, cacheReadTokens, cacheWriteTokens } = tokens
  const counts = [inputTokens, outputTokens, cacheReadTokens, cacheWriteTokens]
  // Counts that are all 0 or missing give no `metrics` key at all.
  if (!counts.some(count => count !== undefined && count > 0)) return {}
  const input = (inputTokens ?? 0) + (cacheReadTokens ?? 0) + (cacheWriteTokens ?? 0)
  // With 1,000 input, 3,000 cache read and no cache write tokens, this is 3,000 of 4,000, so 75.
  // It stays undefined if cache reads were not reported, which differs from a reported 0.
  const cacheHitPercent =
    cacheReadTokens !== undefined && input > 0 ? Math.round((cacheReadTokens / input) * 100) : undefined
  return {
    metrics: omitUndefined<TurnMetrics>({
      inputTokens,
      outputTokens,
      cacheReadTokens,
      cacheWriteTokens,
      cacheHitPercent,
    }),
  }
}
