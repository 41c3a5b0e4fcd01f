import { outgoingMessageManager, useChatDraftKey } from '@/features/sessions/outgoingMessages'
import { openNewChat } from '@/features/shell/chatNavigation'
import type { Project } from '@/tarn/adapter/workspaceCatalog'
import { projectIdUnlessPlaceholder } from './screen/projectAndChat'

/**
 * Returns a function that leaves a chat of this project and opens the page for a new one. The new chat starts in the
 * same project, unless the user has already written a message for it: that message keeps its own project and copy.
 */
export function useOpenNextChat(project: Project): () => void {
  const draftKey = useChatDraftKey()
  const projectId = projectIdUnlessPlaceholder(project)
  return () => {
    const keepsDraftProject = !projectId || outgoingMessageManager.drafts.hasDraftContent(draftKey)
    openNewChat(keepsDraftProject ? {} : { projectId })
  }
}
