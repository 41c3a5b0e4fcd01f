// What the phone can have git do on the computer.
import { type TextKey, t } from '@/i18n'
import { branchesOf, forgetBranches } from '../adapter/branchLists'
import type { Computer } from '../adapter/computer'
import { parseUnifiedPatch } from '../files/unifiedPatch'
import { TarnRpcError } from '../link/failures'
import { listOf, rawTextOf, recordOf, textOf } from '../tools/payload'
import { commitMessageFromSummary } from '../words/git'
import type { GitOperation } from '../words/gitFailures'
import { gitFailure } from './gitFailure'
import { runStackedAction } from './stackedAction'

export type GitAction =
  | { action: 'stage' | 'unstage'; paths: readonly string[] }
  | { action: 'stageAll' | 'unstageAll' | 'generate' | 'sync' | 'pr' }
  | { action: 'commit'; message: string }
  | { action: 'checkout' | 'createBranch'; branch: string }

export interface GitActionResult {
  /** The proposed message, or the subject of the commit that was made. */
  message?: string
  /** Of the pull request. */
  url?: string
}

/** Where an action works, and the id that names it to the computer. */
export interface GitPlace {
  cwd: string
  projectId: string
  actionId: string
}

const SUMMARY_MS = 180_000
const LONG_MS = 300_000

const refused = (text: TextKey) => new TarnRpcError(t(text))

export async function runGitAction(
  computer: Computer,
  { cwd, projectId, actionId }: GitPlace,
  request: GitAction,
): Promise<GitActionResult> {
  const { link } = computer
  const stacked = { actionId, cwd }
  const git = (tag: string, operation: GitOperation, fields: object = {}) =>
    link.request(tag, { cwd, ...fields }, LONG_MS).catch(failure => {
      throw gitFailure(failure, operation)
    })

  switch (request.action) {
    case 'stage':
    case 'unstage':
      await link.request(`git.${request.action}Files`, { cwd, paths: request.paths })
      return {}
    case 'stageAll': {
      const paths = (await statusOf(computer, cwd)).files
      if (paths.length > 0) await link.request('git.stageFiles', { cwd, paths })
      return {}
    }
    case 'unstageAll': {
      const paths = await stagedPaths(computer, cwd)
      if (paths.length > 0) await link.request('git.unstageFiles', { cwd, paths })
      return {}
    }
    case 'generate': {
      const question = { cwd, scope: 'staged', ...textModel(computer, projectId) }
      const { summary } = recordOf(await link.request('git.summarizeDiff', question, SUMMARY_MS))
      const text = textOf(summary) ?? ''
      return { message: commitMessageFromSummary(text) || text.trim() }
    }
    case 'commit': {
      const filePaths = await stagedPaths(computer, cwd)
      if (filePaths.length === 0) throw refused('Nothing is staged to commit.')
      const commitMessage = request.message.trim()
      const { commit } = await runStackedAction(computer, 'commit', {
        ...stacked,
        filePaths,
        ...(commitMessage && { commitMessage }),
        ...textModel(computer, projectId),
      })
      return { message: textOf(recordOf(commit).subject) ?? '' }
    }
    case 'sync': {
      const { hasUpstream, ahead, behind } = await statusOf(computer, cwd)
      if (hasUpstream && behind > 0) await git('git.pull', 'pull')
      if (!hasUpstream || ahead > 0) {
        await runStackedAction(computer, 'push', { ...stacked, allowDirtyWorkingTree: true })
      }
      return {}
    }
    case 'pr': {
      const { pr } = await runStackedAction(computer, 'create_pr', {
        ...stacked,
        allowDirtyWorkingTree: true,
        ...textModel(computer, projectId),
      })
      const url = textOf(recordOf(pr).url)
      return url ? { url } : {}
    }
    case 'checkout':
    case 'createBranch': {
      const branch = request.branch.trim()
      if (!branch) throw refused('Branch name is required.')
      if (request.action === 'createBranch') {
        const hasRemote = await branchesOf(computer, cwd).then(
          list => list.hasOriginRemote,
          () => false,
        )
        await git('git.createBranch', 'checkout', { branch, ...(hasRemote && { publish: true }) })
      }
      await git('git.checkout', 'checkout', { branch })
      forgetBranches(computer)
      return {}
    }
  }
}

async function statusOf({ link }: Computer, cwd: string) {
  const status = recordOf(await link.request('git.status', { cwd }))
  const files = listOf(recordOf(status.workingTree).files).flatMap(
    file => rawTextOf(recordOf(file).path) ?? [],
  )
  return {
    files,
    hasUpstream: status.hasUpstream === true,
    ahead: Number(status.aheadCount) || 0,
    behind: Number(status.behindCount) || 0,
  }
}

async function stagedPaths({ link }: Computer, cwd: string): Promise<string[]> {
  const { patch } = recordOf(await link.request('git.readWorkingTreeDiff', { cwd, scope: 'staged' }))
  return parseUnifiedPatch(rawTextOf(patch) ?? '').map(({ relative }) => relative)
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
