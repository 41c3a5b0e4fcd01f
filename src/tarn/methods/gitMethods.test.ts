/*
 * Runs the git methods through the adapter of a scripted computer, and checks both what they
 * return and which requests reach the computer. Before each test a new computer gets one project,
 * a list of branches and empty replies for simple git commands. A test then replaces the replies
 * it cares about, since a later `respond` for a tag takes the place of the earlier one. Commits,
 * pushes and pull requests run as streams that a test feeds, ends or leaves silent, and waiting is
 * played through with the computer's clock.
 */
import { beforeEach, describe, expect, test } from 'vitest'
import { parseUnifiedPatch } from '../files/unifiedPatch'
import { unreachableError } from '../link/requestErrors'
import { settle } from '../testing/manualClock'
import { sampleProject } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { recordOrEmpty } from '../tools/payloadValues'
import { gitModule } from './gitMethods'

const ROOT = '/home/me/shop'
let computer: ScriptedComputer

/**
 * Asks about project `p` unless `params` names another. Requests with the same `id` belong to one
 * action, which is started only once.
 */
const callMethod = (name: string, params: object = {}, id?: string) =>
  computer.adapter.request(name, { projectId: 'p', ...params }, id)
/**
 * What the user saw before choosing an action. It agrees with a status of just `{ branch: 'sale'
 * }`; a test with another status must change this too, or the action is refused.
 */
const seen = { branch: 'sale', upstream: false, ahead: 0, behind: 0 }
/**
 * `fields` comes last, so a test can replace any of the defaults, including `seen`.
 */
const runAction = (action: string, fields: object = {}, id?: string) =>
  callMethod(
    'project.gitAction',
    { action, seen, files: parseUnifiedPatch(patchOf('in')), paths: ['in'], ...fields },
    id,
  )
const requestsOf = (tag: string) => computer.link.requests.filter(each => each.tag === tag)
/**
 * Holds only streams that are still open, so a length of 0 means that an action was never started
 * or is already over.
 */
const runningActions = () => computer.link.openStreams('git.runStackedAction')
/**
 * Joins one small diff for each name, so `patchOf('both', 'in')` is a patch of two files that each
 * gain the line `x`.
 */
const patchOf = (...names: string[]) =>
  names
    .map(name => `diff --git a/${name} b/${name}\n--- a/${name}\n+++ b/${name}\n@@ -1 +1 @@\n+x\n`)
    .join('')

beforeEach(() => {
  computer = new ScriptedComputer([gitModule])
  computer.setLists([sampleProject({ id: 'p', workspaceRoot: ROOT })])
  // Deliberately unsorted. `sale` lies in the project's own folder and `zoo` in another, while the
  // remote branch and the null entry have to be dropped.
  computer.link.respond('git.listBranches', () => ({
    branches: [
      { name: 'zoo', isRemote: false, isDefault: false, worktreePath: '/copies/zoo' },
      { name: 'main', isRemote: false, isDefault: true },
      { name: 'sale', isRemote: false, isDefault: false, current: true, worktreePath: ROOT },
      { name: 'origin/sale', isRemote: true },
      null,
    ],
    hasOriginRemote: true,
  }))
  for (const tag of ['git.stageFiles', 'git.unstageFiles', 'git.checkout', 'git.createBranch', 'git.pull']) {
    computer.link.respond(tag, () => null)
  }
})

test("lists the current branch first, then the default branch, and finds worktrees outside of the project's folder", async () => {
  const { branches } = (await callMethod('project.branches')) as { branches: { name: string }[] }
  // `sale` is current and `main` is the default, so both come before `zoo`.
  expect(branches.map(({ name }) => name)).toEqual(['sale', 'main', 'zoo'])
  // `main` has no worktree path and `sale` has the project's own folder, so neither counts.
  expect(await callMethod('project.worktrees')).toEqual({
    worktrees: [{ name: 'zoo', path: '/copies/zoo' }],
  })
})

