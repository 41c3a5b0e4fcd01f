// Benchmarks a chat of 200 turns in a browser with a CPU as slow as a phone's: how soon it appears, how smoothly it
// scrolls, and how many rows are rendered again for each streamed word.
import { randomUUID } from 'node:crypto'
import { chromium, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'
import { recordRowRenders, rowRendersPerCommit } from './rowRenders.ts'

const CPU_SLOWDOWN = 6
const FRAME_MS = 1000 / 60
const LONG_CHAT = 'Two hundred nights'
const EMPTY_CHAT = 'Nothing said yet'

export default async function measureTranscript(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const viewport = { width: 390, height: 844 }
  const page = await (await browser.newContext({ viewport, hasTouch: true, deviceScaleFactor: 2 })).newPage()
  await page.addInitScript(recordRowRenders, '^transcript-turn$')
  const session = await page.context().newCDPSession(page)
  const setSlowdown = (rate: number) => session.send('Emulation.setCPUThrottlingRate', { rate })
  await addEmptyChat(desktop)
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  // A page that was opened by a link ignores taps until the screen hasn't been touched for a moment.
  await page.waitForTimeout(1600)

  const results = [
    await measureOpening(page, setSlowdown),
    await measureScrolling(page),
    await measureStreaming(page),
  ]
  await browser.close()
  await desktop.close()
  return results.every(Boolean)
}

async function addEmptyChat(desktop: DemoDesktop): Promise<void> {
  const [sample] = await desktop.threads()
  await desktop.request('orchestration.dispatchCommand', {
    type: 'thread.create',
    commandId: randomUUID(),
    threadId: randomUUID(),
    projectId: sample?.projectId,
    title: EMPTY_CHAT,
    modelSelection: sample?.modelSelection,
  })
}

// ---- Opening

const OPENINGS = 9

/** Compares the time from a tap on a chat to the first frame that shows it, for a long chat and an empty one. */
async function measureOpening(page: Page, setSlowdown: (rate: number) => Promise<unknown>): Promise<boolean> {
  const ratios: number[] = []
  for (let round = -1; round < OPENINGS; round++) {
    const empty = await openingTime(page, setSlowdown, EMPTY_CHAT)
    const full = await openingTime(page, setSlowdown, LONG_CHAT, 'Night 200')
    // Skip the first round, which also loads both chats.
    if (round >= 0) ratios.push(full / empty)
  }
  return reportMedian('a chat of 200 turns shows, against an empty one', ratios, 1.5)
}

async function openingTime(
  page: Page,
  setSlowdown: (rate: number) => Promise<unknown>,
  title: string,
  expectedText = '',
): Promise<number> {
  const back = page.getByRole('button', { name: 'Back', exact: true })
  if (await back.isVisible()) {
    await back.click()
    // The app ignores a quick second tap on something that has just appeared under the finger.
    await page.waitForTimeout(700)
  }
  await page.getByRole('button', { name: 'Menu' }).click()
  const entry = page.getByRole('button', { name: title }).first()
  await entry.waitFor()
  await page.waitForTimeout(600)
  await setSlowdown(CPU_SLOWDOWN)
  const whenShown = page.evaluate(
    ([title, expectedText]) =>
      new Promise<number>(resolve => {
        let tappedAt = 0
        document.addEventListener('click', () => (tappedAt ||= performance.now()), {
          capture: true,
          once: true,
        })
        const isChatShown = () => {
          const header = document.elementFromPoint(195, 20)?.textContent?.includes(title ?? '')
          const middle = document.elementsFromPoint(195, 420)
          return header && (!expectedText || middle.some(each => each.textContent?.includes(expectedText)))
        }
        const checkFrame = () => {
          if (tappedAt && isChatShown()) requestAnimationFrame(() => resolve(performance.now() - tappedAt))
          else requestAnimationFrame(checkFrame)
        }
        checkFrame()
      }),
    [title, expectedText],
  )
  await entry.click()
  const time = await whenShown
  await setSlowdown(1)
  await page.waitForTimeout(800)
  return time
}

// ---- Scrolling

const PULLS = 16
const PLAIN_PAGE = `<body style="margin:0"><div style="height:844px;overflow-y:auto;overscroll-behavior:contain">${'<p data-testid="transcript-turn">Some words in a line that is long enough to wrap on a phone.</p>'.repeat(900)}</div>`

/**
 * Measures how many of 50 frames are late while the chat scrolls. Late frames of a page with plain text are subtracted,
 * because they are caused by the machine.
 */
async function measureScrolling(page: Page): Promise<boolean> {
  const plain = await page.context().newPage()
  await plain.setContent(PLAIN_PAGE)
  await plain.evaluate(() => document.querySelector('div')?.scrollTo(0, 40_000))
  const scrollPlain = await createScroller(plain)
  const scrollChat = await createScroller(page)
  const plainGaps: number[] = []
  const chatGaps: number[] = []
  for (let pull = 0; pull < PULLS; pull++) {
    await plain.bringToFront()
    plainGaps.push(...(await scrollPlain()))
    await page.bringToFront()
    // Pause as a reader does. The chat renders the next turns in this time.
    await page.waitForTimeout(1500)
    chatGaps.push(...(await scrollChat()))
  }
  await plain.close()
  const late = Math.max(0, lateFramesPerFifty(chatGaps) - lateFramesPerFifty(plainGaps))
  return reportMedian('frames of fifty that come late while scrolling', [late], 1)
}

function lateFramesPerFifty(gaps: readonly number[]): number {
  const late = gaps.reduce((sum, gap) => sum + Math.round(gap / FRAME_MS) - 1, 0)
  return (50 * late) / (gaps.length + late)
}

/** Returns a function that drags the page down with a finger, and resolves with the milliseconds between the frames. */
async function createScroller(page: Page): Promise<() => Promise<number[]>> {
  const session = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 195, y }] })
  return async () => {
    await session.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
    const frames = recordScrollFrames(page)
    await touch('touchStart', 220)
    for (let y = 220; y <= 660; y += 22) {
      await touch('touchMove', y)
      await page.waitForTimeout(8)
    }
    await touch('touchEnd')
    const gaps = await frames
    await session.send('Emulation.setCPUThrottlingRate', { rate: 1 })
    return gaps
  }
}

/** Records the time between frames, from the first frame in which the chat moves until it stops. */
function recordScrollFrames(page: Page): Promise<number[]> {
  return page.evaluate(async () => {
    const row = () => [...document.querySelectorAll('[data-testid=transcript-turn]')].at(-1)
    const rowTop = () => row()?.getBoundingClientRect().top
    const frame = () => new Promise<number>(requestAnimationFrame)
    const start = rowTop()
    while (rowTop() === start) await frame()
    const gaps: number[] = []
    let stillFrames = 0
    let last = await frame()
    for (let before = rowTop(); stillFrames < 5; before = rowTop()) {
      const now = await frame()
      gaps.push(now - last)
      last = now
      stillFrames = rowTop() === before ? stillFrames + 1 : 0
    }
    return gaps.slice(0, -5)
  })
}

// ---- Streaming

async function measureStreaming(page: Page): Promise<boolean> {
  await page.locator('#composer-input').fill('Tell me a long story')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByText('Night 1', { exact: true }).waitFor()
  await page.waitForTimeout(500)
  const rowsPerCommit = (await rowRendersPerCommit(page, 3000)).filter(rows => rows > 0)
  return reportMedian(
    `rows drawn again for each of ${rowsPerCommit.length} streamed pieces`,
    rowsPerCommit,
    1,
  )
}
