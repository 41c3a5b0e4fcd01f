// Runs a git action after the commit that is running in the same folder. Otherwise, a commit whose hooks take some
// seconds would include files that are staged in the meantime, or end up on a branch that is created in the meantime.
import { t } from '@/i18n'
import type { ComputerClient } from '../adapter/computerClient'
import { withTimeout } from '../clock'
import { ActionNotPerformedError, deliveryStatus, TarnRpcError } from '../link/requestErrors'
import type { GitAction, GitActionResult } from './gitActions'

/** If a commit takes longer, other actions fail instead of waiting for it. */
const MAX_WAIT_MS = 30_000

interface RunningCommit {
  message: string
  result: Promise<GitActionResult>
  /** Resolves when the next action can run. Rejects if the commit takes too long or may still be running. */
  finished: Promise<void>
}

const runningCommits = new WeakMap<ComputerClient, Map<string, RunningCommit>>()

export async function runAfterCommit(
  computer: ComputerClient,
  cwd: string,
  action: GitAction,
  run: () => Promise<GitActionResult>,
): Promise<GitActionResult> {
  const commits = runningCommits.get(computer) ?? new Map<string, RunningCommit>()
  runningCommits.set(computer, commits)
  const running = commits.get(cwd)
  if (running && changesFilesOrBranch(action)) {
    // The user may have left the page during the commit, returned and pressed "Commit" again.
    if (action.action === 'commit' && action.message === running.message) return running.result
    await running.finished
  }
  if (action.action !== 'commit') return run()

  const result = run()
  const settled = result.then(
    () => {},
    failure => {
      // The connection was lost, so the commit's hooks may still be running.
      if (deliveryStatus(failure) === 'unsure') throw new ActionNotPerformedError()
    },
  )
  const finished = withTimeout(computer.phone.clock, MAX_WAIT_MS, settled, commitRunningError)
  finished.catch(() => {})
  const commit = { message: action.message, result, finished }
  commits.set(cwd, commit)
  return result.finally(() => commits.get(cwd) === commit && commits.delete(cwd))
}

const commitRunningError = () =>
  new TarnRpcError(t('A commit is still running on your computer. Try again when it has finished.'))

function changesFilesOrBranch(action: GitAction): boolean {
  if (action.action === 'sync') return action.seen.upstream && action.seen.behind > 0
  return action.action !== 'generate' && action.action !== 'pr'
}
