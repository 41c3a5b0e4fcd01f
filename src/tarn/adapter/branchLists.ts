// The branches of a working folder. Listing them takes the computer a moment, so a list serves for half a minute.

import { flag, id, list, optional, or, record, text } from '../shapes/shapes'
import type { GitBranch } from '../words/git'
import type { Computer } from './computer'

export interface BranchRecord extends GitBranch {
  /** In use in this folder. */
  current?: boolean
}

interface BranchList {
  branches: BranchRecord[]
  hasOriginRemote: boolean
}

const branchList = record<BranchList>({
  branches: or(
    list(
      record<BranchRecord>({
        name: id,
        isRemote: or(flag, false),
        isDefault: or(flag, false),
        worktreePath: optional(text),
        current: optional(flag),
      }),
    ),
    [],
  ),
  hasOriginRemote: or(flag, false),
})

const FRESH_MS = 30_000

interface Kept {
  at: number
  list: BranchList
}

const known = new WeakMap<Computer, Map<string, Kept>>()

export async function branchesOf(
  computer: Computer,
  cwd: string,
  { fresh = false } = {},
): Promise<BranchList> {
  const now = () => computer.phone.clock.now()
  const kept = known.get(computer)?.get(cwd)
  if (kept && !fresh && now() - kept.at < FRESH_MS) return kept.list
  const fetched = await computer.ask('git.listBranches', { cwd }, branchList)
  const ofAdapter = known.get(computer) ?? new Map<string, Kept>()
  known.set(computer, ofAdapter.set(cwd, { at: now(), list: fetched }))
  return fetched
}

/** After another branch was checked out or made. */
export function forgetBranches(computer: Computer): void {
  known.delete(computer)
}
