// A person writes in two windows of one browser while everything around them breaks: the computer dies, its links fall
// silent, lose or refuse what they carry, chats are deleted and archived there and messages replaced, windows and the whole
// browser are killed, and other things have filled its store.
import { mkdtempSync, readlinkSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { type BrowserContext, chromium, type Page } from '@playwright/test'
import { type DemoDesktop, seededRandom, startDemoDesktop } from '@tarn/demo-desktop'
import { fullBrowserOptions } from './fullBrowserOptions'
import { webBuild } from './phone'
import { timeoutFactor } from './timeoutFactor'

/** What was typed or sent so shortly before its window died may be lost. */
const AT_RISK_MS = 500 * timeoutFactor

interface TypedWord {
  readonly text: string
  readonly chat: string
  readonly window: number
  /** When the last thing was done with it. */
  lastActionAt: number
  /** Its window died just then. */
  isAtRisk?: true
  /** How long after that its window died, in milliseconds. */
  closedAfterMs?: number
  /** "Send" was there to be pressed. Otherwise it stands in a draft, and goes when that is sent. */
  isSent?: boolean
  /** It arrives when the person sends it again. */
  isRejected?: true
}

export interface StormResult {
  words: number
  atRisk: number
  events: Record<string, number>
  /** In words, one for each message that is lost, doubled or out of its order. */
  faults: string[]
}

export async function runMessageStorm(seed: number, seconds: number): Promise<StormResult> {
  const random = seededRandom(seed)
  const randomBelow = (limit: number) => Math.floor(random() * limit)
  const randomItem = <Each>(list: readonly Each[]) => list[randomBelow(list.length)] as Each
  const folder = mkdtempSync(path.join(tmpdir(), 'tarn-storm-'))
  const profile = path.join(folder, 'browser')
  const words: TypedWord[] = []
  const events: Record<string, number> = {}
  /** What stood in the chats that were deleted, and what was replaced. */
  const deletedTexts: string[] = []
  const archivedChats: string[] = []

  const startDesktop = (port?: number) =>
    startDemoDesktop({
      ownProcess: true,
      folder: path.join(folder, 'desk'),
      web: webBuild,
      speed: 20,
      ...(port && { port }),
    })
  let desktop: DemoDesktop = await startDesktop()
  const { origin, port } = desktop
  const chats: string[] = []
  for (let count = 0; count < 4; count++) chats.push(await desktop.addLongChat(2))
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
      ...fullBrowserOptions,
      args: ['--headless=new'],
      viewport: { width: 390, height: 844 },
      hasTouch: true,
      locale: 'en-US',
    })
    await context.route('**/api/attachments/upload?*', route => {
      if (random() > 0.3) return route.continue()
      const [, n] = /word(\d+)/.exec(route.request().url()) ?? []
      markRejected(Number(n))
      return route.fulfill({ status: 413 })
    })
    windows = [await newWindow(), await newWindow()]
  }
  /** A message that was refused is back in its draft, with all that was written in it. */
  const markRejected = (n: number) => {
    const last = words[n - 1]
    const inChat = words.slice(0, n).filter(({ chat }) => chat === last?.chat)
    const before = inChat.slice(0, -1).findLastIndex(({ isSent }) => isSent)
    for (const word of inChat.slice(before + 1)) word.isRejected = true
  }
  const startedAt = Date.now()
  const log = (...what: unknown[]) =>
    process.env.STORM_LOG &&
    console.log(Date.now() - startedAt, ...what.map(each => String(each).slice(0, 300)))
  const recordPageClosed = (window?: number) => {
    for (const word of words) {
      if (window !== undefined && word.window !== window) continue
      word.closedAfterMs ??= Date.now() - word.lastActionAt
      if (word.closedAfterMs < AT_RISK_MS) word.isAtRisk = true
    }
  }

  await openBrowser()
  await windows![0]!.goto(await desktop.newPairingLink())
  await windows![0]!.waitForURL(`${origin}/`)
  await windows![0]!.evaluate(fillLocalStorage)

  const openChats = ['', '']
  const writeWord = async () => {
    const window = randomBelow(2)
    // As long as a person needs to come to another window.
    if (words.at(-1)?.window === 1 - window) await pause(500 * timeoutFactor)
    const page = windows[window]!
    const chat = openChats[window] && random() < 0.9 ? openChats[window] : randomItem(chats)
    if (openChats[window] !== chat) {
      recordPageClosed(window)
      openChats[window] = ''
      log(`window ${window} opens chat ${chats.indexOf(chat)}`)
      await page.goto(addressOf(chat), { timeout: 3000, waitUntil: 'commit' })
      openChats[window] = chat
    }
    const word: TypedWord = { text: `word${words.length + 1}.`, chat, window, lastActionAt: Date.now() }
    words.push(word)
    // On a page that doesn't answer it may still be typed later, or never.
    if (!(await withTimeout(page.evaluate(typeText, ` ${word.text}`)))) {
      log(`${word.text} may not be typed`)
      word.isAtRisk = true
      return
    }
    word.lastActionAt = Date.now()
    if (random() < 0.2) {
      nextFile = { ...nextFile, name: `file of ${word.text}txt`, buffer: Buffer.from(word.text) }
      await withTimeout(page.evaluate(attachFile))
    }
    await pause(randomBelow(random() < 0.5 ? 50 : 700))
    word.isSent = (await withTimeout(page.evaluate(pressSend))) === true
    word.lastActionAt = Date.now()
    log(`${word.text} ${word.isSent ? 'sent' : 'typed'} in window ${window}`)
    if (random() > 0.1) return
    await pause(randomBelow(40))
    await crashPage(window)
  }
  const crashPage = async (window: number) => {
    const session = await context.newCDPSession(windows[window]!)
    const crashed = new Promise(resolve => windows[window]!.once('crash', resolve))
    // A busy machine tells of it half a second late.
    recordPageClosed(window)
    session.send('Page.crash').catch(() => {})
    await crashed
    log(`window ${window} died`)
    openChats[window] = ''
    await windows[window]!.close()
    windows[window] = await newWindow()
  }
  /** Of somebody at the computer, who takes some messages away by it. */
  const changeAtComputer = async (
    type: string,
    threadId: string,
    selectDeleted: (thread: Thread) => Thread['messages'],
    fields: object = {},
  ) => {
    // Nothing may arrive between the look and the end.
    await desktop.stall()
    const thread = await desktop.thread(threadId)
    if (thread) deletedTexts.push(...userTexts([{ ...thread, messages: selectDeleted(thread) }]))
    const command = { type, threadId, commandId: crypto.randomUUID(), ...fields }
    await desktop.request('orchestration.dispatchCommand', command)
    await desktop.resume()
  }
  const disruptions = {
    async computerDies() {
      await desktop.kill?.()
      await pause(randomBelow(2500))
      desktop = await startDesktop(port)
    },
    linksBreak: () => desktop.dropConnections(),
    async linksFallSilent() {
      await desktop.stall()
      await pause(randomBelow(3000))
      await desktop.resume()
    },
    async linksAreBad() {
      await desktop.startRandomFaults({ seed: randomBelow(1e9), oneIn: 4 })
      await pause(randomBelow(4000))
      await desktop.clearFaults()
    },
    async chatIsDeleted() {
      const chat = randomItem(chats)
      if (chats.length < 3) return
      chats.splice(chats.indexOf(chat), 1)
      await changeAtComputer('thread.delete', chat, ({ messages }) => messages)
      for (const [window, each] of openChats.entries()) if (each === chat) openChats[window] = ''
    },
    async chatIsArchived() {
      const chat = randomItem(chats)
      if (chats.length < 3) return
      chats.splice(chats.indexOf(chat), 1)
      archivedChats.push(chat)
      await changeAtComputer('thread.archive', chat, () => [])
      for (const [window, each] of openChats.entries()) if (each === chat) openChats[window] = ''
    },
    async messageIsReplaced() {
      const chat = randomItem(chats)
      const last = (await desktop.thread(chat))?.messages.findLast(({ role }) => role === 'user')
      if (!last) return
      const isFrom = ({ id }: { id: string }) => id === last.id
      await changeAtComputer(
        'thread.message.edit-and-resend',
        chat,
        ({ messages }) => messages.slice(messages.findIndex(isFrom)),
        { messageId: last.id, text: 'Better' },
      )
    },
    async windowIsClosed() {
      const window = randomBelow(2)
      recordPageClosed(window)
      openChats[window] = ''
      await windows[window]!.close()
      windows[window] = await newWindow()
    },
    pageDies: () => crashPage(randomBelow(2)),
    async browserIsKilled() {
      recordPageClosed()
      openChats.fill('')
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
      await writeWord().catch(log)
      continue
    }
    const name = randomItem(Object.keys(disruptions) as (keyof typeof disruptions)[])
    log(name)
    events[name] = (events[name] ?? 0) + 1
    await disruptions[name]()
  }

  await desktop.clearFaults()
  /** It waits until its chat is no longer archived. */
  const isForArchivedChat = (message: string) => archivedChats.some(chat => message.includes(chat))
  const [page] = windows!
  recordPageClosed(0)
  const deadline = Date.now() + 90_000
  for (let round = 0; Date.now() < deadline; round++) {
    // A slow page that was given up before may still come in between.
    await page!.goto(addressOf(chats[round % chats.length]!)).catch(log)
    await pause(2500)
    if ((await page!.evaluate(readStoredMessages)).waiting.every(isForArchivedChat)) break
  }
  const { waiting: allWaiting, drafts: storedDrafts } = await page!.evaluate(readStoredMessages)
  const waiting = allWaiting.filter(each => !isForArchivedChat(each))
  const drafts = [...storedDrafts, ...allWaiting.filter(isForArchivedChat)]
  const threads = (await desktop.threads()).filter(({ id }) => projects.has(id))
  const sentTexts = userTexts(threads)
  const faults = waiting.map(text => `still waits: ${text}`)
  for (const { text, isAtRisk, isSent, closedAfterMs } of words) {
    const places = [...sentTexts.map(each => `sent "${each}"`), ...drafts.map(each => `draft "${each}"`)]
    const found = places.flatMap(place => Array(place.split(text).length - 1).fill(place))
    // What a deleted chat had is gone with it, or offered again when its answer was lost before.
    const isDeleted = deletedTexts.some(each => each.includes(text))
    if (found.length > 1 || (found.length === 0 && !isAtRisk && !isDeleted))
      faults.push(
        `${text} (${isSent ? 'sent' : 'typed'}, its window died ${closedAfterMs ?? 'no'} ms later) is there ${found.length} times: ${found.join(', ')}`,
      )
  }
  // What was offered again arrives when the person says so.
  const wasSent = (n: number) => words[n - 1]?.isSent && !words[n - 1]?.isAtRisk && !words[n - 1]?.isRejected
  for (const thread of threads) {
    const texts = userTexts([thread])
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
  return { words: words.length, atRisk: words.filter(({ isAtRisk }) => isAtRisk).length, events, faults }
}

