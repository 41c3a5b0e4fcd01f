// What the phone can have git do on the computer.

import { type TextKey, t } from '@/i18n'
import { onlyVisible } from '@/i18n/visibleText'
import { expectAsSeen, JUST_BEFORE } from '../adapter/asSeen'
import { branchesOf, forgetBranches } from '../adapter/branchLists'
import type { Computer } from '../adapter/computer'
import { type GitStatus, gitStatus } from '../adapter/gitStatus'
import { type ChangedFile, withStatusOnly } from '../files/unifiedPatch'
import { type AskOptions, done, doneIf } from '../link/ask'
import { deliveryAfter, HalfDone, TarnRpcError, Unconfirmed } from '../link/failures'
import { or, record, text } from '../shapes/shapes'
import { commitMessageFromSummary } from '../words/git'
import type { GitOperation } from '../words/gitFailures'
import { changedFiles, isSameChange } from './changedFiles'
import { gitFailure } from './gitFailure'
import { runStackedAction } from './stackedAction'

/** The branch as it was on display. An agent may have left it since, or have other commits pushed. */
export interface SeenBranch {
  /** Empty when none is checked out. */
  branch: string
  upstream: boolean
  ahead: number
  behind: number
  /** At which it stands, where one look tells it. */
  commit?: string | null
}

export type GitAction =
  /** For all, `paths` are those that were shown, and some may have changed back. */
  | { action: 'stage' | 'unstage' | 'stageAll' | 'unstageAll'; paths: readonly string[] }
  | { action: 'generate' }
  | { action: 'sync' | 'pr'; seen: SeenBranch }
  /** `files` are what was shown as staged, and nothing else is committed. */
  | { action: 'commit'; message: string; seen: SeenBranch; files: readonly ChangedFile[] }
  /** It takes the folder from the branch that was `seen`. A new one begins where that stands, and is published at once. */
  | { action: 'checkout' | 'createBranch'; branch: string; seen: SeenBranch }

export interface GitActionResult {
  /** The proposed message, or the subject of the commit that was made. */
  message?: string
  /** Of the pull request. */
  url?: string
}

/** Where an action works, and the id that names it to the computer. */
interface GitPlace {
  cwd: string
  projectId: string
  actionId: string
}

const SUMMARY_MS = 180_000

const refused = (text: TextKey) => new TarnRpcError(t(text))

export async function runGitAction(
  computer: Computer,
  { cwd, projectId, actionId }: GitPlace,
  request: GitAction,
): Promise<GitActionResult> {
  const stacked = { actionId, cwd }
  const git = (
    tag: 'git.pull' | 'git.createBranch' | 'git.checkout',
    operation: GitOperation,
    fields: object,
    isDone: () => Promise<boolean>,
  ) =>
    computer
      .set(tag, { cwd, ...fields }, done, async () => doneIf(await isDone()))
      .catch(failure => {
        throw deliveryAfter(failure) === 'refused' ? gitFailure(failure, operation) : failure
      })
  const move = (tag: 'git.stageFiles' | 'git.unstageFiles', paths: readonly string[]) =>
    computer.set(tag, { cwd, paths }, done, async () => {
      const left = await (tag === 'git.stageFiles' ? unstagedPaths : stagedPaths)(computer, cwd)
      return doneIf(!paths.some(path => left.includes(path)))
    })

  switch (request.action) {
    case 'stage':
    case 'unstage':
      return move(`git.${request.action}Files`, request.paths)
    case 'stageAll':
    case 'unstageAll': {
      const stages = request.action === 'stageAll'
      const left = await (stages ? unstagedPaths : stagedPaths)(computer, cwd)
      const paths = left.filter(path => request.paths.includes(path))
      return paths.length > 0 ? move(stages ? 'git.stageFiles' : 'git.unstageFiles', paths) : {}
    }
    case 'generate': {
      const question = { cwd, scope: 'staged', ...textModel(computer, projectId) }
      const options = { timeoutMs: SUMMARY_MS }
      const { summary } = await computer.ask('git.summarizeDiff', question, summarised, options)
      return { message: commitMessageFromSummary(summary.trim()) || summary.trim() }
    }
    case 'commit': {
      await expectBranch(computer, cwd, request.seen)
      const staged = await changedFiles(computer, cwd, 'staged')
      if (staged.length === 0) throw refused('Nothing is staged to commit.')
      expectStaged(staged, request.files)
      const filePaths = staged.map(({ relative }) => relative)
      const commitMessage = onlyVisible(request.message).trim()
      const { commit } = await runStackedAction(computer, 'commit', {
        ...stacked,
        filePaths,
        ...(commitMessage && { commitMessage }),
        ...textModel(computer, projectId),
      }).catch(async failure => {
        const isDone = failure instanceof Unconfirmed && (await isCommitted(computer, cwd, filePaths))
        if (!isDone) throw failure
        return { commit: null }
      })
      return { message: commit?.subject?.trim() ?? '' }
    }
    case 'sync': {
      const { branch, upstream, ahead, behind } = request.seen
      await expectPush(computer, { cwd, projectId }, request.seen)
      if (upstream && behind > 0) {
        await git('git.pull', 'pull', {}, async () => (await statusOf(computer, cwd)).behindCount === 0)
        if (ahead === 0) return {}
        // That may have taken minutes. Of itself it adds one commit at most, which joins both sides.
        const now = await statusOf(computer, cwd)
        expectAsSeen([branch, true], [now.branch ?? '', now.aheadCount <= ahead + 1])
      }
      if (!upstream || ahead > 0) {
        await runStackedAction(computer, 'push', { ...stacked, allowDirtyWorkingTree: true })
      }
      return {}
    }
    case 'pr': {
      await expectPush(computer, { cwd, projectId }, request.seen)
      const { pr } = await runStackedAction(computer, 'create_pr', {
        ...stacked,
        allowDirtyWorkingTree: true,
        ...textModel(computer, projectId),
      })
      return pr?.url ? { url: pr.url } : {}
    }
    case 'checkout':
    case 'createBranch': {
      const branch = request.branch.trim()
      if (!branch) throw refused('Branch name is required.')
      const isNew = request.action === 'createBranch'
      const hasRemote =
        isNew &&
        (await branchesOf(computer, cwd).then(
          list => list.hasOriginRemote,
          () => false,
        ))
      if (hasRemote) await expectPush(computer, { cwd, projectId }, request.seen)
      else await expectBranch(computer, cwd, request.seen)
      if (isNew) {
        const wanted = { branch, ...(hasRemote && { publish: true }) }
        await git('git.createBranch', 'checkout', wanted, async () => {
          const { branches } = await branchesOf(computer, cwd, { fresh: true })
          return branches.some(({ name }) => name === branch)
        })
      }
      const isThere = async () => (await statusOf(computer, cwd)).branch === branch
      try {
        await git('git.checkout', 'checkout', { branch }, isThere)
      } catch (failure) {
        if (!isNew || deliveryAfter(failure) === 'unsure') throw failure
        throw new HalfDone(
          'The branch was created, but your computer didn’t switch to it. Choose it from the list.',
        )
      } finally {
        forgetBranches(computer)
      }
      return {}
    }
  }
}

