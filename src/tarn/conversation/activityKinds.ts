// Kinds of thread activities that several modules of this folder use.
import type { ThreadActivity } from '../live/projectAndThreadRecords'

export const ERROR_ACTIVITY_KINDS: ReadonlySet<string> = new Set([
  'runtime.error',
  'provider.turn.start.failed',
  'turn.failed',
])
export const TOOL_ACTIVITY_KINDS: ReadonlySet<string> = new Set([
  'tool.started',
  'tool.updated',
  'tool.completed',
])
export const TASK_ACTIVITY_KINDS: ReadonlySet<string> = new Set([
  'task.started',
  'task.progress',
  'task.updated',
  'task.completed',
])
/** Activities that ask the user a question or for an approval, and those that report that this is resolved. */
export const QUESTION_STATUS_BY_ACTIVITY_KIND: ReadonlyMap<string, 'requested' | 'resolved'> = new Map([
  ['approval.requested', 'requested'],
  ['approval.resolved', 'resolved'],
  ['user-input.requested', 'requested'],
  ['user-input.resolved', 'resolved'],
])

export const NO_ACTIVITIES: readonly ThreadActivity[] = Object.freeze([])
