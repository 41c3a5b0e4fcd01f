// Creates a unified diff of two texts. It has a single hunk, from the first to the last difference.
const CONTEXT_LINES = 3

/** An empty text means that the file doesn't exist, as before it is created or after it is deleted. */
export function unifiedDiff(path: string, before: string, after: string): string {
  const oldLines = before ? before.replace(/\n$/, '').split('\n') : []
  const newLines = after ? after.replace(/\n$/, '').split('\n') : []
  let equalLinesAtStart = 0
  while (
    equalLinesAtStart < oldLines.length &&
    equalLinesAtStart < newLines.length &&
    oldLines[equalLinesAtStart] === newLines[equalLinesAtStart]
  )
    equalLinesAtStart++
  let equalLinesAtEnd = 0
  while (
    equalLinesAtEnd < oldLines.length - equalLinesAtStart &&
    equalLinesAtEnd < newLines.length - equalLinesAtStart &&
    oldLines[oldLines.length - 1 - equalLinesAtEnd] === newLines[newLines.length - 1 - equalLinesAtEnd]
  ) {
    equalLinesAtEnd++
  }
  const hunkStart = Math.max(0, equalLinesAtStart - CONTEXT_LINES)
  const contextAfter = Math.min(equalLinesAtEnd, CONTEXT_LINES)
  const oldEnd = oldLines.length - equalLinesAtEnd
  const newEnd = newLines.length - equalLinesAtEnd
  const lines = [
    ...oldLines.slice(hunkStart, equalLinesAtStart).map(line => ` ${line}`),
    ...oldLines.slice(equalLinesAtStart, oldEnd).map(line => `-${line}`),
    ...newLines.slice(equalLinesAtStart, newEnd).map(line => `+${line}`),
    ...oldLines.slice(oldEnd, oldEnd + contextAfter).map(line => ` ${line}`),
  ]
  const formatRange = (length: number) => `${length ? hunkStart + 1 : 0},${length}`
  const oldLength = oldEnd - hunkStart + contextAfter
  const newLength = newEnd - hunkStart + contextAfter
  return [
    `--- ${before ? `a/${path}` : '/dev/null'}`,
    `+++ ${after ? `b/${path}` : '/dev/null'}`,
    `@@ -${formatRange(oldLength)} +${formatRange(newLength)} @@`,
    ...lines,
  ].join('\n')
}
