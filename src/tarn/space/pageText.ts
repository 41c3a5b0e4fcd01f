// The text of a page, whichever of its two forms holds it.
import { parsePageRichContent } from '@tarn/shared/pageRichContent'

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
