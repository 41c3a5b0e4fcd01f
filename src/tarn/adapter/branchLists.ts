// The branches of a working folder. The computer needs a moment to list them, so each list is cached for half a minute.

import type { RequestOptionsWithTimeout } from '../link/validatedRequests'
import { flag, id, list, optional, or, record, text } from '../shapes/shapes'
import type { GitBranch } from '../words/gitAndSearchResults'
import type { ComputerClient } from './computerClient'

export interface BranchRecord extends GitBranch {
  /** True for the branch that is checked out in this folder. */
  current?: boolean
}

interface BranchList {
  branches: BranchRecord[]
  hasOriginRemote: boolean
}

const branchListShape = record<BranchList>({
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

const MAX_AGE_MS = 30_000

interface CachedBranchList {
  fetchedAt: number
  list: BranchList
}

const cachedLists = new WeakMap<ComputerClient, Map<string, CachedBranchList>>()

/** With `fresh`, ignores the cached list. */
export async function branchesOf(
  computer: ComputerClient,
  cwd: string,
  { fresh = false, ...options }: { fresh?: boolean } & RequestOptionsWithTimeout = {},
): Promise<BranchList> {
  const now = () => computer.phone.clock.now()
  const cached = cachedLists.get(computer)?.get(cwd)
  if (cached && !fresh && now() - cached.fetchedAt < MAX_AGE_MS) return cached.list
  const fetched = await computer.query('git.listBranches', { cwd }, branchListShape, options)
  const listsOfComputer = cachedLists.get(computer) ?? new Map<string, CachedBranchList>()
  cachedLists.set(computer, listsOfComputer.set(cwd, { fetchedAt: now(), list: fetched }))
  return fetched
}

/** Call this after checking out or creating a branch. */
export function clearBranchListCache(computer: ComputerClient): void {
  cachedLists.delete(computer)
}
