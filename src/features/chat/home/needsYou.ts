// What waits for the user elsewhere, as the cards of the chat home: first what can't go on without them.
import { conversationActivity, type RecentConversation } from '@/features/sessions/recentConversations'
import type { WaitingHubChat } from '@/tarn/adapter/records'

export type NeedsYouCard =
  | { kind: 'waiting' | 'replied'; key: string; row: RecentConversation }
  | { kind: 'hub'; key: string; wish: WaitingHubChat }
  /** Scheduled tasks that ran. */
  | { kind: 'runs'; key: 'runs'; count: number }

interface NeedsYouInput {
  /** Newest first. */
  rows: readonly RecentConversation[]
  /** Keys of rows. */
  unread: ReadonlySet<string>
  waitingHubChats?: readonly WaitingHubChat[]
  newRuns?: number
}

export function needsYou({ rows, unread, waitingHubChats = [], newRuns = 0 }: NeedsYouInput): NeedsYouCard[] {
  const card = (kind: 'waiting' | 'replied') => (row: RecentConversation) => ({ kind, key: row.key, row })
  const hasReplied = (row: RecentConversation) =>
    row.kind !== 'chat' && unread.has(row.key) && !isWaiting(row)
  const waiting = rows.filter(isWaiting)
  // Workers in the user's own projects are listed as chats.
  const waitingKeys = new Set(waiting.map(({ key }) => key))
  return [
    ...waiting.map(card('waiting')),
    ...waitingHubChats
      .filter(({ id }) => !waitingKeys.has(`chat:${id}`))
      .map(wish => ({ kind: 'hub', key: `hub:${wish.id}`, wish }) as const),
    ...rows.filter(hasReplied).map(card('replied')),
    ...(newRuns > 0 ? [{ kind: 'runs', key: 'runs', count: newRuns } as const] : []),
  ]
}

const isWaiting = (row: RecentConversation) => conversationActivity(row) === 'waiting'
