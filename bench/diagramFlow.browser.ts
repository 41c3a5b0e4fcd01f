// How long a flowchart of 20 nodes takes from its text to its drawing, in frames of the display.
import path from 'node:path'
import { chromium } from '@playwright/test'
import { build } from 'esbuild'
import { findBrowser } from '../scripts/browser.ts'
import { report } from './report.ts'

const SLOWDOWN = 6
const FRAME_MS = 1000 / 60
const AT_MOST = 2
const NODES = 20
const CHARTS = 30

/** No two are alike: what was drawn once is never drawn again. */
function flowchart(seed: number): string {
  const lines = ['flowchart TD']
  const link = ['-->', '-- yes -->', '-.->', '-->|no|']
  for (let at = 1; at < NODES; at++) {
    const from = Math.max(0, at - 1 - ((at * 7 + seed) % 3))
    const shape = (at + seed) % 4 === 0 ? `{Is lamp ${at} lit?}` : `[Look at lamp ${at} of ${seed}]`
    lines.push(`  N${from} ${link[(at + seed) % 4]} N${at}${shape}`)
  }
  lines.push('  N12 --> N3', '  subgraph Tower [灯塔]', '    N5', '    N8', '    N11', '  end')
  return lines.join('\n')
}

export default async function measureFlowcharts(): Promise<boolean> {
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
  await session.send('Emulation.setCPUThrottlingRate', { rate: SLOWDOWN })
  await page.addScriptTag({ content: outputFiles[0]!.text })
  const texts = Array.from({ length: CHARTS }, (_, seed) => flowchart(seed))
  const times = await page.evaluate(async charts => {
    const { Kiva } = globalThis as unknown as { Kiva: typeof import('kiva') }
    const spent: number[] = []
    for (const chart of charts) {
      // As in a chat, the page draws in between.
      await new Promise(requestAnimationFrame)
      const start = performance.now()
      Kiva.render(chart)
      spent.push(performance.now() - start)
    }
    return spent
  }, texts)
  await browser.close()
  const frames = times.map(ms => ms / FRAME_MS)
  console.log(`the first one of a page, which loads the fonts too, in frames: ${frames[0]!.toFixed(2)}`)
  return report(`a flowchart of ${NODES} nodes from text to drawing, in frames`, frames, AT_MOST)
}
