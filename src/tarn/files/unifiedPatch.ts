// Reads what git tells of changed files.
import { decodeGitFileName, newFileNameFromDiffHeader } from './gitNames'

export type FileChangeStatus = 'modified' | 'added' | 'deleted' | 'untracked'

export interface ChangedFile {
  /** Below the repository's folder; of a moved file, where it is now. */
  relative: string
  /** The name that a moved file had before. */
  movedFrom?: string
  status: FileChangeStatus
  /** What a file is since then, where it was something else before. A link always says so. */
  became?: 'link' | 'program' | 'plain'
  /** Git's name for what the file holds, or held before it was deleted. It says more than no lines do. */
  blob?: string
  additions: number
  deletions: number
  /** Empty for a file that is no text, or not known to git yet. */
  lines: DiffLine[]
}

export interface DiffLine {
  kind: 'hunk' | 'add' | 'del' | 'context'
  /** Without its sign; a hunk has its whole head. */
  text: string
  oldNumber: number | null
  newNumber: number | null
}

/** A file in conflict is compared with both sides at once, and its lines have a sign for each. */
const HUNK = /^@@+ -(\d+)(?:,\d+)? .*?\+(\d+)(?:,\d+)? @@/
const FILE_HEADER = /^diff --(?:git|(cc|combined)) /
const BLOB_LINE = /^index ([\da-f,]+)\.\.(?:0+|([\da-f]+))(?: (120000)|\b)/
const MODE_LINE = /^new (file )?mode (\d+)/
const TYPE_BY_MODE = new Map([
  ['120000', 'link'],
  ['100755', 'program'],
  ['100644', 'plain'],
] as const)
const RENAME_FROM = 'rename from '
const RENAME_TO = 'rename to '
/** Among what is staged, all that is said of a file in conflict. */
const UNMERGED_PREFIX = '* Unmerged path '
const BYTE_ORDER_MARK = '\ufeff'

export function parseUnifiedPatch(patch: string): ChangedFile[] {
  const files: ChangedFile[] = []
  let isInHeader = true
  let [oldNumber, newNumber] = [0, 0]
  let signCount = 1
  for (const line of patch.split('\n')) {
    const fileHeader = FILE_HEADER.exec(line)
    if (fileHeader) {
      const names = line.slice(fileHeader[0].length)
      const relative = fileHeader[1] ? decodeGitFileName(names) : newFileNameFromDiffHeader(names)
      isInHeader = true
      // What became a link, or one no more, is told as a file that went and another that came.
      if (files.at(-1)?.relative !== relative)
        files.push({ relative, status: 'modified', additions: 0, deletions: 0, lines: [] })
      continue
    }
    const file = files.at(-1)
    if (!file || line === '' || line.startsWith('\\') || line.startsWith(UNMERGED_PREFIX)) continue
    if (line.startsWith('@@')) {
      const [, from = 0, to = 0] = HUNK.exec(line) ?? []
      ;[oldNumber, newNumber] = [Number(from), Number(to)]
      signCount = Math.max(1, line.search(/[^@]/) - 1)
      file.lines.push({ kind: 'hunk', text: line, oldNumber: null, newNumber: null })
      isInHeader = false
    } else if (isInHeader) {
      parseHeaderLine(file, line)
    } else {
      const sign = line.slice(0, signCount)
      const text = line.slice(signCount)
      if (sign.includes('+')) {
        file.additions++
        file.lines.push({ kind: 'add', text, oldNumber: null, newNumber: newNumber++ })
      } else if (sign.includes('-')) {
        file.deletions++
        file.lines.push({ kind: 'del', text, oldNumber: oldNumber++, newNumber: null })
      } else file.lines.push({ kind: 'context', text, oldNumber: oldNumber++, newNumber: newNumber++ })
    }
  }
  for (const file of files) removeByteOrderMark(file)
  return files
}

/** Some files begin with a mark that is none of their text. Where it came or went, it may be all that was changed. */
function removeByteOrderMark({ status, lines }: ChangedFile): void {
  const [, first] = lines
  if (!first || (first.newNumber ?? first.oldNumber) !== 1) return
  const next = first.kind === 'del' ? lines.find(({ newNumber }) => newNumber === 1) : undefined
  const isChange = status === 'modified' && first.kind !== 'context'
  if (isChange && !(first.text.startsWith(BYTE_ORDER_MARK) && next?.text.startsWith(BYTE_ORDER_MARK))) return
  for (const line of [first, next]) if (line?.text.startsWith(BYTE_ORDER_MARK)) line.text = line.text.slice(1)
}

function parseHeaderLine(file: ChangedFile, line: string): void {
  const [, isNew, mode = ''] = MODE_LINE.exec(line) ?? []
  const type = TYPE_BY_MODE.get(mode as never)
  if (isNew) {
    const isReplaced = file.status === 'deleted'
    file.status = isReplaced ? 'modified' : 'added'
    if (type !== 'plain' || isReplaced) file.became = type
  } else if (type) file.became = type
  if (line.startsWith('deleted file mode')) file.status = 'deleted'
  if (line.startsWith(RENAME_FROM)) file.movedFrom = decodeGitFileName(line.slice(RENAME_FROM.length))
  if (line.startsWith(RENAME_TO)) file.relative = decodeGitFileName(line.slice(RENAME_TO.length))
  const [, before, blob = before, isLink] = BLOB_LINE.exec(line) ?? []
  if (blob) file.blob = blob
  if (isLink) file.became = 'link'
}

interface StatusFile {
  path: string
  insertions: number
  deletions: number
}

/**
 * With the files that only git's status names: they are new, and git keeps no earlier text of them. Some computers'
 * status also names what a moved file was called before; no file is there any more. One that was staged or taken back
 * while the computer compared may be told twice.
 */
export function withStatusOnly(
  patchFiles: readonly ChangedFile[],
  status: readonly StatusFile[],
): ChangedFile[] {
  const known = new Set(patchFiles.flatMap(({ relative, movedFrom }) => [relative, movedFrom]))
  const others = status.filter(({ path }) => !known.has(path))
  const firstByPath = new Map<string, ChangedFile>()
  for (const file of patchFiles) if (!firstByPath.has(file.relative)) firstByPath.set(file.relative, file)
  return [
    ...firstByPath.values(),
    ...others.map(
      ({ path, insertions, deletions }): ChangedFile => ({
        relative: path,
        status: 'untracked',
        additions: insertions,
        deletions,
        lines: [],
      }),
    ),
  ]
}
