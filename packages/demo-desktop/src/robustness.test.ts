// The desktop must keep running, whatever anyone sends to it.
import { mkdtempSync, rmSync } from 'node:fs'
import { connect } from 'node:net'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import type { DemoDesktop } from './demoDesktop.ts'
import { runDemoDesktop } from './runDemoDesktop.ts'
import { startDemoDesktop } from './startDemoDesktop.ts'
import { redeemCode, TestPhone } from './testing/testPhone.ts'

vi.mock('node:os', async original => ({
  ...(await original<typeof import('node:os')>()),
  networkInterfaces: () => ({ wlan0: [{ family: 'IPv4', internal: false, address: '192.0.2.7' }] }),
}))

let desktop: DemoDesktop
beforeAll(async () => {
  desktop = await startDemoDesktop({ ownProcess: true, speed: 1000 })
})
afterAll(() => desktop.close())

/** Sends raw text to the server. Resolves to the first line of the response, or to an empty string if there is none. */
function sendRaw(request: string): Promise<string> {
  return new Promise(resolve => {
    let response = ''
    const stream = connect(desktop.port, '127.0.0.1', () => stream.write(request))
    stream.on('data', data => {
      response += data
      stream.end()
    })
    stream.on('error', () => {})
    stream.on('close', () => resolve(response.split('\r\n')[0] ?? ''))
  })
}

const sendRequest = (line: string, ...headers: string[]) =>
  sendRaw([`${line} HTTP/1.1`, 'Host: 127.0.0.1', 'Connection: close', ...headers, '', ''].join('\r\n'))

const upgrade = (address: string, origin: string) =>
  sendRequest(
    `GET ${address}`,
    'Upgrade: websocket',
    'Connection: Upgrade',
    'Sec-WebSocket-Version: 13',
    'Sec-WebSocket-Key: dGhlIHNhbXBsZSBub25jZQ==',
    `Origin: ${origin}`,
  )

test('pages of other sites are refused at every address, and no address crashes the desktop', async () => {
  const addresses = ['/', '//', '/ws', '///:x@[', 'http://', 'http://[', '/%ff%', `/${'a/'.repeat(4000)}`]
  for (const address of addresses) {
    expect(await upgrade(address, 'http://elsewhere.example'), address).toMatch(/ 403 | 400 /)
    await upgrade(address, 'http://127.0.0.1')
    for (const method of ['GET', 'HEAD', 'POST', 'OPTIONS', 'CONNECT', 'TRACE']) {
      await sendRequest(`${method} ${address}`)
      await sendRequest(`${method} ${address}`, 'Content-Length: 5', 'Expect: 100-continue')
    }
  }
  await sendRaw('\0\r\n\r\n')
  expect(await sendRequest('GET //')).toMatch(/ 404 /)
  expect((await fetch(`${desktop.origin}/ws/negotiate`)).status).toBe(426)
})

const INVALID_VALUES = [
  null,
  7,
  '',
  [],
  {},
  { toString: 1 },
  [null],
  ['x', { id: 1 }],
  '\u0000/../..',
] as const
const threadId = 'thread-tests'
const cwd = '/home/demo/lighthouse'
const commands = [
  {
    type: 'thread.turn.start',
    threadId,
    message: { messageId: 'm', text: 'Hello', attachments: [], mentions: [] },
  },
  {
    type: 'thread.create',
    threadId: 'new',
    projectId: 'lighthouse',
    title: 'New',
    modelSelection: { provider: 'codex', model: 'x', options: {} },
  },
  { type: 'thread.meta.update', threadId, title: 'Title' },
  {
    type: 'project.create',
    projectId: 'p',
    title: 'P',
    workspaceRoot: '/home/demo/p',
    createWorkspaceRootIfMissing: true,
  },
  { type: 'thread.user-input.respond', threadId, requestId: 'r', answers: {} },
]
const requests: [tag: string, payload: object][] = [
  ...commands.map(command => ['orchestration.dispatchCommand', command] as [string, object]),
  ['orchestration.subscribeThread', { threadId }],
  ['server.updateSettings', { skills: { disabled: [] } }],
  ['projects.readFile', { cwd, relativePath: 'README.md' }],
  ['git.status', { cwd }],
  ['git.stageFiles', { cwd, paths: ['README.md'] }],
  ['guestShare.create', { threadId }],
]

