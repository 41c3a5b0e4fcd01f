// @vitest-environment happy-dom
import { act, type PropsWithChildren, useLayoutEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { highlightDiff } from '@/features/code/highlightDiff'
import { fieldDraft } from '@/features/sessions/fieldDrafts'
import { type ChangedFile, type DiffLine, parseUnifiedPatch } from '@/tarn/files/unifiedPatch'
import type { GitActionResult } from '@/tarn/git/gitActions'
import { UnconfirmedRequestError, unreachableError } from '@/tarn/link/failures'
import type { GitStatusSummary, WorkingTreeFile } from '@/tarn/methods/git'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { BranchSheet } from './BranchSheet'
import { remoteStatusText } from './branchText'
import { canCreatePullRequest, gitSyncLabel } from './GitRemoteActions'
import { nextGitStep } from './nextGitStep'
import { useCommitForm } from './useCommitForm'
import { type HighlightedDiffLine, useHighlightedDiff } from './useHighlightedDiff'
import type { RunGitAction } from './useProjectGit'
import { isFullyStaged, type UseGitStagingResult, useStaging } from './useStaging'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('@/ui/sheets/PageSheet', () => ({ PageSheet: ({ children }: PropsWithChildren) => children }))
let areBranchesLoading = false
vi.mock('@/features/connection/useRemote', () => ({
  useRemote: () => ({
    data: { branches: [{ name: 'quiet' }] },
    loading: areBranchesLoading,
    refresh: async () => {},
  }),
}))

const file = (relative: string, staged = false, unstaged = !staged): WorkingTreeFile => ({
  relative,
  staged,
  unstaged,
  status: 'modified',
  additions: 1,
  deletions: 0,
  lines: [],
  inCommit: null,
})

const gitRuns: { action: object; done: (made?: GitActionResult) => void; fail: (failure: Error) => void }[] =
  []
const run: RunGitAction = action =>
  new Promise((resolve, reject) => gitRuns.push({ action, done: (made = {}) => resolve(made), fail: reject }))
const reload = vi.fn(async () => {})
let staging: UseGitStagingResult
function StagingProbe({ files, isStale = false }: { files: readonly WorkingTreeFile[]; isStale?: boolean }) {
  staging = useStaging(files, isStale, run, reload)
  return null
}
const root = createRoot(document.createElement('div'))
const renderFiles = (files: readonly WorkingTreeFile[]) =>
  act(async () => root.render(<StagingProbe files={files} />))
const stagedPaths = () => staging.files.filter(isFullyStaged).map(({ relative }) => relative)
const pressFile = (relative: string) =>
  act(async () => {
    const pressed = staging.files.find(each => each.relative === relative)
    if (pressed) staging.stage(pressed, !isFullyStaged(pressed))
  })

beforeEach(() => {
  gitRuns.length = 0
})
afterEach(async () => {
  clearDialogs()
  await act(async () => root.render(null))
})

test('a file is staged as soon as it is pressed, and the last press counts whoever answers first', async () => {
  await renderFiles([file('a', true, true), file('b')])
  expect(stagedPaths()).toEqual([])
  await pressFile('a')
  expect([stagedPaths(), gitRuns[0]?.action]).toEqual([['a'], { action: 'stage', paths: ['a'] }])
  await pressFile('a')
  await act(async () => gitRuns[1]?.done())
  await act(async () => gitRuns[0]?.fail(new Error('late')))
  expect(stagedPaths()).toEqual([])
  expect(reload).toHaveBeenCalledTimes(2)
})

test('what git refuses goes back to where it was; what it did is left to the next list', async () => {
  await renderFiles([file('a'), file('b')])
  await pressFile('a')
  await pressFile('b')
  await act(async () => gitRuns[0]?.fail(new Error('locked')))
  expect([stagedPaths(), getActiveDialog()?.title]).toEqual([['b'], "Couldn't stage"])
  await renderFiles([file('a'), file('b')])
  expect(stagedPaths()).toEqual(['b'])
  await act(async () => gitRuns[1]?.done())
  await renderFiles([file('a'), file('b')])
  expect(stagedPaths()).toEqual([])
})

test('what somebody took back at the computer before the list was read again is as it was', async () => {
  const files = [file('a')]
  await act(async () => root.render(<StagingProbe files={files} isStale />))
  await pressFile('a')
  await act(async () => gitRuns[0]?.done())
  // Unread, it counts as done.
  expect(stagedPaths()).toEqual(['a'])
  await renderFiles(files)
  await pressFile('a')
  await pressFile('a')
  await act(async () => gitRuns[2]?.done())
  expect(stagedPaths()).toEqual([])
})

const branches = { defaultBranch: 'main', remote: true, aheadOfDefault: 1 }
const cleanStatus: GitStatusSummary = {
  branch: 'lamps',
  files: 0,
  upstream: true,
  ahead: 0,
  behind: 0,
  branches,
  pr: null,
}
const unavailable = { unreadBecause: 'busy' }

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
])('a clean branch with %j offers %s', (fields, step, sync, pullRequest) => {
  const status = { ...cleanStatus, ...fields }
  expect(nextGitStep(0, 0, status)?.label).toBe(step)
  expect([gitSyncLabel(status), canCreatePullRequest(status, 0)]).toEqual([sync, pullRequest])
  expect(canCreatePullRequest(status, 1)).toBe(false)
  expect(remoteStatusText(status, 'en') === '').toBe(
    status.branch === '' || (!status.upstream && status.branches === unavailable),
  )
  expect(nextGitStep(2, 1, status)?.label).toBe('Commit 1 file')
})

