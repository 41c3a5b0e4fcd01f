// Searches every chat of the computer while someone types: by title, and by what was said in them.
import { useEffect, useState } from 'react'
import type { QueryResult } from '@/features/connection/queryResult'
import { useRemote } from '@/features/connection/useRemote'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import type { Project, SessionSummary } from '@/tarn/adapter/records'
import type { SessionSearchHit } from '@/tarn/adapter/sessionLists'
import { useDebounced } from '@/ui/useDebounced'

/** So long nothing is typed before anything is searched. */
export const REMOTE_SEARCH_DELAY = 250
export const MAX_SEARCH_HITS = 30
const MAX_SEARCHED_PROJECTS = 12

export type ThreadSearchHit = SessionSearchHit

/** The chats in which this was said, as the computer finds them. */
export function useThreadFullTextSearch(query: string): QueryResult<readonly ThreadSearchHit[]> {
  const debouncedQuery = useDebounced(query, REMOTE_SEARCH_DELAY)
  const isCurrent = debouncedQuery === query
  const params = isCurrent && query ? { query, limit: MAX_SEARCH_HITS } : null
  const { data, loading, ...result } = useRemote('sessions.search', params)
  return { ...result, data: data?.hits ?? null, loading: loading || !isCurrent }
}

/**
 * Chats by their titles, however old, in the first projects of the list: the phone knows them without the computer. Null
 * until it has looked.
 */
export function useChatSearch(query: string, projects: readonly Project[]): readonly SessionSummary[] | null {
  const { listSessions, sessions } = useWorkspace()
  const debouncedQuery = useDebounced(query, REMOTE_SEARCH_DELAY)
  const [result, setResult] = useState<{ query: string; chats: readonly SessionSummary[] } | null>(null)
  const projectIds = projects
    .slice(0, MAX_SEARCHED_PROJECTS)
    .map(({ id }) => id)
    .join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: where the lists change, titles and chats may have too
  useEffect(() => {
    if (!debouncedQuery) return
    let isOutdated = false
    const search = async () => {
      const pages = await Promise.allSettled(
        projectIds.split('\n').map(projectId => listSessions(projectId, debouncedQuery.toLowerCase(), 0)),
      )
      const chats = pages.flatMap(page => (page.status === 'fulfilled' ? page.value.sessions : []))
      if (!isOutdated) setResult({ query: debouncedQuery, chats })
    }
    void search()
    return () => {
      isOutdated = true
    }
  }, [debouncedQuery, projectIds, listSessions, sessions])
  return result?.query === query ? result.chats : null
}
