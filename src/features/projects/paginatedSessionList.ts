// All chats of a project, loaded page by page. Shows the cached pages first, then reloads them.
import { useEffect, useRef, useState } from 'react'
import { CachedQuery, queryCacheOf } from '@/features/connection/cachedQuery'
import { usePerPairingCache } from '@/features/connection/pairingCache'
import { useConnectionStore } from '@/features/connection/useConnection'
import { useQueryResult } from '@/features/connection/useRemote'
import { SESSION_PAGE } from '@/features/sessions/projectAndChatLists'
import { type ProjectAndChatLists, useWorkspaceSelector } from '@/features/sessions/useWorkspace'
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import type { SessionListPage, SessionSummary } from '@/tarn/adapter/workspaceCatalog'
import { useDebounced } from '@/ui/useDebounced'

/** Delay between the last keystroke and the search request. */
const SEARCH_DEBOUNCE_MS = 250

/** Skips chats that are already loaded. When new chats arrive, older ones move to the next page and are sent again. */
function appendPage(loaded: SessionListPage, next: SessionListPage): SessionListPage {
  const loadedIds = new Set(loaded.sessions.map(({ id }) => id))
  return {
    sessions: [...loaded.sessions, ...next.sessions.filter(({ id }) => !loadedIds.has(id))],
    hasMore: next.hasMore,
  }
}

export interface SessionPages extends SessionListPage {
  loadMore: () => Promise<void>
  loadingMore: boolean
}

/**
 * Returns the chats of a project, or null until the first page is known. A failed request leaves the displayed chats as
 * they are.
 */
export function useSessionPages(projectId: string, query = '', enabled = true): SessionPages | null {
  const debouncedQuery = useDebounced(query, SEARCH_DEBOUNCE_MS)
  const { command } = useConnectionStore().value()
  const readPage = (offset: number, limit = SESSION_PAGE) =>
    command('sessions.list', { projectId, query, offset, limit })
  const cachedPages = usePerPairingCache(queryCacheOf).getOrCreate(`chats\n${projectId}\n${query}`, () => {
    // Reload everything that is displayed: any of these chats may have been renamed or deleted.
    const pages: CachedQuery<SessionListPage> = new CachedQuery(() =>
      readPage(0, Math.max(SESSION_PAGE, pages.snapshot().data?.sessions.length ?? 0)),
    )
    return pages
  })
  // Changes when the computer adds or removes a chat. The pages are then reloaded.
  const listedChatIds = useWorkspaceSelector(({ sessions }) =>
    sessions.flatMap(chat => (chat.projectId === projectId && !isStarting(chat) ? chat.id : [])).join('\n'),
  )
  const shouldLoad = enabled && debouncedQuery === query
  const { data: loaded } = useQueryResult(cachedPages, shouldLoad ? listedChatIds : null)
  // Load also while the computer is offline: the phone can answer from its stored lists.
  useEffect(() => {
    if (shouldLoad) void cachedPages.load()
  }, [cachedPages, shouldLoad])

  // A ref, because a second quick tap can come before the state `loadingMore` is updated.
  const loading = useRef(false)
  const [loadingMore, setLoadingMore] = useState(false)
  if (!loaded) return null
  const loadMore = async () => {
    if (!loaded.hasMore || loading.current) return
    loading.current = true
    setLoadingMore(true)
    // After a failure, `hasMore` is still true, so the user can try again.
    const next = await readPage(loaded.sessions.length).catch(() => null)
    // Drop this page if the displayed chats were reloaded meanwhile, because it may no longer follow directly after
    // them.
    if (next && cachedPages.snapshot().data === loaded) cachedPages.set(appendPage(loaded, next))
    loading.current = false
    setLoadingMore(false)
  }
  return { ...loaded, loadMore, loadingMore }
}

/** True if the computer doesn't have the chat yet, because its first message is still waiting to be sent. */
const isStarting = ({ modelName }: SessionSummary) => modelName === undefined

/**
 * Returns the chats in `pages`, with newer data from `live` where there is any, below the chats that are still starting.
 * Without `pages`, returns all chats in `live`. Chats that aren't in `pages` must match the query.
 */
export function visibleSessions(
  pages: SessionListPage | null,
  live: readonly SessionSummary[],
  query: string,
  edited: ProjectAndChatLists['edited'],
): SessionSummary[] {
  const searchText = normalizeForSearch(query.trim())
  const searchableTexts = ({ title, model, branch }: SessionSummary) => [title, model, branch]
  const matching = live.filter(chat =>
    searchableTexts(chat).some(text => normalizeForSearch(text).includes(searchText)),
  )
  if (!pages) return matching
  const loadedIds = new Set(pages.sessions.map(({ id }) => id))
  const starting = matching.filter(chat => isStarting(chat) && !loadedIds.has(chat.id))
  const fresh = new Map(live.map(chat => [chat.id, chat]))
  return [...starting, ...pages.sessions.flatMap(chat => fresh.get(chat.id) ?? edited(chat) ?? [])]
}
