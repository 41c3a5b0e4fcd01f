// Group chats are no chats to the computer. Here their messages wait like those of chats, under names of their own.
import { addressedText, mentionedMembers } from '../tarnbots/mentions'
import type { RoomEntry, RoomView } from '../tarnbots/rooms'
import type { Attachment } from './attachments'
import type { NewMessage } from './outbox'
import type { OutgoingMessage } from './outgoingMessage'

const ROOM = 'room:'

export const roomConversationId = (roomId: string) => ROOM + roomId

/** Null for a chat. */
export const roomOf = (conversationId: string): string | null =>
  conversationId.startsWith(ROOM) ? conversationId.slice(ROOM.length) : null

const QUEUED = 'tarnbot-room:'

/** Where messages wait behind the work of a room's members. */
export const roomQueueId = (roomId: string) => QUEUED + roomId

export const queuedRoomOf = (conversationId: string): string | null =>
  conversationId.startsWith(QUEUED) ? conversationId.slice(QUEUED.length) : null

export interface RoomWords {
  /** Of a message that was queued. */
  readonly id?: string
  readonly text: string
  readonly attachments: readonly Attachment[]
  /** The members who were picked to answer. */
  readonly picked?: readonly string[]
}

type Room = Pick<RoomView, 'id' | 'members' | 'entries'>

/** As the outbox takes it. */
export function wordsInRoom({ id: roomId, members, entries }: Room, words: RoomWords): NewMessage {
  const { id, text, attachments } = words
  const after = entries.at(-1)?.id
  const picked = [...new Set([...(words.picked ?? []), ...mentionedMembers(text, members)])]
  return {
    ...(id !== undefined && { id }),
    conversationId: roomConversationId(roomId),
    text: addressedText(text, members, picked),
    attachments,
    ...(picked.length > 0 && { picked }),
    ...(after !== undefined && { after }),
  }
}

type Said = Pick<RoomEntry, 'id' | 'own' | 'text' | 'files'>

/**
 * Those that the room doesn't show yet. Its lines have ids of the computer's own, so that a message is known by its
 * words, among the lines that came after it was written.
 */
export function notYetIn(entries: readonly Said[], messages: readonly OutgoingMessage[]): OutgoingMessage[] {
  const taken = new Set<string>()
  return messages.filter(({ text, attachments, after }) => {
    const first = entries.findIndex(({ id }) => id === after) + 1
    const line = entries
      .slice(first)
      .find(
        ({ id, own, text: said, files }) =>
          own && said === text.trim() && files.length === attachments.length && !taken.has(id),
      )
    if (line) taken.add(line.id)
    return !line
  })
}
