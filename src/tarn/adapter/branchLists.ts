// The branches of a working folder. Listing them takes the computer a moment, so a list serves for half a minute.

import { isRecord, listOf, recordOf } from '../tools/payload'
import type { GitBranch } from '../words/git'
import type { Computer } from './computer'

export interface BranchRecord extends GitBranch {
  /** In use in this folder. */
  current?: boolean
}

export interface BranchList {
  branches: BranchRecord[]
  hasOriginRemote: boolean
}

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
  const { branches, hasOriginRemote } = recordOf(await computer.link.request('git.listBranches', { cwd }))
  const list = { branches: listOf(branches).filter(isBranch), hasOriginRemote: hasOriginRemote === true }
  const ofAdapter = known.get(computer) ?? new Map<string, Kept>()
  known.set(computer, ofAdapter.set(cwd, { at: now(), list }))
  return list
}

/** After another branch was checked out or made. */
export function forgetBranches(computer: Computer): void {
  known.delete(computer)
}

function isBranch(value: unknown): value is BranchRecord {
  return isRecord(value) && typeof value.name === 'string'
}
