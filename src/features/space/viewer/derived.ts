// What the bodies of the viewer show, made of what was read.

import { parseInline } from '@/features/markdown/text/inline'
import { inlinePlainText } from '@/features/markdown/text/plainText'
import type { FileScope } from '@/tarn/conversation/types'
import { fileKind, fileViewer, mimeTypeFor, UNKNOWN_MIME } from '@/tarn/files/kinds'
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
import { joinWorkspacePath, normalizeSpaceItemKind, type SpaceItemKind } from '@/tarn/space/items'
import { resolvePageMarkdown, textsOfPage } from '@/tarn/space/pageText'
import type { SpacePage } from '@/tarn/space/records'
import { parseWorkbookFromContent, type Workbook } from '@/tarn/space/sheets/workbook'
import { parseSlidesFromContent, type Slide } from '@/tarn/space/slides'
import type { ItemContent } from '../itemContent'
import type { CurrentItem } from './currentItem'

export const pageOf = (content: ItemContent | null): SpacePage | undefined =>
  content?.page?.page ?? content?.typed?.page

export function kindShown(item: CurrentItem, content: ItemContent | null): SpaceItemKind {
  const { output } = content ?? {}
  // An output is a file, whatever it holds: there is no page behind it that could be read.
  if (output) return normalizeSpaceItemKind(output.kind) === 'image' ? 'image' : 'file'
  if (item.file && content && content.text === undefined) return item.kind === 'image' ? 'image' : 'file'
  return normalizeSpaceItemKind(pageOf(content)?.kind ?? item.kind)
}

/** The same source as the computer wrote it: as data, or in the page. */
function sourcesOf({ page, typed }: ItemContent): string[] {
  return [typed?.data ?? '', ...(page ? textsOfPage(page) : [])].filter(source => source.trim())
}

export function slidesOf(content: ItemContent): Slide[] {
  for (const source of sourcesOf(content)) {
    const slides = parseSlidesFromContent(source, title => inlinePlainText(parseInline(title)))
    if (slides.length > 0) return slides
  }
  return []
}

export function workbookOf(content: ItemContent): Workbook {
  for (const source of sourcesOf(content)) {
    const workbook = parseWorkbookFromContent(source)
    if (workbook.sheets.length > 0) return workbook
  }
  return { sheets: [] }
}

/** What an app, a design or a board is made of. */
export function dataOf({ page, typed }: ItemContent): string | undefined {
  return typed?.data.trim() ? typed.data : page?.content
}

export function appPreviewOf({ page, typed }: ItemContent): AppPreview {
  const preview = parseAppPreview(typed?.data)
  return preview.mode === 'empty' ? parseAppPreview(page?.content) : preview
}

export interface ItemMedia {
  meta: MediaMeta
  /** Where it lies on the computer. */
  path?: string
  file?: MediaFile
}

export function mediaOf(
  item: CurrentItem,
  content: ItemContent,
  kind: SpaceItemKind,
  title: string,
): ItemMedia {
  const { output, page } = content
  const meta = kind === 'image' || kind === 'file' ? parseMediaMetaFromContent(page?.content) : {}
  const path = output?.path
    ? joinWorkspacePath(output.workspaceRoot, output.path)
    : item.file
      ? joinWorkspacePath(item.file.root, item.file.path)
      : meta.path
  if (!path) return { meta }
  const type = mimeTypeFor(path)
  // Texts without a type of their own would pass for something that nobody can read.
  const isPlainText = type === UNKNOWN_MIME && fileViewer(fileKind(path)) === 'code'
  const file = {
    id: item.id,
    name: meta.fileName || output?.title || title || path,
    mimeType: meta.mimeType ?? (isPlainText ? undefined : type),
    ref: { path },
  }
  return { meta, path, file }
}

/** What a chat made may name its file from the folder in which that chat works. */
export function mediaAt(place: FileScope | null, media: ItemMedia): ItemMedia {
  const { file, path } = media
  if (!place || !file || !path || isAbsolutePath(path)) return media
  return { ...media, file: { ...file, ref: { ...place, path } } }
}

/** The text beside or in place of a body. What was read as a reference to a file isn't shown once more. */
export function markdownOf({ text, page }: ItemContent, { meta, file }: ItemMedia): string {
  if (text !== undefined) return text
  if (meta.markdown) return meta.markdown
  if (file || meta.uri || meta.path) return ''
  return page ? resolvePageMarkdown(page.content, page.richContent) : ''
}

/** Of the artboard that was opened last, as it is now, or else of the first that can be looked at. */
export function designHtmlOf(content: ItemContent, opened: DesignBoard | null): string | undefined {
  const boards = parseDesignSummary(dataOf(content))?.boards ?? []
  const seen = boards.filter(({ hidden, html }) => !hidden && html.trim())
  const same = seen.filter(({ id }) => id === opened?.id)
  return (same.find(({ html }) => html === opened?.html) ?? same[0] ?? seen[0])?.html
}

/** JSON is what a page is made of, and nothing to read. */
export const isProse = (markdown: string) => markdown.trim() !== '' && !markdown.trim().startsWith('{')
