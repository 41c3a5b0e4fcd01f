// Finds which files a tool call changed, in whatever shape its agent reports them: lists and maps of changes,
// diffs, old and new text, or the whole content of a new file.
import type { StepAction, ToolFileChange } from '../conversation/types'
import {
  buildLineUnifiedDiff,
  changedLines,
  countDiffStats,
  isPatchEnvelope,
  isWholeText,
  splitMultiFileUnifiedDiff,
  splitPatchEnvelope,
} from './lineDiff'
import { firstRawText, firstText, isRecord, numberOf, type PayloadRecord, recordOf, textOf } from './payload'

export interface FileDiffDetails {
  files: ToolFileChange[]
  filePath?: string
  /** Of all files, at most 12000 characters. */
  diff?: string
  additions?: number
  deletions?: number
}

const DIFF_LENGTH = 12_000
const DEEPEST = 4
/** Where a record may hold further changes. */
const INNER_FIELDS = [
  'item',
  'changes',
  'files',
  'edits',
  'operations',
  'input',
  'rawInput',
  'rawOutput',
  'result',
  'details',
  'content',
]
const MARKS_A_CHANGE = ['type', 'kind', 'unified_diff', 'unifiedDiff', 'diff', 'patch', 'additions']

/** A change as it was found. A diff made here from texts is a part of what the agent's own diff may say. */
interface FoundChange extends ToolFileChange {
  isFromTexts?: boolean
}

export function extractFileDiffDetails(
  payload: PayloadRecord,
  input: PayloadRecord | undefined,
  action: StepAction | undefined,
): FileDiffDetails {
  const data = recordOf(payload.data)
  const found: FoundChange[] = []
  collectDiffEntries(data, found)
  collectDiffEntries(input, found)
  let files = mergeByPath(found).filter(change => countsAsChange(action, change))
  if (files.length === 0) files = changesOfPatch(data, recordOf(input))
  if (files.every(isNewWithoutContent) && (action === 'write' || action === 'edit')) {
    const written = changeOfNewContent(data, recordOf(input))
    if (files.every(file => file.path === written[0]?.path)) files = written
  }
  const [first] = files
  if (!first) return { files }

  const diff = files
    .flatMap(file => (file.diff?.trim() ? [file.diff] : []))
    .join('\n\n')
    .slice(0, DIFF_LENGTH)
  const additions = files.reduce((sum, file) => sum + file.additions, 0)
  const deletions = files.reduce((sum, file) => sum + file.deletions, 0)
  const hasCounts = diff !== '' || additions + deletions > 0
  return { files, filePath: first.path, ...(diff && { diff }), ...(hasCounts && { additions, deletions }) }
}

function isNewWithoutContent(change: ToolFileChange): boolean {
  return change.kind === 'add' && change.diff === undefined
}

/**
 * Reads and searches name files as well, so that a file without a diff counts only where the step is known to
 * edit, or where nothing is known of it.
 */
export function countsAsChange(action: string | undefined, change: ToolFileChange): boolean {
  if (change.diff !== undefined) return true
  return action === undefined || action === 'edit' || action === 'write' || action === 'tool'
}

/** `file` is the one that the record around this value is about: its edits need not name it again. */
function collectDiffEntries(value: unknown, found: FoundChange[], depth = 0, file?: string): void {
  if (depth > DEEPEST || typeof value !== 'object' || value === null) return
  if (Array.isArray(value)) {
    for (const element of value) collectDiffEntries(element, found, depth + 1, file)
    return
  }
  if (!isRecord(value)) return
  const path = pathOf(value)
  const change = changeOf(value, path ?? file)
  if (change) note(change, found)
  for (const key of Object.keys(value)) {
    const inner = value[key]
    if (isRecord(inner) && looksLikeFile(key) && MARKS_A_CHANGE.some(field => Object.hasOwn(inner, field)))
      note(reportedChange(key, inner), found)
  }
  for (const field of INNER_FIELDS)
    if (typeof value[field] === 'object')
      collectDiffEntries(value[field], found, depth + 1, field === 'edits' ? path : undefined)
}

function pathOf(record: PayloadRecord): string | undefined {
  return firstText(
    record.path,
    record.filePath,
    record.file_path,
    record.filepath,
    record.file,
    record.newPath,
    record.relativePath,
    record.filename,
    record.notebook_path,
  )
}

function changeOf(record: PayloadRecord, path: string | undefined): FoundChange | null {
  if (!path) return null
  if (diffOf(record)) return reportedChange(path, record)
  const before = firstString(record, ['old_string', 'oldText', 'oldString', 'before', 'original'])
  const after = firstString(record, ['new_string', 'newText', 'newString', 'after', 'replacement'])
  if (before !== undefined || after !== undefined)
    return {
      path,
      kind: before ? 'update' : 'add',
      ...buildLineUnifiedDiff(path, before ?? '', after ?? ''),
      isFromTexts: true,
    }
  const hasKind = record.type !== undefined || record.kind !== undefined
  return hasKind && looksLikeFile(path) ? reportedChange(path, record) : null
}

