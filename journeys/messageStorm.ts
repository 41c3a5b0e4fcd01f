// Simulates a user who writes in two windows of one browser while things fail at random: the computer crashes,
// connections stall, requests are lost or rejected, chats are deleted or archived at the computer, messages are
// replaced there, and windows or the whole browser are killed. The browser's storage is full, too.
import { mkdtempSync, readlinkSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { setTimeout as delay } from 'node:timers/promises'
import { type BrowserContext, chromium, type Page } from '@playwright/test'
import { type DemoDesktop, seededRandom, startDemoDesktop } from '@tarn/demo-desktop'
import { fullBrowserOptions } from './fullBrowserOptions'
import { webBuild } from './phone'
import { timeoutFactor } from './timeoutFactor'

/** Text may be lost or duplicated in its draft if its page closes this soon after the user has typed or sent it. */
const AT_RISK_MS = 500 * timeoutFactor

interface TypedWord {
  readonly text: string
  readonly chat: string
  readonly window: number
  /** Time of the last action: when the text was typed or sent. */
  lastActionAt: number
  /** True if the page closed so soon after the last action that the text may be lost. */
  isAtRisk?: true
  /** Milliseconds from the last action until the page closed. */
  closedAfterMs?: number
  /** True if the Send button was pressed. Otherwise, the text is in a draft, and is sent together with the next one. */
  isSent?: boolean
  /** True if the message was rejected. It arrives when the user sends it again. */
  isRejected?: true
}

export interface StormResult {
  words: number
  atRisk: number
  events: Record<string, number>
  /** One sentence for each message that is lost, duplicated or out of order. */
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
  /** Messages of deleted chats, and messages that were replaced. */
  const deletedTexts: string[] = []
  const archivedChats: string[] = []
  /** Chats in which the computer crashed during a turn. Their queued messages wait, and a new one is sent before them. */
  const interruptedChats = new Set<string>()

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
    // The browser writes its process id to the profile. The test needs the id to kill the browser.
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
  /**
   * A rejected message returns to its draft, together with everything that was written there since the previous
   * message.
   */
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
    // A person needs a moment to switch to the other window.
    if (words.at(-1)?.window === 1 - window) await delay(500 * timeoutFactor)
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
    // If the page doesn't respond, the text may still be typed later, or never.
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
    await delay(randomBelow(random() < 0.5 ? 50 : 700))
    word.isSent = (await withTimeout(page.evaluate(pressSend))) === true
    word.lastActionAt = Date.now()
    log(`${word.text} ${word.isSent ? 'sent' : 'typed'} in window ${window}`)
    if (random() > 0.1) return
    await delay(randomBelow(40))
    await crashPage(window)
  }
  const crashPage = async (window: number) => {
    const session = await context.newCDPSession(windows[window]!)
    const crashed = new Promise(resolve => windows[window]!.once('crash', resolve))
    // Record this now, because the crash event arrives half a second late on a busy machine.
    recordPageClosed(window)
    session.send('Page.crash').catch(() => {})
    await crashed
    log(`window ${window} died`)
    openChats[window] = ''
    await windows[window]!.close()
    windows[window] = await newWindow()
  }
  /** Sends a command as a user at the computer. `selectDeleted` returns the messages that the command deletes. */
  const changeAtComputer = async (
    type: string,
    threadId: string,
    selectDeleted: (thread: Thread) => Thread['messages'],
    fields: object = {},
  ) => {
    // No message may arrive between reading the chat and changing it.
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
      await delay(randomBelow(2500))
      desktop = await startDesktop(port)
      for (const { id, latestTurn } of await desktop.threads())
        if (latestTurn?.state === 'interrupted') interruptedChats.add(id)
    },
    linksBreak: () => desktop.dropConnections(),
    async linksFallSilent() {
      await desktop.stall()
      await delay(randomBelow(3000))
      await desktop.resume()
    },
    async linksAreBad() {
      await desktop.startRandomFaults({ seed: randomBelow(1e9), oneIn: 4 })
      await delay(randomBelow(4000))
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
      // If the composer isn't available at the moment, the user can't type, and no text is lost.
      await writeWord().catch(log)
      continue
    }
    const name = randomItem(Object.keys(disruptions) as (keyof typeof disruptions)[])
    log(name)
    events[name] = (events[name] ?? 0) + 1
    await disruptions[name]()
  }

  await desktop.clearFaults()
  const [page] = windows!
  /**
   * Returns messages that wait for the user as drafts. These are messages for archived chats, and messages that were
   * queued during a turn if the computer crashed before its end.
   */
  const readUnsentTexts = async () => {
    const { outbox, queue, drafts } = await page!.evaluate(readStoredMessages)
    const threads = await desktop.threads()
    const isInterrupted = ({ conversationId }: StoredMessage) =>
      threads.some(({ id, latestTurn }) => id === conversationId && latestTurn?.state === 'interrupted')
    const waitsForUser = (message: StoredMessage) =>
      archivedChats.includes(message.conversationId) || (queue.includes(message) && isInterrupted(message))
    const messages = [...outbox, ...queue]
    return {
      waiting: messages.filter(message => !waitsForUser(message)),
      drafts: [...drafts, ...messages.filter(waitsForUser).map(({ text }) => text)],
    }
  }
  recordPageClosed(0)
  const deadline = Date.now() + 90_000
  for (let round = 0; Date.now() < deadline; round++) {
    // An earlier page that was too slow may still load now, and interrupt this one.
    await page!.goto(addressOf(chats[round % chats.length]!)).catch(log)
    await delay(2500)
    if ((await readUnsentTexts()).waiting.length === 0) break
  }
  const { waiting, drafts } = await readUnsentTexts()
  const threads = (await desktop.threads()).filter(({ id }) => projects.has(id))
  const sentTexts = userTexts(threads)
  const faults = waiting.map(message => `still waits: ${JSON.stringify(message)}`)
  for (const { text, isAtRisk, isSent, closedAfterMs } of words) {
    const places = [...sentTexts.map(each => `sent "${each}"`), ...drafts.map(each => `draft "${each}"`)]
    const found = places.flatMap(place => Array(place.split(text).length - 1).fill(place))
    // Messages of a deleted chat are deleted, too, or return to a draft if the response to them was lost.
    const isDeleted = deletedTexts.some(each => each.includes(text))
    // A page may close before it knows that its message is stored. The next page in that window then stores the message
    // again. If the computer has refused it in the meantime, its text returns to the draft twice.
    const isReturnedTwice =
      isAtRisk && isSent && found.length === 2 && drafts.some(each => each.split(text).length > 2)
    if ((found.length > 1 && !isReturnedTwice) || (found.length === 0 && !isAtRisk && !isDeleted))
      faults.push(
        `${text} (${isSent ? 'sent' : 'typed'}, its window died ${closedAfterMs ?? 'no'} ms later) is there ${found.length} times: ${found.join(', ')}`,
      )
  }
  // Rejected messages don't count, because they arrive whenever the user sends them again.
  const wasSent = (n: number) => words[n - 1]?.isSent && !words[n - 1]?.isAtRisk && !words[n - 1]?.isRejected
  for (const thread of threads) {
    if (interruptedChats.has(thread.id)) continue
    const texts = userTexts([thread])
    const order = texts
      .flatMap(text => [...text.matchAll(/word(\d+)\./g)].map(([, n]) => Number(n)))
      .filter(wasSent)
    const late = order.find((n, index) => n < (order[index - 1] ?? 0))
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

/** Returns null if the work fails or takes too long, as on a page that has crashed. */
const withTimeout = <Value>(work: Promise<Value>) => Promise.race([work.catch(() => null), delay(4000, null)])

// The following functions run in the page. Playwright's own clicks wait for the next frame, and would allow far fewer
// messages.

/** Returns false if no text field becomes available. */
async function typeText(text: string): Promise<boolean> {
  for (let attempt = 0; attempt < 30; attempt++) {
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
    for (let attempt = 0; attempt < 20; attempt++) {
      const button = [...document.querySelectorAll<HTMLElement>('[role="button"], button')].find(
        each => each.ariaLabel === name || each.textContent === name,
      )
      if (button) return button.click()
      await new Promise(resolve => setTimeout(resolve, 50))
    }
  }
  await press('Add photos, files or apps')
  await press('Files')
  await new Promise(resolve => setTimeout(resolve, 300))
}

async function pressSend(): Promise<boolean> {
  for (let attempt = 0; attempt < 20; attempt++) {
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

interface StoredMessage {
  conversationId: string
  text: string
}

async function readStoredMessages(): Promise<{
  outbox: StoredMessage[]
  queue: StoredMessage[]
  drafts: string[]
}> {
  const database = await new Promise<IDBDatabase>((resolve, reject) => {
    const opening = indexedDB.open('tarn-words')
    opening.onsuccess = () => resolve(opening.result)
    opening.onerror = () => reject(opening.error)
  })
  const objectStore = database.transaction('words').objectStore('words')
  const resultOf = <Value>(request: IDBRequest<Value>) =>
    new Promise<Value>(resolve => {
      request.onsuccess = () => resolve(request.result)
    })
  const [keys, texts] = await Promise.all([
    resultOf(objectStore.getAllKeys()),
    resultOf(objectStore.getAll()),
  ])
  database.close()
  const textsWithKey = (head: RegExp) =>
    texts.map(String).filter((_, index) => head.test(String(keys[index])))
  return {
    outbox: textsWithKey(/^tarn\.mobile\.outbox\./).map(text => JSON.parse(text)),
    queue: textsWithKey(/^tarn\.mobile\.queue\./).map(text => JSON.parse(text)),
    drafts: textsWithKey(/^tarn\.mobile\.draft\.(?!.*\.files$)/),
  }
}
