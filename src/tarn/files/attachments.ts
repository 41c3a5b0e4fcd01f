// The files that came with a message.
import type { ThreadAttachment } from '@/tarn/conversation/thread'
import type { FileEntry } from '@/tarn/conversation/types'

export function attachmentFiles(attachments: readonly ThreadAttachment[] | undefined): FileEntry[] {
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
