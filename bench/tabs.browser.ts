// How soon a tapped tab shows its page, in frames of the display, from the lifted finger on.
import { type CDPSession, chromium, type Page } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/browser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { report } from './report.ts'

const SLOWDOWN = 6
const ROUNDS = 8
const FRAME_MS = 1000 / 60
const AT_MOST = 3

/** Each tab, and words that only its page has. */
const PAGES = [
  ['Projects', 'Search projects'],
  ['Chat', 'What should we build?'],
] as const

/** Milliseconds from the lifted finger to the frame that has the words. */
async function tap(page: Page, finger: CDPSession, tab: string, words: string): Promise<number> {
  const box = (await page.getByRole('tab', { name: tab }).boundingBox())!
  const shown = page.evaluate(wanted => {
    const isShown = () => {
      const found = document.evaluate(
        `//*[text()="${wanted}" or @placeholder="${wanted}"]`,
        document.body,
        null,
        XPathResult.ORDERED_NODE_SNAPSHOT_TYPE,
      )
      return Array.from({ length: found.snapshotLength }, (_, i) => found.snapshotItem(i) as Element).some(
        element => element.checkVisibility({ visibilityProperty: true }),
      )
    }
    return new Promise<number>(resolve => {
      const lifted = ({ timeStamp }: PointerEvent) => {
        const look = () => {
          // What stands there now is painted by the end of this frame.
          if (isShown()) setTimeout(() => resolve(performance.now() - timeStamp))
          else requestAnimationFrame(look)
        }
        requestAnimationFrame(look)
      }
      window.addEventListener('pointerup', lifted, { capture: true, once: true })
    })
  }, words)
  const [x, y] = [box.x + box.width / 2, box.y + box.height / 2]
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [{ x, y }] })
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] })
  return shown
}

export default async function measureTabs(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const viewport = { width: 390, height: 844 }
  const page = await (await browser.newContext({ viewport, hasTouch: true })).newPage()
  await page.addInitScript(() => localStorage.setItem('tarn:tarn.mobile.tabs', '["projects"]'))
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  await page.waitForLoadState('networkidle')
  const finger = await page.context().newCDPSession(page)
  await finger.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  const times: number[] = []
  for (let round = 0; round <= ROUNDS; round++) {
    for (const [tab, words] of PAGES) {
      const ms = await tap(page, finger, tab, words)
      // The first visit runs the page's modules.
      if (round > 0) times.push(ms / FRAME_MS)
      await page.waitForTimeout(700)
    }
  }
  await browser.close()
  await desktop.close()
  return report('a tapped tab shows its page, in frames', times, AT_MOST)
}
