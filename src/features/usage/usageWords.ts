// What the usage views say about the accounts of a computer.
import { getLanguage, messagesFrom, t } from '@/i18n'
import { clampUsagePercent } from '@/tarn/usage/percent'
import type { UsageCard, UsageRow } from '@/tarn/usage/usageRows'
import { usageWindowWords } from '@/tarn/usage/windows'
import type { CardLine, UsageMeter } from './UsageMeterCard'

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

export const usageWords = (text: keyof typeof MESSAGES) => say(getLanguage(), text)

const ALMOST_USED_UP = 90

/** Null while every limit has room. */
export function highUseWarning(cards: readonly UsageCard[], context?: UsageMeter): string | null {
  const used = cards.flatMap(({ rows }) => rows.map(({ usedPercent }) => usedPercent))
  if (context) used.push(context.usedPercent)
  return used.some(percent => clampUsagePercent(percent) >= ALMOST_USED_UP) ? usageWords('warning') : null
}

export function resetLines(cards: readonly UsageCard[]): CardLine[] {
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
export function cardTitle(card: UsageCard, isOnly: boolean): string {
  const { rows } = card
  const isWeekly = rows.length > 0 && rows.every(({ label }) => label === 'Weekly')
  return isOnly && isWeekly ? t('Weekly limit') : withPlan(card)
}

export function meterOf(card: UsageCard, { id, label, usedPercent, tone, reset }: UsageRow): UsageMeter {
  return {
    id: `${card.id}-${id}`,
    label: usageWindowWords(label),
    usedPercent,
    tone,
    ...(reset !== null && { subtitle: reset }),
    detailLines: [
      ...(reset !== null ? [{ label: usageWords('reset'), value: reset }] : []),
      { label: usageWords('account'), value: withPlan(card) },
    ],
  }
}

/** A limit that was opened goes on counting down, and follows what is read anew. */
export function meterNow(opened: UsageMeter, cards: readonly UsageCard[]): UsageMeter {
  const meters = cards.flatMap(card => card.rows.map(row => meterOf(card, row)))
  return meters.find(({ id }) => id === opened.id) ?? opened
}
