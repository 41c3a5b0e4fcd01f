// The computer's automations and their runs: which of them are listed, and what state they are in.
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import type { Clock } from '../clock'
import { query } from '../link/validatedRequests'
import { memoizePerObject } from '../memoizePerObject'
import { sameItems } from '../reuseUnchangedItems'
import { structuralEqual } from '../structuralEqual'
import { parseIsoTime } from '../tools/payloadValues'
import { LiveState } from './liveState'
import type { StreamingLink } from './openThread'
import type { SyncStatusTracker } from './syncStatusTracker'
import { automationListResponseShape, type TaskEvent, taskEventShape } from './taskShapes'

export interface TaskSnapshot {
  readonly tasks: AutomationTask[]
  readonly runs: AutomationRun[]
}

/** The project and the chats of one Tarnbot. */
export interface TarnbotScope {
  projectId: string
  coordinatorThreadId?: string | null
  memberThreadIds?: string[]
}

export const EMPTY_TASKS: TaskSnapshot = { tasks: [], runs: [] }

export type LiveTaskStore = LiveState<TaskSnapshot, TaskEvent>

export const createLiveTaskStore = (
  link: StreamingLink,
  clock: Clock,
  sync: SyncStatusTracker,
): LiveTaskStore =>
  new LiveState<TaskSnapshot, TaskEvent>(link, clock, sync, {
    stream: 'automation.subscribe',
    eventShape: taskEventShape,
    initialState: EMPTY_TASKS,
    apply: applyTaskEvent,
    isSnapshot: ({ type }) => type === 'snapshot',
    readAll: async (streamingLink, options) => ({
      type: 'snapshot',
      ...(await query(streamingLink, 'automation.list', {}, automationListResponseShape, options)),
    }),
  })

// ---- Changes

/** Returns the same snapshot if the event changes nothing. */
export function applyTaskEvent(snapshot: TaskSnapshot, event: TaskEvent): TaskSnapshot {
  const { tasks, runs } = snapshot
  switch (event.type) {
    case 'snapshot':
      return updatedSnapshot(snapshot, sameItems(tasks, event.definitions), sameItems(runs, event.runs))
    case 'definition-upserted':
      return updatedSnapshot(snapshot, replaceOrAppendItem(tasks, event.definition), runs)
    case 'definition-deleted': {
      const { automationId } = event
      return updatedSnapshot(
        snapshot,
        withoutMatchingItems(tasks, ({ id }) => id === automationId),
        withoutMatchingItems(runs, run => run.automationId === automationId),
      )
    }
    case 'run-upserted':
      return updatedSnapshot(snapshot, tasks, replaceOrAppendItem(runs, event.run))
    default:
      return snapshot
  }
}

const updatedSnapshot = (before: TaskSnapshot, tasks: AutomationTask[], runs: AutomationRun[]) =>
  before.tasks === tasks && before.runs === runs ? before : { tasks, runs }

/** Replaces the item with the same id, or adds a new one at the end. Returns the same list if nothing has changed. */
export function replaceOrAppendItem<Item extends { id: string }>(items: Item[], item: Item): Item[] {
  const index = items.findIndex(({ id }) => id === item.id)
  if (index < 0) return [...items, item]
  return structuralEqual(items[index], item) ? items : items.with(index, item)
}

export function withoutMatchingItems<Item>(items: Item[], isMatch: (item: Item) => boolean): Item[] {
  return items.some(isMatch) ? items.filter(item => !isMatch(item)) : items
}

// ---- Which tasks are listed

/**
 * Whether the desktop itself manages the task for a project. Decided only by fields that the desktop sets, because
 * users choose the name and the prompt of their own tasks.
 */
export function isSystemProjectEventAutomation(task: AutomationTask): boolean {
  const { managedByProject, schedule, watch } = task
  return (
    managedByProject === true ||
    schedule.type === 'project-event' ||
    watch?.sources.some(({ type }) => type === 'project-events' || type === 'project-event') === true
  )
}

/**
 * The tasks in a Tarnbot's project, and those that started in one of its chats or report to one. Manual tasks are
 * included, because users may have created them in this list.
 */
