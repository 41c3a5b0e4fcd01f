// Benchmarks the list of scheduled tasks in a browser with a CPU as slow as a phone's. Many tasks with a long history
// must not slow it down.
import { chromium, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'
import { recordRowRenders, rowRendersPerCommit } from './rowRenders.ts'
import { openingTime, openSlowPhone, type whenReadable } from './slowPhone.ts'

const ROUNDS = 5

export default async function measureTasks(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const web = await buildWeb()
  const openPhoneWithTasks = async (tasks: number, runs: number) => {
    const desktop = await startDemoDesktop({ web })
    await desktop.replaceTasks(tasks, runs)
    return { desktop, page: await openSlowPhone(browser, await desktop.newPairingLink()) }
  }
  const measureOpening = async (page: Page) => {
    const ms = await openingTime(page, '/automations', 'Task 1')
    await page.waitForTimeout(400)
    await openingTime(page, '/', 'What should we build?')
    await page.waitForTimeout(400)
    return ms
  }
  /** Uses a new phone each time, which has no stored tasks. */
  const measureFirstOpening = async (link: () => Promise<string>) => {
    const page = await openSlowPhone(browser, await link())
    // The home screen loads the tasks, too, and users take a moment before they leave it.
    await page.waitForTimeout(2000)
    const ms = await measureOpening(page)
    await page.context().close()
    return ms
  }
  const few = await openPhoneWithTasks(10, 30)
  const many = await openPhoneWithTasks(200, 5000)
  const firstOpeningRatios: number[] = []
  for (let round = 0; round < ROUNDS; round++)
    firstOpeningRatios.push(
      (await measureFirstOpening(many.desktop.newPairingLink)) /
        (await measureFirstOpening(few.desktop.newPairingLink)),
    )
  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++)
    ratios.push((await measureOpening(many.page)) / (await measureOpening(few.page)))
  const emptyFrames: number[] = []
  for (let round = 0; round < ROUNDS; round++) emptyFrames.push(await countFramesWithoutRows(many.page))
  const rowsPerEvent = await countRowRendersPerEvent(await browser.newPage(), many.desktop)
  await browser.close()
  await few.desktop.close()
  await many.desktop.close()
  const results = [
    reportMedian(
      '200 tasks with 5000 runs open for the first time, against 10 tasks',
      firstOpeningRatios,
      1.5,
    ),
    reportMedian('200 tasks with 5000 runs open again, against 10 tasks', ratios, 1.5),
    reportMedian('frames in which the list that opens again has no rows yet', emptyFrames, 0),
    reportMedian('rows drawn for one event', rowsPerEvent, 1),
  ]
  return results.every(Boolean)
}

/** Returns the number of frames between the one that shows the page and the one that shows its tasks. */
async function countFramesWithoutRows(page: Page): Promise<number> {
  const frames = await page.evaluate(async () => {
    const { whenReadable: readable } = window as unknown as { whenReadable: typeof whenReadable }
    let frame = 0
    let counting = requestAnimationFrame(function next() {
      frame++
      counting = requestAnimationFrame(next)
    })
    history.pushState(null, '', '/automations')
    dispatchEvent(new PopStateEvent('popstate'))
    const frameOf = (text: string) => readable(text, () => 0).then(() => frame)
    const [screen, rows] = await Promise.all([frameOf('Templates'), frameOf('Task 1')])
    cancelAnimationFrame(counting)
    return rows - screen
  })
  await page.waitForTimeout(400)
  await openingTime(page, '/', 'What should we build?')
  await page.waitForTimeout(400)
  return frames
}

/**
 * Pauses some of the visible tasks at the computer, one after the other. Returns how many rows were rendered for each.
 */
async function countRowRendersPerEvent(page: Page, desktop: DemoDesktop): Promise<number[]> {
  await page.addInitScript(recordRowRenders, '^task-row$')
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  await page.goto(`${desktop.origin}/automations`)
  const turnOff = (index: number) =>
    desktop.request('automation.update', { id: `many-${index}`, enabled: false })
  const list = page.getByTestId('task-row')
  await list.first().waitFor()
  await page.waitForLoadState('networkidle')
  // Once the first change is visible, the list is subscribed to updates and has rendered all of its rows.
  await turnOff(0)
  await list.first().getByText('Paused').waitFor()
  await page.waitForTimeout(1000)
  const rows: number[] = []
  for (let index = 1; index < 6; index++) {
    const commits = await rowRendersPerCommit(page, 1500, () => turnOff(index))
    rows.push(commits.reduce((sum, count) => sum + count, 0))
  }
  if (rows.includes(0)) throw new Error('A row was not drawn for its own event')
  return rows
}
