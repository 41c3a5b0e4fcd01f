// A picture that was just sent goes on being shown from the phone's own file: the computer's copy is the same, and
// fetching it would only make the picture blink.

import { copies, mediaKey } from '@/features/connection/mediaCaches'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { LastingFiles } from '@/tarn/outgoing/lastingFiles'

export function showOwnCopies(
  deviceKey: string,
  attachments: readonly Attachment[],
  files: LastingFiles,
): void {
  for (const { uploaded, uri, outboxFile, mimeType } of attachments) {
    if (!uploaded || !uri || !mimeType.startsWith('image/')) continue
    const held = outboxFile && { letGo: files.show(outboxFile) }
    copies.put(mediaKey(deviceKey, { attachmentId: uploaded.id }), { uri, headers: {}, ...held })
  }
}
