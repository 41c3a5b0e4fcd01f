// What the usage views say about the accounts of a computer.
import { getLanguage, messagesFrom, t } from '@/i18n'
import { clampUsagePercent } from '@/tarn/usage/usagePercent'
import type { UsageCard, UsageRow } from '@/tarn/usage/usageRows'
import { usageWindowWords } from '@/tarn/usage/usageWindows'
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
const say = messagesFrom(MESSAGES)

export const translateUsageLabel = (key: keyof typeof MESSAGES) => say(getLanguage(), key)

const HIGH_USAGE_PERCENT = 90

/** Null while every limit has room. */
export function highUsageWarning(cards: readonly UsageCard[], contextMeter?: UsageMeter): string | null {
  const used = cards.flatMap(({ rows }) => rows.map(({ usedPercent }) => usedPercent))
  if (contextMeter) used.push(contextMeter.usedPercent)
  return used.some(percent => clampUsagePercent(percent) >= HIGH_USAGE_PERCENT)
    ? translateUsageLabel('warning')
    : null
}

export function listUsageResetTimes(cards: readonly UsageCard[]): UsageDetailLine[] {
  return cards.flatMap(card => {
    // Two accounts of one provider are told apart by their plans.
    const isOnly = cards.every(other => other === card || other.provider !== card.provider)
    const account = isOnly ? card.provider : withPlan(card)
    return card.rows.flatMap(({ label, reset }) =>
      reset === null ? [] : { label: `${account} · ${usageWindowWords(label)}`, value: reset },
    )
  })
}

const withPlan = ({ provider, plan }: UsageCard) => (plan ? `${provider} · ${plan}` : provider)

/** A single weekly limit needs no name of who sets it. */
export function usageCardTitle(card: UsageCard, isOnlyCard: boolean): string {
  const { rows } = card
  const isWeekly = rows.length > 0 && rows.every(({ label }) => label === 'Weekly')
  return isOnlyCard && isWeekly ? t('Weekly limit') : withPlan(card)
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
      { label: translateUsageLabel('account'), value: withPlan(card) },
    ],
  }
}

/** A limit that was opened goes on counting down, and follows what is read anew. */
export function findUpdatedMeter(openedMeter: UsageMeter, latestCards: readonly UsageCard[]): UsageMeter {
  const meters = latestCards.flatMap(card => card.rows.map(row => toUsageMeter(card, row)))
  return meters.find(({ id }) => id === openedMeter.id) ?? openedMeter
}
