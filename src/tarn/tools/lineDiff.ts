// Unified diffs: made from old and new text where an agent reports no diff, counted, and cut by file.
import type { ToolFileChange } from '../conversation/types'
import { decodeGitFileName, newFileNameFromDiffHeader } from '../files/gitNames'
import { asText } from './payloadValues'

interface DiffWithCounts {
  diff: string
  additions: number
  deletions: number
}

/** Above this many pairs of lines, aligning them would hold up the screen. */
const MAX_LINE_PAIRS = 40_000
const MAX_UNALIGNED_LINES = 120

export function countDiffStats(diff: string): Pick<DiffWithCounts, 'additions' | 'deletions'> {
  const { added, removed } = linesChangedByDiff(diff)
  return { additions: added.length, deletions: removed.length }
}

/** "--- a/file" with "+++ b/file" below it. A line "-- old" that was taken out is written "--- old", too. */
export function isDiffFileHeader(diffLines: readonly string[], lineIndex: number): boolean {
  const isPair = (from: number) =>
    !!diffLines[from]?.startsWith('--- ') && !!diffLines[from + 1]?.startsWith('+++ ')
  return isPair(lineIndex) || isPair(lineIndex - 1)
}

/** The lines behind "+" and "-", headers left out. */
export function linesChangedByDiff(diff: string): { added: string[]; removed: string[] } {
  const lines = { added: [] as string[], removed: [] as string[] }
  const all = diff.split('\n')
  for (const [index, line] of all.entries()) {
    if (!/^[-+]/.test(line) || isDiffFileHeader(all, index)) continue
    lines[line.startsWith('+') ? 'added' : 'removed'].push(line.slice(1))
  }
  return lines
}

/** One hunk for the whole text; of very long texts only the first lines of each side. */
export function buildLineUnifiedDiff(
  path: string | undefined,
  before: string,
  after: string,
): DiffWithCounts {
  const hasWholeLines = before === '' || after === ''
  const oldLines = splitLines(before, hasWholeLines)
  const newLines = splitLines(after, hasWholeLines)
  const isAligned = oldLines.length * newLines.length <= MAX_LINE_PAIRS
  const lines = isAligned ? alignLines(oldLines, newLines) : sampleLines(oldLines, newLines)
  const name = path?.replace(/^\//, '') ?? 'file'
  const header = [`--- a/${name}`, `+++ b/${name}`, `@@ -1,${oldLines.length} +1,${newLines.length} @@`]
  return {
    diff: [...header, ...lines].join('\n'),
    additions: isAligned ? lines.filter(line => line.startsWith('+')).length : newLines.length,
    deletions: isAligned ? lines.filter(line => line.startsWith('-')).length : oldLines.length,
  }
}

/** Where whole lines come or go, the break at their end begins no further one. */
function splitLines(text: string, hasWholeLines: boolean): string[] {
  const lines = text.replace(/\r\n/g, '\n').split('\n')
  return hasWholeLines && lines.at(-1) === '' ? lines.slice(0, -1) : lines
}

function sampleLines(oldLines: readonly string[], newLines: readonly string[]): string[] {
  return [
    ...oldLines.slice(0, MAX_UNALIGNED_LINES).map(line => `-${line}`),
    ...newLines.slice(0, MAX_UNALIGNED_LINES).map(line => `+${line}`),
  ]
}

/** Along the longest common subsequence; on a tie the old line goes first. */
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

/** One change for each file of a patch. */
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

/** What a line of the patch names, in quotes where the name isn't plain. */
function fileNameIn(diff: string, line: RegExp, parseName = decodeGitFileName): string | undefined {
  return asText(parseName(asText(line.exec(diff)?.[1]) ?? ''))
}

/** The file that the patch writes to, from its "+++" line. */
function pathAfterChange(diff: string): string | undefined {
  const path = fileNameIn(diff, /^\+\+\+[^\S\n]+(.*)/m)?.replace(/^b\//, '')
  return path === '/dev/null' ? undefined : path
}

/** The text of a new file has no hunks, and not a "+" before every line as its diff would; "-" for a removed one. */
export function isFileTextInsteadOfDiff(reportedDiff: string, diffSign: '+' | '-'): boolean {
  if (/^(?:@@ |diff --git |\+\+\+ )/m.test(reportedDiff)) return false
  return reportedDiff.split(/\r?\n/).some(line => line !== '' && line[0] !== diffSign && line[0] !== '\\')
}

const PATCH_ENVELOPE = /^\*\*\* Begin Patch\b/m

/** The form in which some models write a patch: "*** Update File: a.ts", then its hunks. */
export function isPatchEnvelope(patchText: unknown): patchText is string {
  return typeof patchText === 'string' && PATCH_ENVELOPE.test(patchText)
}

export function parsePatchEnvelope(patch: string): ToolFileChange[] {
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
