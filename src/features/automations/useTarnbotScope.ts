// The chats of a Tarnbot, so that a list can show only its tasks.
import { useMemo } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import type { TarnbotScope } from '@/tarn/live/automationTasks'

interface TarnbotScopeResult {
  /**
   * Undefined without an id. Until the computer has responded, only the Tarnbot's own project counts, which has the same
   * id as the Tarnbot.
   */
  scope: TarnbotScope | undefined
  /** The computer may still add chats to the scope. */
  isScopeLoading: boolean
}

export function useTarnbotScope(tarnbotId: string | undefined): TarnbotScopeResult {
  const { data, error } = useRemote('automations.tarnbot', tarnbotId ? { tarnbotId } : null)
  const provisionalScope = useMemo(() => (tarnbotId ? { projectId: tarnbotId } : undefined), [tarnbotId])
  return {
    scope: data ?? provisionalScope,
    isScopeLoading: Boolean(tarnbotId) && data === null && error === null,
  }
}
