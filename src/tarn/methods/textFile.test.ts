/*
 * Runs `project.file`, and once `space.libraryText`, against a scripted computer. Its default
 * answers are set before each test, and a test that needs a failure or another text replaces the
 * one for `projects.readFile`. The default answer hands back the question itself as the contents,
 * so the text that comes out shows which folder, relative path and grant were asked with.
 */
import { beforeEach, expect, test } from 'vitest'
import type { MediaRef } from '../files/mediaRef'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { asRecord } from '../tools/payloadValues'
import { spaceModule } from './space'
import { textFileModule } from './textFile'

let computer: ScriptedComputer
const readFile = (ref: MediaRef) => computer.adapter.request('project.file', { ref })

beforeEach(() => {
  computer = new ScriptedComputer([textFileModule, spaceModule])
  computer.setLists([{ id: 'p', title: 'P', workspaceRoot: '/work/p', updatedAt: '' }], [])
  computer.link.respond('git.listBranches', () => ({
    branches: [{ name: 'copy', worktreePath: '/copies/p' }],
  }))
  // The grant names its path, so one asked for another file would show in the expected question.
  computer.link.respond('projects.createLocalFilePreviewGrant', question => ({
    grant: `for ${asRecord(question).path}`,
  }))
  computer.link.respond('projects.readFile', question => ({
    relativePath: asRecord(question).relativePath,
    contents: JSON.stringify(question),
    truncated: false,
  }))
})

test.each<[string, MediaRef, object, string]>([
  [
    'inside the project',
    { path: 'a/b.ts', projectId: 'p' },
    { cwd: '/work/p', relativePath: 'a/b.ts' },
    'a/b.ts',
  ],
  [
    'by its whole path',
    { path: '/work/p/a/b.ts', projectId: 'p' },
    { cwd: '/work/p', relativePath: 'a/b.ts' },
    'a/b.ts',
  ],
  [
    'in a copy of the project',
    { path: 'b.ts', projectId: 'p', worktreePath: '/copies/p' },
    { cwd: '/copies/p', relativePath: 'b.ts' },
    'b.ts',
  ],
  [
    'outside, only with a grant for it',
    { path: '/etc/b.ts', projectId: 'p' },
    { cwd: '/etc', relativePath: 'b.ts', previewGrant: 'for /etc/b.ts' },
    'b.ts',
  ],
  [
    'at the top of the disk',
    { path: '/b.ts' },
    { cwd: '/', relativePath: 'b.ts', previewGrant: 'for /b.ts' },
    'b.ts',
  ],
])('a text is read %s', async (_, ref, question, path) => {
  const content = await readFile(ref)
  expect(content).toMatchObject({ path, kind: 'code' })
  // `toEqual` also refuses a `previewGrant` where none is expected, so files inside the project
  // must be read without one.
  expect(JSON.parse((content as { text: string }).text)).toEqual(question)
})

test('no folder is read that the computer doesn’t list, and no host called that a path names', async () => {
  for (const ref of [
    { path: 'b.ts', projectId: 'p', worktreePath: '/etc' },
    ...['//evil.example/share/b.ts', '\\\\evil.example\\b.ts', ' /\\evil.example/b.ts'].map(path => ({
      path,
    })),
  ])
    await expect(readFile(ref)).rejects.toThrow()
  // Both the grant and the reading have tags that begin so: the refusal must come before either is
  // asked for.
  expect(computer.link.requests.filter(({ tag }) => tag.startsWith('projects.'))).toEqual([])
})

test('what is no text is not read as one', async () => {
  // The name alone decides here; the answer set up for `projects.readFile` would have given a
  // text.
  expect(await readFile({ path: 'a.png', projectId: 'p' })).toMatchObject({ kind: 'image', text: '' })
  computer.link.respond('projects.readFile', () => {
    throw new Error('This is a Binary file.')
  })
  expect(await readFile({ path: 'a.ts', projectId: 'p' })).toMatchObject({ kind: 'file', text: '' })
  // Without a project or a chat, a relative path has no folder to start from.
  await expect(readFile({ path: 'a.ts' })).rejects.toThrow("can't be loaded")
  computer.link.respond('projects.readFile', () => {
    // "binary" stands only in the file's name here, so the failure must come through as it is.
    throw new Error('There is no file /work/p/src/binary_search.py.')
  })
  await expect(readFile({ path: 'src/binary_search.py', projectId: 'p' })).rejects.toThrow('There is no file')
})

test('the mark that tells the encoding of a file is none of its text', async () => {
  computer.link.respond('projects.readFile', () => ({ relativePath: 'a.cs', contents: '\ufeffusing A;\n' }))
  expect(await readFile({ path: 'a.cs', projectId: 'p' })).toMatchObject({ text: 'using A;\n' })
  const inLibrary = { root: '/home', path: 'a.cs' }
  // The library's text comes from the same answer, but through `spaceModule`, which must drop the
  // mark too.
  expect(await computer.adapter.request('space.libraryText', inLibrary)).toMatchObject({
    contents: 'using A;\n',
  })
})