test("invalid data from a paired phone doesn't break the desktop, which still responds after a restart", async () => {
  const phone = await TestPhone.pair(desktop)
  const nested = `${'['.repeat(20_000)}${']'.repeat(20_000)}`
  phone.sendRaw(`{"_tag":"Request","id":"deep","tag":"server.updateSettings","payload":{"deep":${nested}}}`)
  for (const frame of ['null', '7', '[]', '{}']) phone.sendRaw(frame)
  for (const value of INVALID_VALUES) {
    phone.sendRaw(JSON.stringify({ _tag: 'Interrupt', requestId: value }))
    phone.sendRaw(JSON.stringify({ _tag: 'Request', id: value, tag: value, payload: value }))
    for (const [tag, payload] of requests) {
      for (const field of Object.keys(payload)) {
        const id = `${tag} ${field}`
        const commandId = crypto.randomUUID()
        phone.sendRaw(
          JSON.stringify({ _tag: 'Request', id, tag, payload: { commandId, ...payload, [field]: value } }),
        )
      }
    }
  }
  const shell = phone.subscribe('orchestration.subscribeShell')
  await phone.until(() => shell.values.length)
  await desktop.untilIdle(threadId)
  await desktop.restart()
  const again = await TestPhone.connect(desktop.origin, phone.bearer)
  expect(await again.request('orchestration.getThreadDetailSnapshot', { threadId })).toHaveProperty('thread')
})

test.each([
  ['is too large', `[${'0,'.repeat(10_000_000)}0]`],
  ['has too many parts', '['.repeat(7_000_000)],
])("a frame closes its sender's connection if reading it would block everyone: %s", async (_, frame) => {
  const [guest, other] = [await TestPhone.pair(desktop), await TestPhone.pair(desktop)]
  guest.sendRaw(frame)
  await guest.until(() => !guest.isOpen)
  expect(await other.request('server.getConfig')).toHaveProperty('homeDir')
})

test('a new pairing link is printed only after the previous one was used, also as a QR code for phones', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-run-'))
  const lines: string[] = []
  const printingDesktop = await runDemoDesktop({ folder, network: true, log: line => lines.push(line) })
  for (let guess = 0; guess < 5; guess++)
    expect((await redeemCode(printingDesktop.origin, `guess ${guess}`)).status).toBe(401)
  expect(lines).toHaveLength(2)
  for (let paired = 1; paired <= 2; paired++) {
    expect(lines.at(-1)).toMatch(/█[\s\S]+http:\/\/192\.0\.2\.7/)
    const code = /token=([\w-]+)/.exec(lines.at(-1)!)![1]!
    // A phone that missed the response sends the same request again.
    for (let time = 0; time < 2; time++)
      expect((await redeemCode(printingDesktop.origin, code)).ok).toBe(true)
    await expect.poll(() => lines.length).toBe(paired + 2)
  }
  await printingDesktop.close()
  rmSync(folder, { recursive: true })
})

test('a desktop that is killed right after its responses still has the paired phone, the file and the message', async () => {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-killed-'))
  const killed = await startDemoDesktop({ folder, ownProcess: true })
  const phone = await TestPhone.pair(killed)
  const upload = await phone.post('/api/attachments/upload?threadId=thread-tests&name=log.txt', 'fog')
  const file = await upload.json()
  const message = { messageId: 'm1', text: 'Read this', attachments: [file] }
  await phone.command('thread.turn.start', { threadId, message })
  await killed.kill?.()

  const again = await startDemoDesktop({ folder })
  const headers = { authorization: `Bearer ${phone.bearer}` }
  expect(await (await fetch(`${again.origin}/attachments/${file.id}`, { headers })).text()).toBe('fog')
  expect(await again.countMessages('Read this')).toBe(1)
  await again.close()
  rmSync(folder, { recursive: true })
})
