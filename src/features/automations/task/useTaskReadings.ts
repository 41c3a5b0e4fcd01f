// What a task remembers between its runs, and what it cost. Read again after each run; a failure keeps what is shown.
import { useEffect, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import type { AutomationUsage } from '@/tarn/methods/automations'

const DAYS = 7

export interface TaskReadings {
  /** Empty when there is none. */
  memory: string
  usage: AutomationUsage | null
}

export function useTaskReadings(id: string, iterationCount: number | undefined): TaskReadings {
  const { command, connected } = useConnection()
  const [readings, setReadings] = useState<TaskReadings>({ memory: '', usage: null })
  // biome-ignore lint/correctness/useExhaustiveDependencies: each run that is counted asks again
  useEffect(() => {
    if (!connected) return
    let wanted = true
    const take = (read: Partial<TaskReadings>) => {
      if (wanted) setReadings(now => ({ ...now, ...read }))
    }
    const unchanged = () => {}
    command('automations.memory', { id }).then(({ memory }) => take({ memory: memory.trim() }), unchanged)
    command('automations.usage', { id, days: DAYS }).then(usage => take({ usage }), unchanged)
    return () => {
      wanted = false
    }
  }, [command, connected, id, iterationCount])
  return readings
}
