// Reads the changed files of a working folder from git's unified diff.
import type { ComputerClient } from '../adapter/computerClient'
import { type ChangedFile, parseUnifiedPatch, unmergedFilesWithoutDiff } from '../files/unifiedPatch'
import type { RequestOptionsWithTimeout } from '../link/validatedRequests'
import { createMemo, type MemoizeByKey } from '../memo'
import { or, record, text } from '../shapes/shapes'

const diffResponse = record({ patch: or(text, '') })

/**
 * Number of parsed diffs to cache for each computer. Screens request diffs every few seconds, and a diff can have tens
 * of thousands of lines.
 */
const MAX_CACHED_PATCHES = 4
const patchCaches = new WeakMap<ComputerClient, MemoizeByKey<ChangedFile[]>>()

/**
 * Whether the file still has the change that the user saw. Always true for untracked files, because git doesn't report
 * their content.
 */
export function isSameChange(seen: ChangedFile, current: ChangedFile): boolean {
  if (seen.status === 'untracked') return true
  const [seenBlob, currentBlob] = [seen, current].map(({ blob = '' }) => blob) as [string, string]
  // Git shortens blob ids to different lengths, so compare only their beginning.
  if (seenBlob && currentBlob && !seenBlob.startsWith(currentBlob) && !currentBlob.startsWith(seenBlob))
    return false
  // After staging, git may report a deleted and an added file as one moved file.
  if (seen.movedFrom !== current.movedFrom) return !seen.movedFrom || (seenBlob !== '' && currentBlob !== '')
  return seen.became === current.became && changedText(seen) === changedText(current)
}

const changedText = ({ lines }: ChangedFile) =>
  lines
    .filter(({ kind }) => kind === 'add' || kind === 'del')
    .map(({ kind, text }) => kind + text)
    .join('\n')

export async function changedFiles(
  computer: ComputerClient,
  cwd: string,
  scope: 'workingTree' | 'staged' | 'unstaged',
  options?: RequestOptionsWithTimeout,
): Promise<ChangedFile[]> {
  const { patch } = await computer.query('git.readWorkingTreeDiff', { cwd, scope }, diffResponse, options)
  const cache = patchCaches.get(computer) ?? createMemo(MAX_CACHED_PATCHES)
  patchCaches.set(computer, cache)
  const files = cache(patch, () => parseUnifiedPatch(patch))
  // The user has to stage these files, too. Otherwise, every commit would fail.
  return scope === 'unstaged' ? [...files, ...unmergedFilesWithoutDiff(patch)] : files
}
