// Reads what git tells of changed files.
import { newNameOf, plainName } from './gitNames'

export type ChangeStatus = 'modified' | 'added' | 'deleted' | 'untracked'

export interface ChangedFile {
  /** Below the repository's folder; of a moved file, where it is now. */
  relative: string
  /** The name that a moved file had before. */
  movedFrom?: string
  status: ChangeStatus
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
const NEW_FILE = /^diff --(?:git|(cc|combined)) /
const BLOBS = /^index ([\da-f,]+)\.\.(?:0+|([\da-f]+))(?: (120000)|\b)/
const MODE = /^new (file )?mode (\d+)/
const KINDS = new Map([
  ['120000', 'link'],
  ['100755', 'program'],
  ['100644', 'plain'],
] as const)
const MOVED_FROM = 'rename from '
const MOVED = 'rename to '
/** Among what is staged, all that is said of a file in conflict. */
const UNMERGED = '* Unmerged path '
const MARK = '\ufeff'

export function parseUnifiedPatch(patch: string): ChangedFile[] {
  const files: ChangedFile[] = []
  let isHead = true
  let [oldNumber, newNumber] = [0, 0]
  let signs = 1
  for (const line of patch.split('\n')) {
    const next = NEW_FILE.exec(line)
    if (next) {
      const names = line.slice(next[0].length)
      const relative = next[1] ? plainName(names) : newNameOf(names)
      isHead = true
      // What became a link, or one no more, is told as a file that went and another that came.
      if (files.at(-1)?.relative !== relative)
        files.push({ relative, status: 'modified', additions: 0, deletions: 0, lines: [] })
      continue
    }
    const file = files.at(-1)
    if (!file || line === '' || line.startsWith('\\') || line.startsWith(UNMERGED)) continue
    if (line.startsWith('@@')) {
      const [, from = 0, to = 0] = HUNK.exec(line) ?? []
      ;[oldNumber, newNumber] = [Number(from), Number(to)]
      signs = Math.max(1, line.search(/[^@]/) - 1)
      file.lines.push({ kind: 'hunk', text: line, oldNumber: null, newNumber: null })
      isHead = false
    } else if (isHead) {
      readHead(file, line)
    } else {
      const sign = line.slice(0, signs)
      const text = line.slice(signs)
      if (sign.includes('+')) {
        file.additions++
        file.lines.push({ kind: 'add', text, oldNumber: null, newNumber: newNumber++ })
      } else if (sign.includes('-')) {
        file.deletions++
        file.lines.push({ kind: 'del', text, oldNumber: oldNumber++, newNumber: null })
      } else file.lines.push({ kind: 'context', text, oldNumber: oldNumber++, newNumber: newNumber++ })
    }
  }
  for (const file of files) withoutMark(file)
  return files
}

/** Some files begin with a mark that is none of their text. Where it came or went, it may be all that was changed. */
function withoutMark({ status, lines }: ChangedFile): void {
  const [, first] = lines
  if (!first || (first.newNumber ?? first.oldNumber) !== 1) return
  const next = first.kind === 'del' ? lines.find(({ newNumber }) => newNumber === 1) : undefined
  const isChange = status === 'modified' && first.kind !== 'context'
  if (isChange && !(first.text.startsWith(MARK) && next?.text.startsWith(MARK))) return
  for (const line of [first, next]) if (line?.text.startsWith(MARK)) line.text = line.text.slice(1)
}

function readHead(file: ChangedFile, line: string): void {
  const [, isNew, mode = ''] = MODE.exec(line) ?? []
  const kind = KINDS.get(mode as never)
  if (isNew) {
    const isAnother = file.status === 'deleted'
    file.status = isAnother ? 'modified' : 'added'
    if (kind !== 'plain' || isAnother) file.became = kind
  } else if (kind) file.became = kind
  if (line.startsWith('deleted file mode')) file.status = 'deleted'
  if (line.startsWith(MOVED_FROM)) file.movedFrom = plainName(line.slice(MOVED_FROM.length))
  if (line.startsWith(MOVED)) file.relative = plainName(line.slice(MOVED.length))
  const [, before, blob = before, isLink] = BLOBS.exec(line) ?? []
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
export function withStatusOnly(files: readonly ChangedFile[], status: readonly StatusFile[]): ChangedFile[] {
  const known = new Set(files.flatMap(({ relative, movedFrom }) => [relative, movedFrom]))
  const others = status.filter(({ path }) => !known.has(path))
  const told = new Map<string, ChangedFile>()
  for (const file of files) if (!told.has(file.relative)) told.set(file.relative, file)
  return [
    ...told.values(),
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
