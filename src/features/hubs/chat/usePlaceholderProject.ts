// Creates the project that `ChatScreen` needs for a chat in a hub. It is only a placeholder, because these chats offer
// no project files or changes.
import { useMemo } from 'react'
import { noProject } from '@/features/sessions/chatProject'
import type { Project } from '@/tarn/adapter/workspaceCatalog'

/** `projectId` is the id of the project in whose folder the chat works. */
export function usePlaceholderProject(projectId: string, name = '', color?: string | null): Project {
  return useMemo(
    () => ({ ...noProject(), id: projectId, name, color: color ?? '' }),
    [projectId, name, color],
  )
}
