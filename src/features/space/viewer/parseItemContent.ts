// Extracts from an item's content what the viewer shows.

import { parseInline } from '@/features/markdown/text/parseInline'
import { inlinePlainText } from '@/features/markdown/text/plainText'
import type { FileScope } from '@/tarn/conversation/conversationTypes'
import { fileKind, fileViewer, mimeTypeFor, UNKNOWN_MIME_TYPE } from '@/tarn/files/fileKind'
import type { MediaFile } from '@/tarn/files/mediaRef'
import { isAbsolutePath } from '@/tarn/files/paths'
import {
  type AppPreview,
  type DesignBoard,
  type MediaMeta,
  parseAppPreview,
  parseDesignSummary,
  parseMediaMetaFromContent,
} from '@/tarn/space/contentSummaries'
import { possibleSheetOrSlideTexts, resolvePageMarkdown } from '@/tarn/space/pageText'
import { parseWorkbookFromContent, type Workbook } from '@/tarn/space/sheets/workbook'
import { parseSlidesFromContent, type Slide } from '@/tarn/space/slides'
import { joinWorkspacePath, normalizeSpaceItemKind, type SpaceItemKind } from '@/tarn/space/spaceItems'
import type { SpacePage } from '@/tarn/space/spaceResponseShapes'
import type { SpaceItemContent } from '../itemContent'
import type { SpaceViewerItem } from './spaceViewerItem'

export const findSpacePage = (content: SpaceItemContent | null): SpacePage | undefined =>
  content?.page?.page ?? content?.typed?.page

export function displayedItemKind(item: SpaceViewerItem, content: SpaceItemContent | null): SpaceItemKind {
  const { output } = content ?? {}
  // An output is always shown as a file, because the computer has no page for it.
  if (output) return normalizeSpaceItemKind(output.kind) === 'image' ? 'image' : 'file'
  if (item.file && content && content.text === undefined) return item.kind === 'image' ? 'image' : 'file'
  return normalizeSpaceItemKind(findSpacePage(content)?.kind ?? item.kind)
}

/** Returns the texts that may hold the item's content: its data first, then the texts of its page. */
function contentCandidates({ page, typed }: SpaceItemContent): string[] {
  return [typed?.data ?? '', ...(page ? possibleSheetOrSlideTexts(page) : [])].filter(source => source.trim())
}

export function parseItemSlides(content: SpaceItemContent): Slide[] {
  for (const source of contentCandidates(content)) {
    const slides = parseSlidesFromContent(source, title => inlinePlainText(parseInline(title)))
    if (slides.length > 0) return slides
  }
  return []
}

export function parseItemWorkbook(content: SpaceItemContent): Workbook {
  for (const source of contentCandidates(content)) {
    const workbook = parseWorkbookFromContent(source)
    if (workbook.sheets.length > 0) return workbook
  }
  return { sheets: [] }
}

/** Source data of an app, a design or a board. */
export function getRawItemContent({ page, typed }: SpaceItemContent): string | undefined {
  return typed?.data.trim() ? typed.data : page?.content
}

export function parseItemAppPreview({ page, typed }: SpaceItemContent): AppPreview {
  const preview = parseAppPreview(typed?.data)
  return preview.mode === 'empty' ? parseAppPreview(page?.content) : preview
}

export interface SpaceItemMedia {
  meta: MediaMeta
  /** Path on the computer. */
  path?: string
  file?: MediaFile
}

export function mediaOf(
  item: SpaceViewerItem,
  content: SpaceItemContent,
  kind: SpaceItemKind,
  title: string,
): SpaceItemMedia {
  const { output, page } = content
  const meta = kind === 'image' || kind === 'file' ? parseMediaMetaFromContent(page?.content) : {}
  const path = output?.path
    ? joinWorkspacePath(output.workspaceRoot, output.path)
    : item.file
      ? joinWorkspacePath(item.file.root, item.file.path)
      : meta.path
  if (!path) return { meta }
  const type = mimeTypeFor(path)
  // Leave out the MIME type of a text file if it is unknown, or the file would be treated as unreadable.
  const isPlainText = type === UNKNOWN_MIME_TYPE && fileViewer(fileKind(path)) === 'code'
  const file = {
    id: item.id,
    name: meta.fileName || output?.title || title || path,
    mimeType: meta.mimeType ?? (isPlainText ? undefined : type),
    ref: { path },
  }
  return { meta, path, file }
}

/**
 * Adds the location to a relative path. On a page that was made by a chat, paths are relative to the folder in which
 * that chat works.
 */
export function withResolvedMediaPath(fileScope: FileScope | null, media: SpaceItemMedia): SpaceItemMedia {
  const { file, path } = media
  if (!fileScope || !file || !path || isAbsolutePath(path)) return media
  return { ...media, file: { ...file, ref: { ...fileScope, path } } }
}

/**
 * Text to show next to the item's content or instead of it. Empty if the page only refers to a file that is already
 * shown.
 */
export function displayedItemMarkdown(
  { text, page }: SpaceItemContent,
  { meta, file }: SpaceItemMedia,
): string {
  if (text !== undefined) return text
  if (meta.markdown) return meta.markdown
  if (file || meta.uri || meta.path) return ''
  return page ? resolvePageMarkdown(page.content, page.richContent) : ''
}

/** Returns the current HTML of the artboard that was opened last, or else of the first visible artboard. */
export function designHtmlOf(
  content: SpaceItemContent,
  selectedBoard: DesignBoard | null,
): string | undefined {
  const boards = parseDesignSummary(getRawItemContent(content))?.boards ?? []
  const visibleBoards = boards.filter(({ hidden, html }) => !hidden && html.trim())
  const sameIdBoards = visibleBoards.filter(({ id }) => id === selectedBoard?.id)
  return (
    sameIdBoards.find(({ html }) => html === selectedBoard?.html) ??
    sameIdBoards[0] ??
    visibleBoards[0]
  )?.html
}

/** Whether a text can be shown to users. JSON is the data of an item, not a text for users. */
export const isNonEmptyMarkdown = (markdownOrJson: string) =>
  markdownOrJson.trim() !== '' && !markdownOrJson.trim().startsWith('{')
