// Reads what git tells of changed files.
import { newNameOf, plainName } from './gitNames'

export type ChangeStatus = 'modified' | 'added' | 'deleted' | 'untracked'

export interface ChangedFile {
  /** Below the repository's folder; of a moved file, where it is now. */
  relative: string
  /** The name that a moved file had before. */
  movedFrom?: string
  status: ChangeStatus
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

const HUNK = /^@@ -(\d+)(?:,\d+)? \+(\d+)(?:,\d+)? @@/
const NEW_FILE = 'diff --git '
const MOVED_FROM = 'rename from '
const MOVED = 'rename to '

export function parseUnifiedPatch(patch: string): ChangedFile[] {
  const files: ChangedFile[] = []
  let isHead = true
  let [oldNumber, newNumber] = [0, 0]
  for (const line of patch.split('\n')) {
    if (line.startsWith(NEW_FILE)) {
      const relative = newNameOf(line.slice(NEW_FILE.length))
      files.push({ relative, status: 'modified', additions: 0, deletions: 0, lines: [] })
      isHead = true
      continue
    }
    const file = files.at(-1)
    if (!file || line === '' || line.startsWith('\\')) continue
    if (line.startsWith('@@')) {
      const [, from = 0, to = 0] = HUNK.exec(line) ?? []
      ;[oldNumber, newNumber] = [Number(from), Number(to)]
      file.lines.push({ kind: 'hunk', text: line, oldNumber: null, newNumber: null })
      isHead = false
    } else if (isHead) {
      if (line.startsWith('new file mode')) file.status = 'added'
      if (line.startsWith('deleted file mode')) file.status = 'deleted'
      if (line.startsWith(MOVED_FROM)) file.movedFrom = plainName(line.slice(MOVED_FROM.length))
      if (line.startsWith(MOVED)) file.relative = plainName(line.slice(MOVED.length))
    } else if (line.startsWith('+')) {
      file.additions++
      file.lines.push({ kind: 'add', text: line.slice(1), oldNumber: null, newNumber: newNumber++ })
    } else if (line.startsWith('-')) {
      file.deletions++
      file.lines.push({ kind: 'del', text: line.slice(1), oldNumber: oldNumber++, newNumber: null })
    } else {
      const text = line.slice(1)
      file.lines.push({ kind: 'context', text, oldNumber: oldNumber++, newNumber: newNumber++ })
    }
  }
  return files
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
