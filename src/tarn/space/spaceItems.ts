// The space is the user's collection of documents, apps and files. The computer has a different record for each kind of
// item, and all are converted to `SpaceItemSummary` here. Labels are translation keys.

import { quotedName } from '@/i18n/names'
import { normalizeForSearch } from '@/i18n/normalizeForSearch'
import { withoutTrailingSeparators } from '../files/paths'
import type { LibraryRow } from '../words/fileLibrary'
import type { PageApp, PageSpace, SpaceOutput, SpacePage } from './spaceResponseShapes'

export const SPACE_ITEM_KINDS = [
  'page',
  'app',
  'slides',
  'sheet',
  'board',
  'site',
  'file',
  'image',
  'design',
] as const
export type SpaceItemKind = (typeof SPACE_ITEM_KINDS)[number]
export type SpaceKindFilter = 'all' | SpaceItemKind

/** Kinds whose content the computer also stores as structured data. */
export const TYPED_ITEM_KINDS = ['slides', 'sheet', 'board', 'app', 'design'] as const

export interface SpaceItemSummary {
  id: string
  title: string
  kind: SpaceItemKind
  pinned: boolean
  revision: number
  /** ID of the folder that contains a page or page app. */
  spaceId: string | null
  parentPageId: string | null
  /** ID of the page that represents the folder itself. */
  rootPageId?: string | null
  /** The chat that created the item. */
  sourceThreadId: string | null
  sourceType: 'page' | 'app' | 'library' | 'output'
  icon?: unknown
  excerpt?: string
  thumbnailUri?: string
  libraryFolderId?: string | null
  libraryMediaPath?: string
  libraryMimeType?: string
  librarySize?: number
  /** Path as the computer sent it: absolute, or relative to `workspaceRoot`. */
  outputPath?: string
  workspaceRoot?: string
  threadTitle?: string
  trashedAt: string | null
  createdAt: string
  updatedAt: string
}

export function normalizeSpaceItemKind(reportedKind: string | undefined): SpaceItemKind {
  return SPACE_ITEM_KINDS.find(known => known === reportedKind) ?? 'page'
}

export function isTypedItemKind(itemKind: string | undefined): boolean {
  return TYPED_ITEM_KINDS.some(typed => typed === itemKind)
}

const KIND_LABELS = {
  page: 'Document',
  slides: 'Slides',
  sheet: 'Sheet',
  board: 'Board',
  design: 'Design',
  app: 'App',
  site: 'App',
  image: 'Image',
  file: 'File',
} as const satisfies Record<SpaceItemKind, string>

type SpaceItemKindLabel = (typeof KIND_LABELS)[SpaceItemKind]

export function kindDisplayLabel(itemKind: string | undefined): SpaceItemKindLabel {
  return KIND_LABELS[normalizeSpaceItemKind(itemKind)]
}

/** Search terms in both languages, because users may search in either. */
const KIND_SEARCH_WORDS: Record<SpaceItemKindLabel, readonly string[]> = {
  Document: ['document', 'doc', 'docs', 'page', '文档', '文章', '笔记'],
  Slides: ['slides', 'slide', 'deck', 'ppt', '幻灯片', '演示', '演示文稿'],
  Sheet: ['sheet', 'sheets', 'table', 'spreadsheet', 'csv', '表格', '数据表'],
  Board: ['board', 'boards', 'whiteboard', 'canvas', '画布', '画板', '白板'],
  Design: ['design', 'designs', '设计', '设计稿'],
  App: ['app', 'site', 'web', 'webapp', '网页应用', '应用', '页面'],
  Image: ['image', 'images', 'photo', 'picture', '图片', '图像'],
  File: ['file', 'files', 'library', '文件', '文件库', '资料库'],
}

// ---- From the computer's records

export function toSpaceItemSummary(page: SpacePage): SpaceItemSummary {
  const { id, title, revision, spaceId, parentPageId, rootPageId, sourceThreadId } = page
  return {
    id,
    title,
    kind: normalizeSpaceItemKind(page.kind),
    pinned: page.pinned,
    revision,
    spaceId,
    parentPageId,
    rootPageId,
    sourceThreadId,
    sourceType: 'page',
    ...('icon' in page && { icon: page.icon }),
    ...timestampsOf(page),
  }
}

