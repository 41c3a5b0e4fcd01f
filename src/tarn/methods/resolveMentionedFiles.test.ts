import { beforeEach, expect, test } from 'vitest'
import type { FilePathRef } from '../conversation/types'
import { ComputerReportedError, TarnRpcError } from '../link/failures'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { filesModule } from './files'
import { textFileModule } from './textFile'

let computer: ScriptedComputer
let existingFiles: Set<string>
let requestCount: number

function setProjects() {
  const folder = (id: string, kind: 'project' | 'group' | 'chat') => ({
    id,
    kind,
    title: id,
    workspaceRoot: `/work/${id}`,
    updatedAt: '',
  })
  computer.setLists(
    [folder('shop', 'project'), folder('ada', 'group'), folder('lamp', 'project'), folder('home', 'chat')],
    [],
  )
}

beforeEach(() => {
  computer = new ScriptedComputer([textFileModule, filesModule])
  computer.link.respond('git.listBranches', () => ({
    branches: [{ name: 'copy', worktreePath: '/copies/shop' }],
  }))
  const ada = { agentKind: 'tarnbot', configured: true, coordinatorThreadId: 't', projectId: 'ada' }
  computer.link.respond('projectAgent.listSummaries', () => ({
    summaries: [{ ...ada, linkedProjectIds: ['lamp', 'gone'] }],
  }))
  requestCount = 0
  computer.link.respond('projects.resolveWorkspaceFileReferences', payload => {
    requestCount++
    const { cwd, relativePaths } = payload as { cwd: string; relativePaths: string[] }
    if (relativePaths.some(path => path.length > 255))
      throw new ComputerReportedError('No file has such a name.')
    return { relativePaths: relativePaths.map(path => (existingFiles.has(`${cwd}/${path}`) ? path : null)) }
  })
  computer.link.respond('projects.createLocalFilePreviewGrant', payload => {
    const { path } = payload as { path: string }
    if (!existingFiles.has(path)) throw new TarnRpcError('There is no such file.')
    return { grant: path }
  })
  computer.link.respond('projects.readFile', payload => {
    const { cwd, relativePath } = payload as { cwd: string; relativePath: string }
    return { relativePath, contents: `${cwd}/${relativePath}` }
  })
})

const oil = 'library/oil.md'
test.each<[string, FilePathRef, there: string[], read: string, questions: number]>([
  [
    'as it was written',
    { projectId: 'shop', path: `/work/shop/src/${oil}`, named: oil },
    [`/work/shop/src/${oil}`, `/work/shop/${oil}`],
    `/work/shop/${oil}`,
    1,
  ],
  [
    'in the folder that was searched',
    { projectId: 'shop', path: `/work/shop/src/${oil}`, named: oil },
    [`/work/shop/src/${oil}`],
    `/work/shop/src/${oil}`,
    2,
  ],
  [
    'in the copy that the chat works in, though the project itself was spoken of',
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
    'without a question where both mean the same',
    { projectId: 'shop', path: `/work/shop/${oil}`, named: oil },
    [],
    `/work/shop/${oil}`,
    0,
  ],
  [
    'as written, where there is none',
    { projectId: 'shop', path: `/tmp/${oil}`, named: oil },
    [],
    `/work/shop/${oil}`,
    1,
  ],
  [
    'with the Tarnbot that names it, though only its project was spoken of',
    { projectId: 'ada', path: `/work/lamp/${oil}`, named: oil },
    [`/work/ada/${oil}`, `/work/lamp/${oil}`],
    `/work/ada/${oil}`,
    2,
  ],
  [
    'in a project of the Tarnbot',
    { projectId: 'ada', path: oil },
    [`/work/lamp/${oil}`],
    `/work/lamp/${oil}`,
    2,
  ],
])('a named file is read %s', async (_, ref, files, read, asked) => {
  existingFiles = new Set(files)
  // A page that was loaded anew asks before it knows the projects.
  const file = computer.adapter.request('project.file', { ref })
  setProjects()
  expect(await file).toMatchObject({ text: read })
  expect(requestCount).toBe(asked)
})

test('names are looked for without calling the hosts that some of them hold', async () => {
  setProjects()
  existingFiles = new Set(['/work/shop/a.md', '/tmp/b.md'])
  const paths = ['a.md', '/tmp/b.md', '\\\\evil\\share\\c.md', '//evil/share/c.md', 'file://evil/c.md']
  const guesses = [undefined, undefined, undefined, '\\\\evil\\c.md']
  const question = { projectId: 'shop', paths, guesses }
  expect(await computer.adapter.request('project.resolveFiles', question)).toEqual({
    paths: ['a.md', '/tmp/b.md', null, null, null],
  })
  expect(JSON.stringify(computer.link.requests)).not.toContain('evil')
})

test('a name that no file can have hides none of the others', async () => {
  setProjects()
  existingFiles = new Set(['/work/shop/a.md', '/work/shop/b.md', '/work/shop/c.md'])
  const paths = ['a.md', `${'n'.repeat(256)}.md`, 'b.md', 'c.md']
  expect(await computer.adapter.request('project.resolveFiles', { projectId: 'shop', paths })).toEqual({
    paths: ['a.md', null, 'b.md', 'c.md'],
  })
})

test('a folder that the computer refuses is not asked for name by name', async () => {
  setProjects()
  computer.link.respond('projects.resolveWorkspaceFileReferences', () => {
    requestCount++
    throw new ComputerReportedError('This folder is not for phones.')
  })
  const paths = Array.from({ length: 40 }, (_, i) => `${i}.md`)
  const found = await computer.adapter.request('project.resolveFiles', { projectId: 'shop', paths })
  expect(found).toEqual({ paths: paths.map(() => null) })
  expect(requestCount).toBe(2)
})

test('what many rows of a chat ask for goes together', async () => {
  setProjects()
  existingFiles = new Set(['/work/shop/1.md'])
  const resolveFrom = (from: number) =>
    computer.adapter.request('project.resolveFiles', {
      projectId: 'shop',
      paths: Array.from({ length: 30 }, (_, i) => `${from + i}.md`),
    })
  const rows = Promise.all([resolveFrom(0), resolveFrom(30), resolveFrom(60)])
  const ref = { projectId: 'shop', path: '/tmp/1.md', named: '1.md' }
  expect(await computer.adapter.request('project.file', { ref })).toMatchObject({ text: '/work/shop/1.md' })
  const found = (await rows) as { paths: (string | null)[] }[]
  expect(found.flatMap(({ paths }) => paths.filter(Boolean))).toEqual(['1.md'])
  expect(requestCount).toBe(2)
})
