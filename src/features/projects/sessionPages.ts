// All chats of a project, page by page: at once as they were seen last, then fresh.
import { useEffect, useRef, useState, useSyncExternalStore } from 'react'
import { useWhenBack } from '@/features/connection/useWhenBack'
import { useInWorkspace, type WorkspaceLists } from '@/features/sessions/useWorkspace'
import type { SessionPage, SessionSummary } from '@/tarn/adapter/records'
import { structuralEqual } from '@/tarn/structuralEqual'
import { createListeners } from '@/ui/listeners'

/** So long nothing is typed before the computer is asked. */
const TYPING_PAUSE_MS = 250

/** What was seen in this run of the app, by project and query. */
const seen = new Map<string, SessionPage>()
const listeners = createListeners()

function keep(key: string, page: SessionPage): void {
  seen.set(key, page)
  listeners.notify()
}

/** A fresh first page. One that says nothing new leaves the older pages in place. */
export function acceptFirstPage(held: SessionPage | undefined, fresh: SessionPage): SessionPage {
  const isKnown = (session: SessionSummary, at: number) => structuralEqual(session, held?.sessions[at])
  return held && fresh.sessions.length <= held.sessions.length && fresh.sessions.every(isKnown) ? held : fresh
}

/** New chats may have pushed some of the next page's from the one before it. */
export function appendPage(held: SessionPage, next: SessionPage): SessionPage {
  const known = new Set(held.sessions.map(({ id }) => id))
  return {
    sessions: [...held.sessions, ...next.sessions.filter(({ id }) => !known.has(id))],
    hasMore: next.hasMore,
  }
}

export interface SessionPages extends SessionPage {
  loadMore: () => Promise<void>
  loadingMore: boolean
}

/** Null until something is known. A failure leaves what is shown. */
export function useSessionPages(projectId: string, query = '', enabled = true): SessionPages | null {
  const key = `${projectId}\n${query}`
  const listSessions = useInWorkspace(workspace => workspace.listSessions)
  const read = () => seen.get(key)
  const held = useSyncExternalStore(listeners.subscribe, read, read)
  const [returns, setReturns] = useState(0)
  useWhenBack(() => setReturns(returns + 1))
  // A chat that came or went, here or at the computer.
  const listed = useInWorkspace(({ sessions }) =>
    sessions.flatMap(chat => (chat.projectId === projectId ? chat.id : [])).join('\n'),
  )

  // biome-ignore lint/correctness/useExhaustiveDependencies: either asks again
  useEffect(() => {
    if (!enabled) return
    let wanted = true
    const refresh = async () => {
      const fresh = await listSessions(projectId, query, 0).catch(() => null)
      if (fresh && wanted) keep(key, acceptFirstPage(seen.get(key), fresh))
    }
    const timer = setTimeout(refresh, query ? TYPING_PAUSE_MS : 0)
    return () => {
      wanted = false
      clearTimeout(timer)
    }
  }, [enabled, key, projectId, query, listSessions, returns, listed])

  // The state is drawn too late for the second of two quick presses.
  const loading = useRef(false)
  const [loadingMore, setLoadingMore] = useState(false)
  if (!held) return null
  const loadMore = async () => {
    if (!held.hasMore || loading.current) return
    loading.current = true
    setLoadingMore(true)
    const next = await listSessions(projectId, query, held.sessions.length).catch(() => null)
    // After a new first page it would leave a gap.
    if (next && seen.get(key) === held) keep(key, appendPage(held, next))
    loading.current = false
    setLoadingMore(false)
  }
  return { ...held, loadMore, loadingMore }
}

/** What the phone knows of a chat by now counts more than its page. */
export function visibleSessions(
  pages: SessionPage | null,
  live: readonly SessionSummary[],
  query: string,
  edited: WorkspaceLists['edited'],
): SessionSummary[] {
  if (!pages) {
    const wanted = query.trim().toLowerCase()
    const names = ({ title, model, branch }: SessionSummary) => [title, model, branch]
    return live.filter(chat => names(chat).some(text => text.toLowerCase().includes(wanted)))
  }
  const fresh = new Map(live.map(chat => [chat.id, chat]))
  return pages.sessions.flatMap(chat => fresh.get(chat.id) ?? edited(chat) ?? [])
}
