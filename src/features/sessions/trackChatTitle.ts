// What is told of a chat may come when the user has gone on to another one, and would seem to be about that.
import { use } from 'react'
import { t } from '@/i18n'
import type { FormatTitle } from '@/ui/dialogs/dialogQueue'
import { trackStillHere } from '@/ui/navigation/guardNavigation'
import { type ObservableWorkspace, tarnbotConversationId, WorkspaceContext } from './useWorkspace'

/** For a chat that was chosen in a list, whatever page is on display. */
export const createChatTitleFormatter =
  (name: string): FormatTitle =>
  title =>
    t('“{name}”: {title}', { name, title })

/** Called with the press. What it gives names the chat in a dialog's title once another page is on display. */
export function trackChatTitle(chatName: string | undefined): FormatTitle {
  const isHere = trackStillHere()
  return title => (chatName && !isHere() ? createChatTitleFormatter(chatName)(title) : title)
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
