// What differs in a working folder, as git's own patch tells it.
import type { Computer } from '../adapter/computer'
import { type ChangedFile, parseUnifiedPatch } from '../files/unifiedPatch'
import { or, record, text } from '../shapes/shapes'

const diff = record({ patch: or(text, '') })

export async function changedFiles(
  computer: Computer,
  cwd: string,
  scope: 'workingTree' | 'staged' | 'unstaged',
): Promise<ChangedFile[]> {
  const { patch } = await computer.ask('git.readWorkingTreeDiff', { cwd, scope }, diff)
  return parseUnifiedPatch(patch)
}
