// Unified diffs: made from old and new text where an agent reports no diff, counted, and cut by file.
import type { ToolFileChange } from '../conversation/types'
import { newNameOf, plainName } from '../files/gitNames'
import { textOf } from './payload'

interface CountedDiff {
  diff: string
  additions: number
  deletions: number
}

/** Above this many pairs of lines, aligning them would hold up the screen. */
const MOST_LINE_PAIRS = 40_000
const LINES_WITHOUT_ALIGNMENT = 120

export function countDiffStats(diff: string): Pick<CountedDiff, 'additions' | 'deletions'> {
  const { added, removed } = changedLines(diff)
  return { additions: added.length, deletions: removed.length }
}

/** "--- a/file" with "+++ b/file" below it. A line "-- old" that was taken out is written "--- old", too. */
export function namesFile(lines: readonly string[], at: number): boolean {
  const isPair = (from: number) => !!lines[from]?.startsWith('--- ') && !!lines[from + 1]?.startsWith('+++ ')
  return isPair(at) || isPair(at - 1)
}

/** The lines behind "+" and "-", headers left out. */
export function changedLines(diff: string): { added: string[]; removed: string[] } {
  const lines = { added: [] as string[], removed: [] as string[] }
  const all = diff.split('\n')
  for (const [at, line] of all.entries()) {
    if (!/^[-+]/.test(line) || namesFile(all, at)) continue
    lines[line.startsWith('+') ? 'added' : 'removed'].push(line.slice(1))
  }
  return lines
}

/** One hunk for the whole text; of very long texts only the first lines of each side. */
export function buildLineUnifiedDiff(path: string | undefined, before: string, after: string): CountedDiff {
  const isWhole = before === '' || after === ''
  const old = linesOf(before, isWhole)
  const fresh = linesOf(after, isWhole)
  const isAligned = old.length * fresh.length <= MOST_LINE_PAIRS
  const lines = isAligned ? alignLines(old, fresh) : sampleLines(old, fresh)
  const name = path?.replace(/^\//, '') ?? 'file'
  const header = [`--- a/${name}`, `+++ b/${name}`, `@@ -1,${old.length} +1,${fresh.length} @@`]
  return {
    diff: [...header, ...lines].join('\n'),
    additions: isAligned ? lines.filter(line => line.startsWith('+')).length : fresh.length,
    deletions: isAligned ? lines.filter(line => line.startsWith('-')).length : old.length,
  }
}

/** Where whole lines come or go, the break at their end begins no further one. */
function linesOf(text: string, areWhole: boolean): string[] {
  const lines = text.replace(/\r\n/g, '\n').split('\n')
  return areWhole && lines.at(-1) === '' ? lines.slice(0, -1) : lines
}

function sampleLines(old: readonly string[], fresh: readonly string[]): string[] {
  return [
    ...old.slice(0, LINES_WITHOUT_ALIGNMENT).map(line => `-${line}`),
    ...fresh.slice(0, LINES_WITHOUT_ALIGNMENT).map(line => `+${line}`),
  ]
}

/** Along the longest common subsequence; on a tie the old line goes first. */
function alignLines(old: readonly string[], fresh: readonly string[]): string[] {
  const width = fresh.length + 1
  const common = new Uint16Array((old.length + 1) * width)
  for (let i = old.length - 1; i >= 0; i--)
    for (let j = fresh.length - 1; j >= 0; j--) {
      const at = i * width + j
      common[at] =
        old[i] === fresh[j]
          ? 1 + (common[at + width + 1] ?? 0)
          : Math.max(common[at + width] ?? 0, common[at + 1] ?? 0)
    }
  const lines: string[] = []
  let i = 0
  let j = 0
  while (i < old.length || j < fresh.length) {
    const at = i * width + j
    if (i < old.length && j < fresh.length && old[i] === fresh[j]) {
      lines.push(` ${old[i++]}`)
      j++
    } else if (j === fresh.length || (i < old.length && (common[at + width] ?? 0) >= (common[at + 1] ?? 0)))
      lines.push(`-${old[i++]}`)
    else lines.push(`+${fresh[j++]}`)
  }
  return lines
}

/** One change for each file of a patch. */
export function splitMultiFileUnifiedDiff(patch: string, fallbackPath: string | undefined): ToolFileChange[] {
  const text = patch.replace(/\r\n/g, '\n')
  if (!/^diff --git /m.test(text)) {
    const path = writtenPath(text) ?? fallbackPath
    const counts = countDiffStats(text)
    if (!path && counts.additions + counts.deletions === 0) return []
    return [{ path: path || 'patch', diff: text, ...counts }]
  }
  return text
    .split(/^(?=diff --git )/m)
    .filter(piece => piece.trim())
    .map(piece => ({
      path:
        nameIn(piece, /^rename to (.*)/m) ??
        nameIn(piece, /^diff --git ("?a\/.* "?b\/.*)/m, newNameOf) ??
        writtenPath(piece) ??
        (fallbackPath || 'patch'),
      kind: /^new file mode/m.test(piece) ? 'add' : /^deleted file mode/m.test(piece) ? 'delete' : 'update',
      diff: piece.trimEnd(),
      ...countDiffStats(piece),
    }))
}

/** What a line of the patch names, in quotes where the name isn't plain. */
function nameIn(diff: string, line: RegExp, read = plainName): string | undefined {
  return textOf(read(textOf(line.exec(diff)?.[1]) ?? ''))
}

/** The file that the patch writes to, from its "+++" line. */
function writtenPath(diff: string): string | undefined {
  const path = nameIn(diff, /^\+\+\+[^\S\n]+(.*)/m)?.replace(/^b\//, '')
  return path === '/dev/null' ? undefined : path
}

/** The text of a new file has no hunks, and not a "+" before every line as its diff would; "-" for a removed one. */
export function isWholeText(text: string, mark: '+' | '-'): boolean {
  if (/^(?:@@ |diff --git |\+\+\+ )/m.test(text)) return false
  return text.split(/\r?\n/).some(line => line !== '' && line[0] !== mark && line[0] !== '\\')
}

const ENVELOPE = /^\*\*\* Begin Patch\b/m

/** The form in which some models write a patch: "*** Update File: a.ts", then its hunks. */
export function isPatchEnvelope(text: unknown): text is string {
  return typeof text === 'string' && ENVELOPE.test(text)
}

export function splitPatchEnvelope(patch: string): ToolFileChange[] {
  return patch
    .replace(/\r\n/g, '\n')
    .split(/^\*\*\* (?=(?:Add|Update|Delete) File: )/m)
    .slice(1)
    .flatMap(piece => {
      const [, verb, name = ''] = /^(Add|Update|Delete) File: (.*)/.exec(piece) ?? []
      const path = textOf(/^\*\*\* Move to: (.*)/m.exec(piece)?.[1]) ?? textOf(name)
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