export function pageAppToSpaceItemSummary(app: PageApp): SpaceItemSummary {
  const { id, title, revision, spaceId, sourceThreadId, description } = app
  return {
    id,
    title,
    kind: 'app',
    pinned: app.favorite,
    revision,
    spaceId,
    parentPageId: null,
    sourceThreadId,
    sourceType: 'app',
    ...(description && { excerpt: description }),
    ...timestampsOf(app),
  }
}

export function outputToSpaceItemSummary(output: SpaceOutput): SpaceItemSummary {
  const { id, title, path, workspaceRoot, threadId, threadTitle, trashedAt, updatedAt } = output
  return {
    id,
    title,
    kind: normalizeSpaceItemKind(output.kind),
    pinned: false,
    revision: 1,
    spaceId: null,
    parentPageId: null,
    sourceThreadId: threadId,
    sourceType: 'output',
    excerpt: path,
    outputPath: path,
    workspaceRoot,
    threadTitle,
    trashedAt,
    createdAt: updatedAt,
    updatedAt,
  }
}

const IMAGE_FILE_NAME_PATTERN = /\.(?:png|jpe?g|gif|webp|bmp|hei[cf]|svg|avif)$/i

export function libraryEntryToSpaceItemSummary(entry: LibraryRow): SpaceItemSummary {
  const { id, name, mimeType, size, mediaPath, folderId, trashed } = entry
  const isImage =
    entry.libraryKind === 'image' || /^image\//i.test(mimeType ?? '') || IMAGE_FILE_NAME_PATTERN.test(name)
  const time = new Date(Math.max(0, entry.updatedAt)).toISOString()
  return {
    id,
    title: name,
    kind: isImage ? 'image' : 'file',
    pinned: entry.favorite,
    revision: 1,
    spaceId: null,
    parentPageId: null,
    sourceThreadId: null,
    sourceType: 'library',
    libraryFolderId: folderId,
    ...(mediaPath && { libraryMediaPath: mediaPath }),
    ...(mimeType && { libraryMimeType: mimeType }),
    librarySize: size,
    trashedAt: trashed ? time : null,
    createdAt: time,
    updatedAt: time,
  }
}

const timestampsOf = ({ trashedAt, createdAt, updatedAt }: SpacePage | PageApp) => ({
  trashedAt,
  createdAt,
  updatedAt,
})

// ---- Lists

/**
 * Whether lists show the item. The page that represents a folder isn't listed, but the pages directly inside it are.
 * Other pages inside pages aren't listed.
 */
export function isShownSpacePage(
  item: Pick<SpaceItemSummary, 'id' | 'sourceType' | 'spaceId' | 'parentPageId' | 'rootPageId'>,
): boolean {
  if (item.sourceType && item.sourceType !== 'page') return true
  if (item.spaceId === null) return item.parentPageId === null
  return !item.rootPageId || (item.id !== item.rootPageId && item.parentPageId === item.rootPageId)
}

/**
 * Merges all sources into one list. If several items have the same ID, a page wins over a page app, then an output,
 * then a library file.
 */
export function mergeSpaceItems(
  pages: readonly SpacePage[],
  outputs: readonly SpaceOutput[],
  apps: readonly PageApp[] = [],
  library: readonly LibraryRow[] = [],
): SpaceItemSummary[] {
  const merged = new Map<string, SpaceItemSummary>()
  for (const page of pages) {
    const item = toSpaceItemSummary(page)
    if (isShownSpacePage(item)) merged.set(item.id, item)
  }
  // Skip page apps that the computer has also listed among the pages.
  for (const app of apps)
    if (!merged.has(app.id) && !merged.has(`app:${app.id}`))
      merged.set(app.id, pageAppToSpaceItemSummary(app))
  for (const output of outputs)
    if (!merged.has(output.id)) merged.set(output.id, outputToSpaceItemSummary(output))
  for (const entry of library)
    if (!entry.trashed && entry.available && !merged.has(entry.id))
      merged.set(entry.id, libraryEntryToSpaceItemSummary(entry))
  return [...merged.values()]
}

