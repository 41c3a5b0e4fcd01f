// Whether a thread is working. It must answer for the shell's short records too, which have neither messages
// nor activities, and it may change by the clock alone.
import type { Thread, ThreadActivity, ThreadMessage, ThreadSession, ThreadTurn } from '../live/records'
import { memoizePerObject } from '../memoizePerObject'
import { parseIsoTime } from '../tools/payloadValues'
import { NO_ACTIVITIES } from './activityKinds'

/** How long a message counts as work in progress before a turn answers it. */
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

export function isThreadBusy(thread: Thread, now: number = Date.now()): boolean {
  const { session, latestTurn } = thread
  if (session && STOPPED_SESSION_STATUSES.has(session.status)) return false
  if (hasFailedToStart(thread)) return false
  if (!isLatestTurnSettled(latestTurn, session) && isSessionRunningTurn(session)) return true
  if (latestTurn && !latestTurn.completedAt && ACTIVE_TURN_STATES.has(latestTurn.state)) return true
  return dispatchGraceExpiryAt(thread, now) !== null
}

/** When a message just sent stops counting as work, as long as nothing has answered it yet. */
export function dispatchGraceExpiryAt(thread: Thread, now: number = Date.now()): number | null {
  const { session, latestTurn } = thread
  if ((session && STOPPED_SESSION_STATUSES.has(session.status)) || latestTurn?.state === 'interrupted')
    return null
  const message = lastUserMessage(thread)
  const sentAt = userMessageTime(thread, message)
  if (sentAt === 0 || message?.startsNewTurn === false) return null
  // A fork takes its messages along. Nobody answers them there.
  if (sentAt < parseIsoTime(thread.createdAt)) return null
  if (!message && latestTurn && parseIsoTime(latestTurn.completedAt) >= sentAt) return null
  const { failures } = turnStartEvents(thread.activities ?? NO_ACTIVITIES)
  if (failures.some(({ kind, at }) => kind === 'provider.turn.start.failed' && at >= sentAt)) return null
  if (sentAt <= requestTime(latestTurn)) return null
  const expiry = sentAt + DISPATCH_GRACE_MS
  // A time far ahead is that of a clock that was wrong.
  const isAhead = sentAt > now + DISPATCH_GRACE_MS
  return now < expiry && !isAhead ? expiry : null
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

/** The turn that should answer the last message did not begin, whatever the session still reports. */
function hasFailedToStart(thread: Thread): boolean {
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

/** When a person wrote in it last; 0 when nobody did. */
export const lastUserMessageAt = (thread: Thread): number => userMessageTime(thread, lastUserMessage(thread))

/** Neither people nor agents have begun anything in it that its full record doesn't have. */
export function includesLatestTurn(fullThread: Thread, listedThread: Thread): boolean {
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

interface TurnStart {
  kind: string
  turnId: string | null | undefined
  at: number
}

/** Looked for once in each list: the rule is asked again with every word that streams. */
const turnStartEvents = memoizePerObject((activities: readonly ThreadActivity[]) => {
  const failures: TurnStart[] = []
  const started: TurnStart[] = []
  for (const { kind, turnId, createdAt } of activities)
    if (kind === 'turn.started') started.push({ kind, turnId, at: parseIsoTime(createdAt) })
    else if (kind === 'provider.turn.start.failed' || kind === 'turn.failed')
      failures.push({ kind, turnId, at: parseIsoTime(createdAt) })
  return { failures, started }
})
