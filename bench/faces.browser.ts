// The faces of working Tarnbots blink all the time. In a browser with a CPU as slow as a phone's, thirty of them may
// drop hardly any frames, and the faces of idle Tarnbots must not render again.
import { chromium, type Page } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'
import { recordRowRenders, rowRendersPerCommit } from './rowRenders.ts'
import { CPU_SLOWDOWN } from './slowPhone.ts'

/**
 * About 16.7 ms, the length of one frame at 60 frames a second.
 */
const FRAME_MS = 1000 / 60
const ROUNDS = 5
const RECORDING_S = 3

export default async function measureFaces(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb({ gallery: true }) })
  const context = await browser.newContext({ viewport: { width: 390, height: 844 }, hasTouch: true })
  // This page has no faces. The frames it loses are the cost of the browser itself and are
  // subtracted from those of the gallery.
  const textPage = await context.newPage()
  await textPage.setContent('<p>Some words</p>')
  const page = await context.newPage()
  // Must be added before the first navigation, because an init script only runs in documents that
  // load after it was added.
  await page.addInitScript(recordRowRenders, '^face-')
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  await page.goto(`${desktop.origin}/gallery?section=crowd`)
  await page.getByTestId('face-working').first().waitFor()
  const faces = await page.getByTestId('face-working').count()
  await page.waitForTimeout(1000)

  // Counted before the CPU is slowed down. The commits in which no face was rendered are dropped
  // next, so that what remains are the blinks.
  const commits = await rowRendersPerCommit(page, 6000)
  const blinks = commits.filter(Boolean)
  if (blinks.length < 15) throw new Error(`They blinked only ${blinks.length} times`)

  for (const each of [textPage, page]) {
    const session = await context.newCDPSession(each)
    await session.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
  }
  const lostPerSecond: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    // A browser stops animation frames in a page that is in the background, so each page has to be
    // in front while its frames are counted.
    await textPage.bringToFront()
    const lostWithoutFaces = await countLostFrames(textPage)
    await page.bringToFront()
    // With 9 frames lost here and 3 on the plain page, this adds (9 - 3) / 3 = 2 per second. If
    // the plain page happened to lose more, the result is 0 and not negative.
    lostPerSecond.push(Math.max(0, (await countLostFrames(page)) - lostWithoutFaces) / RECORDING_S)
  }
  await browser.close()
  await desktop.close()
  const results = [
    reportMedian(`frames that ${faces} faces at work lose in a second`, lostPerSecond, 2),
    reportMedian('faces drawn for each blink beyond those', [Math.max(...blinks) - faces], 0),
  ]
  return results.every(Boolean)
}

/**
 * Playwright runs the callback inside the page, where the constants of this module don't exist.
 * That is why the duration and the frame length are passed as arguments.
 */
function countLostFrames(page: Page): Promise<number> {
  return page.evaluate(
    async ([seconds = 0, frameMs = 0]) => {
      const frame = () => new Promise<number>(requestAnimationFrame)
      // The page was just brought to the front, which delays its first frames.
      for (let early = 0; early < 20; early++) await frame()
      const start = await frame()
      let [last, lostFrames] = [start, 0]
      while (last - start < seconds * 1000) {
        const now = await frame()
        // A gap of 50 ms spans three frames, so two were lost. A gap of 17 ms gives 0. On a faster
        // screen, a gap of 8 ms would give -1, which is raised to 0.
        lostFrames += Math.max(0, Math.round((now - last) / frameMs) - 1)
        last = now
      }
      return lostFrames
    },
    [RECORDING_S, FRAME_MS],
  )
}