test('the lists show the branch that a page has just read, and are notified when it changes', async () => {
  // The response reads this variable at each request, so assigning it switches the branch on the
  // computer.
  let branch = 'sale'
  computer.link.respond('git.status', () => ({ branch }))
  const listedBranch = async () => {
    const { projects } = (await computer.adapter.request('workspace.list', {})) as {
      projects: { branch: string }[]
    }
    return projects[0]?.branch
  }
  // The branch needn't be in the first response, so that one is ignored and the next is checked
  // once pending work has settled.
  await listedBranch()
  await settle()
  expect(await listedBranch()).toBe('sale')
  let notifications = 0
  computer.adapter.listListeners.add(() => notifications++)
  // This reads `sale`, which the lists already show, so it must not notify. The one notification
  // comes from `storm`.
  await callMethod('project.git')
  branch = 'storm'
  await callMethod('project.git')
  expect([await listedBranch(), notifications]).toEqual(['storm', 1])
  // A worktree outside of the project's folder has its own branch.
  branch = 'zoo'
  await callMethod('project.git', { worktreePath: '/copies/zoo' })
  expect(await listedBranch()).toBe('storm')
  // The lists request the branch again. Their response is late, and the user has switched branches in the meantime.
  await computer.clock.advance(120_001)
  // Gets its real value when the status request arrives. Until it is called, that request stays
  // open.
  let respondLate = (_: object) => {}
  computer.link.respond('git.status', () => new Promise<object>(resolve => (respondLate = resolve)))
  await listedBranch()
  await settle()
  // Applies to later requests only; the open one still waits for `respondLate`.
  computer.link.respond('git.status', () => ({ branch: 'lamp' }))
  await callMethod('project.git')
  // `storm` answers a request made before the page read `lamp`, so it must not replace the newer
  // branch.
  respondLate({ branch: 'storm' })
  await settle()
  expect(await listedBranch()).toBe('lamp')
})

test('reports whether a changed file is staged, completely or in part', async () => {
  const patches: Record<string, string> = {
    workingTree: patchOf('both', 'in', 'out'),
    staged: patchOf('both', 'in'),
    unstaged: patchOf('both', 'out'),
  }
  // `new` is in the status but in none of the patches, so it has to be added from here and counts
  // as unstaged.
  computer.link.respond('git.status', () => ({
    branch: 'sale',
    workingTree: { files: [{ path: 'new', insertions: 2, deletions: 0 }] },
  }))
  // Chooses the patch by the requested scope, so the three reads get different files.
  computer.link.respond('git.readWorkingTreeDiff', payload => ({
    patch: patches[String(recordOrEmpty(payload).scope)],
  }))
  const readChanges = async () =>
    (await callMethod('project.changes')) as {
      branch: string
      files: { relative: string; staged: boolean; unstaged: boolean; lines: object }[]
    }
  const { branch, files } = await readChanges()
  expect(branch).toBe('sale')
  expect(files.map(({ relative, staged, unstaged }) => [relative, staged, unstaged])).toEqual([
    ['both', true, true],
    ['in', true, false],
    ['out', false, true],
    ['new', false, true],
  ])
  // Pages request the changes again and again, so a long diff isn't parsed again if it is unchanged.
  expect((await readChanges()).files[0]?.lines).toBe(files[0]?.lines)
})

// Each row gives the case, the worktree path, whether the folder can still be listed, and the
// expected message.
test.each([
  [
    'the worktree was removed',
    '/copies/zoo',
    false,
    'This copy of the project is no longer on your computer.',
  ],
  ['the folder was moved', '', false, 'This project is no longer on your computer.'],
  ['git is not installed', '', true, "Git is not installed on this computer, so changes can't be viewed."],
])(
  'reading changes and committing fail with a clear message if %s',
  async (_, worktreePath, isThere, errorText) => {
    const refuse = (why: string) => () => {
      throw new Error(why)
    }
    // Git fails alike in all three cases, because starting a program in a missing folder also
    // gives ENOENT. Only listing the folder tells them apart.
    for (const tag of ['git.status', 'git.readWorkingTreeDiff'])
      computer.link.respond(tag, refuse('spawn git ENOENT'))
    computer.link.respond('projects.listDirectories', isThere ? () => ({ entries: [] }) : refuse('ENOENT'))
    await expect(callMethod('project.changes', { worktreePath })).rejects.toThrow(errorText)
    await expect(runAction('commit', { worktreePath, message: '' })).rejects.toThrow(errorText)
  },
)