type Thread = Awaited<ReturnType<DemoDesktop['threads']>>[number]

const userTexts = (threads: readonly Thread[]): string[] =>
  threads.flatMap(({ messages }) => messages.filter(({ role }) => role === 'user').map(({ text }) => text))

/** A page that dies under the hand answers nothing. */
const withTimeout = <Value>(work: Promise<Value>) => Promise.race([work.catch(() => null), pause(4000, null)])

// These run in the page. Without the runner's own clicks, which wait for frames, many more words fit into a storm.

/** False while there is no field that takes words. */
async function typeText(text: string): Promise<boolean> {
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

function fillLocalStorage(): void {
  for (let size = 1_000_000; size > 0; size = Math.floor(size / 2)) {
    try {
      for (let count = 0; ; count++) localStorage.setItem(`other ${size} ${count}`, 'x'.repeat(size))
    } catch {}
  }
}

async function readStoredMessages(): Promise<{ waiting: string[]; drafts: string[] }> {
  const database = await new Promise<IDBDatabase>((resolve, reject) => {
    const opening = indexedDB.open('tarn-words')
    opening.onsuccess = () => resolve(opening.result)
    opening.onerror = () => reject(opening.error)
  })
  const objectStore = database.transaction('words').objectStore('words')
  const read = <Value>(request: IDBRequest<Value>) =>
    new Promise<Value>(resolve => {
      request.onsuccess = () => resolve(request.result)
    })
  const [keys, texts] = await Promise.all([read(objectStore.getAllKeys()), read(objectStore.getAll())])
  database.close()
  const textsWithKey = (head: RegExp) =>
    texts.map(String).filter((_, place) => head.test(String(keys[place])))
  return {
    waiting: textsWithKey(/^tarn\.mobile\.(outbox|queue)\./),
    drafts: textsWithKey(/^tarn\.mobile\.draft\.(?!.*\.files$)/),
  }
}
