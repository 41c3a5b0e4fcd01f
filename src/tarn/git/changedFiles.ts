// What differs in a working folder, as git's own patch tells it.
import type { Computer } from '../adapter/computer'
import { type ChangedFile, parseUnifiedPatch } from '../files/unifiedPatch'
import { type Memo, memoOf } from '../memo'
import { or, record, text } from '../shapes/shapes'

const diff = record({ patch: or(text, '') })

/** Screens ask every few seconds, and a lock file alone may have changed in ten thousands of lines. */
const MOST_KEPT = 4
const readOf = new WeakMap<Computer, Memo<ChangedFile[]>>()

/** A new file that only git's status names says nothing of what is in it. */
export function isSameChange(seen: ChangedFile, now: ChangedFile): boolean {
  if (seen.status === 'untracked') return true
  const [a, b] = [seen, now].map(({ blob = '' }) => blob) as [string, string]
  // How much of a name git writes depends on how many there are.
  if (a && b && !a.startsWith(b) && !b.startsWith(a)) return false
  // Once all of it is staged, a file that came and one that went may be one that was moved.
  if (seen.movedFrom !== now.movedFrom) return !seen.movedFrom || (a !== '' && b !== '')
  return seen.became === now.became && changedText(seen) === changedText(now)
}

const changedText = ({ lines }: ChangedFile) =>
  lines
    .filter(({ kind }) => kind === 'add' || kind === 'del')
    .map(({ kind, text }) => kind + text)
    .join('\n')

export async function changedFiles(
  computer: Computer,
  cwd: string,
  scope: 'workingTree' | 'staged' | 'unstaged',
): Promise<ChangedFile[]> {
  const { patch } = await computer.ask('git.readWorkingTreeDiff', { cwd, scope }, diff)
  const read = readOf.get(computer) ?? memoOf(MOST_KEPT)
  readOf.set(computer, read)
  return read(patch, () => parseUnifiedPatch(patch))
}
