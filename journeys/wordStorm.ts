// A person writes in two windows of one browser while everything around them breaks: the computer dies, its links fall
// silent, lose or refuse what they carry, chats are deleted and archived there and messages replaced, windows and the whole
// browser are killed, and other things have filled its store.
import { mkdtempSync, readlinkSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { type BrowserContext, chromium, type Page } from '@playwright/test'
import { type DemoDesktop, randomFrom, startDemoDesktop } from '@tarn/demo-desktop'
import { patience } from './patience'
import { web } from './phone'
import { wholeBrowser } from './wholeBrowser'

/** What was typed or sent so shortly before its window died may be lost. */
const AT_RISK_MS = 500 * patience

interface Word {
  readonly text: string
  readonly chat: string
  readonly window: number
  /** When the last thing was done with it. */
  at: number
  /** Its window died just then. */
  atRisk?: true
  /** How long after that its window died, in milliseconds. */
  diedAfter?: number
  /** "Send" was there to be pressed. Otherwise it stands in a draft, and goes when that is sent. */
  sent?: boolean
  /** It arrives when the person sends it again. */
  refused?: true
}

export interface Outcome {
  words: number
  atRisk: number
  events: Record<string, number>
  /** In words, one for each message that is lost, doubled or out of its order. */
  faults: string[]
}

export async function wordStorm(seed: number, seconds: number): Promise<Outcome> {
  const random = randomFrom(seed)
  const below = (limit: number) => Math.floor(random() * limit)
  const oneOf = <Each>(list: readonly Each[]) => list[below(list.length)] as Each
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-storm-'))
  const profile = path.join(folder, 'browser')
  const words: Word[] = []
  const events: Record<string, number> = {}
  /** What stood in the chats that were deleted, and what was replaced. */
  const deleted: string[] = []
  const archived: string[] = []

  const start = (port?: number) =>
    startDemoDesktop({
      ownProcess: true,
      folder: path.join(folder, 'desk'),
      web,
      speed: 20,
      ...(port && { port }),
    })
  let desktop: DemoDesktop = await start()
  const { origin, port } = desktop
  const chats: string[] = []
  for (let count = 0; count < 4; count++) chats.push(await desktop.addHistory(2))
  const projects = new Map((await desktop.threads()).map(({ id, projectId }) => [id, projectId]))
  const addressOf = (chat: string) => `${origin}/project/${projects.get(chat)}/session/${chat}`

  let context: BrowserContext
  let windows: Page[]
  const newWindow = async () => {
    const page = await context.newPage()
    page.on('filechooser', chooser => void chooser.setFiles(nextFile).catch(log))
    return page
  }
  let nextFile = { name: '', mimeType: 'text/plain', buffer: Buffer.from('') }
  const openBrowser = async () => {
    // It notes under which number it runs, by which it is killed.
    context = await chromium.launchPersistentContext(profile, {
      ...wholeBrowser,
      args: ['--headless=new'],
      viewport: { width: 390, height: 844 },
      hasTouch: true,
      locale: 'en-US',
    })
    await context.route('**/api/attachments/upload?*', route => {
      if (random() > 0.3) return route.continue()
      const [, n] = /word(\d+)/.exec(route.request().url()) ?? []
      offerAgain(Number(n))
      return route.fulfill({ status: 413 })
    })
    windows = [await newWindow(), await newWindow()]
  }
  /** A message that was refused is back in its draft, with all that was written in it. */
  const offerAgain = (n: number) => {
    const last = words[n - 1]
    const inChat = words.slice(0, n).filter(({ chat }) => chat === last?.chat)
    const before = inChat.slice(0, -1).findLastIndex(({ sent }) => sent)
    for (const word of inChat.slice(before + 1)) word.refused = true
  }
  const begun = Date.now()
  const log = (...what: unknown[]) =>
    process.env.STORM_LOG && console.log(Date.now() - begun, ...what.map(each => String(each).slice(0, 300)))
  const dies = (window?: number) => {
    for (const word of words) {
      if (window !== undefined && word.window !== window) continue
      word.diedAfter ??= Date.now() - word.at
      if (word.diedAfter < AT_RISK_MS) word.atRisk = true
    }
  }

  await openBrowser()
  await windows![0]!.goto(await desktop.newPairingLink())
  await windows![0]!.waitForURL(`${origin}/`)
  await windows![0]!.evaluate(fillStore)

  const shown = ['', '']
  const write = async () => {
    const window = below(2)
    // As long as a person needs to come to another window.
    if (words.at(-1)?.window === 1 - window) await pause(500 * patience)
    const page = windows[window]!
    const chat = shown[window] && random() < 0.9 ? shown[window] : oneOf(chats)
    if (shown[window] !== chat) {
      dies(window)
      shown[window] = ''
      log(`window ${window} opens chat ${chats.indexOf(chat)}`)
      await page.goto(addressOf(chat), { timeout: 3000, waitUntil: 'commit' })
      shown[window] = chat
    }
    const word: Word = { text: `word${words.length + 1}.`, chat, window, at: Date.now() }
    words.push(word)
    // On a page that doesn't answer it may still be typed later, or never.
    if (!(await inTime(page.evaluate(type, ` ${word.text}`)))) {
      log(`${word.text} may not be typed`)
      word.atRisk = true
      return
    }
    word.at = Date.now()
    if (random() < 0.2) {
      nextFile = { ...nextFile, name: `file of ${word.text}txt`, buffer: Buffer.from(word.text) }
      await inTime(page.evaluate(attachFile))
    }
    await pause(below(random() < 0.5 ? 50 : 700))
    word.sent = (await inTime(page.evaluate(pressSend))) === true
    word.at = Date.now()
    log(`${word.text} ${word.sent ? 'sent' : 'typed'} in window ${window}`)
    if (random() > 0.1) return
    await pause(below(40))
    await pageDies(window)
  }
  const pageDies = async (window: number) => {
    const session = await context.newCDPSession(windows[window]!)
    const crashed = new Promise(resolve => windows[window]!.once('crash', resolve))
    // A busy machine tells of it half a second late.
    dies(window)
    session.send('Page.crash').catch(() => {})
    await crashed
    log(`window ${window} died`)
    shown[window] = ''
    await windows[window]!.close()
    windows[window] = await newWindow()
  }
  /** Of somebody at the computer, who takes some messages away by it. */
  const tell = async (
    type: string,
    threadId: string,
    takes: (thread: Thread) => Thread['messages'],
    more: object = {},
  ) => {
    // Nothing may arrive between the look and the end.
    await desktop.stall()
    const thread = await desktop.thread(threadId)
    if (thread) deleted.push(...textsOf([{ ...thread, messages: takes(thread) }]))
    const command = { type, threadId, commandId: crypto.randomUUID(), ...more }
    await desktop.ask('orchestration.dispatchCommand', command)
    await desktop.resume()
  }
  const steps = {
    async computerDies() {
      await desktop.kill?.()
      await pause(below(2500))
      desktop = await start(port)
    },
    linksBreak: () => desktop.dropEveryLink(),
    async linksFallSilent() {
      await desktop.stall()
      await pause(below(3000))
      await desktop.resume()
    },
    async linksAreBad() {
      await desktop.startFaults({ seed: below(1e9), oneIn: 4 })
      await pause(below(4000))
      await desktop.behave()
    },
    async chatIsDeleted() {
      const chat = oneOf(chats)
      if (chats.length < 3) return
      chats.splice(chats.indexOf(chat), 1)
      await tell('thread.delete', chat, ({ messages }) => messages)
      for (const [window, each] of shown.entries()) if (each === chat) shown[window] = ''
    },
    async chatIsArchived() {
      const chat = oneOf(chats)
      if (chats.length < 3) return
      chats.splice(chats.indexOf(chat), 1)
      archived.push(chat)
      await tell('thread.archive', chat, () => [])
      for (const [window, each] of shown.entries()) if (each === chat) shown[window] = ''
    },
    async messageIsReplaced() {
      const chat = oneOf(chats)
      const last = (await desktop.thread(chat))?.messages.findLast(({ role }) => role === 'user')
      if (!last) return
      const isFrom = ({ id }: { id: string }) => id === last.id
      await tell(
        'thread.message.edit-and-resend',
        chat,
        ({ messages }) => messages.slice(messages.findIndex(isFrom)),
        { messageId: last.id, text: 'Better' },
      )
    },
    async windowIsClosed() {
      const window = below(2)
      dies(window)
      shown[window] = ''
      await windows[window]!.close()
      windows[window] = await newWindow()
    },
    pageDies: () => pageDies(below(2)),
    async browserIsKilled() {
      dies()
      shown.fill('')
      const closed = new Promise(resolve => context.once('close', resolve))
      const [, pid] = /-(\d+)$/.exec(readlinkSync(path.join(profile, 'SingletonLock'))) ?? []
      process.kill(Number(pid), 'SIGKILL')
      await closed
      rmSync(path.join(profile, 'SingletonLock'), { force: true })
      await openBrowser()
    },
  }

  const end = Date.now() + seconds * 1000
  while (Date.now() < end) {
    if (random() < 0.75) {
      // A field that can't be reached just now is nothing that a person would lose words over.
      await write().catch(log)
      continue
    }
    const name = oneOf(Object.keys(steps) as (keyof typeof steps)[])
    log(name)
    events[name] = (events[name] ?? 0) + 1
    await steps[name]()
  }

  await desktop.behave()
  /** It waits until its chat is no longer archived. */
  const isArchived = (message: string) => archived.some(chat => message.includes(chat))
  const [page] = windows!
  dies(0)
  const longEnough = Date.now() + 90_000
  for (let round = 0; Date.now() < longEnough; round++) {
    // A slow page that was given up before may still come in between.
    await page!.goto(addressOf(chats[round % chats.length]!)).catch(log)
    await pause(2500)
    if ((await page!.evaluate(readWords)).waiting.every(isArchived)) break
  }
  const { waiting: left, drafts: written } = await page!.evaluate(readWords)
  const waiting = left.filter(each => !isArchived(each))
  const drafts = [...written, ...left.filter(isArchived)]
  const threads = (await desktop.threads()).filter(({ id }) => projects.has(id))
  const there = textsOf(threads)
  const faults = waiting.map(text => `still waits: ${text}`)
  for (const { text, atRisk, sent, diedAfter } of words) {
    const places = [...there.map(each => `sent "${each}"`), ...drafts.map(each => `draft "${each}"`)]
    const found = places.flatMap(place => Array(place.split(text).length - 1).fill(place))
    // What a deleted chat had is gone with it, or offered again when its answer was lost before.
    const isGone = deleted.some(each => each.includes(text))
    if (found.length > 1 || (found.length === 0 && !atRisk && !isGone))
      faults.push(
        `${text} (${sent ? 'sent' : 'typed'}, its window died ${diedAfter ?? 'no'} ms later) is there ${found.length} times: ${found.join(', ')}`,
      )
  }
  // What was offered again arrives when the person says so.
  const wasSent = (n: number) => words[n - 1]?.sent && !words[n - 1]?.atRisk && !words[n - 1]?.refused
  for (const thread of threads) {
    const texts = textsOf([thread])
    const order = texts
      .flatMap(text => [...text.matchAll(/word(\d+)\./g)].map(([, n]) => Number(n)))
      .filter(wasSent)
    const late = order.find((n, place) => n < (order[place - 1] ?? 0))
    if (late)
      faults.push(
        `word${late}. came late: ${order.map(n => `${n} of window ${words[n - 1]?.window}`).join(', ')}`,
      )
  }
  await context!.close()
  await desktop.close()
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 })
  return { words: words.length, atRisk: words.filter(({ atRisk }) => atRisk).length, events, faults }
}

