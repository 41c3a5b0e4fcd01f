// Hooks for the screen of one conversation. Each renders again only when the value that it returns has changed.
import { useEffect, useSyncExternalStore } from 'react'
import { type ConversationStatus, type PaginatedTurns, useWorkspaceStore } from './useWorkspace'

/**
 * The state of a conversation. Unless `shouldWatch` is false, the state is kept up to date while the screen is mounted.
 */
export function useConversation(conversationId: string | null, shouldWatch = true): ConversationStatus {
  const workspace = useWorkspaceStore()
  useEffect(() => {
    if (shouldWatch) return workspace.value().watch(conversationId)
  }, [workspace, conversationId, shouldWatch])
  const read = () => workspace.status(conversationId)
  return useSyncExternalStore(workspace.subscribe, read, read)
}

/**
 * The turns and messages of a conversation. They are kept up to date only if the screen also calls `useConversation`.
 */
export function useConversationTurns(conversationId: string | null): PaginatedTurns {
  const workspace = useWorkspaceStore()
  const read = () => workspace.turns(conversationId)
  return useSyncExternalStore(workspace.subscribe, read, read)
}

/** Whether the conversation on the screen is up to date. If not, it may lack messages that the lists already contain. */
export function useIsConversationSynced(conversationId: string): boolean {
  const workspace = useWorkspaceStore()
  const read = () => workspace.isSynced(conversationId)
  return useSyncExternalStore(workspace.subscribe, read, read)
}
