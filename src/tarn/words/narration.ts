// What an agent notes down while it works, taken out of its markdown.
interface NarrationSource {
  detail?: string
  /** Read only when there is no detail at all. */
  preview?: string
}

function paragraphsOf({ detail, preview }: NarrationSource): string[] {
  return (detail ?? preview ?? '')
    .replace(/<!--[\s\S]*?-->/g, '')
    .split(/\r?\n\s*\r?\n/)
    .map(paragraph => paragraph.trim())
    .filter(Boolean)
}

/** The words of a text that is a heading or bold from end to end. */
function headingOf(text: string): string | null {
  const heading = /^(?:#{1,6}\s+(\S.*)|(?:\*\*|__)(.+)(?:\*\*|__))$/.exec(text)
  return (heading?.[1] ?? heading?.[2])?.trim() || null
}

function onOneLine(markdown: string): string {
  return markdown
    .replace(/^\s*(?:[-*+]|\d+[.)])\s+/gm, '')
    .replace(/\*\*|__|`/g, '')
    .replace(/\s+/g, ' ')
    .trim()
}

/** The last heading of the note, else its first paragraph. */
export function formatWorkRunNarrationLine(source: NarrationSource): string | null {
  const paragraphs = paragraphsOf(source)
  const headings = paragraphs.map(paragraph => headingOf(paragraph.split(/\r?\n/, 1)[0]?.trim() ?? ''))
  const chosen = headings.findLast(heading => heading !== null) ?? paragraphs[0] ?? ''
  const line = onOneLine(chosen).replace(/^reasoning(?:\s+(?:update|trace|summary))?\b[\s:.-]*/i, '')
  return line || null
}

export function formatWorkRunNarrationParagraphs(source: NarrationSource): string[] {
  return paragraphsOf(source)
    .map(paragraph => onOneLine(headingOf(paragraph) ?? paragraph))
    .filter(Boolean)
}
