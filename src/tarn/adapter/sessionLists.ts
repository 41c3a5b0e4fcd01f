// Chats beyond the newest ones: a project's, page by page, and what a search finds.
import { asSearched, withStraightQuotes } from '@/i18n/asSearched'
import { harnessOf } from '../agentProviders'
import { id, list, number, or, record, type Shaped, text } from '../shapes/shapes'
import { timeOf } from '../tools/payload'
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
  const words = asSearched(query.trim())
  const matching = [...computer.live.threads.values()].filter(
    thread =>
      thread.projectId === projectId &&
      isListedThread(thread) &&
      asSearched(thread.title).includes(words) &&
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

const match = record({ threadId: id, excerpt: or(text, ''), matchCount: or(number, 0) })
const found = record({ matches: or(list(match), []) })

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
  const most = limit > 0 && { limit: Math.floor(limit) }
  // The computer tells bent quotes from straight ones.
  const answers = [...new Set([words, withStraightQuotes(words)])].map(query =>
    computer.ask('orchestration.searchThreads', { query, ...most }, found),
  )
  const matches = (await Promise.all(answers)).flatMap(answer => answer.matches)
  const byThread = new Map(matches.map(each => [each.threadId, each]))
  return { hits: [...byThread.values()].map(each => hitOf(computer, each)) }
}

function hitOf(computer: Computer, { threadId, excerpt, matchCount }: Shaped<typeof match>): SearchHit {
  const thread = computer.live.threads.get(threadId)
  return {
    threadId,
    excerpt,
    matchCount,
    ...(thread && isListedThread(thread) && { session: sessionRow(computer, thread) }),
  }
}
