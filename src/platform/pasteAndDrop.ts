// Files that the user pastes, or drops on the window. Only possible in browsers.
import type { PickedFile } from './documentPicker'

export interface InsertedFile extends PickedFile {
  /** Empty for a copied picture that isn't a file. */
  name: string
  isFolder: boolean
}

/** `isTypingElsewhere` is true if the user is typing in another text field, which should keep the focus. */
export type PasteOrDropHandler = (files: readonly InsertedFile[], isTypingElsewhere: boolean) => void

/**
 * Sends pasted and dropped files to the handler that was added last. `_fieldId` is the id of its text field. While the
 * user is typing in another field, pasted files are ignored.
 */
export const onPasteOrDrop =
  (_fieldId: string, _onFiles: PasteOrDropHandler): (() => void) =>
  () => {}
