// What changed among the chats that is worth telling somebody who looks elsewhere.
import type { Catalog, HubChat, SessionSummary, UserRequest } from '@/tarn/adapter/records'

export interface NotifiableSessionEvent {
  category: 'agentInput' | 'agentFinished'
  title: string
  /** Whose setting says whether it is told. */
  projectId: string
  waiting?: UserRequest
  /** The chat that a tap on it opens. */
  opens: { projectId: string; sessionId: string } | { hubId: string; threadId?: string }
}

type Snapshot = ReadonlyMap<string, Pick<SessionSummary, 'busy' | 'waiting'>>

export class SessionEventDetector {
  private lastLists: { sessions: Snapshot; hubs: ReadonlyMap<string, HubChat> } | null = null

  /** Takes every state of the lists in turn. What changed while the computer was away is no news afterwards. */
  detectEvents({
    catalog: { sessions, hubChats = [] },
    catalogIsCurrent,
  }: CatalogWithSyncState): NotifiableSessionEvent[] {
    const before = this.lastLists
    this.lastLists = null
    if (!catalogIsCurrent) return []
    const listed = new Map(sessions.map(({ id, busy, waiting }) => [id, { busy, waiting }]))
    // Workers in the user's own projects are chats like any other.
    const hubs = new Map(hubChats.filter(({ id }) => !listed.has(id)).map(chat => [chat.id, chat]))
    this.lastLists = { sessions: listed, hubs }
    return before ? [...sessionEvents(before.sessions, sessions), ...hubEvents(before.hubs, hubs)] : []
  }
}

interface CatalogWithSyncState {
  catalog: Pick<Catalog, 'sessions' | 'hubChats'>
  catalogIsCurrent: boolean
}

/** Chats that were not there before tell nothing: they may be old ones that only came into view. */
function sessionEvents(before: Snapshot, sessions: readonly SessionSummary[]): NotifiableSessionEvent[] {
  return sessions.flatMap(({ id, projectId, title, busy, waiting }): NotifiableSessionEvent[] => {
    const was = before.get(id)
    if (!was) return []
    const chat = { title, projectId, opens: { projectId, sessionId: id } }
    if (waiting) return waiting === was.waiting ? [] : [{ ...chat, category: 'agentInput', waiting }]
    return was.busy && !busy ? [{ ...chat, category: 'agentFinished' }] : []
  })
}

/** Workers are known only while they wait: what they did, their hub tells. A hub that comes into view tells nothing. */
function hubEvents(
  before: ReadonlyMap<string, HubChat>,
  now: ReadonlyMap<string, HubChat>,
): NotifiableSessionEvent[] {
  const known = new Set([...before.values()].map(({ hubId }) => hubId))
  return [...now.values()].flatMap(({ id, hubId, name, own, busy, waiting }): NotifiableSessionEvent[] => {
    if (!known.has(hubId)) return []
    const was = before.get(id)
    const opens = own ? { hubId } : { hubId, threadId: id }
    const chat = { title: name, projectId: hubId, opens }
    if (waiting) return waiting === was?.waiting ? [] : [{ ...chat, category: 'agentInput', waiting }]
    return was?.busy && !busy ? [{ ...chat, category: 'agentFinished' }] : []
  })
}
