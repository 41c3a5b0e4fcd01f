// Git actions apply only to what the user saw. These tests change a real repository after its state was shown.
import { execFileSync } from 'node:child_process'
import {
  appendFileSync,
  chmodSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  renameSync,
  rmSync,
  symlinkSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest'
import type { TarnAdapter } from '../adapter/tarnAdapter'
import type { CommandParams, CommandResult, ComputerCommandName } from '../methods/command'
import { pairedAdapter } from '../testing/pairedAdapter'

/**
 * Plays two parts against one real repository: `git` changes it directly, as an agent could, while
 * `request` sends the phone's actions through a paired adapter to a demo desktop. A typical test
 * takes a snapshot with `changes` or `branch`, changes the repository afterwards, and expects an
 * action with the old snapshot to be refused. All tests share the repository, the desktop and the
 * adapter, and each starts from `origin/main`. The last test pushes and so moves `origin/main`
 * itself; a test placed after it would start from other files.
 */
const projectId = 'project-lighthouse'
const folder = mkdtempSync(path.join(tmpdir(), 'tarn-seen-'))
const root = path.join(folder, 'home', 'lighthouse')
const pathOf = (name: string) => path.join(root, name)
/**
 * Throws if git exits with an error, so a failed setup step ends the test, and a merge conflict
 * can be expected with `toThrow`. The name and email are passed along because commits need them
 * even where git has none configured.
 */
const git = (...args: string[]) =>
  execFileSync('git', ['-c', 'user.name=Agent', '-c', 'user.email=agent@example.com', ...args], {
    cwd: root,
    encoding: 'utf8',
    stdio: 'pipe',
  })

let desktop: DemoDesktop
let phone: TarnAdapter
/**
 * Every call gets a new id, so pressing the same button twice sends two separate actions.
 */
const request = <Name extends ComputerCommandName>(name: Name, params: CommandParams<Name>) =>
  phone.request(name, params as object, crypto.randomUUID()) as Promise<CommandResult<Name>>
const changes = async () => (await request('project.changes', { projectId })).files
const findChange = async (relative: string) => (await changes()).find(file => file.relative === relative)
const branch = () => request('project.git', { projectId })
/**
 * Sends only the staged versions of the given files; files without one are left out. The branch is
 * read just before sending, so a refusal comes from the staged files and not from an outdated
 * branch.
 */
const commit = async (files: Awaited<ReturnType<typeof changes>>) =>
  request('project.gitAction', {
    ...{ projectId, action: 'commit', message: 'Light it', seen: await branch() },
    files: files.flatMap(({ stagedVersion }) => stagedVersion ?? []),
  })

beforeAll(async () => {
  desktop = await startDemoDesktop({ folder })
  phone = await pairedAdapter(desktop)
  await changes()
})
beforeEach(() => {
  // This also ends a merge that a test left unfinished. It moves whichever branch is checked out,
  // so a test that switches has to return to `main`. Branches that tests create stay.
  git('reset', '--quiet', '--hard', 'origin/main')
  git('clean', '--quiet', '--force')
})
afterAll(async () => {
  phone.dispose()
  await desktop.close()
  rmSync(folder, { recursive: true, force: true })
})

// Both texts are one line of the same length, so path, status and size are equal before and after.
// Only the content's blob id can reveal the change.
test('a commit fails if a staged file has changed since it was shown', async () => {
  writeFileSync(pathOf('README.md'), 'Light\n')
  git('add', 'README.md')
  const shownChanges = await changes()
  writeFileSync(pathOf('README.md'), 'Night\n')
  git('add', 'README.md')
  await expect(commit(shownChanges)).rejects.toThrow('“README.md” has changed since you viewed it')
  // The refused commit must have left the index alone, so a fresh list is enough to commit.
  await commit(await changes())
  expect(git('show', 'HEAD:README.md')).toBe('Night\n')
})

test('a commit fails if another file was moved to the name of a shown file', async () => {
  writeFileSync(pathOf('notes.md'), 'Light\n')
  git('add', '.')
  const shownChanges = await changes()
  // One staged file was shown and one is staged now, both named `notes.md`. Only the old name
  // `src/lamp.ts`, which was never shown, gives the change away.
  git('mv', '--force', 'src/lamp.ts', 'notes.md')
  await expect(commit(shownChanges)).rejects.toThrow('The staged files have changed')
  await commit(await changes())
  expect(git('log', '-1', '--format=', '--name-status').trim()).toBe('R100\tsrc/lamp.ts\tnotes.md')
})

test('a commit fails if other content was written under the new name of a moved file', async () => {
  const lamp = git('show', 'HEAD:src/lamp.ts')
  git('mv', 'README.md', 'notes.md')
  const moved = await changes()
  // With `README.md` back in place, `notes.md` is no longer a move but a plain added file. Its
  // path still matches the shown one, so its content has to be compared.
  git('restore', '--source=HEAD', '--staged', '--worktree', 'README.md')
  writeFileSync(pathOf('notes.md'), 'SECRET=1\n')
  git('add', '.')
  await expect(commit(moved)).rejects.toThrow('“notes.md” has changed since you viewed it')
  // Now the reverse: a deleted and an added file are shown. Once `notes.md` gets the content of
  // the deleted file, git reports a single move without a blob id. The id of the shown
  // `src/lamp.ts` is used instead, and differs from that of the shown `notes.md`.
  git('rm', '--quiet', 'src/lamp.ts')
  const cameAndWent = await changes()
  writeFileSync(pathOf('notes.md'), lamp)
  git('add', '.')
  await expect(commit(cameAndWent)).rejects.toThrow('“notes.md” has changed since you viewed it')
})

test('if only the new name of a moved file is staged, the deletion of the old one can still be staged', async () => {
  // Renamed without git, so the index still has `README.md` and knows nothing of the new name.
  renameSync(pathOf('README.md'), pathOf('GUIDE.md'))
  await request('project.gitAction', { projectId, action: 'stage', paths: ['GUIDE.md'] })
  const shownChanges = await changes()
  expect(shownChanges).toMatchObject([
    { relative: 'GUIDE.md', status: 'added', staged: true, unstaged: false },
    { relative: 'README.md', status: 'deleted', staged: false, unstaged: true },
  ])
  // While the old name is still in the index, git sees an added file and no move.
  expect(shownChanges[0]).not.toHaveProperty('movedFrom')
  await request('project.gitAction', { projectId, action: 'stageAll', paths: ['README.md'] })
  // The user commits before the list is loaded again.
  await commit(shownChanges.map(file => ({ ...file, stagedVersion: file })))
  // Two files were shown, but git now reports one move. `expectSameStagedFiles` drops the old name
  // from the shown files, which leaves one against one, and the commit goes through.
  expect(git('log', '-1', '--format=', '--name-status').trim()).toBe('R100\tREADME.md\tGUIDE.md')
  expect(await changes()).toEqual([])
})

// Naming the new path unstages both halves of the move. Naming only the old path unstages just the
// deletion, so the added file stays. The change to `src/lamp.ts` is there to show that other
// staged files are not touched.
test.each([
  ['unstage', 'GUIDE.md', 'M\tsrc/lamp.ts'],
  ['unstageAll', 'GUIDE.md', 'M\tsrc/lamp.ts'],
  // The list still shows a deleted and an added file.
  ['unstage', 'README.md', 'A\tGUIDE.md\nM\tsrc/lamp.ts'],
] as const)(
  'after README.md was moved to GUIDE.md, "%s" of %s leaves "%s" staged',
  async (action, name, staged) => {
    git('mv', 'README.md', 'GUIDE.md')
    appendFileSync(pathOf('src/lamp.ts'), '// Light\n')
    git('add', 'src/lamp.ts')
    await request('project.gitAction', { projectId, action, paths: [name] })
    expect(git('diff', '--cached', '--name-status').trim()).toBe(staged)
  },
)

test('if a moved file is rewritten after staging, only its new name is listed', async () => {
  git('mv', 'README.md', 'GUIDE.md')
  writeFileSync(pathOf('GUIDE.md'), 'Rewritten\n')
  // The array must match in length too, so a separate entry for the deleted `README.md` would fail
  // here.
  expect(await changes()).toMatchObject([{ relative: 'GUIDE.md', staged: true, unstaged: true }])
  await request('project.gitAction', { projectId, action: 'stageAll', paths: ['GUIDE.md'] })
  await commit(await changes())
  // An empty list shows that the deletion of the old name was committed as well.
  expect(await changes()).toEqual([])
})

test('a staged change is still listed after its file was restored in the folder, until the restored file is staged', async () => {
  appendFileSync(pathOf('README.md'), 'SECRET=1\n')
  git('add', 'README.md')
  // Without `--staged`, the index keeps the added line while the folder equals the latest commit
  // again. Comparing only the folder with that commit would show nothing, yet a commit would
  // contain the line.
  git('restore', '--source=HEAD', '--worktree', 'README.md')
  const file = await findChange('README.md')
  expect(file).toMatchObject({ staged: true, unstaged: true, additions: 1, stagedVersion: { additions: 1 } })
  await request('project.gitAction', { projectId, action: 'stage', paths: ['README.md'] })
  expect(await findChange('README.md')).toBeUndefined()
})

test('a file that became a link or an executable is shown as such, and committed that way', async () => {
  unlinkSync(pathOf('README.md'))
  // Git stores a link as a file whose content is the target path, hence the one added line below.
  // The target doesn't have to exist.
  symlinkSync('/home/demo/.ssh/id_ed25519', pathOf('README.md'))
  chmodSync(pathOf('src/lamp.ts'), 0o755)
  writeFileSync(pathOf('run.sh'), 'echo\n', { mode: 0o755 })
  const shownChanges = await changes()
  const [link, program, added] = ['README.md', 'src/lamp.ts', 'run.sh'].map(name =>
    shownChanges.find(({ relative }) => relative === name),
  )
  expect(link).toMatchObject({ status: 'modified', became: 'link', additions: 1 })
  expect([program, added]).toMatchObject([{ became: 'program' }, { status: 'added', became: 'program' }])
  const paths = shownChanges.map(({ relative }) => relative)
  await request('project.gitAction', { projectId, action: 'stageAll', paths })
  // The list was loaded before staging, so a link or an executable must compare as equal whether
  // it is staged or not.
  await commit(shownChanges.map(file => ({ ...file, stagedVersion: file })))
  expect(await changes()).toEqual([])
})

test('stages all shown files, including one in conflict, but no file that was added since', async () => {
  // `--force-create` is needed because another test uses the same branch name, and branches
  // outlive the reset.
  git('switch', '--quiet', '--force-create', 'other')
  writeFileSync(pathOf('README.md'), 'Other\n')
  git('commit', '--quiet', '--all', '--message', 'Other')
  git('switch', '--quiet', 'main')
  writeFileSync(pathOf('README.md'), 'Main\n')
  git('commit', '--quiet', '--all', '--message', 'Main')
  expect(() => git('merge', 'other')).toThrow()
  const paths = (await changes()).map(({ relative }) => relative)
  // Written after `paths` was read. `stageAll` stages only files that are both changed now and
  // among the shown paths.
  writeFileSync(pathOf('.env'), 'SECRET=1\n')
  await request('project.gitAction', { projectId, action: 'stageAll', paths })
  expect(git('diff', '--cached', '--name-only')).toBe('README.md\n')
})

test('a changed file that the merged branch has deleted can be staged, and then the merge can be committed', async () => {
  git('switch', '--quiet', '--force-create', 'other')
  git('rm', '--quiet', 'README.md')
  // Gives the merge something to commit. Once `README.md` is staged with the content it has on
  // `main`, it no longer differs from the latest commit, and without this file the commit would be
  // refused because nothing is staged.
  writeFileSync(pathOf('notes.md'), 'Light\n')
  git('add', '.')
  git('commit', '--quiet', '--message', 'Other')
  git('switch', '--quiet', 'main')
  writeFileSync(pathOf('README.md'), 'Main\n')
  git('commit', '--quiet', '--all', '--message', 'Main')
  expect(() => git('merge', 'other')).toThrow()
  expect(await findChange('README.md')).toMatchObject({ status: 'modified', staged: false, unstaged: true })
  await request('project.gitAction', { projectId, action: 'stage', paths: ['README.md'] })
  await commit(await changes())
  expect([await changes(), git('show', 'HEAD:README.md')]).toEqual([[], 'Main\n'])
})

test('what the user stages or checks out while a slow commit is running, happens after the commit', async () => {
  git('branch', 'storm')
  for (const name of ['notes.md', 'later.md']) writeFileSync(pathOf(name), 'Light\n')
  await request('project.gitAction', { projectId, action: 'stage', paths: ['notes.md'] })
  const seen = await branch()
  const files = (await changes()).flatMap(({ stagedVersion }) => stagedVersion ?? [])
  const pressCommit = () =>
    request('project.gitAction', { projectId, action: 'commit', message: 'Light it', seen, files })
  const hook = pathOf('.git/hooks/pre-commit')
  mkdirSync(path.dirname(hook), { recursive: true })
  // The marker file tells the test that the commit has begun, and the pause keeps it running. The
  // marker lies in `.git`, so it isn't listed as a change.
  writeFileSync(hook, '#!/bin/sh\ntouch .git/hook-runs\nsleep 0.5\n', { mode: 0o755 })
  const running = pressCommit()
  // Sent any earlier, the other requests might arrive before the commit, and the test would prove
  // nothing about their order.
  await vi.waitFor(() => expect(existsSync(pathOf('.git/hook-runs'))).toBe(true))
  await Promise.all([
    running,
    // The user has left and reopened the page, which still shows the files as staged.
    pressCommit(),
    request('project.gitAction', { projectId, action: 'stage', paths: ['later.md'] }),
    request('project.gitAction', { projectId, action: 'checkout', branch: 'storm', seen }),
  ]).finally(() => rmSync(hook))
  // Lists the files of all new commits on `main`. `later.md` would appear here if it had been
  // staged too early.
  expect(git('log', '--format=', '--name-only', 'origin/main..main')).toBe('notes.md\n')
  expect([git('branch', '--show-current'), git('diff', '--cached', '--name-only')]).toEqual([
    'storm\n',
    'later.md\n',
  ])
  // Otherwise the next reset would move `storm` and leave `main` with the new commit.
  git('switch', '--quiet', 'main')
})

test('switches to a new branch even if it can’t be published, but not to a branch that existed before', async () => {
  const origin = git('remote', 'get-url', 'origin').trim()
  // The remote still exists, so publishing is attempted, but it can't succeed.
  git('remote', 'set-url', 'origin', '/nowhere')
  const create = async () =>
    request('project.gitAction', {
      ...{ projectId, action: 'createBranch', branch: 'gale', seen: await branch() },
    })
  try {
    await expect(create()).rejects.toThrow('created the branch and switched to it, but couldn’t publish it')
    expect((await branch()).branch).toBe('gale')
    git('switch', '--quiet', 'main')
    // `gale` was already in the list loaded before this attempt, so the failure isn't taken for
    // one of publishing alone, and no switch follows.
    await expect(create()).rejects.toThrow('already exists')
    expect((await branch()).branch).toBe('main')
  } finally {
    // The next test pushes to this remote, so it is restored even if an expectation fails.
    git('remote', 'set-url', 'origin', origin)
  }
})

test('pushes the commit that was shown, or nothing', async () => {
  writeFileSync(pathOf('README.md'), 'Light\n')
  git('commit', '--quiet', '--all', '--message', 'Light')
  const push = (seen: Awaited<ReturnType<typeof branch>>) =>
    request('project.gitAction', { projectId, action: 'sync', seen })
  const shownBranch = await branch()
  writeFileSync(pathOf('.env'), 'SECRET=1\n')
  git('add', '.env')
  // Amending replaces the commit but leaves `main` one ahead, as before. Only the commit id shows
  // that the content is different.
  git('commit', '--quiet', '--amend', '--no-edit')
  await expect(push(shownBranch)).rejects.toThrow('This has changed')
  // Creating a branch also publishes the commits that it starts from, so it has to fail as well.
  const create = { action: 'createBranch', branch: 'calm', seen: shownBranch } as const
  await expect(request('project.gitAction', { projectId, ...create })).rejects.toThrow('This has changed')
  expect(git('branch', '--list', 'calm')).toBe('')
  expect(git('rev-list', '--count', 'origin/main..main').trim()).toBe('1')
  const amended = await branch()
  // Git sometimes packs its refs: the file with the branch's latest commit is then gone, and pushing must still work.
  git('pack-refs', '--all')
  // The id can't be read from the packed refs, so `expectSameCommits` falls back to the seen one.
  // The branch name, upstream and counts still have to match.
  await push(amended)
  expect(git('rev-list', '--count', 'origin/main..main').trim()).toBe('0')
})
