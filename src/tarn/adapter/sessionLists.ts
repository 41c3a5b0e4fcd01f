// Chats beyond the newest ones: all chats of a project, page by page, and search results.
import { normalizeForSearch, withStraightQuotes } from '@/i18n/normalizeForSearch'
import { harnessOf } from '../agentProviders'
import { id, list, number, or, record, type ShapeValue, text } from '../shapes/shapes'
import { parseIsoTime } from '../tools/payloadValues'
import type { ComputerClient } from './computerClient'
import { isListedThread, sortNewestFirst, toSessionSummary } from './listedProjectsAndChats'
import type { SessionListPage, SessionSummary } from './workspaceCatalog'

export interface SessionListQuery {
  projectId: string
  /** Part of the title. Upper and lower case are treated as equal. */
  query?: string
  offset?: number
  limit?: number
  /** In milliseconds. Older chats are left out. */
  since?: number
  hiddenHarnesses?: readonly string[]
}

/**
 * Works on the threads already held in `computer.live`, so offsets count into the list as it
 * stands at this call. A chat that is updated between two calls can change places and show up on
 * both pages or on neither.
 */
export async function sessionPage(
  computer: ComputerClient,
  params: SessionListQuery,
): Promise<SessionListPage> {
  await computer.live.whenShellReady()
  const { projectId, query = '', offset = 0, limit = 30, since = 0, hiddenHarnesses = [] } = params
  const searchText = normalizeForSearch(query.trim())
  // Query and title go through the same normalizer, so they are compared in the same form. `since`
  // is inclusive: a chat updated exactly then stays in.
  const matching = [...computer.live.threads.values()].filter(
    thread =>
      thread.projectId === projectId &&
      isListedThread(thread) &&
      normalizeForSearch(thread.title).includes(searchText) &&
      parseIsoTime(thread.updatedAt) >= since &&
      !hiddenHarnesses.includes(harnessOf(thread.modelSelection.provider)),
  )
  // With offset 30, limit 30 and 60 matches, `end` is 60, and 60 < 60 is false, so this page is
  // the last. With 61 matches, `hasMore` is true.
  const end = offset + limit
  // Sort before slicing, or a page would hold the newest of an arbitrary part. Summaries are built
  // for the chats of this page only.
  return {
    sessions: sortNewestFirst(matching)
      .slice(offset, end)
      .map(thread => toSessionSummary(computer, thread)),
    hasMore: end < matching.length,
  }
}

const searchMatchShape = record({ threadId: id, excerpt: or(text, ''), matchCount: or(number, 0) })
const searchResponseShape = record({ matches: or(list(searchMatchShape), []) })

export interface SessionSearchHit {
  threadId: string
  excerpt: string
  matchCount: number
  /** Absent for a chat that lists don't show. */
  session?: SessionSummary
}

export async function searchSessions(
  computer: ComputerClient,
  { query = '', limit = 30 }: { query?: string; limit?: number },
): Promise<{ hits: SessionSearchHit[] }> {
  const searchText = query.trim()
  if (!searchText) return { hits: [] }
  await computer.live.whenShellReady()
  // A limit of zero or less gives `false`, and spreading that adds no `limit` field to the query.
  // A limit of 7.9 is sent as 7. It applies to each search separately, so two searches can
  // together bring more hits.
  const maxHits = limit > 0 && { limit: Math.floor(limit) }
  // The computer's search distinguishes curly from straight quotes, so search for both.
  const responses = [...new Set([searchText, withStraightQuotes(searchText)])].map(query =>
    computer.query('orchestration.searchThreads', { query, ...maxHits }, searchResponseShape),
  )
  const matches = (await Promise.all(responses)).flatMap(response => response.matches)
  // One hit per chat. If both searches find the same chat, it keeps the place of the first match
  // but takes the excerpt and count of the later one; the counts aren't added up.
  const byThread = new Map(matches.map(each => [each.threadId, each]))
  return { hits: [...byThread.values()].map(each => toSearchHit(computer, each)) }
}

function toSearchHit(
  computer: ComputerClient,
  { threadId, excerpt, matchCount }: ShapeValue<typeof searchMatchShape>,
): SessionSearchHit {
  const thread = computer.live.threads.get(threadId)
  // If the thread is unknown or isn't listed, the spread adds nothing. The hit is still returned,
  // just without the `session` key.
  return {
    threadId,
    excerpt,
    matchCount,
    ...(thread && isListedThread(thread) && { session: toSessionSummary(computer, thread) }),
  }
}
