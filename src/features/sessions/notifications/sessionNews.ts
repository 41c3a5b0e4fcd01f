// What changed among the chats that is worth telling somebody who looks elsewhere.
import type { Catalog, SessionSummary } from '@/tarn/adapter/records'

export interface SessionNews {
  session: SessionSummary
  category: 'agentInput' | 'agentFinished'
}

type Snapshot = ReadonlyMap<string, Pick<SessionSummary, 'busy' | 'waiting'>>

export class SessionWatch {
  private last: Snapshot | null = null

  /** Takes every state of the lists in turn. What changed while the computer was away is no news afterwards. */
  look({ catalog: { sessions }, catalogIsCurrent }: Seen): SessionNews[] {
    const before = this.last
    this.last = catalogIsCurrent
      ? new Map(sessions.map(({ id, busy, waiting }) => [id, { busy, waiting }]))
      : null
    return before && this.last ? newsSince(before, sessions) : []
  }
}

interface Seen {
  catalog: Pick<Catalog, 'sessions'>
  catalogIsCurrent: boolean
}

/** Chats that were not there before tell nothing: they may be old ones that only came into view. */
function newsSince(before: Snapshot, sessions: readonly SessionSummary[]): SessionNews[] {
  return sessions.flatMap((session): SessionNews[] => {
    const was = before.get(session.id)
    if (!was) return []
    if (session.waiting) {
      return session.waiting === was.waiting ? [] : [{ session, category: 'agentInput' }]
    }
    return was.busy && !session.busy ? [{ session, category: 'agentFinished' }] : []
  })
}
