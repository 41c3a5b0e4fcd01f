// Shapes of file references and file contents that come from outside the app: from stored turns, URLs and the computer.
import type { FileEntry, FileRef, FileScope } from '../conversation/conversationTypes'
import {
  either,
  INVALID,
  id,
  number,
  optional,
  or,
  record,
  type ShapeValidator,
  text,
} from '../shapes/shapes'
import type { MediaFile } from './mediaRef'

const projectAndThreadFields = {
  projectId: optional(text),
  worktreePath: optional(text),
  threadId: optional(text),
}
export const fileScopeShape = record<FileScope>(projectAndThreadFields)

const fileRefShape: ShapeValidator<FileRef> = either(
  record({ attachmentId: id }),
  record({ libraryId: id }),
  record({ path: id, named: optional(text), ...projectAndThreadFields }),
)

const entryFields = {
  id,
  name: or(text, ''),
  mimeType: optional(text),
  size: optional(number),
}
export const fileEntryShape = record<FileEntry>({ ...entryFields, ref: fileRefShape })
export const mediaFileShape = record<MediaFile>({
  ...entryFields,
  ref: either(fileRefShape, record({ mediaAssetPath: id })),
})

/** Some editors start a file with a byte order mark, which isn't part of its text. */
export const removeByteOrderMark = (contents: string) => contents.replace(/^\ufeff/, '')

export const fileTextShape: ShapeValidator<string> = value => {
  const contents = text(value)
  return contents === INVALID ? INVALID : removeByteOrderMark(contents)
}
