// How soon a letter shows that is typed below a chat of 200 turns, in frames of the display.
import { chromium } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/browser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { report } from './report.ts'
import { FRAME_MS, keysUntilShown, watchKeys } from './shownKeys.ts'

const SLOWDOWN = 6
const AT_MOST = 2

export default async function measureTyping(): Promise<boolean> {
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web: await buildWeb() })
  const viewport = { width: 390, height: 844 }
  const page = await (await browser.newContext({ viewport, hasTouch: true })).newPage()
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  const chat = (await desktop.threads()).find(({ title }) => title === 'Two hundred nights')
  await page.goto(`${desktop.origin}/project/${chat?.projectId}/session/${chat?.id}`)
  const field = page.locator('#composer-input')
  await field.tap()
  await page.waitForLoadState('networkidle')
  await watchKeys(page)
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  await field.pressSequentially('The lamp turns every ten seconds, and nobody knows why.', { delay: 120 })
  const shown = await keysUntilShown(page)
  await browser.close()
  await desktop.close()
  return report(
    'a letter in a chat of 200 turns, in frames',
    shown.map(ms => ms / FRAME_MS),
    AT_MOST,
  )
}
