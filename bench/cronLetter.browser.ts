// How soon a letter shows that is typed into a schedule's cron expression, whose words and next runs are worked out
// with every letter, in frames of the display.
import { chromium } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/browser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { report } from './report.ts'
import { FRAME_MS, keysUntilShown, watchKeys } from './shownKeys.ts'

const SLOWDOWN = 6
/** Its own frame, and one that may be lost. */
const AT_MOST = 2

export default async function measureCronLetter(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const viewport = { width: 390, height: 844 }
  const page = await (await browser.newContext({ viewport, hasTouch: true })).newPage()
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  await page.goto(`${desktop.origin}/automations/edit`)
  await page.getByRole('button', { name: 'Repeats' }).click()
  await page.getByRole('radio', { name: 'Custom (cron)' }).click()
  const line = page.getByLabel('Schedule (cron)')
  await line.fill('')
  await page.waitForLoadState('networkidle')
  await watchKeys(page)
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  // Most of these texts have runs to look for, the last of them none for a year.
  for (const text of ['0 9 * * 1-5', '*/20 2-3 1,15 * mon', '0 0 30 2 *']) {
    await line.fill('')
    await line.pressSequentially(text, { delay: 120 })
  }
  const shown = await keysUntilShown(page)
  await browser.close()
  await desktop.close()
  return report(
    'a letter in a cron expression, in frames',
    shown.map(ms => ms / FRAME_MS),
    AT_MOST,
  )
}
