// How the files of one conversation reach the computer.

import type { WireAttachment } from '../adapter/uploads'
import { dropped } from '../link/failures'
import type { Command } from '../methods/vocabulary'
import { currentPairingScope } from '../pairing/pairingScope'
import { toWire } from './attachments'
import { readable } from './keptFiles'
import type { Outgoing } from './outgoing'
import type { UploadWay } from './uploads'

export function composerUploads(
  command: Command,
  conversationId: string,
  { files, orphans }: Pick<Outgoing, 'files' | 'orphans'>,
): UploadWay {
  const owner = currentPairingScope()
  return {
    conversationId,
    async upload(attachment, onProgress, signal) {
      const [wire] = toWire([await readable(files, attachment)])
      // The phone may have moved to another computer while the file waited for its turn.
      if (currentPairingScope() !== owner) throw dropped()
      return command('attachment.upload', {
        conversationId,
        attachment: wire as WireAttachment,
        onProgress,
        signal,
      })
    },
    cancel: ref => orphans.cancel(ref),
  }
}
