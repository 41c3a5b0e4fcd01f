// Detects chats that were deleted or archived, here or at the computer. The chat tab must not lead back to them.
import { useEffect } from 'react'
import { adapterFor } from '@/features/connection/connectionDependencies'
import { useConnectionStore } from '@/features/connection/useConnection'
import { isListedThread } from '@/tarn/adapter/listedProjectsAndChats'
import { MAX_NEWEST_CHATS } from '@/tarn/adapter/readWorkspaceCatalog'
import type { SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { clearRememberedChatPath } from './navigateToTab'

/**
 * Returns the ids of chats that were removed. The lists contain the newest chats, and older ones only while these are
 * pinned, open, working or waiting for the user, or if the user has opened them from a list. So if an older chat is
 * missing, `isOnComputer` decides.
 */
export function removedChatIds(
  previousSessions: readonly SessionSummary[],
  currentSessions: readonly SessionSummary[],
  isOnComputer: (chatId: string) => boolean,
): string[] {
  const listed = new Set(currentSessions.map(({ id }) => id))
  const { updatedAt: oldest = 0 } = currentSessions[MAX_NEWEST_CHATS - 1] ?? {}
  return previousSessions.flatMap(({ id, updatedAt }) =>
    !listed.has(id) && (updatedAt > oldest || !isOnComputer(id)) ? id : [],
  )
}

export function useResetTabOfRemovedChat(): void {
  const { subscribe, value } = useConnectionStore()
  useEffect(() => {
    let before = value().catalog.sessions
    return subscribe(() => {
      const { catalog, pairing } = value()
      const now = catalog.sessions
      if (now === before) return
      const isOnComputer = (id: string) => {
        const thread = pairing && adapterFor(pairing).live.threads.get(id)
        return !!thread && isListedThread(thread)
      }
      for (const id of removedChatIds(before, now, isOnComputer)) clearRememberedChatPath(id)
      before = now
    })
  }, [subscribe, value])
}
