// What changed between two pictures of the chats that is worth telling somebody who looks elsewhere.
import type { SessionSummary } from '@/tarn/adapter/records'

export type SessionSnapshot = ReadonlyMap<string, { busy: boolean; waiting: SessionSummary['waiting'] }>

export interface SessionNews {
  session: SessionSummary
  category: 'agentInput' | 'agentFinished'
}

export function snapshotOf(sessions: readonly SessionSummary[]): SessionSnapshot {
  return new Map(sessions.map(({ id, busy, waiting }) => [id, { busy, waiting }]))
}

/** Chats that were not there before tell nothing: they may be old ones that only came into view. */
export function sessionNews(before: SessionSnapshot, sessions: readonly SessionSummary[]): SessionNews[] {
  return sessions.flatMap((session): SessionNews[] => {
    const was = before.get(session.id)
    if (!was) return []
    if (session.waiting) {
      return session.waiting === was.waiting ? [] : [{ session, category: 'agentInput' }]
    }
    return was.busy && !session.busy ? [{ session, category: 'agentFinished' }] : []
  })
}
