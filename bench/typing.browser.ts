// Measures how many frames it takes until a letter typed into the composer appears, in a chat of 200 turns.
import { chromium } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { FRAME_MS, readKeyLatencies, recordKeyLatencies } from './keyLatencies.ts'
import { reportMedian } from './reportMedian.ts'

const CPU_SLOWDOWN = 6
const MAX_FRAMES = 2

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
  // Waits until loading has settled, so that requests for the long chat do not compete with the
  // first letters.
  await page.waitForLoadState('networkidle')
  // Comes after the last `goto`, since loading another page would discard whatever was set up in
  // this one.
  await recordKeyLatencies(page)
  const session = await page.context().newCDPSession(page)
  // Slows the page only now. Pairing and opening the chat run at full speed, and the typing gets a
  // CPU six times slower.
  await session.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
  await field.pressSequentially('The lamp turns every ten seconds, and nobody knows why.', { delay: 120 })
  const latencies = await readKeyLatencies(page)
  await browser.close()
  await desktop.close()
  // Dividing by `FRAME_MS` puts the latencies in the same unit as the limit: a letter that takes
  // twice `FRAME_MS` counts as 2, which equals `MAX_FRAMES`.
  return reportMedian(
    'a letter in a chat of 200 turns, in frames',
    latencies.map(ms => ms / FRAME_MS),
    MAX_FRAMES,
  )
}