const { compare } = new Intl.Collator()
const newestFirst = (a: number, b: number) =>
  Number.isNaN(a) || Number.isNaN(b) ? Number(Number.isNaN(a)) - Number(Number.isNaN(b)) : b - a

export function compareByUpdatedDesc(a: SpaceItemSummary, b: SpaceItemSummary): number {
  return newestFirst(Date.parse(a.updatedAt), Date.parse(b.updatedAt)) || compareNames(a, b)
}

const compareNames = (a: SpaceItemSummary, b: SpaceItemSummary) =>
  compare(a.title, b.title) || compare(a.id, b.id)

/** Sorts like `compareByUpdatedDesc`, but parses each date only once. */
export function sortByNewestUpdate(items: readonly SpaceItemSummary[]): SpaceItemSummary[] {
  return items
    .map(item => ({ item, at: Date.parse(item.updatedAt) }))
    .sort((a, b) => newestFirst(a.at, b.at) || compareNames(a.item, b.item))
    .map(({ item }) => item)
}

export function groupSpaceItems(pinnedAndRecentItems: readonly SpaceItemSummary[]) {
  const sorted = sortByNewestUpdate(pinnedAndRecentItems)
  return { pinned: sorted.filter(item => item.pinned), recent: sorted.filter(item => !item.pinned) }
}

export function filterSpaceItems(
  items: readonly SpaceItemSummary[],
  filter: SpaceKindFilter,
  query: string,
): SpaceItemSummary[] {
  const normalizedQuery = normalizeForSearch(query.trim())
  const labels = (Object.keys(KIND_SEARCH_WORDS) as SpaceItemKindLabel[]).filter(label =>
    [label.toLowerCase(), ...KIND_SEARCH_WORDS[label]].some(word => word.includes(normalizedQuery)),
  )
  return items.filter(({ trashedAt, kind, title }) => {
    if (trashedAt !== null) return false
    const matchesFilter = filter === 'all' || kind === filter || (filter === 'app' && kind === 'site')
    return (
      matchesFilter &&
      (labels.includes(KIND_LABELS[kind]) || normalizeForSearch(title).includes(normalizedQuery))
    )
  })
}

// ---- Folders

export interface FolderCounts {
  documents: number
  images: number
  others: number
}

export interface SpaceFolder {
  key: string
  title: string
  spaceId: string | null
  /** IDs of the library folders that were merged into this folder, because they have the same name. */
  libraryFolderIds: string[]
  items: SpaceItemSummary[]
  counts: FolderCounts
  /** Date of the newest item. Empty if the folder is empty. */
  updatedAt: string
}

export interface SpaceGalleryTree {
  folders: SpaceFolder[]
  /** Items that are in no folder. */
  loose: SpaceItemSummary[]
}

export function countFolderItems(items: readonly SpaceItemSummary[]): FolderCounts {
  const images = items.filter(({ kind }) => kind === 'image').length
  const documents = items.filter(
    ({ kind, sourceType }) => kind === 'page' && (!sourceType || sourceType === 'page'),
  ).length
  return { documents, images, others: items.length - images - documents }
}

interface SpaceGallerySources {
  items: readonly SpaceItemSummary[]
  spaces: readonly PageSpace[]
  libraryFolders: readonly { id: string; title: string }[]
}

/**
 * Groups items by folder. Users don't distinguish folders of the space from folders of the library, so folders with the
 * same name are merged.
 */
