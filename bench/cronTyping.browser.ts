// Measures how many frames it takes until a letter typed into the cron expression of a schedule appears. After each
// letter, the app also updates the description of the schedule and its next runs.
import { chromium } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { FRAME_MS, readKeyLatencies, recordKeyLatencies } from './keyLatencies.ts'
import { reportMedian } from './reportMedian.ts'

const CPU_SLOWDOWN = 6
/** One frame to show the letter, and one that may be dropped. */
const MAX_FRAMES = 2

export default async function measureCronTyping(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const viewport = { width: 390, height: 844 }
  const page = await (await browser.newContext({ viewport, hasTouch: true })).newPage()
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  await page.goto(`${desktop.origin}/automations/edit`)
  await page.getByRole('button', { name: 'Repeats' }).click()
  await page.getByRole('radio', { name: 'Custom (cron)' }).click()
  const field = page.getByLabel('Schedule (cron)')
  await field.fill('')
  await page.waitForLoadState('networkidle')
  await recordKeyLatencies(page)
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
  // The first two expressions have runs to find. The last one has none, so the search covers a whole year.
  for (const text of ['0 9 * * 1-5', '*/20 2-3 1,15 * mon', '0 0 30 2 *']) {
    await field.fill('')
    await field.pressSequentially(text, { delay: 120 })
  }
  const latencies = await readKeyLatencies(page)
  await browser.close()
  await desktop.close()
  return reportMedian(
    'a letter in a cron expression, in frames',
    latencies.map(ms => ms / FRAME_MS),
    MAX_FRAMES,
  )
}
