// The text of a page, whichever of its two forms holds it.
import { parsePageRichContent } from '@tarn/shared/pageRichContent'
import type { PageRead } from './spaceShapes'

/** Empty when the document isn't sound: half of one would mislead. */
export function extractRichContentMarkdown(richContent: string | undefined): string {
  if (!richContent?.trim()) return ''
  try {
    return parsePageRichContent(richContent).content.trim()
  } catch {
    return ''
  }
}

export function resolvePageMarkdown(content: string, richContent: string | undefined): string {
  return content.trim() ? content : extractRichContentMarkdown(richContent)
}

/** Where a deck or a sheet may stand that has no data of its own. The editor's document is none: it counts as its text. */
export function sheetOrSlideTextCandidates({ content, richContent }: Omit<PageRead, 'page'>): string[] {
  if (!richContent?.trim()) return [content]
  try {
    return [content, parsePageRichContent(richContent).content]
  } catch {
    return [richContent, content]
  }
}
