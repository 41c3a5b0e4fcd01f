// What a task remembers between its runs, and what it cost. Read again after each run; a failure keeps what is shown.
import { useAnswer, useQuestion } from '@/features/connection/useRemote'
import type { AutomationUsage } from '@/tarn/methods/automations'

const DAYS = 7

interface TaskReadings {
  /** Empty when there is none. */
  memory: string
  usage: AutomationUsage | null
}

export function useTaskReadings(id: string, iterationCount: number | undefined): TaskReadings {
  const memory = useAnswer(useQuestion('automations.memory', { id }), iterationCount)
  const usage = useAnswer(useQuestion('automations.usage', { id, days: DAYS }), iterationCount)
  return { memory: memory.data?.memory.trim() ?? '', usage: usage.data }
}
