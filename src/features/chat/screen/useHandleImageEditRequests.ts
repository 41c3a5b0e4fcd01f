// Sends the image edits that the user requests in a chat. The agent gets the image, followed by a mask that marks where
// it may change the image.
import { useEffect } from 'react'
import { setChatEditHandler } from '@/features/media/chatImageEditHandlers'
import { outgoingMessageManager } from '@/features/sessions/outgoingMessages'
import { sendMessageToChat } from '@/features/sessions/useChatSendActions'
import type { ConversationStatus } from '@/features/sessions/useWorkspace'
import { getLanguage } from '@/i18n'
import { randomUuid } from '@/platform/random'
import { extensionForMimeType } from '@/tarn/files/fileKind'
import { buildChatImageEditInstruction } from '@/tarn/media/edits/editPrompts'
import type { ImageEditRequest } from '@/tarn/media/imageEditRequest'
import { type Attachment, sizeOfDataUrl } from '@/tarn/outgoing/attachments'
import { saveContent } from '@/tarn/outgoing/fileStore'
import { useStableCallback } from '@/ui/useStableCallback'

export function useHandleImageEditRequests(conversationId: string, status: ConversationStatus): void {
  const sendEdit = useStableCallback(async (request: ImageEditRequest, isEditShown: () => boolean) => {
    const { referenceImages = [], maskImage } = request
    const pictures = [
      ...referenceImages.map(image => toAttachment('image', image)),
      ...(maskImage ? [toAttachment('mask', maskImage)] : []),
    ]
    // Save the images as separate files. If they were part of the stored message, each change to it would write several
    // megabytes again.
    const saved = await Promise.all(
      pictures.map(picture => saveContent(outgoingMessageManager.files, picture)),
    )
    await sendMessageToChat(
      conversationId,
      status,
      buildChatImageEditInstruction(request, getLanguage()),
      saved,
      isEditShown,
    )
  })
  useEffect(() => setChatEditHandler(conversationId, sendEdit), [conversationId, sendEdit])
}

function toAttachment(name: string, dataUrl: string): Attachment {
  const [, type = 'png'] = /^data:image\/([\w.+-]+)/i.exec(dataUrl) ?? []
  const kind = type.toLowerCase()
  const mimeType = `image/${kind}`
  return {
    id: randomUuid(),
    name: `${name}.${extensionForMimeType(mimeType) || kind}`,
    mimeType,
    size: sizeOfDataUrl(dataUrl),
    uri: dataUrl,
    data: dataUrl.slice(dataUrl.indexOf(',') + 1),
  }
}