test('another branch takes the place of the one that stood there when the sheet opened, and of no other', async () => {
  const host = document.createElement('div')
  const sheet = createRoot(host)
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
  const pressQuietBranch = async () => {
    await act(async () => host.querySelector<HTMLElement>('[aria-label="quiet"]')?.click())
    await act(async () => gitRuns.at(-1)!.fail(new Error('changed')))
    return gitRuns.at(-1)!.action
  }
  await show('lamps', 0)
  // The list stays while it is read anew.
  areBranchesLoading = true
  await show('storm', 2)
  // What is published with a new one, the page says by now.
  const seen = { branch: 'lamps', ahead: 2 }
  expect(await pressQuietBranch()).toMatchObject({ action: 'checkout', branch: 'quiet', seen })
  expect(await pressQuietBranch()).toMatchObject({ seen: { branch: 'storm' } })
  await act(async () => sheet.unmount())
})

let highlightedLines: readonly HighlightedDiffLine[] = []
function DiffProbe({ lines }: { lines: DiffLine[] }) {
  highlightedLines = useHighlightedDiff(lines, 'a.ts')
  return null
}

let commit: ReturnType<typeof useCommitForm>
const renderedMessages = new Set<string>()
const listsReloaded = Promise.withResolvers<void>()
interface CommitProbeProps {
  changed?: string[]
  /** What is staged of them, and was when a diff was opened. */
  blob?: string
  viewedBlob?: string
  /** Settles once all is read again. */
  reloaded?: Promise<void>
  open?: boolean
  branch?: string
  ahead?: number
}
function CommitProbe(props: CommitProbeProps) {
  const { changed = ['lamp.ts'], blob = 'a1', viewedBlob, reloaded = listsReloaded.promise } = props
  const { open = true, branch = cleanStatus.branch, ahead = 0 } = props
  const stagedFile = (name: string, blob: string) => ({ ...file(name, true), blob })
  const files = changed.map(name => ({ ...file(name, true), inCommit: stagedFile(name, blob) }))
  commit = useCommitForm({
    open,
    draftScope: 'here',
    git: { data: { ...cleanStatus, branch, ahead }, run },
    staged: files,
    changed: files,
    viewedFiles: new Map(viewedBlob ? [['lamp.ts', stagedFile('lamp.ts', viewedBlob)]] : []),
    onChanged: () => reloaded,
  })
  const { message } = commit
  useLayoutEffect(() => void renderedMessages.add(message))
  return null
}

test('a commit is at work until the lists show it, so that nobody makes it twice', async () => {
  await act(async () => root.render(<CommitProbe />))
  await act(async () => commit.commit())
  await act(async () => gitRuns.at(-1)!.done())
  expect(commit.busy).toBe('commit')
  await act(async () => listsReloaded.resolve())
  expect(commit.busy).toBe(null)
})

test('a commit is asked for with what stood there when the sheet opened, or was read before', async () => {
  const commitAndGetBlobs = async () => {
    await act(async () => commit.commit())
    const { files } = gitRuns.at(-1)!.action as { files: ChangedFile[] }
    await act(async () => gitRuns.at(-1)!.fail(new Error('changed')))
    return files.map(({ blob }) => blob)
  }
  await act(async () => root.render(<CommitProbe />))
  await act(async () => root.render(<CommitProbe blob="b2" />))
  expect(await commitAndGetBlobs()).toEqual(['a1'])
  // It was told, and the lists have it now.
  expect(await commitAndGetBlobs()).toEqual(['b2'])
  // The files show before the rest of the news: whoever presses then has seen them.
  const news = new Promise<void>(() => {})
  await act(async () => root.render(<CommitProbe blob="b2" reloaded={news} />))
  await commitAndGetBlobs()
  await act(async () => root.render(<CommitProbe blob="c3" reloaded={news} />))
  expect(await commitAndGetBlobs()).toEqual(['c3'])
  await act(async () => root.render(null))
  await act(async () => root.render(<CommitProbe blob="b2" viewedBlob="a1" />))
  expect(await commitAndGetBlobs()).toEqual(['a1'])
})

test('a push takes what its button says by now, from the branch that stood there when the sheet opened', async () => {
  await act(async () => root.render(<CommitProbe />))
  await act(async () => root.render(<CommitProbe branch="storm" ahead={2} />))
  await act(async () => void commit.sync())
  expect(gitRuns.at(-1)!.action).toMatchObject({ action: 'sync', seen: { branch: 'lamps', ahead: 2 } })
  await act(async () => gitRuns.at(-1)!.fail(new Error('changed')))
})

