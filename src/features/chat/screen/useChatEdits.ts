// Takes the edits that are asked for over one of the chat's pictures: its agent gets the picture, and after it the mask
// that says where it may change.
import { useEffect } from 'react'
import { takeChatEdits } from '@/features/media/chatEdits'
import { outgoing } from '@/features/sessions/outgoing'
import { sayInChat } from '@/features/sessions/useChatMessages'
import type { ConversationStatus } from '@/features/sessions/useWorkspace'
import { getLanguage } from '@/i18n'
import { randomUuid } from '@/platform/random'
import { buildChatImageEditInstruction } from '@/tarn/media/edits/imageEdit'
import type { ImageEditRequest } from '@/tarn/media/imageEditRequest'
import type { Attachment } from '@/tarn/outgoing/attachments'
import { keepContent } from '@/tarn/outgoing/keptFiles'
import { useStableCallback } from '@/ui/useStableCallback'

export function useChatEdits(conversationId: string, status: ConversationStatus): void {
  const ask = useStableCallback(async (request: ImageEditRequest) => {
    const { referenceImages = [], maskImage } = request
    const pictures = [
      ...referenceImages.map(image => attachmentOf('image', image)),
      ...(maskImage ? [attachmentOf('mask', maskImage)] : []),
    ]
    // Megabytes: in the message's own record they would be written anew with every change.
    const kept = await Promise.all(pictures.map(picture => keepContent(outgoing.files, picture)))
    await sayInChat(conversationId, status, buildChatImageEditInstruction(request, getLanguage()), kept)
  })
  useEffect(() => takeChatEdits(conversationId, ask), [conversationId, ask])
}

function attachmentOf(name: string, dataUrl: string): Attachment {
  const comma = dataUrl.indexOf(',')
  const [, type = 'png'] = /^data:image\/([\w.+-]+)/i.exec(dataUrl) ?? []
  const kind = type.toLowerCase()
  const data = dataUrl.slice(comma + 1)
  return {
    id: randomUuid(),
    name: `${name}.${kind === 'jpeg' ? 'jpg' : kind}`,
    mimeType: `image/${kind}`,
    size: Math.floor((data.length * 3) / 4),
    uri: dataUrl,
    data,
  }
}
