// Chats beyond the newest ones: a project's, page by page, and what a search finds.
import { harnessOf } from '../agentProviders'
import { listOf, numberOf, recordOf, timeOf } from '../tools/payload'
import type { Computer } from './computer'
import type { SessionPage, SessionSummary } from './records'
import { isListedThread, newestFirst, sessionRow } from './rows'

export interface SessionQuery {
  projectId: string
  /** A piece of the title, in any case. */
  query?: string
  offset?: number
  limit?: number
  /** Milliseconds; older chats are left out. */
  since?: number
  hiddenHarnesses?: readonly string[]
}

export async function sessionPage(computer: Computer, wanted: SessionQuery): Promise<SessionPage> {
  await computer.live.whenShellReady()
  const { projectId, query = '', offset = 0, limit = 30, since = 0, hiddenHarnesses = [] } = wanted
  const words = query.trim().toLowerCase()
  const matching = [...computer.live.threads.values()].filter(
    thread =>
      thread.projectId === projectId &&
      isListedThread(thread) &&
      thread.title.toLowerCase().includes(words) &&
      timeOf(thread.updatedAt) >= since &&
      !hiddenHarnesses.includes(harnessOf(thread.modelSelection.provider)),
  )
  const end = offset + limit
  return {
    sessions: newestFirst(matching)
      .slice(offset, end)
      .map(thread => sessionRow(computer, thread)),
    hasMore: end < matching.length,
  }
}

export interface SearchHit {
  threadId: string
  excerpt: string
  matchCount: number
  /** Absent when the chat is not one that lists show. */
  session?: SessionSummary
}

export async function searchSessions(
  computer: Computer,
  { query = '', limit = 30 }: { query?: string; limit?: number },
): Promise<{ hits: SearchHit[] }> {
  const words = query.trim()
  if (!words) return { hits: [] }
  await computer.live.whenShellReady()
  const reply = await computer.link.request('orchestration.searchThreads', {
    query: words,
    ...(limit > 0 && { limit: Math.floor(limit) }),
  })
  return { hits: listOf(recordOf(reply).matches).flatMap(match => hitOf(computer, match) ?? []) }
}

function hitOf(computer: Computer, match: unknown): SearchHit | null {
  const { threadId, excerpt, matchCount } = recordOf(match)
  if (typeof threadId !== 'string') return null
  const thread = computer.live.threads.get(threadId)
  return {
    threadId,
    excerpt: typeof excerpt === 'string' ? excerpt : '',
    matchCount: numberOf(matchCount) ?? 0,
    ...(thread && isListedThread(thread) && { session: sessionRow(computer, thread) }),
  }
}
