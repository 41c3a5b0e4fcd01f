// What changed among the chats that is worth telling somebody who looks elsewhere.
import type { Catalog, HubChat, SessionSummary, Wish } from '@/tarn/adapter/records'

export interface SessionNews {
  category: 'agentInput' | 'agentFinished'
  title: string
  /** Whose setting says whether it is told. */
  projectId: string
  waiting?: Wish
  /** The chat that a tap on it opens. */
  opens: { projectId: string; sessionId: string } | { hubId: string; threadId?: string }
}

type Snapshot = ReadonlyMap<string, Pick<SessionSummary, 'busy' | 'waiting'>>

export class SessionWatch {
  private last: { sessions: Snapshot; hubs: ReadonlyMap<string, HubChat> } | null = null

  /** Takes every state of the lists in turn. What changed while the computer was away is no news afterwards. */
  look({ catalog: { sessions, hubChats = [] }, catalogIsCurrent }: Seen): SessionNews[] {
    const before = this.last
    this.last = null
    if (!catalogIsCurrent) return []
    const listed = new Map(sessions.map(({ id, busy, waiting }) => [id, { busy, waiting }]))
    // Workers in the user's own projects are chats like any other.
    const hubs = new Map(hubChats.filter(({ id }) => !listed.has(id)).map(chat => [chat.id, chat]))
    this.last = { sessions: listed, hubs }
    return before ? [...newsSince(before.sessions, sessions), ...hubNews(before.hubs, hubs)] : []
  }
}

interface Seen {
  catalog: Pick<Catalog, 'sessions' | 'hubChats'>
  catalogIsCurrent: boolean
}

/** Chats that were not there before tell nothing: they may be old ones that only came into view. */
function newsSince(before: Snapshot, sessions: readonly SessionSummary[]): SessionNews[] {
  return sessions.flatMap(({ id, projectId, title, busy, waiting }): SessionNews[] => {
    const was = before.get(id)
    if (!was) return []
    const chat = { title, projectId, opens: { projectId, sessionId: id } }
    if (waiting) return waiting === was.waiting ? [] : [{ ...chat, category: 'agentInput', waiting }]
    return was.busy && !busy ? [{ ...chat, category: 'agentFinished' }] : []
  })
}

/** Workers are known only while they wait: what they did, their hub tells. A hub that comes into view tells nothing. */
function hubNews(before: ReadonlyMap<string, HubChat>, now: ReadonlyMap<string, HubChat>): SessionNews[] {
  const known = new Set([...before.values()].map(({ hubId }) => hubId))
  return [...now.values()].flatMap(({ id, hubId, name, own, busy, waiting }): SessionNews[] => {
    if (!known.has(hubId)) return []
    const was = before.get(id)
    const opens = own ? { hubId } : { hubId, threadId: id }
    const chat = { title: name, projectId: hubId, opens }
    if (waiting) return waiting === was?.waiting ? [] : [{ ...chat, category: 'agentInput', waiting }]
    return was?.busy && !busy ? [{ ...chat, category: 'agentFinished' }] : []
  })
}
