// The rows and folders of the computer's file library.
import type { FileEntry } from '@/tarn/conversation/conversationTypes'

export interface LibraryRecord {
  id: string
  title: string
  mimeType?: string
  size: number
  /** Null if the file isn't on the computer. */
  path: string | null
  mediaJobId?: string
  mediaImageIndex?: number
  favorite: boolean
  folderId: string | null
  trashedAt: string | null
  updatedAt: string
  kind: string
  source: string
}

interface LibraryFolderRecord {
  id: string
  title: string
}

export interface LibraryRow extends FileEntry {
  size: number
  favorite: boolean
  folderId: string | null
  trashed: boolean
  /** Milliseconds since 1970; 0 if unknown. */
  updatedAt: number
  /** Whether the phone can load the file. */
  available: boolean
  libraryKind: string
  source: string
  mediaPath?: string
}

export interface LibraryFolderRow {
  id: string
  title: string
  /** Number of files in the folder, without those in the trash. */
  count: number
}

export type LibraryFilter = { kind: 'all' | 'favorites' | 'trash' } | { kind: 'folder'; id: string }

export function libraryOf(
  records: readonly LibraryRecord[],
  folders: readonly LibraryFolderRecord[],
): { items: LibraryRow[]; folders: LibraryFolderRow[] } {
  const items = records.map(rowOf).sort((a, b) => b.updatedAt - a.updatedAt)
  const counts = new Map<string, number>()
  for (const { folderId, trashed } of items)
    if (folderId && !trashed) counts.set(folderId, (counts.get(folderId) ?? 0) + 1)
  return {
    items,
    folders: folders
      .map(({ id, title }) => ({ id, title, count: counts.get(id) ?? 0 }))
      .sort((a, b) => a.title.localeCompare(b.title)),
  }
}

export function filterLibrary(rows: readonly LibraryRow[], filter: LibraryFilter): LibraryRow[] {
  return rows.filter(row => {
    if (filter.kind === 'trash') return row.trashed
    if (row.trashed) return false
    if (filter.kind === 'favorites') return row.favorite
    return filter.kind === 'folder' ? row.folderId === filter.id : true
  })
}

function rowOf(record: LibraryRecord): LibraryRow {
  const mediaPath = mediaPathOf(record)
  return {
    id: record.id,
    name: record.title,
    ...(record.mimeType && { mimeType: record.mimeType }),
    size: record.size,
    ref: mediaPath && record.path === null ? { path: mediaPath } : { libraryId: record.id },
    favorite: record.favorite,
    folderId: record.folderId,
    trashed: record.trashedAt !== null,
    updatedAt: Date.parse(record.updatedAt) || 0,
    available: record.path !== null || mediaPath !== undefined,
    libraryKind: record.kind,
    source: record.source,
    ...(mediaPath && { mediaPath }),
  }
}

// Returns the path of a generated image on the computer. Both values become part of a URL, so nothing but their exact
// format is accepted.
function mediaPathOf({ mediaJobId, mediaImageIndex }: LibraryRecord): string | undefined {
  if (!mediaJobId || !/^tarn_[A-Za-z0-9_-]{1,128}$/.test(mediaJobId)) return undefined
  if (!Number.isInteger(mediaImageIndex) || mediaImageIndex! < 0 || mediaImageIndex! > 31) return undefined
  return `/api/tarn/media/assets/${mediaJobId}/${mediaImageIndex}`
}
