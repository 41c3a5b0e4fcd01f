// Searches every chat of the computer while someone types: by title, and by what was said in them.
import { useEffect, useMemo, useState } from 'react'
import { useConnected, useConnectionSource } from '@/features/connection/useConnection'
import { useInWorkspace } from '@/features/sessions/useWorkspace'
import type { Project, SessionSummary } from '@/tarn/adapter/records'
import type { SearchHit } from '@/tarn/adapter/sessionLists'

/** So long nothing is typed before the computer is asked. */
export const REMOTE_SEARCH_DELAY = 250
export const MOST_HITS = 30
const MOST_PROJECTS = 12

export type ThreadSearchHit = SearchHit

export interface DebouncedSearch {
  update: (query: string) => void
  cancel: () => void
}

/** Only an answer to the latest query is delivered; a search that fails delivers none. */
export function debounceSearch<Result>(
  search: (query: string) => Promise<Result>,
  deliver: (query: string, result: Result) => void,
  delay = REMOTE_SEARCH_DELAY,
): DebouncedSearch {
  let timer: ReturnType<typeof setTimeout> | undefined
  let latest = ''
  const run = async (query: string) => {
    try {
      const result = await search(query)
      if (latest === query) deliver(query, result)
    } catch {
      // What this phone knows by itself is shown all the same.
    }
  }
  const update = (query: string) => {
    latest = query
    clearTimeout(timer)
    if (query) timer = setTimeout(run, delay, query)
  }
  return { update, cancel: () => update('') }
}

/**
 * The answer to this very query, else `nothing`. It is asked anew when the computer goes or is back. `search` must stay
 * the same function while it means the same.
 */
function useSearch<Result>(
  query: string,
  search: (query: string, connected: boolean) => Promise<Result>,
  nothing: Result,
): Result {
  const connected = useConnected()
  const [answer, setAnswer] = useState({ query: '', result: nothing })
  const debounced = useMemo(
    () =>
      debounceSearch(
        words => search(words, connected),
        (answered, result) => setAnswer({ query: answered, result }),
      ),
    [search, connected],
  )
  useEffect(() => debounced.update(query), [debounced, query])
  useEffect(() => debounced.cancel, [debounced])
  return query !== '' && answer.query === query ? answer.result : nothing
}

const NO_HITS: readonly ThreadSearchHit[] = []

/** The chats in which this was said, as the computer found them. None while it can't be reached. */
export function useThreadFullTextSearch(query: string): readonly ThreadSearchHit[] {
  const source = useConnectionSource()
  const search = useMemo(
    () => async (words: string, connected: boolean) => {
      if (!connected) return NO_HITS
      const { hits } = await source.value().command('sessions.search', { query: words, limit: MOST_HITS })
      return hits
    },
    [source],
  )
  return useSearch(query, search, NO_HITS)
}

const NO_CHATS: readonly SessionSummary[] = []

/** Chats by their titles, however old, in the first projects of the list: the phone knows them without the computer. */
export function useChatSearch(query: string, projects: readonly Project[]): readonly SessionSummary[] {
  const listSessions = useInWorkspace(workspace => workspace.listSessions)
  const scope = projects
    .slice(0, MOST_PROJECTS)
    .map(({ id }) => id)
    .join('\n')
  const search = useMemo(
    () => async (words: string) => {
      const pages = await Promise.allSettled(
        scope.split('\n').map(projectId => listSessions(projectId, words.toLowerCase(), 0)),
      )
      return pages.flatMap(page => (page.status === 'fulfilled' ? page.value.sessions : []))
    },
    [scope, listSessions],
  )
  return useSearch(query, search, NO_CHATS)
}