function reportedChange(path: string, record: PayloadRecord): FoundChange {
  const kind = normalizeChangeKind(record.type) ?? normalizeChangeKind(record.kind) ?? 'update'
  const { diff, additions, deletions } = countedDiff(path, kind, diffOf(record))
  return {
    path,
    kind,
    ...(diff && { diff }),
    additions: numberOf(record.additions) ?? additions,
    deletions: numberOf(record.deletions) ?? deletions,
  }
}

function countedDiff(path: string, kind: ToolFileChange['kind'], diff: string | undefined) {
  if (!diff) return { diff, additions: 0, deletions: 0 }
  // Of a file that was made or removed, some agents send the whole text in place of a diff.
  if (kind === 'add' && isWholeText(diff, '+')) return buildLineUnifiedDiff(path, '', diff)
  if (kind === 'delete' && isWholeText(diff, '-')) return buildLineUnifiedDiff(path, diff, '')
  return { diff, ...countDiffStats(diff) }
}

function diffOf(record: PayloadRecord): string | undefined {
  return firstRawText(record.unified_diff, record.unifiedDiff, record.diff, record.patch)
}

function firstString(record: PayloadRecord, fields: readonly string[]): string | undefined {
  for (const field of fields) {
    const value = record[field]
    if (typeof value === 'string') return value
  }
  return undefined
}

function looksLikeFile(name: string): boolean {
  return /[\\/]|\.[a-z0-9]{1,10}$/i.test(name)
}

export function normalizeChangeKind(value: unknown): ToolFileChange['kind'] {
  const word = textOf(isRecord(value) ? value.type : value)?.toLowerCase()
  if (!word) return undefined
  if (/^(?:add|added|create|created)$/.test(word)) return 'add'
  return /^(?:delete|deleted|remove|removed)$/.test(word) ? 'delete' : 'update'
}

/** Agents report one edit several times: as arguments, as old and new text, as a diff. */
function note(change: FoundChange, found: FoundChange[]): void {
  const same = (other: FoundChange) => other.path === change.path
  if (found.some(other => same(other) && saysAll(other, change))) return
  const first = found.findIndex(other => same(other) && saysAll(change, other))
  if (first < 0) {
    found.push(change)
    return
  }
  found[first] = change
  for (let at = found.length - 1; at > first; at--) {
    const other = found[at]
    if (other && same(other) && saysAll(change, other)) found.splice(at, 1)
  }
}

/** `change` holds everything that `part`, of the same file, tells of it. */
function saysAll(change: FoundChange, part: FoundChange): boolean {
  if (change.diff === part.diff) return true
  if (change.diff === undefined || part.diff === undefined || !part.isFromTexts || change.isFromTexts)
    return false
  const whole = changedLines(change.diff)
  const some = changedLines(part.diff)
  // Old and new text may begin and end in the middle of a line, so that their ends can look like empty ones.
  return standIn(some.added, whole.added) && standIn(some.removed, whole.removed)
}

function standIn(lines: readonly string[], all: readonly string[]): boolean {
  let at = 0
  return lines.filter(Boolean).every(line => {
    while (at < all.length) if (all[at++]?.includes(line)) return true
    return false
  })
}

function mergeByPath(found: readonly FoundChange[]): ToolFileChange[] {
  const files = new Map<string, ToolFileChange>()
  for (const { isFromTexts, ...change } of found) {
    const known = files.get(change.path)
    if (!known) files.set(change.path, change)
    else if (change.diff === undefined) continue
    else if (known.diff === undefined) files.set(change.path, { ...change, kind: change.kind ?? known.kind })
    else
      files.set(change.path, {
        ...known,
        diff: `${known.diff}\n${change.diff}`,
        additions: known.additions + change.additions,
        deletions: known.deletions + change.deletions,
      })
  }
  return [...files.values()]
}

function changesOfPatch(data: PayloadRecord, input: PayloadRecord): ToolFileChange[] {
  const item = recordOf(data.item)
  const rawOutput = recordOf(data.rawOutput)
  const result = recordOf(data.result)
  const patch = firstRawText(
    data.unifiedDiff,
    data.unified_diff,
    data.diff,
    data.patch,
    rawOutput.unifiedDiff,
    rawOutput.diff,
    result.unifiedDiff,
    result.diff,
    input.patch,
    input.diff,
    recordOf(item.result).diff,
  )
  const envelope = [patch, input.patchText, input.input].find(isPatchEnvelope)
  if (envelope) return splitPatchEnvelope(envelope)
  if (!patch) return []
  return splitMultiFileUnifiedDiff(
    patch,
    firstText(data.filePath, input.file_path, input.path, item.filePath),
  )
}

/** A tool that writes a whole file reports what it wrote, not what changed. */
function changeOfNewContent(data: PayloadRecord, input: PayloadRecord): ToolFileChange[] {
  const dataInput = recordOf(data.input)
  const rawInput = recordOf(data.rawInput)
  const itemInput = recordOf(recordOf(data.item).input)
  const content = firstRawText(
    data.content,
    dataInput.content,
    rawInput.content,
    itemInput.content,
    input.content,
  )
  const path = firstText(
    data.filePath,
    dataInput.file_path,
    dataInput.path,
    rawInput.file_path,
    rawInput.path,
    itemInput.file_path,
    input.file_path,
    input.filePath,
    input.path,
  )
  if (!content || !path) return []
  return [{ path, kind: 'add', ...buildLineUnifiedDiff(path, '', content) }]
}
