// Loads what a task remembers between its runs, and its usage. Both are loaded again when a run starts and when it ends.
// If that fails, the previous values stay.
import type { AutomationRun, AutomationTask } from '@tarn/shared/automations/task'
import { useCachedQuery, useQueryResult } from '@/features/connection/useRemote'
import { isRunActive } from '@/tarn/live/automationTasks'
import type { AutomationUsage } from '@/tarn/methods/automationMethods'

const DAYS = 7

interface AgentMemoryAndUsage {
  /** Empty if the task has no memory. */
  memory: string
  usage: AutomationUsage | null
}

/** `runs` are the task's runs, newest first. */
export function useAgentMemoryAndUsage(
  { id, iterationCount }: AutomationTask,
  runs: readonly AutomationRun[],
): AgentMemoryAndUsage {
  const lastEndedRun = runs.find(run => !isRunActive(run))
  const refreshKey = `${iterationCount} ${lastEndedRun?.id}`
  const memory = useQueryResult(useCachedQuery('automations.memory', { id }), refreshKey)
  const usage = useQueryResult(useCachedQuery('automations.usage', { id, days: DAYS }), refreshKey)
  return { memory: memory.data?.memory.trim() ?? '', usage: usage.data }
}
