// How far a turn has come: its last sign of life, and how long it stood still for the user.
import type { ThreadActivity } from '../live/records'
import { oncePer } from '../once'
import { recordOf, textOf, timeOf } from '../tools/payload'
import { INTERACTION_KINDS, TASK_KINDS, TOOL_KINDS } from './activityKinds'
import type { TurnGroup } from './grouping'

export const PROGRESS_KINDS: ReadonlySet<string> = new Set([
  ...TOOL_KINDS,
  ...TASK_KINDS,
  'context-compaction',
  'model.rerouted',
  ...INTERACTION_KINDS.keys(),
  'secret.requested',
  'tarn-visual.shown',
  'visual.shown',
  'turn.started',
])

/** The latest word or work, at least `since`. */
export function progressAt(group: TurnGroup, since: number): number {
  let latest = Math.max(since, group.heardAt, lastWork(group.activities))
  for (const { text, updatedAt } of group.assistant)
    if (text.trim()) latest = Math.max(latest, timeOf(updatedAt))
  return latest
}

const lastWork = oncePer((activities: readonly ThreadActivity[]) =>
  activities.reduce(
    (latest, { kind, createdAt }) =>
      PROGRESS_KINDS.has(kind) ? Math.max(latest, timeOf(createdAt)) : latest,
    0,
  ),
)

interface Wait {
  from: number
  /** Absent while the user has not answered. */
  to?: number
}

/** The time until `end` in which the agent waited for the user. Waits that overlap count once. */
export function waitedMs(activities: readonly ThreadActivity[], end: number): number {
  let waited = 0
  let counted = 0
  for (const { from, to = end } of waitsIn(activities)) {
    waited += Math.max(0, to - Math.max(from, counted))
    counted = Math.max(counted, to)
  }
  return waited
}

const waitsIn = oncePer((activities: readonly ThreadActivity[]): readonly Wait[] => {
  const waits: Wait[] = []
  const open = new Map<string, Wait>()
  for (const { kind, payload, createdAt } of activities) {
    const step = INTERACTION_KINDS.get(kind)
    const requestId = step && textOf(recordOf(payload).requestId)
    if (!requestId) continue
    const wait = open.get(requestId)
    if (step === 'resolved' && wait) {
      wait.to = timeOf(createdAt)
      open.delete(requestId)
    } else if (step === 'requested' && !wait) {
      const asked = { from: timeOf(createdAt) }
      open.set(requestId, asked)
      waits.push(asked)
    }
  }
  return waits.sort((a, b) => a.from - b.from)
})

/** The provider holds the answer back while it checks it. */
export const safetyHeld = oncePer((activities: readonly ThreadActivity[]): boolean => {
  const last = activities.findLast(({ kind }) => kind === 'model.safety-buffering.updated')
  if (!last) return false
  const payload = recordOf(last.payload)
  const status = textOf(payload.state) ?? textOf(payload.status)
  return payload.active !== false && status !== 'completed' && status !== 'cleared'
})
