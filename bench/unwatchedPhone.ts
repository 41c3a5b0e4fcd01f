// A browser that is slowed like a phone and in which nobody watches the network. Test runners do, and the browser then
// copies every message from the computer on the page's own thread: a megabyte looks much slower than it is.
import { spawn } from 'node:child_process'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import { chromium } from '@playwright/test'
import WebSocket from 'ws'
import { findBrowser } from '../scripts/browser.ts'
import { SLOWDOWN, whenReadable } from './slowPhone.ts'

interface UnwatchedPhone {
  goto(address: string): Promise<void>
  /** Resolves once the text stands in the page. */
  see(text: string): Promise<void>
  /** Changes the address as a tap does; milliseconds until the text can be read. */
  opening(address: string, text: string): Promise<number>
  tapLink(text: string): Promise<void>
  close(): Promise<void>
}

interface Reply {
  id?: number
  result?: Record<string, unknown>
  error?: { message: string }
}

/**
 * Starts a browser, talks to it over its debugging socket, pairs it, and slows the CPU at the end,
 * so that the start itself runs at full speed.
 */
export async function unwatchedPhone(pairingLink: string): Promise<UnwatchedPhone> {
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-browser-'))
  const file = (await findBrowser()) ?? chromium.executablePath()
  const flags = ['--headless=new', '--no-sandbox', '--no-first-run', '--window-size=390,844']
  const browser = spawn(file, [...flags, '--remote-debugging-port=0', `--user-data-dir=${folder}`], {
    stdio: ['ignore', 'ignore', 'pipe'],
  })
  const ended = new Promise(resolve => browser.once('exit', resolve))
  const address = await new Promise<string>(resolve => {
    // The browser prints its socket address to stderr because port 0 leaves the choice of port to
    // it. Later matches change nothing, since a promise settles once.
    browser.stderr.on('data', text => {
      const [found] = /ws:\/\/\S+/.exec(String(text)) ?? []
      if (found) resolve(found)
    })
  })
  const socket = new WebSocket(address)
  await new Promise(resolve => socket.once('open', resolve))
  // Maps each command's id to the function that settles its promise. Answered entries stay,
  // because the next id is the size plus one: after two commands the third gets 3.
  const asked = new Map<number, (reply: Reply) => void>()
  socket.on('message', text => {
    const reply: Reply = JSON.parse(String(text))
    // Events carry no id and are dropped here. Ids begin at 1, so the check loses no reply.
    if (reply.id) asked.get(reply.id)?.(reply)
  })
  const ask = async (method: string, params: object, sessionId?: string) => {
    const id = asked.size + 1
    const { result, error } = await new Promise<Reply>(resolve => {
      asked.set(id, resolve)
      socket.send(JSON.stringify({ id, method, params, sessionId }))
    })
    if (!result) throw new Error(`${method}: ${error?.message}`)
    return result
  }
  const { targetId } = await ask('Target.createTarget', { url: 'about:blank' })
  const { sessionId } = await ask('Target.attachToTarget', { targetId, flatten: true })
  const tell = (method: string, params: object) => ask(method, params, String(sessionId))
  const evaluate = async (expression: string) => {
    const { result, exceptionDetails } = await tell('Runtime.evaluate', {
      expression,
      awaitPromise: true,
      returnByValue: true,
    })
    if (exceptionDetails) throw new Error(JSON.stringify(exceptionDetails))
    return (result as { value?: unknown }).value
  }
  const phone: UnwatchedPhone = {
    async goto(to) {
      await tell('Page.navigate', { url: to })
    },
    async see(text) {
      // `JSON.stringify` turns the text into a quoted literal, so quotes in it cannot end the
      // expression early. `body` can be missing while a page loads.
      const wanted = `document.body?.textContent.includes(${JSON.stringify(text)})`
      while (!(await evaluate(wanted).catch(() => false))) await wait(100)
    },
    async opening(to, text) {
      const begin = `() => {
        const start = performance.now()
        history.pushState(null, '', ${JSON.stringify(to)})
        dispatchEvent(new PopStateEvent('popstate'))
        return start
      }`
      // `whenReadable` runs in the page from its source text, so it must not depend on anything
      // outside itself. `Number` turns a missing result into NaN.
      return Number(await evaluate(`(${whenReadable})(${JSON.stringify(text)}, ${begin})`))
    },
    async tapLink(text) {
      const links = `[...document.querySelectorAll('[role=link]')]`
      // Takes the last matching link. Without one, `click` throws in the page and `evaluate`
      // rejects.
      await evaluate(`${links}.findLast(link => link.textContent.includes(${JSON.stringify(text)})).click()`)
    },
    async close() {
      browser.kill()
      // Deleting the profile has to wait until the process is gone, as it can still write files
      // there.
      await ended
      rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
    },
  }
  await phone.goto(pairingLink)
  await phone.see('What should we build?')
  await wait(1000)
  await tell('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  return phone
}
