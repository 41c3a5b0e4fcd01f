// How the files of one conversation reach the computer.
import type { Command } from '../methods/vocabulary'
import { toWire, type WireAttachment } from './attachments'
import { readable } from './keptFiles'
import type { Outgoing } from './outgoing'
import type { UploadWay } from './uploads'

export function composerUploads(
  command: Command,
  conversationId: string,
  { files, orphans }: Pick<Outgoing, 'files' | 'orphans'>,
): UploadWay {
  return {
    async upload(attachment, onProgress, signal) {
      const [wire] = toWire([await readable(files, attachment)])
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
