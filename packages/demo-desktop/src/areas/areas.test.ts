/*
 * Checks what a demo desktop answers about Git, files, attachments, settings, previews, the
 * library and commands. Most requests come from a paired phone; plain fetch calls play browsers
 * and devices that aren't paired, and some tests change the real files or run git behind the
 * desktop's back. Paths under /home/demo exist only for clients and stand for a temporary folder
 * on this computer. The desktop, the phone and the projects are shared, so later tests see what
 * earlier ones left: the diff test needs src/lamp.ts to be still edited after the test of commits.
 */
import { execFileSync } from 'node:child_process'
import { existsSync, mkdtempSync, rmSync, symlinkSync, unlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { DemoDesktop } from '../demoDesktop.ts'
import { startDemoDesktop } from '../startDemoDesktop.ts'
import { TestPhone } from '../testing/testPhone.ts'

let desktop: DemoDesktop
let phone: TestPhone
const folder = mkdtempSync(path.join(tmpdir(), 'areas-'))
beforeAll(async () => {
  desktop = await startDemoDesktop({ folder })
  phone = await TestPhone.pair(desktop)
})
// The desktop is closed first, so that it no longer uses the folder when that is deleted.
afterAll(async () => {
  await desktop.close()
  rmSync(folder, { recursive: true })
})
/**
 * Translates a path that clients use into the real one: /home/demo/lighthouse becomes
 * home/lighthouse in the temporary folder. The path has to start with /home/demo, which isn't
 * checked.
 */
const realPath = (demoPath: string) => path.join(folder, 'home', demoPath.slice('/home/demo'.length))

const cwd = '/home/demo/lighthouse'

test('changes in a project can be listed, staged, committed and pushed', async () => {
  // Returns the changed files together with the number of commits that aren't pushed, so that each
  // comparison checks both.
  const changed = async () => {
    const { workingTree, aheadCount } = await phone.request('git.status', { cwd })
    return [workingTree.files.map((file: { path: string }) => file.path), aheadCount]
  }
  // These two files are never staged here. They have to remain changed through both commits and
  // the push.
  const edited = ['src/dimmer.ts', 'src/lamp.ts']
  expect(await changed()).toEqual([[...edited, 'docs/night-log.md', 'docs/灯塔.txt'], 0])
  const patch = async (scope: string) =>
    (await phone.request('git.readWorkingTreeDiff', { cwd, scope })).patch
  expect(await patch('workingTree')).toContain('+- 23:40 fog, horn on')
  await phone.request('git.stageFiles', { cwd, paths: ['docs/night-log.md'] })
  expect(await patch('staged')).toContain('night-log')
  expect(await patch('unstaged')).not.toContain('night-log')

  // Starts an action and waits for the first value after the start message. That is either the
  // result or a failure, so callers can read a result or an error message from it.
  const run = async (fields: object) => {
    const stream = phone.subscribe('git.runStackedAction', { actionId: 'one', cwd, ...fields })
    return phone.until(() => stream.values.find(value => value.kind !== 'action_started'))
  }
  // The named file isn't staged yet, so the first attempt has to fail instead of staging it
  // silently or committing something else.
  const commit = { action: 'commit', filePaths: ['docs/灯塔.txt'], commitMessage: 'When the lamp is lit' }
  expect((await run(commit)).message).toContain('did not match any staged file')
  await phone.request('git.stageFiles', { cwd, paths: ['docs/灯塔.txt'] })
  expect((await run(commit)).result.commit.subject).toBe('When the lamp is lit')
  // The commit may only contain the named file. The other staged file has to stay staged, and is
  // committed next, which makes two commits to push.
  expect(await patch('staged'), 'what was staged and not named').toContain('night-log')
  await run({ ...commit, filePaths: ['docs/night-log.md'] })
  expect(await changed()).toEqual([edited, 2])
  expect((await run({ action: 'push' })).kind).toBe('action_finished')
  expect(await changed()).toEqual([edited, 0])
  expect((await run({ action: 'create_pr' })).message).toContain('None of the git remotes')

  const newBranch = 'tarn/12345678'
  // The new branch is checked out in a folder of its own. The branch list of the original project
  // has to point to that folder.
  const { worktree } = await phone.request('git.createDetachedWorktree', {
    cwd,
    ref: 'HEAD',
    path: null,
    newBranch,
  })
  expect((await phone.request('git.status', { cwd: worktree.path })).branch).toBe(newBranch)
  const { branches } = await phone.request('git.listBranches', { cwd })
  expect(branches.find((branch: { name: string }) => branch.name === newBranch).worktreePath).toBe(
    worktree.path,
  )
  // Git would read this name as an option of its checkout command, so it has to be refused before
  // git gets it.
  await expect(phone.request('git.checkout', { cwd, branch: '--orphan' })).rejects.toThrow(
    'not a valid branch name',
  )
})

test('a branch is published under its exact name, even if that starts with "+", and to the configured remote', async () => {
  const clean = '/home/demo/logbook'
  // Runs git directly in the real folder, to prepare the repository and to look at the remote
  // without the code under test.
  const git = (...args: string[]) => execFileSync('git', args, { cwd: realPath(clean), encoding: 'utf8' })
  await phone.request('git.status', { cwd: clean })
  // Remembers which commit the remote's main branch has, to prove later that it didn't move.
  const main = git('ls-remote', 'origin', 'refs/heads/main')
  // Passes an author for this one command, so that the commit works on computers where git has
  // none configured.
  const name = ['-c', 'user.name=Demo', '-c', 'user.email=demo@example.com']
  git(...name, 'commit', '--quiet', '--allow-empty', '--message', 'Not to be published')
  // Two traps for publishing "+main". In a push, a leading "+" means to force, so the plain name
  // would overwrite main with the commit above. This setting also redirects the branch to main
  // unless the push names its destination.
  git('config', 'remote.origin.push', 'refs/heads/+main:refs/heads/main')
  await phone.request('git.createBranch', { cwd: clean, branch: '+main', publish: true })
  expect(git('ls-remote', 'origin', 'refs/heads/main')).toBe(main)
  // Git prints nothing for a branch that the remote doesn't have, so any output means that it was
  // published.
  expect(git('ls-remote', 'origin', 'refs/heads/+main')).not.toBe('')
  git('init', '--quiet', '--bare', `${folder}/own.git`)
  git('remote', 'add', 'own', `${folder}/own.git`)
  // With this setting, git pushes to the second remote by default. The branch has to appear there
  // and not on origin.
  git('config', 'remote.pushDefault', 'own')
  await phone.request('git.createBranch', { cwd: clean, branch: 'calm', publish: true })
  expect(git('ls-remote', 'origin', 'calm')).toBe('')
  expect(git('ls-remote', 'own', 'calm')).not.toBe('')
})

test('a diff shows exactly what would be committed, and runs no programs from the git configuration', async () => {
  const git = (...args: string[]) => execFileSync('git', args, { cwd: realPath(cwd) })
  // Each of these settings would change a normal diff: the first drops the prefixes a/ and b/, and
  // the others replace the contents of TypeScript files with the output of a command. They stay in
  // the repository after this test.
  git('config', 'diff.noprefix', 'true')
  git('config', 'diff.night.textconv', 'echo nothing has changed')
  git('config', 'core.attributesFile', path.join(folder, 'attributes'))
  writeFileSync(path.join(folder, 'attributes'), '*.ts diff=night\n')
  const { patch } = await phone.request('git.readWorkingTreeDiff', { cwd, scope: 'workingTree' })
  // The prefixes and the start of a changed section show that none of the settings had an effect.
  expect(patch).toContain('--- a/src/lamp.ts\n+++ b/src/lamp.ts\n@@')
})

test('symbolic links never expose files outside the home folder, and diffs only show where they point', async () => {
  // This file is in the temporary folder but beside the home folder, so clients must not get its
  // contents.
  const outside = path.join(folder, 'secret.txt')
  writeFileSync(outside, 'nobody')
  // Covers a file outside the home folder, the folder above the project, a target that doesn't
  // exist, and a file in the project. Only the last one may be read or found.
  const links = { 'link-out': outside, 'link-up': '..', 'link-gone': 'none', 'link-in': 'README.md' }
  for (const [name, target] of Object.entries(links)) symlinkSync(target, path.join(realPath(cwd), name))
  const readFile = async (relativePath: string) =>
    (await phone.request('projects.readFile', { cwd, relativePath })).contents
  await expect(readFile('link-out')).rejects.toThrow('There is no file')
  expect(await readFile('link-in')).toContain('# Lighthouse')
  const { entries } = await phone.request('projects.searchEntries', { cwd, query: 'link-' })
  expect(entries.map((entry: { path: string }) => entry.path)).toEqual(['link-in'])
  const { patch } = await phone.request('git.readWorkingTreeDiff', { cwd, scope: 'workingTree' })
  // Git stores a link as the path it points to. The diff may show that path, but not the text of
  // the file behind it.
  expect(patch).toContain(`+${outside}`)
  expect(patch).not.toContain('nobody')
  // Removes the links but not their targets, so that later tests don't find them in the shared
  // project.
  for (const name of Object.keys(links)) unlinkSync(path.join(realPath(cwd), name))
})

test('only files in projects can be read without a grant, and no path leads out of the home folder', async () => {
  const readFile = (relativePath: string, more = {}) =>
    phone.request('projects.readFile', { cwd, relativePath, ...more })
  expect((await readFile('README.md')).contents).toContain('# Lighthouse')
  await expect(readFile('pictures/harbour.png')).rejects.toThrow('binary')
  // The last path stays in the home folder but leaves the project, which is refused as well.
  for (const path of ['../../../etc/passwd', '/etc/passwd', '../notes/shopping.md']) {
    await expect(readFile(path)).rejects.toThrow('outside')
  }
  const outside = '/home/demo/notes/shopping.md'
  // The grant makes a file readable that was refused above. It is sent along with the absolute
  // path of that file.
  const { grant } = await phone.request('projects.createLocalFilePreviewGrant', { path: outside })
  expect((await readFile(outside, { previewGrant: grant })).contents).toContain('lamp oil')
  await expect(phone.request('git.status', { cwd: '/' })).rejects.toThrow('isn’t a folder on this computer')
})

test('paths with ".." can\'t be used to delete the folder of another project, or to search outside projects', async () => {
  const groups = '/home/demo/tarn/groups'
  // Creates a group project for a folder and deletes it right away. The name sent as confirmation
  // has to equal the title.
  const remove = async (projectId: string, workspaceRoot: string) => {
    const fields = { kind: 'group', title: 'Mine', workspaceRoot, createWorkspaceRootIfMissing: true }
    await phone.command('project.create', { projectId, ...fields })
    await phone.request('projectAgent.delete', { projectId, confirmName: 'Mine', requestId: projectId })
  }
  // The path leads from the groups folder back to /home/demo/lighthouse. That folder belongs to a
  // project, so creating a second one for it already fails.
  await expect(remove('beside', `${groups}/../../lighthouse`)).rejects.toThrow('already uses')
  // These projects can be created and deleted, but that alone doesn't allow deleting their
  // folders. The path also serves as the project's ID.
  for (const inside of [`${groups}/../../lighthouse/docs`, `${groups}/ada/library`, `${groups}/mine`])
    await remove(inside, inside)
  const isThere = (folder: string) => existsSync(realPath(folder))
  // Only the folder directly in the groups folder is gone. The one inside another project and the
  // one nested deeper are kept.
  expect([`${cwd}/docs`, `${groups}/ada/library`, `${groups}/mine`].map(isThere)).toEqual([true, true, false])
  for (const tag of ['projects.searchEntries', 'projects.searchContent', 'projects.listDirectories'])
    await expect(phone.request(tag, { cwd: `${cwd}/../notes`, query: 'oil' })).rejects.toThrow('outside')
})

test('an attachment can be uploaded and downloaded, and cancelled until it is sent in a message', async () => {
  // The name is encoded like a form field, where "+" means a space, so it arrives as "a b.png".
  const upload = (bytes: Uint8Array<ArrayBuffer>, type = 'image') =>
    phone.post(`/api/attachments/upload?type=${type}&threadId=new&name=a+b.png&mimeType=image%2Fpng`, bytes)
  const cancel = async (attachmentId: string) =>
    (await phone.post('/api/attachments/cancel', JSON.stringify({ attachmentId }))).status
  const attachment = await (await upload(new Uint8Array([1, 2, 3]))).json()
  expect(attachment).toMatchObject({ type: 'image', name: 'a b.png', sizeBytes: 3 })
  const headers = { authorization: `Bearer ${phone.bearer}` }
  const file = await fetch(`${desktop.origin}/attachments/${attachment.id}`, { headers })
  expect([file.headers.get('content-type'), (await file.arrayBuffer()).byteLength]).toEqual(['image/png', 3])
  // The address alone isn't enough to download an attachment; the phone's token is needed too.
  expect((await fetch(`${desktop.origin}/attachments/${attachment.id}`)).status).toBe(401)
  // One byte more than 10 MiB, the smallest size that has to be refused.
  expect((await upload(new Uint8Array(10 * 1_048_576 + 1))).status).toBe(413)

  const message = { messageId: 'with-file', role: 'user', text: 'look', attachments: [attachment] }
  const send = (attachments: object[], messageId: string) =>
    phone.command('thread.turn.start', {
      threadId: 'thread-tests',
      message: { ...message, messageId, attachments },
    })
  await expect(send([{ ...attachment, id: 'gone' }], 'without')).rejects.toThrow('no attachment gone')
  // The ID exists, but the other details have to match the uploaded file too.
  await expect(send([{ ...attachment, name: 'b.png' }], 'renamed')).rejects.toThrow('a different file')
  await send([attachment], 'with-file')
  // A sent message refers to the attachment now, so it can't be cancelled any more.
  expect(await cancel(attachment.id)).toBe(409)
  const unsent = await (await upload(new Uint8Array(1))).json()
  // The calls run one after the other: the first cancels the upload, and the second finds nothing
  // left to cancel.
  expect([await cancel(unsent.id), await cancel(unsent.id)]).toEqual([200, 404])
})

test('a recap is the latest message as plain text', async () => {
  const newMaterial =
    'User: Please start\nAssistant: **Done**: [open it](http://localhost:1/) with `read_gauge`.\n'
  // What the user wrote is left out. Bold marks and backticks disappear, and a link is reduced to
  // its text.
  const { recap } = await phone.request('server.generateThreadRecap', { cwd, newMaterial })
  expect(recap).toBe('The latest: Done: open it with read_gauge.')
})

test('a recap never cuts an emoji in half', async () => {
  // An emoji takes two UTF-16 units. After 199 letters, a cut at 200 units would leave half of the
  // first emoji, while 200 whole characters end right after it.
  const newMaterial = `Tarn: ${'a'.repeat(199)}💡💡`
  const { recap } = await phone.request('server.generateThreadRecap', { cwd, newMaterial })
  expect(recap).toMatch(/a💡$/)
})

test('an update changes only the settings that it contains, and applies to providers immediately', async () => {
  // Sets something unrelated first. The second update doesn't mention it, and the settings read at
  // the end must still contain it.
  await phone.request('server.updateSettings', { skills: { disabled: ['knitting'] } })
  const stream = phone.subscribe('server.subscribeProviderStatuses')
  // Reads the newest status. Before the first one arrives this is undefined, which is neither of
  // the two values waited for.
  const enabled = () =>
    stream.values.at(-1)?.providers.find((each: { provider: string }) => each.provider === 'codex').enabled
  await phone.until(() => enabled() === true)
  await phone.request('server.updateSettings', { providers: { codex: { enabled: false } } })
  await phone.until(() => enabled() === false)
  expect(await phone.request('server.getSettings')).toEqual({
    skills: { disabled: ['knitting'] },
    providers: { codex: { enabled: false } },
  })
  const usage = await phone.request('server.listProviderUsage', {})
  const used = usage.flatMap((each: { limits: { usedPercent: number }[] }) =>
    each.limits.map(limit => limit.usedPercent),
  )
  expect(used).toEqual(expect.arrayContaining([74, 90]))
})

test('usage limits get closer to their reset, and then start a new time window', async () => {
  // Uses a desktop of its own, so that moving the clock doesn't affect the tests that share the
  // other one.
  const other = await startDemoDesktop({ time: 'by hand' })
  const readResets = async () => {
    const [usage] = (await other.request('server.listProviderUsage', {})) as {
      limits: { resetsAt: string }[]
    }[]
    return usage!.limits.map(({ resetsAt }) => Date.parse(resetsAt))
  }
  const [first, weekly] = await readResets()
  await other.advance(3_600_000)
  // After one hour the reset times are the same, so both resets are one hour closer.
  expect(await readResets()).toEqual([first, weekly])
  await other.advance(2 * 3_600_000)
  // Three hours after the start, the first limit has passed its reset, and the next one is exactly
  // five hours after the old one. The weekly limit is still in the same window.
  expect(await readResets()).toEqual([first! + 5 * 3_600_000, weekly])
  await other.close()
})

test('other devices and unused pairing links can be revoked', async () => {
  const other = await TestPhone.pair(desktop)
  await desktop.newPairingLink()
  // Takes the ID from the list, as a phone would. The empty list afterwards shows that this was
  // the only link.
  const [link] = await phone.request('server.listAuthPairingLinks')
  await phone.request('server.revokeAuthPairingLink', { id: link.id })
  expect(await phone.request('server.listAuthPairingLinks')).toEqual([])
  await phone.request('server.revokeOtherAuthClients')
  // Revoking a device must also close the connection that it has open, not just refuse its next
  // one.
  await other.until(() => !other.isOpen)
  const clients = await phone.request('server.listAuthClients')
  // The array has to match in length too, so exactly one client may be left: the phone that sent
  // the request.
  expect(clients).toMatchObject([{ current: true, connected: true, client: { label: 'Test phone' } }])
})

test('a grant opens an HTML page and the files next to it, but nothing else; document previews need a paired phone', async () => {
  const page = await phone.request('projects.createLocalFilePreviewGrant', { path: `${cwd}/site/index.html` })
  // Browsers send the origin "null" for a sandboxed page, and these requests imitate one.
  const fetched = (address: string) => fetch(desktop.origin + address, { headers: { origin: 'null' } })
  const html = await fetched(`/api/local-html/${page.grant}/index.html`)
  expect(html.headers.get('content-security-policy')).toContain(
    `default-src 'none'; script-src 'self' ${desktop.origin}`,
  )
  expect(await html.text()).toContain('Light the lamp')
  expect((await fetched(`/api/local-html/${page.grant}/style.css`)).headers.get('content-type')).toContain(
    'css',
  )
  // The slash is encoded because fetch would otherwise resolve the ".." itself, and the server
  // would never see it.
  expect((await fetched(`/api/local-html/${page.grant}/..%2FREADME.md`)).status).toBe(404)
  expect((await fetched('/api/local-html/made-up/index.html')).status).toBe(404)
  expect((await fetched('/api/auth/session')).status, 'asked by a page without an origin').toBe(403)

  // The path is relative to the project given as cwd. Unlike the page above, this preview needs
  // the phone's token and not a grant.
  const address = `/api/local-doc-preview?${new URLSearchParams({ path: 'data/tides.csv', cwd })}`
  const headers = { authorization: `Bearer ${phone.bearer}` }
  const table = await (await fetch(desktop.origin + address, { headers })).json()
  expect(table).toMatchObject({ headers: ['day', 'high', 'low'], totalRows: 4 })
  expect((await fetch(desktop.origin + address)).status).toBe(401)
})

test('CORS preflight requests succeed only for pages of development servers', async () => {
  const preflight = async (address: string) => {
    // Imitates the question that a browser asks before a sandboxed page may send a POST request to
    // another origin.
    const headers = { origin: 'null', 'access-control-request-method': 'POST' }
    const reply = await fetch(desktop.origin + address, { method: 'OPTIONS', headers })
    return [reply.status, reply.headers.get('access-control-allow-headers')]
  }
  // In this header, "*" doesn't cover authorization, so that has to be listed by name.
  expect(await preflight('/api/local-preview/some/lamp')).toEqual([204, '*, authorization'])
  // The address that starts previews has the same beginning as the pages themselves, but other
  // pages must not be able to call it.
  expect(await preflight('/api/local-preview/session')).toEqual([403, null])
  expect(await preflight('/api/attachments/upload')).toEqual([403, null])
})

test('a user who logs in on a previewed page stays logged in after a refresh, until logging out', async () => {
  // Logging in sets two cookies. Logging out makes one of them expire and leaves the other alone.
  const cookiesByPath: Record<string, string[]> = {
    '/in': ['key=7; Path=/; HttpOnly', 'mood=calm; Max-Age=600'],
    '/out': ['key=; Path=/; Expires=Thu, 01 Jan 1970 00:00:00 GMT'],
  }
  // Replies with the cookies, authorization and origin that it received, separated by "|". A
  // missing header leaves its place empty, so a reply without cookies starts with "|".
  const server = createServer(({ url = '', headers }, response) => {
    response.setHeader('set-cookie', cookiesByPath[url] ?? [])
    response.end([headers.cookie, headers.authorization, headers.origin].join('|'))
  })
  // Port 0 lets the system pick a free port, which is read from the server afterwards.
  await new Promise<void>(listens => server.listen(0, '127.0.0.1', listens))
  // Starts a new preview session as the app does on a refresh, and returns the path that the page
  // is reached under. Uses the shared phone unless another one is passed.
  const refresh = async ({ bearer } = phone) => {
    const headers = { authorization: `Bearer ${bearer}` }
    const body = JSON.stringify({ url: `http://localhost:${(server.address() as AddressInfo).port}` })
    const reply = await fetch(`${desktop.origin}/api/local-preview/session`, {
      method: 'POST',
      headers,
      body,
    })
    return (await reply.json()).previewPath
  }
  const responseText = async (top: string, name: string) => {
    const headers = { origin: 'null', authorization: 'Bearer lamp' }
    // Sends the body in chunks, as it may also arrive through a tunnel.
    const body = new Blob(['lamp']).stream()
    // Node's fetch accepts a stream as the body only together with duplex: 'half'.
    const how = { method: 'POST', headers, body, duplex: 'half' } as RequestInit
    return (await fetch(desktop.origin + top + name, how)).text()
  }
  const top = await refresh()
  // The page's own authorization header has to arrive unchanged, and the origin "null" has to be
  // replaced with the address of the development server.
  const expectedEnd = `|Bearer lamp|http://localhost:${(server.address() as AddressInfo).port}`
  expect(await responseText(top, 'in')).toBe(expectedEnd)
  // Another phone previews the same server but must not get the cookies of the first one.
  expect(await responseText(await refresh(await TestPhone.pair(desktop)), '')).toBe(expectedEnd)
  // The new session sends both cookies from the login. Only the reply to this request removes the
  // first one.
  expect(await responseText(await refresh(), 'out')).toBe(`key=7; mood=calm${expectedEnd}`)
  // The path from before the refresh still works and sees the logout as well, so both sessions use
  // the same cookies.
  expect(await responseText(top, '')).toBe(`mood=calm${expectedEnd}`)
  server.close()
})

// The encoding has to be found in different places: UTF-8 as the default, a byte order mark, the
// content type, and a meta tag in the page. The first type also has unusual capital letters.
test.each([
  ['Text/HTML', Buffer.from('<p>Lampe für 3 €</p>')],
  ['text/html', Buffer.from('\ufeff<p>Lampe für 3 €</p>', 'utf16le')],
  ['text/html; charset=GBK', Buffer.from([...Buffer.from('<p>'), 0xb5, 0xc6, ...Buffer.from('</p>')])],
  ['text/html', Buffer.concat([Buffer.from('<meta charset="gbk"><p>'), Buffer.from([0xb5, 0xc6])])],
])(
  'a previewed page of type %j is decoded correctly, and starts with the guard script',
  async (type, page) => {
    const server = createServer((_, response) => response.setHeader('content-type', type).end(page))
    await new Promise<void>(listens => server.listen(0, '127.0.0.1', listens))
    const url = `http://localhost:${(server.address() as AddressInfo).port}`
    const reply = await fetch(`${desktop.origin}/api/local-preview/session`, {
      method: 'POST',
      headers: { authorization: `Bearer ${phone.bearer}` },
      body: JSON.stringify({ url }),
    })
    // Sent without a token, so the path alone has to be enough to open the page.
    const preview = await fetch(desktop.origin + (await reply.json()).previewPath)
    // Whatever encoding the page had, it is passed on as UTF-8, and the header has to say so.
    expect(preview.headers.get('content-type')).toBe('text/html; charset=utf-8')
    const text = await preview.text()
    expect(text).toMatch(/<p>(?:Lampe für 3 €|灯)/)
    expect(text.indexOf('<script')).toBeLessThan(text.indexOf('<p>'))
    server.close()
  },
)

test('files and folders in the library can be changed, and impossible changes are rejected', async () => {
  // Lists titles without trashed files, unless the argument asks for them.
  const titles = async (listed = {}) =>
    (await phone.request('library.list', listed)).items.map((item: { title: string }) => item.title)
  expect(await titles()).not.toContain('Old plan.txt')
  expect(await titles({ includeTrashed: true })).toContain('Old plan.txt')
  await phone.request('library.createFolder', { id: 'charts', title: 'Charts' })
  // Puts a file into the new folder, to see below what happens to it when that folder is deleted.
  await phone.request('library.move', { ids: ['library-2'], folderId: 'charts' })
  await phone.request('library.rename', { id: 'library-2', title: 'Rules.pdf' })
  // Another folder already has this title, and the refused renaming must leave the folder usable
  // for the next step.
  await expect(phone.request('library.renameFolder', { id: 'charts', title: 'Harbour' })).rejects.toThrow(
    'already a folder',
  )
  await phone.request('library.deleteFolder', { id: 'charts' })
  const { items, folders } = await phone.request('library.list', {})
  expect(folders).toEqual([{ id: 'folder-harbour', title: 'Harbour' }])
  // The file outlives its folder: it keeps its new title and is in no folder afterwards.
  expect(items).toContainEqual(expect.objectContaining({ title: 'Rules.pdf', folderId: null }))
  // A file can only be deleted for good once it is in the trash, and this one isn't.
  await expect(phone.request('library.delete', { ids: ['library-2'] })).rejects.toThrow('in the trash')
  await expect(phone.request('library.trash', { ids: ['none'] })).rejects.toThrow('no file none')
  await expect(phone.request('library.move', { ids: ['library-2'], folderId: 'x' })).rejects.toThrow(
    'no folder',
  )
})

test('commands with unsupported fields or invalid values are rejected and change nothing', async () => {
  const threadId = 'thread-welcome'
  // Kept to compare the whole thread at the end, which would reveal a command that was rejected
  // but partly carried out.
  const before = await desktop.thread(threadId)
  const { messages = [], projectId, modelSelection } = before ?? {}
  // Both templates are filled with real values of the thread, so that each command below is
  // refused for what it adds and not for an unknown message or project.
  const edited = { type: 'thread.message.edit-and-resend', messageId: messages[0]?.id, text: 'Again' }
  const copy = { type: 'thread.fork.create', projectId, title: 'Copy', modelSelection }
  for (const command of [
    { ...edited, expectedLastMessageId: 'another' },
    { ...edited, text: ' ' },
    { ...edited, runtimeMode: 'none' },
    {
      type: 'thread.turn.start',
      runtimeMode: 'full-access',
      message: { messageId: 'new', text: 'Hi', attachments: [{ id: 'none' }] },
    },
    { type: 'thread.delete', expectedUpdatedAt: 'earlier' },
    { type: 'thread.meta.update', title: ' ' },
    { ...copy, threadId: 'copy', sourceThreadId: threadId, throughMessageId: 'gone' },
  ]) {
    // The command is spread last, so that the copy can replace the thread ID with its own.
    const request = phone.request('orchestration.dispatchCommand', {
      threadId,
      commandId: 'strange',
      ...command,
    })
    // The command is passed as the message, so that a failure shows which one was accepted.
    await expect(request, JSON.stringify(command)).rejects.toThrow()
  }
  expect(await desktop.thread(threadId)).toEqual(before)
  // A refused copy must not leave an empty thread behind.
  expect(await desktop.thread('copy')).toBeNull()
})
