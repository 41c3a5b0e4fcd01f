// @vitest-environment happy-dom
import { act } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { highlightDiff } from '@/features/code/highlightDiff'
import { type DiffLine, parseUnifiedPatch } from '@/tarn/files/unifiedPatch'
import type { GitStatusSummary } from '@/tarn/methods/git'
import { clearDialogs, getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { nextStep } from './nextStep'
import { canCreatePullRequest, syncLabel } from './RemoteActions'
import { isStaged, type Staging, useStaging, type WorkingFile } from './staging'
import { type ColoredLine, useColoredLines } from './useColoredLines'
import { useCommit } from './useCommit'
import type { RunGit } from './useProjectGit'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)

const file = (relative: string, staged = false, unstaged = !staged): WorkingFile => ({
  relative,
  staged,
  unstaged,
  status: 'modified',
  additions: 1,
  deletions: 0,
  lines: [],
})

const running: { action: object; done: () => void; fail: (failure: Error) => void }[] = []
const run: RunGit = action =>
  new Promise((resolve, reject) => running.push({ action, done: () => resolve({}), fail: reject }))
const reload = vi.fn(async () => {})
let staging: Staging
function Probe({ told, isOld = false }: { told: readonly WorkingFile[]; isOld?: boolean }) {
  staging = useStaging(told, isOld, run, reload)
  return null
}
const root = createRoot(document.createElement('div'))
const tell = (told: readonly WorkingFile[]) => act(async () => root.render(<Probe told={told} />))
const staged = () => staging.files.filter(isStaged).map(({ relative }) => relative)
const press = (relative: string) =>
  act(async () => {
    const pressed = staging.files.find(each => each.relative === relative)
    if (pressed) staging.stage(pressed, !isStaged(pressed))
  })

beforeEach(() => {
  running.length = 0
})
afterEach(async () => {
  clearDialogs()
  await act(async () => root.render(null))
})

test('a file is staged as soon as it is pressed, and the last press counts whoever answers first', async () => {
  await tell([file('a', true, true), file('b')])
  expect(staged()).toEqual([])
  await press('a')
  expect([staged(), running[0]?.action]).toEqual([['a'], { action: 'stage', paths: ['a'] }])
  await press('a')
  await act(async () => running[1]?.done())
  await act(async () => running[0]?.fail(new Error('late')))
  expect(staged()).toEqual([])
  expect(reload).toHaveBeenCalledTimes(2)
})

test('what git refuses goes back to where it was; what it did is left to the next list', async () => {
  await tell([file('a'), file('b')])
  await press('a')
  await press('b')
  await act(async () => running[0]?.fail(new Error('locked')))
  expect([staged(), getActiveDialog()?.title]).toEqual([['b'], "Couldn't stage"])
  await tell([file('a'), file('b')])
  expect(staged()).toEqual(['b'])
  await act(async () => running[1]?.done())
  await tell([file('a'), file('b')])
  expect(staged()).toEqual([])
})

test('what somebody took back at the computer before the list was read again is as it was', async () => {
  const told = [file('a')]
  await act(async () => root.render(<Probe told={told} isOld />))
  await press('a')
  await act(async () => running[0]?.done())
  // Unread, it counts as done.
  expect(staged()).toEqual(['a'])
  await tell(told)
  await press('a')
  await press('a')
  await act(async () => running[2]?.done())
  expect(staged()).toEqual([])
})

const branches = { defaultBranch: 'main', remote: true, aheadOfDefault: 1 }
const level: GitStatusSummary = {
  branch: 'lamps',
  files: 0,
  upstream: true,
  ahead: 0,
  behind: 0,
  branches,
  pr: null,
}
const unread = { unreadBecause: 'busy' }

test.each<[Partial<GitStatusSummary>, string | undefined, string | null, boolean]>([
  [{}, 'Create PR', null, true],
  [{ branches: { ...branches, remote: false }, upstream: false }, undefined, null, false],
  [{ upstream: false }, 'Publish Branch', 'Publish Branch', true],
  [{ ahead: 1 }, 'Sync', 'Push 1 commit', true],
  [{ behind: 2 }, 'Sync', 'Pull 2 commits', false],
  [{ ahead: 1, behind: 2 }, 'Sync', 'Sync ↓2 ↑1', false],
  [{ pr: { number: 7, url: '' } }, 'PR #7', null, false],
  [{ branch: 'main', branches: { ...branches, aheadOfDefault: 0 } }, undefined, null, false],
  [{ branches: unread, upstream: false }, undefined, null, false],
  [{ branches: unread, ahead: 1 }, 'Sync', 'Push 1 commit', false],
])('a clean branch with %j offers %s', (fields, step, sync, pullRequest) => {
  const status = { ...level, ...fields }
  expect(nextStep(0, 0, status)?.label).toBe(step)
  expect([syncLabel(status), canCreatePullRequest(status, 0)]).toEqual([sync, pullRequest])
  expect(canCreatePullRequest(status, 1)).toBe(false)
  expect(nextStep(2, 1, status)?.label).toBe('Commit 1 file')
})

let shown: readonly ColoredLine[] = []
function Diff({ lines }: { lines: DiffLine[] }) {
  shown = useColoredLines(lines, 'a.ts')
  return null
}

let commit: ReturnType<typeof useCommit>
const lists = Promise.withResolvers<void>()
function Committing({ changed = ['lamp.ts'] }: { changed?: string[] }) {
  commit = useCommit({
    draftScope: 'here',
    status: level,
    staged: changed,
    changed,
    run,
    onChanged: () => lists.promise,
  })
  return null
}

test('a commit is at work until the lists show it, so that nobody makes it twice', async () => {
  await act(async () => root.render(<Committing />))
  await act(async () => commit.commit())
  await act(async () => running.at(-1)!.done())
  expect(commit.busy).toBe('commit')
  await act(async () => lists.resolve())
  expect(commit.busy).toBe(null)
})

test('a message whose commit was made while the app ended is not offered for the next one', async () => {
  const openAgain = async (changed: string[]) => {
    await act(async () => root.render(null))
    await act(async () => root.render(<Committing changed={changed} />))
  }
  await openAgain(['lamp.ts'])
  await act(async () => commit.write('Mend the lamp'))
  await openAgain([])
  expect(commit.message).toBe('Mend the lamp')
  await openAgain(['lamp.ts'])
  await act(async () => commit.commit())
  await openAgain(['lamp.ts', 'boat.ts'])
  expect(commit.message).toBe('Mend the lamp')
  await openAgain(['boat.ts'])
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
  await act(async () => root.render(<Diff lines={lines} />))
  expect([shown.length, shown.filter(({ runs }) => runs).length]).toEqual([729, 240])
  for (let step = 0; step < 3; step++) await act(async () => vi.advanceTimersByTime(40))
  expect(shown).toEqual(highlightDiff(lines, 'a.ts'))
  vi.useRealTimers()
})
