// Group chats are no chats to the computer. Here their messages wait like those of chats, under names of their own.
const ROOM = 'room:'

export const roomConversationId = (roomId: string) => ROOM + roomId

/** Null for a chat. */
export const roomOf = (conversationId: string): string | null =>
  conversationId.startsWith(ROOM) ? conversationId.slice(ROOM.length) : null
