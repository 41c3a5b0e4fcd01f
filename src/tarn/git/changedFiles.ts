// What differs in a working folder, as git's own patch tells it.
import type { Computer } from '../adapter/computer'
import { type ChangedFile, parseUnifiedPatch } from '../files/unifiedPatch'
import { createMemo, type MemoizeByKey } from '../memo'
import { or, record, text } from '../shapes/shapes'

const diffResponse = record({ patch: or(text, '') })

/** Screens ask every few seconds, and a lock file alone may have changed in ten thousands of lines. */
const MAX_CACHED_PATCHES = 4
const patchCaches = new WeakMap<Computer, MemoizeByKey<ChangedFile[]>>()

/** A new file that only git's status names says nothing of what is in it. */
export function isSameChange(seen: ChangedFile, current: ChangedFile): boolean {
  if (seen.status === 'untracked') return true
  const [seenBlob, currentBlob] = [seen, current].map(({ blob = '' }) => blob) as [string, string]
  // How much of a name git writes depends on how many there are.
  if (seenBlob && currentBlob && !seenBlob.startsWith(currentBlob) && !currentBlob.startsWith(seenBlob))
    return false
  // Once all of it is staged, a file that came and one that went may be one that was moved.
  if (seen.movedFrom !== current.movedFrom) return !seen.movedFrom || (seenBlob !== '' && currentBlob !== '')
  return seen.became === current.became && changedText(seen) === changedText(current)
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
  const { patch } = await computer.query('git.readWorkingTreeDiff', { cwd, scope }, diffResponse)
  const cache = patchCaches.get(computer) ?? createMemo(MAX_CACHED_PATCHES)
  patchCaches.set(computer, cache)
  return cache(patch, () => parseUnifiedPatch(patch))
}
