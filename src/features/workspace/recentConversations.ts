// The chats of this phone's projects, newest first.
import type { Project, SessionSummary } from '@/tarn/adapter/records'

export interface RecentChat {
  kind: 'chat'
  key: string
  at: number
  chat: SessionSummary
  /** Its name; empty for a chat without a project. */
  project: string
  status: 'waiting' | 'working' | 'idle'
  pinned: boolean
}

export type RecentConversation = RecentChat

export interface RecentQuery {
  chats: readonly SessionSummary[]
  projects: readonly Project[]
  query?: string
  limit?: number
}

export function recentConversations({
  chats,
  projects,
  query = '',
  limit,
}: RecentQuery): RecentConversation[] {
  const names = new Map(projects.map(({ id, name }) => [id, name]))
  const wanted = query.trim().toLowerCase()
  const seen = new Set<string>()
  const rows = chats.flatMap((chat): RecentConversation[] => {
    const project = names.get(chat.projectId)
    if (project === undefined || seen.has(chat.id)) return []
    seen.add(chat.id)
    if (wanted && !`${chat.title}\n${project}`.toLowerCase().includes(wanted)) return []
    return [
      {
        kind: 'chat',
        key: `chat:${chat.id}`,
        at: chat.updatedAt,
        chat,
        project,
        status: chat.waiting ? 'waiting' : chat.busy ? 'working' : 'idle',
        pinned: chat.pinned === true,
      },
    ]
  })
  return rows.sort((a, b) => b.at - a.at || (a.key < b.key ? -1 : 1)).slice(0, limit)
}
