// Starts a desktop for a test, a journey or `npm start`, and hands out the levers that steer it while it runs.
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { HandClock, systemClock } from './clock.ts'
import { openDesktop } from './desktop.ts'
import { type Fields, fieldsOf } from './service/fields.ts'
import { type Receipt, Receipts } from './service/receipts.ts'
import type { RefusalDetails } from './service/refusal.ts'
import { type Fault, type FaultRun, Trouble } from './service/trouble.ts'
import type { Thread } from './workspace/records.ts'

export interface DemoDesktopOptions {
  /** A free one when left out. */
  port?: number
  /** Where it keeps its work; a folder that goes away with it when left out. */
  folder?: string
  /** The built browser app to serve. */
  web?: string
  /** Origins of our own app served from elsewhere; only these and its own get an answer in a browser. */
  appOrigins?: string[]
  /** Lets other machines on the network in (with a pairing code). */
  network?: boolean
  /** "by hand": time stands still until `advance`. */
  time?: 'running' | 'by hand'
  /** How much faster than in life the agents work; 1 when left out. */
  speed?: number
}

/** `link`: "http://…/pair#token=…", `words`: address and code, `app`: "tarn://pair?…". */
export type PairingForm = 'link' | 'words' | 'app'

/** Everything is asynchronous, so that a desktop in a process of its own is steered the same way. */
export interface DemoDesktop {
  readonly origin: string
  readonly port: number
  newPairingLink(form?: PairingForm, validForMs?: number): Promise<string>
  /** The link breaks without a word, as in a tunnel; the desktop stays there. */
  dropEveryLink(): Promise<void>
  /** Nothing is read or answered until `resume`; connections stay open. */
  stall(): Promise<void>
  resume(): Promise<void>
  /** Away until `comeBack`: the port is closed. */
  goAway(): Promise<void>
  comeBack(): Promise<void>
  restart(): Promise<void>
  /** `tag` as in "git.status" or "POST /api/attachments/upload". */
  refuse(tag: string, message?: string, details?: RefusalDetails, times?: number): Promise<void>
  /** What the next requests meet; null as a tag hits all of them. */
  misbehave(tag: string | null, fault: Fault, times?: number): Promise<void>
  startFaults(run: FaultRun): Promise<void>
  /** Ends every fault, refusal and stall. */
  behave(): Promise<void>
  advance(ms: number): Promise<void>
  /** What arrived under a request tag, a command type, a commandId, a messageId or a message's exact text. */
  received(what: string): Promise<Receipt[]>
  /** How often a user message with exactly this text stands in any thread. */
  countMessages(text: string): Promise<number>
  thread(id: string): Promise<Thread | null>
  threads(): Promise<Thread[]>
  /** Does what the person at the computer could do: any request of the service. */
  ask(tag: string, payload?: Fields): Promise<unknown>
  close(): Promise<void>
}

export async function startDemoDesktop(options: DemoDesktopOptions = {}): Promise<DemoDesktop> {
  const own = options.folder ?? mkdtempSync(path.join(tmpdir(), 'tarn-desktop-'))
  const handClock = options.time === 'by hand' ? new HandClock(Date.now()) : null
  const clock = handClock ?? systemClock
  const trouble = new Trouble(clock)
  const receipts = new Receipts()
  const place = {
    folder: own,
    host: options.network ? '0.0.0.0' : '127.0.0.1',
    port: options.port ?? 0,
    web: options.web ?? null,
    appOrigins: new Set(options.appOrigins),
    clock,
    speed: options.speed ?? 1,
    trouble,
    receipts,
  }
  let desktop = await openDesktop(place)
  let running = true
  place.port = desktop.port
  const origin = `http://127.0.0.1:${desktop.port}`

  async function goAway() {
    if (!running) return
    running = false
    await desktop.close()
  }
  async function comeBack() {
    if (running) return
    desktop = await openDesktop(place)
    running = true
  }

  return {
    origin,
    port: desktop.port,
    async newPairingLink(form = 'link', validForMs) {
      return pairingText(form, origin, desktop.pairing.newCode(validForMs))
    },
    async dropEveryLink() {
      desktop.dropEveryLink()
    },
    async stall() {
      trouble.stall()
    },
    async resume() {
      trouble.resume()
    },
    goAway,
    comeBack,
    async restart() {
      await goAway()
      await comeBack()
    },
    async refuse(tag, message = 'Not now.', details = {}, times) {
      trouble.add(tag, { kind: 'refused', message, details }, times)
    },
    async misbehave(tag, fault, times = 1) {
      trouble.add(tag, fault, times)
    },
    async startFaults(run) {
      trouble.start(run)
    },
    async behave() {
      trouble.end()
    },
    async advance(ms) {
      if (!handClock) throw new Error('This desktop keeps its own time; start it with time "by hand".')
      await handClock.advance(ms)
    },
    async received(what) {
      return receipts.all.filter(({ tag, payload }) => {
        const message = fieldsOf(payload.message)
        return [tag, payload.commandId, message.messageId, message.text, payload.text].includes(what)
      })
    },
    async countMessages(text) {
      const messages = desktop.workspace.allThreads().flatMap(thread => thread.messages)
      return messages.filter(message => message.role === 'user' && message.text === text).length
    },
    async thread(id) {
      return desktop.workspace.thread(id)?.now ?? null
    },
    async threads() {
      return desktop.workspace.allThreads()
    },
    async ask(tag, payload = {}) {
      const answer = desktop.service.request(tag)
      if (!answer) throw new Error(`Unknown request tag: ${tag}`)
      return answer(payload, { deviceId: 'desktop' })
    },
    async close() {
      trouble.end()
      await goAway()
      if (!options.folder) rmSync(own, { recursive: true, force: true })
    },
  }
}

export function pairingText(form: PairingForm, origin: string, code: string): string {
  switch (form) {
    case 'link':
      return `${origin}/pair#token=${code}`
    case 'words':
      return `${origin} ${code}`
    case 'app':
      return `tarn://pair?${new URLSearchParams({ origin, token: code })}`
  }
}
