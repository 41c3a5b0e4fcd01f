// The chats of a Tarnbot, so that a list can show only its tasks.
import { useMemo } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import type { TarnbotScope } from '@/tarn/live/automationTasks'

/**
 * Undefined without an id. Until the computer has responded, only the Tarnbot's own project counts, which has the same
 * id as the Tarnbot.
 */
export function useTarnbotScope(tarnbotId: string | undefined): TarnbotScope | undefined {
  const { data } = useRemote('automations.tarnbot', tarnbotId ? { tarnbotId } : null)
  const provisionalScope = useMemo(() => (tarnbotId ? { projectId: tarnbotId } : undefined), [tarnbotId])
  return data ?? provisionalScope
}
