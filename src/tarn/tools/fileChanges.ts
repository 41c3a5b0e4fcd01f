// Finds the files that a tool call changed. Agents report them in different formats: lists and maps of changes, diffs,
// old and new text, or the complete content of a new file.
import type { AgentActionKind, ToolFileChange } from '../conversation/conversationTypes'
import {
  buildLineUnifiedDiff,
  countDiffStats,
  isApplyPatchFormat,
  isFileTextInsteadOfDiff,
  linesChangedByDiff,
  parseApplyPatchFormat,
  splitMultiFileUnifiedDiff,
} from './lineDiff'
import {
  asNumber,
  asText,
  firstNonBlankText,
  firstNonBlankTextUntrimmed,
  isRecord,
  recordOrEmpty,
  type UnknownRecord,
} from './payloadValues'

export interface FileDiffDetails {
  files: ToolFileChange[]
  filePath?: string
  /** The diffs of all files together, limited to 12,000 characters. */
  diff?: string
  additions?: number
  deletions?: number
}

const MAX_DIFF_CHARS = 12_000
const MAX_DEPTH = 4
/** Fields of a record that may contain further changes. */
const NESTED_CHANGE_FIELDS = [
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
const CHANGE_FIELDS = ['type', 'kind', 'unified_diff', 'unifiedDiff', 'diff', 'patch', 'additions']

/**
 * A change found in a report. `isDiffFromTexts` is true if the app built the diff from old and new text. The agent's
 * own diff may include the same change.
 */
interface FoundChange extends ToolFileChange {
  isDiffFromTexts?: boolean
}

export function extractFileDiffDetails(
  payload: UnknownRecord,
  input: UnknownRecord | undefined,
  action: AgentActionKind | undefined,
): FileDiffDetails {
  const data = recordOrEmpty(payload.data)
  const foundChanges: FoundChange[] = []
  collectDiffEntries(data, foundChanges, action)
  collectDiffEntries(input, foundChanges, action)
  let files = mergeByPath(foundChanges).filter(change => hasStepChangedFile(action, change))
  if (files.length === 0) files = changesFromPatch(data, recordOrEmpty(input))
  if (files.every(isNewWithoutContent) && (action === 'write' || action === 'edit')) {
    const writtenFiles = changesFromNewContent(data, recordOrEmpty(input))
    if (files.every(file => file.path === writtenFiles[0]?.path)) files = writtenFiles
  }
  const [first] = files
  if (!first) return { files }

  const diff = files
    .flatMap(file => (file.diff?.trim() ? [file.diff] : []))
    .join('\n\n')
    .slice(0, MAX_DIFF_CHARS)
  const additions = files.reduce((sum, file) => sum + file.additions, 0)
  const deletions = files.reduce((sum, file) => sum + file.deletions, 0)
  const hasCounts = diff !== '' || additions + deletions > 0
  return { files, filePath: first.path, ...(diff && { diff }), ...(hasCounts && { additions, deletions }) }
}

function isNewWithoutContent(change: ToolFileChange): boolean {
  return change.kind === 'add' && change.diff === undefined
}

/**
 * Whether the step really changed the file. Read and search tools report file names, too, so a file without a diff only
 * counts if the step edits files, or if its kind is unknown.
 */
export function hasStepChangedFile(stepAction: string | undefined, reportedFile: ToolFileChange): boolean {
  if (reportedFile.diff !== undefined) return true
  return stepAction === undefined || stepAction === 'edit' || stepAction === 'write' || stepAction === 'tool'
}

/** `enclosingPath` is the path in the record around `value`. It is used for edits that don't repeat the path. */
function collectDiffEntries(
  value: unknown,
  foundChanges: FoundChange[],
  action: AgentActionKind | undefined,
  depth = 0,
  enclosingPath?: string,
): void {
  if (depth > MAX_DEPTH || typeof value !== 'object' || value === null) return
  if (Array.isArray(value)) {
    for (const element of value) collectDiffEntries(element, foundChanges, action, depth + 1, enclosingPath)
    return
  }
  if (!isRecord(value)) return
  const path = pathOf(value)
  const change = changeFromRecord(value, path ?? enclosingPath, action)
  if (change) addChange(change, foundChanges)
  for (const key of Object.keys(value)) {
    const inner = value[key]
    if (isRecord(inner) && looksLikeFilePath(key) && CHANGE_FIELDS.some(field => Object.hasOwn(inner, field)))
      addChange(reportedChange(key, inner), foundChanges)
  }
  for (const field of NESTED_CHANGE_FIELDS)
    if (typeof value[field] === 'object')
      collectDiffEntries(value[field], foundChanges, action, depth + 1, field === 'edits' ? path : undefined)
}

function pathOf(record: UnknownRecord): string | undefined {
  return firstNonBlankText(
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

const OLD_TEXT_FIELDS = ['old_string', 'old_str', 'oldText', 'oldString']
const NEW_TEXT_FIELDS = ['new_string', 'new_str', 'insert_text', 'newText', 'newString']
const ALL_OLD_TEXT_FIELDS = [...OLD_TEXT_FIELDS, 'before', 'original']
const ALL_NEW_TEXT_FIELDS = [...NEW_TEXT_FIELDS, 'after', 'replacement']
/** For these actions, "after" may be the start of the next page of results, for example. */
const ACTIONS_WITHOUT_EDITS: ReadonlySet<string | undefined> = new Set(['app', 'search', 'read'])

function changeFromRecord(
  record: UnknownRecord,
  path: string | undefined,
  action: AgentActionKind | undefined,
): FoundChange | null {
  if (!path) return null
  if (diffOf(record)) return reportedChange(path, record)
  const canEdit = !ACTIONS_WITHOUT_EDITS.has(action)
  const before = firstStringField(record, canEdit ? ALL_OLD_TEXT_FIELDS : OLD_TEXT_FIELDS)
  const after = firstStringField(record, canEdit ? ALL_NEW_TEXT_FIELDS : NEW_TEXT_FIELDS)
  if (before !== undefined || after !== undefined)
    return {
      path,
      kind: before || record.insert_line !== undefined ? 'update' : 'add',
      ...buildLineUnifiedDiff(path, before ?? '', after ?? ''),
      isDiffFromTexts: true,
    }
  const hasKind = record.type !== undefined || record.kind !== undefined
  return hasKind && looksLikeFilePath(path) ? reportedChange(path, record) : null
}

function reportedChange(path: string, record: UnknownRecord): FoundChange {
  const kind = normalizeChangeKind(record.type) ?? normalizeChangeKind(record.kind) ?? 'update'
  const { diff, additions, deletions } = diffWithCounts(path, kind, diffOf(record))
  return {
    path,
    kind,
    ...(diff && { diff }),
    additions: asNumber(record.additions) ?? additions,
    deletions: asNumber(record.deletions) ?? deletions,
  }
}

function diffWithCounts(path: string, kind: ToolFileChange['kind'], diff: string | undefined) {
  if (!diff) return { diff, additions: 0, deletions: 0 }
  // For new and deleted files, some agents send the complete text instead of a diff.
  if (kind === 'add' && isFileTextInsteadOfDiff(diff, '+')) return buildLineUnifiedDiff(path, '', diff)
  if (kind === 'delete' && isFileTextInsteadOfDiff(diff, '-')) return buildLineUnifiedDiff(path, diff, '')
  return { diff, ...countDiffStats(diff) }
}

function diffOf(record: UnknownRecord): string | undefined {
  return firstNonBlankTextUntrimmed(record.unified_diff, record.unifiedDiff, record.diff, record.patch)
}

function firstStringField(record: UnknownRecord, fields: readonly string[]): string | undefined {
  for (const field of fields) {
    const value = record[field]
    if (typeof value === 'string') return value
  }
  return undefined
}

function looksLikeFilePath(name: string): boolean {
  return /[\\/]|\.[a-z0-9]{1,10}$/i.test(name)
}

export function normalizeChangeKind(reportedKind: unknown): ToolFileChange['kind'] {
  const word = asText(isRecord(reportedKind) ? reportedKind.type : reportedKind)?.toLowerCase()
  if (!word) return undefined
  if (/^(?:add|added|create|created)$/.test(word)) return 'add'
  return /^(?:delete|deleted|remove|removed)$/.test(word) ? 'delete' : 'update'
}

/**
 * Adds a change unless it is known already. Agents report one edit several times: as arguments, as old and new text,
 * and as a diff.
 */
function addChange(change: FoundChange, foundChanges: FoundChange[]): void {
  const isSameFile = (other: FoundChange) => other.path === change.path
  if (foundChanges.some(other => isSameFile(other) && coversChange(other, change))) return
  const first = foundChanges.findIndex(other => isSameFile(other) && coversChange(change, other))
  if (first < 0) {
    foundChanges.push(change)
    return
  }
  foundChanges[first] = change
  for (let index = foundChanges.length - 1; index > first; index--) {
    const other = foundChanges[index]
    if (other && isSameFile(other) && coversChange(change, other)) foundChanges.splice(index, 1)
  }
}

/** Whether `change` includes everything in `part`, which is another change of the same file. */
function coversChange(change: FoundChange, part: FoundChange): boolean {
  if (change.diff === part.diff) return true
  if (change.diff === undefined || part.diff === undefined || !part.isDiffFromTexts || change.isDiffFromTexts)
    return false
  const allLines = linesChangedByDiff(change.diff)
  const partLines = linesChangedByDiff(part.diff)
  // Accept parts of lines, because the old and new text from which a diff was built may start or end in the middle of a
  // line.
  return appearInOrder(partLines.added, allLines.added) && appearInOrder(partLines.removed, allLines.removed)
}

function appearInOrder(lines: readonly string[], all: readonly string[]): boolean {
  let index = 0
  return lines.filter(Boolean).every(line => {
    while (index < all.length) if (all[index++]?.includes(line)) return true
    return false
  })
}

function mergeByPath(foundChanges: readonly FoundChange[]): ToolFileChange[] {
  const files = new Map<string, ToolFileChange>()
  for (const { isDiffFromTexts, ...change } of foundChanges) {
    const existing = files.get(change.path)
    if (!existing) files.set(change.path, change)
    else if (change.diff === undefined) continue
    else if (existing.diff === undefined)
      files.set(change.path, { ...change, kind: change.kind ?? existing.kind })
    else
      files.set(change.path, {
        ...existing,
        diff: `${existing.diff}\n${change.diff}`,
        additions: existing.additions + change.additions,
        deletions: existing.deletions + change.deletions,
      })
  }
  return [...files.values()]
}

function changesFromPatch(data: UnknownRecord, input: UnknownRecord): ToolFileChange[] {
  const item = recordOrEmpty(data.item)
  const rawOutput = recordOrEmpty(data.rawOutput)
  const result = recordOrEmpty(data.result)
  const patch = firstNonBlankTextUntrimmed(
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
    recordOrEmpty(item.result).diff,
  )
  const applyPatchText = [patch, input.patchText, input.input].find(isApplyPatchFormat)
  if (applyPatchText) return parseApplyPatchFormat(applyPatchText)
  if (!patch) return []
  return splitMultiFileUnifiedDiff(
    patch,
    firstNonBlankText(data.filePath, input.file_path, input.path, item.filePath),
  )
}

/** Tools that write a complete file report its new content, not what changed. */
function changesFromNewContent(data: UnknownRecord, input: UnknownRecord): ToolFileChange[] {
  const dataInput = recordOrEmpty(data.input)
  const rawInput = recordOrEmpty(data.rawInput)
  const itemInput = recordOrEmpty(recordOrEmpty(data.item).input)
  const content = firstNonBlankTextUntrimmed(
    data.content,
    dataInput.content,
    rawInput.content,
    itemInput.content,
    input.content,
    input.file_text,
  )
  const path = firstNonBlankText(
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
