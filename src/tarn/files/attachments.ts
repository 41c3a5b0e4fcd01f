// The files that came with a message.

import type { FileEntry } from '@/tarn/conversation/types'

/** What a message may carry. Kinds other than images and files are only counted. */
interface MessageAttachment {
  type: string
  id: string
  name: string
  mimeType?: string
  sizeBytes?: number
}

export function attachmentFiles(attachments: readonly MessageAttachment[] | undefined): FileEntry[] {
  return (attachments ?? []).flatMap(({ type, id, name, mimeType, sizeBytes }) => {
    if (!id || (type !== 'image' && type !== 'file')) return []
    return {
      id,
      name: name || id,
      ...(mimeType && { mimeType }),
      ...(typeof sizeBytes === 'number' && { size: sizeBytes }),
      ref: { attachmentId: id },
    }
  })
}
