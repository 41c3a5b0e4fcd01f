// Reads a chat of 200 turns in a browser that is slowed like a phone: how soon it shows, how smoothly it scrolls,
// and how many of its rows are drawn again for each streamed word.
import { randomUUID } from 'node:crypto'
import { chromium, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/browser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { countDrawnRows, drawnWithin } from './drawnRows.ts'
import { report } from './report.ts'

const SLOWDOWN = 6
const FRAME_MS = 1000 / 60
const HISTORY = 'Two hundred nights'
const EMPTY = 'Nothing said yet'

export default async function measureTranscript(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const viewport = { width: 390, height: 844 }
  const page = await (await browser.newContext({ viewport, hasTouch: true, deviceScaleFactor: 2 })).newPage()
  await page.addInitScript(countDrawnRows, '^transcript-turn$')
  const session = await page.context().newCDPSession(page)
  const slow = (rate: number) => session.send('Emulation.setCPUThrottlingRate', { rate })
  await addEmptyChat(desktop)
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  // What a page from elsewhere led to is looked at before anything of it is pressed.
  await page.waitForTimeout(1600)

  const held = [await measureOpening(page, slow), await measureScrolling(page), await measureStreaming(page)]
  await browser.close()
  await desktop.close()
  return held.every(Boolean)
}

async function addEmptyChat(desktop: DemoDesktop): Promise<void> {
  const [like] = await desktop.threads()
  await desktop.ask('orchestration.dispatchCommand', {
    type: 'thread.create',
    commandId: randomUUID(),
    threadId: randomUUID(),
    projectId: like?.projectId,
    title: EMPTY,
    modelSelection: like?.modelSelection,
  })
}

// ---- Opening

const OPENINGS = 9

/** From the tap on a chat to the first frame in which it stands there, against one without a word. */
async function measureOpening(page: Page, slow: (rate: number) => Promise<unknown>): Promise<boolean> {
  const ratios: number[] = []
  for (let round = -1; round < OPENINGS; round++) {
    const empty = await openingTime(page, slow, EMPTY)
    const full = await openingTime(page, slow, HISTORY, 'Night 200')
    // The first time, both are fetched.
    if (round >= 0) ratios.push(full / empty)
  }
  return report('a chat of 200 turns shows, against an empty one', ratios, 1.5)
}

async function openingTime(
  page: Page,
  slow: (rate: number) => Promise<unknown>,
  title: string,
  words = '',
): Promise<number> {
  const back = page.getByRole('button', { name: 'Back', exact: true })
  if (await back.isVisible()) {
    await back.click()
    // Too soon after it, a tap isn't meant for what has come under the finger.
    await page.waitForTimeout(700)
  }
  await page.getByRole('button', { name: 'Menu' }).click()
  const entry = page.getByRole('button', { name: title }).first()
  await entry.waitFor()
  await page.waitForTimeout(600)
  await slow(SLOWDOWN)
  const seen = page.evaluate(
    ([title, words]) =>
      new Promise<number>(resolve => {
        let tapped = 0
        document.addEventListener('click', () => (tapped ||= performance.now()), {
          capture: true,
          once: true,
        })
        const stands = () => {
          const header = document.elementFromPoint(195, 20)?.textContent?.includes(title ?? '')
          const middle = document.elementsFromPoint(195, 420)
          return header && (!words || middle.some(each => each.textContent?.includes(words)))
        }
        const look = () => {
          if (tapped && stands()) requestAnimationFrame(() => resolve(performance.now() - tapped))
          else requestAnimationFrame(look)
        }
        look()
      }),
    [title, words],
  )
  await entry.click()
  const time = await seen
  await slow(1)
  await page.waitForTimeout(800)
  return time
}

// ---- Scrolling

const PULLS = 16
const PLAIN_PAGE = `<body style="margin:0"><div style="height:844px;overflow-y:auto;overscroll-behavior:contain">${'<p data-testid="transcript-turn">Some words in a line that is long enough to wrap on a phone.</p>'.repeat(900)}</div>`

/** Of the frames in which the chat moves, how many of fifty come late, beyond those of a page of plain text. */
async function measureScrolling(page: Page): Promise<boolean> {
  const plain = await page.context().newPage()
  await plain.setContent(PLAIN_PAGE)
  await plain.evaluate(() => document.querySelector('div')?.scrollTo(0, 40_000))
  const pullPlain = await thumbOn(plain)
  const pullChat = await thumbOn(page)
  const machine: number[] = []
  const chat: number[] = []
  for (let pull = 0; pull < PULLS; pull++) {
    await plain.bringToFront()
    machine.push(...(await pullPlain()))
    await page.bringToFront()
    // Reading takes a moment, in which the next turns are drawn.
    await page.waitForTimeout(1500)
    chat.push(...(await pullChat()))
  }
  await plain.close()
  const late = Math.max(0, lateOfFifty(chat) - lateOfFifty(machine))
  return report('frames of fifty that come late while scrolling', [late], 1)
}

function lateOfFifty(gaps: readonly number[]): number {
  const late = gaps.reduce((sum, gap) => sum + Math.round(gap / FRAME_MS) - 1, 0)
  return (50 * late) / (gaps.length + late)
}

/** Pulls a screen down, and gives the time between the frames of it. */
async function thumbOn(page: Page): Promise<() => Promise<number[]>> {
  const session = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', y?: number) =>
    session.send('Input.dispatchTouchEvent', { type, touchPoints: y === undefined ? [] : [{ x: 195, y }] })
  return async () => {
    await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
    const frames = watchMovingFrames(page)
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

/** The time between frames, from the first that moves the chat until it stands still. */
function watchMovingFrames(page: Page): Promise<number[]> {
  return page.evaluate(async () => {
    const row = () => [...document.querySelectorAll('[data-testid=transcript-turn]')].at(-1)
    const place = () => row()?.getBoundingClientRect().top
    const frame = () => new Promise<number>(requestAnimationFrame)
    const start = place()
    while (place() === start) await frame()
    const gaps: number[] = []
    let still = 0
    let last = await frame()
    for (let before = place(); still < 5; before = place()) {
      const now = await frame()
      gaps.push(now - last)
      last = now
      still = place() === before ? still + 1 : 0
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
  const drawn = (await drawnWithin(page, 3000)).filter(rows => rows > 0)
  return report(`rows drawn again for each of ${drawn.length} streamed pieces`, drawn, 1)
}