test.each([
  ['was refused, also when an agent commits the files', new Error('hook'), 1],
  ['never left the phone, also when an agent commits the files', unreachableError(), 1],
  ['was lost on its way, also when an agent puts the files aside', new UnconfirmedRequestError(), 0],
])('the message of a commit stays that %s', async (_, failure, ahead) => {
  await act(async () => root.render(<CommitProbe />))
  await act(async () => commit.write('Mend the lamp'))
  await act(async () => commit.commit())
  await act(async () => gitRuns.at(-1)!.fail(failure))
  await act(async () => root.render(<CommitProbe changed={[]} ahead={ahead} />))
  expect(commit.message).toBe('Mend the lamp')
  await act(async () => commit.write(''))
})

test('a message that the computer writes takes the place of the last one, and not of what is written meanwhile', async () => {
  await act(async () => root.render(<CommitProbe />))
  await act(async () => commit.write('Mend'))
  for (const [meanwhile, then] of [
    ['Mend', 'Change lamp.ts'],
    ['Mend the lamp', 'Mend the lamp'],
  ] as const) {
    await act(async () => void commit.generate())
    // In another window: this one's field waits.
    await act(async () => commit.write(meanwhile))
    await act(async () => gitRuns.at(-1)!.done({ message: 'Change lamp.ts' }))
    expect(commit.message).toBe(then)
  }
  await act(async () => commit.write(''))
})

test('a message goes along when another branch is checked out while it is written, and takes the place of no other', async () => {
  const messageOnBranch = async (branch: string, open = true) => {
    await act(async () => root.render(<CommitProbe branch={branch} open={open} />))
    return commit.message
  }
  await messageOnBranch('lamps')
  await act(async () => commit.write('Mend the la'))
  renderedMessages.clear()
  expect([await messageOnBranch('storm'), await messageOnBranch('storm', false)]).toEqual([
    'Mend the la',
    'Mend the la',
  ])
  // Emptied for a moment, the field would lose the place in which he writes.
  expect([...renderedMessages]).toEqual(['Mend the la'])
  expect([await messageOnBranch('lamps', false), await messageOnBranch('lamps')]).toEqual(['', ''])
  await act(async () => commit.write('Paint it'))
  expect(await messageOnBranch('storm')).toBe('Mend the la')
  // What is being committed is the other branch's until it was refused there.
  await messageOnBranch('lamps')
  await act(async () => commit.commit())
  await messageOnBranch('calm')
  expect(fieldDraft('commit:here:calm').read()).toBe('')
  await act(async () => gitRuns.at(-1)!.fail(new Error('changed')))
  expect(commit.message).toBe('Paint it')
  await act(async () => commit.write(''))
  await messageOnBranch('storm')
  await act(async () => commit.write(''))
})

test('a message whose commit was made while the app ended is not offered for the next one', async () => {
  const openAgain = async (changed: string[]) => {
    await act(async () => root.render(null))
    await act(async () => root.render(<CommitProbe changed={changed} />))
  }
  await openAgain(['lamp.ts'])
  await act(async () => commit.write('Mend the lamp'))
  await openAgain([])
  expect(commit.message).toBe('Mend the lamp')
  await openAgain(['lamp.ts'])
  await act(async () => commit.commit())
  await openAgain(['lamp.ts', 'boat.ts'])
  expect(commit.message).toBe('Mend the lamp')
  await act(async () => root.render(<CommitProbe changed={['boat.ts']} ahead={1} />))
  expect(commit.message).toBe('')
  // The next one is another one from its first letter.
  for (const typed of ['S', 'Storm ', 'Storm in the night']) {
    await act(async () => commit.write(typed))
    expect(commit.message).toBe(typed)
  }
  // Also where the agent has gone on to another branch since.
  await act(async () => commit.commit())
  await act(async () => gitRuns.at(-1)!.fail(new UnconfirmedRequestError()))
  await act(async () => root.render(<CommitProbe branch="storm" changed={[]} ahead={2} />))
  expect(commit.message).toBe('')
})

test('a long diff is coloured piece by piece, and in the end as a whole one is', async () => {
  vi.useFakeTimers()
  const patch = Array.from(
    { length: 9 },
    (_, at) => `@@ -${at * 90 + 1} +1 @@\n${' const a = 1\n'.repeat(80)}`,
  )
  const [changed] = parseUnifiedPatch(`diff --git a/a.ts b/a.ts\n${patch.join('')}`)
  const lines = changed?.lines ?? []
  await act(async () => root.render(<DiffProbe lines={lines} />))
  expect([highlightedLines.length, highlightedLines.filter(({ runs }) => runs).length]).toEqual([729, 240])
  for (let step = 0; step < 3; step++) await act(async () => vi.advanceTimersByTime(40))
  expect(highlightedLines).toEqual(highlightDiff(lines, 'a.ts'))
  vi.useRealTimers()
})
