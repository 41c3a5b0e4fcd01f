// All chats of a project, page by page: at once as they were seen last, then fresh.
import { useEffect, useRef, useState } from 'react'
import { useOfPairing } from '@/features/connection/perPairing'
import { Question, questionsOf } from '@/features/connection/question'
import { useConnectionSource } from '@/features/connection/useConnection'
import { useAnswer } from '@/features/connection/useRemote'
import { SESSION_PAGE } from '@/features/sessions/sessionLists'
import { useInWorkspace, type WorkspaceLists } from '@/features/sessions/useWorkspace'
import { asSearched } from '@/i18n/asSearched'
import type { SessionPage, SessionSummary } from '@/tarn/adapter/records'
import { useAfterPause } from '@/ui/useAfterPause'

/** So long nothing is typed before the computer is asked. */
const TYPING_PAUSE_MS = 250

/** New chats may have pushed some of the next page's from the one before it. */
function appendPage(held: SessionPage, next: SessionPage): SessionPage {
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
  const typed = useAfterPause(query, TYPING_PAUSE_MS)
  const { command } = useConnectionSource().value()
  const readPage = (offset: number, limit = SESSION_PAGE) =>
    command('sessions.list', { projectId, query, offset, limit })
  const question = useOfPairing(questionsOf).named(`chats\n${projectId}\n${query}`, () => {
    // All that is shown is read again: any of them may have been renamed or deleted.
    const pages: Question<SessionPage> = new Question(() =>
      readPage(0, Math.max(SESSION_PAGE, pages.snapshot().data?.sessions.length ?? 0)),
    )
    return pages
  })
  // A chat that came or went, here or at the computer.
  const listed = useInWorkspace(({ sessions }) =>
    sessions.flatMap(chat => (chat.projectId === projectId ? chat.id : [])).join('\n'),
  )
  const isAsked = enabled && typed === query
  const { data: held } = useAnswer(question, isAsked ? listed : null)
  // What the computer told last is known without it, too.
  useEffect(() => {
    if (isAsked) void question.look()
  }, [question, isAsked])

  // The state is drawn too late for the second of two quick presses.
  const loading = useRef(false)
  const [loadingMore, setLoadingMore] = useState(false)
  if (!held) return null
  const loadMore = async () => {
    if (!held.hasMore || loading.current) return
    loading.current = true
    setLoadingMore(true)
    // There are still more: they are asked for whenever somebody comes to the end.
    const next = await readPage(held.sessions.length).catch(() => null)
    // After a new first page it would leave a gap.
    if (next && question.snapshot().data === held) question.set(appendPage(held, next))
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
    const wanted = asSearched(query.trim())
    const names = ({ title, model, branch }: SessionSummary) => [title, model, branch]
    return live.filter(chat => names(chat).some(text => asSearched(text).includes(wanted)))
  }
  const fresh = new Map(live.map(chat => [chat.id, chat]))
  return pages.sessions.flatMap(chat => fresh.get(chat.id) ?? edited(chat) ?? [])
}
