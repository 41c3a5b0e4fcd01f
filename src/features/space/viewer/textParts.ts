// A long text in parts that are drawn when they come into sight. It is cut only where a paragraph begins.
const LEAST_PART = 6000
const FENCE = /^\s*(`{3,}|~{3,})/
/** Lines that belong to what stands above them, even after a blank one. */
const GOES_ON = /^(?:\s|[-*+>|]|\d+[.)])/

export function textParts(text: string): string[] {
  if (text.length < 2 * LEAST_PART) return [text]
  const parts: string[] = []
  let from = 0
  let fence = ''
  let wasBlank = false
  for (let at = 0; at < text.length; ) {
    const end = text.indexOf('\n', at)
    const next = end < 0 ? text.length : end + 1
    const line = text.slice(at, next)
    const mark = FENCE.exec(line)?.[1] ?? ''
    if (!fence && wasBlank && at - from >= LEAST_PART && line.trim() && !GOES_ON.test(line)) {
      parts.push(text.slice(from, at))
      from = at
    }
    if (!fence) fence = mark
    else if (mark.startsWith(fence)) fence = ''
    wasBlank = line.trim() === ''
    at = next
  }
  return [...parts, text.slice(from)]
}
