// Connects the image viewer with open chats. If an image doesn't belong to the media service, the viewer sends its
// edits to the agent of a chat.
import type { Stop } from '@/tarn/clock'
import type { ImageEditRequest } from '@/tarn/media/imageEditRequest'

/** Resolves once the message has been sent or queued. */
type ChatEditHandler = (request: ImageEditRequest) => Promise<void>

const handlers = new Map<string, ChatEditHandler>()
let latestConversationId = ''

/** The handler is removed when the returned function is called. */
export function setChatEditHandler(conversationId: string, handler: ChatEditHandler): Stop {
  handlers.set(conversationId, handler)
  latestConversationId = conversationId
  return () => {
    if (handlers.get(conversationId) === handler) handlers.delete(conversationId)
  }
}

/** Returns the handler of the image's own chat, or else of the chat that was opened last. */
export function getChatEditHandler(conversationId = ''): ChatEditHandler | undefined {
  return handlers.get(conversationId) ?? handlers.get(latestConversationId)
}
