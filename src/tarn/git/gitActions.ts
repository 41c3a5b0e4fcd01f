// The git actions that the phone can run on the computer.

import { type TextKey, t } from '@/i18n'
import { removeInvisibleCharacters } from '@/i18n/invisibleCharacters'
import { type BranchRecord, branchesOf, clearBranchListCache } from '../adapter/branchLists'
import type { ComputerClient } from '../adapter/computerClient'
import { expectUnchanged, SEND_PROMPTLY } from '../adapter/expectUnchanged'
import { type GitStatus, gitStatusShape } from '../adapter/gitStatus'
import { type ChangedFile, withStatusOnly } from '../files/unifiedPatch'
import {
  deliveryStatus,
  PartialFailureError,
  RequestOutcomeUnknownError,
  TarnRpcError,
} from '../link/requestErrors'
import { done, doneIf, type RequestOptionsWithTimeout } from '../link/validatedRequests'
import { or, record, text } from '../shapes/shapes'
import { commitMessageFromSummary } from '../words/gitAndSearchResults'
import type { GitOperation } from '../words/gitFailureMessages'
import { changedFiles, isSameChange } from './changedFiles'
import { gitFailure } from './gitFailure'
import { runStackedAction } from './stackedAction'

/**
 * State of the branch that is checked out. A `GitAction` contains the state that the user saw. It is compared with the
 * current state, because an agent may have changed the branch since.
 */
export interface BranchStatus {
  /** Empty if no branch is checked out. */
  branch: string
  /** Whether the branch has an upstream branch, to which `ahead` and `behind` refer. */
  upstream: boolean
  ahead: number
  behind: number
  /** Id of the branch's latest commit; missing if it couldn't be read from the computer. */
  commit?: string | null
}

export type GitAction =
  /**
   * For `stageAll` and `unstageAll`, `paths` contains all files that the user saw. Files that no longer have changes
   * are skipped.
   */
  | { action: 'stage' | 'unstage' | 'stageAll' | 'unstageAll'; paths: readonly string[] }
  | { action: 'generate' }
  | { action: 'sync' | 'pr'; seen: BranchStatus }
  /** `files` are the staged files that the user saw. The commit fails if anything else is staged by now. */
  | { action: 'commit'; message: string; seen: BranchStatus; files: readonly ChangedFile[] }
  /**
   * Switches from the `seen` branch to another one. `createBranch` first creates it from the latest commit of `seen`,
   * and publishes it if the repository has a remote.
   */
  | { action: 'checkout' | 'createBranch'; branch: string; seen: BranchStatus }

export interface GitActionResult {
  /** The proposed commit message, or the subject of the new commit. */
  message?: string
  /** Address of the pull request. */
  url?: string
}

/**
 * The folder in which an action runs, the project that it belongs to, and the id by which the computer identifies the
 * action.
 */
interface GitActionContext {
  cwd: string
  projectId: string
  actionId: string
}

const SUMMARY_TIMEOUT_MS = 180_000

const refusedError = (text: TextKey) => new TarnRpcError(t(text))

