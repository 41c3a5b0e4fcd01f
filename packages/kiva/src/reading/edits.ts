// What was taken out of a text or replaced in it, so that a place in the rest can be found in the original.

/** Of the text before a step, `start` up to `end` became `kept` characters. */
export type TextEdit = readonly [start: number, end: number, kept: number]

/** One list for each step, in the order in which they ran; each in ascending order. */
export type EditsByStep = TextEdit[][]

/** The place before a step of an offset after it. Inside a replacement it never leaves what was replaced. */
export function mapOffsetThroughEdits(edits: readonly TextEdit[], offset: number): number {
  let shift = 0
  for (const [start, end, kept] of edits) {
    const editStart = start - shift
    if (offset < editStart) break
    if (offset < editStart + kept) return start + Math.min(offset - editStart, end - start - 1)
    shift += end - start - kept
  }
  return offset + shift
}

/** Replaces every match as one step. `pattern` is global. */
export function replaceAndRecord(
  text: string,
  pattern: RegExp,
  edits: EditsByStep | undefined,
  replacement: (match: string, group: string) => string,
): string {
  const step: TextEdit[] = []
  edits?.push(step)
  return text.replace(pattern, (match: string, group: string, at: number) => {
    const replaced = replacement(match, group)
    if (edits) step.push([at, at + match.length, replaced.length])
    return replaced
  })
}

/** Removes these spans as one step. */
export function removeAndRecord(
  text: string,
  spans: readonly (readonly [start: number, end: number])[],
  edits: EditsByStep | undefined,
): string {
  edits?.push(spans.map(([start, end]) => [start, end, 0]))
  if (!spans.length) return text
  const kept: string[] = []
  let from = 0
  for (const [start, end] of spans) {
    kept.push(text.slice(from, start))
    from = end
  }
  kept.push(text.slice(from))
  return kept.join('')
}
