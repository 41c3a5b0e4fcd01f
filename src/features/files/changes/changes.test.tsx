// @vitest-environment happy-dom
import { act, type PropsWithChildren, useLayoutEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { highlightDiff } from '@/features/code/highlightDiff'
import { keptText } from '@/features/sessions/keptFields'
import { type ChangedFile, type DiffLine, parseUnifiedPatch } from '@/tarn/files/unifiedPatch'
import type { GitActionResult } from '@/tarn/git/gitActions'
import { Unconfirmed, unreachable } from '@/tarn/link/failures'
import type { GitStatusSummary, WorkingFile } from '@/tarn/methods/git'
import { getActiveDialog } from '@/ui/dialogs/dialogQueue'
import { clearDialogs } from '@/ui/dialogs/testing/clearDialogs'
import { BranchSheet } from './BranchSheet'
import { remoteWords } from './branchWords'
import { nextStep } from './nextStep'
import { canCreatePullRequest, syncLabel } from './RemoteActions'
import { isStaged, type Staging, useStaging } from './staging'
import { type ColoredLine, useColoredLines } from './useColoredLines'
import { useCommit } from './useCommit'
import type { RunGit } from './useProjectGit'

vi.stubGlobal('IS_REACT_ACT_ENVIRONMENT', true)
vi.mock('@/ui/sheets/PageSheet', () => ({ PageSheet: ({ children }: PropsWithChildren) => children }))
let isReading = false
vi.mock('@/features/connection/useRemote', () => ({
  useRemote: () => ({ data: { branches: [{ name: 'quiet' }] }, loading: isReading, refresh: async () => {} }),
}))

const file = (relative: string, staged = false, unstaged = !staged): WorkingFile => ({
  relative,
  staged,
  unstaged,
  status: 'modified',
  additions: 1,
  deletions: 0,
  lines: [],
  inCommit: null,
})

const running: { action: object; done: (made?: GitActionResult) => void; fail: (failure: Error) => void }[] =
  []
const run: RunGit = action =>
  new Promise((resolve, reject) => running.push({ action, done: (made = {}) => resolve(made), fail: reject }))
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
  [{ branch: '', upstream: false }, undefined, null, false],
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
  expect(remoteWords(status, 'en') === '').toBe(
    status.branch === '' || (!status.upstream && status.branches === unread),
  )
  expect(nextStep(2, 1, status)?.label).toBe('Commit 1 file')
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
          status={{ ...level, branch, ahead }}
          onSwitched={reload}
        />,
      ),
    )
  const choose = async () => {
    await act(async () => host.querySelector<HTMLElement>('[aria-label="quiet"]')?.click())
    await act(async () => running.at(-1)!.fail(new Error('changed')))
    return running.at(-1)!.action
  }
  await show('lamps', 0)
  // The list stays while it is read anew.
  isReading = true
  await show('storm', 2)
  // What is published with a new one, the page says by now.
  const seen = { branch: 'lamps', ahead: 2 }
  expect(await choose()).toMatchObject({ action: 'checkout', branch: 'quiet', seen })
  expect(await choose()).toMatchObject({ seen: { branch: 'storm' } })
  await act(async () => sheet.unmount())
})

let shown: readonly ColoredLine[] = []
function Diff({ lines }: { lines: DiffLine[] }) {
  shown = useColoredLines(lines, 'a.ts')
  return null
}

