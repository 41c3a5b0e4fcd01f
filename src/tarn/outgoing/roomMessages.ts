// Group chats are no chats to the computer. Here their messages wait like those of chats, under names of their own.
import type { RoomEntry } from '../tarnbots/rooms'
import type { OutgoingMessage } from './outgoingMessage'

const ROOM = 'room:'

export const roomConversationId = (roomId: string) => ROOM + roomId

/** Null for a chat. */
export const roomOf = (conversationId: string): string | null =>
  conversationId.startsWith(ROOM) ? conversationId.slice(ROOM.length) : null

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
