// Creates unified diffs from old and new text, counts the changed lines in diffs, and splits diffs into files.
import type { ToolFileChange } from '../conversation/conversationTypes'
import { decodeGitFileName, newFileNameFromDiffHeader } from '../files/gitNames'
import { asText } from './payloadValues'

interface DiffWithCounts {
  diff: string
  additions: number
  deletions: number
}

/** Maximum number of old lines multiplied by new lines. Comparing longer texts would block the screen. */
const MAX_LINE_PAIRS = 40_000
const MAX_UNALIGNED_LINES = 120
/** Number of unchanged lines before and after the changes, if the texts are too long to show completely. */
const CONTEXT_LINES = 3

export function countDiffStats(diff: string): Pick<DiffWithCounts, 'additions' | 'deletions'> {
  const { added, removed } = linesChangedByDiff(diff)
  return { additions: added.length, deletions: removed.length }
}

/**
 * Whether the line belongs to a file header, which is "--- a/file" followed by "+++ b/file". Both lines are checked,
 * because a removed line "-- old" also becomes "--- old" in a diff.
 */
export function isDiffFileHeader(diffLines: readonly string[], lineIndex: number): boolean {
  const isHeaderAt = (from: number) =>
    !!diffLines[from]?.startsWith('--- ') && !!diffLines[from + 1]?.startsWith('+++ ')
  return isHeaderAt(lineIndex) || isHeaderAt(lineIndex - 1)
}

/** Returns the added and removed lines without their signs. File headers don't count. */
export function linesChangedByDiff(diff: string): { added: string[]; removed: string[] } {
  const lines = { added: [] as string[], removed: [] as string[] }
  const diffLines = diff.split('\n')
  for (const [index, line] of diffLines.entries()) {
    if (!/^[-+]/.test(line) || isDiffFileHeader(diffLines, index)) continue
    lines[line.startsWith('+') ? 'added' : 'removed'].push(line.slice(1))
  }
  return lines
}

/**
 * Builds a diff with a single hunk. It contains the complete text, or only the changed part if the text is very long. If
 * that part is also very long, the diff contains only its first old and new lines.
 */
