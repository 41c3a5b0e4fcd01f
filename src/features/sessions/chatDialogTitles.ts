// Adds the name of a chat to dialog titles. Otherwise, a dialog that opens after the user has gone to another chat
// would seem to be about that other chat.
import { use } from 'react'
import { t } from '@/i18n'
import type { FormatTitle } from '@/ui/dialogs/dialogQueue'
import { trackStillHere } from '@/ui/navigation/navigateIfStillOnPage'
import { type ObservableWorkspace, tarnbotConversationId, WorkspaceContext } from './useWorkspace'

/** Names of group chats by room id. Includes deleted ones, because a dialog may have to name them. */
export const groupChatNames = new Map<string, string>()

/**
 * Returns a function that always adds the chat's name to a dialog title. For chats in a list, where the page doesn't
 * show which chat is meant.
 */
export const createDialogTitleFormatter =
  (name: string): FormatTitle =>
  title =>
    t('“{name}”: {title}', { name, title })

/**
 * Call when the user starts an action. The returned function adds the chat's name to a dialog title if the user has
 * left the page since.
 */
export function trackChatTitle(chatName: string | undefined): FormatTitle {
  const isHere = trackStillHere()
  return title => (chatName && !isHere() ? createDialogTitleFormatter(chatName)(title) : title)
}

export function useTrackChatTitle(conversationId: string | null | undefined): () => FormatTitle {
  const workspace = use(WorkspaceContext)
  return () => trackChatTitle(chatNameOf(workspace, conversationId))
}

function chatNameOf(
  workspace: ObservableWorkspace | null,
  id: string | null | undefined,
): string | undefined {
  if (!workspace || !id) return undefined
  const { sessions, allTarnbots } = workspace.value()
  const tarnbot = () => allTarnbots.find(each => tarnbotConversationId(each.id) === id)?.name
  return sessions.find(each => each.id === id)?.title ?? tarnbot()
}