export function buildSpaceGalleryTree({
  items,
  spaces,
  libraryFolders,
}: SpaceGallerySources): SpaceGalleryTree {
  const folders: SpaceFolder[] = []
  const byTitle = new Map<string, SpaceFolder>()
  const folderBySource = new Map<string, SpaceFolder>()
  const addFolder = (key: string, title: string, spaceId: string | null) => {
    const folder = {
      key,
      title,
      spaceId,
      libraryFolderIds: [],
      items: [],
      counts: countFolderItems([]),
      updatedAt: '',
    }
    folders.push(folder)
    const name = titleKey(title)
    if (!byTitle.has(name)) byTitle.set(name, folder)
    return folder
  }
  for (const { id, title, trashedAt } of spaces)
    if (trashedAt === null) folderBySource.set(`space:${id}`, addFolder(`space:${id}`, title, id))
  for (const { id, title } of libraryFolders) {
    const folder = byTitle.get(titleKey(title)) ?? addFolder(`folder:${id}`, title, null)
    folder.libraryFolderIds.push(id)
    folderBySource.set(`folder:${id}`, folder)
  }
  const loose: SpaceItemSummary[] = []
  for (const item of sortByNewestUpdate(items)) {
    if (item.trashedAt !== null || !isShownSpacePage(item)) continue
    const targetFolder = item.libraryFolderId
      ? folderBySource.get(`folder:${item.libraryFolderId}`)
      : folderBySource.get(`space:${item.spaceId}`)
    ;(targetFolder?.items ?? loose).push(item)
  }
  for (const folder of folders) {
    folder.counts = countFolderItems(folder.items)
    for (const { updatedAt } of folder.items) if (updatedAt > folder.updatedAt) folder.updatedAt = updatedAt
  }
  folders.sort((a, b) => compare(b.updatedAt, a.updatedAt) || compare(a.title, b.title))
  return { folders, loose }
}

const titleKey = (title: string) => title.trim().toLocaleLowerCase()

// ---- Texts

const LABEL_BY_OPERATION = new Map([
  ['create', 'Created'],
  ['created', 'Created'],
  ['update', 'Edited'],
  ['updated', 'Edited'],
  ['edit', 'Edited'],
  ['edited', 'Edited'],
  ['rename', 'Renamed'],
  ['renamed', 'Renamed'],
  ['pin', 'Pinned'],
  ['pinned', 'Pinned'],
  ['unpin', 'Unpinned'],
  ['unpinned', 'Unpinned'],
  ['restore', 'Restored'],
  ['restored', 'Restored'],
  ['trash', 'Moved to trash'],
  ['trashed', 'Moved to trash'],
])

/** Returns the label for the operation that created a version. Unknown operations are shown as received. */
export function spaceOperationLabelKey(operation: string | undefined): string {
  return LABEL_BY_OPERATION.get(operation?.toLowerCase() ?? '') ?? (operation || 'Edited')
}

/**
 * Joins a folder and a relative path with the separators of the computer. An absolute path is returned without the
 * folder.
 */
export function joinWorkspacePath(workspaceFolder: string | undefined, pathInWorkspace: string): string {
  const trimmedPath = pathInWorkspace.trim()
  if (!trimmedPath || /^(?:[\\/]|[a-z]:[\\/])/i.test(trimmedPath)) return trimmedPath
  const folder = withoutTrailingSeparators(workspaceFolder?.trim() ?? '')
  if (!folder) return trimmedPath
  const isWindows = folder.includes('\\') && !folder.includes('/')
  const relativePath = trimmedPath.replace(/^\.[\\/]/, '').replace(/^[\\/]+/, '')
  return isWindows
    ? `${folder}\\${relativePath.replaceAll('/', '\\')}`
    : `${folder}/${relativePath.replaceAll('\\', '/')}`
}

export interface SpaceEditPrompt {
  /** One line that identifies the item. */
  reference: string
  fullPrompt: string
}

/** Builds the message that asks an agent to change an item. */
export function buildSpaceEditPrompt(
  { id, title, kind, path }: Pick<SpaceItemSummary, 'id' | 'title' | 'kind'> & { path?: string },
  instruction: string,
): SpaceEditPrompt {
  // A file outside the space is identified by its path. A path with line breaks is escaped, so that the reference stays
  // on one line.
  const location = path === undefined ? `page:${id}` : /[\r\n]/.test(path) ? JSON.stringify(path) : path
  const reference = `[${kindDisplayLabel(kind)}] ${title.trim() ? quotedName(title) : id} (${location})`
  const trimmedInstruction = instruction.trim()
  return { reference, fullPrompt: trimmedInstruction ? `${reference}\n${trimmedInstruction}` : reference }
}
