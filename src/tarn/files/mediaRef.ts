// How the phone asks the computer for a file to show: as in a conversation, or by an address of its media service.
import type { FileEntry, FileRef } from '@/tarn/conversation/types'

export type MediaRef = FileRef | { mediaAssetPath: string }

/** It lies on the computer's disk, where it may change. What was sent or made by the media service stays as it is. */
export const isOnComputerDisk = (ref: MediaRef) => 'path' in ref || 'libraryId' in ref

/** A file as the viewers take it. */
export interface MediaFile extends Omit<FileEntry, 'ref'> {
  ref: MediaRef
}
