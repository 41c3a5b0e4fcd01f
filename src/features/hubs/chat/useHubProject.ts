// A hub as the place of a chat: outside any ordinary project, so that the chat offers no files and changes of one.
import { useMemo } from 'react'
import { noProject } from '@/features/sessions/chatPlace'
import type { Project } from '@/tarn/adapter/records'

/** `projectId` is the project in whose folder the chat works. */
export function useHubProject(projectId: string, name = '', color?: string | null): Project {
  return useMemo(
    () => ({ ...noProject(), id: projectId, name, color: color ?? '' }),
    [projectId, name, color],
  )
}
