// Determines when a running turn counts as stalled, and describes how a turn ended.
import { createMessageFormatter, getLanguage, t } from '@/i18n'
import { sessionErrorContent } from '@/i18n/failures/sessionErrorContent'
import type { TurnOutcome, TurnOutcomeItem } from '../conversation/conversationTypes'
import { dayStamp, formatClockTime, formatElapsed } from './formatTimesAndDurations'

/** After this time without progress, the user is asked whether to keep waiting. */
export const STALL_AFTER_MS = 45_000

export interface TurnProgress {
  live: boolean
  /** The agent is waiting for the user's answer or approval. */
  waitingForPerson: boolean
  /** When this phone last noticed progress in the turn. */
  seenAt?: number
  /** When the user last chose to keep waiting. */
  keptWaitingAt?: number
}

export function stallDeadline(lastProgressAt: number, keptWaitingAt = 0): number {
  return Math.max(lastProgressAt, keptWaitingAt) + STALL_AFTER_MS
}

export function isStalled({ live, waitingForPerson, seenAt, keptWaitingAt }: TurnProgress, now = Date.now()) {
  return live && !waitingForPerson && seenAt !== undefined && now >= stallDeadline(seenAt, keptWaitingAt)
}

type StalledTurnStatus = 'none' | 'failed' | 'uncertain' | 'waiting'

/**
 * Returns what to show about a stalled turn. `deliveryStatus` is the computer's report on whether the message reached
 * the agent.
 */
export function stallView(isTurnStalled: boolean, deliveryStatus?: string | null): StalledTurnStatus {
  if (!isTurnStalled) return 'none'
  return deliveryStatus === 'failed' || deliveryStatus === 'uncertain' ? deliveryStatus : 'waiting'
}

/**
 * How a turn has ended. "uncertain" stands for a stalled turn, as long as it is unknown whether the user's message
 * arrived.
 */
export type TurnOutcomeState = TurnOutcome['state'] | 'uncertain'

const stoppedMessage = createMessageFormatter({
  plain: { en: 'Stopped', zh: '你已停止' },
  after: { en: 'You stopped after {time}', zh: '你已停止，用时 {time}' },
})

export function stoppedText(turnDurationMs?: number | null): string {
  if (!turnDurationMs || turnDurationMs < 0) return stoppedMessage(getLanguage(), 'plain')
  return stoppedMessage(getLanguage(), 'after', { time: formatElapsed(turnDurationMs) })
}

const interruptedMessage = createMessageFormatter({
  plain: { en: 'Interrupted', zh: '已中断' },
  after: { en: 'Interrupted after {time}', zh: '已中断，用时 {time}' },
})

/** Used instead of `stoppedText` if someone or something other than the user may have stopped the turn. */
export function turnInterruptedText(turnDurationMs?: number | null): string {
  if (!turnDurationMs || turnDurationMs < 0) return interruptedMessage(getLanguage(), 'plain')
  return interruptedMessage(getLanguage(), 'after', { time: formatElapsed(turnDurationMs) })
}

interface TurnOutcomeTimes {
  retryAt?: number
  now: number
  elapsedMs?: number
}

export function outcomeText(turnOutcome: TurnOutcomeState, { retryAt, now, elapsedMs }: TurnOutcomeTimes) {
  switch (turnOutcome) {
    case 'rate-limited': {
      if (retryAt === undefined || retryAt <= now)
        return t('The service is limiting requests. Try again soon.')
      return t('Try again in about {n} minutes.', { n: Math.ceil((retryAt - now) / 60_000) })
    }
    case 'stopped':
      return stoppedText(elapsedMs)
    case 'start-failed':
      return t("Tarn couldn't start on this. Your message is kept.")
    case 'not-sent':
      return t(
        "The previous agent process hadn't stopped yet, so this message wasn't sent. You can send it again.",
      )
    case 'busy-service':
      return t('The service is busy right now.')
    case 'uncertain':
      return t("Tarn can't tell whether your message reached the agent.")
    default:
      return t("Tarn couldn't finish this reply.")
  }
}

/**
 * Explains in one sentence how a turn ended. If `detail` contains an error with a known cause, the sentence is about
 * this cause.
 */
export function errorOutcomeSentence(
  { state, retryAt, detail }: Pick<TurnOutcomeItem, 'state' | 'retryAt' | 'detail'>,
  now: number,
): string {
  if (state === 'failed' && detail?.trim()) {
    const { message } = sessionErrorContent(detail)
    if (message !== t('Something went wrong on your computer.')) return message
  }
  return outcomeText(state, { retryAt, now })
}

export function retryLabel(turnOutcome: TurnOutcomeState): string {
  if (turnOutcome === 'stopped') return t('Continue')
  return turnOutcome === 'not-sent' ? t('Send again') : t('Retry')
}

/** Says when work can continue after a usage limit. */
export function limitText(usageLimitResetsAt: number | null | undefined, now: number): string {
  if (usageLimitResetsAt == null || !Number.isFinite(usageLimitResetsAt)) return t('Try again later.')
  if (usageLimitResetsAt <= now) return t('You can continue now.')
  const [day, time] = dayStamp(usageLimitResetsAt, now)
  if (day === t('Today'))
    return t('Tarn can continue at {time}.', { time: formatClockTime(usageLimitResetsAt) })
  return t('Tarn can continue {day} at {time}.', { day, time })
}
