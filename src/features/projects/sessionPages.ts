// All chats of a project, page by page: at once as they were seen last, then fresh.
import { useEffect, useRef, useState } from 'react'
import { CachedQuery, queryCacheOf } from '@/features/connection/cachedQuery'
import { usePairingCache } from '@/features/connection/pairingCache'
import { useConnectionStore } from '@/features/connection/useConnection'
import { useQueryResult } from '@/features/connection/useRemote'
import { SESSION_PAGE } from '@/features/sessions/sessionLists'
import { useWorkspaceSelector, type WorkspaceLists } from '@/features/sessions/useWorkspace'
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import type { SessionListPage, SessionSummary } from '@/tarn/adapter/records'
import { useDebounced } from '@/ui/useDebounced'

/** So long nothing is typed before the computer is asked. */
const SEARCH_DEBOUNCE_MS = 250

/** New chats may have pushed some of the next page's from the one before it. */
function appendPage(loaded: SessionListPage, next: SessionListPage): SessionListPage {
  const known = new Set(loaded.sessions.map(({ id }) => id))
  return {
    sessions: [...loaded.sessions, ...next.sessions.filter(({ id }) => !known.has(id))],
    hasMore: next.hasMore,
  }
}

export interface SessionPages extends SessionListPage {
  loadMore: () => Promise<void>
  loadingMore: boolean
}

/** Null until something is known. A failure leaves what is shown. */
export function useSessionPages(projectId: string, query = '', enabled = true): SessionPages | null {
  const debouncedQuery = useDebounced(query, SEARCH_DEBOUNCE_MS)
  const { command } = useConnectionStore().value()
  const readPage = (offset: number, limit = SESSION_PAGE) =>
    command('sessions.list', { projectId, query, offset, limit })
  const cachedPages = usePairingCache(queryCacheOf).getOrCreate(`chats\n${projectId}\n${query}`, () => {
    // All that is shown is read again: any of them may have been renamed or deleted.
    const pages: CachedQuery<SessionListPage> = new CachedQuery(() =>
      readPage(0, Math.max(SESSION_PAGE, pages.snapshot().data?.sessions.length ?? 0)),
    )
    return pages
  })
  // A chat that came or went, here or at the computer.
  const listedChatIds = useWorkspaceSelector(({ sessions }) =>
    sessions.flatMap(chat => (chat.projectId === projectId ? chat.id : [])).join('\n'),
  )
  const shouldLoad = enabled && debouncedQuery === query
  const { data: loaded } = useQueryResult(cachedPages, shouldLoad ? listedChatIds : null)
  // What the computer told last is known without it, too.
  useEffect(() => {
    if (shouldLoad) void cachedPages.load()
  }, [cachedPages, shouldLoad])

  // The state is drawn too late for the second of two quick presses.
  const loading = useRef(false)
  const [loadingMore, setLoadingMore] = useState(false)
  if (!loaded) return null
  const loadMore = async () => {
    if (!loaded.hasMore || loading.current) return
    loading.current = true
    setLoadingMore(true)
    // There are still more: they are asked for whenever somebody comes to the end.
    const next = await readPage(loaded.sessions.length).catch(() => null)
    // After a new first page it would leave a gap.
    if (next && cachedPages.snapshot().data === loaded) cachedPages.set(appendPage(loaded, next))
    loading.current = false
    setLoadingMore(false)
  }
  return { ...loaded, loadMore, loadingMore }
}

/** What the phone knows of a chat by now counts more than its page. */
export function visibleSessions(
  pages: SessionListPage | null,
  live: readonly SessionSummary[],
  query: string,
  edited: WorkspaceLists['edited'],
): SessionSummary[] {
  if (!pages) {
    const wanted = normalizeForSearch(query.trim())
    const names = ({ title, model, branch }: SessionSummary) => [title, model, branch]
    return live.filter(chat => names(chat).some(text => normalizeForSearch(text).includes(wanted)))
  }
  const fresh = new Map(live.map(chat => [chat.id, chat]))
  return pages.sessions.flatMap(chat => fresh.get(chat.id) ?? edited(chat) ?? [])
}
