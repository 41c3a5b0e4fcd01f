// What is told of a chat may come when the user has gone on to another one, and would seem to be about that.
import { use } from 'react'
import { t } from '@/i18n'
import type { Titled } from '@/ui/dialogs/dialogQueue'
import { whileHere } from '@/ui/navigation/fromHere'
import { tarnbotConversationId, type Workspace, WorkspaceContext } from './useWorkspace'

/** For a chat that was chosen in a list, whatever page is on display. */
export const ofChat =
  (name: string): Titled =>
  title =>
    t('“{name}”: {title}', { name, title })

/** Called with the press. What it gives names the chat in a dialog's title once another page is on display. */
export function aboutChat(name: string | undefined): Titled {
  const isHere = whileHere()
  return title => (name && !isHere() ? ofChat(name)(title) : title)
}

export function useAboutChat(conversationId: string | null | undefined): () => Titled {
  const workspace = use(WorkspaceContext)
  return () => aboutChat(nameOf(workspace, conversationId))
}

function nameOf(workspace: Workspace | null, id: string | null | undefined): string | undefined {
  if (!workspace || !id) return undefined
  const { sessions, allTarnbots } = workspace.value()
  const tarnbot = () => allTarnbots.find(each => tarnbotConversationId(each.id) === id)?.name
  return sessions.find(each => each.id === id)?.title ?? tarnbot()
}
