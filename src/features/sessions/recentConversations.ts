// The chats of this phone's projects, its Tarnbots and their rooms in one list, newest first, and what is said of
// each of them.
import { t } from '@/i18n'
import { asSearched } from '@/i18n/asSearched'
import type { Project, SessionSummary, Tarnbot, TarnbotRoom } from '@/tarn/adapter/records'
import { chatStanding, roomStanding, type Standing, tarnbotStanding } from '@/tarn/adapter/standing'
import { chatTime } from '@/ui/time/timeWords'

interface Recent {
  /** Unique among all kinds. */
  key: string
  /** 0 when nothing ever happened in it. */
  at: number
}

export interface RecentChat extends Recent {
  kind: 'chat'
  chat: SessionSummary
  /** Its name; empty for a chat without a project. */
  project: string
  status: Standing
  pinned: boolean
}

interface RecentTarnbot extends Recent {
  kind: 'tarnbot'
  tarnbot: Tarnbot
}

interface RecentRoom extends Recent {
  kind: 'room'
  room: TarnbotRoom
}

export type RecentConversation = RecentChat | RecentTarnbot | RecentRoom

interface RecentQuery {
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
  const matches = matcher(query)
  const speaks = ({ name, lastMessage }: Tarnbot | TarnbotRoom) => matches(name) || matches(lastMessage)
  const found: RecentConversation[] = [
    ...chatRows(chats, projects, matches),
    ...tarnbots.filter(speaks).map(recentTarnbot),
    ...rooms.filter(speaks).map(recentRoom),
  ]
  return found.sort(newestFirst).slice(0, limit)
}

export function newestFirst(a: Recent, b: Recent): number {
  return b.at - a.at || (a.key < b.key ? -1 : a.key > b.key ? 1 : 0)
}

function matcher(query: string): (text: string) => boolean {
  const wanted = asSearched(query.trim())
  return text => wanted === '' || asSearched(text).includes(wanted)
}

function chatRows(
  chats: readonly SessionSummary[],
  projects: readonly Project[],
  matches: (text: string) => boolean,
): RecentChat[] {
  // Many chats share a project: its name is searched once.
  const places = new Map(projects.map(({ id, name }) => [id, { name, matches: matches(name) }]))
  const seen = new Set<string>()
  const found: RecentChat[] = []
  for (const chat of chats) {
    const place = places.get(chat.projectId)
    if (!place || seen.has(chat.id)) continue
    // What comes after it, as from a search, may be older: it was found by a name that it had.
    seen.add(chat.id)
    if (place.matches || matches(chat.title)) found.push(recentChat(chat, place.name))
  }
  return found
}

const rows = new WeakMap<object, RecentConversation>()

/** An unchanged record keeps its row, so that lists draw only what changed. */
function kept<Row extends RecentConversation>(
  record: object,
  make: () => Row,
  holds = (_before: Row) => true,
): Row {
  const before = rows.get(record) as Row | undefined
  if (before && holds(before)) return before
  const row = make()
  rows.set(record, row)
  return row
}

export function recentChat(chat: SessionSummary, project: string): RecentChat {
  const make = (): RecentChat => {
    const { id, updatedAt: at, pinned = false } = chat
    return { kind: 'chat', key: `chat:${id}`, at, chat, project, status: chatStanding(chat), pinned }
  }
  return kept(chat, make, before => before.project === project)
}

function recentTarnbot(tarnbot: Tarnbot): RecentTarnbot {
  return kept(tarnbot, () => {
    return { kind: 'tarnbot', key: `tarnbot:${tarnbot.id}`, at: tarnbot.lastActiveAt, tarnbot }
  })
}

function recentRoom(room: TarnbotRoom): RecentRoom {
  return kept(room, () => ({ kind: 'room', key: `room:${room.id}`, at: room.lastActiveAt, room }))
}

export function standingOf(row: RecentConversation): Standing {
  if (row.kind === 'chat') return row.status
  return row.kind === 'room' ? roomStanding(row.room) : tarnbotStanding(row.tarnbot)
}

interface RecentLine {
  text: string
  status: Standing
}

/** What goes on in it, or when something last did. */
export function recentLine(row: RecentConversation, now: number): RecentLine {
  const status = standingOf(row)
  if (status === 'waiting') return { status, text: t('Needs you') }
  if (status === 'working') return { status, text: t('Working…') }
  return { status, text: row.at ? chatTime(row.at, now) : '' }
}

/** As screen readers say a chat's row. */
export function chatRowLabel(title: string, project: string, state: string): string {
  return project
    ? t('{title}, in {project}, {state}', { title, project, state })
    : t('{name}, {detail}', { name: title, detail: state })
}
