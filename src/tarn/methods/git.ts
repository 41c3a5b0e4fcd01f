// What screens can ask of a project's git repository, and have done in it.

import { type BranchRecord, branchesOf } from '../adapter/branchLists'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { parseUnifiedPatch, type StatusFile, withStatusOnly } from '../files/unifiedPatch'
import { type GitAction, runGitAction } from '../git/gitActions'
import { gitFailure } from '../git/gitFailure'
import { joinAction } from '../git/runningActions'
import { isRecord, listOf, rawTextOf, recordOf, textOf } from '../tools/payload'
import { defaultBranchOf, withStaging, worktreesOf } from '../words/git'

export interface WorkingFolder {
  projectId: string
  /** Of a working copy beside the project's own folder. */
  worktreePath?: string
}

/** How a branch stands to the remote and to the default branch. */
export interface GitStatusSummary {
  /** Empty when none is checked out, as `defaultBranch` when none is known. */
  branch: string
  defaultBranch: string
  /** How many files are changed. */
  files: number
  /** There is somewhere to push to. */
  remote: boolean
  upstream: boolean
  ahead: number
  behind: number
  aheadOfDefault: number
  /** The open one. */
  pr: { number: number; url: string } | null
}

export const gitModule = {
  methods: {
    /** The local ones: the current one first, then the default one, then by name. */
    async 'project.branches'(computer: Computer, { projectId, worktreePath }: WorkingFolder) {
      const cwd = await computer.cwd(projectId, worktreePath)
      const { branches, hasOriginRemote } = await branchesOf(computer, cwd, { fresh: true })
      return { branches: branches.filter(({ isRemote }) => !isRemote).sort(byUse), hasOriginRemote }
    },

    /** The project's working copies beside its own folder. */
    async 'project.worktrees'(computer: Computer, { projectId }: { projectId: string }) {
      const cwd = await computer.cwd(projectId)
      return { worktrees: worktreesOf((await branchesOf(computer, cwd, { fresh: true })).branches, cwd) }
    },

    /** What was changed since the last commit, file by file. */
    async 'project.changes'(computer: Computer, { projectId, worktreePath }: WorkingFolder) {
      const cwd = await computer.cwd(projectId, worktreePath)
      const diff = async (scope: 'workingTree' | 'staged' | 'unstaged') => {
        const { patch } = recordOf(await computer.link.request('git.readWorkingTreeDiff', { cwd, scope }))
        return parseUnifiedPatch(rawTextOf(patch) ?? '')
      }
      const [status, changed, staged, unstaged] = await Promise.all([
        computer.link.request('git.status', { cwd }),
        diff('workingTree'),
        diff('staged'),
        diff('unstaged'),
      ]).catch(failure => {
        throw gitFailure(failure, 'changes')
      })
      const { branch, workingTree } = recordOf(status)
      const files = withStatusOnly(changed, listOf(recordOf(workingTree).files).filter(isStatusFile))
      const paths = (list: readonly { relative: string }[]) => list.map(({ relative }) => relative)
      return { branch: textOf(branch) ?? '', files: withStaging(files, paths(staged), paths(unstaged)) }
    },

    async 'project.git'(
      computer: Computer,
      { projectId, worktreePath }: WorkingFolder,
    ): Promise<GitStatusSummary> {
      const cwd = await computer.cwd(projectId, worktreePath)
      const [reply, { branches, hasOriginRemote }] = await Promise.all([
        computer.link.request('git.status', { cwd }),
        branchesOf(computer, cwd).catch(() => ({ branches: [], hasOriginRemote: false })),
      ])
      const status = recordOf(reply)
      const branch = textOf(status.branch) ?? ''
      const defaultBranch = defaultBranchOf(branches)
      const upstream = status.hasUpstream === true
      return {
        branch,
        defaultBranch,
        files: listOf(recordOf(status.workingTree).files).length,
        remote: hasOriginRemote || upstream,
        upstream,
        ahead: Number(status.aheadCount) || 0,
        behind: Number(status.behindCount) || 0,
        aheadOfDefault: branch && defaultBranch && branch !== defaultBranch ? 1 : 0,
        pr: openPullRequest(status.pr),
      }
    },

    /** Asked again under the same id for as long as the reply is pending. */
    'project.gitAction'(
      computer: Computer,
      { projectId, worktreePath, ...action }: WorkingFolder & GitAction,
      commandId: string,
    ) {
      return joinAction(computer, commandId, async () => {
        const cwd = await computer.cwd(projectId, worktreePath)
        return runGitAction(computer, { cwd, projectId, actionId: commandId }, action)
      })
    },
  },
} satisfies FeatureModule

function byUse(a: BranchRecord, b: BranchRecord): number {
  return (
    Number(b.current === true) - Number(a.current === true) ||
    Number(b.isDefault) - Number(a.isDefault) ||
    a.name.localeCompare(b.name)
  )
}

function openPullRequest(pr: unknown): GitStatusSummary['pr'] {
  const { number, url, state } = recordOf(pr)
  if (typeof number !== 'number' || (state !== undefined && state !== 'open')) return null
  return { number, url: textOf(url) ?? '' }
}

function isStatusFile(value: unknown): value is StatusFile {
  return isRecord(value) && typeof value.path === 'string'
}
