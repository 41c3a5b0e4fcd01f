// The branches of a working folder. Listing them takes the computer a moment, so a list serves for half a minute.
import type { TarnAdapter } from '../adapter/tarnAdapter'
import { isRecord, listOf, recordOf } from '../tools/payload'
import type { GitBranch } from '../words/git'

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

const known = new WeakMap<TarnAdapter, Map<string, Kept>>()

export async function branchesOf(
  adapter: TarnAdapter,
  cwd: string,
  { fresh = false } = {},
): Promise<BranchList> {
  const now = () => adapter.phone.clock.now()
  const kept = known.get(adapter)?.get(cwd)
  if (kept && !fresh && now() - kept.at < FRESH_MS) return kept.list
  const { branches, hasOriginRemote } = recordOf(await adapter.link.request('git.listBranches', { cwd }))
  const list = { branches: listOf(branches).filter(isBranch), hasOriginRemote: hasOriginRemote === true }
  const ofAdapter = known.get(adapter) ?? new Map<string, Kept>()
  known.set(adapter, ofAdapter.set(cwd, { at: now(), list }))
  return list
}

/** After another branch was checked out or made. */
export function forgetBranches(adapter: TarnAdapter): void {
  known.delete(adapter)
}

function isBranch(value: unknown): value is BranchRecord {
  return isRecord(value) && typeof value.name === 'string'
}
