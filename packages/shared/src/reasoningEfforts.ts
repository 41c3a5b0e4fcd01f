// How much reasoning a model does before it responds, from none to the maximum.
export const TARN_REASONING_EFFORTS = ['none', 'minimal', 'low', 'medium', 'high', 'xhigh', 'max'] as const
/**
 * Derived from the list, so a new effort there also requires a description below before the code
 * compiles.
 */
export type ReasoningEffort = (typeof TARN_REASONING_EFFORTS)[number]

export const REASONING_EFFORT_DESCRIPTIONS: Readonly<Record<ReasoningEffort, string>> = {
  none: 'No extended thinking',
  minimal: 'Fastest responses with minimal reasoning',
  low: 'Fast responses with lighter reasoning',
  medium: 'Balances speed and reasoning depth for everyday tasks',
  high: 'Greater reasoning depth for complex problems',
  xhigh: 'Extra high reasoning depth for complex problems',
  max: 'Maximum reasoning depth for the hardest problems',
}

/**
 * Compares strictly, so `High`, null and numbers are refused.
 */
export function isTarnReasoningEffort(value: unknown): value is ReasoningEffort {
  return TARN_REASONING_EFFORTS.some(effort => effort === value)
}

/**
 * Ranks run from 0 for `none` to 6 for `max`, so the list must stay sorted from least to most
 * reasoning.
 */
export function effortRank(effort: ReasoningEffort): number {
  return TARN_REASONING_EFFORTS.indexOf(effort)
}
