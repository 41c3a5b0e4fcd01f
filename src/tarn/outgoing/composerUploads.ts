// Uploads the files of one conversation to the computer.

import type { AttachmentToUpload } from '../adapter/uploads'
import { connectionLostError } from '../link/failures'
import type { RunCommand } from '../methods/command'
import { currentPairingScope } from '../pairing/pairingScope'
import { toWire } from './attachments'
import { resolveReadableUri } from './fileStore'
import type { OutgoingContent } from './outgoingContent'
import type { AttachmentUploader } from './uploads'

export function composerUploads(
  command: RunCommand,
  conversationId: string,
  { files, orphanedUploads }: Pick<OutgoingContent, 'files' | 'orphanedUploads'>,
): AttachmentUploader {
  const owner = currentPairingScope()
  return {
    conversationId,
    async upload(attachment, onProgress, signal) {
      const [wire] = toWire([await resolveReadableUri(files, attachment)])
      // The phone may have been paired with another computer while the file was waiting.
      if (currentPairingScope() !== owner) throw connectionLostError()
      return command('attachment.upload', {
        conversationId,
        attachment: wire as AttachmentToUpload,
        onProgress,
        signal,
      })
    },
    cancel: ref => orphanedUploads.deleteUploadOrRetryLater(ref),
  }
}
