// Lets the outbox and the queue handle group chats like other chats. For this purpose, group chats have conversation
// ids with a special prefix.

import type { RoomEntry, RoomView } from '../tarnbots/chatRoomData'
import { addressedText, mentionedMemberIds } from '../tarnbots/memberMentions'
import type { Attachment } from './attachments'
import type { NewOutgoingMessage } from './outbox'
import type { OutgoingMessage } from './outgoingMessage'

const ROOM_PREFIX = 'room:'

export const roomConversationId = (roomId: string) => ROOM_PREFIX + roomId

/** Null if the conversation isn't a group chat. */
export const roomIdFromConversationId = (conversationId: string): string | null =>
  conversationId.startsWith(ROOM_PREFIX) ? conversationId.slice(ROOM_PREFIX.length) : null

const ROOM_QUEUE_PREFIX = 'tarnbot-room:'

/** Id of the queue in which messages wait while members of the group chat are working. */
export const roomQueueId = (roomId: string) => ROOM_QUEUE_PREFIX + roomId

export const roomIdFromQueueId = (queueId: string): string | null =>
  queueId.startsWith(ROOM_QUEUE_PREFIX) ? queueId.slice(ROOM_QUEUE_PREFIX.length) : null

export interface RoomMessageDraft {
  /** Only set if the message was queued. */
  readonly id?: string
  readonly text: string
  readonly attachments: readonly Attachment[]
  /** The members who were chosen to answer. */
  readonly picked?: readonly string[]
}

type Room = Pick<RoomView, 'id' | 'members' | 'entries'>

/** Converts a written message into the format of the outbox. */
export function createRoomMessage(
  { id: roomId, members, entries }: Room,
  draft: RoomMessageDraft,
): NewOutgoingMessage {
  const { id, text, attachments } = draft
  const after = entries.at(-1)?.id
  const picked = [...new Set([...(draft.picked ?? []), ...mentionedMemberIds(text, members)])]
  return {
    ...(id !== undefined && { id }),
    conversationId: roomConversationId(roomId),
    text: addressedText(text, members, picked),
    attachments,
    ...(picked.length > 0 && { picked }),
    ...(after !== undefined && { after }),
  }
}

type RoomLine = Pick<RoomEntry, 'id' | 'own' | 'text' | 'files' | 'at'>

/** The phone can only estimate the computer's time. */
const CLOCK_TOLERANCE_MS = 60_000

/**
 * Returns the messages that the group chat doesn't show yet. The computer gives its lines new ids, so messages are
 * recognized by their text. Ignores lines from before the message was written. `toComputerTime` converts the time of a
 * message to the computer's clock.
 */
export function unshownRoomMessages(
  entries: readonly RoomLine[],
  messages: readonly OutgoingMessage[],
  toComputerTime: (phoneTime: number) => number,
): OutgoingMessage[] {
  const matchedIds = new Set<string>()
  return messages.filter(({ text, attachments, after, createdAt }) => {
    const afterIndex = entries.findIndex(({ id }) => id === after)
    // If the group chat wasn't loaded yet when the user wrote the message, compare the times instead.
    const earliestTime = afterIndex < 0 ? toComputerTime(createdAt) - CLOCK_TOLERANCE_MS : 0
    const line = entries
      .slice(afterIndex + 1)
      .find(
        ({ id, own, text: lineText, files, at }) =>
          own &&
          at >= earliestTime &&
          lineText === text.trim() &&
          files.length === attachments.length &&
          !matchedIds.has(id),
      )
    if (line) matchedIds.add(line.id)
    return !line
  })
}
