// Texts and meters for the usage screens.
import { createMessageFormatter, getLanguage, t } from '@/i18n'
import type { UsageCard, UsageRow } from '@/tarn/usage/accountUsageRows'
import { usageWindowWords } from '@/tarn/usage/usageLimitTimeWindows'
import { clampUsagePercent } from '@/tarn/usage/usagePercent'
import type { UsageDetailLine, UsageMeter } from './UsageMeterCard'

const MESSAGES = {
  usage: { en: 'Usage', zh: '用量' },
  context: { en: 'Context', zh: '上下文' },
  warning: { en: 'Notice: approaching usage limit.', zh: '注意：当前用量即将耗尽。' },
  reset: { en: 'Reset', zh: '重置时间' },
  account: { en: 'Account', zh: '来源' },
  resets: { en: 'Quota resets', zh: '限额重置' },
  noResets: { en: 'No resets', zh: '暂无重置' },
} as const
const formatUsageLabel = createMessageFormatter(MESSAGES)

export const translateUsageLabel = (key: keyof typeof MESSAGES) => formatUsageLabel(getLanguage(), key)

const HIGH_USAGE_PERCENT = 90

/** Returns null unless a limit is almost used up. */
export function highUsageWarning(cards: readonly UsageCard[], contextMeter?: UsageMeter): string | null {
  const used = cards.flatMap(({ rows }) => rows.map(({ usedPercent }) => usedPercent))
  if (contextMeter) used.push(contextMeter.usedPercent)
  return used.some(percent => clampUsagePercent(percent) >= HIGH_USAGE_PERCENT)
    ? translateUsageLabel('warning')
    : null
}

export function usageResetTimeLines(cards: readonly UsageCard[]): UsageDetailLine[] {
  return cards.flatMap(card => {
    // If a provider has several accounts, add the name of the plan, so that the user can tell them apart.
    const isOnlyAccount = cards.every(other => other === card || other.provider !== card.provider)
    const account = isOnlyAccount ? card.provider : providerWithPlan(card)
    return card.rows.flatMap(({ label, reset }) =>
      reset === null ? [] : { label: `${account} · ${usageWindowWords(label)}`, value: reset },
    )
  })
}

const providerWithPlan = ({ provider, plan }: UsageCard) => (plan ? `${provider} · ${plan}` : provider)

/**
 * Returns the name of the provider and its plan. If there is only one card, and all of its limits are weekly, returns
 * "Weekly limit".
 */
export function usageCardTitle(card: UsageCard, isOnlyCard: boolean): string {
  const { rows } = card
  const isWeekly = rows.length > 0 && rows.every(({ label }) => label === 'Weekly')
  return isOnlyCard && isWeekly ? t('Weekly limit') : providerWithPlan(card)
}

export function toUsageMeter(card: UsageCard, { id, label, usedPercent, tone, reset }: UsageRow): UsageMeter {
  return {
    id: `${card.id}-${id}`,
    label: usageWindowWords(label),
    usedPercent,
    tone,
    ...(reset !== null && { subtitle: reset }),
    detailLines: [
      ...(reset !== null ? [{ label: translateUsageLabel('reset'), value: reset }] : []),
      { label: translateUsageLabel('account'), value: providerWithPlan(card) },
    ],
  }
}

/** Returns the latest data of an opened meter, so that its details stay up to date. */
export function findUpdatedMeter(openedMeter: UsageMeter, latestCards: readonly UsageCard[]): UsageMeter {
  const meters = latestCards.flatMap(card => card.rows.map(row => toUsageMeter(card, row)))
  return meters.find(({ id }) => id === openedMeter.id) ?? openedMeter
}
