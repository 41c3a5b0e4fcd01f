// A long text in parts that are drawn when they come into sight. It is cut only where a paragraph begins. The first
// screen waits for this, so that most of the text is only leapt over.
import { fenceAfter } from '@/features/markdown/text/lines'

const LEAST_PART = 6000
const MARK = /`{3}|~{3}/g
/** Followed by a line that doesn't belong to what stands above it, as items of lists do even after a blank one. */
const BLANK_LINE = /\n[^\S\n]*\n(?=\S)(?![-*+>|]|\d+[.)])/g

export function textParts(text: string): string[] {
  if (text.length < 2 * LEAST_PART) return [text]
  const parts: string[] = []
  const isInCode = codeIn(text)
  let from = 0
  BLANK_LINE.lastIndex = LEAST_PART
  for (let blank = BLANK_LINE.exec(text); blank; blank = BLANK_LINE.exec(text)) {
    const at = BLANK_LINE.lastIndex
    if (isInCode(at)) continue
    parts.push(text.slice(from, at))
    from = at
    BLANK_LINE.lastIndex = from + LEAST_PART
  }
  return [...parts, text.slice(from)]
}

/** Whether a place lies in a block of code. Must be asked from the front to the back. */
function codeIn(text: string): (at: number) => boolean {
  MARK.lastIndex = 0
  let mark = MARK.exec(text)
  let open = ''
  return place => {
    for (; mark && mark.index < place; mark = MARK.exec(text)) {
      const end = text.indexOf('\n', mark.index)
      MARK.lastIndex = end < 0 ? text.length : end
      open = fenceAfter(open, text.slice(text.lastIndexOf('\n', mark.index) + 1, MARK.lastIndex))
    }
    return open !== ''
  }
}
