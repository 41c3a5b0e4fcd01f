// The chats of this phone's projects, its Tarnbots and their rooms in one list, newest first.
import type { Project, SessionSummary, Tarnbot, TarnbotRoom } from '@/tarn/adapter/records'

/**
 * Brings chats, tarnbots and rooms into one shape with a key and a time, tagged by `kind` so that
 * callers can tell them apart. Chats are first joined with their projects' names, then each kind
 * is filtered by the search, and the merged rows are sorted and cut to the limit last. Callers
 * that ask for chats alone get the narrower type through an overload.
 */
interface Recent {
  /** Unique among all kinds. */
  key: string
  at: number
}

export interface RecentChat extends Recent {
  kind: 'chat'
  chat: SessionSummary
  /** Its name; empty for a chat without a project. */
  project: string
  /**
   * Waiting wins over working: a chat that is busy and also waits for an answer is "waiting".
   */
  status: 'waiting' | 'working' | 'idle'
  pinned: boolean
}

export interface RecentTarnbot extends Recent {
  kind: 'tarnbot'
  tarnbot: Tarnbot
}

export interface RecentRoom extends Recent {
  kind: 'room'
  room: TarnbotRoom
}

export type RecentConversation = RecentChat | RecentTarnbot | RecentRoom

export interface RecentQuery {
  chats: readonly SessionSummary[]
  projects: readonly Project[]
  query?: string
  limit?: number
}

interface WithCompanions extends RecentQuery {
  tarnbots: readonly Tarnbot[]
  rooms: readonly TarnbotRoom[]
}

export function recentConversations(asked: WithCompanions): RecentConversation[]
export function recentConversations(asked: RecentQuery): RecentChat[]
export function recentConversations({
  chats,
  projects,
  tarnbots = [],
  rooms = [],
  query = '',
  limit,
}: RecentQuery & Partial<WithCompanions>): RecentConversation[] {
  const wanted = query.trim().toLowerCase()
  // An empty search keeps everything, since every text includes "". Otherwise " Log " becomes
  // "log" and finds "Login".
  const matches = (...texts: string[]) => texts.some(text => text.toLowerCase().includes(wanted))
  const speaks = ({ name, lastMessage }: Tarnbot | TarnbotRoom) => matches(name, lastMessage)
  const rows: RecentConversation[] = [
    ...chatRows(chats, projects).filter(({ chat, project }) => matches(chat.title, project)),
    ...tarnbots.filter(speaks).map(tarnbot => {
      return { kind: 'tarnbot', key: `tarnbot:${tarnbot.id}`, at: tarnbot.lastActiveAt, tarnbot } as const
    }),
    ...rooms.filter(speaks).map(room => {
      return { kind: 'room', key: `room:${room.id}`, at: room.lastActiveAt, room } as const
    }),
  ]
  // Equal times are ordered by key, so rows don't swap places between calls. Without a limit,
  // `slice(0, undefined)` keeps all rows.
  return rows.sort((a, b) => b.at - a.at || (a.key < b.key ? -1 : 1)).slice(0, limit)
}

function chatRows(chats: readonly SessionSummary[], projects: readonly Project[]): RecentChat[] {
  const names = new Map(projects.map(({ id, name }) => [id, name]))
  const seen = new Set<string>()
  return chats.flatMap((chat): RecentChat[] => {
    const project = names.get(chat.projectId)
    // Drops chats whose project isn't listed and repeats of an id, of which the first stays. The
    // test is for undefined because an empty project name is valid.
    if (project === undefined || seen.has(chat.id)) return []
    seen.add(chat.id)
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
}
