// What a Tarnbot or hub stores: the files in its library, and its own notes.
import { id, list, number, or, record, type ShapeValue, text } from '../shapes/shapes'
import { parseIsoTime } from '../tools/payloadValues'

export interface LibraryItem {
  /** The ID for the request "tarnbot.document". */
  id: string
  name: string
  path: string
  isDir: boolean
  /** 0 for notes. */
  sizeBytes: number
  /** In milliseconds. 0 if unknown. */
  updatedAt: number
}

const libraryEntryShape = record({
  name: or(text, ''),
  relativePath: id,
  /** "directory" or "file". */
  kind: or(text, ''),
  sizeBytes: or(number, 0),
  modifiedAt: or(text, ''),
})
export type LibraryEntry = ShapeValue<typeof libraryEntryShape>

/** `root` is the library's folder on the computer. */
export const libraryListingShape = record({ root: or(text, ''), entries: or(list(libraryEntryShape), []) })

const projectDocumentShape = record({ logicalPath: id, updatedAt: or(text, '') })
type ProjectDocument = ShapeValue<typeof projectDocumentShape>

export const documentListingShape = record({ documents: or(list(projectDocumentShape), []) })

export function libraryItems(projectId: string, responseEntries: readonly LibraryEntry[]): LibraryItem[] {
  return responseEntries
    .map(({ name, relativePath, kind, sizeBytes, modifiedAt }) => ({
      id: `lib:${projectId}:${relativePath}`,
      name,
      path: relativePath,
      isDir: kind === 'directory',
      sizeBytes,
      updatedAt: parseIsoTime(modifiedAt),
    }))
    .sort((a, b) => Number(b.isDir) - Number(a.isDir) || a.name.localeCompare(b.name))
}

/** Returns the notes, newest first. Leaves out the folders that an agent uses internally. */
export function knowledgeDocuments(
  projectId: string,
  allDocuments: readonly ProjectDocument[],
): LibraryItem[] {
  return allDocuments
    .filter(({ logicalPath }) => /^(?!internal\/|inbox\/).*\.md$/s.test(logicalPath))
    .map(({ logicalPath, updatedAt }) => ({
      id: `doc:${projectId}:${logicalPath}`,
      name: logicalPath,
      path: logicalPath,
      isDir: false,
      sizeBytes: 0,
      updatedAt: parseIsoTime(updatedAt),
    }))
    .sort((a, b) => b.updatedAt - a.updatedAt)
}

interface DocumentId {
  source: 'lib' | 'doc'
  projectId: string
  path: string
}

export function parseDocumentId(documentId: string): DocumentId | null {
  const [, source, projectId, path] = /^(lib|doc):([^:]+):(.+)$/s.exec(documentId) ?? []
  if (!projectId || !path) return null
  return { source: source === 'lib' ? 'lib' : 'doc', projectId, path }
}
