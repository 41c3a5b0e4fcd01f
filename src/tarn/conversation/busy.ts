// Whether a thread is working. It must answer for the shell's short records too, which have neither messages
// nor activities, and it may change by the clock alone.
import type { Thread, ThreadActivity, ThreadMessage, ThreadSession, ThreadTurn } from '../live/records'
import { oncePer } from '../once'
import { timeOf } from '../tools/payload'
import { NO_ACTIVITIES } from './activityKinds'

/** How long a message counts as work in progress before a turn answers it. */
const DISPATCH_GRACE_MS = 120_000

const TERMINAL_TURNS: ReadonlySet<string> = new Set([
  'completed',
  'interrupted',
  'error',
  'failed',
  'cancelled',
])
const STOPPED_SESSIONS: ReadonlySet<string> = new Set(['interrupted', 'stopped', 'error'])
const BEGUN_TURNS: ReadonlySet<string> = new Set(['requested', 'running', 'starting'])

export function isThreadBusy(thread: Thread, now: number = Date.now()): boolean {
  const { session, latestTurn } = thread
  if (session && STOPPED_SESSIONS.has(session.status)) return false
  if (hasFailedToStart(thread)) return false
  if (!isLatestTurnSettled(latestTurn, session) && isSessionRunningTurn(session)) return true
  if (latestTurn && !latestTurn.completedAt && BEGUN_TURNS.has(latestTurn.state)) return true
  return dispatchGraceExpiryAt(thread, now) !== null
}

/** When a message just sent stops counting as work, as long as nothing has answered it yet. */
export function dispatchGraceExpiryAt(thread: Thread, now: number = Date.now()): number | null {
  const { session, latestTurn } = thread
  if ((session && STOPPED_SESSIONS.has(session.status)) || latestTurn?.state === 'interrupted') return null
  const message = lastUserMessage(thread)
  const sentAt = lastUserTime(thread, message)
  if (sentAt === 0 || message?.startsNewTurn === false) return null
  // A fork takes its messages along. Nobody answers them there.
  if (sentAt < timeOf(thread.createdAt)) return null
  if (!message && latestTurn && timeOf(latestTurn.completedAt) >= sentAt) return null
  const { failures } = turnStarts(thread.activities ?? NO_ACTIVITIES)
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
  if (!turn?.completedAt || !TERMINAL_TURNS.has(turn.state)) return false
  const runsAnother = session?.activeTurnId != null && session.activeTurnId !== turn.turnId
  return session?.status !== 'running' || !runsAnother
}

/** The turn that should answer the last message did not begin, whatever the session still reports. */
function hasFailedToStart(thread: Thread): boolean {
  const { session, latestTurn } = thread
  const { failures, started } = turnStarts(thread.activities ?? NO_ACTIVITIES)
  if (failures.length === 0) return false
  const activeTurnId =
    session?.activeTurnId ??
    (latestTurn && !TERMINAL_TURNS.has(latestTurn.state) ? latestTurn.turnId : undefined)
  const sentAt = lastSaidAt(thread)
  const since = Math.max(sentAt, requestTime(latestTurn))
  const failure = failures.findLast(({ turnId, at }) => {
    if (activeTurnId && turnId) return turnId === activeTurnId
    return (!turnId || !latestTurn?.turnId || turnId === latestTurn.turnId) && at >= since
  })
  if (!failure || sentAt > failure.at) return false
  const isOther = (turnId: string | null | undefined) =>
    !turnId || !failure.turnId || turnId !== failure.turnId
  return !started.some(({ turnId, at }) => at > failure.at && isOther(turnId))
}

/** When a person wrote in it last; 0 when nobody did. */
export const lastSaidAt = (thread: Thread): number => lastUserTime(thread, lastUserMessage(thread))

/** Neither people nor agents have begun anything in it that its full record doesn't have. */
export function endsAlike(inFull: Thread, listed: Thread): boolean {
  const turnId = listed.latestTurn?.turnId
  const isOfTurn = (item: { turnId?: string | null }) => item.turnId === turnId
  const { messages = [], activities = NO_ACTIVITIES } = inFull
  const hasTurn = !turnId || activities.findLast(isOfTurn) || messages.findLast(isOfTurn)
  return !!hasTurn && lastSaidAt(inFull) === lastSaidAt(listed)
}

function lastUserMessage(thread: Thread): ThreadMessage | undefined {
  return thread.messages?.findLast(message => message.role === 'user')
}

function lastUserTime(thread: Thread, message: ThreadMessage | undefined): number {
  return timeOf(message ? message.createdAt : thread.latestUserMessageAt)
}

function requestTime(turn: ThreadTurn | null | undefined): number {
  return timeOf(turn?.requestedAt ?? turn?.startedAt)
}

interface TurnStart {
  kind: string
  turnId: string | null | undefined
  at: number
}

/** Looked for once in each list: the rule is asked again with every word that streams. */
const turnStarts = oncePer((activities: readonly ThreadActivity[]) => {
  const failures: TurnStart[] = []
  const started: TurnStart[] = []
  for (const { kind, turnId, createdAt } of activities)
    if (kind === 'turn.started') started.push({ kind, turnId, at: timeOf(createdAt) })
    else if (kind === 'provider.turn.start.failed' || kind === 'turn.failed')
      failures.push({ kind, turnId, at: timeOf(createdAt) })
  return { failures, started }
})
