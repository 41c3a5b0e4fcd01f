// One conversation, as its screen reads it. Each hook redraws only when what it returns changed.
import { useEffect, useSyncExternalStore } from 'react'
import { type ConversationStatus, type ConversationTurns, useWorkspaceStore } from './useWorkspace'

/** The state of a conversation. Unless told otherwise, it is kept current while the screen is shown. */
export function useConversation(conversationId: string | null, shouldWatch = true): ConversationStatus {
  const workspace = useWorkspaceStore()
  useEffect(() => {
    if (shouldWatch) return workspace.value().watch(conversationId)
  }, [workspace, conversationId, shouldWatch])
  const read = () => workspace.status(conversationId)
  return useSyncExternalStore(workspace.subscribe, read, read)
}

/** What was said and done. A screen that wants it live also calls `useConversation`. */
export function useConversationTurns(conversationId: string | null): ConversationTurns {
  const workspace = useWorkspaceStore()
  const read = () => workspace.turns(conversationId)
  return useSyncExternalStore(workspace.subscribe, read, read)
}
