// Which chats belong to a Tarnbot, so that a list can show its tasks alone.
import { useMemo } from 'react'
import { useRemote } from '@/features/connection/useRemote'
import type { TarnbotScope } from '@/tarn/live/tasks'

/** Nothing without an id. Until the computer said more, the Tarnbot's own place counts. */
export function useTarnbotScope(tarnbotId: string | undefined): TarnbotScope | undefined {
  const { data } = useRemote('automations.tarnbot', tarnbotId ? { tarnbotId } : null)
  const provisionalScope = useMemo(() => (tarnbotId ? { projectId: tarnbotId } : undefined), [tarnbotId])
  return data ?? provisionalScope
}
