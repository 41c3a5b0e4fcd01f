// The chats that take edits of pictures: an open chat asks its agent for what the media service has no part in.
import type { Stop } from '@/tarn/clock'
import type { ImageEditRequest } from '@/tarn/media/imageEditRequest'

/** Resolves once the message has gone out or waits for its turn. */
type ChatEditHandler = (request: ImageEditRequest) => Promise<void>

const handlers = new Map<string, ChatEditHandler>()
let latestConversationId = ''

/** Until the stop is called. */
export function setChatEditHandler(conversationId: string, handler: ChatEditHandler): Stop {
  handlers.set(conversationId, handler)
  latestConversationId = conversationId
  return () => {
    if (handlers.get(conversationId) === handler) handlers.delete(conversationId)
  }
}

/** That of the picture's own chat, or else of the one that was opened last. */
export function getChatEditHandler(conversationId = ''): ChatEditHandler | undefined {
  return handlers.get(conversationId) ?? handlers.get(latestConversationId)
}
