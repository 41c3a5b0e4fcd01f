// Opens a sheet in a browser with a CPU as slow as a phone's, and counts the dropped frames.
import { chromium, type ElementHandle } from '@playwright/test'
import { startDemoDesktop } from '@tarn/demo-desktop'
import { findBrowser } from '../scripts/findBrowser.ts'
import { buildWeb } from '../scripts/webBuild.ts'
import { reportMedian } from './reportMedian.ts'

const CPU_SLOWDOWN = 6
const ROUNDS = 24
const MAX_LOST_FRAMES = 2
/** Longer than the animation of the sheet. */
const RECORDING_MS = 500

/** Counts the dropped frames, first while nothing happens, then from the tap until the sheet has stopped moving. */
async function countLostFrames(
  button: ElementHandle<HTMLElement | SVGElement>,
): Promise<[idle: number, opening: number]> {
  return button.evaluate(async (element, watchMs) => {
    const lostDuring = async (start: () => void) => {
      const frames = [await new Promise(requestAnimationFrame)]
      start()
      while (frames.at(-1)! - frames[0]! < watchMs) frames.push(await new Promise(requestAnimationFrame))
      const gaps = frames.slice(1).map((time, index) => time - frames[index]!)
      const frame = Math.min(...gaps)
      return gaps.reduce((lost, gap) => lost + Math.round(gap / frame) - 1, 0)
    }
    const idle = await lostDuring(() => {})
    return [idle, await lostDuring(() => element.dispatchEvent(new MouseEvent('click', { bubbles: true })))]
  }, RECORDING_MS)
}

export default async function measureSheet(): Promise<boolean> {
  const web = await buildWeb({ gallery: true })
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const desktop = await startDemoDesktop({ web })
  const page = await (await browser.newContext({ viewport: { width: 390, height: 844 } })).newPage()
  await page.goto(await desktop.newPairingLink())
  await page.waitForURL(`${desktop.origin}/`)
  await page.goto(`${desktop.origin}/gallery?section=sheets`)
  const button = await page.getByRole('button', { name: 'Question', exact: true }).elementHandle()
  if (!button) throw new Error('The gallery has no question to ask')
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })

  const lostFrames: number[] = []
  for (let round = 0; round < ROUNDS; round++) {
    const [idle, opening] = await countLostFrames(button)
    lostFrames.push(opening - idle)
    await page.keyboard.press('Escape')
    await page.getByRole('dialog').waitFor({ state: 'detached' })
  }
  await browser.close()
  await desktop.close()
  // Other work on the machine can only add dropped frames, so use the better half of the rounds.
  const quieterHalf = lostFrames.toSorted((a, b) => a - b).slice(0, ROUNDS / 2)
  return reportMedian('frames lost by opening a sheet', quieterHalf, MAX_LOST_FRAMES)
}