test('returns the branch status even if the list of branches fails, and ignores a merged pull request', async () => {
  const status = { branch: 'sale', aheadCount: 2, pr: { number: 7, url: 'u', state: 'merged' } }
  computer.link.respond('git.status', () => status)
  // The commit's id is read from a file, so this content must come back as `commit`.
  computer.link.respond('projects.readFile', () => ({ contents: 'c0ffee' }))
  const summary = { branch: 'sale', commit: 'c0ffee', files: 0, upstream: false, ahead: 2, behind: 0 }
  // `aheadOfDefault` is 1 although `aheadCount` is 2: the latter is returned separately, as
  // `ahead`.
  const branches = { remote: true, defaultBranch: 'main', aheadOfDefault: 1 }
  expect(await callMethod('project.git')).toEqual({ ...summary, branches, pr: null })
  computer.link.respond('git.listBranches', () => {
    throw new Error('busy')
  })
  // The branch list is reused for a while, so time must pass before the method asks again and
  // meets the error.
  await computer.clock.advance(30_000)
  expect(await callMethod('project.git')).toMatchObject({ ...summary, branches: { unreadBecause: 'busy' } })
})

describe('actions', () => {
  beforeEach(() => computer.link.respond('git.status', () => ({ branch: 'sale' })))

  const endStream = () => computer.link.endStream('git.runStackedAction')
  const endCommit = (event: object) => computer.link.push('git.runStackedAction', event)
  // Each row gives how the commit ends, a text that both results must contain, and what brings it
  // about. After a clear failure staging goes ahead; in the other two cases the commit may still
  // be running, so staging fails.
  test.each([
    ['refused by a hook', 'staged', () => endCommit({ kind: 'action_failed', message: 'hook said no' })],
    [
      'interrupted by a lost connection, so its hooks may still be running',
      'The connection was lost',
      endStream,
    ],
    ['never confirmed', 'A commit is still running', () => computer.clock.advance(30_000)],
  ])('staging waits for a running commit. If the commit is %s: "%s"', async (_, outcome, happen) => {
    // Names just the file that `runAction` gives as seen, because a commit with other staged files
    // is refused.
    computer.link.respond('git.readWorkingTreeDiff', () => ({ patch: patchOf('in') }))
    const files = [{ path: 'in', insertions: 1, deletions: 0 }]
    computer.link.respond('git.status', () => ({ branch: 'sale', workingTree: { files } }))
    // Repeats the request under the same id while it is pending, and turns a failure into its
    // message, so that both results can be collected below.
    const stage = async (id: string): Promise<string> => {
      const response = await runAction('stage', {}, id).catch(failure => failure)
      if (recordOrEmpty(response).pending) return stage(id)
      return response instanceof Error ? response.message : 'staged'
    }
    // Not awaited, because the commit ends only through `happen`. The empty `catch` prevents an
    // unhandled rejection when it fails.
    runAction('commit', { message: 'Sell lamps' }).catch(() => {})
    const staging = [stage('one'), stage('two')]
    // Can be awaited while the commit runs, because it concerns another folder.
    await runAction('stage', { worktreePath: '/copies/zoo' })
    await settle()
    // Only the worktree's request has been sent; `one` and `two` are still waiting.
    expect(requestsOf('git.stageFiles')).toMatchObject([{ payload: { cwd: '/copies/zoo' } }])
    await happen()
    for (const result of await Promise.all(staging)) expect(result).toContain(outcome)
    // Three are the worktree's request and the two that waited. One means that the waiting ones
    // were never sent.
    expect(requestsOf('git.stageFiles')).toHaveLength(outcome === 'staged' ? 3 : 1)
  })

  test('pushing, creating a pull request and writing a message needn’t wait for a running commit', async () => {
    computer.link.respond('git.readWorkingTreeDiff', () => ({ patch: patchOf('in') }))
    computer.link.respond('git.summarizeDiff', () => ({ summary: 'Sell lamps' }))
    // No event ends these streams, so awaiting them here would block the test.
    for (const action of ['commit', 'sync', 'pr']) void runAction(action, { message: 'Sell lamps' })
    expect(await runAction('generate')).toEqual({ message: 'Sell lamps' })
    await settle()
    // Sorted, because the order in which they start doesn't matter. `sync` appears as `push`, and
    // `pr` as `create_pr`.
    expect(
      runningActions()
        .map(({ payload }) => recordOrEmpty(payload).action)
        .sort(),
    ).toEqual(['commit', 'create_pr', 'push'])
  })

  test.each([
    ['ready', { provider: 'codex', instanceId: 'codex_work', model: 'gpt' }],
    ['needsLogin', undefined],
  ])("the project's model writes the commit message if its account is %s", async (state, expected) => {
    const defaultModelSelection = { provider: 'codex', instanceId: 'codex_work', model: 'gpt' }
    computer.setLists([sampleProject({ id: 'p', workspaceRoot: ROOT, defaultModelSelection })])
    // The account `codex` is ready in both cases, so what counts must be the state of
    // `codex_work`, the one that the project names.
    computer.adapter.live.setProviderStatuses([
      { provider: 'codex', instanceId: 'codex', readiness: { state: 'ready' } },
      { provider: 'codex', instanceId: 'codex_work', readiness: { state } },
    ])
    computer.link.respond('git.summarizeDiff', () => ({ summary: 'Sell lamps' }))
    await runAction('generate')
    const [request] = requestsOf('git.summarizeDiff')
    // Undefined means that the request names no model, not that it names the other account.
    expect(recordOrEmpty(request?.payload).textGenerationModelSelection).toEqual(expected)
  })

  test('a slow commit is made only once, and repeated requests with its id return its result', async () => {
    computer.link.respond('git.readWorkingTreeDiff', () => ({ patch: patchOf('in') }))
    const first = runAction('commit', { message: ' Sell lamps\n' }, 'one')
    // The commit outlasts the wait for a response, so the request returns `pending` while the
    // stream stays open.
    await computer.clock.advance(20_000)
    expect(await first).toEqual({ pending: true })
    expect(runningActions().map(({ payload }) => payload)).toEqual([
      { actionId: 'one', cwd: ROOT, filePaths: ['in'], commitMessage: 'Sell lamps', action: 'commit' },
    ])
    // The new message has no effect, because this id already has its commit.
    const second = runAction('commit', { message: 'other' }, 'one')
    await computer.clock.advance(0)
    const result = { commit: { subject: 'Sell lamps' } }
    // `progress` must not settle the action; the result comes with `action_finished`.
    computer.link.push('git.runStackedAction', { kind: 'progress' }, { kind: 'action_finished', result })
    expect(await second).toEqual({ message: 'Sell lamps' })
    // The result is kept after the commit has ended, so even now the id doesn't start another.
    expect(await runAction('commit', { message: '' }, 'one')).toEqual({ message: 'Sell lamps' })
    await computer.clock.advance(60_000)
    // Neither a stream nor a timer may outlive the action.
    expect([runningActions().length, computer.clock.pendingTimers]).toEqual([0, 0])
  })

  test.each([
    [
      'git refuses',
      () => computer.link.push('git.runStackedAction', { kind: 'action_failed', message: 'hook said no' }),
      'hook said no',
    ],
    [
      'the computer ends the stream',
      () => computer.link.endStream('git.runStackedAction'),
      'Tarn stopped before',
    ],
    ['the computer never responds', () => computer.clock.advance(300_000), 'took too long'],
  ])('a push fails when %s', async (_, happen, errorText) => {
    computer.link.respond('git.status', () => ({ branch: 'sale', hasUpstream: false }))
    // Starts the push. Its failure is checked through the second request, which has the same id.
    runAction('sync', {}, 'push').catch(() => {})
    await computer.clock.advance(0)
    await happen()
    await expect(runAction('sync', {}, 'push')).rejects.toThrow(errorText)
  })

  // The numbers are the expected pulls and pushes. With an upstream, being behind leads to a pull
  // and being ahead to a push. Without one the branch is pushed and not pulled, even with a
  // `behindCount` of 2.
  test.each<[{ hasUpstream: boolean; aheadCount?: number; behindCount?: number }, number, number]>([
    [{ hasUpstream: true, aheadCount: 1, behindCount: 2 }, 1, 1],
    [{ hasUpstream: true, behindCount: 2 }, 1, 0],
    [{ hasUpstream: false, behindCount: 2 }, 0, 1],
    [{ hasUpstream: true }, 0, 0],
  ])('syncing a branch with %j pulls and pushes only if necessary', async (status, pulls, pushes) => {
    computer.link.respond('git.status', () => ({ branch: 'sale', ...status }))
    // What the user saw must equal the status, or syncing would be refused.
    const { hasUpstream: upstream, aheadCount: ahead = 0, behindCount: behind = 0 } = status
    const done = runAction('sync', { seen: { ...seen, upstream, ahead, behind } })
    await computer.clock.advance(0)
    expect([requestsOf('git.pull').length, runningActions().length]).toEqual([pulls, pushes])
    // Ends the push in the rows that have one; the others need no event to finish.
    computer.link.push('git.runStackedAction', { kind: 'action_finished', result: {} })
    expect(await done).toEqual({})
  })

  // The user saw `sale`, one commit ahead and none behind. Every status but the last departs from
  // that; in the last row it is the staged `.env` that the user hasn't seen.
  test.each([
    [
      'a push after an agent switched branches',
      'sync',
      { branch: 'main', aheadCount: 1 },
      'This has changed',
    ],
    [
      'a push after an agent made another commit',
      'sync',
      { branch: 'sale', aheadCount: 2 },
      'This has changed',
    ],
    [
      'a push that would have to pull first',
      'sync',
      { branch: 'sale', aheadCount: 1, behindCount: 1 },
      'This has changed',
    ],
    ['a checkout after an agent switched branches', 'checkout', { branch: 'main' }, 'This has changed'],
    [
      'a pull request after an agent switched branches',
      'pr',
      { branch: 'main', aheadCount: 1 },
      'This has changed',
    ],
    [
      "a commit with a file that the user hasn't seen",
      'commit',
      { branch: 'sale', aheadCount: 1 },
      'The staged files',
    ],
  ])('%s is refused', async (_, action, status, errorText) => {
    computer.link.respond('git.status', () => status)
    computer.link.respond('git.readWorkingTreeDiff', () => ({ patch: patchOf('in', '.env') }))
    const fields = { seen: { ...seen, ahead: 1 }, message: 'Sell lamps', branch: 'lamps' }
    await expect(runAction(action, fields)).rejects.toThrow(errorText)
    // The refusal must come before anything is changed: no pull, no checkout and no stream.
    expect([requestsOf('git.pull'), requestsOf('git.checkout'), runningActions()]).toEqual([[], [], []])
  })

  test("doesn't push if an agent commits during the pull", async () => {
    let status = { branch: 'sale', hasUpstream: true, aheadCount: 1, behindCount: 2 }
    computer.link.respond('git.status', () => status)
    computer.link.respond('git.pull', () => {
      // The pull takes in both remote commits, so `behindCount` drops to 0. A merge commit could
      // raise `aheadCount` from 1 to 2, but not to 3.
      status = { ...status, aheadCount: 3, behindCount: 0 }
    })
    const seenStatus = { ...seen, upstream: true, ahead: 1, behind: 2 }
    await expect(runAction('sync', { seen: seenStatus })).rejects.toThrow('This has changed')
    // The pull was allowed and remains done. The status is compared again before the push, which
    // is then held back.
    expect([requestsOf('git.pull').length, runningActions().length]).toEqual([1, 0])
  })

  test('refuses to create a branch if the current branch has changed, even without a remote', async () => {
    // With an empty list, only the status can reveal that the branch is no longer `sale`.
    computer.link.respond('git.listBranches', () => ({ branches: [], hasOriginRemote: false }))
    computer.link.respond('git.status', () => ({ branch: 'storm' }))
    await expect(runAction('createBranch', { branch: 'lamps' })).rejects.toThrow('This has changed')
    expect(requestsOf('git.createBranch')).toEqual([])
  })

  test('a new branch is published if there is a remote, and checked out at once', async () => {
    // Spaces alone are no name, and those around ` lamps ` are removed.
    await expect(runAction('createBranch', { branch: '  ' })).rejects.toThrow('Branch name is required.')
    await runAction('createBranch', { branch: ' lamps ' })
    // `publish` is true because the branch list reports an origin remote.
    expect(requestsOf('git.createBranch')).toMatchObject([
      { payload: { cwd: ROOT, branch: 'lamps', publish: true } },
    ])
    expect(requestsOf('git.checkout')).toMatchObject([{ payload: { branch: 'lamps' } }])
    await callMethod('project.git')
    // The list read while creating the branch lacks the new one, so `project.git` must request it
    // again.
    expect(requestsOf('git.listBranches')).toHaveLength(2)

    // Here creating succeeds and only the checkout fails, so the message has to say that the
    // branch exists. A plain checkout leaves nothing half done and passes on the error itself.
    computer.link.respond('git.checkout', () => Promise.reject(unreachableError()))
    await expect(runAction('createBranch', { branch: 'wicks' })).rejects.toThrow('The branch was created')
    await expect(runAction('checkout', { branch: 'wicks' })).rejects.toThrow(unreachableError().message)
  })

  test('without staged files, committing fails and unstaging does nothing', async () => {
    // An empty patch means that no file is staged.
    computer.link.respond('git.readWorkingTreeDiff', () => ({ patch: '' }))
    await expect(runAction('commit', { message: 'x' })).rejects.toThrow('Nothing is staged')
    expect(await runAction('unstageAll')).toEqual({})
    expect(requestsOf('git.unstageFiles')).toHaveLength(0)
  })
})
