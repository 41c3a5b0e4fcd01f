import { plainText } from '@/features/markdown/text/plainText'

/** The lines of a Tarnbot's notes, each without the marks of its list or heading. */
export function parseMemoryRecallEntries(memoryMarkdown: string): string[] {
  return memoryMarkdown.split(/\r?\n/).map(removeLineMarks).filter(Boolean)
}

function removeLineMarks(line: string): string {
  const [marks = ''] = /^[-*#>\s]+/.exec(line) ?? []
  const rest = line.slice(marks.length)
  // The line may begin with bold words.
  const [stars = ''] = /\*+$/.exec(marks) ?? []
  return (stars && rest.includes(stars) ? stars + rest : rest).trim()
}

/** As people read it. */
export function memoryEntryToPlainText(entry: string): string {
  const [number = ''] = /^\d+[.)]\s+/.exec(entry) ?? []
  return number + (plainText(entry.slice(number.length)) || entry.slice(number.length))
}
