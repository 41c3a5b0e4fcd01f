// How files are named where they come from outside: in kept turns, and in addresses of the app.
import type { FileEntry, FileRef, FileScope } from '../conversation/types'
import { either, id, number, optional, or, record, type Shape, text } from '../shapes/shapes'
import type { MediaFile } from './mediaRef'

const scope = { projectId: optional(text), worktreePath: optional(text), threadId: optional(text) }
export const fileScope = record<FileScope>(scope)

const fileRef: Shape<FileRef> = either(
  record({ attachmentId: id }),
  record({ libraryId: id }),
  record({ path: id, ...scope }),
)

const entry = { id, name: or(text, ''), mimeType: optional(text), size: optional(number) }
export const fileEntry = record<FileEntry>({ ...entry, ref: fileRef })
export const mediaFile = record<MediaFile>({
  ...entry,
  ref: either(fileRef, record({ mediaAssetPath: id })),
})
