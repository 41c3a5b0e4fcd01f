// Lists what waits for the user in other chats, for the cards of the chat home. Agents that can't continue without the
// user come first.
import { conversationActivity, type RecentConversation } from '@/features/sessions/recentConversations'
import type { WaitingHubChat } from '@/tarn/adapter/workspaceCatalog'

export type NeedsYouCard =
  | { kind: 'waiting' | 'replied'; key: string; row: RecentConversation }
  | { kind: 'hub'; key: string; hubChat: WaitingHubChat }
  /** Finished runs of scheduled tasks that the user hasn't seen. */
  | { kind: 'runs'; key: 'runs'; count: number }

interface CardSources {
  /** Recent conversations, newest first. */
  rows: readonly RecentConversation[]
  /** Keys of the `rows` with unread messages. */
  unread: ReadonlySet<string>
  /** Keys of the `rows` that the user has hidden. They are listed only if they wait for the user. */
  hiddenKeys?: readonly string[]
  waitingHubChats?: readonly WaitingHubChat[]
  /** Number of finished runs of scheduled tasks that the user hasn't seen. */
  newRuns?: number
}

export function needsYou({
  rows,
  unread,
  hiddenKeys = [],
  waitingHubChats = [],
  newRuns = 0,
}: CardSources): NeedsYouCard[] {
  const card = (kind: 'waiting' | 'replied') => (row: RecentConversation) => ({ kind, key: row.key, row })
  const isUnread = (row: RecentConversation) =>
    row.kind !== 'chat' && unread.has(row.key) && !hiddenKeys.includes(row.key) && !isWaiting(row)
  const waiting = rows.filter(isWaiting)
  // The chat of a hub worker in one of the user's own projects is also listed in `rows`. Don't show it twice.
  const waitingKeys = new Set(waiting.map(({ key }) => key))
  return [
    ...waiting.map(card('waiting')),
    ...waitingHubChats
      .filter(({ id }) => !waitingKeys.has(`chat:${id}`))
      .map(hubChat => ({ kind: 'hub', key: `hub:${hubChat.id}`, hubChat }) as const),
    ...rows.filter(isUnread).map(card('replied')),
    ...(newRuns > 0 ? [{ kind: 'runs', key: 'runs', count: newRuns } as const] : []),
  ]
}

const isWaiting = (row: RecentConversation) => conversationActivity(row) === 'waiting'
