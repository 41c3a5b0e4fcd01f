/*
 * Asks a scripted computer for files through the adapter and checks which request goes out and
 * what comes back as text. The scripted answers echo their question, so a test can read the chosen
 * folder, relative path and grant out of the returned text. Later tests replace single answers to
 * play errors, binary content and cut off files. Besides `project.file`, the library routes
 * `space.libraryText` and `tarnbot.document` are tested, with the same expectations for binary
 * files and byte order marks.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { MediaRef } from '../files/mediaRef'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { recordOrEmpty } from '../tools/payloadValues'
import { spaceModule } from './spacePageMethods'
import { tarnbotFilesModule } from './tarnbotFileMethods'
import { textFileModule } from './textFileMethods'

let computer: ScriptedComputer
const readFile = (ref: MediaRef) => computer.adapter.request('project.file', { ref })

// A new computer for each test, so an answer replaced in one test doesn't reach the next. The
// project's folder and its worktree `/copies/p` are known just from the answers set here.
beforeEach(() => {
  computer = new ScriptedComputer([textFileModule, spaceModule, tarnbotFilesModule])
  computer.setLists([{ id: 'p', title: 'P', workspaceRoot: '/work/p', updatedAt: '' }], [])
  computer.link.respond('git.listBranches', () => ({
    branches: [{ name: 'copy', worktreePath: '/copies/p' }],
  }))
  computer.link.respond('projects.createLocalFilePreviewGrant', question => ({
    grant: `for ${recordOrEmpty(question).path}`,
  }))
  // The payload comes back as the file's contents, which lets the table below compare the whole
  // request.
  computer.link.respond('projects.readFile', question => ({
    relativePath: recordOrEmpty(question).relativePath,
    contents: JSON.stringify(question),
    truncated: false,
  }))
})

// Columns: title, reference, expected payload of `projects.readFile`, expected path to show. The
// two root folder rows guard the trailing separator: "/etc/" is shortened to "/etc", but "/" and
// "C:\" must stay whole.
test.each<[string, MediaRef, object, string]>([
  [
    'inside the project',
    { path: 'a/b.ts', projectId: 'p' },
    { cwd: '/work/p', relativePath: 'a/b.ts' },
    'a/b.ts',
  ],
  [
    'by its absolute path',
    { path: '/work/p/a/b.ts', projectId: 'p' },
    { cwd: '/work/p', relativePath: 'a/b.ts' },
    'a/b.ts',
  ],
  [
    'in a git worktree of the project',
    { path: 'b.ts', projectId: 'p', worktreePath: '/copies/p' },
    { cwd: '/copies/p', relativePath: 'b.ts' },
    'b.ts',
  ],
  [
    'outside of the project, with a grant',
    { path: '/etc/b.ts', projectId: 'p' },
    { cwd: '/etc', relativePath: 'b.ts', previewGrant: 'for /etc/b.ts' },
    'b.ts',
  ],
  [
    'in the root folder of the disk',
    { path: '/b.ts' },
    { cwd: '/', relativePath: 'b.ts', previewGrant: 'for /b.ts' },
    'b.ts',
  ],
  [
    'in the root folder of a Windows drive',
    { path: 'C:\\b.ts' },
    { cwd: 'C:\\', relativePath: 'b.ts', previewGrant: 'for C:\\b.ts' },
    'b.ts',
  ],
])('reads a text file %s', async (_, ref, question, path) => {
  const content = await readFile(ref)
  expect(content).toMatchObject({ path, kind: 'code' })
  // Compares the whole payload, so a grant that is sent for a file inside the project fails the
  // test too.
  expect(JSON.parse((content as { text: string }).text)).toEqual(question)
})

test('never reads a folder that the computer doesn’t list, and never contacts a host that a path names', async () => {
  // The first reference names a worktree that `git.listBranches` doesn't report. The others are
  // network paths, including one with a leading space and mixed separators.
  for (const ref of [
    { path: 'b.ts', projectId: 'p', worktreePath: '/etc' },
    ...['//evil.example/share/b.ts', '\\\\evil.example\\b.ts', ' /\\evil.example/b.ts'].map(path => ({
      path,
    })),
  ])
    await expect(readFile(ref)).rejects.toThrow()
  // An error alone isn't enough: neither a grant nor a read may have been requested before it.
  expect(computer.link.requests.filter(({ tag }) => tag.startsWith('projects.'))).toEqual([])
})

test("doesn't read binary files as text", async () => {
  expect(await readFile({ path: 'a.png', projectId: 'p' })).toMatchObject({ kind: 'image', text: '' })
  computer.link.respond('projects.readFile', () => {
    throw new Error('This is a Binary file.')
  })
  // The name promises code, so the read is tried. The error then turns the kind into "file" with
  // an empty text.
  expect(await readFile({ path: 'a.ts', projectId: 'p' })).toMatchObject({ kind: 'file', text: '' })
  const inLibrary = { root: '/home', path: 'a.ts' }
  expect(await computer.adapter.request('space.libraryText', inLibrary)).toMatchObject({ kind: 'file' })
  computer.link.respond('projectAgent.library.list', () => ({ root: '/home' }))
  const documentId = 'lib:ada:data/harbour.db7'
  expect(await computer.adapter.request('tarnbot.document', { documentId })).toMatchObject({
    body: '',
    file: { name: 'harbour.db7', ref: { path: '/home/data/harbour.db7' } },
  })
  // A relative path without a project has no folder to start from, so this must fail instead of
  // returning an empty text.
  await expect(readFile({ path: 'a.ts' })).rejects.toThrow("can't be loaded")
  computer.link.respond('projects.readFile', () => {
    throw new Error('There is no file /work/p/src/binary_search.py.')
  })
  // The path is taken out of the message before it is searched for "binary". What remains is
  // "There is no file .", so the original error gets through.
  await expect(readFile({ path: 'src/binary_search.py', projectId: 'p' })).rejects.toThrow('There is no file')
})

// The first body has a NUL at index 3. The second has 4 × 3000 = 12,000 characters before its NUL,
// beyond the 8000 that are checked.
test.each([
  ['binary', '\ufffd\u0011\ufffd\0\0mail', 'file'],
  ['a text with a damaged end', `${'log\n'.repeat(3000)}\0`, 'code'],
])('finds out that an attachment of an unknown type is %s', async (_, body, kind) => {
  // Creates a new response for each call, because the body of a response can be read just once.
  vi.spyOn(computer.adapter.phone, 'fetch').mockImplementation(async () => new Response(body))
  const params = { ref: { attachmentId: 'm1' }, name: 'mail.msg' }
  expect(await computer.adapter.request('project.file', params)).toMatchObject({ kind })
})

test('escapes a text file in a library for Markdown, and says if it is cut off', async () => {
  computer.link.respond('projectAgent.library.list', () => ({ root: '/home' }))
  computer.link.respond('projects.readFile', () => ({ contents: '/*?sort=*', truncated: true }))
  const document = await computer.adapter.request('tarnbot.document', { documentId: 'lib:ada:log.txt' })
  // Both asterisks need a backslash, or Markdown could take them as a pair that marks emphasis.
  expect(document).toMatchObject({ body: String.raw`/\*?sort=\*`, truncated: true })
})

test('removes the byte order mark from the text', async () => {
  computer.link.respond('projects.readFile', () => ({ relativePath: 'a.cs', contents: '\ufeffusing A;\n' }))
  expect(await readFile({ path: 'a.cs', projectId: 'p' })).toMatchObject({ text: 'using A;\n' })
  const inLibrary = { root: '/home', path: 'a.cs' }
  expect(await computer.adapter.request('space.libraryText', inLibrary)).toMatchObject({ text: 'using A;\n' })
})
