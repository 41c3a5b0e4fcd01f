// A hub as the place of a chat: outside any ordinary project, so that the chat offers no files and changes of one.
import { useMemo } from 'react'
import { noProject } from '@/features/sessions/chatPlace'
import type { Project } from '@/tarn/adapter/records'
import type { HubOverview } from '@/tarn/methods/projectHubs'

/** `folderOf` is the project in whose folder the chat works. */
export function useHubPlace(folderOf: string, overview: HubOverview | null): Project {
  const name = overview?.name ?? ''
  const color = overview?.coordinatorColor ?? ''
  return useMemo(() => ({ ...noProject(), id: folderOf, name, color }), [folderOf, name, color])
}
