// How files are named where they come from outside, in kept turns and in addresses of the app, and what they say.
import type { FileEntry, FileRef, FileScope } from '../conversation/types'
import { either, id, number, ODD, optional, or, record, type Shape, text } from '../shapes/shapes'
import type { MediaFile } from './mediaRef'

const scope = { projectId: optional(text), worktreePath: optional(text), threadId: optional(text) }
export const fileScope = record<FileScope>(scope)

const fileRef: Shape<FileRef> = either(
  record({ attachmentId: id }),
  record({ libraryId: id }),
  record({ path: id, named: optional(text), ...scope }),
)

const entry = {
  id,
  name: or(text, ''),
  mimeType: optional(text),
  size: optional(number),
}
export const fileEntry = record<FileEntry>({ ...entry, ref: fileRef })
export const mediaFile = record<MediaFile>({
  ...entry,
  ref: either(fileRef, record({ mediaAssetPath: id })),
})

/** Some editors begin a file with a mark that tells its encoding and is none of its text. */
export const withoutMark = (contents: string) => contents.replace(/^\ufeff/, '')

export const fileText: Shape<string> = value => {
  const contents = text(value)
  return contents === ODD ? ODD : withoutMark(contents)
}
