// @vitest-environment happy-dom
import { act, type PropsWithChildren, useLayoutEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { highlightDiff } from '@/features/code/highlightDiff'
import { fieldDraft } from '@/features/sessions/fieldDrafts'
import { currentBrowserWindow } from '@/platform/currentBrowserWindow'
import { type ChangedFile, type DiffLine, parseUnifiedPatch } from '@/tarn/files/unifiedPatch'
import type { GitActionResult } from '@/tarn/git/gitActions'
import { RequestOutcomeUnknownError, unreachableError } from '@/tarn/link/requestErrors'
import type { GitStatusSummary, WorkingTreeFile } from '@/tarn/methods/gitMethods'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { BranchSheet } from './BranchSheet'
import { CommitSheet } from './CommitSheet'
import { canCreatePullRequest, gitSyncLabel } from './GitRemoteActions'
import { remoteStatusText } from './gitBranchTexts'
import { nextGitStep } from './nextGitStep'
import { useGitCommitForm } from './useGitCommitForm'
import { type HighlightedDiffLine, useHighlightedDiff } from './useHighlightedDiff'
import type { RunGitAction } from './useProjectGit'
import { isFullyStaged, type UseGitStagingResult, useStaging } from './useStaging'

// Tests staging, committing, switching branches and highlighting with React running in a simulated
// DOM. Small probe components call a hook and put its result into a module variable, which the
// tests read and act through. Git is replaced by a function that records each action in `gitRuns`
// and leaves its promise open until the test settles it, so the state between request and answer
// can be examined. Most tests share one root, which is emptied after each of them. Drafts of
// commit messages outlive that root, so tests that write one clear it again.
vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
// Vitest moves this call above the imports, so the sheets already get the plain version. It puts
// the title first in the text, without any of the real sheet's behavior.
vi.mock('@/ui/sheets/ScrollableSheet', () => ({
  ScrollableSheet: ({ title, children }: PropsWithChildren<{ title: string }>) => [title, children],
}))
/**
 * Read only when `useRemote` is called. If the mock's outer function read it, that could happen
 * before this line has run, because the mock is moved above it.
 */
let areBranchesLoading = false
vi.mock('@/features/connection/useRemote', () => ({
  useRemote: () => ({
    data: { branches: [{ name: 'quiet' }] },
    loading: areBranchesLoading,
    refresh: async () => {},
  }),
}))

/**
 * By default a file is either staged or unstaged: file('a') is unstaged and file('a', true) is
 * staged. Only file('a', true, true) has changes of both kinds.
 */
const file = (relative: string, staged = false, unstaged = !staged): WorkingTreeFile => ({
  relative,
  staged,
  unstaged,
  status: 'modified',
  additions: 1,
  deletions: 0,
  lines: [],
  stagedVersion: null,
})

/**
 * Requests in the order in which they were made, each with the functions that settle its promise.
 */
const gitRuns: {
  action: object
  done: (result?: GitActionResult) => void
  fail: (failure: Error) => void
}[] = []
/**
 * The function given to a promise runs at once, so an action is in the list as soon as `run` has
 * been called.
 */
const run: RunGitAction = action =>
  new Promise((resolve, reject) =>
    gitRuns.push({ action, done: (result = {}) => resolve(result), fail: reject }),
  )
const reload = vi.fn(async () => {})
let staging: UseGitStagingResult
/**
 * Every render replaces `staging`, so tests have to read it again after each step instead of
 * keeping an old result.
 */
function StagingProbe({ files, isStale = false }: { files: readonly WorkingTreeFile[]; isStale?: boolean }) {
  staging = useStaging(files, isStale, run, reload)
  return null
}
const root = createRoot(document.createElement('div'))
const renderFiles = (files: readonly WorkingTreeFile[]) =>
  act(async () => root.render(<StagingProbe files={files} />))
/**
 * Reads the files as the hook returns them, including presses that git hasn't confirmed yet, and
 * not the list that was passed in.
 */
const stagedPaths = () => staging.files.filter(isFullyStaged).map(({ relative }) => relative)
const pressFile = (relative: string) =>
  act(async () => {
    // Looks the file up in the latest result, so a second press sees the effect of the first one
    // and asks for the opposite.
    const pressed = staging.files.find(each => each.relative === relative)
    if (pressed) staging.stage(pressed, !isFullyStaged(pressed))
  })

// Empties the same array that `run` writes to, so index 0 is the first request of the current
// test.
beforeEach(() => {
  gitRuns.length = 0
})
// Dialogs live outside the React root, so unmounting doesn't remove them. An error from one test
// would otherwise still be open in the next.
afterEach(async () => {
  clearDialogs()
  await act(async () => root.render(null))
})

test('pressing a file shows it as staged immediately, and the last press wins even if the first request fails', async () => {
  await renderFiles([file('a', true, true), file('b')])
  // The file 'a' is staged but has unstaged changes too, so it doesn't count as fully staged and
  // the first press stages it.
  expect(stagedPaths()).toEqual([])
  await pressFile('a')
  expect([stagedPaths(), gitRuns[0]?.action]).toEqual([['a'], { action: 'stage', paths: ['a'] }])
  await pressFile('a')
  expect(stagedPaths()).toEqual([])
  // Git can't change the staged files twice at the same time.
  expect(gitRuns).toHaveLength(1)
  // The failure lets the waiting request start. That one carries the last press, so the file ends
  // up unstaged without the first request being repeated.
  await act(async () => gitRuns[0]?.fail(new Error('locked')))
  expect(gitRuns[1]?.action).toEqual({ action: 'unstage', paths: ['a'] })
  await act(async () => gitRuns[1]?.done())
  expect(stagedPaths()).toEqual([])
  expect(reload).toHaveBeenCalledTimes(2)
})

test('undoes the change if git fails, and otherwise keeps it until the next list arrives', async () => {
  await renderFiles([file('a'), file('b')])
  await pressFile('a')
  await pressFile('b')
  // Only the press on 'a' is taken back. The one on 'b' has its own request and stays visible.
  await act(async () => gitRuns[0]?.fail(new Error('locked')))
  expect([stagedPaths(), getActiveDialog()?.title]).toEqual([['b'], "Couldn't stage"])
  // This list arrives while the request for 'b' is still open, so it can't contain the result yet
  // and must not undo the press.
  await renderFiles([file('a'), file('b')])
  expect(stagedPaths()).toEqual(['b'])
  await act(async () => gitRuns[1]?.done())
  // Now the request is done, so a newer list counts, even though it still says that 'b' is
  // unstaged.
  await renderFiles([file('a'), file('b')])
  expect(stagedPaths()).toEqual([])
})

test('a commit waits until the files that the user has pressed are staged', async () => {
  await renderFiles([file('a'), file('b')])
  await pressFile('a')
  await pressFile('b')
  // Not awaited, because the action can't start before both files are staged, and that happens
  // only in the steps after this.
  void staging.runAfterStaging({ action: 'generate' })
  await act(async () => gitRuns[0]?.done())
  await act(async () => gitRuns[1]?.done())
  expect(gitRuns.map(({ action }) => action)).toEqual([
    { action: 'stage', paths: ['a'] },
    { action: 'stage', paths: ['b'] },
    { action: 'generate' },
  ])
})

test('shows a file as git reports it if someone undid the change at the computer before the list was reloaded', async () => {
  const files = [file('a')]
  await act(async () => root.render(<StagingProbe files={files} isStale />))
  await pressFile('a')
  await act(async () => gitRuns[0]?.done())
  // The list couldn't be reloaded, so the successful change still counts.
  expect(stagedPaths()).toEqual(['a'])
  // The same list now counts as current. After two more presses and their answers, what it says of
  // 'a' is shown, which is unstaged.
  await renderFiles(files)
  await pressFile('a')
  await pressFile('a')
  await act(async () => gitRuns[1]?.done())
  await act(async () => gitRuns[2]?.done())
  expect(stagedPaths()).toEqual([])
})

const branches = { defaultBranch: 'main', remote: true, aheadOfDefault: 1 }
/**
 * A published branch that is level with its upstream and one commit ahead of the default one, so a
 * pull request is possible. Each row of the table changes only what it names.
 */
const cleanStatus: GitStatusSummary = {
  branch: 'lamps',
  files: 0,
  upstream: true,
  ahead: 0,
  behind: 0,
  branches,
  pr: null,
}
/**
 * The test below compares with this very object, so rows have to use it and not a copy.
 */
const unavailable = { unreadBecause: 'busy' }

// The columns are the changed fields, the label of the suggested step, the label of the sync
// button, and whether a pull request can be created. An unpublished branch allows a pull request,
// yet publishing is suggested first. Being behind rules a pull request out, being ahead doesn't.
test.each<[Partial<GitStatusSummary>, string | undefined, string | null, boolean]>([
  [{}, 'Create PR', null, true],
  [{ branches: { ...branches, remote: false }, upstream: false }, undefined, null, false],
  [{ upstream: false }, 'Publish Branch', 'Publish Branch', true],
  [{ branch: '', upstream: false }, undefined, null, false],
  [{ ahead: 1 }, 'Sync', 'Push 1 commit', true],
  [{ behind: 2 }, 'Sync', 'Pull 2 commits', false],
  [{ ahead: 1, behind: 2 }, 'Sync', 'Sync ↓2 ↑1', false],
  [{ pr: { number: 7, url: '' } }, 'PR #7', null, false],
  [{ branch: 'main', branches: { ...branches, aheadOfDefault: 0 } }, undefined, null, false],
  [{ branches: unavailable, upstream: false }, undefined, null, false],
  [{ branches: unavailable, ahead: 1 }, 'Sync', 'Push 1 commit', false],
])('for a clean branch with %j, the suggested step is %s', (fields, step, sync, pullRequest) => {
  // The spread replaces whole fields, which is why rows that change one part of `branches` have to
  // repeat the others.
  const status = { ...cleanStatus, ...fields }
  expect(nextGitStep(0, 0, status)?.label).toBe(step)
  expect([gitSyncLabel(status), canCreatePullRequest(status, 0)]).toEqual([sync, pullRequest])
  // A single uncommitted file is enough to prevent a pull request, also in the rows that allow
  // one.
  expect(canCreatePullRequest(status, 1)).toBe(false)
  // The text may be empty in just these two cases. With an upstream, unavailable branches don't
  // matter: ahead 1 still gives "↑1".
  expect(remoteStatusText(status, 'en') === '').toBe(
    status.branch === '' || (!status.upstream && status.branches === unavailable),
  )
  // Whatever the state of the remote, committing comes first as long as there are changed files.
  expect(nextGitStep(2, 1, status)?.label).toBe('Commit 1 file')
})

test('switches only from the branch that was shown when the sheet opened', async () => {
  // React listens on the host element itself, so clicks inside it work although it isn't part of
  // the document.
  const host = document.createElement('div')
  const sheet = createRoot(host)
  // Renders into the same root each time, so the sheet stays open and only gets a new status.
  const show = (branch: string, ahead: number) =>
    act(async () =>
      sheet.render(
        <BranchSheet
          open
          onClose={() => {}}
          folder={{ projectId: 'here' }}
          git={{ run }}
          status={{ ...cleanStatus, branch, ahead }}
          onBranchChanged={reload}
        />,
      ),
    )
  // Lets git refuse every attempt and returns the action that was sent, so the same branch can be
  // pressed again.
  const pressQuietBranch = async () => {
    await act(async () => host.querySelector<HTMLElement>('[aria-label="quiet"]')?.click())
    await act(async () => gitRuns.at(-1)!.fail(new Error('changed')))
    return gitRuns.at(-1)!.action
  }
  await show('lamps', 0)
  // The list stays visible while it loads again.
  areBranchesLoading = true
  await show('storm', 2)
  // The number of commits to publish is the current one, because the page behind the sheet shows it.
  const seen = { branch: 'lamps', ahead: 2 }
  expect(await pressQuietBranch()).toMatchObject({ action: 'checkout', branch: 'quiet', seen })
  // The refusal has told the user that something changed, so from then on the sheet goes by the
  // branch that is checked out now.
  expect(await pressQuietBranch()).toMatchObject({ seen: { branch: 'storm' } })
  await act(async () => sheet.unmount())
})

let highlightedLines: readonly HighlightedDiffLine[] = []
/**
 * The file name is fixed, and the expected result has to be computed with the same one.
 */
function DiffProbe({ lines }: { lines: DiffLine[] }) {
  highlightedLines = useHighlightedDiff(lines, 'a.ts')
  return null
}

let commit: ReturnType<typeof useGitCommitForm>
/**
 * Collects each message that was rendered, to catch a value that was there only for a moment.
 */
const renderedMessages = new Set<string>()
/**
 * The next test needs this to be open and resolves it at its end. It stays resolved, so in the
 * tests after that a reload is over at once unless they pass their own promise.
 */
const listsReloaded = Promise.withResolvers<void>()
interface CommitProbeProps {
  changed?: string[]
  /** Blob ids of the staged content: the current one, and the one in the diff that the user opened. */
  blob?: string
  viewedBlob?: string
  /** Resolves once everything has been loaded again. */
  reloaded?: Promise<void>
  open?: boolean
  branch?: string
  ahead?: number
}
/**
 * Props that are left out fall back to their defaults on each render, so a test has to repeat
 * those it wants to keep. Without `blob`, for example, the content is 'a1' again.
 */
function CommitProbe(props: CommitProbeProps) {
  const { changed = ['lamp.ts'], blob = 'a1', viewedBlob, reloaded = listsReloaded.promise } = props
  const { open = true, branch = cleanStatus.branch, ahead = 0 } = props
  const stagedFile = (name: string, blob: string) => ({ ...file(name, true), blob })
  // The same list is passed as staged and as changed, so in these tests nothing is left unstaged.
  const files = changed.map(name => ({ ...file(name, true), stagedVersion: stagedFile(name, blob) }))
  commit = useGitCommitForm({
    open,
    draftScope: 'here',
    git: { data: { ...cleanStatus, branch, ahead }, run },
    staged: files,
    changed: files,
    viewedFiles: new Map(viewedBlob ? [['lamp.ts', stagedFile('lamp.ts', viewedBlob)]] : []),
    onChanged: () => reloaded,
  })
  const { message } = commit
  // Without a list of dependencies the effect runs after every update of the DOM, so it also sees
  // states that are already gone when `act` returns.
  useLayoutEffect(() => void renderedMessages.add(message))
  return null
}

test('a commit stays busy until the lists show it, so that nobody commits twice', async () => {
  await act(async () => root.render(<CommitProbe />))
  await act(async () => commit.commit())
  await act(async () => gitRuns.at(-1)!.done())
  // Git has finished, but the promise from `onChanged` is still open. Without the wait, the old
  // list would invite a second commit.
  expect(commit.busy).toBe('commit')
  await act(async () => listsReloaded.resolve())
  expect(commit.busy).toBe(null)
})

test('commits the files as they were when the sheet opened, or as an opened diff showed them', async () => {
  // Each commit is made to fail, so the sheet stays open and the next one can be compared with it.
  const commitAndGetBlobs = async () => {
    await act(async () => commit.commit())
    const { files } = gitRuns.at(-1)!.action as { files: ChangedFile[] }
    await act(async () => gitRuns.at(-1)!.fail(new Error('changed')))
    return files.map(({ blob }) => blob)
  }
  await act(async () => root.render(<CommitProbe />))
  await act(async () => root.render(<CommitProbe blob="b2" />))
  // The content changed to 'b2' after the sheet had opened, but the user hasn't been told, so 'a1'
  // is still what gets sent.
  expect(await commitAndGetBlobs()).toEqual(['a1'])
  // The user has seen the error, and the lists show the new content.
  expect(await commitAndGetBlobs()).toEqual(['b2'])
  // The files are updated before everything else has loaded. A user who commits now has seen them.
  const unfinishedReload = new Promise<void>(() => {})
  await act(async () => root.render(<CommitProbe blob="b2" reloaded={unfinishedReload} />))
  await commitAndGetBlobs()
  await act(async () => root.render(<CommitProbe blob="c3" reloaded={unfinishedReload} />))
  expect(await commitAndGetBlobs()).toEqual(['c3'])
  // Unmounting forgets what the sheet had seen, so the last case starts with a newly opened one.
  await act(async () => root.render(null))
  await act(async () => root.render(<CommitProbe blob="b2" viewedBlob="a1" />))
  // The list already says 'b2', but the user read the diff with 'a1', and that takes precedence.
  expect(await commitAndGetBlobs()).toEqual(['a1'])
})

test('pushes as many commits as the button shows now, but only from the branch that was shown when the sheet opened', async () => {
  await act(async () => root.render(<CommitProbe />))
  await act(async () => root.render(<CommitProbe branch="storm" ahead={2} />))
  // With `void`, `act` doesn't wait for the sync, whose request is answered only afterwards.
  await act(async () => void commit.sync())
  expect(gitRuns.at(-1)!.action).toMatchObject({ action: 'sync', seen: { branch: 'lamps', ahead: 2 } })
  await act(async () => gitRuns.at(-1)!.fail(new Error('changed')))
})

test('names the branch to which its buttons apply, even if an agent has checked out another one', async () => {
  const host = document.createElement('div')
  const sheet = createRoot(host)
  const show = (branch: string) =>
    act(async () =>
      sheet.render(
        <CommitSheet
          open
          onClose={() => {}}
          draftScope="there"
          git={{ data: { ...cleanStatus, branch }, error: null, refresh: reload, run }}
          staged={[file('lamp.ts', true)]}
          changed={[file('lamp.ts', true)]}
          viewedFiles={new Map()}
          onChanged={reload}
        />,
      ),
    )
  await show('lamps')
  await show('storm')
  // The status already says 'storm', but the heading has to match the branch that the next commit
  // will name.
  expect(host.textContent).toMatch(/^lamps/)
  await act(async () =>
    [...host.querySelectorAll('button')].find(each => each.textContent === 'Commit')?.click(),
  )
  expect(gitRuns.at(-1)!.action).toMatchObject({ action: 'commit', seen: { branch: 'lamps' } })
  // After the refusal, the sheet shows the new branch, and its buttons apply to that.
  await act(async () => gitRuns.at(-1)!.fail(new Error('changed')))
  expect(host.textContent).toMatch(/^storm/)
  await act(async () => sheet.unmount())
})

// Each row completes the test's name and gives the failure and the number of commits ahead that is
// seen afterwards.
test.each([
  ['was rejected, even if an agent then commits the files', new Error('hook'), 1],
  ['never left the phone, even if an agent then commits the files', unreachableError(), 1],
  ['may not have arrived, even if an agent then stashes the files', new RequestOutcomeUnknownError(), 0],
])('keeps the message of a commit that %s', async (_, failure, ahead) => {
  await act(async () => root.render(<CommitProbe />))
  await act(async () => commit.write('Mend the lamp'))
  await act(async () => commit.commit())
  await act(async () => gitRuns.at(-1)!.fail(failure))
  // An empty list of changes and one more commit look like success. The first two failures rule
  // that out, since the commit was certainly not made. In the third it could have been, but the
  // count is still 0.
  await act(async () => root.render(<CommitProbe changed={[]} ahead={ahead} />))
  expect(commit.message).toBe('Mend the lamp')
  // The draft would otherwise still be there in the next test, which uses the same scope and
  // branch.
  await act(async () => commit.write(''))
})

test('a message written by the computer replaces the current one, unless the user has changed it in the meantime', async () => {
  await act(async () => root.render(<CommitProbe />))
  await act(async () => commit.write('Mend'))
  // Each pair holds the text at the time the answer arrives and the text expected after it.
  // Writing 'Mend' again changes nothing, so the first answer replaces it. The second finds
  // another text and is dropped.
  for (const [meanwhile, then] of [
    ['Mend', 'Change lamp.ts'],
    ['Mend the lamp', 'Mend the lamp'],
  ] as const) {
    await act(async () => void commit.generate())
    // In another window, because the field in this window is disabled.
    await act(async () => commit.write(meanwhile))
    await act(async () => gitRuns.at(-1)!.done({ message: 'Change lamp.ts' }))
    expect(commit.message).toBe(then)
  }
  await act(async () => commit.write(''))
})

test('if another branch is checked out while the user writes a message, the message moves there unless that branch has one', async () => {
  const messageOnBranch = async (branch: string, open = true) => {
    await act(async () => root.render(<CommitProbe branch={branch} open={open} />))
    return commit.message
  }
  await messageOnBranch('lamps')
  await act(async () => commit.write('Mend the la'))
  // Forgets what was rendered while typing, so that only the switch to the other branch is
  // checked.
  renderedMessages.clear()
  expect([await messageOnBranch('storm'), await messageOnBranch('storm', false)]).toEqual([
    'Mend the la',
    'Mend the la',
  ])
  // If the field were empty for a moment, the user would lose the cursor position.
  expect([...renderedMessages]).toEqual(['Mend the la'])
  // The message was moved and not copied, so its first branch has none left, whether the sheet is
  // open or not.
  expect([await messageOnBranch('lamps', false), await messageOnBranch('lamps')]).toEqual(['', ''])
  await act(async () => commit.write('Paint it'))
  // 'storm' has a message of its own, so 'Paint it' stays behind on 'lamps'.
  expect(await messageOnBranch('storm')).toBe('Mend the la')
  // While a commit is running, its message stays with the original branch. It moves only if the commit fails.
  await messageOnBranch('lamps')
  await act(async () => commit.commit())
  await messageOnBranch('calm')
  // Looks at the stored draft directly. Its key is made of the scope and the branch.
  expect(fieldDraft('commit:here:calm').read()).toBe('')
  await act(async () => gitRuns.at(-1)!.fail(new Error('changed')))
  expect(commit.message).toBe('Paint it')
  // One message is now on 'calm' and the other on 'storm', so both branches have to be cleared.
  await act(async () => commit.write(''))
  await messageOnBranch('storm')
  await act(async () => commit.write(''))
})

test('on phones, a message can be written while no branch is checked out', async () => {
  // The app has only one window there.
  const windowId = vi.spyOn(currentBrowserWindow, 'currentWindowId').mockReturnValue('')
  await act(async () => root.render(<CommitProbe branch="" />))
  expect(commit.message).toBe('')
  await act(async () => commit.write('Mend the lamp'))
  expect(commit.message).toBe('Mend the lamp')
  await act(async () => root.render(<CommitProbe branch="" open={false} />))
  await act(async () => root.render(<CommitProbe branch="" />))
  expect(commit.message).toBe('Mend the lamp')
  await act(async () => commit.write(''))
  // Unmounted before the real window id returns, so the probe never renders with a different one.
  await act(async () => root.render(null))
  windowId.mockRestore()
})

test("a message isn't offered again if its commit was made while the app was closed", async () => {
  // Stands for closing and starting the app: the hook loses its state, and only what is stored
  // remains.
  const openAgain = async (changed: string[]) => {
    await act(async () => root.render(null))
    await act(async () => root.render(<CommitProbe changed={changed} />))
  }
  await openAgain(['lamp.ts'])
  await act(async () => commit.write('Mend the lamp'))
  await openAgain([])
  // The list is empty, but no commit was ever tried, so the message can't belong to one.
  expect(commit.message).toBe('Mend the lamp')
  await openAgain(['lamp.ts'])
  await act(async () => commit.commit())
  await openAgain(['lamp.ts', 'boat.ts'])
  // The commit got no answer. Its file is still listed as changed, so it wasn't made and the
  // message is kept.
  expect(commit.message).toBe('Mend the lamp')
  // Now the file is gone and the branch is one commit ahead, so the commit must have been made.
  // The other changed file doesn't matter.
  await act(async () => root.render(<CommitProbe changed={['boat.ts']} ahead={1} />))
  expect(commit.message).toBe('')
  // The next message is kept from its first letter on.
  for (const typed of ['S', 'Storm ', 'Storm in the night']) {
    await act(async () => commit.write(typed))
    expect(commit.message).toBe(typed)
  }
  // This also works if an agent has switched to another branch since then.
  await act(async () => commit.commit())
  await act(async () => gitRuns.at(-1)!.fail(new RequestOutcomeUnknownError()))
  // The count rises from 1 to 2 and the list is empty. This time the failure left the outcome
  // open, so the message counts as committed.
  await act(async () => root.render(<CommitProbe branch="storm" changed={[]} ahead={2} />))
  expect(commit.message).toBe('')
})

test('highlights a long diff in steps, with the same result as highlighting it at once', async () => {
  vi.useFakeTimers()
  const patch = Array.from(
    { length: 9 },
    (_, at) => `@@ -${at * 90 + 1} +1 @@\n${' const a = 1\n'.repeat(80)}`,
  )
  const [changed] = parseUnifiedPatch(`diff --git a/a.ts b/a.ts\n${patch.join('')}`)
  const lines = changed?.lines ?? []
  await act(async () => root.render(<DiffProbe lines={lines} />))
  // All lines are there from the start, but only 240 are highlighted, as many as three hunks
  // contain.
  expect([highlightedLines.length, highlightedLines.filter(({ runs }) => runs).length]).toEqual([729, 240])
  // Each step gets its own `act`, so React finishes rendering before the clock moves on.
  for (let step = 0; step < 3; step++) await act(async () => vi.advanceTimersByTime(40))
  expect(highlightedLines).toEqual(highlightDiff(lines, 'a.ts'))
  vi.useRealTimers()
})
