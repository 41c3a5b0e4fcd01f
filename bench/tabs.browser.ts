// Measures how many frames it takes from a tap on a tab until its page is visible.
import { type CDPSession, chromium, type Page } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'

const CPU_SLOWDOWN = 6
const ROUNDS = 8
const FRAME_MS = 1000 / 60
const MAX_FRAMES = 3
const TOUCH_MS = 80

/**
 * Each tab with two texts that only its page has: one from its content, and one from the frame that the app draws
 * around it.
 */
const PAGES = [
  ['Space', ['Harbour festival', 'Create a doc, slide deck, image, or web page…']],
  ['Computer', ['Live screen', 'Computer']],
  ['Chat', ['What should we build?', 'Ask Tarn anything…']],
] as const

/** Returns the milliseconds from lifting the finger to the frame that shows all texts. */
async function measureTap(
  page: Page,
  cdpSession: CDPSession,
  tab: string,
  expectedTexts: readonly string[],
): Promise<number> {
  const box = (await page.getByRole('tab', { name: tab }).boundingBox())!
  const displayTime = await page.evaluateHandle(texts => {
    const isShown = (text: string) => {
      const found = document.evaluate(
        `//*[text()="${text}" or @placeholder="${text}"]`,
        document.body,
        null,
        XPathResult.ORDERED_NODE_SNAPSHOT_TYPE,
      )
      return Array.from({ length: found.snapshotLength }, (_, i) => found.snapshotItem(i) as Element).some(
        element => element.checkVisibility({ visibilityProperty: true }),
      )
    }
    const ms = new Promise<number>(resolve => {
      const onPointerUp = ({ timeStamp }: PointerEvent) => {
        const scheduleCheck = () => {
          let isChecked = false
          // Runs directly after the current frame, as a task or in the next frame, whichever comes first. The layout is
          // up to date then, so checking the visibility costs nothing.
          const checkFrame = () => {
            if (isChecked) return
            isChecked = true
            const now = performance.now()
            if (texts.every(isShown)) resolve(now - timeStamp)
            else requestAnimationFrame(scheduleCheck)
          }
          scheduler.postTask(checkFrame, { priority: 'user-blocking' })
          requestAnimationFrame(checkFrame)
        }
        requestAnimationFrame(scheduleCheck)
      }
      window.addEventListener('pointerup', onPointerUp, { capture: true, once: true })
    })
    return { ms }
  }, expectedTexts)
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  // Let the browser generate the tap. Touch events that are sent one by one wait until the next frame has been drawn,
  // which touches of a real finger don't.
  await cdpSession.send('Input.synthesizeTapGesture', {
    x,
    y,
    duration: TOUCH_MS,
    gestureSourceType: 'touch',
  })
  return displayTime.evaluate(({ ms }) => ms)
}

export default async function measureTabs(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const viewport = { width: 390, height: 844 }
  const page = await (await browser.newContext({ viewport, hasTouch: true })).newPage()
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  await page.waitForLoadState('networkidle')
  // A page that was opened by a link ignores taps until the screen hasn't been touched for a moment.
  await page.waitForTimeout(1600)
  const cdpSession = await page.context().newCDPSession(page)
  await cdpSession.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
  const times: number[] = []
  for (let round = 0; round <= ROUNDS; round++) {
    for (const [tab, expectedTexts] of PAGES) {
      const ms = await measureTap(page, cdpSession, tab, expectedTexts)
      // Skip the first visit, which also runs the modules of the page.
      if (round > 0) times.push(ms / FRAME_MS)
      await page.waitForTimeout(700)
    }
  }
  await browser.close()
  await desktop.close()
  return reportMedian('a tapped tab shows its page, in frames', times, MAX_FRAMES)
}
