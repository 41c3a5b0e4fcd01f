// Background tasks that an agent left running. When one ends, the agent may wake up and go on without a message.
import type { ThreadActivity } from '../live/records'
import { asList, asRecord, isRecord } from '../tools/payloadValues'

export interface BackgroundTaskCompletion {
  activity: ThreadActivity
  taskId: string
  taskType: string | null
  description: string | null
  /** The turn that left the task running, when it is known. */
  turnId?: string
  outcome: 'finished' | 'failed' | 'stopped'
}

type ListedTask = Pick<BackgroundTaskCompletion, 'taskType' | 'description' | 'turnId'>

/** Follows the activities in their order. A task counts only once a notice has listed it. */
export class BackgroundTasks {
  private readonly listed = new Map<string, ListedTask>()

  recordActivity(activity: ThreadActivity): BackgroundTaskCompletion | null {
    if (activity.kind === 'runtime.warning') this.recordRunningTasks(activity)
    if (activity.kind !== 'task.completed') return null
    const { taskId, status } = asRecord(activity.payload)
    const task = typeof taskId === 'string' && this.listed.get(taskId)
    if (!task) return null
    this.listed.delete(taskId)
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
    const payload = asRecord(notice.payload)
    if (payload.nativeEventType !== 'background_tasks_changed') return
    for (const task of asList(asRecord(payload.data).tasks)) {
      if (!isRecord(task) || typeof task.task_id !== 'string') continue
      this.listed.set(task.task_id, {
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
  const tasks = new BackgroundTasks()
  return activities.flatMap(activity => tasks.recordActivity(activity) ?? [])
}
