// After the user has sent a picture, keeps showing the phone's own file. The computer's copy is the same, and loading
// it would only make the picture flicker.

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
    const cleanup = outboxFile && { dispose: files.retainFile(outboxFile) }
    downloadedMediaCache.set(mediaCacheKey(deviceKey, { attachmentId: uploaded.id }), {
      uri,
      headers: {},
      ...cleanup,
    })
  }
}
