// The recent conversations in one list, newest first: chats of this phone's projects, Tarnbots, and rooms. Also has the
// texts that describe each of them.
import { t } from '@/i18n'
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import {
  type ActivityStatus,
  chatActivity,
  roomActivity,
  tarnbotActivityStatus,
} from '@/tarn/adapter/activityStatus'
import type { Project, SessionSummary, Tarnbot, TarnbotRoom } from '@/tarn/adapter/workspaceCatalog'
import { chatTime } from '@/ui/time/timeLabels'

interface Recent {
  /** Unique across all kinds of conversations. */
  key: string
  /** Time of the last activity in ms, or 0 if there was none. */
  at: number
}

export interface RecentChatEntry extends Recent {
  kind: 'chat'
  chat: SessionSummary
  /** Name of the project; empty for a chat without a project. */
  project: string
  status: ActivityStatus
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

export type RecentConversation = RecentChatEntry | RecentTarnbot | RecentRoom

interface RecentQuery {
  chats: readonly SessionSummary[]
  projects: readonly Project[]
  query?: string
  limit?: number
}

interface RecentQueryWithTarnbots extends RecentQuery {
  tarnbots: readonly Tarnbot[]
  rooms: readonly TarnbotRoom[]
}

export function recentConversations(options: RecentQueryWithTarnbots): RecentConversation[]
export function recentConversations(options: RecentQuery): RecentChatEntry[]
export function recentConversations({
  chats,
  projects,
  tarnbots = [],
  rooms = [],
  query = '',
  limit,
}: RecentQuery & Partial<RecentQueryWithTarnbots>): RecentConversation[] {
  const matches = createMatcher(query)
  const matchesNameOrMessage = ({ name, lastMessage }: Tarnbot | TarnbotRoom) =>
    matches(name) || matches(lastMessage)
  const found: RecentConversation[] = [
    ...chatRows(chats, projects, matches),
    ...tarnbots.filter(matchesNameOrMessage).map(recentTarnbot),
    ...rooms.filter(matchesNameOrMessage).map(recentRoom),
  ]
  return found.sort(compareNewestFirst).slice(0, limit)
}

export function compareNewestFirst(a: Recent, b: Recent): number {
  return b.at - a.at || (a.key < b.key ? -1 : a.key > b.key ? 1 : 0)
}

function createMatcher(query: string): (text: string) => boolean {
  const normalizedQuery = normalizeForSearch(query.trim())
  return text => normalizedQuery === '' || normalizeForSearch(text).includes(normalizedQuery)
}

function chatRows(
  chats: readonly SessionSummary[],
  projects: readonly Project[],
  matches: (text: string) => boolean,
): RecentChatEntry[] {
  // Match the name of each project only once, because many chats share a project.
  const projectsById = new Map(projects.map(({ id, name }) => [id, { name, matches: matches(name) }]))
  const seen = new Set<string>()
  const found: RecentChatEntry[] = []
  for (const chat of chats) {
    const project = projectsById.get(chat.projectId)
    if (!project || seen.has(chat.id)) continue
    // Keep only the first row of each chat. Later rows can be search results, which may still have an old title.
    seen.add(chat.id)
    if (project.matches || matches(chat.title)) found.push(chatToRecentChat(chat, project.name))
  }
  return found
}

const cachedRows = new WeakMap<object, RecentConversation>()

/** Returns the same row for an unchanged record, so that lists render only what has changed. */
function cachedRow<Row extends RecentConversation>(
  record: object,
  make: () => Row,
  isValid = (_before: Row) => true,
): Row {
  const before = cachedRows.get(record) as Row | undefined
  if (before && isValid(before)) return before
  const row = make()
  cachedRows.set(record, row)
  return row
}

export function chatToRecentChat(chat: SessionSummary, projectName: string): RecentChatEntry {
  const make = (): RecentChatEntry => {
    const { id, updatedAt: at, pinned = false } = chat
    return {
      kind: 'chat',
      key: `chat:${id}`,
      at,
      chat,
      project: projectName,
      status: chatActivity(chat),
      pinned,
    }
  }
  return cachedRow(chat, make, before => before.project === projectName)
}

function recentTarnbot(tarnbot: Tarnbot): RecentTarnbot {
  return cachedRow(tarnbot, () => {
    return { kind: 'tarnbot', key: `tarnbot:${tarnbot.id}`, at: tarnbot.lastActiveAt, tarnbot }
  })
}

function recentRoom(room: TarnbotRoom): RecentRoom {
  return cachedRow(room, () => ({ kind: 'room', key: `room:${room.id}`, at: room.lastActiveAt, room }))
}

export function conversationActivity(conversation: RecentConversation): ActivityStatus {
  if (conversation.kind === 'chat') return conversation.status
  return conversation.kind === 'room'
    ? roomActivity(conversation.room)
    : tarnbotActivityStatus(conversation.tarnbot)
}

interface ConversationStatusLine {
  text: string
  status: ActivityStatus
}

/** What is happening in the conversation, or when it was last active. */
export function recentLine(conversation: RecentConversation, now: number): ConversationStatusLine {
  const status = conversationActivity(conversation)
  if (status === 'waiting') return { status, text: t('Needs you') }
  if (status === 'working') return { status, text: t('Working…') }
  return { status, text: conversation.at ? chatTime(conversation.at, now) : '' }
}

/** Accessibility label for the row of a chat. */
export function chatRowLabel(title: string, project: string, state: string): string {
  return project
    ? t('{title}, in {project}, {state}', { title, project, state })
    : t('{name}, {detail}', { name: title, detail: state })
}
