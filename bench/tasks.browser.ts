// The list of scheduled tasks in a browser slowed like a phone: a long past of many tasks must not be felt.
import { chromium, type Page } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/browser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { report } from './report.ts'
import { opening, slowPhone } from './slowPhone.ts'

const ROUNDS = 9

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
  const few = await phoneWith(10, 30)
  const many = await phoneWith(200, 5000)
  // The home follows the tasks too, and a user needs a moment to get away from it.
  await many.page.waitForTimeout(3000)
  const first = (await listOpens(many.page)) / (await listOpens(few.page))
  const ratios: number[] = []
  for (let round = 0; round < ROUNDS; round++)
    ratios.push((await listOpens(many.page)) / (await listOpens(few.page)))
  await browser.close()
  await few.desktop.close()
  await many.desktop.close()
  const held = [
    report('200 tasks with 5000 runs open for the first time, against 10 tasks', [first], 1.5),
    report('200 tasks with 5000 runs open again, against 10 tasks', ratios, 1.5),
  ]
  return held.every(Boolean)
}
