// Opens the app in a browser with a CPU as slow as a phone's, without Playwright. Playwright records all network
// traffic, for which the browser copies every message on the page's main thread. Large responses would look much slower
// than they are.
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from '@playwright/test'
import WebSocket from 'ws'
import { findBrowser } from '../scripts/findBrowser.ts'
import { CPU_SLOWDOWN, whenReadable } from './slowPhone.ts'

interface UninstrumentedPhone {
  goto(address: string): Promise<void>
  /** Resolves once the page contains the text. */
  waitForText(text: string): Promise<void>
  /** Opens an address of the app without reloading it. Returns the milliseconds until the text can be read. */
  openingTime(address: string, text: string): Promise<number>
  tapLink(text: string): Promise<void>
  close(): Promise<void>
}

interface CdpResponse {
  id?: number
  result?: Record<string, unknown>
  error?: { message: string }
}

export async function openUninstrumentedPhone(pairingLink: string): Promise<UninstrumentedPhone> {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-browser-'))
  const file = (await findBrowser()) ?? chromium.executablePath()
  const flags = ['--headless=new', '--no-sandbox', '--no-first-run', '--window-size=390,844']
  // Port 0 lets the browser pick a free port. It prints the resulting address to stderr, so that
  // stream is piped while the others are ignored.
  const browser = spawn(file, [...flags, '--remote-debugging-port=0', `--user-data-dir=${folder}`], {
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  // Listens from the start, because `exit` fires once and a listener added in `close` could miss
  // it.
  const exited = new Promise(resolve => browser.once('exit', resolve))
  const address = await new Promise<string>(resolve => {
    browser.stderr.on('data', text => {
      const [url] = /ws:\/\/\S+/.exec(String(text)) ?? []
      if (url) resolve(url)
    })
  })
  const socket = new WebSocket(address)
  await new Promise(resolve => socket.once('open', resolve))
  const pendingCommands = new Map<number, (reply: CdpResponse) => void>()
  socket.on('message', text => {
    const reply: CdpResponse = JSON.parse(String(text))
    if (reply.id) pendingCommands.get(reply.id)?.(reply)
  })
  const sendCommand = async (method: string, params: object, sessionId?: string) => {
    // Nothing is deleted from the map, so its size yields the ids 1, 2, 3 and so on. The promise
    // callback stores the entry before any other code runs, which keeps ids distinct for
    // overlapping commands. Deleting answered entries would hand out an id twice.
    const id = pendingCommands.size + 1
    const { result, error } = await new Promise<CdpResponse>(resolve => {
      pendingCommands.set(id, resolve)
      socket.send(JSON.stringify({ id, method, params, sessionId }))
    })
    if (!result) throw new Error(`${method}: ${error?.message}`)
    return result
  }
  const { targetId } = await sendCommand('Target.createTarget', { url: 'about:blank' })
  // With `flatten`, commands to the page use the same socket and are told apart by their
  // `sessionId`.
  const { sessionId } = await sendCommand('Target.attachToTarget', { targetId, flatten: true })
  const sendToPage = (method: string, params: object) => sendCommand(method, params, String(sessionId))
  const evaluate = async (expression: string) => {
    const { result, exceptionDetails } = await sendToPage('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    })
    // An exception in the page still comes back as a successful reply, so `sendCommand` does not
    // notice it.
    if (exceptionDetails) throw new Error(JSON.stringify(exceptionDetails))
    return (result as { value?: unknown }).value
  }
  const phone: UninstrumentedPhone = {
    async goto(to) {
      await sendToPage('Page.navigate', { url: to })
    },
    async waitForText(text) {
      const hasText = `document.body?.textContent.includes(${JSON.stringify(text)})`
      // A failed evaluation, for example while a navigation replaces the page, counts as text not
      // found yet. The loop has no time limit of its own.
      while (!(await evaluate(hasText).catch(() => false))) await wait(100)
    },
    async openingTime(to, text) {
      // Takes the time before the address changes, so the app's own work counts. `pushState` fires
      // no `popstate`, hence the event sent by hand.
      const begin = `() => {
        const start = performance.now()
        history.pushState(null, '', ${JSON.stringify(to)})
        dispatchEvent(new PopStateEvent('popstate'))
        return start
      }`
      // Inserts the source text of `whenReadable`, which therefore cannot use imports or variables
      // of its module.
      return Number(await evaluate(`(${whenReadable})(${JSON.stringify(text)}, ${begin})`))
    },
    async tapLink(text) {
      const links = `[...document.querySelectorAll('[role=link]')]`
      await evaluate(`${links}.findLast(link => link.textContent.includes(${JSON.stringify(text)})).click()`)
    },
    async close() {
      browser.kill()
      // The browser may write to its profile until it has exited, so the folder is deleted after
      // that.
      await exited
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
  await phone.goto(pairingLink)
  await phone.waitForText('What should we build?')
  await wait(1000)
  // Set last, so that starting and pairing are not slowed and only later steps are.
  await sendToPage('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
  return phone
}
