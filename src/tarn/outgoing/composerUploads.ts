// Uploads the files of one conversation to the computer.

import type { AttachmentToUpload } from '../adapter/attachmentUploads'
import { connectionLostError } from '../link/requestErrors'
import type { RunCommand } from '../methods/command'
import { currentPairingScope } from '../pairing/pairingStorageScope'
import { toWire } from './attachments'
import { withReadableUri } from './fileStore'
import type { OutgoingMessageManager } from './outgoingMessageManager'
import type { AttachmentUploader } from './uploads'

/**
 * The uploader stays tied to the pairing that is current at this call. After a new pairing another
 * one must be made, because the uploads of this one then end with a connection error.
 */
export function composerUploads(
  command: RunCommand,
  conversationId: string,
  { files, orphanedUploadCleaner }: Pick<OutgoingMessageManager, 'files' | 'orphanedUploadCleaner'>,
): AttachmentUploader {
  const owner = currentPairingScope()
  return {
    conversationId,
    async upload(attachment, onProgress, signal) {
      // The pairing is compared after this wait, not before it, because it can change while the
      // file is made readable. Nothing is awaited between that check and the command.
      const [wire] = toWire([await withReadableUri(files, attachment)])
      // The phone may have been paired with another computer while the file was waiting.
      if (currentPairingScope() !== owner) throw connectionLostError()
      return command('attachment.upload', {
        conversationId,
        attachment: wire as AttachmentToUpload,
        onProgress,
        signal,
      })
    },
    cancel: ref => orphanedUploadCleaner.deleteUploadOrRetryLater(ref),
  }
}
