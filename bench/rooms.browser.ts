// A room in a browser that is slowed like a phone: its long past must not be felt, a reply that is being written draws
// its own bubble alone, and looking again without news draws nothing.
import { chromium, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/browser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { countDrawnRows, drawnWithin } from './drawnRows.ts'
import { report } from './report.ts'
import { opening, slowPhone } from './slowPhone.ts'

const LINES = 500
const ROUNDS = 9
const POLLS_MS = 11_000

export default async function measureRooms(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const full = `/tarnbot-room/${await desktop.addRoom(LINES)}`
  const empty = `/tarnbot-room/${await desktop.addRoom(0)}`
  const slow = await slowPhone(browser, await desktop.newPairingLink())
  const opened = await openings(slow, full, empty)
  await slow.context().close()

  const page = await browser.newPage()
  await page.addInitScript(countDrawnRows, '^(room-line|tarnbots-row)$')
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  await page.goto(desktop.origin + full)
  await page.getByTestId('room-line').first().waitFor()
  const quiet = [await drawnForNothing(page, desktop, 'tarnbotRoom.get')]
  const streamed = await bubblesForPieces(page)
  await page.goto(`${desktop.origin}/tarnbots`)
  await page.getByTestId('tarnbots-row').first().waitFor()
  quiet.push(await drawnForNothing(page, desktop, 'tarnbotRoom.list'))
  await browser.close()
  await desktop.close()
  const held = [
    report(`a room of ${LINES} lines is read, against an empty one`, opened, 1.5),
    report(`bubbles drawn for each of ${streamed.length} pieces of a reply`, streamed, 1),
    report('rows drawn by looking again without news', [Math.max(...quiet)], 0),
  ]
  return held.every(Boolean)
}

async function openings(page: Page, full: string, empty: string): Promise<number[]> {
  const open = async (address: string, words: string) => {
    const ms = await opening(page, address, words)
    await page.waitForTimeout(500)
    await opening(page, '/', 'What should we build?')
    await page.waitForTimeout(500)
    return ms
  }
  const ratios: number[] = []
  for (let round = -1; round < ROUNDS; round++) {
    const first = await open(empty, 'Ada answers unless')
    const ratio = (await open(full, `No. ${LINES}: Then nobody`)) / first
    // The first time, the pages themselves are new.
    if (round >= 0) ratios.push(ratio)
  }
  return ratios
}

async function drawnForNothing(page: Page, desktop: DemoDesktop, question: string): Promise<number> {
  // What the page still had to learn is drawn by then.
  await page.waitForTimeout(4000)
  const before = (await desktop.received(question)).length
  const commits = await drawnWithin(page, POLLS_MS)
  if ((await desktop.received(question)).length < before + 2) throw new Error('Nothing was looked at again')
  return commits.reduce((sum, rows) => sum + rows, 0)
}

async function bubblesForPieces(page: Page): Promise<number[]> {
  await page.locator('#composer-input').fill('Tell it slowly')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByText('Replying…').waitFor()
  await page.waitForTimeout(1500)
  const pieces = (await drawnWithin(page, 8000)).filter(Boolean)
  if (pieces.length < 4) throw new Error(`Only ${pieces.length} pieces were drawn`)
  return pieces
}