export function buildLineUnifiedDiff(
  path: string | undefined,
  before: string,
  after: string,
): DiffWithCounts {
  const shouldDropLastEmptyLine = before === '' || after === ''
  const allOldLines = splitLines(before, shouldDropLastEmptyLine)
  const allNewLines = splitLines(after, shouldDropLastEmptyLine)
  const isShort = canAlign(allOldLines, allNewLines)
  const { start, end } = isShort ? { start: 0, end: 0 } : countEqualLines(allOldLines, allNewLines)
  const oldLines = allOldLines.slice(start, allOldLines.length - end)
  const newLines = allNewLines.slice(start, allNewLines.length - end)
  const isAligned = canAlign(oldLines, newLines)
  const changes = isAligned ? alignLines(oldLines, newLines) : unalignedLines(oldLines, newLines)
  const contextBefore = allOldLines.slice(Math.max(start - CONTEXT_LINES, 0), start)
  const contextAfter = isAligned ? allOldLines.slice(allOldLines.length - end).slice(0, CONTEXT_LINES) : []
  const toContext = (line: string) => ` ${line}`
  const name = path?.replace(/^\//, '') ?? 'file'
  const firstLine = start - contextBefore.length + 1
  const contextCount = contextBefore.length + contextAfter.length
  const range = (lines: readonly string[]) => `${firstLine},${lines.length + contextCount}`
  const header = [`--- a/${name}`, `+++ b/${name}`, `@@ -${range(oldLines)} +${range(newLines)} @@`]
  return {
    diff: [...header, ...contextBefore.map(toContext), ...changes, ...contextAfter.map(toContext)].join('\n'),
    additions: isAligned ? changes.filter(line => line.startsWith('+')).length : newLines.length,
    deletions: isAligned ? changes.filter(line => line.startsWith('-')).length : oldLines.length,
  }
}

const canAlign = (oldLines: readonly string[], newLines: readonly string[]) =>
  oldLines.length * newLines.length <= MAX_LINE_PAIRS

/** Returns how many lines are equal at the start and at the end of both texts. No line is counted twice. */
function countEqualLines(oldLines: readonly string[], newLines: readonly string[]) {
  const max = Math.min(oldLines.length, newLines.length)
  let start = 0
  while (start < max && oldLines[start] === newLines[start]) start++
  let end = 0
  while (end < max - start && oldLines.at(-1 - end) === newLines.at(-1 - end)) end++
  return { start, end }
}

/**
 * Splits a text into lines. With `shouldDropLastEmptyLine`, a line break at the end of the text doesn't start another,
 * empty line.
 */
function splitLines(text: string, shouldDropLastEmptyLine: boolean): string[] {
  const lines = text.replace(/\r\n/g, '\n').split('\n')
  return shouldDropLastEmptyLine && lines.at(-1) === '' ? lines.slice(0, -1) : lines
}

function unalignedLines(oldLines: readonly string[], newLines: readonly string[]): string[] {
  return [
    ...oldLines.slice(0, MAX_UNALIGNED_LINES).map(line => `-${line}`),
    ...newLines.slice(0, MAX_UNALIGNED_LINES).map(line => `+${line}`),
  ]
}

/** Aligns both texts by their longest common subsequence. On a tie, the old line comes first. */
function alignLines(oldLines: readonly string[], newLines: readonly string[]): string[] {
  const width = newLines.length + 1
  const commonLengths = new Uint16Array((oldLines.length + 1) * width)
  for (let i = oldLines.length - 1; i >= 0; i--)
    for (let j = newLines.length - 1; j >= 0; j--) {
      const at = i * width + j
      commonLengths[at] =
        oldLines[i] === newLines[j]
          ? 1 + (commonLengths[at + width + 1] ?? 0)
          : Math.max(commonLengths[at + width] ?? 0, commonLengths[at + 1] ?? 0)
    }
  const lines: string[] = []
  let i = 0
  let j = 0
  while (i < oldLines.length || j < newLines.length) {
    const at = i * width + j
    if (i < oldLines.length && j < newLines.length && oldLines[i] === newLines[j]) {
      lines.push(` ${oldLines[i++]}`)
      j++
    } else if (
      j === newLines.length ||
      (i < oldLines.length && (commonLengths[at + width] ?? 0) >= (commonLengths[at + 1] ?? 0))
    )
      lines.push(`-${oldLines[i++]}`)
    else lines.push(`+${newLines[j++]}`)
  }
  return lines
}

/** Returns one change for each file in a patch. */
export function splitMultiFileUnifiedDiff(patch: string, fallbackPath: string | undefined): ToolFileChange[] {
  const text = patch.replace(/\r\n/g, '\n')
  if (!/^diff --git /m.test(text)) {
    const path = pathAfterChange(text) ?? fallbackPath
    const counts = countDiffStats(text)
    if (!path && counts.additions + counts.deletions === 0) return []
    return [{ path: path || 'patch', diff: text, ...counts }]
  }
  return text
    .split(/^(?=diff --git )/m)
    .filter(piece => piece.trim())
    .map(piece => ({
      path:
        fileNameIn(piece, /^rename to (.*)/m) ??
        fileNameIn(piece, /^diff --git ("?a\/.* "?b\/.*)/m, newFileNameFromDiffHeader) ??
        pathAfterChange(piece) ??
        (fallbackPath || 'patch'),
      kind: /^new file mode/m.test(piece) ? 'add' : /^deleted file mode/m.test(piece) ? 'delete' : 'update',
      diff: piece.trimEnd(),
      ...countDiffStats(piece),
    }))
}

/** Returns the file name from the line that matches the pattern. Git puts names with special characters in quotes. */
function fileNameIn(diff: string, linePattern: RegExp, parseName = decodeGitFileName): string | undefined {
  return asText(parseName(asText(linePattern.exec(diff)?.[1]) ?? ''))
}

/** Returns the path after "+++", which is the file that the patch writes to; undefined for a deleted file. */
function pathAfterChange(diff: string): string | undefined {
  const path = fileNameIn(diff, /^\+\+\+[^\S\n]+(.*)/m)?.replace(/^b\//, '')
  return path === '/dev/null' ? undefined : path
}

/**
 * True if an agent sent the text of a file instead of a diff. In a diff without hunks, every line starts with
 * `expectedLinePrefix`: "+" for a new file, "-" for a deleted one.
 */
export function isFileTextInsteadOfDiff(reportedDiff: string, expectedLinePrefix: '+' | '-'): boolean {
  if (/^(?:@@ |diff --git |\+\+\+ )/m.test(reportedDiff)) return false
  return reportedDiff
    .split(/\r?\n/)
    .some(line => line !== '' && line[0] !== expectedLinePrefix && line[0] !== '\\')
}

const APPLY_PATCH_START = /^\*\*\* Begin Patch\b/m

/** Whether the text is a patch in the format that some models write: "*** Update File: a.ts", followed by hunks. */
export function isApplyPatchFormat(patchText: unknown): patchText is string {
  return typeof patchText === 'string' && APPLY_PATCH_START.test(patchText)
}

export function parseApplyPatchFormat(patch: string): ToolFileChange[] {
  return patch
    .replace(/\r\n/g, '\n')
    .split(/^\*\*\* (?=(?:Add|Update|Delete) File: )/m)
    .slice(1)
    .flatMap(piece => {
      const [, verb, name = ''] = /^(Add|Update|Delete) File: (.*)/.exec(piece) ?? []
      const path = asText(/^\*\*\* Move to: (.*)/m.exec(piece)?.[1]) ?? asText(name)
      if (!path) return []
      const lines = piece.split('\n').slice(1)
      const diff = lines
        .filter(line => !line.startsWith('*** '))
        .join('\n')
        .trimEnd()
      return {
        path,
        kind: verb === 'Add' ? 'add' : verb === 'Delete' ? 'delete' : 'update',
        ...(diff && { diff }),
        ...countDiffStats(diff),
      } as const
    })
}