export async function runGitAction(
  computer: ComputerClient,
  { cwd, projectId, actionId }: GitActionContext,
  request: GitAction,
): Promise<GitActionResult> {
  const actionFields = { actionId, cwd }
  const sendGitCommand = (
    tag: 'git.pull' | 'git.createBranch' | 'git.checkout',
    operation: GitOperation,
    fields: object,
    isDone: () => Promise<boolean>,
  ) =>
    computer
      .sendOnce(tag, { cwd, ...fields }, done, async () => doneIf(await isDone()))
      .catch(failure => {
        throw deliveryStatus(failure) === 'refused' ? gitFailure(failure, operation) : failure
      })
  const changeStaging = (tag: 'git.stageFiles' | 'git.unstageFiles', paths: readonly string[]) =>
    computer.sendOnce(tag, { cwd, paths }, done, async () => {
      const remaining =
        tag === 'git.stageFiles'
          ? await unstagedPaths(computer, cwd)
          : (await changedFiles(computer, cwd, 'staged')).flatMap(pathsOf)
      return doneIf(!paths.some(path => remaining.includes(path)))
    })

  switch (request.action) {
    case 'stage':
      return changeStaging('git.stageFiles', request.paths)
    case 'stageAll': {
      // Without a time limit, because the computer may need long for the diffs, and a late change does no harm.
      const paths = (await unstagedPaths(computer, cwd)).filter(path => request.paths.includes(path))
      return paths.length > 0 ? changeStaging('git.stageFiles', paths) : {}
    }
    case 'unstage':
    case 'unstageAll': {
      const staged = await changedFiles(computer, cwd, 'staged')
      // The user may still see a moved file as two files, and unstage only the deletion of the old one.
      const paths = staged.flatMap(file =>
        request.paths.includes(file.relative)
          ? pathsOf(file)
          : pathsOf(file).filter(path => request.paths.includes(path)),
      )
      return paths.length > 0 ? changeStaging('git.unstageFiles', paths) : {}
    }
    case 'generate': {
      const summaryRequest = { cwd, scope: 'staged', ...textModel(computer, projectId) }
      const options = { timeoutMs: SUMMARY_TIMEOUT_MS }
      const { summary } = await computer.query('git.summarizeDiff', summaryRequest, summaryResponse, options)
      return { message: commitMessageFromSummary(summary.trim()) || summary.trim() }
    }
    case 'commit': {
      await expectSameBranch(computer, cwd, request.seen)
      const staged = await changedFiles(computer, cwd, 'staged', SEND_PROMPTLY)
      if (staged.length === 0) throw refusedError('Nothing is staged to commit.')
      expectSameStagedFiles(staged, request.files)
      // Without the old names of moved files, because the computer expects only the names that git lists as staged.
      const filePaths = staged.map(({ relative }) => relative)
      const commitMessage = removeInvisibleCharacters(request.message).trim()
      const { commit } = await runStackedAction(computer, 'commit', {
        ...actionFields,
        filePaths,
        ...(commitMessage && { commitMessage }),
        ...textModel(computer, projectId),
      }).catch(async failure => {
        const isDone =
          failure instanceof RequestOutcomeUnknownError && (await isCommitted(computer, cwd, filePaths))
        if (!isDone) throw failure
        return { commit: null }
      })
      return { message: commit?.subject?.trim() ?? '' }
    }
    case 'sync': {
      const { branch, upstream, ahead, behind } = request.seen
      await expectSameCommits(computer, { cwd, projectId }, request.seen)
      if (upstream && behind > 0) {
        await sendGitCommand(
          'git.pull',
          'pull',
          {},
          async () => (await fetchStatus(computer, cwd)).behindCount === 0,
        )
        if (ahead === 0) return {}
        // The pull may have taken minutes, so check again that nothing else has changed. The pull itself adds at most
        // one merge commit.
        const latestStatus = await fetchStatus(computer, cwd)
        expectUnchanged([branch, true], [latestStatus.branch ?? '', latestStatus.aheadCount <= ahead + 1])
      }
      if (!upstream || ahead > 0) {
        await runStackedAction(computer, 'push', { ...actionFields, allowDirtyWorkingTree: true })
      }
      return {}
    }
    case 'pr': {
      await expectSameCommits(computer, { cwd, projectId }, request.seen)
      const { pr } = await runStackedAction(computer, 'create_pr', {
        ...actionFields,
        allowDirtyWorkingTree: true,
        ...textModel(computer, projectId),
      })
      return pr?.url ? { url: pr.url } : {}
    }
    case 'checkout':
    case 'createBranch': {
      const branch = request.branch.trim()
      if (!branch) throw refusedError('Branch name is required.')
      const isNew = request.action === 'createBranch'
      const previousList = isNew
        ? await branchesOf(computer, cwd, { fresh: true, ...SEND_PROMPTLY }).catch(failure => {
            if (deliveryStatus(failure) === 'not sent') throw failure
            return null
          })
        : null
      const hasRemote = previousList?.hasOriginRemote === true
      if (hasRemote) await expectSameCommits(computer, { cwd, projectId }, request.seen)
      else await expectSameBranch(computer, cwd, request.seen)
      let isPublishingRefused = false
      if (isNew) {
        const newBranch = { branch, ...(hasRemote && { publish: true }) }
        const isNewBranch = ({ name }: BranchRecord) => name === branch
        const isCreated = async () =>
          (await branchesOf(computer, cwd, { fresh: true })).branches.some(isNewBranch)
        await sendGitCommand('git.createBranch', 'checkout', newBranch, isCreated).catch(async failure => {
          // The computer first creates the branch, then publishes it. If only the second step failed, continue.
          isPublishingRefused =
            hasRemote &&
            deliveryStatus(failure) === 'refused' &&
            !previousList.branches.some(isNewBranch) &&
            (await isCreated().catch(() => false))
          if (!isPublishingRefused) throw failure
        })
      }
      const isCheckedOut = async () => (await fetchStatus(computer, cwd)).branch === branch
      try {
        await sendGitCommand('git.checkout', 'checkout', { branch }, isCheckedOut)
      } catch (failure) {
        if (!isNew || deliveryStatus(failure) === 'unsure') throw failure
        throw new PartialFailureError(
          'The branch was created, but your computer didn’t switch to it. Choose it from the list.',
        )
      } finally {
        clearBranchListCache(computer)
      }
      if (isPublishingRefused)
        throw new PartialFailureError(
          'Your computer created the branch and switched to it, but couldn’t publish it. Try again with “Publish Branch”.',
        )
      return {}
    }
  }
}

const summaryResponse = record({ summary: or(text, '') })

const fetchStatus = (
  computer: ComputerClient,
  cwd: string,
  options?: RequestOptionsWithTimeout,
): Promise<GitStatus> => computer.query('git.status', { cwd }, gitStatusShape, options)

