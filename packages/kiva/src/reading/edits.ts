// Records what is removed or replaced in a text, so that positions in the result can be mapped back to the original.

/**
 * The text from `start` to `end` was replaced by `replacementLength` characters. [4, 7, 0] means that three characters
 * were removed. Both offsets refer to the text before the step.
 */
export type TextEdit = readonly [start: number, end: number, replacementLength: number]

/** The edits of each preprocessing step, in the order of the steps. The edits of one step are sorted by position. */
export type EditLog = TextEdit[][]

/**
 * Maps an offset in the text after a preprocessing step to the text before it. If the character there was replaced,
 * returns a position in the original of the replacement.
 */
export function mapOffsetThroughEdits(edits: readonly TextEdit[], offsetAfterEdits: number): number {
  let shift = 0
  for (const [start, end, replacementLength] of edits) {
    const editStart = start - shift
    if (offsetAfterEdits < editStart) break
    if (offsetAfterEdits < editStart + replacementLength)
      return start + Math.min(offsetAfterEdits - editStart, end - start - 1)
    shift += end - start - replacementLength
  }
  return offsetAfterEdits + shift
}

/** Replaces all matches and records them as one step. `pattern` must be global. */
export function replaceAndRecord(
  text: string,
  pattern: RegExp,
  editLog: EditLog | undefined,
  replacement: (match: string, group: string) => string,
): string {
  const step: TextEdit[] = []
  editLog?.push(step)
  return text.replace(pattern, (match: string, group: string, at: number) => {
    const replaced = replacement(match, group)
    if (editLog) step.push([at, at + match.length, replaced.length])
    return replaced
  })
}

/** Removes the spans and records them as one step. */
export function removeAndRecord(
  text: string,
  spans: readonly (readonly [start: number, end: number])[],
  editLog: EditLog | undefined,
): string {
  editLog?.push(spans.map(([start, end]) => [start, end, 0]))
  if (!spans.length) return text
  const remaining: string[] = []
  let from = 0
  for (const [start, end] of spans) {
    remaining.push(text.slice(from, start))
    from = end
  }
  remaining.push(text.slice(from))
  return remaining.join('')
}