const summarised = record({ summary: or(text, '') })

const statusOf = (computer: Computer, cwd: string, options?: AskOptions): Promise<GitStatus> =>
  computer.ask('git.status', { cwd }, gitStatus, options)

async function expectBranch(computer: Computer, cwd: string, { branch }: SeenBranch): Promise<void> {
  const status = await statusOf(computer, cwd, JUST_BEFORE)
  expectAsSeen(branch, status.branch ?? '')
}

async function expectPush(
  computer: Computer,
  { cwd, projectId }: Pick<GitPlace, 'cwd' | 'projectId'>,
  { branch, upstream, ahead, behind, commit }: SeenBranch,
): Promise<void> {
  const [status, now] = await Promise.all([
    statusOf(computer, cwd, JUST_BEFORE),
    commit && commitOf(computer, projectId, branch).catch(() => commit),
  ])
  const { aheadCount, behindCount, hasUpstream } = status
  expectAsSeen(
    [branch, upstream, ahead, behind, commit],
    [status.branch ?? '', hasUpstream, aheadCount, behindCount, now],
  )
}

const file = record({ contents: text })

/** All copies of a project share its branches. It fails where git keeps them in another way than usual. */
export async function commitOf(computer: Computer, projectId: string, branch: string): Promise<string> {
  const question = { cwd: await computer.cwd(projectId), relativePath: `.git/refs/heads/${branch}` }
  return (await computer.ask('projects.readFile', question, file)).contents
}

function expectStaged(staged: readonly ChangedFile[], seen: readonly ChangedFile[]): void {
  const shown = new Map(seen.map(file => [file.relative, file]))
  // Once all of it is staged, a file that went and one that came may be one that was moved.
  const isWhole = staged.every(
    ({ relative, movedFrom }) =>
      !movedFrom || movedFrom === shown.get(relative)?.movedFrom || shown.delete(movedFrom),
  )
  if (!isWhole || shown.size !== staged.length || !staged.every(({ relative }) => shown.has(relative)))
    throw refused('The staged files have changed. Review them and try again.')
  // Of a file that was only moved, git doesn't say what it holds: it is what went.
  const blobOf = ({ blob, movedFrom }: ChangedFile) =>
    blob ?? seen.find(({ relative }) => relative === movedFrom)?.blob
  const changed = staged.find(
    file => !isSameChange(shown.get(file.relative)!, { ...file, blob: blobOf(file) }),
  )
  if (!changed) return
  const name = changed.relative
  throw new TarnRpcError(t('“{name}” has changed since you viewed it. Review it and try again.', { name }))
}

/** What was committed differs from nothing any more. */
async function isCommitted(computer: Computer, cwd: string, paths: readonly string[]): Promise<boolean> {
  const status = await statusOf(computer, cwd).catch(() => null)
  return status !== null && !status.workingTree.files.some(({ path }) => paths.includes(path))
}

/** Git refuses a request whole that names a file which is neither in the folder nor among what is staged. */
async function unstagedPaths(computer: Computer, cwd: string): Promise<string[]> {
  const [{ workingTree }, changed, unstaged] = await Promise.all([
    statusOf(computer, cwd),
    changedFiles(computer, cwd, 'workingTree'),
    changedFiles(computer, cwd, 'unstaged'),
  ])
  const added = withStatusOnly(changed, workingTree.files).filter(({ status }) => status === 'untracked')
  return [...new Set([...unstaged, ...added].map(({ relative }) => relative))]
}

async function stagedPaths(computer: Computer, cwd: string): Promise<string[]> {
  return (await changedFiles(computer, cwd, 'staged')).map(({ relative }) => relative)
}

const WRITERS = new Set(['codex', 'claudeAgent', 'cursor', 'opencode'])

/** Who writes messages: the model of the project's last chat. Without one the computer chooses. */
function textModel({ live, choices }: Computer, projectId: string) {
  const selection =
    choices.latestThread(projectId)?.modelSelection ?? live.projects.get(projectId)?.defaultModelSelection
  if (!selection || !WRITERS.has(selection.provider)) return {}
  const { provider, instanceId, model } = selection
  return {
    textGenerationModel: model,
    textGenerationModelSelection: { provider, ...(instanceId && { instanceId }), model },
  }
}
