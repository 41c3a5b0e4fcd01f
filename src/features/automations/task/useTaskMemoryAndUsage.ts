// What a task remembers between its runs, and what it cost. Read again after each run; a failure keeps what is shown.
import { useCachedQuery, useQueryResult } from '@/features/connection/useRemote'
import type { AutomationUsage } from '@/tarn/methods/automations'

const DAYS = 7

interface MemoryAndUsage {
  /** Empty when there is none. */
  memory: string
  usage: AutomationUsage | null
}

export function useTaskNotesAndCosts(id: string, iterationCount: number | undefined): MemoryAndUsage {
  const memory = useQueryResult(useCachedQuery('automations.memory', { id }), iterationCount)
  const usage = useQueryResult(useCachedQuery('automations.usage', { id, days: DAYS }), iterationCount)
  return { memory: memory.data?.memory.trim() ?? '', usage: usage.data }
}
