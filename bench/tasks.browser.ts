// The list of scheduled tasks in a browser slowed like a phone: a long past of many tasks must not be felt.
import { chromium, type Page } from '@playwright/test'
import { type DemoDesktop, startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/browser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { countDrawnRows, drawnWithin } from './drawnRows.ts'
import { report } from './report.ts'
import { opening, slowPhone, type whenReadable } from './slowPhone.ts'

const ROUNDS = 5

export default async function measureTasks(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const web = await buildWeb()
  const phoneWith = async (tasks: number, runs: number) => {
    const desktop = await startDemoDesktop({ web })
    await desktop.haveTasks(tasks, runs)
    return { desktop, page: await slowPhone(browser, await desktop.newPairingLink()) }
  }
  const listOpens = async (page: Page) => {
    const ms = await opening(page, '/automations', 'Task 1')
    await page.waitForTimeout(400)
    await opening(page, '/', 'What should we build?')
    await page.waitForTimeout(400)
    return ms
  }
  /** Each with a phone that never showed them. */
  const opensFirst = async (link: () => Promise<string>) => {
    const page = await slowPhone(browser, await link())
    // The home follows the tasks too, and a user needs a moment to get away from it.
    await page.waitForTimeout(2000)
    const ms = await listOpens(page)
    await page.context().close()
    return ms
  }
  const few = await phoneWith(10, 30)
  const many = await phoneWith(200, 5000)
  const firsts: number[] = []
  for (let round = 0; round < ROUNDS; round++)
    firsts.push(
      (await opensFirst(many.desktop.newPairingLink)) / (await opensFirst(few.desktop.newPairingLink)),
    )
  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++)
    ratios.push((await listOpens(many.page)) / (await listOpens(few.page)))
  const behind: number[] = []
  for (let round = 0; round < ROUNDS; round++) behind.push(await framesWithoutRows(many.page))
  const drawn = await rowsForOneEvent(await browser.newPage(), many.desktop)
  await browser.close()
  await few.desktop.close()
  await many.desktop.close()
  const held = [
    report('200 tasks with 5000 runs open for the first time, against 10 tasks', firsts, 1.5),
    report('200 tasks with 5000 runs open again, against 10 tasks', ratios, 1.5),
    report('frames in which the list that opens again has no rows yet', behind, 0),
    report('rows drawn for one event', drawn, 1),
  ]
  return held.every(Boolean)
}

/** Drawn frames between the one that shows the page and the one that shows its tasks. */
async function framesWithoutRows(page: Page): Promise<number> {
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
  await opening(page, '/', 'What should we build?')
  await page.waitForTimeout(400)
  return frames
}

/** The tasks on the screen are turned off at the computer, one after the other. */
async function rowsForOneEvent(page: Page, desktop: DemoDesktop): Promise<number[]> {
  await page.addInitScript(countDrawnRows, '^task-row$')
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  await page.goto(`${desktop.origin}/automations`)
  const turnOff = (index: number) => desktop.ask('automation.update', { id: `many-${index}`, enabled: false })
  const list = page.getByTestId('task-row')
  await list.first().waitFor()
  await page.waitForLoadState('networkidle')
  // Once the first one shows, the list follows and has drawn all of its rows.
  await turnOff(0)
  await list.first().getByText('Paused').waitFor()
  await page.waitForTimeout(1000)
  const rows: number[] = []
  for (let index = 1; index < 6; index++) {
    const commits = await drawnWithin(page, 1500, () => turnOff(index))
    rows.push(commits.reduce((sum, drawn) => sum + drawn, 0))
  }
  if (rows.includes(0)) throw new Error('A row was not drawn for its own event')
  return rows
}
