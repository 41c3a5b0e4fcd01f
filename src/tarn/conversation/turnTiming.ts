// Measures the progress of a turn: when it last reported anything, and how long it waited for the user.
import type { ThreadActivity } from '../live/projectAndThreadRecords'
import { memoizePerObject } from '../memoizePerObject'
import { asText, parseIsoTime, recordOrEmpty } from '../tools/payloadValues'
import { QUESTION_STATUS_BY_ACTIVITY_KIND, TASK_ACTIVITY_KINDS, TOOL_ACTIVITY_KINDS } from './activityKinds'
import type { TurnGroup } from './turnGrouping'

/** Activities that start and end the time in which the agent waits for the user. */
const WAIT_STATUS_BY_ACTIVITY_KIND: ReadonlyMap<string, 'requested' | 'resolved'> = new Map([
  ...QUESTION_STATUS_BY_ACTIVITY_KIND,
  ['secret.requested', 'requested'],
  ['secret.resolved', 'resolved'],
])

export const PROGRESS_ACTIVITY_KINDS: ReadonlySet<string> = new Set([
  ...TOOL_ACTIVITY_KINDS,
  ...TASK_ACTIVITY_KINDS,
  'context-compaction',
  'model.rerouted',
  ...WAIT_STATUS_BY_ACTIVITY_KIND.keys(),
  'tarn-visual.shown',
  'visual.shown',
  'turn.started',
])

/** Returns the time of the turn's latest reply or work, or `turnStartedAt` if that is later. */
export function progressAt(group: TurnGroup, turnStartedAt: number): number {
  let latest = Math.max(turnStartedAt, group.earlierWorkReportedAt, lastActivityAt(group.activities))
  for (const { text, updatedAt } of group.assistant)
    if (text.trim()) latest = Math.max(latest, parseIsoTime(updatedAt))
  return latest
}

const lastActivityAt = memoizePerObject((activities: readonly ThreadActivity[]) =>
  activities.reduce(
    (latest, { kind, createdAt }) =>
      PROGRESS_ACTIVITY_KINDS.has(kind) ? Math.max(latest, parseIsoTime(createdAt)) : latest,
    0,
  ),
)

interface UserWait {
  /** 0 if the request is in an earlier group of the same turn. */
  from: number
  /** Undefined until the user answers. */
  to?: number
}

/** How long the agent waited for the user between `since` and `until`. Overlapping waits count once. */
export function waitedMs(activities: readonly ThreadActivity[], since: number, until: number): number {
  let waited = 0
  let countedUntil = since
  for (const { from, to: answeredAt = until } of findUserWaits(activities)) {
    const to = Math.min(answeredAt, until)
    waited += Math.max(0, to - Math.max(from, countedUntil))
    countedUntil = Math.max(countedUntil, to)
  }
  return waited
}

const findUserWaits = memoizePerObject((activities: readonly ThreadActivity[]): readonly UserWait[] => {
  const waits: UserWait[] = []
  const open = new Map<string, UserWait>()
  const knownIds = new Set<string>()
  for (const { kind, payload: value, createdAt } of activities) {
    const status = WAIT_STATUS_BY_ACTIVITY_KIND.get(kind)
    if (!status) continue
    const payload = recordOrEmpty(value)
    const requestId = asText(payload.requestId)
    if (!requestId) continue
    const wait = open.get(requestId)
    // A request for a secret that has an outcome is no longer open.
    const isOpen = kind !== 'secret.requested' || !asText(payload.outcome)
    if (status === 'resolved' && wait) {
      wait.to = parseIsoTime(createdAt)
      open.delete(requestId)
    } else if (status === 'requested' && !wait && isOpen) {
      const newWait = { from: parseIsoTime(createdAt) }
      open.set(requestId, newWait)
      waits.push(newWait)
    } else if (status === 'resolved' && !knownIds.has(requestId))
      waits.push({ from: 0, to: parseIsoTime(createdAt) })
    knownIds.add(requestId)
  }
  return waits.sort((a, b) => a.from - b.from)
})

/** True while the provider holds back the reply for a safety check. */
export const safetyHeld = memoizePerObject((activities: readonly ThreadActivity[]): boolean => {
  const last = activities.findLast(({ kind }) => kind === 'model.safety-buffering.updated')
  if (!last) return false
  const payload = recordOrEmpty(last.payload)
  const status = asText(payload.state) ?? asText(payload.status)
  return payload.active !== false && status !== 'completed' && status !== 'cleared'
})
