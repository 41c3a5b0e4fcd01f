// Rows of comma-separated values without what people don't see: blank lines, and blanks at the ends of lines.
import { isSpaceChar } from '../../reading/characters.ts'
import type { Edit, EditCollector } from '../../reading/edits.ts'

const isLineBreak = (char: string | undefined) => char === '\n' || char === '\r'

/** Blanks within quotes, and before a comma that begins a line, belong to their fields. */
export function normalizeCsvText(text: string, edits?: EditCollector): string {
  const step: Edit[] = []
  const end = text.trimEnd().length
  let at = end - text.slice(0, end).trimStart().length
  let kept = at
  let result = ''
  let isQuoted = false
  const replace = (from: number, to: number, written: string) => {
    result += text.slice(kept, from) + written
    kept = to
    step.push([from, to, written.length])
  }
  if (at > 0) step.push([0, at, 0])
  while (at < end) {
    if (text[at] === '"') {
      const isEscaped = isQuoted && text[at + 1] === '"'
      if (!isEscaped) isQuoted = !isQuoted
      at += isEscaped ? 2 : 1
      continue
    }
    const start = at
    let lastBreak = -1
    while (at < end && (isQuoted ? isLineBreak(text[at]) : isSpaceChar(text.charCodeAt(at)))) {
      if (isLineBreak(text[at])) lastBreak = at
      at++
    }
    if (lastBreak >= 0) replace(start, text[at] === ',' && !isQuoted ? lastBreak + 1 : at, '\n')
    else if (at === start) at++
  }
  result += text.slice(kept, end)
  if (end < text.length) step.push([end, text.length, 0])
  edits?.push(step)
  return result
}
