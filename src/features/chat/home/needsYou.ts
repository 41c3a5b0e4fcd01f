// What waits for the user elsewhere, as the cards of the chat home: first what can't go on without them.
import type { RecentConversation } from '@/features/workspace/recentConversations'

export type NeedsYouCard =
  | { kind: 'waiting' | 'replied'; key: string; row: RecentConversation }
  /** Scheduled tasks that ran. */
  | { kind: 'runs'; key: 'runs'; count: number }

export const NEEDS_YOU_LIMIT = 3

interface Elsewhere {
  /** Newest first. */
  rows: readonly RecentConversation[]
  /** Keys of rows. */
  unread: ReadonlySet<string>
  newRuns?: number
  limit?: number
}

export function needsYou({ rows, unread, newRuns = 0, limit = NEEDS_YOU_LIMIT }: Elsewhere): NeedsYouCard[] {
  const card = (kind: 'waiting' | 'replied') => (row: RecentConversation) => ({ kind, key: row.key, row })
  const hasReplied = (row: RecentConversation) =>
    row.kind !== 'chat' && unread.has(row.key) && !isWaiting(row)
  return [
    ...rows.filter(isWaiting).map(card('waiting')),
    ...rows.filter(hasReplied).map(card('replied')),
    ...(newRuns > 0 ? [{ kind: 'runs', key: 'runs', count: newRuns } as const] : []),
  ].slice(0, limit)
}

function isWaiting(row: RecentConversation): boolean {
  if (row.kind === 'chat') return row.status === 'waiting'
  return row.kind === 'tarnbot' && row.tarnbot.status === 'needs-you'
}
