/**
 * Returns a short Markdown text without its marks. Links are replaced with their labels. Underscores stay, because they
 * are usually part of a name.
 */
export function removeMarkdown(markdown: string): string {
  return markdown
    .replace(/!?\[([^\]]*)\]\([^)]*\)/g, '$1')
    .replace(/^[ \t]*(?:#{1,6} |> ?)+/gm, '')
    .replace(/[*`]/g, '')
}