let commit: ReturnType<typeof useCommit>
const messagesDrawn = new Set<string>()
const lists = Promise.withResolvers<void>()
interface CommittingProps {
  changed?: string[]
  /** What is staged of them, and was when a diff was opened. */
  blob?: string
  read?: string
  /** Settles once all is read again. */
  news?: Promise<void>
  open?: boolean
  branch?: string
  ahead?: number
}
function Committing(props: CommittingProps) {
  const { changed = ['lamp.ts'], blob = 'a1', read, news = lists.promise } = props
  const { open = true, branch = level.branch, ahead = 0 } = props
  const holding = (name: string, blob: string) => ({ ...file(name, true), blob })
  const files = changed.map(name => ({ ...file(name, true), inCommit: holding(name, blob) }))
  commit = useCommit({
    open,
    draftScope: 'here',
    git: { data: { ...level, branch, ahead }, run },
    staged: files,
    changed: files,
    read: new Map(read ? [['lamp.ts', holding('lamp.ts', read)]] : []),
    onChanged: () => news,
  })
  const { message } = commit
  useLayoutEffect(() => void messagesDrawn.add(message))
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

test('a commit is asked for with what stood there when the sheet opened, or was read before', async () => {
  const asked = async () => {
    await act(async () => commit.commit())
    const { files } = running.at(-1)!.action as { files: ChangedFile[] }
    await act(async () => running.at(-1)!.fail(new Error('changed')))
    return files.map(({ blob }) => blob)
  }
  await act(async () => root.render(<Committing />))
  await act(async () => root.render(<Committing blob="b2" />))
  expect(await asked()).toEqual(['a1'])
  // It was told, and the lists have it now.
  expect(await asked()).toEqual(['b2'])
  // The files show before the rest of the news: whoever presses then has seen them.
  const news = new Promise<void>(() => {})
  await act(async () => root.render(<Committing blob="b2" news={news} />))
  await asked()
  await act(async () => root.render(<Committing blob="c3" news={news} />))
  expect(await asked()).toEqual(['c3'])
  await act(async () => root.render(null))
  await act(async () => root.render(<Committing blob="b2" read="a1" />))
  expect(await asked()).toEqual(['a1'])
})

test('a push takes what its button says by now, from the branch that stood there when the sheet opened', async () => {
  await act(async () => root.render(<Committing />))
  await act(async () => root.render(<Committing branch="storm" ahead={2} />))
  await act(async () => void commit.sync())
  expect(running.at(-1)!.action).toMatchObject({ action: 'sync', seen: { branch: 'lamps', ahead: 2 } })
  await act(async () => running.at(-1)!.fail(new Error('changed')))
})

test.each([
  ['was refused, also when an agent commits the files', new Error('hook'), 1],
  ['never left the phone, also when an agent commits the files', unreachable(), 1],
  ['was lost on its way, also when an agent puts the files aside', new Unconfirmed(), 0],
])('the message of a commit stays that %s', async (_, failure, ahead) => {
  await act(async () => root.render(<Committing />))
  await act(async () => commit.write('Mend the lamp'))
  await act(async () => commit.commit())
  await act(async () => running.at(-1)!.fail(failure))
  await act(async () => root.render(<Committing changed={[]} ahead={ahead} />))
  expect(commit.message).toBe('Mend the lamp')
  await act(async () => commit.write(''))
})

test('a message that the computer writes takes the place of the last one, and not of what is written meanwhile', async () => {
  await act(async () => root.render(<Committing />))
  await act(async () => commit.write('Mend'))
  for (const [meanwhile, then] of [
    ['Mend', 'Change lamp.ts'],
    ['Mend the lamp', 'Mend the lamp'],
  ] as const) {
    await act(async () => void commit.generate())
    // In another window: this one's field waits.
    await act(async () => commit.write(meanwhile))
    await act(async () => running.at(-1)!.done({ message: 'Change lamp.ts' }))
    expect(commit.message).toBe(then)
  }
  await act(async () => commit.write(''))
})

test('a message goes along when another branch is checked out while it is written, and takes the place of no other', async () => {
  const at = async (branch: string, open = true) => {
    await act(async () => root.render(<Committing branch={branch} open={open} />))
    return commit.message
  }
  await at('lamps')
  await act(async () => commit.write('Mend the la'))
  messagesDrawn.clear()
  expect([await at('storm'), await at('storm', false)]).toEqual(['Mend the la', 'Mend the la'])
  // Emptied for a moment, the field would lose the place in which he writes.
  expect([...messagesDrawn]).toEqual(['Mend the la'])
  expect([await at('lamps', false), await at('lamps')]).toEqual(['', ''])
  await act(async () => commit.write('Paint it'))
  expect(await at('storm')).toBe('Mend the la')
  // What is being committed is the other branch's until it was refused there.
  await at('lamps')
  await act(async () => commit.commit())
  await at('calm')
  expect(keptText('commit:here:calm').read()).toBe('')
  await act(async () => running.at(-1)!.fail(new Error('changed')))
  expect(commit.message).toBe('Paint it')
  await act(async () => commit.write(''))
  await at('storm')
  await act(async () => commit.write(''))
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
  await act(async () => root.render(<Committing changed={['boat.ts']} ahead={1} />))
  expect(commit.message).toBe('')
  // The next one is another one from its first letter.
  for (const typed of ['S', 'Storm ', 'Storm in the night']) {
    await act(async () => commit.write(typed))
    expect(commit.message).toBe(typed)
  }
  // Also where the agent has gone on to another branch since.
  await act(async () => commit.commit())
  await act(async () => running.at(-1)!.fail(new Unconfirmed()))
  await act(async () => root.render(<Committing branch="storm" changed={[]} ahead={2} />))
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
