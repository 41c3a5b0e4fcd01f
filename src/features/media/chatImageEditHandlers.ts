// Connects the image viewer with open chats. If an image doesn't belong to the media service, the viewer sends its
// edits to the agent of a chat.
import type { Stop } from '@/tarn/clock'
import type { ImageEditRequest } from '@/tarn/media/imageEditRequest'

/** Resolves once the message has been sent or queued. */
type ImageEditHandler = (request: ImageEditRequest) => Promise<void>

const handlers = new Map<string, ImageEditHandler>()
let latestConversationId = ''

/** The handler is removed when the returned function is called. */
export function setChatEditHandler(conversationId: string, handler: ImageEditHandler): Stop {
  handlers.set(conversationId, handler)
  latestConversationId = conversationId
  return () => {
    if (handlers.get(conversationId) === handler) handlers.delete(conversationId)
  }
}

/** Returns the handler of the image's own chat, or else of the chat that was opened last. */
export function getChatEditHandler(conversationId = ''): ImageEditHandler | undefined {
  return handlers.get(conversationId) ?? handlers.get(latestConversationId)
}
