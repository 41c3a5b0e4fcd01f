// Benchmarks a long page, a presentation with many slides and a full spreadsheet, in a browser with a CPU as slow as a
// phone's.
import { setTimeout as wait } from 'node:timers/promises'
import { chromium, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'
import { openSlowPhone } from './slowPhone.ts'
import { openUninstrumentedPhone } from './uninstrumentedPhone.ts'

const ROUNDS = 5
const SLIDES = 200
/**
 * 500 rows of 60 columns make 30,000 cells.
 */
const [ROWS, COLUMNS] = [500, 60]

/**
 * Returns only the path of the new document, so callers that navigate by full address put the
 * origin in front.
 */
async function createDocument(desktop: DemoDesktop, kind: string, content: string): Promise<string> {
  const change = { op: 'create', requestId: crypto.randomUUID(), title: `A ${kind}`, kind, content }
  const response = (await desktop.request('pages.mutate', change)) as { page: { id: string } }
  return `/space/${response.page.id}?kind=${kind}`
}

async function measureLongPage(desktop: DemoDesktop): Promise<boolean> {
  const paragraph = 'The **lamp** is lit at sunset, see `lamp.ts`, and put out when the sun is up again.\n\n'
  // `repeat` drops the fraction: 10,000 / 85 gives 117 paragraphs, so the text ends slightly below
  // the requested length. The name in the first line keeps the two pages apart when waiting for
  // their text.
  const text = (name: string, length: number) =>
    `The ${name} page begins.\n\n${paragraph.repeat(length / paragraph.length)}`
  const short = await createDocument(desktop, 'page', text('short', 10_000))
  const long = await createDocument(desktop, 'page', text('long', 1_000_000))
  const phone = await openUninstrumentedPhone(await desktop.newPairingLink())
  // Each opening starts from the list of folders, with a pause so that loading the list doesn't
  // count towards the measured time.
  const open = async (address: string, expectedText: string) => {
    await phone.goto(`${desktop.origin}/space`)
    await phone.waitForText('Folders')
    await wait(1500)
    return phone.openingTime(address, expectedText)
  }
  // The time of this opening is dropped, so one-time loading work doesn't slow down the first
  // measured round.
  await open(short, 'The short page begins.')
  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const first = await open(short, 'The short page begins.')
    // Both pages are opened within the same round, so a slow moment of the machine tends to affect
    // both sides of the ratio. With 400 ms for the short page, the limit of 1.5 allows 600 ms for
    // the long one.
    ratios.push((await open(long, 'The long page begins.')) / first)
  }
  await phone.close()
  return reportMedian('first screen of a page of 1 MB, against one of 10 KB', ratios, 1.5)
}

async function measureDeck(page: Page, desktop: DemoDesktop): Promise<boolean> {
  const slides = Array.from({ length: SLIDES }, (_, at) => ({ title: `Slide no. ${at + 1}`, body: 'Lamps' }))
  await page.goto(desktop.origin + (await createDocument(desktop, 'slides', JSON.stringify({ slides }))))
  await page.getByText('Slide no. 1', { exact: true }).waitFor()
  // Three steps from slide 1 lead to slide 4, which the counter below confirms.
  for (const _ of [1, 2, 3]) await page.getByRole('button', { name: 'Next slide' }).click()
  await page.getByText(`4 / ${SLIDES}`).waitFor()
  await page.waitForTimeout(1000)
  // Counts the titles in the DOM, visible or not, so slides kept far from the current one would
  // exceed the limit.
  return reportMedian(`slides there of ${SLIDES}`, [await page.getByText(/^Slide no\. /).count()], 3)
}

async function measureSheet(page: Page, desktop: DemoDesktop): Promise<boolean> {
  // Fills row by row: cell 125 lands in row 2, column 5, both counted from zero.
  const cells = Array.from({ length: ROWS * COLUMNS }, (_, at) => ({
    r: Math.floor(at / COLUMNS),
    c: at % COLUMNS,
    v: `cell ${at}`,
  }))
  const address = await createDocument(desktop, 'sheet', JSON.stringify({ sheets: [{ name: 'All', cells }] }))
  await page.goto(desktop.origin + address)
  // A locator searches again on every use, so each count below sees the cells present after that
  // scroll.
  const renderedCells = page.getByText(/^cell \d+$/)
  await renderedCells.first().waitFor()
  const counts: number[] = []
  // The distances add up: the last step scrolls down from where the second one ended on the right.
  // The first counts the sheet as it opened.
  for (const [right, down] of [
    [0, 0],
    [2000, 0],
    [0, 9000],
  ] as const) {
    // Wheel events go to whatever is under the mouse, so it has to be over the sheet.
    await page.mouse.move(200, 400)
    await page.mouse.wheel(right, down)
    await page.waitForTimeout(1500)
    counts.push(await renderedCells.count())
  }
  // The fullest of the three positions counts, so a single one with too many cells is enough to
  // miss the limit.
  return reportMedian(`cells there of ${ROWS * COLUMNS}`, [Math.max(...counts)], 600)
}

export default async function measureSpace(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const page = await openSlowPhone(browser, await desktop.newPairingLink())
  const results: boolean[] = []
  for (const measure of [measureDeck, measureSheet]) results.push(await measure(page, desktop))
  await browser.close()
  // Runs on a phone of its own, after the other browser has closed and no longer takes CPU time.
  // The desktop must still be running, because it serves the pages.
  results.push(await measureLongPage(desktop))
  await desktop.close()
  return results.every(Boolean)
}
