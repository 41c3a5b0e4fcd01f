// Which messages a conversation already shows, and how those look that it does not show yet.
import { timeStampForNextTurn } from '../conversation/timeStamp'
import type { PendingMessageState, Turn, TurnItem } from '../conversation/types'
import type { OutgoingMessage } from './outgoingMessage'

const FILES_SUFFIX = ':files'
const PENDING_PREFIX = 'pending:'
const OUTBOX_PREFIX = 'outbox:'

export const outboxTurnId = (messageId: string) => OUTBOX_PREFIX + messageId

/** The message of the user's that an item belongs to. One of files only has no text, but its files name it. */
export function userMessageIdOf(item: TurnItem): string | null {
  if (item.type === 'user') return item.id
  return item.type === 'files' && item.own && item.id.endsWith(FILES_SUFFIX)
    ? item.id.slice(0, -FILES_SUFFIX.length)
    : null
}

/** The ids of the user's messages in these turns. */
export function messageIdsIn(turns: readonly Turn[]): Set<string> {
  const ids = new Set<string>()
  for (const { items } of turns) {
    for (const item of items) {
      const id = userMessageIdOf(item)
      const isPending = item.type === 'user' && item.pending
      if (id && !isPending && !id.startsWith(PENDING_PREFIX) && !id.startsWith(OUTBOX_PREFIX)) ids.add(id)
    }
  }
  return ids
}

const RECENT_TURNS = 10

/**
 * Earlier turns hold none of the `waitingCount` messages that this phone still has, though all of them may have come at
 * once: they need not be built to look for one.
 */
export const recentUserMessageIds = (turns: readonly Turn[], waitingCount: number): Set<string> =>
  messageIdsIn(turns.slice(-RECENT_TURNS - waitingCount))

/** How it stands, as people read it, among all that wait in its chat. */
export function pendingStateOf(
  [first]: readonly OutgoingMessage[],
  message: OutgoingMessage,
): PendingMessageState {
  // One sign until it is known, however often the computer is asked.
  if (message.again) return 'unsure'
  // The others follow it at once.
  if (first?.state === 'sending') return 'sending'
  return first?.state === 'uploading' && first !== message ? 'behind' : message.state
}

/**
 * The messages on their way as turns, to follow the conversation's own. One that is being sent is shown by the
 * conversation itself, once its files are there; a new chat has nothing to show until the computer knows it.
 */
export function outboxTurns(messages: readonly OutgoingMessage[], shownTurns: readonly Turn[]): Turn[] {
  const arrived = messages.length > 0 ? recentUserMessageIds(shownTurns, messages.length) : null
  const turns: Turn[] = []
  for (const message of messages) {
    const { id, text, createdAt, state, attachments, start } = message
    const isShown = arrived?.has(id) || (start ? shownTurns.length > 0 : state === 'sending')
    if (isShown) continue
    const turnId = outboxTurnId(id)
    const pending = pendingStateOf(messages, message)
    const files = attachments.length > 0 && { attachments: attachments.length }
    turns.push({
      id: turnId,
      items: [{ type: 'user', id: turnId, text, at: createdAt, pending, ...files }],
      copyText: '',
      ...timeStampForNextTurn(turns.length > 0 ? turns : shownTurns, createdAt),
    })
  }
  return turns
}
