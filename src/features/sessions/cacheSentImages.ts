// A picture that was just sent goes on being shown from the phone's own file: the computer's copy is the same, and
// fetching it would only make the picture blink.

import { downloadedMediaCache, mediaCacheKey } from '@/features/connection/mediaCaches'
import type { Attachment } from '@/tarn/outgoing/attachments'
import type { RefCountedFileStore } from '@/tarn/outgoing/refCountedFileStore'

export function cacheSentImages(
  deviceKey: string,
  attachments: readonly Attachment[],
  files: RefCountedFileStore,
): void {
  for (const { uploaded, uri, outboxFile, mimeType } of attachments) {
    if (!uploaded || !uri || !mimeType.startsWith('image/')) continue
    const held = outboxFile && { dispose: files.delayFileRemoval(outboxFile) }
    downloadedMediaCache.set(mediaCacheKey(deviceKey, { attachmentId: uploaded.id }), {
      uri,
      headers: {},
      ...held,
    })
  }
}
