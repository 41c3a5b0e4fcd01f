// Determines whether a thread is busy. The short records in the list of threads are enough for this. The result can
// change just because time passes.
import type {
  Thread,
  ThreadActivity,
  ThreadMessage,
  ThreadSession,
  ThreadTurn,
} from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import { parseIsoTime } from '../tools/payloadValues'
import { NO_ACTIVITIES } from './activityKinds'

/** How long a thread counts as busy after the user sent a message, if no turn answers it. */
const DISPATCH_GRACE_MS = 120_000

const TERMINAL_TURN_STATES: ReadonlySet<string> = new Set([
  'completed',
  'interrupted',
  'error',
  'failed',
  'cancelled',
])
const STOPPED_SESSION_STATUSES: ReadonlySet<string> = new Set(['interrupted', 'stopped', 'error'])
const ACTIVE_TURN_STATES: ReadonlySet<string> = new Set(['requested', 'running', 'starting'])

/** Whether a turn is running or about to start. Also true while the agent waits for the user. */
export function isThreadBusy(thread: Thread, now: number = Date.now()): boolean {
  const { session, latestTurn } = thread
  if (session && STOPPED_SESSION_STATUSES.has(session.status)) return false
  if (hasLatestTurnFailed(thread)) return false
  if (!isLatestTurnSettled(latestTurn, session) && isSessionRunningTurn(session)) return true
  if (latestTurn && !latestTurn.completedAt && ACTIVE_TURN_STATES.has(latestTurn.state)) return true
  return dispatchGraceExpiryAt(thread, now) !== null
}

/**
 * Returns when the thread stops being busy if no turn answers the last message. Null if the message doesn't make the
 * thread busy.
 */
export function dispatchGraceExpiryAt(thread: Thread, now: number = Date.now()): number | null {
  const { session, latestTurn } = thread
  if ((session && STOPPED_SESSION_STATUSES.has(session.status)) || latestTurn?.state === 'interrupted')
    return null
  const message = lastUserMessage(thread)
  const sentAt = userMessageTime(thread, message)
  if (sentAt === 0 || message?.startsNewTurn === false) return null
  // A fork starts with copies of the messages of its original thread. No turn will answer these copies.
  if (sentAt < parseIsoTime(thread.createdAt)) return null
  const { failures } = turnStartEvents(thread.activities ?? NO_ACTIVITIES)
  if (failures.some(({ kind, at }) => kind === 'provider.turn.start.failed' && at >= sentAt)) return null
  if (sentAt <= requestTime(latestTurn) || isAnsweredByLatestTurn(thread, message, sentAt)) return null
  const expiry = sentAt + DISPATCH_GRACE_MS
  // Ignore a time far in the future, because it comes from a phone whose clock was wrong.
  const isAhead = sentAt > now + DISPATCH_GRACE_MS
  return now < expiry && !isAhead ? expiry : null
}

/**
 * Whether the latest turn answers the last user message, although the turn seems to be older. This happens if the clock
 * of the phone that sent the message is ahead.
 */
function isAnsweredByLatestTurn(
  { latestTurn, messages = [] }: Thread,
  message: ThreadMessage | undefined,
  sentAt: number,
): boolean {
  // A message that was sent during a turn is answered by a later one.
  if (!latestTurn || message?.dispatchMode) return false
  const firstReplyIndex = messages.findIndex(({ turnId }) => turnId === latestTurn.turnId)
  // Without a reply, only the end of the turn shows whether the message was sent later.
  if (firstReplyIndex < 0) return parseIsoTime(latestTurn.completedAt) >= sentAt
  return firstReplyIndex >= messages.findLastIndex(({ role }) => role === 'user')
}

export function isSessionRunningTurn(session: ThreadSession | null | undefined): boolean {
  return session?.status === 'starting' || (session?.status === 'running' && session.activeTurnId != null)
}

function isLatestTurnSettled(
  turn: ThreadTurn | null | undefined,
  session: ThreadSession | null | undefined,
): boolean {
  if (!turn?.completedAt || !TERMINAL_TURN_STATES.has(turn.state)) return false
  const isRunningAnotherTurn = session?.activeTurnId != null && session.activeTurnId !== turn.turnId
  return session?.status !== 'running' || !isRunningAnotherTurn
}

/**
 * Whether the turn for the last message failed, or never started. The session may still report that turn as running.
 */
function hasLatestTurnFailed(thread: Thread): boolean {
  const { session, latestTurn } = thread
  const { failures, started } = turnStartEvents(thread.activities ?? NO_ACTIVITIES)
  if (failures.length === 0) return false
  const activeTurnId =
    session?.activeTurnId ??
    (latestTurn && !TERMINAL_TURN_STATES.has(latestTurn.state) ? latestTurn.turnId : undefined)
  const sentAt = lastUserMessageAt(thread)
  const expectedStartAt = Math.max(sentAt, requestTime(latestTurn))
  const failure = failures.findLast(({ turnId, at }) => {
    if (activeTurnId && turnId) return turnId === activeTurnId
    return (!turnId || !latestTurn?.turnId || turnId === latestTurn.turnId) && at >= expectedStartAt
  })
  if (!failure || sentAt > failure.at) return false
  const isOtherTurn = (turnId: string | null | undefined) =>
    !turnId || !failure.turnId || turnId !== failure.turnId
  return !started.some(({ turnId, at }) => at > failure.at && isOtherTurn(turnId))
}

/** Time of the last message from a user, or 0 if there is none. */
export const lastUserMessageAt = (thread: Thread): number => userMessageTime(thread, lastUserMessage(thread))

/**
 * Whether the full thread is as new as its record in the list of threads. It must contain the latest turn and the last
 * user message.
 */
export function isThreadUpToDate(fullThread: Thread, listedThread: Thread): boolean {
  const turnId = listedThread.latestTurn?.turnId
  const isOfTurn = (item: { turnId?: string | null }) => item.turnId === turnId
  const { messages = [], activities = NO_ACTIVITIES } = fullThread
  const hasTurn = !turnId || activities.findLast(isOfTurn) || messages.findLast(isOfTurn)
  return !!hasTurn && lastUserMessageAt(fullThread) === lastUserMessageAt(listedThread)
}

function lastUserMessage(thread: Thread): ThreadMessage | undefined {
  return thread.messages?.findLast(message => message.role === 'user')
}

function userMessageTime(thread: Thread, message: ThreadMessage | undefined): number {
  return parseIsoTime(message ? message.createdAt : thread.latestUserMessageAt)
}

function requestTime(turn: ThreadTurn | null | undefined): number {
  return parseIsoTime(turn?.requestedAt ?? turn?.startedAt)
}

interface TurnStartEvent {
  kind: string
  turnId: string | null | undefined
  at: number
}

/** Cached for each list of activities, because `isThreadBusy` runs for every streamed word. */
const turnStartEvents = memoizePerObject((activities: readonly ThreadActivity[]) => {
  const failures: TurnStartEvent[] = []
  const started: TurnStartEvent[] = []
  for (const { kind, turnId, createdAt } of activities)
    if (kind === 'turn.started') started.push({ kind, turnId, at: parseIsoTime(createdAt) })
    else if (kind === 'provider.turn.start.failed' || kind === 'turn.failed')
      failures.push({ kind, turnId, at: parseIsoTime(createdAt) })
  return { failures, started }
})
