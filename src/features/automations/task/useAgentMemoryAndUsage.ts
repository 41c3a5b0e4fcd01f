// Loads what a task remembers between its runs, and its usage. Both are loaded again after each run. If that fails, the
// previous values stay.
import { useCachedQuery, useQueryResult } from '@/features/connection/useRemote'
import type { AutomationUsage } from '@/tarn/methods/automationMethods'

const DAYS = 7

interface AgentMemoryAndUsage {
  /** Empty if the task has no memory. */
  memory: string
  usage: AutomationUsage | null
}

export function useAgentMemoryAndUsage(taskId: string, runCount: number | undefined): AgentMemoryAndUsage {
  const memory = useQueryResult(useCachedQuery('automations.memory', { id: taskId }), runCount)
  const usage = useQueryResult(useCachedQuery('automations.usage', { id: taskId, days: DAYS }), runCount)
  return { memory: memory.data?.memory.trim() ?? '', usage: usage.data }
}
