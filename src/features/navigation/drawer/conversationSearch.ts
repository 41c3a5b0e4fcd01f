// Search for the drawer while the user types: by chat title on the phone, and through all messages on the computer.
import { useEffect, useState } from 'react'
import type { QueryResult } from '@/features/connection/queryResult'
import { useRemote } from '@/features/connection/useRemote'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import type { SessionSearchHit } from '@/tarn/adapter/sessionLists'
import type { Project, SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { useDebounced } from '@/ui/useDebounced'

/** Pause in typing, in milliseconds, before a search starts. */
export const REMOTE_SEARCH_DELAY = 250
export const MAX_SEARCH_HITS = 30
const MAX_SEARCHED_PROJECTS = 12

export type ThreadSearchHit = SessionSearchHit

/** Chats with a message that matches the query, as found by the computer. */
export function useThreadFullTextSearch(query: string): QueryResult<readonly ThreadSearchHit[]> {
  const debouncedQuery = useDebounced(query, REMOTE_SEARCH_DELAY)
  const isCurrent = debouncedQuery === query
  const params = isCurrent && query ? { query, limit: MAX_SEARCH_HITS } : null
  const { data, loading, ...result } = useRemote('sessions.search', params)
  return { ...result, data: data?.hits ?? null, loading: loading || !isCurrent }
}

/**
 * Finds chats of any age by title, in the first `MAX_SEARCHED_PROJECTS` projects. Returns null until the search is done.
 * Also works offline if the computer's lists were received since the app started. Otherwise, returns an empty list after
 * 10 seconds.
 */
export function useChatSearch(query: string, projects: readonly Project[]): readonly SessionSummary[] | null {
  const { listSessions, sessions } = useWorkspace()
  const debouncedQuery = useDebounced(query, REMOTE_SEARCH_DELAY)
  const [result, setResult] = useState<{ query: string; chats: readonly SessionSummary[] } | null>(null)
  const projectIds = projects
    .slice(0, MAX_SEARCHED_PROJECTS)
    .map(({ id }) => id)
    .join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: search again when the lists change, because chats or their titles may have changed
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
