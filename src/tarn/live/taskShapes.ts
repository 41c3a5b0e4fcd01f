// Validates the desktop's automations and to-dos.
import type {
  AutomationPredicate,
  AutomationRun,
  AutomationTask,
  PredicateValue,
  RunResult,
  TaskSchedule,
  TaskWatch,
} from '@tarn/shared/automations/task'
import type { Todo } from '@tarn/shared/automations/todo'
import {
  either,
  flag,
  INVALID,
  id,
  list,
  lossless,
  nullable,
  number,
  oneOf,
  optional,
  or,
  record,
  type ShapeValidator,
  type ShapeValue,
  text,
  variant,
} from '../shapes/shapes'
import { modelSelectionShape } from './projectAndThreadShapes'

/**
 * Only `type` is required, and as free text: a kind not known here still gets through, and
 * `taskState` shows it as 'on' or 'paused' like anything but 'once'. Which of the other fields
 * belong to which kind is not checked.
 */
const scheduleShape = lossless(
  record<TaskSchedule>({
    type: text,
    runAt: optional(text),
    everySeconds: optional(number),
    timeOfDay: optional(text),
    dayOfWeek: optional(number),
    expression: optional(text),
    timezone: optional(text),
  }),
)

/**
 * The key picks the shape and `oneOf` inside names it again, so both must be changed together. A
 * `pullRequest` may come as 12 or as "12".
 */
const watchSourceShape = variant('type', {
  folder: record({ type: oneOf('folder'), path: text }),
  web: record({ type: oneOf('web'), url: text, format: optional(text) }),
  github: record({
    type: oneOf('github'),
    repository: text,
    pullRequest: nullable(either(text, number)),
    ciBranch: nullable(text),
  }),
  tarn: record({ type: oneOf('tarn'), event: text, threadId: nullable(text) }),
  'mcp-tool': record({ type: oneOf('mcp-tool'), connectorId: text, tool: text, description: nullable(text) }),
  'project-events': record({ type: oneOf('project-events') }),
  'project-event': record({ type: oneOf('project-event') }),
})

/**
 * `typeof null` is 'object', so null needs its own test. Undefined, objects and lists are
 * `INVALID`.
 */
const scalarShape: ShapeValidator<PredicateValue> = value =>
  value === null || ['string', 'number', 'boolean'].includes(typeof value)
    ? (value as PredicateValue)
    : INVALID

/**
 * `value` may be 5, null or a list such as ["a", null], but no list within a list. The helper
 * below can be used here only because function declarations are hoisted; as a `const` it would
 * throw when the module loads.
 */
const predicateShape = record<AutomationPredicate>({
  field: text,
  op: text,
  value: optionalKeepingNull(either(scalarShape, list(scalarShape))),
})

/** An optional field in which null is a valid value. In other optional fields, null means that the field is missing. */
function optionalKeepingNull<Value>(shape: ShapeValidator<Value>): ShapeValidator<Value | undefined> {
  // Only undefined skips the shape. Null goes on to it, so a comparison with null stays distinct
  // from a predicate without a value.
  return value => (value === undefined ? value : shape(value))
}

/**
 * For `crossed`, each limit is optional by itself, so a rule may arrive with one, both or neither.
 * `to` takes null as a state to reach, but not undefined.
 */
const stateRuleShape = variant('op', {
  latest: record({ op: oneOf('latest') }),
  new_items: record({ op: oneOf('new_items'), keyField: optional(text) }),
  diff: record({ op: oneOf('diff'), watch: optional(list(text)) }),
  crossed: record({
    op: oneOf('crossed'),
    field: text,
    below: optional(number),
    above: optional(number),
    rearmAt: optional(number),
    forTicks: optional(number),
  }),
  transition: record({ op: oneOf('transition'), field: text, to: scalarShape }),
  stale: record({ op: oneOf('stale'), timeField: text, olderThan: text }),
})

/**
 * `mode` and `sources` have fallbacks, so code that reads a watch can go through `sources` without
 * a null check. `state` and `eventFilter` can be null and need one.
 */
