// Finds the changes in the lists of chats that are worth a notification.
import type { Catalog, HubChat, SessionSummary, UserRequest } from '@/tarn/adapter/workspaceCatalog'

export interface NotifiableSessionEvent {
  category: 'agentInput' | 'agentFinished'
  title: string
  projectId: string
  /** Id of the hub whose worker uses this chat. */
  hubId?: string
  waiting?: UserRequest
  /** True if the agent has completed its work, and neither failed nor was interrupted. */
  finished?: boolean
  /** True if the agent has replied, but agents that work for it are still busy. */
  hasBusyWorkers?: boolean
  /** The chat that a tap on the notification opens. */
  opens: { projectId: string; sessionId: string } | { hubId: string; threadId?: string }
}

type Snapshot = ReadonlyMap<string, Pick<SessionSummary, 'busy' | 'waiting'>>

export class SessionStatusChangeDetector {
  private lastLists: { sessions: Snapshot; hubs: ReadonlyMap<string, HubChat> } | null = null

  /**
   * Call this with every new state of the lists. Changes that happened while the computer was unreachable are not
   * reported later.
   */
  detectEvents({
    catalog: { sessions, hubChats = [] },
    catalogIsCurrent,
  }: CatalogWithSyncState): NotifiableSessionEvent[] {
    const before = this.lastLists
    this.lastLists = null
    if (!catalogIsCurrent) return []
    const listed = new Map(sessions.map(({ id, busy, waiting }) => [id, { busy, waiting }]))
    // Skip hub chats that are also in `sessions`, so that they aren't reported twice.
    const hubs = new Map(hubChats.filter(({ id }) => !listed.has(id)).map(chat => [chat.id, chat]))
    this.lastLists = { sessions: listed, hubs }
    if (!before) return []
    const hubsWithBusyWorkers = new Set(
      hubChats.filter(({ own, busy }) => !own && busy).map(({ hubId }) => hubId),
    )
    return [...sessionEvents(before.sessions, sessions), ...hubEvents(before.hubs, hubs, hubsWithBusyWorkers)]
  }
}

interface CatalogWithSyncState {
  catalog: Pick<Catalog, 'sessions' | 'hubChats'>
  catalogIsCurrent: boolean
}

/**
 * Finds chats that have begun to wait for the user or have stopped working. Skips chats that weren't in the previous
 * lists, because they may be old.
 */
function sessionEvents(before: Snapshot, sessions: readonly SessionSummary[]): NotifiableSessionEvent[] {
  return sessions.flatMap((session): NotifiableSessionEvent[] => {
    const { id, projectId, hubId, title, busy, waiting, finished } = session
    const was = before.get(id)
    if (!was) return []
    const chat = { title, projectId, hubId, opens: { projectId, sessionId: id } }
    if (waiting) return waiting === was.waiting ? [] : [{ ...chat, category: 'agentInput', waiting }]
    return was.busy && !busy ? [{ ...chat, category: 'agentFinished', finished }] : []
  })
}

/**
 * Finds the same events in hubs, but skips hubs that weren't in the previous lists. A hub's workers (chats that work
 * for it) are listed only while they are working or waiting for the user, so the end of their work isn't reported.
 */
function hubEvents(
  before: ReadonlyMap<string, HubChat>,
  now: ReadonlyMap<string, HubChat>,
  hubsWithBusyWorkers: ReadonlySet<string>,
): NotifiableSessionEvent[] {
  const previousHubIds = new Set([...before.values()].map(({ hubId }) => hubId))
  return [...now.values()].flatMap(
    ({ id, hubId, name, own, busy, waiting, finished }): NotifiableSessionEvent[] => {
      if (!previousHubIds.has(hubId)) return []
      const was = before.get(id)
      const opens = own ? { hubId } : { hubId, threadId: id }
      const chat = { title: name, projectId: hubId, opens }
      if (waiting) return waiting === was?.waiting ? [] : [{ ...chat, category: 'agentInput', waiting }]
      const hasBusyWorkers = hubsWithBusyWorkers.has(hubId)
      return was?.busy && !busy ? [{ ...chat, category: 'agentFinished', finished, hasBusyWorkers }] : []
    },
  )
}
