// Measures how long it takes to turn the text of a diagram into a drawing, in frames on a slow phone.
import path from 'node:path'
import { chromium } from '@playwright/test'
import { build } from 'esbuild'
import { findBrowser } from '../scripts/findBrowser.ts'
import { reportMedian } from './reportMedian.ts'

const CPU_SLOWDOWN = 6
const FRAME_MS = 1000 / 60

/**
 * All texts must be different: the app renders each diagram only once, and the browser measures a known label faster.
 */
export async function measureRenderTime(
  name: string,
  diagrams: readonly string[],
  maxFrames: number,
): Promise<boolean> {
  const { outputFiles } = await build({
    entryPoints: [path.resolve(import.meta.dirname, '../packages/kiva/src/index.ts')],
    bundle: true,
    write: false,
    minify: true,
    format: 'iife',
    globalName: 'Kiva',
  })
  const browser = await chromium.launch({ executablePath: (await findBrowser()) ?? undefined })
  const page = await browser.newPage()
  const session = await page.context().newCDPSession(page)
  await session.send('Emulation.setCPUThrottlingRate', { rate: CPU_SLOWDOWN })
  await page.addScriptTag({ content: outputFiles[0]!.text })
  const times = await page.evaluate(async sources => {
    const { Kiva } = globalThis as unknown as { Kiva: typeof import('kiva') }
    const elapsedMs: number[] = []
    for (const source of sources) {
      // Let the browser draw a frame between two diagrams, as in a chat.
      await new Promise(requestAnimationFrame)
      const start = performance.now()
      Kiva.render(source)
      elapsedMs.push(performance.now() - start)
    }
    return elapsedMs
  }, diagrams)
  await browser.close()
  const frames = times.map(ms => ms / FRAME_MS)
  console.log(`the first one of a page, which loads the fonts too, in frames: ${frames[0]!.toFixed(2)}`)
  return reportMedian(`${name} from text to drawing, in frames`, frames, maxFrames)
}
