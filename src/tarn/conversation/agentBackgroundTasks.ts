// Tracks the background tasks that an agent left running. When one ends, the agent may continue without a new message
// from the user.
import type { ThreadActivity } from '../live/projectAndThreadRecords'
import { isRecord, listOrEmpty, recordOrEmpty } from '../tools/payloadValues'

export interface BackgroundTaskCompletion {
  activity: ThreadActivity
  taskId: string
  taskType: string | null
  description: string | null
  /** The turn that left the task running, if it is known. */
  turnId?: string
  outcome: 'finished' | 'failed' | 'stopped'
}

type RunningTask = Pick<BackgroundTaskCompletion, 'taskType' | 'description' | 'turnId'>

/**
 * Recognizes when a background task ends. Activities must be recorded in chronological order, because a task has to be
 * listed as a background task before it ends.
 */
export class BackgroundTaskTracker {
  private readonly runningTasks = new Map<string, RunningTask>()

  recordActivity(activity: ThreadActivity): BackgroundTaskCompletion | null {
    if (activity.kind === 'runtime.warning') this.recordRunningTasks(activity)
    if (activity.kind !== 'task.completed') return null
    const { taskId, status } = recordOrEmpty(activity.payload)
    const task = typeof taskId === 'string' && this.runningTasks.get(taskId)
    if (!task) return null
    this.runningTasks.delete(taskId)
    const turnId = task.turnId ?? activity.turnId ?? undefined
    return {
      activity,
      taskId,
      ...task,
      ...(turnId && { turnId }),
      outcome: status === 'failed' || status === 'stopped' ? status : 'finished',
    }
  }

  private recordRunningTasks(notice: ThreadActivity): void {
    // The computer reports the current list of background tasks as a warning of this type.
    const payload = recordOrEmpty(notice.payload)
    if (payload.nativeEventType !== 'background_tasks_changed') return
    for (const task of listOrEmpty(recordOrEmpty(payload.data).tasks)) {
      if (!isRecord(task) || typeof task.task_id !== 'string') continue
      this.runningTasks.set(task.task_id, {
        taskType: typeof task.task_type === 'string' ? task.task_type : null,
        description: typeof task.description === 'string' ? task.description : null,
        ...(notice.turnId && { turnId: notice.turnId }),
      })
    }
  }
}

export function findBackgroundTaskCompletions(
  activities: readonly ThreadActivity[],
): BackgroundTaskCompletion[] {
  const tasks = new BackgroundTaskTracker()
  return activities.flatMap(activity => tasks.recordActivity(activity) ?? [])
}
