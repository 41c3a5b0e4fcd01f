// Methods that read a project's git repository and run git actions in it.

import { t } from '@/i18n'
import { type BranchRecord, branchesOf } from '../adapter/branchLists'
import type { ComputerClient } from '../adapter/computerClient'
import type { FeatureModule } from '../adapter/computerFeatureModule'
import { folderExists } from '../adapter/folderExists'
import { type GitStatus, gitStatusShape } from '../adapter/gitStatus'
import { type ChangedFile, withStatusOnly } from '../files/unifiedPatch'
import { changedFiles } from '../git/changedFiles'
import { type BranchStatus, fetchBranchCommit, type GitAction, runGitAction } from '../git/gitActions'
import { gitFailure } from '../git/gitFailure'
import { runAfterCommit } from '../git/runAfterCommit'
import { runOrJoinAction } from '../git/runOrJoinAction'
import { ProjectGoneError, type TarnRpcError, WorktreeGoneError } from '../link/requestErrors'
import { catchAsUnavailable, isUnavailable, type OrUnavailable } from '../unavailableResponseParts'
import { defaultBranchOf, withStaging, worktreesOf } from '../words/gitAndSearchResults'
import { GIT_MISSING } from '../words/gitFailureMessages'

export interface ProjectOrWorktree {
  projectId: string
  /** The folder of a git worktree, if not the project's own folder. */
  worktreePath?: string
}

export interface WorkingTreeFile extends ChangedFile {
  staged: boolean
  unstaged: boolean
  /** The staged version of the file, which may differ from the file in the folder; null if nothing is staged. */
  stagedVersion: ChangedFile | null
}

/** The state of a branch, compared with its remote and with the default branch. */
export interface GitStatusSummary extends BranchStatus {
  /** Number of changed files. */
  files: number
  /** Details from the list of branches. */
  branches: OrUnavailable<{
    /** Empty if unknown. */
    defaultBranch: string
    /** Whether there is a remote to push to. */
    remote: boolean
    /** 1 if the current branch isn't the default branch, otherwise 0. Not a number of commits. */
    aheadOfDefault: number
  }>
  /** The branch's open pull request. */
  pr: { number: number; url: string } | null
}