export function tarnbotAutomations(tasks: readonly AutomationTask[], scope: TarnbotScope): AutomationTask[] {
  const threads = new Set([scope.coordinatorThreadId, ...(scope.memberThreadIds ?? [])])
  const isOwn = (threadId: string | null | undefined) => threadId != null && threads.has(threadId)
  return tasks.filter(
    ({ archivedAt, projectId, targetThreadId, sourceThreadId, schedule }) =>
      !archivedAt &&
      (projectId === scope.projectId || isOwn(targetThreadId) || isOwn(sourceThreadId)) &&
      schedule.type !== 'project-event',
  )
}

const creationTime = memoizePerObject(({ createdAt }: { createdAt: string }) => parseIsoTime(createdAt))
const newestFirst = (a: { createdAt: string }, b: { createdAt: string }) => creationTime(b) - creationTime(a)

export function listedTasks({ tasks }: Pick<TaskSnapshot, 'tasks'>, scope?: TarnbotScope): AutomationTask[] {
  const listed = tasks.filter(task => {
    // Hide declined suggestions, unless they were switched on later. Users must be able to see everything that runs.
    const isDeclined = task.proposalState === 'dismissed' && !task.enabled
    return !task.archivedAt && !isDeclined && !isSystemProjectEventAutomation(task)
  })
  return (scope ? tarnbotAutomations(listed, scope) : listed).sort(newestFirst)
}

// ---- Runs

export const isRunUnread = ({ result }: AutomationRun) => result?.unread === true && !result.archivedAt

const ACTIVE_STATUSES = ['pending', 'claimed', 'running', 'waiting-for-approval']
export const isRunActive = ({ status }: Pick<AutomationRun, 'status'>) => ACTIVE_STATUSES.includes(status)

interface TaskRuns {
  /** Without archived runs. */
  runs: AutomationRun[]
  latest: AutomationRun | undefined
  unreadCount: number
}

/** Lists need the runs of every task, so all runs are grouped once after each change. */
const runsByTask = memoizePerObject((runs: readonly AutomationRun[]): ReadonlyMap<string, TaskRuns> => {
  const byTask = new Map<string, TaskRuns>()
  for (const run of runs) {
    if (run.result?.archivedAt) continue
    const taskRuns = byTask.get(run.automationId) ?? { runs: [], latest: undefined, unreadCount: 0 }
    byTask.set(run.automationId, taskRuns)
    taskRuns.runs.push(run)
    if (isRunUnread(run)) taskRuns.unreadCount++
    if (!taskRuns.latest || creationTime(run) > creationTime(taskRuns.latest)) taskRuns.latest = run
  }
  return byTask
})

type Runs = Pick<TaskSnapshot, 'runs'>

/** Newest first. */
export const runsOf = ({ runs }: Runs, taskId: string): AutomationRun[] =>
  [...(runsByTask(runs).get(taskId)?.runs ?? [])].sort(newestFirst)

/** The run that the user can stop. Includes archived runs, because hiding a run doesn't stop it. */
export const activeRun = ({ runs }: Runs, taskId: string): AutomationRun | undefined =>
  runs.filter(run => run.automationId === taskId && isRunActive(run)).sort(newestFirst)[0]

export const latestRun = ({ runs }: Runs, taskId: string) => runsByTask(runs).get(taskId)?.latest

export const unreadRunCountOfTask = ({ runs }: Runs, taskId: string) =>
  runsByTask(runs).get(taskId)?.unreadCount ?? 0

/** Counts the unread runs of all listed tasks. */
export function unreadRunCount(snapshot: TaskSnapshot, scope?: TarnbotScope): number {
  return listedTasks(snapshot, scope).reduce((sum, { id }) => sum + unreadRunCountOfTask(snapshot, id), 0)
}

// ---- The state of a task

type TaskState = 'suggested' | 'scheduled' | 'done' | 'on' | 'paused'

export function taskState({ proposalState, schedule, enabled, nextRunAt }: AutomationTask): TaskState {
  if (proposalState === 'pending') return 'suggested'
  if (schedule.type === 'once') return enabled && nextRunAt ? 'scheduled' : 'done'
  return enabled ? 'on' : 'paused'
}

/** A task that runs only once can't be paused. */
export const canPause = ({ schedule }: AutomationTask) => schedule.type !== 'once'