type Thread = Awaited<ReturnType<DemoDesktop['threads']>>[number]

const textsOf = (threads: readonly Thread[]): string[] =>
  threads.flatMap(({ messages }) => messages.filter(({ role }) => role === 'user').map(({ text }) => text))

/** A page that dies under the hand answers nothing. */
const inTime = <Value>(work: Promise<Value>) => Promise.race([work.catch(() => null), pause(4000, null)])

// These run in the page. Without the runner's own clicks, which wait for frames, many more words fit into a storm.

/** False while there is no field that takes words. */
async function type(text: string): Promise<boolean> {
  for (let looks = 0; looks < 30; looks++) {
    document.querySelector<HTMLElement>('[data-testid="confirm-bottom-sheet"] [aria-label="OK"]')?.click()
    const field = document.querySelector<HTMLTextAreaElement>('#composer-input')
    if (field && !field.readOnly) {
      field.focus()
      field.setSelectionRange(field.value.length, field.value.length)
      return document.execCommand('insertText', false, text)
    }
    await new Promise(resolve => setTimeout(resolve, 100))
  }
  return false
}

async function attachFile(): Promise<void> {
  const press = async (name: string) => {
    for (let looks = 0; looks < 20; looks++) {
      const found = [...document.querySelectorAll<HTMLElement>('[role="button"], button')].find(
        each => each.ariaLabel === name || each.textContent === name,
      )
      if (found) return found.click()
      await new Promise(resolve => setTimeout(resolve, 50))
    }
  }
  await press('Add photos, files or apps')
  await press('Files')
  await new Promise(resolve => setTimeout(resolve, 300))
}

