import { plainText } from '@/features/markdown/text/plainText'

/** The lines of a Tarnbot's notes, each without the marks of its list or heading. */
export function parseMemoryRecallEntries(text: string): string[] {
  return text.split(/\r?\n/).map(withoutMarks).filter(Boolean)
}

function withoutMarks(line: string): string {
  const [marks = ''] = /^[-*#>\s]+/.exec(line) ?? []
  const rest = line.slice(marks.length)
  // The line may begin with bold words.
  const [stars = ''] = /\*+$/.exec(marks) ?? []
  return (stars && rest.includes(stars) ? stars + rest : rest).trim()
}

/** As people read it. */
export function entryWords(entry: string): string {
  const [number = ''] = /^\d+[.)]\s+/.exec(entry) ?? []
  return number + (plainText(entry.slice(number.length)) || entry.slice(number.length))
}
