/*
 * Starts a demo desktop for each test and talks to it from outside, over plain HTTP and as a
 * paired device through `TestPhone`. The tests get their desktops from `start`, which records them
 * in `started`, and the `afterEach` hook closes whatever was recorded, even if an assertion failed
 * halfway. The pairing test stops the clock and moves it with `advance`, so it checks a time limit
 * without waiting. The others run in real time and wait with `phone.until` for what arrives over
 * the connection.
 */
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterEach, expect, test } from 'vitest'
import type { DemoDesktop, DemoDesktopOptions } from './demoDesktop.ts'
import { startDemoDesktop } from './startDemoDesktop.ts'
import { negotiateProtocol, redeemCode, TestPhone } from './testing/testPhone.ts'

const started: DemoDesktop[] = []
async function start(options?: DemoDesktopOptions) {
  const desktop = await startDemoDesktop(options)
  started.push(desktop)
  return desktop
}
// `splice(0)` returns the recorded desktops and empties the list in one step, so the hook doesn't
// close them again after the next test.
afterEach(async () => {
  for (const desktop of started.splice(0)) await desktop.close()
})

test('a pairing code works once, but the same request can be repeated within 12 seconds and returns the same token', async () => {
  const desktop = await start({ time: 'by hand' })
  const link = await desktop.newPairingLink('words')
  const [origin, code] = link.split(' ') as [string, string]
  const first = await (await redeemCode(origin, code)).json()
  // After 11 seconds the repeat is within the limit. The next 2 seconds make 13 since the first
  // use, but only 2 since the repeat, so the 401 also shows that a repeat doesn't extend the
  // limit.
  await desktop.advance(11_000)
  expect(await (await redeemCode(origin, code)).json()).toEqual(first)
  await desktop.advance(2_000)
  expect((await redeemCode(origin, code)).status).toBe(401)
  expect((await redeemCode(origin, 'guessed')).status).toBe(401)
})

test('only paired devices and our own pages get a response', async () => {
  const desktop = await start()
  const phone = await TestPhone.pair(desktop)
  const fetchSession = (headers: HeadersInit) => fetch(`${desktop.origin}/api/auth/session`, { headers })
  const authorization = `Bearer ${phone.bearer}`
  expect(await (await fetchSession({ authorization })).json()).toEqual({ authenticated: true })
  expect((await fetchSession({ authorization: 'Bearer wrong' })).status).toBe(401)
  // The token is valid here, so only the origin can cause the 403.
  const foreign = await fetchSession({ authorization, origin: 'http://elsewhere.example' })
  expect([foreign.status, await foreign.text()]).toEqual([403, ''])
  expect((await negotiateProtocol(desktop.origin, '4')).status).toBe(426)
  await expect(TestPhone.connect(desktop.origin, 'wrong')).rejects.toThrow()

  expect(await (await phone.post('/api/auth/logout')).json()).toEqual({ revoked: true })
  // Logging out must also end the connection that is already open, and that may happen a moment
  // after the HTTP response arrives.
  await phone.until(() => !phone.isOpen)
  expect((await fetchSession({ authorization })).status).toBe(401)
})

test('a paired phone sees the workspace, gets an error for an unknown request, and is still paired after a restart', async () => {
  const desktop = await start()
  const phone = await TestPhone.pair(desktop)
  const shell = phone.subscribe('orchestration.subscribeShell')
  const { snapshot } = await phone.until(() => shell.values[0])
  expect(snapshot.projects[0].title).toBe('Lighthouse')
  expect(snapshot.threads[0]).not.toHaveProperty('messages')
  expect(await phone.requestResult('no.such')).toEqual({
    _tag: 'Defect',
    defect: 'Unknown request tag: no.such',
  })

  await desktop.restart()
  await phone.until(() => !phone.isOpen)
  // Connects with the old token and no new code, so this only works if the pairing survived the
  // restart.
  const again = await TestPhone.connect(desktop.origin, phone.bearer)
  const thread = await again.request('orchestration.getThreadDetailSnapshot', { threadId: 'thread-welcome' })
  expect(thread.thread.messages).toHaveLength(3)
})

test('the browser app is served at every address of the app, and files outside of it are not', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-web-'))
  const web = path.join(folder, 'web')
  mkdirSync(path.join(web, '_expo/static'), { recursive: true })
  writeFileSync(path.join(web, '_expo/static/start-1f.js'), 'built')
  writeFileSync(path.join(web, 'index.html'), 'the app')
  writeFileSync(path.join(web, 'app.js'), 'code')
  // Lies next to `web`, one level above the served files, where a path with `..` would find it.
  writeFileSync(path.join(folder, 'secret.txt'), 'secret')
  const desktop = await start({ web, appOrigins: ['http://localhost:8081'] })
  const fetchPage = async (address: string) => {
    const reply = await fetch(desktop.origin + address)
    return reply.ok ? reply.text() : reply.status
  }
  // The second address matches no file and gets the app's page, while the missing script gets 404.
  // The slash in `..%2f` is encoded because `fetch` would otherwise resolve the `..` itself and
  // never send it.
  const addresses = ['/', '/project/one/session/two', '/app.js', '/gone.js', '/..%2fsecret.txt', '/api/none']
  expect(await Promise.all(addresses.map(fetchPage))).toEqual(['the app', 'the app', 'code', 404, 404, 404])
  // No file can have such a long name.
  expect(await fetchPage(`/${'x'.repeat(300)}`)).toBe('the app')
  expect(await fetchPage('/_expo/static/start-1f.js')).toBe('built')
  expect(await fetchPage('/_expo/static/start-2e.js')).toBe(404)

  const preflight = (origin: string) =>
    fetch(`${desktop.origin}/api/auth/session`, { method: 'OPTIONS', headers: { origin } })
  const ours = await preflight('http://localhost:8081')
  const allowed = ours.headers.get('access-control-allow-headers')?.split(', ')
  // Firefox also asks whether it may send `user-agent`, the header in which a phone sends its name.
  expect(allowed).toEqual(expect.arrayContaining(['authorization', 'content-type', 'user-agent']))
  // Differs from the allowed origin only in its port, which is enough to make it foreign.
  expect((await preflight('http://localhost:9999')).status).toBe(403)
  rmSync(folder, { recursive: true })
})
