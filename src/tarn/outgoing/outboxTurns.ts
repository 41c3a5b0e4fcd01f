// Determines which messages a conversation already shows, and creates turns for those that it doesn't show yet.

import type { PendingMessageState, Turn, TurnItem } from '../conversation/conversationTypes'
import { timeStampForNewTurn } from '../conversation/timeStamp'
import type { OutgoingMessage } from './outgoingMessage'

const FILES_SUFFIX = ':files'
const PENDING_PREFIX = 'pending:'
const OUTBOX_PREFIX = 'outbox:'

export const outboxTurnId = (messageId: string) => OUTBOX_PREFIX + messageId

/** Id of the user's message to which an item belongs. A message without text is recognized by its files. */
export function userMessageIdOf(item: TurnItem): string | null {
  if (item.type === 'user') return item.id
  return item.type === 'files' && item.own && item.id.endsWith(FILES_SUFFIX)
    ? item.id.slice(0, -FILES_SUFFIX.length)
    : null
}

/** Ids of the user's messages in these turns, without those that only this phone has. */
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
 * Ids of the user's messages in the newest turns. Messages that are still waiting can't be in earlier turns, so these
 * needn't be built.
 */
export const recentUserMessageIds = (turns: readonly Turn[], pendingMessageCount: number): Set<string> =>
  messageIdsIn(turns.slice(-RECENT_TURNS - pendingMessageCount))

/** The delivery state that the user sees. The first argument has all messages that are waiting in the same chat. */
export function pendingStateOf(
  [first]: readonly OutgoingMessage[],
  message: OutgoingMessage,
): PendingMessageState {
  // Always show the same state while the phone checks whether an earlier attempt has arrived.
  if (message.again) return 'unsure'
  // Once the first message is being sent, the others follow immediately, so all of them are shown as "sending".
  if (first?.state === 'sending') return 'sending'
  return first?.state === 'uploading' && first !== message ? 'behind' : message.state
}

/**
 * Creates turns for messages that the conversation doesn't show yet. They are displayed after its own turns. The first
 * message of a new chat stays here until the computer knows the chat.
 */
export function outboxTurns(unsentMessages: readonly OutgoingMessage[], shownTurns: readonly Turn[]): Turn[] {
  const shownMessageIds =
    unsentMessages.length > 0 ? recentUserMessageIds(shownTurns, unsentMessages.length) : null
  const turns: Turn[] = []
  for (const message of unsentMessages) {
    const { id, text, createdAt, state, attachments, start } = message
    // The chat itself shows a message while it is being sent. It shows the first message of a new chat as soon as it
    // has any turns.
    const isShown = shownMessageIds?.has(id) || (start ? shownTurns.length > 0 : state === 'sending')
    if (isShown) continue
    const turnId = outboxTurnId(id)
    const pending = pendingStateOf(unsentMessages, message)
    const files = attachments.length > 0 && { attachments: attachments.length }
    turns.push({
      id: turnId,
      items: [{ type: 'user', id: turnId, text, at: createdAt, pending, ...files }],
      copyText: '',
      ...timeStampForNewTurn(turns.length > 0 ? turns : shownTurns, createdAt),
    })
  }
  return turns
}
