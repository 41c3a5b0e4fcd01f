// Converts the attachments of a message to file entries.

import type { FileEntry } from '@/tarn/conversation/conversationTypes'
import type { MessageAttachment } from '../live/projectAndThreadRecords'

export function attachmentFiles(attachments: readonly MessageAttachment[] | undefined): FileEntry[] {
  return (attachments ?? []).flatMap(({ type, id, name, mimeType, sizeBytes }) => {
    // Entries without an id are skipped, because the id is also the file's reference and its
    // fallback name. A size of 0 is kept, since only its type is checked.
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
