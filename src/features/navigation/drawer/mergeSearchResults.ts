// One list of what the phone's own filter, the search by title and the search through every word have found.

import {
  chatToRecentChat,
  type RecentConversation,
  recentConversations,
} from '@/features/sessions/recentConversations'
import type { Project, SessionSummary, Tarnbot, TarnbotRoom } from '@/tarn/adapter/records'
import type { ThreadSearchHit } from './conversationSearch'

export interface ConversationSearchResult {
  row: RecentConversation
  /** What was said there; absent where only a name matches. */
  searchHit?: ThreadSearchHit
}

interface SearchMatches {
  query: string
  /** The workspace's own come first: they are the freshest. */
  sessions: readonly SessionSummary[]
  /** By title. */
  titleMatches: readonly SessionSummary[]
  hits: readonly ThreadSearchHit[]
  projects: readonly Project[]
  tarnbots: readonly Tarnbot[]
  rooms: readonly TarnbotRoom[]
  /** A chat as the user left it; null when it was deleted here. */
  edited: (session: SessionSummary) => SessionSummary | null
}

/** By the time of the last activity; then those in which the words were only said, as the computer orders them. */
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
