// How the phone asks the computer for a file to show: as in a conversation, or by an address of its media service.
import type { FileEntry, FileRef } from '@/tarn/conversation/types'

export type MediaRef = FileRef | { mediaAssetPath: string }

/** A file as the viewers take it. */
export interface MediaFile extends Omit<FileEntry, 'ref'> {
  ref: MediaRef
}
