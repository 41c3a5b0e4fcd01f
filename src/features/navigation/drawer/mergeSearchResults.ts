// Merges the results of three searches into one list: the phone's filter of its own lists, the search by title, and the
// computer's full-text search.

import {
  chatToRecentChat,
  type RecentConversation,
  recentConversations,
} from '@/features/sessions/recentConversations'
import type { Project, SessionSummary, Tarnbot, TarnbotRoom } from '@/tarn/adapter/workspaceCatalog'
import type { ThreadSearchHit } from './conversationSearch'

export interface ConversationSearchResult {
  row: RecentConversation
  /** Full-text match in this conversation; undefined if only the name matches. */
  searchHit?: ThreadSearchHit
}

interface SearchMatches {
  query: string
  /** Chats in the workspace lists. They take precedence, because their data is the most recent. */
  sessions: readonly SessionSummary[]
  /** Chats found by their title. */
  titleMatches: readonly SessionSummary[]
  hits: readonly ThreadSearchHit[]
  projects: readonly Project[]
  tarnbots: readonly Tarnbot[]
  rooms: readonly TarnbotRoom[]
  /**
   * Applies changes that the user made on this phone, such as a new title. Returns null for a chat that was deleted or
   * archived here.
   */
  edited: (session: SessionSummary) => SessionSummary | null
}

/**
 * Matches by name come first, sorted from newest to oldest. Chats in which only a message matches follow, in the
 * computer's order.
 */
export function mergeSearchResults({
  query,
  sessions,
  titleMatches,
  hits,
  edited,
  ...lists
}: SearchMatches): ConversationSearchResult[] {
  const chats = [...sessions, ...titleMatches.flatMap(chat => edited(chat) ?? [])]
  const hitsByThread = new Map(hits.map(hit => [hit.threadId, hit]))
  const results: ConversationSearchResult[] = recentConversations({ chats, query, ...lists }).map(row => {
    return { row, searchHit: row.kind === 'chat' ? hitsByThread.get(row.chat.id) : undefined }
  })
  const listedKeys = new Set(results.map(({ row }) => row.key))
  const projectNames = new Map(lists.projects.map(({ id, name }) => [id, name]))
  const chatsById = new Map(chats.toReversed().map(chat => [chat.id, chat]))
  for (const hit of hits) {
    const chat = chatsById.get(hit.threadId) ?? (hit.session && edited(hit.session))
    if (!chat) continue
    const project = projectNames.get(chat.projectId)
    if (project === undefined) continue
    const row = chatToRecentChat(chat, project)
    if (listedKeys.has(row.key)) continue
    listedKeys.add(row.key)
    results.push({ row, searchHit: hitsByThread.get(chat.id) })
  }
  return results
}
