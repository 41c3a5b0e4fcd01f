// A long text in parts that are drawn when they come into sight. It is cut only where a paragraph begins. The first
// screen waits for this, so that most of the text is only leapt over.
const LEAST_PART = 6000
const MARK = /`{3,}|~{3,}/g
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
  const next = () => {
    const mark = MARK.exec(text)
    return mark && { at: mark.index, fence: mark[0] }
  }
  MARK.lastIndex = 0
  let mark = next()
  let open = ''
  return place => {
    for (; mark && mark.at < place; mark = next()) {
      const { at, fence } = mark
      if (text.slice(text.lastIndexOf('\n', at) + 1, at).trim()) continue
      if (!open) open = fence
      else if (fence.startsWith(open)) open = ''
    }
    return open !== ''
  }
}
