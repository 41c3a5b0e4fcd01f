// What screens can ask of a project's git repository, and have done in it.

import { t } from '@/i18n'
import { type BranchRecord, branchesOf } from '../adapter/branchLists'
import type { Computer } from '../adapter/computer'
import type { FeatureModule } from '../adapter/featureModule'
import { type GitStatus, gitStatus } from '../adapter/gitStatus'
import { type ChangedFile, withStatusOnly } from '../files/unifiedPatch'
import { changedFiles } from '../git/changedFiles'
import { commitOf, type GitAction, runGitAction, type SeenBranch } from '../git/gitActions'
import { gitFailure } from '../git/gitFailure'
import { joinAction } from '../git/runningActions'
import { done } from '../link/ask'
import { CopyGone, deliveryAfter, ProjectGone, type TarnRpcError } from '../link/failures'
import { isUnread, type OrUnread, orUnread } from '../unread'
import { defaultBranchOf, withStaging, worktreesOf } from '../words/git'
import { GIT_MISSING } from '../words/gitFailures'

export interface WorkingFolder {
  projectId: string
  /** Of a working copy beside the project's own folder. */
  worktreePath?: string
}

export interface WorkingFile extends ChangedFile {
  staged: boolean
  unstaged: boolean
  /** What is staged of it, which may be less or other than what the folder holds. */
  inCommit: ChangedFile | null
}

/** How a branch stands to the remote and to the default branch. */
export interface GitStatusSummary extends SeenBranch {
  /** How many files are changed. */
  files: number
  /** What the list of its branches tells. */
  branches: OrUnread<{
    /** Empty when none is known. */
    defaultBranch: string
    /** There is somewhere to push to. */
    remote: boolean
    aheadOfDefault: number
  }>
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
      const [status, changed, staged, unstaged] = await Promise.all([
        computer.ask('git.status', { cwd }, gitStatus),
        changedFiles(computer, cwd, 'workingTree'),
        changedFiles(computer, cwd, 'staged'),
        changedFiles(computer, cwd, 'unstaged'),
      ]).catch(async failure => {
        throw (await whyNoGit(computer, cwd, worktreePath, failure)) ?? gitFailure(failure, 'changes')
      })
      // What is staged is there also when the folder holds again what it held before.
      const files = withStatusOnly([...changed, ...staged], status.workingTree.files)
      const inCommit = new Map(staged.map(file => [file.relative, file]))
      const notInIt = unstaged.map(({ relative }) => relative)
      return {
        branch: status.branch ?? '',
        files: withStaging(files, [...inCommit.keys()], notInIt).map((file): WorkingFile => {
          return { ...file, inCommit: inCommit.get(file.relative) ?? null }
        }),
      }
    },

    async 'project.git'(
      computer: Computer,
      { projectId, worktreePath }: WorkingFolder,
    ): Promise<GitStatusSummary> {
      const cwd = await computer.cwd(projectId, worktreePath)
      const asked = computer.ask('git.status', { cwd }, gitStatus)
      const [status, list, commit] = await Promise.all([
        asked,
        orUnread(branchesOf(computer, cwd)),
        asked.then(({ branch }) => (branch ? commitOf(computer, projectId, branch) : null)).catch(() => null),
      ])
      const { hasUpstream: upstream } = status
      const branch = status.branch ?? ''
      // Another one was chosen, here or at the computer: the home says where the next chat begins.
      if (!worktreePath && computer.branches.learn(projectId, branch)) computer.listNews.tell()
      const defaultBranch = isUnread(list) ? '' : defaultBranchOf(list.branches)
      return {
        branch,
        commit,
        files: status.workingTree.files.length,
        upstream,
        ahead: status.aheadCount,
        behind: status.behindCount,
        branches: isUnread(list)
          ? list
          : {
              defaultBranch,
              remote: list.hasOriginRemote || upstream,
              aheadOfDefault: branch && defaultBranch && branch !== defaultBranch ? 1 : 0,
            },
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
        return runGitAction(computer, { cwd, projectId, actionId: commandId }, action).catch(
          async failure => {
            throw (await whyNoGit(computer, cwd, worktreePath, failure)) ?? failure
          },
        )
      })
    },
  },
} satisfies FeatureModule

/** In a folder that is gone git can't be started, as if there were none. Null when it has failed otherwise. */
async function whyNoGit(
  computer: Computer,
  cwd: string,
  worktreePath: string | undefined,
  failure: unknown,
): Promise<TarnRpcError | null> {
  const told = gitFailure(failure, 'changes')
  if (told.message !== t(GIT_MISSING)) return null
  if (await isThere(computer, cwd)) return told
  return worktreePath ? new CopyGone() : new ProjectGone()
}

const isThere = (computer: Computer, cwd: string): Promise<boolean> =>
  computer.ask('projects.listDirectories', { cwd, depth: 1, includeFiles: true }, done).then(
    () => true,
    failure => deliveryAfter(failure) !== 'refused',
  )

function byUse(a: BranchRecord, b: BranchRecord): number {
  return (
    Number(b.current === true) - Number(a.current === true) ||
    Number(b.isDefault) - Number(a.isDefault) ||
    a.name.localeCompare(b.name)
  )
}

function openPullRequest(pr: GitStatus['pr']): GitStatusSummary['pr'] {
  return pr?.state === 'open' ? { number: pr.number, url: pr.url } : null
}
