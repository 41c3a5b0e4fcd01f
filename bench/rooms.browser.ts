// Benchmarks a room in a browser with a CPU as slow as a phone's. A long history must not slow it down, a streaming
// reply may only render its own bubble again, and a poll without changes must not render anything.
import { chromium, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'
import { recordRowRenders, rowRendersPerCommit } from './rowRenders.ts'
import { openingTime, openSlowPhone } from './slowPhone.ts'

const LINES = 500
const ROUNDS = 9
/**
 * Has to span at least two polls, or countIdleRenders throws.
 */
const RECORDING_MS = 11_000

/**
 * Times the openings on a throttled page first, then counts renders on a second page. That page
 * stays in the room for the first two counts, and the idle count precedes the message, whose reply
 * would otherwise draw rows.
 */
export default async function measureRooms(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const full = `/tarnbot-room/${await desktop.addRoom(LINES)}`
  const empty = `/tarnbot-room/${await desktop.addRoom(0)}`
  const slow = await openSlowPhone(browser, await desktop.newPairingLink())
  const openingRatios = await measureOpenings(slow, full, empty)
  await slow.context().close()

  const page = await browser.newPage()
  // Must be registered before the first navigation, because React looks for the hook while it
  // loads. The pattern covers the rows of both screens visited below.
  await page.addInitScript(recordRowRenders, '^(room-line|tarnbots-row)$')
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  await page.goto(desktop.origin + full)
  await page.getByTestId('room-line').first().waitFor()
  const idleRenders = [await countIdleRenders(page, desktop, 'tarnbotRoom.get')]
  const bubbleRenders = await countBubbleRenders(page)
  await page.goto(`${desktop.origin}/tarnbots`)
  await page.getByTestId('tarnbots-row').first().waitFor()
  idleRenders.push(await countIdleRenders(page, desktop, 'tarnbotRoom.list'))
  await browser.close()
  await desktop.close()
  // All three reports are printed before the results are combined, so one failure doesn't hide the
  // others. The idle check takes the worse of the two screens, and a single drawn row breaks its
  // limit of 0.
  const results = [
    reportMedian(`a room of ${LINES} lines is read, against an empty one`, openingRatios, 1.5),
    reportMedian(`bubbles drawn for each of ${bubbleRenders.length} pieces of a reply`, bubbleRenders, 1),
    reportMedian('rows drawn by looking again without news', [Math.max(...idleRenders)], 0),
  ]
  return results.every(Boolean)
}

async function measureOpenings(page: Page, full: string, empty: string): Promise<number[]> {
  // Returns to the start page after each measurement, so every opening begins from the same
  // screen.
  const open = async (address: string, expectedText: string) => {
    const ms = await openingTime(page, address, expectedText)
    await page.waitForTimeout(500)
    await openingTime(page, '/', 'What should we build?')
    await page.waitForTimeout(500)
    return ms
  }
  const ratios: number[] = []
  for (let round = -1; round < ROUNDS; round++) {
    const first = await open(empty, 'Ada answers unless')
    // Both times come from the same round, so a machine that is slow for a while affects both: 240
    // ms empty and 300 ms full give 1.25.
    const ratio = (await open(full, `No. ${LINES}: Then nobody`)) / first
    // Skip the first round, which also loads the code of the pages.
    if (round >= 0) ratios.push(ratio)
  }
  return ratios
}

async function countIdleRenders(page: Page, desktop: DemoDesktop, tag: string): Promise<number> {
  // Wait until everything that the page still had to load is rendered.
  await page.waitForTimeout(4000)
  const before = (await desktop.receivedRequests(tag)).length
  const commits = await rowRendersPerCommit(page, RECORDING_MS)
  // Without two further requests, a count of zero rows would prove nothing, so this fails instead
  // of reporting success.
  if ((await desktop.receivedRequests(tag)).length < before + 2)
    throw new Error('Nothing was looked at again')
  return commits.reduce((sum, rows) => sum + rows, 0)
}

/**
 * Expects the page to be in the room already. Recording starts only after the reply has begun,
 * which leaves out the rows drawn by sending.
 */
async function countBubbleRenders(page: Page): Promise<number[]> {
  await page.locator('#composer-input').fill('Tell it slowly')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByText('Replying…').waitFor()
  await page.waitForTimeout(1500)
  // Commits that drew no row are dropped, as they would pull the median down: 0, 1, 0, 1, 2
  // becomes 1, 1, 2.
  const pieces = (await rowRendersPerCommit(page, 8000)).filter(Boolean)
  if (pieces.length < 4) throw new Error(`Only ${pieces.length} pieces were drawn`)
  return pieces
}
