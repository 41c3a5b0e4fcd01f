// Measures how soon the paired app shows its home screen, compared with an Expo app that shows a single word.
import { type Browser, chromium, type Page } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildEmptyApp, buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'

const CPU_SLOWDOWN = 6
const ROUNDS = 7
const MAX_RATIO = 1.3
const HOME_TEXT = 'What should we build?'

/** Opens a page with a slow CPU, which marks the first frame that contains the text. */
async function openSlowPage(browser: Browser, text: string): Promise<Page> {
  const page = await (await browser.newContext({ viewport: { width: 390, height: 844 } })).newPage()
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
  await page.addInitScript(expectedText => {
    const checkFrame = () => {
      if (document.body?.textContent?.includes(expectedText)) performance.mark('text')
      else requestAnimationFrame(checkFrame)
    }
    checkFrame()
  }, text)
  return page
}

/**
 * Returns the milliseconds from the start of the navigation to the first paint. Throws if the first paint doesn't
 * contain the text yet.
 */
async function firstPaintTime(page: Page, address: string): Promise<number> {
  await page.goto(address)
  const painted = await page.waitForFunction(() => {
    const [first] = performance.getEntriesByName('first-contentful-paint')
    const [text] = performance.getEntriesByName('text')
    return first && text && { first: first.startTime, text: text.startTime }
  })
  const { first = 0, text = 0 } = (await painted.jsonValue()) ?? {}
  if (first < text) throw new Error(`${address} shows something else before its text`)
  return first
}

export default async function measureStart(): Promise<boolean> {
  const [web, empty] = [await buildWeb(), await buildEmptyApp()]
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web })
  const emptyHost = await startDemoDesktop({ web: empty })

  const phone = await openSlowPage(browser, HOME_TEXT)
  await phone.goto(await desktop.newPairingLink())
  await phone.waitForURL(`${desktop.origin}/`)
  await phone.getByText(HOME_TEXT).first().waitFor()
  const emptyAppPage = await openSlowPage(browser, 'Hello')
  await emptyAppPage.goto(emptyHost.origin)

  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const base = await firstPaintTime(emptyAppPage, `${emptyHost.origin}/?${round}`)
    ratios.push((await firstPaintTime(phone, `${desktop.origin}/?${round}`)) / base)
  }
  await browser.close()
  await Promise.all([desktop.close(), emptyHost.close()])
  return reportMedian('first frame of the paired workspace, against an empty app', ratios, MAX_RATIO)
}
