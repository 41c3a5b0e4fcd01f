/*
 * Runs the media methods against a scripted computer whose lists and replies are set before each
 * test, and checks the addresses and headers that come out. References go through `source`, which
 * sends them as a request to the adapter just as a caller would. Further tests cover references
 * that must be refused, which addresses may carry the credentials, and how long a request may hang
 * before it fails. A test that needs other projects or replies overrides the shared ones at its
 * start.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import type { MediaRef } from '../files/mediaRef'
import { TarnRpcError } from '../link/requestErrors'
import { authorizeUriIfComputerFile } from '../media/computerUrls'
import { sampleThread } from '../testing/sampleThreads'
import { ScriptedComputer } from '../testing/scriptedComputer'
import { previewsModule } from './fileAndServerPreviewMethods'
import { mediaModule } from './mediaFileMethods'
import { textFileModule } from './textFileMethods'

const credentials = { origin: 'http://desk:4870', bearer: 'secret' }
const headers = { Authorization: 'Bearer secret' }
let computer: ScriptedComputer
const source = (ref: MediaRef, name = 'media.source') => computer.adapter.request(name, { ref })

beforeEach(() => {
  computer = new ScriptedComputer([mediaModule, previewsModule, textFileModule])
  computer.setLists(
    [{ id: 'p', title: 'P', workspaceRoot: '/work/p', updatedAt: '' }],
    [sampleThread({ id: 't', projectId: 'p' })],
  )
  // The `&` in the grant shows whether values are encoded: it has to arrive as `g%261`, or it
  // would split the query in two.
  computer.link.respond('projects.createLocalFilePreviewGrant', () => ({ grant: 'g&1' }))
  // Item `b` has no path, so that a test below can check that it is refused.
  computer.link.respond('library.list', () => ({ items: [{ id: 'a', path: '/files/a.png' }, { id: 'b' }] }))
})

const scope = { projectId: 'p', threadId: 't' }

// The path `/api/auth/logout` looks like an address of the web server, but must only ever appear
// as the encoded `path` of a local file. The file in `/work/p` needs no grant because it lies
// within its project, whereas `/tmp/c.png` belongs to no project and does.
test.each<[MediaRef, string]>([
  [{ attachmentId: 'a b?c' }, '/attachments/a%20b%3Fc'],
  [{ mediaAssetPath: '/api/tarn/media/assets/tarn_a-1/0' }, '/api/tarn/media/assets/tarn_a-1/0'],
  [{ path: '/api/tarn/media/assets/tarn_a-1/0' }, '/api/tarn/media/assets/tarn_a-1/0'],
  [{ path: 'a&b/c.png', ...scope }, '/api/local-image?path=a%26b%2Fc.png&cwd=%2Fwork%2Fp&threadId=t'],
  [{ path: '/work/p/c.png', projectId: 'p' }, '/api/local-image?path=%2Fwork%2Fp%2Fc.png&cwd=%2Fwork%2Fp'],
  [{ path: '/tmp/c.png' }, '/api/local-image?path=%2Ftmp%2Fc.png&grant=g%261'],
  [
    { path: '/api/auth/logout', projectId: 'gone' },
    '/api/local-image?path=%2Fapi%2Fauth%2Flogout&grant=g%261',
  ],
  [{ libraryId: 'a' }, '/api/local-image?path=%2Ffiles%2Fa.png&grant=g%261'],
])('%j is loaded from %s', async (ref, address) => {
  expect(await source(ref)).toEqual({ uri: credentials.origin + address, headers })
  // Both forms occur in the table: an attachment has no query yet, a local image already has one.
  const mark = address.includes('?') ? '&' : '?'
  expect(await source(ref, 'media.downloadSource')).toMatchObject({
    uri: `${credentials.origin + address}${mark}download=1`,
  })
})

// Unlike in an ordinary project, lying within the folder isn't enough here. Both the absolute and
// the relative path must lead to a grant.
test.each(['/home/mia/c.png', 'c.png'])(
  'each file in the folder for chats without a project needs its own grant: %s',
  async path => {
    const home = {
      id: 'home',
      title: 'Home',
      workspaceRoot: '/home/mia',
      kind: 'chat' as const,
      updatedAt: '',
    }
    computer.setLists([home], [])
    const { uri } = (await source({ path, projectId: 'home' })) as { uri: string }
    // `searchParams` decodes the value, so this is the grant as the computer issued it.
    expect(new URL(uri).searchParams.get('grant')).toBe('g&1')
  },
)

test('finds files that a Tarnbot names in its own folder or in one of its projects', async () => {
  const folder = (id: string, kind: 'project' | 'group') => ({
    id,
    kind,
    title: id,
    workspaceRoot: `/work/${id}`,
    updatedAt: '',
  })
  // `lamp` comes before `fog` but has none of the files, so finding `a.png` means that the search
  // goes on past the first linked project.
  computer.setLists([folder('ada', 'group'), folder('lamp', 'project'), folder('fog', 'project')], [])
  const summary = { agentKind: 'tarnbot', configured: true, coordinatorThreadId: 't' }
  const summaries = [{ ...summary, projectId: 'ada', linkedProjectIds: ['lamp', 'fog'] }]
  computer.link.respond('projectAgent.listSummaries', () => ({ summaries }))
  const files = new Set(['/work/ada/own.png', '/work/fog/a.png'])
  computer.link.respond('projects.resolveWorkspaceFileReferences', payload => {
    const { cwd, relativePaths } = payload as { cwd: string; relativePaths: string[] }
    // The reply keeps the order of the question, with null for each path that isn't in that
    // folder.
    return { paths: relativePaths.map(path => (files.has(`${cwd}/${path}`) ? path : null)) }
  })
  const requestedFolder = async (path: string) => {
    const { uri } = (await source({ path, projectId: 'ada' })) as { uri: string }
    return new URL(uri).searchParams.get('cwd')
  }
  expect(await requestedFolder('own.png')).toBe('/work/ada')
  expect(await requestedFolder('a.png')).toBe('/work/fog')
  // If the file is found nowhere, the address falls back to the Tarnbot's own folder.
  expect(await requestedFolder('gone.png')).toBe('/work/ada')
})

test("a file isn't reported as missing if only its folder couldn't be read", async () => {
  // The error carries no code for a missing file, so `media.info` must pass it on instead of
  // answering `missing`.
  computer.link.respond('git.listBranches', () => {
    throw new TarnRpcError('Not now.')
  })
  const ref = { projectId: 'p', worktreePath: '/copies/p' }
  await expect(source({ ...ref, path: 'c.png' }, 'media.info')).rejects.toThrow('Not now.')
  // An absolute path still gets its address and a grant although the branches can't be listed.
  expect(await source({ ...ref, path: '/tmp/c.png' })).toMatchObject({
    uri: expect.stringContaining('grant'),
  })
})

// These try to leave the permitted addresses by dots, encoded dots, another host or an `@` that
// would turn the origin into a user name. `constructor` would be found by a careless lookup on a
// plain object, since every such object inherits it.
test.each<MediaRef>([
  { attachmentId: '..' },
  { attachmentId: '../api/auth/logout' },
  { attachmentId: '%2e%2e' },
  { mediaAssetPath: '/api/auth/logout' },
  { mediaAssetPath: '/api/tarn/media/assets/../../auth/logout' },
  { mediaAssetPath: '/api/tarn/media/assets/%2e%2e/0' },
  { mediaAssetPath: '@evil.io/api/tarn/media/assets/a/0' },
  { mediaAssetPath: 'https://evil.io/a.png' },
  { libraryId: 'b' },
  { libraryId: 'constructor' },
])('refuses to load %j', async ref => {
  await expect(source(ref)).rejects.toThrow(/computer|library/)
})

test.each([
  ['http://desk:4870/api/tarn/media/assets/a/0', true],
  ['http://desk:4870/api/local-image?path=a', true],
  ['http://desk:4870/api/auth/logout', false],
  ['http://desk:4870/api/tarn/media/assets/../../auth/logout', false],
  ['http://desk:4870.evil.io/api/tarn/media/assets/a/0', false],
  ['http://desk:48701/api/tarn/media/assets/a/0', false],
  ['http://evil.io/http://desk:4870/api/tarn/media/assets/a/0', false],
  ['data:image/png;base64,AA', false],
])('a request to %s includes the credentials: %s', (uri, isTrusted) => {
  expect(authorizeUriIfComputerFile(uri, credentials)).toEqual({ uri, headers: isTrusted ? headers : {} })
  expect(authorizeUriIfComputerFile(uri, undefined).headers).toEqual({})
})

test.each([
  ['media.info', { ref: { path: 'a.png', projectId: 'p' } }, 30],
  ['media.localDocPreview', { ref: { path: 'a.docx', projectId: 'p' } }, 120],
  ['media.localPreviewSession', { url: 'http://localhost:3000' }, 30],
  ['project.file', { ref: { attachmentId: 'a.txt' } }, 300],
])(
  '"%s" %j fails if the computer falls asleep and sends no response or only a part of it',
  async (...row) => {
    const [name, params, maxSeconds] = row
    const unfinished = new Response(new ReadableStream())
    // The first response never arrives; the second arrives with a body that never ends.
    // `media.info` gets only the first because it reads just the headers, so for it the second
    // would be a complete answer.
    const responses = [new Promise<never>(() => {}), ...(name === 'media.info' ? [] : [unfinished])]
    for (const response of responses) {
      vi.spyOn(computer.adapter.phone, 'fetch').mockImplementation(async () => response)
      const outcome = vi.fn()
      // `outcome` is called on success as well as on failure, so the check before the limit
      // notices any early end.
      computer.adapter.request(name, params).then(outcome, outcome)
      // With a limit of 30 seconds, nothing may have happened after 29, and the failure must be
      // there after 31.
      await computer.clock.advance((maxSeconds - 1) * 1000)
      expect(outcome).not.toHaveBeenCalled()
      await computer.clock.advance(2000)
      expect(outcome).toHaveBeenCalledWith(expect.any(TarnRpcError))
    }
  },
)
