import { plainText } from '@/features/markdown/text/plainText'

/** Splits a Tarnbot's notes into lines, without the Markdown marks of lists, quotes and headings. Skips empty lines. */
export function parseMemoryRecallEntries(memoryMarkdown: string): string[] {
  return memoryMarkdown.split(/\r?\n/).map(removeLineMarks).filter(Boolean)
}

function removeLineMarks(line: string): string {
  const [marks = ''] = /^[-*#>\s]+/.exec(line) ?? []
  const rest = line.slice(marks.length)
  // Stars at the end of the marks may start bold text, as in `* **bold** text`. Keep them if they are closed later in
  // the line.
  const [stars = ''] = /\*+$/.exec(marks) ?? []
  return (stars && rest.includes(stars) ? stars + rest : rest).trim()
}

/** Returns the entry as plain text. `plainText` would remove a number at the start, so the number is added again. */
export function memoryEntryToPlainText(entry: string): string {
  const [number = ''] = /^\d+[.)]\s+/.exec(entry) ?? []
  return number + (plainText(entry.slice(number.length)) || entry.slice(number.length))
}
