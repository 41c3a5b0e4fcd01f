// The computer's automations and their runs as the phone holds them: which of them people look for, and how each
// one stands.
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import type { Clock } from '../clock'
import { query } from '../link/checkedLink'
import { memoizePerObject } from '../memoizePerObject'
import { sameItems } from '../sameItems'
import { structuralEqual } from '../structuralEqual'
import { parseIsoTime } from '../tools/payloadValues'
import { LiveState } from './liveState'
import type { StreamingLink } from './openThread'
import type { SyncTracker } from './syncTracker'
import { automationListResponseShape, type TaskEvent, taskEventShape } from './taskShapes'

export interface TaskSnapshot {
  readonly tasks: AutomationTask[]
  readonly runs: AutomationRun[]
}

/** The chats of one Tarnbot. */
export interface TarnbotScope {
  projectId: string
  coordinatorThreadId?: string | null
  memberThreadIds?: string[]
}

export const EMPTY_TASKS: TaskSnapshot = { tasks: [], runs: [] }

export type LiveTasks = LiveState<TaskSnapshot, TaskEvent>

export const createLiveTasks = (link: StreamingLink, clock: Clock, sync: SyncTracker): LiveTasks =>
  new LiveState<TaskSnapshot, TaskEvent>(link, clock, sync, {
    stream: 'automation.subscribe',
    eventShape: taskEventShape,
    initialState: EMPTY_TASKS,
    apply: applyTaskEvent,
    isSnapshot: ({ type }) => type === 'snapshot',
    readAll: async (way, options) => ({
      type: 'snapshot',
      ...(await query(way, 'automation.list', {}, automationListResponseShape, options)),
    }),
  })

// ---- Changes

/** The very same snapshot when the event tells nothing new. */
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
        removeItems(tasks, ({ id }) => id === automationId),
        removeItems(runs, run => run.automationId === automationId),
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

/** In its place, or last when it is new. The very same list when it says the same. */
export function replaceOrAppendItem<Item extends { id: string }>(items: Item[], item: Item): Item[] {
  const index = items.findIndex(({ id }) => id === item.id)
  if (index < 0) return [...items, item]
  return structuralEqual(items[index], item) ? items : items.with(index, item)
}

export function removeItems<Item>(items: Item[], shouldRemove: (item: Item) => boolean): Item[] {
  return items.some(shouldRemove) ? items.filter(item => !shouldRemove(item)) : items
}

// ---- Which tasks are listed

/** The desktop keeps these for a project itself, and says so: whoever makes a task chooses its name and its words. */
export function isSystemProjectEventAutomation({ managedByProject, schedule }: AutomationTask): boolean {
  return managedByProject === true || schedule.type === 'project-event'
}

/**
 * The tasks in a Tarnbot's project, or that began in or report to one of its chats, in their order. Those that only run
 * by hand are among them: whoever made one in the Tarnbot's list looks for it there.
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

const createdAt = memoizePerObject(({ createdAt }: { createdAt: string }) => parseIsoTime(createdAt))
const newestFirst = (a: { createdAt: string }, b: { createdAt: string }) => createdAt(b) - createdAt(a)

export function listedTasks({ tasks }: Pick<TaskSnapshot, 'tasks'>, scope?: TarnbotScope): AutomationTask[] {
  const listed = tasks.filter(task => {
    // A declined suggestion that was switched on runs, and nothing runs unseen.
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
  /** Without those that the user put away. */
  runs: AutomationRun[]
  latest: AutomationRun | undefined
  unreadCount: number
}

/** Lists ask for every task's runs: they are looked through once for each change. */
const runsByTask = memoizePerObject((runs: readonly AutomationRun[]): ReadonlyMap<string, TaskRuns> => {
  const byTask = new Map<string, TaskRuns>()
  for (const run of runs) {
    if (run.result?.archivedAt) continue
    const own = byTask.get(run.automationId) ?? { runs: [], latest: undefined, unreadCount: 0 }
    byTask.set(run.automationId, own)
    own.runs.push(run)
    if (isRunUnread(run)) own.unreadCount++
    if (!own.latest || createdAt(run) > createdAt(own.latest)) own.latest = run
  }
  return byTask
})

type Runs = Pick<TaskSnapshot, 'runs'>

/** Newest first. */
export const runsOf = ({ runs }: Runs, taskId: string): AutomationRun[] =>
  [...(runsByTask(runs).get(taskId)?.runs ?? [])].sort(newestFirst)

export const latestRun = ({ runs }: Runs, taskId: string) => runsByTask(runs).get(taskId)?.latest

export const unreadRunCountOfTask = ({ runs }: Runs, taskId: string) =>
  runsByTask(runs).get(taskId)?.unreadCount ?? 0

/** Of all listed tasks. */
export function unreadRunCount(snapshot: TaskSnapshot, scope?: TarnbotScope): number {
  return listedTasks(snapshot, scope).reduce((sum, { id }) => sum + unreadRunCountOfTask(snapshot, id), 0)
}

// ---- How a task stands

type TaskState = 'suggested' | 'scheduled' | 'done' | 'on' | 'paused'

export function taskState({ proposalState, schedule, enabled, nextRunAt }: AutomationTask): TaskState {
  if (proposalState === 'pending') return 'suggested'
  if (schedule.type === 'once') return enabled && nextRunAt ? 'scheduled' : 'done'
  return enabled ? 'on' : 'paused'
}

/** What runs once is over after it, and is not paused before. */
export const canPause = ({ schedule }: AutomationTask) => schedule.type !== 'once'