const watchShape = lossless(
  record<TaskWatch>({
    mode: or(text, 'on-change'),
    sources: or(list(watchSourceShape), []),
    state: nullable(stateRuleShape),
    eventFilter: nullable(
      record({
        filter: nullable(list(predicateShape)),
        classify: nullable(record({ fire: text, minConfidence: optional(number) })),
      }),
    ),
  }),
)

/**
 * The fallbacks lean to the cautious side: without `enabled` a task counts as off, so `taskState`
 * gives 'paused', or 'done' for one that runs once. `id`, `projectId`, `schedule` and
 * `modelSelection` have no fallback here.
 */
export const automationTaskShape = record<AutomationTask>({
  id,
  projectId: id,
  name: or(text, ''),
  prompt: or(text, ''),
  schedule: scheduleShape,
  watch: nullable(watchShape),
  enabled: or(flag, false),
  disabledReason: nullable(text),
  runtimeMode: or(text, 'approval-required'),
  worktreeMode: or(text, 'auto'),
  acknowledgedRisks: or(list(text), []),
  modelSelection: modelSelectionShape,
  nextRunAt: nullable(text),
  proposalState: nullable(text),
  managedByProject: optional(flag),
  archivedAt: nullable(text),
  createdAt: or(text, ''),
  updatedAt: optional(text),
  targetThreadId: nullable(text),
  sourceThreadId: nullable(text),
  iterationCount: optional(number),
  maxIterations: nullable(number),
  consecutiveFailureCount: optional(number),
})

/**
 * This `archivedAt` is that of the result, not of the task: `runsByTask` leaves out runs that have
 * it. Without `unread` a run counts as read, since `isRunUnread` asks for exactly true.
 */
const resultShape = record<RunResult>({
  unread: optional(flag),
  archivedAt: nullable(text),
  outcome: nullable(text),
  severity: nullable(text),
  summary: nullable(text),
  title: nullable(text),
})

/**
 * `automationId` ties a run to its task, for grouping and for removal along with it. `status` is
 * free text, and one that `ACTIVE_STATUSES` lacks counts as not active.
 */
export const automationRunShape = record<AutomationRun>({
  id,
  automationId: id,
  status: text,
  trigger: or(record({ type: text }), { type: '' }),
  threadId: nullable(text),
  projectId: or(text, ''),
  error: nullable(text),
  result: nullable(resultShape),
  startedAt: nullable(text),
  scheduledFor: nullable(text),
  createdAt: or(text, ''),
})

/** The response of "automation.list". A response without lists must not be mistaken for empty lists. */
export const automationListResponseShape = record({
  definitions: list(automationTaskShape),
  runs: list(automationRunShape),
})

/** One item of "automation.subscribe". */
export const taskEventShape = variant('type', {
  snapshot: record({
    type: oneOf('snapshot'),
    definitions: list(automationTaskShape),
    runs: list(automationRunShape),
  }),
  'definition-upserted': record({ type: oneOf('definition-upserted'), definition: automationTaskShape }),
  'definition-deleted': record({ type: oneOf('definition-deleted'), automationId: id }),
  'run-upserted': record({ type: oneOf('run-upserted'), run: automationRunShape }),
})
/**
 * Derived from the shape, so a kind added there widens this union. `applyTaskEvent` ignores it
 * through its default branch until it gets a case.
 */
export type TaskEvent = ShapeValue<typeof taskEventShape>

export const todoShape = record<Todo>({
  id,
  title: or(text, ''),
  projectId: nullable(text),
  priority: or(text, 'none'),
  dueDate: nullable(text),
  threadId: nullable(text),
  completedAt: nullable(text),
  createdAt: or(text, ''),
})

export const todoListResponseShape = record({ todos: list(todoShape) })

/** One item of "todo.subscribe". */
export const todoEventShape = variant('type', {
  snapshot: record({ type: oneOf('snapshot'), todos: list(todoShape) }),
  'todo-upserted': record({ type: oneOf('todo-upserted'), todo: todoShape }),
  'todo-deleted': record({ type: oneOf('todo-deleted'), todoId: id }),
})
/**
 * An upsert carries the whole to-do, a deletion only its id.
 */
export type TodoEvent = ShapeValue<typeof todoEventShape>
