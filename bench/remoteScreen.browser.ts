// Benchmarks the remote screen: how soon the effect of a tap is visible, and how much the memory of the page grows
// while it shows 2,000 images of an agent's browser.
import { execFileSync } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { type Browser, chromium, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { SERVER_BROWSER_STREAM_ACK, SERVER_BROWSER_STREAM_PATH } from '@tarn/shared/serverBrowser/protocol'
import { WebSocket } from 'ws'
import { MIN_BROWSER_FRAME_INTERVAL_MS } from '../packages/demo-desktop/src/areas/agentBrowserStream.ts'
import type { Clock } from '../packages/demo-desktop/src/clock.ts'
import { TestPhone } from '../packages/demo-desktop/src/testing/testPhone.ts'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'

/** How long the app waits between two images of the computer's screen. */
const POLL_DELAY_MS = 280
const TAPS = 11
const LAMP_SWITCH = { x: 478, y: 172 }
const [FEW_PICTURES, MANY_PICTURES] = [200, 2000]

async function openPhone(browser: Browser, desktop: DemoDesktop): Promise<Page> {
  const viewport = { width: 390, height: 844 }
  const page = await (await browser.newContext({ viewport, hasTouch: true })).newPage()
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  return page
}

/**
 * Runs in the page. Measures the time from the end of the next tap until the switch on the remote screen changes its
 * color.
 */
function watchSwitchColor(
  canvas: HTMLElement | SVGElement,
  { x, y }: typeof LAMP_SWITCH,
): { delayMs: Promise<number> } {
  const context = (canvas as HTMLCanvasElement).getContext('2d')!
  // A point next to the knob, where the switch is either green or gray.
  const readColor = () => context.getImageData(x, y - 12, 1, 1).data.join()
  const before = readColor()
  const measureDelay = async () => {
    const tappedAt = await new Promise<number>(done =>
      addEventListener('touchend', () => done(performance.now()), { once: true, capture: true }),
    )
    while (readColor() === before) await new Promise(requestAnimationFrame)
    return performance.now() - tappedAt
  }
  return { delayMs: measureDelay() }
}

/**
 * Measures the time from a tap on a switch until the switch changes in the image. The baseline is the time for one
 * pause between images and two responses.
 */
async function measureTapping(page: Page, desktop: DemoDesktop): Promise<boolean> {
  const requestTimes = new Map<string, number>()
  const responseTimes: number[] = []
  page.on('websocket', socket => {
    socket.on('framesent', ({ payload }) => {
      const [, id = ''] = /"id":"(\d+)","tag":"computer\.getState"/.exec(String(payload)) ?? []
      if (id) requestTimes.set(id, performance.now())
    })
    socket.on('framereceived', ({ payload }) => {
      const text = String(payload).slice(0, 200)
      const requestTime = requestTimes.get(/"requestId":"(\d+)"/.exec(text)?.[1] ?? '')
      if (requestTime && text.includes('"Exit"')) responseTimes.push(performance.now() - requestTime)
    })
  })
  await page.goto(`${desktop.origin}/remote-screen`)
  const picture = page.getByRole('img', { name: 'Computer screen' })
  await picture.waitFor()
  await page.getByRole('button', { name: 'Take over' }).click()
  const stage = (await picture.boundingBox())!
  const scale = stage.width / 1280
  const ratios: number[] = []
  for (let tap = 0; tap < TAPS; tap++) {
    // Wait until the page is listening. Otherwise, the tap could come first.
    const change = await picture.evaluateHandle(watchSwitchColor, LAMP_SWITCH)
    await page.touchscreen.tap(
      stage.x + LAMP_SWITCH.x * scale,
      stage.y + (stage.height - 800 * scale) / 2 + LAMP_SWITCH.y * scale,
    )
    const tapMs = await change.evaluate(({ delayMs }) => delayMs)
    const medianResponseMs = responseTimes.toSorted((a, b) => a - b)[responseTimes.length >> 1]!
    ratios.push(tapMs / (POLL_DELAY_MS + 2 * medianResponseMs))
    await page.waitForTimeout(500)
  }
  return reportMedian('a tap until its effect is seen, against a pause and two answers', ratios, 1.2)
}

/** Memory of the browser's largest page process, in megabytes. */
function browserMemoryMb(): number {
  const processes = execFileSync('ps', ['-eo', 'rss,args'], { encoding: 'utf8', maxBuffer: 1e8 })
  const pages = processes.split('\n').filter(line => line.includes('type=renderer'))
  return Math.max(...pages.map(line => Number.parseInt(line, 10))) / 1024
}

async function measureMemory(page: Page, desktop: DemoDesktop): Promise<boolean> {
  const [sample] = await desktop.threads()
  const threadId = randomUUID()
  const command = (type: string, fields: object) =>
    desktop.request('orchestration.dispatchCommand', { type, commandId: randomUUID(), threadId, ...fields })
  const { projectId, modelSelection } = sample!
  await command('thread.create', { projectId, title: 'Ferries', modelSelection })
  await command('thread.turn.start', {
    message: { messageId: randomUUID(), role: 'user', text: 'Look for ferries', attachments: [] },
  })
  while ((await desktop.thread(threadId))!.activities.length < 2) await page.waitForTimeout(20)

  let frames = 0
  let acknowledged = 0
  page.on('websocket', socket => {
    if (!socket.url().includes(SERVER_BROWSER_STREAM_PATH)) return
    socket.on('framereceived', ({ payload }) => {
      if (typeof payload !== 'string') frames++
    })
    socket.on('framesent', ({ payload }) => {
      if (payload === SERVER_BROWSER_STREAM_ACK) acknowledged++
    })
  })
  await page.goto(`${desktop.origin}/remote-screen?mode=browser&threadId=${threadId}`)
  await page.getByRole('img', { name: 'Agent browser' }).waitFor()
  const disconnectOther = await connectOtherPhone(desktop, threadId)
  const memoryAfter = async (count: number) => {
    while (frames < count) await page.waitForTimeout(50)
    return browserMemoryMb()
  }
  const early = await memoryAfter(FEW_PICTURES)
  const late = await memoryAfter(MANY_PICTURES)
  disconnectOther()
  await page.waitForTimeout(500)
  if (acknowledged !== frames) throw new Error(`${frames} frames had ${acknowledged} acknowledgements.`)
  return reportMedian(`memory after ${MANY_PICTURES} pictures, against ${FEW_PICTURES}`, [late / early], 1.25)
}

/**
 * Connects another phone, which takes control and moves the mouse all the time, so that there are always new images.
 */
async function connectOtherPhone(desktop: DemoDesktop, threadId: string): Promise<() => void> {
  const { bearer } = await TestPhone.pair(desktop)
  const query = new URLSearchParams({
    ...{ threadId, maxWidth: '16', maxHeight: '16', quality: '1', interactive: 'true' },
  })
  const socket = new WebSocket(
    `${desktop.origin.replace('http', 'ws')}${SERVER_BROWSER_STREAM_PATH}?${query}`,
    {
      headers: { authorization: `Bearer ${bearer}` },
    },
  )
  const send = (input: object) => socket.send(JSON.stringify(input))
  await new Promise(resolve => socket.on('open', resolve))
  send({ type: 'takeControl' })
  let moves = 0
  const timer = setInterval(() => {
    moves++
    send({ type: 'mouse', action: 'move', x: (moves * 7) % 1000, y: 300 })
  }, 5)
  return () => {
    clearInterval(timer)
    socket.close()
  }
}

/** Shortens the pause between two images to 5 ms, so that the browser's acknowledgements determine the speed. */
const fastClock: Clock = {
  now: () => Date.now(),
  after(ms, run) {
    const timer = setTimeout(run, ms === MIN_BROWSER_FRAME_INTERVAL_MS ? 5 : ms)
    return () => clearTimeout(timer)
  },
}

export default async function measureRemoteScreen(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const web = await buildWeb()
  const run = async (measure: typeof measureMemory, clock?: Clock) => {
    const desktop = await startDemoDesktop({ web, ...(clock && { clock }) })
    const page = await openPhone(browser, desktop)
    const isWithinLimit = await measure(page, desktop)
    await page.context().close()
    await desktop.close()
    return isWithinLimit
  }
  const isTapFast = await run(measureTapping)
  const isMemoryStable = await run(measureMemory, fastClock)
  await browser.close()
  return isTapFast && isMemoryStable
}
