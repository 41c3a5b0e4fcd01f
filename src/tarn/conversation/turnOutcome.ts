// Determines why the last turn didn't finish normally, and what the user can do about it.
import type { Thread, ThreadActivity } from '../live/projectAndThreadRecords'
import { firstNonBlankText, parseIsoTime, recordOrEmpty } from '../tools/payloadValues'
import { ERROR_ACTIVITY_KINDS } from './activityKinds'
import type { TurnOutcome } from './conversationTypes'
import { lastUserMessageAt } from './threadBusyState'

const PREVIOUS_RUNTIME_NOT_STOPPED_DETAIL =
  'The previous agent process had not stopped yet, so this message was not sent.'

/** If the session hasn't started again after this time, its error applies to the new message. */
const MAX_SESSION_START_MS = 20_000

/** Matches the summary of a turn that ended because Tarn was closed on the computer. */
const APP_EXIT = /\b(?:closed|quit|exited|restarted|crashed|shut ?down)\b/i

/** Returns null if there is no problem to report. `activities` are those of the thread's last group. */
export function turnOutcome(
  thread: Thread,
  turnId: string | null,
  activities: readonly ThreadActivity[],
  now: number,
): TurnOutcome | null {
  const turn = turnId !== null && thread.latestTurn?.turnId === turnId ? thread.latestTurn : null
  const startFailure = activities.find(({ kind }) => kind === 'provider.turn.start.failed')
  const lastError = activities.findLast(({ kind }) => ERROR_ACTIVITY_KINDS.has(kind))
  const completion = activities.findLast(({ kind }) => kind === 'turn.completed')
  const isCompleted = turn?.state === 'completed'
  const isInterrupted = turn?.state === 'interrupted'
  const isFailed =
    turn?.state === 'error' ||
    turn?.state === 'failed' ||
    startFailure !== undefined ||
    (thread.session?.status === 'error' && !isCompleted && oldErrorExpiryAt(thread, now) === null) ||
    (lastError !== undefined && !isCompleted && !isInterrupted)
  if (!isFailed && !isInterrupted) return null

  const error = recordOrEmpty(lastError?.payload)
  const completed = recordOrEmpty(completion?.payload)
  const text = firstNonBlankText(
    error.message,
    error.detail,
    completed.errorMessage,
    thread.session?.lastError,
  )
  const detail = text === undefined ? {} : { detail: text }
  const limit = isFailed && findUsageLimit(activities)
  if (limit) return { state: 'limit', ...detail, ...(limit.resetsAt && { resetsAt: limit.resetsAt }) }
  if (startFailure && !isInterrupted) {
    const reason = firstNonBlankText(recordOrEmpty(startFailure.payload).detail)
    const wasSent = !reason?.includes(PREVIOUS_RUNTIME_NOT_STOPPED_DETAIL)
    return { state: wasSent ? 'start-failed' : 'not-sent', retry: 'resend', ...detail }
  }
  if (isInterrupted) {
    const abort = activities.findLast(({ kind }) => kind === 'turn.aborted')
    const byUser = abort !== undefined && !APP_EXIT.test(abort.summary)
    return { state: 'stopped', retry: 'continue', ...(byUser && { byUser }) }
  }
  if (firstNonBlankText(completed.errorInfo) === 'serverOverloaded')
    return { state: 'busy-service', retry: 'continue', ...detail }
  if (text && /\b429\b|too many requests|rate[\s\S]?limit/i.test(text)) {
    // Count from the time of the error, not from now. Otherwise, the next attempt would be postponed whenever the turn
    // is built again.
    const reportedAt =
      parseIsoTime(lastError?.createdAt) ||
      parseIsoTime(completion?.createdAt) ||
      parseIsoTime(turn?.completedAt)
    const retryAt = retryAtFrom(text, reportedAt || now)
    return { state: 'rate-limited', retry: 'continue', ...detail, ...(retryAt !== null && { retryAt }) }
  }
  const isBusy = text && /high demand|overloaded|over capacity|try again later/i.test(text)
  return { state: isBusy ? 'busy-service' : 'failed', retry: 'continue', ...detail }
}

/**
 * After the agent has failed, or crashed while it was idle, the session reports this error until the computer starts it
 * again for the next message. Returns when the error counts for that message, too. Null if it does already.
 */
export function oldErrorExpiryAt(thread: Thread, now: number): number | null {
  const { latestTurn, session } = thread
  const sentAt = lastUserMessageAt(thread)
  const isOldError =
    session?.status === 'error' &&
    latestTurn?.completedAt &&
    parseIsoTime(latestTurn.completedAt) < sentAt &&
    // The clock of the phone that sent the message may be wrong.
    Math.abs(now - sentAt) < MAX_SESSION_START_MS
  return isOldError ? sentAt + MAX_SESSION_START_MS : null
}

function findUsageLimit(activities: readonly ThreadActivity[]): { resetsAt: number } | undefined {
  for (let at = activities.length - 1; at >= 0; at--) {
    const { kind, payload: reported } = activities[at]!
    const payload = recordOrEmpty(reported)
    const data = recordOrEmpty(payload.data)
    const isLimit =
      (kind === 'account.rate-limited' && payload.status === 'rejected') ||
      (payload.errorInfo ?? data.errorInfo) === 'usageLimitExceeded'
    if (isLimit) return { resetsAt: parseIsoTime(firstNonBlankText(payload.resetsAt, data.resetsAt)) }
  }
  return undefined
}

const NUMBER = String.raw`\d+(?:\.\d+)?`
const NUMBER_WITH_UNIT = String.raw`${NUMBER}\s*(?:s|secs?|seconds?|m|mins?|minutes?|h|hrs?|hours?)`
const WAITING_TIME = String.raw`${NUMBER_WITH_UNIT}(?:\s*${NUMBER_WITH_UNIT})*`
const RETRY_AFTER = new RegExp(String.raw`retry[-\s]?after:?\s*(${WAITING_TIME}|${NUMBER})\b`, 'i')
const TRY_AGAIN_IN = new RegExp(String.raw`try again in\s*(${WAITING_TIME})\b`, 'i')

/**
 * Returns the time of the next attempt from texts such as "Retry-After: 30" and "try again in 1h30m". Returns null for
 * other texts.
 */
export function retryAtFrom(errorText: string, errorReportedAt: number): number | null {
  const [, waitingTime = ''] = RETRY_AFTER.exec(errorText) ?? TRY_AGAIN_IN.exec(errorText) ?? []
  let waitingMs = 0
  for (const [, count, unit = ''] of waitingTime.matchAll(/([\d.]+)\s*([a-z]?)/gi))
    waitingMs += Number(count) * ({ m: 60_000, h: 3_600_000 }[unit.toLowerCase()] ?? 1000)
  return Number.isFinite(waitingMs) && waitingMs > 0 ? errorReportedAt + waitingMs : null
}