async function pressSend(): Promise<boolean> {
  for (let looks = 0; looks < 20; looks++) {
    const button = document.querySelector('[aria-label="Send"]')
    if (button) {
      button.dispatchEvent(new PointerEvent('pointerdown', { button: 0, bubbles: true }))
      return true
    }
    await new Promise(resolve => setTimeout(resolve, 50))
  }
  return false
}

function fillStore(): void {
  for (let size = 1_000_000; size > 0; size = Math.floor(size / 2)) {
    try {
      for (let count = 0; ; count++) localStorage.setItem(`other ${size} ${count}`, 'x'.repeat(size))
    } catch {}
  }
}

async function readWords(): Promise<{ waiting: string[]; drafts: string[] }> {
  const database = await new Promise<IDBDatabase>((resolve, reject) => {
    const opening = indexedDB.open('tarn-words')
    opening.onsuccess = () => resolve(opening.result)
    opening.onerror = () => reject(opening.error)
  })
  const shelf = database.transaction('words').objectStore('words')
  const read = <Value>(request: IDBRequest<Value>) =>
    new Promise<Value>(resolve => {
      request.onsuccess = () => resolve(request.result)
    })
  const [keys, texts] = await Promise.all([read(shelf.getAllKeys()), read(shelf.getAll())])
  database.close()
  const under = (head: RegExp) => texts.map(String).filter((_, place) => head.test(String(keys[place])))
  return {
    waiting: under(/^tarn\.mobile\.(outbox|queue)\./),
    drafts: under(/^tarn\.mobile\.draft\.(?!.*\.files$)/),
  }
}
