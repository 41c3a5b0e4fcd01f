// Parses git patches. Also adds untracked files, which git lists in its status but not in patches.
import { decodeGitFileName, newFileNameFromDiffHeader } from './gitNames'

export type FileChangeStatus = 'modified' | 'added' | 'deleted' | 'untracked'

export interface ChangedFile {
  /** Path relative to the repository's folder. For a moved file, this is the new path. */
  relative: string
  /** The previous path of a moved file. */
  movedFrom?: string
  status: FileChangeStatus
  /** The file's new type, if the change gave it another type. Always set for links. */
  became?: 'link' | 'program' | 'plain'
  /**
   * Git's hash of the content, or of the last content of a deleted file. It shows whether files without lines, such as
   * images, have changed.
   */
  blob?: string
  additions: number
  deletions: number
  /** Empty for binary files and untracked files. */
  lines: DiffLine[]
}

export interface DiffLine {
  kind: 'hunk' | 'add' | 'del' | 'context'
  /** The text without its sign. For a hunk, the complete header. */
  text: string
  oldNumber: number | null
  newNumber: number | null
}

/**
 * Matches the header of a hunk, such as "@@ -1,3 +1,4 @@". For a file with merge conflicts, the header starts with
 * "@@@", and each line has two signs.
 */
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
/**
 * Start of the line that git writes about a file with merge conflicts if it shows no diff for it. In the patch of staged
 * changes, this is every such file.
 */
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
      // A file that became a link, or stopped being one, appears twice in the patch: as deleted and as added. List it
      // only once.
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

/**
 * Returns the files with merge conflicts that have no diff in the patch, for example because they were deleted on one of
 * the two branches. Git doesn't quote their names.
 */
export function unmergedFilesWithoutDiff(patch: string): ChangedFile[] {
  if (!patch.includes(UNMERGED_PREFIX)) return []
  return patch.split('\n').flatMap((line): ChangedFile[] => {
    if (!line.startsWith(UNMERGED_PREFIX)) return []
    const relative = line.slice(UNMERGED_PREFIX.length)
    return [{ relative, status: 'modified', additions: 0, deletions: 0, lines: [] }]
  })
}

/**
 * Removes the byte order mark from the first line. If only one version has the mark, it stays, because it may be the
 * only change.
 */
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
 * Adds the files that only git's status lists, except the old names of moved files. Such a name is listed only if it has
 * new lines, because then it belongs to a new file. Also removes duplicates from `patchFiles`, which occur if a file is
 * staged during the comparison.
 */
export function withStatusOnly(
  patchFiles: readonly ChangedFile[],
  status: readonly StatusFile[],
): ChangedFile[] {
  const patchedPaths = new Set(patchFiles.map(({ relative }) => relative))
  const oldNames = new Set(patchFiles.map(({ movedFrom }) => movedFrom))
  const untrackedFiles = status.filter(
    ({ path, insertions }) => !patchedPaths.has(path) && (!oldNames.has(path) || insertions > 0),
  )
  const firstByPath = new Map<string, ChangedFile>()
  for (const file of patchFiles) if (!firstByPath.has(file.relative)) firstByPath.set(file.relative, file)
  return [
    ...firstByPath.values(),
    ...untrackedFiles.map(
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
