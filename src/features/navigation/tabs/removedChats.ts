// Notices chats that were deleted or archived, here or at the computer, so that the chats' tab leads to none of them.
import { useEffect } from 'react'
import { useConnectionStore } from '@/features/connection/useConnection'
import { NEWEST_CHAT_COUNT } from '@/tarn/adapter/catalog'
import type { SessionSummary } from '@/tarn/adapter/records'
import { clearRememberedChatPath } from './navigateToTab'

/** Only the newest chats are listed: one that left the list below all others is merely old. */
export function removedChatIds(
  previousSessions: readonly SessionSummary[],
  currentSessions: readonly SessionSummary[],
): string[] {
  const listed = new Set(currentSessions.map(({ id }) => id))
  const { updatedAt: oldest = 0 } = currentSessions[NEWEST_CHAT_COUNT - 1] ?? {}
  return previousSessions.flatMap(({ id, updatedAt }) => (!listed.has(id) && updatedAt >= oldest ? id : []))
}

export function useClearPathsOfRemovedChats(): void {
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
