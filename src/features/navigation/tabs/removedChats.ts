// Detects chats that were deleted or archived, here or at the computer. The chat tab must not lead back to them.
import { useEffect } from 'react'
import { useConnectionStore } from '@/features/connection/useConnection'
import { MAX_NEWEST_CHATS } from '@/tarn/adapter/readWorkspaceCatalog'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { clearRememberedChatPath } from './navigateToTab'

/**
 * Returns the ids of chats that are no longer listed. Skips chats that are older than the listed ones, because the list
 * contains only the newest chats.
 */
export function removedChatIds(
  previousSessions: readonly SessionSummary[],
  currentSessions: readonly SessionSummary[],
): string[] {
  const listed = new Set(currentSessions.map(({ id }) => id))
  const { updatedAt: oldest = 0 } = currentSessions[MAX_NEWEST_CHATS - 1] ?? {}
  return previousSessions.flatMap(({ id, updatedAt }) => (!listed.has(id) && updatedAt >= oldest ? id : []))
}

export function useResetTabOfRemovedChat(): void {
  const { subscribe, value } = useConnectionStore()
  useEffect(() => {
    let before = value().catalog.sessions
    return subscribe(() => {
      const now = value().catalog.sessions
      if (now === before) return
      for (const id of removedChatIds(before, now)) clearRememberedChatPath(id)
      before = now
    })
  }, [subscribe, value])
}
