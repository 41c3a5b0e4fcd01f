// References to files that the phone can display: files of a conversation, and files of the computer's media service.
import type { FileEntry, FileRef } from '@/tarn/conversation/conversationTypes'

export type MediaRef = FileRef | { mediaAssetPath: string }

/**
 * True for files on the computer's disk, which may change there. Attachments and results of the media service never
 * change.
 */
export const isOnComputerDisk = (ref: MediaRef) => 'path' in ref || 'libraryId' in ref

/** A file that the viewers can display. */
export interface MediaFile extends Omit<FileEntry, 'ref'> {
  ref: MediaRef
}