async function expectSameBranch(
  computer: ComputerClient,
  cwd: string,
  { branch }: BranchStatus,
): Promise<void> {
  const status = await fetchStatus(computer, cwd, SEND_PROMPTLY)
  expectUnchanged(branch, status.branch ?? '')
}

async function expectSameCommits(
  computer: ComputerClient,
  { cwd, projectId }: Pick<GitActionContext, 'cwd' | 'projectId'>,
  { branch, upstream, ahead, behind, commit }: BranchStatus,
): Promise<void> {
  const [status, latestCommit] = await Promise.all([
    fetchStatus(computer, cwd, SEND_PROMPTLY),
    commit && fetchBranchCommit(computer, projectId, branch).catch(() => commit),
  ])
  const { aheadCount, behindCount, hasUpstream } = status
  expectUnchanged(
    [branch, upstream, ahead, behind, commit],
    [status.branch ?? '', hasUpstream, aheadCount, behindCount, latestCommit],
  )
}

const fileResponse = record({ contents: text })

/**
 * Reads the id of a branch's latest commit from the git folder, which all worktrees of a project share. Fails if git
 * stores the branch elsewhere, for example in packed refs.
 */
export async function fetchBranchCommit(
  computer: ComputerClient,
  projectId: string,
  branch: string,
): Promise<string> {
  const request = { cwd: await computer.cwd(projectId), relativePath: `.git/refs/heads/${branch}` }
  return (await computer.query('projects.readFile', request, fileResponse)).contents
}

function expectSameStagedFiles(staged: readonly ChangedFile[], shownFiles: readonly ChangedFile[]): void {
  const shownByPath = new Map(shownFiles.map(file => [file.relative, file]))
  // After staging, git may report a deleted and an added file as one moved file. In that case, remove the deleted file
  // from the map, so that both sides have the same number of files.
  const areMovesShown = staged.every(
    ({ relative, movedFrom }) =>
      !movedFrom || movedFrom === shownByPath.get(relative)?.movedFrom || shownByPath.delete(movedFrom),
  )
  if (
    !areMovesShown ||
    shownByPath.size !== staged.length ||
    !staged.every(({ relative }) => shownByPath.has(relative))
  )
    throw refusedError('The staged files have changed. Review them and try again.')
  // Git reports no blob id for a file that was only moved. Use the id of the file at the old path, because the content
  // is the same.
  const blobOf = ({ blob, movedFrom }: ChangedFile) =>
    blob ?? shownFiles.find(({ relative }) => relative === movedFrom)?.blob
  const changed = staged.find(
    file => !isSameChange(shownByPath.get(file.relative)!, { ...file, blob: blobOf(file) }),
  )
  if (!changed) return
  const name = changed.relative
  throw new TarnRpcError(t('“{name}” has changed since you viewed it. Review it and try again.', { name }))
}

/** Whether the files were committed. Committed files no longer differ from the latest commit. */
async function isCommitted(
  computer: ComputerClient,
  cwd: string,
  paths: readonly string[],
): Promise<boolean> {
  const status = await fetchStatus(computer, cwd).catch(() => null)
  return status !== null && !status.workingTree.files.some(({ path }) => paths.includes(path))
}

/**
 * Files that can be staged now. Git rejects the complete request if it names a file that is neither in the folder nor
 * staged.
 */
async function unstagedPaths(computer: ComputerClient, cwd: string): Promise<string[]> {
  const [{ workingTree }, changed, unstaged] = await Promise.all([
    fetchStatus(computer, cwd),
    changedFiles(computer, cwd, 'workingTree'),
    changedFiles(computer, cwd, 'unstaged'),
  ])
  const untracked = withStatusOnly(changed, workingTree.files).filter(({ status }) => status === 'untracked')
  return [...new Set([...unstaged, ...untracked].map(({ relative }) => relative))]
}

/**
 * Returns the paths to unstage for a staged change. A moved file has two. Without its old path, git would unstage only
 * the new file, and not the deletion of the old one.
 */
const pathsOf = ({ relative, movedFrom }: ChangedFile): string[] =>
  movedFrom === undefined ? [relative] : [movedFrom, relative]

const TEXT_GENERATION_PROVIDERS = new Set(['codex', 'claudeAgent', 'cursor', 'opencode'])

/**
 * Returns the request fields for the model that writes commit messages and pull requests: the one of the project's
 * latest chat. If that model can't be used, there are no fields, and the computer chooses a model.
 */
function textModel({ live, choices }: ComputerClient, projectId: string) {
  const selection =
    choices.latestThread(projectId)?.modelSelection ?? live.projects.get(projectId)?.defaultModelSelection
  if (!selection || !TEXT_GENERATION_PROVIDERS.has(selection.provider)) return {}
  if (choices.replacementAccountFor(selection, null)) return {}
  const { provider, instanceId, model } = selection
  return {
    textGenerationModel: model,
    textGenerationModelSelection: { provider, ...(instanceId && { instanceId }), model },
  }
}
