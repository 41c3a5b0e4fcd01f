/*
 * Runs file requests against a scripted computer and checks which path each name resolves to and
 * how many folder lookups that takes. The set `existingFiles` plays the computer's disk: the
 * scripted responses consult it when a request arrives, so a test fills it before it sends one.
 * `setProjects` delivers the projects and chats that the resolution waits for. Reading a file
 * returns its own path as the contents, which shows the folder that was chosen.
 */
import { beforeEach, expect, test } from 'vitest'
import type { FilePathRef } from '../conversation/conversationTypes'
import { ComputerReportedError, TarnRpcError } from '../link/requestErrors'
import { sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { filesModule } from './fileMethods'
import { textFileModule } from './textFileMethods'

/**
 * Created anew for each test, so that lookups and grants remembered per computer don't leak into
 * the next one.
 */
let computer: ScriptedComputer
/**
 * Absolute paths, compared as exact strings. `beforeEach` doesn't reset this, so a test that
 * reaches the default lookups must assign it.
 */
let existingFiles: Set<string>
/**
 * Counts requests for folder lookups, not the names in them. Preview grants aren't counted.
 */
let requestCount: number

/**
 * The kind matters: a "group" is also searched in its linked projects, while a "project" is
 * searched only in its own folder or worktree.
 */
function setProjects() {
  const folder = (id: string, kind: 'project' | 'group' | 'chat') => ({
    id,
    kind,
    title: id,
    workspaceRoot: `/work/${id}`,
    updatedAt: '',
  })
  computer.setLists(
    [
      folder('shop', 'project'),
      folder('ada', 'group'),
      folder('bea', 'group'),
      folder('lamp', 'project'),
      folder('home', 'chat'),
    ],
    [
      sampleThread({ id: 'worker', projectId: 'shop', worktreePath: '/copies/shop' }),
      sampleThread({ id: 'bea in a room', projectId: 'bea' }),
    ],
  )
}

beforeEach(() => {
  computer = new ScriptedComputer([textFileModule, filesModule])
  computer.link.respond('git.listBranches', () => ({
    branches: [{ name: 'copy', worktreePath: '/copies/shop' }],
  }))
  // "gone" is missing from the projects in `setProjects`, so it has no folder and is skipped. A
  // search for "ada" therefore covers `/work/ada` and `/work/lamp`, which costs two lookups.
  const ada = { agentKind: 'tarnbot', configured: true, coordinatorThreadId: 't', projectId: 'ada' }
  computer.link.respond('projectAgent.listSummaries', () => ({
    summaries: [{ ...ada, linkedProjectIds: ['lamp', 'gone'] }],
  }))
  requestCount = 0
  // Counts before it can throw, so refused requests are included.
  computer.link.respond('projects.resolveWorkspaceFileReferences', payload => {
    requestCount++
    const { cwd, relativePaths } = payload as { cwd: string; relativePaths: string[] }
    // One overlong name fails the whole request, including its valid names.
    if (relativePaths.some(path => path.length > 255))
      throw new ComputerReportedError('No file has such a name.')
    return { relativePaths: relativePaths.map(path => (existingFiles.has(`${cwd}/${path}`) ? path : null)) }
  })
  // Answers for absolute paths outside the searched folders. The error counts as a refusal, which
  // the resolution treats as "no such file".
  computer.link.respond('projects.createLocalFilePreviewGrant', payload => {
    const { path } = payload as { path: string }
    if (!existingFiles.has(path)) throw new TarnRpcError('There is no such file.')
    return { grant: path }
  })
  // Doesn't check `existingFiles`, so a test can also see the path that is read when no file was
  // found.
  computer.link.respond('projects.readFile', payload => {
    const { cwd, relativePath } = payload as { cwd: string; relativePath: string }
    return { relativePath, contents: `${cwd}/${relativePath}` }
  })
})

const oil = 'library/oil.md'
// The columns are the title, the reference, the files that exist, the path that is read and the
// number of folder lookups. In the second row, `library/oil.md` is first looked up in `/work/shop`
// and not found; then the guess `src/library/oil.md` is found, which makes two. A guess in `/tmp`
// adds a grant instead, so that row stays at one.
test.each<[string, FilePathRef, there: string[], read: string, questions: number]>([
  [
    'at the path as written',
    { projectId: 'shop', path: `/work/shop/src/${oil}`, named: oil },
    [`/work/shop/src/${oil}`, `/work/shop/${oil}`],
    `/work/shop/${oil}`,
    1,
  ],
  [
    'in the folder that the agent searched',
    { projectId: 'shop', path: `/work/shop/src/${oil}`, named: oil },
    [`/work/shop/src/${oil}`],
    `/work/shop/src/${oil}`,
    2,
  ],
  [
    "in the chat's worktree, even if the guessed path is in the project's own folder",
    { projectId: 'shop', worktreePath: '/copies/shop', path: `/work/shop/${oil}`, named: oil },
    [`/copies/shop/${oil}`, `/work/shop/${oil}`],
    `/copies/shop/${oil}`,
    1,
  ],
  [
    'in a folder outside of the project',
    { projectId: 'shop', path: `/tmp/${oil}`, named: oil },
    [`/tmp/${oil}`],
    `/tmp/${oil}`,
    1,
  ],
  [
    'without a lookup if the name and the guessed path mean the same file',
    { projectId: 'shop', path: `/work/shop/${oil}`, named: oil },
    [],
    `/work/shop/${oil}`,
    0,
  ],
  [
    'at the path as written if no file is found',
    { projectId: 'shop', path: `/tmp/${oil}`, named: oil },
    [],
    `/work/shop/${oil}`,
    1,
  ],
  [
    "in the Tarnbot's own folder, even if the guessed path is in one of its projects",
    { projectId: 'ada', path: `/work/lamp/${oil}`, named: oil },
    [`/work/ada/${oil}`, `/work/lamp/${oil}`],
    `/work/ada/${oil}`,
    2,
  ],
  [
    "in the user's home folder",
    { projectId: 'shop', path: `/work/shop/~/${oil}`, named: `~/${oil}` },
    [`/home/me/${oil}`],
    `/home/me/${oil}`,
    0,
  ],
  ['in the folder of its chat', { threadId: 'worker', path: oil }, [], `/copies/shop/${oil}`, 0],
  [
    "in the folder of its chat, even if the phone knows only the chat's hub",
    { projectId: 'ada', threadId: 'worker', path: `/work/shop/${oil}`, named: oil },
    [`/work/ada/${oil}`, `/copies/shop/${oil}`],
    `/copies/shop/${oil}`,
    1,
  ],
  [
    'in the folder of the Tarnbot that named it, even if another one replies first in their room',
    { projectId: 'ada', threadId: 'bea in a room', path: oil },
    [`/work/ada/${oil}`, `/work/bea/${oil}`],
    `/work/ada/${oil}`,
    2,
  ],
  [
    "in one of the Tarnbot's projects",
    { projectId: 'ada', path: oil },
    [`/work/lamp/${oil}`],
    `/work/lamp/${oil}`,
    2,
  ],
])('a file that an agent names is read %s', async (_, ref, files, expectedPath, expectedRequestCount) => {
  existingFiles = new Set(files)
  // A reloaded page requests the file before it has received the list of projects.
  const file = computer.adapter.request('project.file', { ref })
  // Must come after the request and before its `await`, because the resolution waits for these
  // lists.
  setProjects()
  expect(await file).toMatchObject({ text: expectedPath })
  expect(requestCount).toBe(expectedRequestCount)
})

test('looks up names without contacting the hosts that some of them contain', async () => {
  setProjects()
  existingFiles = new Set(['/work/shop/a.md', '/tmp/b.md'])
  const paths = ['a.md', '/tmp/b.md', '\\\\evil\\share\\c.md', '//evil/share/c.md', 'file://evil/c.md']
  // Matched to `paths` by position: the fourth name has a guess with a host too, and the fifth has
  // none.
  const guesses = [undefined, undefined, undefined, '\\\\evil\\c.md']
  const question = { projectId: 'shop', paths, guesses }
  expect(await computer.adapter.request('project.resolveFiles', question)).toEqual({
    paths: ['a.md', '/tmp/b.md', null, null, null],
  })
  // Null results alone wouldn't prove this, since a request could have carried the host and
  // failed.
  expect(JSON.stringify(computer.link.requests)).not.toContain('evil')
})

test('finds files in the home folder, which may contain the project', async () => {
  computer.link.respond('server.getConfig', () => ({ homeDir: '/work' }))
  setProjects()
  // With `/work` as the home folder, `~/shop/a.md` becomes `/work/shop/a.md`, which is inside the
  // project and is returned as `a.md`. `~/b.md` lies outside, so it stays absolute and needs a
  // grant.
  existingFiles = new Set(['/work/shop/a.md', '/work/b.md'])
  const paths = ['~/shop/a.md', '~/b.md', '~/c.md']
  expect(await computer.adapter.request('project.resolveFiles', { projectId: 'shop', paths })).toEqual({
    paths: ['a.md', '/work/b.md', null],
  })
})

test('finds files in the home folder of a Windows computer', async () => {
  computer.link.respond('server.getConfig', () => ({ homeDir: 'C:\\Users\\ann' }))
  setProjects()
  existingFiles = new Set(['C:\\Users\\ann\\notes\\a.md'])
  // Both spellings must expand to the same backslash path, because the set matches only the exact
  // string.
  const paths = ['~/notes/a.md', '~\\notes\\a.md']
  expect(await computer.adapter.request('project.resolveFiles', { projectId: 'shop', paths })).toEqual({
    paths: Array(2).fill('C:\\Users\\ann\\notes\\a.md'),
  })
})

test("an invalid file name doesn't keep the other files from being found", async () => {
  setProjects()
  existingFiles = new Set(['/work/shop/a.md', '/work/shop/b.md', '/work/shop/c.md'])
  // The four names are refused together, but README.md is accepted, so the list is halved. `b.md`
  // and `c.md` succeed as a pair; the first half is split again, and only the long name is refused
  // alone.
  const paths = ['a.md', `${'n'.repeat(256)}.md`, 'b.md', 'c.md']
  expect(await computer.adapter.request('project.resolveFiles', { projectId: 'shop', paths })).toEqual({
    paths: ['a.md', null, 'b.md', 'c.md'],
  })
})

test("doesn't look up every single name in a folder that the computer refuses to read", async () => {
  setProjects()
  // Replaces the response from `beforeEach`, so it has to count for itself.
  computer.link.respond('projects.resolveWorkspaceFileReferences', () => {
    requestCount++
    throw new ComputerReportedError('This folder is not for phones.')
  })
  const paths = Array.from({ length: 40 }, (_, i) => `${i}.md`)
  const response = await computer.adapter.request('project.resolveFiles', { projectId: 'shop', paths })
  expect(response).toEqual({ paths: paths.map(() => null) })
  // One request for the names and one for README.md. Halving 40 names down to single ones would
  // take 79 requests.
  expect(requestCount).toBe(2)
})

test('combines the lookups of many rows into few requests', async () => {
  setProjects()
  existingFiles = new Set(['/work/shop/1.md'])
  // The offsets 0, 30 and 60 give 90 different names, of which only `1.md` exists.
  const resolveFrom = (from: number) =>
    computer.adapter.request('project.resolveFiles', {
      projectId: 'shop',
      paths: Array.from({ length: 30 }, (_, i) => `${from + i}.md`),
    })
  // Not awaited yet, so that the file request below is made while these lookups are still under
  // way.
  const rows = Promise.all([resolveFrom(0), resolveFrom(30), resolveFrom(60)])
  const ref = { projectId: 'shop', path: '/tmp/1.md', named: '1.md' }
  expect(await computer.adapter.request('project.file', { ref })).toMatchObject({ text: '/work/shop/1.md' })
  const responses = (await rows) as { paths: (string | null)[] }[]
  expect(responses.flatMap(({ paths }) => paths.filter(Boolean))).toEqual(['1.md'])
  // Four callers share two requests. The guess `/tmp/1.md` isn't needed, because the name itself
  // is found in the project.
  expect(requestCount).toBe(2)
})
