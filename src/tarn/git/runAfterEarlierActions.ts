// Runs the git actions of a folder one after another. Otherwise, a commit whose hooks take some seconds would include
// files that are staged in the meantime, or end up on a branch that is checked out in the meantime.
import type { ComputerClient } from '../adapter/computerClient'
import { ActionNotPerformedError, deliveryStatus } from '../link/requestErrors'
import { MAX_SEND_DELAY_MS } from '../link/requestTagKinds'
import { isSameChange } from './changedFiles'
import type { GitAction, GitActionResult } from './gitActions'

interface PendingAction {
  action: GitAction
  done: Promise<GitActionResult>
  /** The commit that the action waits for. */
  earlierCommit: Promise<GitActionResult> | undefined
}

/** The latest unfinished action of each folder that changes the staged files or the branch. */
const pendingActions = new WeakMap<ComputerClient, Map<string, PendingAction>>()

/** `folder` identifies the working folder. */
export function runAfterEarlierActions(
  computer: ComputerClient,
  folder: string,
  action: GitAction,
  run: () => Promise<GitActionResult>,
): Promise<GitActionResult> {
  const pendingByFolder = pendingActions.get(computer) ?? new Map<string, PendingAction>()
  pendingActions.set(computer, pendingByFolder)
  const previous = pendingByFolder.get(folder)
  // The user may have left the page during a commit, returned and pressed "Commit" again.
  if (previous && isSameCommit(previous.action, action)) return previous.done

  const { clock } = computer.phone
  const requestedAt = clock.now()
  const isUninterrupted = computer.live.sync.createConnectionContinuityCheck()
  const earlierCommit = previous?.action.action === 'commit' ? previous.done : previous?.earlierCommit
  const runUnlessConnectionWasLost = async () => {
    // If the outcome of the commit is unknown, its hooks may still be running.
    const mayCommitStillRun = await earlierCommit?.then(
      () => false,
      failure => deliveryStatus(failure) === 'unsure',
    )
    // After a lost connection, the user may have stopped waiting. Staging files late does no harm.
    const isTooLate = clock.now() - requestedAt > MAX_SEND_DELAY_MS && !isUninterrupted()
    if (mayCommitStillRun || (isTooLate && !/^(un)?stage/.test(action.action)))
      throw new ActionNotPerformedError()
    return run()
  }
  const done = previous ? previous.done.then(runUnlessConnectionWasLost, runUnlessConnectionWasLost) : run()
  if (!changesFilesOrBranch(action)) return done

  const pending = { action, done, earlierCommit }
  pendingByFolder.set(folder, pending)
  const remove = () => {
    if (pendingByFolder.get(folder) === pending) pendingByFolder.delete(folder)
  }
  done.then(remove, remove)
  return done
}

/** Other actions may take minutes, and needn't delay later ones. */
function changesFilesOrBranch(action: GitAction): boolean {
  if (action.action === 'sync') return action.seen.upstream && action.seen.behind > 0
  return action.action !== 'generate' && action.action !== 'pr'
}

function isSameCommit(pending: GitAction, requested: GitAction): boolean {
  if (pending.action !== 'commit' || requested.action !== 'commit') return false
  const pendingFiles = new Map(pending.files.map(file => [file.relative, file]))
  return (
    pending.message === requested.message &&
    pending.seen.branch === requested.seen.branch &&
    pendingFiles.size === requested.files.length &&
    requested.files.every(file => {
      const pendingFile = pendingFiles.get(file.relative)
      return pendingFile !== undefined && isSameChange(pendingFile, file)
    })
  )
}
