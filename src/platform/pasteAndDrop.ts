// Files that are pasted, or dropped on the window. Phones know neither.
import type { PickedFile } from './documentPicker'

export interface InsertedFile extends PickedFile {
  /** Empty for a picture that was copied without a file. */
  name: string
  isFolder: boolean
}

/** `isTypingElsewhere`: in another field, which keeps the focus. */
export type PasteOrDropHandler = (files: readonly InsertedFile[], isTypingElsewhere: boolean) => void

/**
 * Until the result is called they go to this one, and to nobody before it. `field` is the id of its own text field: what is
 * pasted into any other belongs there.
 */
export const onPasteOrDrop =
  (_fieldId: string, _onFiles: PasteOrDropHandler): (() => void) =>
  () => {}
