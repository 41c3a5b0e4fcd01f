// Which chats belong to a Tarnbot, so that a list can show its tasks alone.
import { useEffect, useMemo, useState } from 'react'
import { useConnection } from '@/features/connection/useConnection'
import type { TarnbotScope } from '@/tarn/live/tasks'

/** Nothing without an id. Until the computer said more, the Tarnbot's own place counts. */
export function useTarnbotScope(tarnbotId: string | undefined): TarnbotScope | undefined {
  const { command } = useConnection()
  const [told, setTold] = useState<TarnbotScope | null>(null)
  useEffect(() => {
    if (!tarnbotId) return
    let wanted = true
    command('automations.tarnbot', { tarnbotId }).then(
      scope => wanted && setTold(scope),
      () => {},
    )
    return () => {
      wanted = false
    }
  }, [tarnbotId, command])
  const provisional = useMemo(() => (tarnbotId ? { projectId: tarnbotId } : undefined), [tarnbotId])
  return told && told.projectId === tarnbotId ? told : provisional
}
