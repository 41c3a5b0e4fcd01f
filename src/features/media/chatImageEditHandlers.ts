// Connects the image viewer with open chats. If an image doesn't belong to the media service, the viewer sends its
// edits to the agent of a chat.
import type { Stop } from '@/tarn/clock'
import type { ImageEditRequest } from '@/tarn/media/imageEditRequest'

/**
 * Resolves once the message has been sent or queued. `isEditShown` returns whether the viewer still shows the edit, so
 * that the user would see there that it was refused.
 */
type ImageEditHandler = (request: ImageEditRequest, isEditShown: () => boolean) => Promise<void>

interface OpenChat {
  conversationId: string
  handler: ImageEditHandler
}

/** One entry for each open screen, in the order in which they were opened. Two screens can show the same chat. */
let openChats: readonly OpenChat[] = []

/** The handler is removed when the returned function is called. */
export function setChatEditHandler(conversationId: string, handler: ImageEditHandler): Stop {
  const chat = { conversationId, handler }
  openChats = [...openChats, chat]
  return () => {
    openChats = openChats.filter(each => each !== chat)
  }
}

/** Returns the handler of the image's own chat, or else of the open chat that was opened last. */
export function getChatEditHandler(conversationId = ''): ImageEditHandler | undefined {
  const ownChat = openChats.findLast(chat => chat.conversationId === conversationId)
  return (ownChat ?? openChats.at(-1))?.handler
}
