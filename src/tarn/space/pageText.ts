// Reads the text of a page, which is stored either as plain content or as a rich document.
import { parsePageRichContent } from '@tarn/shared/pageRichContent'
import type { PageRead } from './spaceResponseShapes'

/** Returns an empty text if the document is malformed, because an incomplete text would be misleading. */
export function extractRichContentMarkdown(richContent: string | undefined): string {
  if (!richContent?.trim()) return ''
  try {
    return parsePageRichContent(richContent).content.trim()
  } catch {
    return ''
  }
}

export function resolvePageMarkdown(content: string, richContentFallback: string | undefined): string {
  return content.trim() ? content : extractRichContentMarkdown(richContentFallback)
}

/**
 * Returns the texts that may contain an item's presentation or spreadsheet. `richContent` is either a document of the
 * editor, from which the text is extracted, or the presentation or spreadsheet itself.
 */
export function possibleSheetOrSlideTexts({ content, richContent }: Omit<PageRead, 'page'>): string[] {
  if (!richContent?.trim()) return [content]
  try {
    return [content, parsePageRichContent(richContent).content]
  } catch {
    return [richContent, content]
  }
}
