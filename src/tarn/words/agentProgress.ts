// Reads an agent's to-do list and its progress, and provides texts about the work of a turn.
import { createMessageFormatter } from '@/i18n'

export interface TaskListTask {
  task: string
  status: 'pending' | 'inProgress' | 'completed'
}

export interface TodoPlanPresentation {
  currentStepIndex: number
  stepNumber: number
  stepCount: number
  completedCount: number
  /** From 0 to 100, not rounded. */
  percent: number
  isComplete: boolean
}

export const turnWorkMessage = createMessageFormatter({
  'chat.todoPlan.pillProgress': {
    en: 'Step {stepNumber} / {stepCount}',
    zh: '第 {stepNumber} / {stepCount} 步',
  },
  'localConversation.workedFor': { en: 'Worked for {time}', zh: '已工作 {time}' },
  'zarovezConversations.subagents.status.working': { en: 'Working', zh: '工作中' },
  'zarovezConversations.subagents.status.waiting': { en: 'Waiting', zh: '等待中' },
  'zarovezConversations.subagents.status.done': { en: 'Done', zh: '已完成' },
  'zarovezConversations.subagents.status.failed': { en: 'Failed', zh: '失败' },
})

/** Null if the payload has no list, or if none of its items is a task. */
export function parseTaskListTasks(payload: unknown): TaskListTask[] | null {
  if (typeof payload !== 'object' || payload === null || !('tasks' in payload)) return null
  const { tasks } = payload
  if (!Array.isArray(tasks)) return null
  const parsed = tasks.flatMap((item: unknown): TaskListTask[] => {
    if (typeof item !== 'object' || item === null || !('task' in item)) return []
    if (typeof item.task !== 'string') return []
    const status = 'status' in item ? item.status : undefined
    const validStatus = status === 'completed' || status === 'inProgress' ? status : 'pending'
    return [{ task: item.task, status: validStatus }]
  })
  return tasks.length > 0 && parsed.length === 0 ? null : parsed
}

/** The current step is the one in progress, or else the next open one, or else the last one. */
export function resolveTodoPlanPresentation(tasks: readonly TaskListTask[]): TodoPlanPresentation | null {
  if (tasks.length === 0) return null
  const inProgressIndex = tasks.findIndex(task => task.status === 'inProgress')
  const nextUnfinishedIndex = tasks.findIndex(task => task.status !== 'completed')
  const currentStepIndex =
    inProgressIndex >= 0 ? inProgressIndex : nextUnfinishedIndex >= 0 ? nextUnfinishedIndex : tasks.length - 1
  const completedCount = tasks.filter(task => task.status === 'completed').length
  return {
    currentStepIndex,
    stepNumber: currentStepIndex + 1,
    stepCount: tasks.length,
    completedCount,
    percent: (completedCount / tasks.length) * 100,
    isComplete: completedCount === tasks.length,
  }
}
