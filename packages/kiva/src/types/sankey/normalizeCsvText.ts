// Removes blank lines, and spaces at the beginning and end of lines, from comma-separated values.
import { isSpaceChar } from '../../reading/characters.ts'
import type { EditLog, TextEdit } from '../../reading/edits.ts'

const isLineBreak = (char: string | undefined) => char === '\n' || char === '\r'

/**
 * Removes blank lines and surrounding spaces. Keeps spaces inside quotes, and spaces before a comma at the beginning of
 * a line, because they are part of a field.
 */
export function normalizeCsvText(text: string, editLog?: EditLog): string {
  const changes: TextEdit[] = []
  const end = text.trimEnd().length
  let position = end - text.slice(0, end).trimStart().length
  let copiedUntil = position
  let result = ''
  let isQuoted = false
  const replaceRange = (from: number, to: number, replacement: string) => {
    result += text.slice(copiedUntil, from) + replacement
    copiedUntil = to
    changes.push([from, to, replacement.length])
  }
  if (position > 0) changes.push([0, position, 0])
  while (position < end) {
    if (text[position] === '"') {
      const isEscaped = isQuoted && text[position + 1] === '"'
      if (!isEscaped) isQuoted = !isQuoted
      position += isEscaped ? 2 : 1
      continue
    }
    const start = position
    let lastBreak = -1
    while (
      position < end &&
      (isQuoted ? isLineBreak(text[position]) : isSpaceChar(text.charCodeAt(position)))
    ) {
      if (isLineBreak(text[position])) lastBreak = position
      position++
    }
    if (lastBreak >= 0)
      replaceRange(start, text[position] === ',' && !isQuoted ? lastBreak + 1 : position, '\n')
    else if (position === start) position++
  }
  result += text.slice(copiedUntil, end)
  if (end < text.length) changes.push([end, text.length, 0])
  editLog?.push(changes)
  return result
}
