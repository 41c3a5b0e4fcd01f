// Extracts plain text from the Markdown notes that an agent writes while it works.
interface AgentProgressNote {
  detail?: string
  /** Used only if `detail` is undefined. */
  preview?: string
}

function paragraphsOf({ detail, preview }: AgentProgressNote): string[] {
  return (detail ?? preview ?? '')
    .replace(/<!--[\s\S]*?-->/g, '')
    .split(/\r?\n\s*\r?\n/)
    .map(paragraph => paragraph.trim())
    .filter(Boolean)
}

/** Returns the text without its Markdown if all of it is a heading or bold, else null. */
function headingOf(text: string): string | null {
  const heading = /^(?:#{1,6}\s+(\S.*)|(?:\*\*|__)(.+)(?:\*\*|__))$/.exec(text)
  return (heading?.[1] ?? heading?.[2])?.trim() || null
}

/** Matches "__" around bold text, but not in names such as `__init__.py` and `__tests__/cart.ts`. */
const BOLD_UNDERSCORES = String.raw`(?<!\w)__(?=\S)(?!\w+__[./]?\w)|(?<=\S)__(?![./]?\w)`
const INLINE_MARKS = new RegExp(String.raw`\`([^\`]*)\`|\*\*|${BOLD_UNDERSCORES}|\``, 'g')

function toPlainLine(markdown: string): string {
  return markdown
    .replace(/^\s*(?:[-*+]|\d+[.)])\s+/gm, '')
    .replace(INLINE_MARKS, '$1')
    .replace(/\s+/g, ' ')
    .trim()
}

/** Returns the last heading of the note, or else its first paragraph. */
export function formatWorkRunNarrationLine(note: AgentProgressNote): string | null {
  const paragraphs = paragraphsOf(note)
  const headings = paragraphs.map(paragraph => headingOf(paragraph.split(/\r?\n/, 1)[0]?.trim() ?? ''))
  const chosen = headings.findLast(heading => heading !== null) ?? paragraphs[0] ?? ''
  const line = toPlainLine(chosen).replace(/^reasoning(?:\s+(?:update|trace|summary))?\b[\s:.-]*/i, '')
  return line || null
}

export function formatWorkRunNarrationParagraphs(note: AgentProgressNote): string[] {
  return paragraphsOf(note)
    .map(paragraph => toPlainLine(headingOf(paragraph) ?? paragraph))
    .filter(Boolean)
}