export const gitModule = {
  methods: {
    /** Returns the local branches: first the current one, then the default branch, then the others by name. */
    async 'project.branches'(computer: ComputerClient, { projectId, worktreePath }: ProjectOrWorktree) {
      const cwd = await computer.cwd(projectId, worktreePath)
      const { branches, hasOriginRemote } = await branchesOf(computer, cwd, { fresh: true })
      return { branches: branches.filter(({ isRemote }) => !isRemote).sort(compareBranches), hasOriginRemote }
    },

    /** Returns the project's git worktrees, without its own folder. */
    async 'project.worktrees'(computer: ComputerClient, { projectId }: { projectId: string }) {
      const cwd = await computer.cwd(projectId)
      return { worktrees: worktreesOf((await branchesOf(computer, cwd, { fresh: true })).branches, cwd) }
    },

    /** Returns the files that have changed since the last commit. */
    async 'project.changes'(computer: ComputerClient, { projectId, worktreePath }: ProjectOrWorktree) {
      const cwd = await computer.cwd(projectId, worktreePath)
      const [status, changed, staged, unstaged] = await Promise.all([
        computer.query('git.status', { cwd }, gitStatusShape),
        changedFiles(computer, cwd, 'workingTree'),
        changedFiles(computer, cwd, 'staged'),
        changedFiles(computer, cwd, 'unstaged'),
      ]).catch(async failure => {
        throw (await missingGitError(computer, cwd, worktreePath, failure)) ?? gitFailure(failure, 'changes')
      })
      const stagedByPath = new Map(staged.map(file => [file.relative, file]))
      const unstagedPaths = new Set(unstaged.map(({ relative }) => relative))
      // If only the new name of a moved file is staged, list an added and a deleted file, because the user still has to
      // stage the deletion.
      const isHalfStagedMove = ({ relative, movedFrom }: ChangedFile) =>
        movedFrom !== undefined && unstagedPaths.has(movedFrom) && !unstagedPaths.has(relative)
      // If a moved file is rewritten after staging, git lists its old name as deleted, although nothing is left to
      // stage.
      const stagedOldNames = new Set(staged.map(({ movedFrom }) => movedFrom))
      const isStagedDeletion = ({ relative, status }: ChangedFile) =>
        status === 'deleted' && stagedOldNames.has(relative) && !unstagedPaths.has(relative)
      const current = changed
        .filter(file => !isStagedDeletion(file))
        .map(file => (isHalfStagedMove(file) && stagedByPath.get(file.relative)) || file)
      // Include staged files, even if their change has been undone in the folder.
      const files = withStatusOnly([...current, ...staged, ...unstaged], status.workingTree.files)
      return {
        branch: status.branch ?? '',
        files: withStaging(files, [...stagedByPath.keys()], [...unstagedPaths]).map(
          (file): WorkingTreeFile => {
            return { ...file, stagedVersion: stagedByPath.get(file.relative) ?? null }
          },
        ),
      }
    },

    async 'project.git'(
      computer: ComputerClient,
      { projectId, worktreePath }: ProjectOrWorktree,
    ): Promise<GitStatusSummary> {
      const cwd = await computer.cwd(projectId, worktreePath)
      const statusQuery = computer.query('git.status', { cwd }, gitStatusShape)
      const [status, list, commit] = await Promise.all([
        statusQuery,
        catchAsUnavailable(branchesOf(computer, cwd)),
        statusQuery
          .then(({ branch }) => (branch ? fetchBranchCommit(computer, projectId, branch) : null))
          .catch(() => null),
      ])
      const { hasUpstream: upstream } = status
      const branch = status.branch ?? ''
      // The home screen names the branch on which the next chat starts. So notify the lists if the current branch has
      // changed.
      if (!worktreePath && computer.branches.setBranch(projectId, branch)) computer.listListeners.notify()
      const defaultBranch = isUnavailable(list) ? '' : defaultBranchOf(list.branches)
      return {
        branch,
        commit,
        files: status.workingTree.files.length,
        upstream,
        ahead: status.aheadCount,
        behind: status.behindCount,
        branches: isUnavailable(list)
          ? list
          : {
              defaultBranch,
              remote: list.hasOriginRemote || upstream,
              aheadOfDefault: branch && defaultBranch && branch !== defaultBranch ? 1 : 0,
            },
        pr: pullRequestIfOpen(status.pr),
      }
    },

    /**
     * Runs a git action. If it takes long, the result has `pending` set, and the caller has to repeat the request with
     * the same command id.
     */
    'project.gitAction'(
      computer: ComputerClient,
      { projectId, worktreePath, ...action }: ProjectOrWorktree & GitAction,
      commandId: string,
    ) {
      return runOrJoinAction(computer, commandId, async () => {
        const cwd = await computer.cwd(projectId, worktreePath)
        const run = () => runGitAction(computer, { cwd, projectId, actionId: commandId }, action)
        return runAfterCommit(computer, cwd, action, run).catch(async failure => {
          throw (await missingGitError(computer, cwd, worktreePath, failure)) ?? failure
        })
      })
    },
  },
} satisfies FeatureModule

/**
 * Finds out whether git isn't installed or the folder is gone, because git's error is the same for both. Returns null
 * if git failed for another reason.
 */
async function missingGitError(
  computer: ComputerClient,
  cwd: string,
  worktreePath: string | undefined,
  failure: unknown,
): Promise<TarnRpcError | null> {
  const gitError = gitFailure(failure, 'changes')
  if (gitError.message !== t(GIT_MISSING)) return null
  if (await folderExists(computer, cwd)) return gitError
  return worktreePath ? new WorktreeGoneError() : new ProjectGoneError()
}

function compareBranches(a: BranchRecord, b: BranchRecord): number {
  return (
    Number(b.current === true) - Number(a.current === true) ||
    Number(b.isDefault) - Number(a.isDefault) ||
    a.name.localeCompare(b.name)
  )
}

function pullRequestIfOpen(pr: GitStatus['pr']): GitStatusSummary['pr'] {
  return pr?.state === 'open' ? { number: pr.number, url: pr.url } : null
}
