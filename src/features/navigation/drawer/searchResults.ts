// One list of what the phone's own filter, the search by title and the search through every word have found.

import {
  type RecentConversation,
  recentChat,
  recentConversations,
} from '@/features/sessions/recentConversations'
import type { Project, SessionSummary, Tarnbot, TarnbotRoom } from '@/tarn/adapter/records'
import type { ThreadSearchHit } from './conversationSearch'

export interface SearchResult {
  row: RecentConversation
  /** What was said there; absent where only a name matches. */
  searchHit?: ThreadSearchHit
}

interface Found {
  query: string
  /** The workspace's own come first: they are the freshest. */
  sessions: readonly SessionSummary[]
  /** By title. */
  found: readonly SessionSummary[]
  hits: readonly ThreadSearchHit[]
  projects: readonly Project[]
  tarnbots: readonly Tarnbot[]
  rooms: readonly TarnbotRoom[]
  /** A chat as the user left it; null when it was deleted here. */
  edited: (session: SessionSummary) => SessionSummary | null
}

/** By the time of the last activity; then those in which the words were only said, as the computer orders them. */
export function searchResults({ query, sessions, found, hits, edited, ...lists }: Found): SearchResult[] {
  const chats = [...sessions, ...found.flatMap(chat => edited(chat) ?? [])]
  const hitOf = new Map(hits.map(hit => [hit.threadId, hit]))
  const results: SearchResult[] = recentConversations({ chats, query, ...lists }).map(row => {
    return { row, searchHit: row.kind === 'chat' ? hitOf.get(row.chat.id) : undefined }
  })
  const listed = new Set(results.map(({ row }) => row.key))
  const names = new Map(lists.projects.map(({ id, name }) => [id, name]))
  const known = new Map(chats.toReversed().map(chat => [chat.id, chat]))
  for (const hit of hits) {
    const chat = known.get(hit.threadId) ?? (hit.session && edited(hit.session))
    if (!chat) continue
    const project = names.get(chat.projectId)
    if (project === undefined) continue
    const row = recentChat(chat, project)
    if (listed.has(row.key)) continue
    listed.add(row.key)
    results.push({ row, searchHit: hitOf.get(chat.id) })
  }
  return results
}
