// Searches every chat of the computer while someone types: by title, and by what was said in them.
import { useEffect, useState } from 'react'
import type { Reading } from '@/features/connection/reading'
import { useRemote } from '@/features/connection/useRemote'
import { useWorkspace } from '@/features/sessions/useWorkspace'
import type { Project, SessionSummary } from '@/tarn/adapter/records'
import type { SearchHit } from '@/tarn/adapter/sessionLists'
import { useAfterPause } from '@/ui/useAfterPause'

/** So long nothing is typed before anything is searched. */
export const REMOTE_SEARCH_DELAY = 250
export const MOST_HITS = 30
const MOST_PROJECTS = 12

export type ThreadSearchHit = SearchHit

/** The chats in which this was said, as the computer finds them. */
export function useThreadFullTextSearch(query: string): Reading<readonly ThreadSearchHit[]> {
  const asked = useAfterPause(query, REMOTE_SEARCH_DELAY)
  const isCurrent = asked === query
  const params = isCurrent && query ? { query, limit: MOST_HITS } : null
  const { data, loading, ...reading } = useRemote('sessions.search', params)
  return { ...reading, data: data?.hits ?? null, loading: loading || !isCurrent }
}

/**
 * Chats by their titles, however old, in the first projects of the list: the phone knows them without the computer. Null
 * until it has looked.
 */
export function useChatSearch(query: string, projects: readonly Project[]): readonly SessionSummary[] | null {
  const { listSessions, sessions } = useWorkspace()
  const asked = useAfterPause(query, REMOTE_SEARCH_DELAY)
  const [answer, setAnswer] = useState<{ query: string; chats: readonly SessionSummary[] } | null>(null)
  const scope = projects
    .slice(0, MOST_PROJECTS)
    .map(({ id }) => id)
    .join('\n')
  // biome-ignore lint/correctness/useExhaustiveDependencies: where the lists change, titles and chats may have too
  useEffect(() => {
    if (!asked) return
    let isLate = false
    const search = async () => {
      const pages = await Promise.allSettled(
        scope.split('\n').map(projectId => listSessions(projectId, asked.toLowerCase(), 0)),
      )
      const chats = pages.flatMap(page => (page.status === 'fulfilled' ? page.value.sessions : []))
      if (!isLate) setAnswer({ query: asked, chats })
    }
    void search()
    return () => {
      isLate = true
    }
  }, [asked, scope, listSessions, sessions])
  return answer?.query === query ? answer.chats : null
}
