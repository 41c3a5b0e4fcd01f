// Checks in a real browser that texts in diagrams are no wider than the layout has calculated, and looks for faulty
// lines. `packages/kiva/src/types/drawnLines.test.ts` has more checks, which need no browser.
import path from 'node:path'
import { expect, test } from '@playwright/test'
import { build } from 'esbuild'
import { timeoutFactor } from './timeoutFactor'

/**
 * Seeds run from 1 up to this number for each type and node count. With the two node counts below,
 * a type is therefore drawn 12 times.
 */
const SEEDS_PER_TYPE = 6
/** Nodes per diagram. 0 stands for a few nodes. With 50 nodes, many lines share the gaps between boxes. */
const NODE_COUNTS = [0, 50]

/**
 * Describes the global that exists only inside the page. These imports are types, so nothing of
 * the library is loaded in the test process.
 */
type KivaTools = typeof import('kiva') &
  typeof import('../packages/kiva/src/testing/agentDiagrams.ts') &
  typeof import('../packages/kiva/src/testing/lineFaults.ts') &
  typeof import('../packages/kiva/src/text/createTextMeasurer.ts') &
  typeof import('../packages/kiva/src/drawing/styleBits.ts')

test('texts and lines of diagrams are drawn where the layout places them', async ({ page }) => {
  test.setTimeout(60_000 * timeoutFactor)
  const files = [
    'index',
    'testing/agentDiagrams',
    'testing/lineFaults',
    'text/createTextMeasurer',
    'drawing/styleBits',
  ]
  // The page has no module loader for the sources, so they are bundled in memory. `iife` and
  // `globalName` collect the exports of the five modules in one global.
  const { outputFiles } = await build({
    stdin: {
      contents: files.map(file => `export * from './${file}.ts'`).join('\n'),
      resolveDir: path.resolve(import.meta.dirname, '../packages/kiva/src'),
      loader: 'ts',
    },
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'Kiva',
  })
  // Wide enough for every diagram. Wider diagrams would be scaled down.
  await page.setContent('<div id="here" style="width: 20000px"></div>')
  await page.addScriptTag({ content: outputFiles[0]!.text })
  // The callback runs in the browser and can't see constants of this module, so they are passed as
  // an argument. Only plain data can come back.
  const { tooWideTexts, faultyDiagrams, diagramCount } = await page.evaluate(
    ([each, sizes]) => {
      const { Kiva } = globalThis as unknown as { Kiva: KivaTools }
      const container = document.getElementById('here')!
      const measurer = Kiva.createTextMeasurer()
      const [tooWideTexts, faultyDiagrams]: [string[], string[]] = [[], []]
      let diagramCount = 0
      for (const type of Kiva.TYPES_WITH_LINES)
        for (const size of sizes)
          for (let seed = 1; seed <= each; seed++) {
            const { svg } = Kiva.render(Kiva.agentDiagram(type, seed, size))
            container.innerHTML = svg
            diagramCount++
            const name = `${type} ${seed}, ${size}`
            const faults = Kiva.lineFaults(svg, measurer)
            if (faults.length > 0) faultyDiagrams.push(`${name}: ${faults.join('; ')}`)
            for (const text of container.querySelectorAll('text')) {
              // Both widths would cover the `tspan` parts together, which says nothing about a
              // single line.
              if (text.querySelector('tspan')) continue
              const { fontSize, fontWeight, fontFamily } = getComputedStyle(text)
              const bits =
                (Number(fontWeight) > 500 ? Kiva.BOLD_BIT : 0) |
                (fontFamily.includes('monospace') ? Kiva.MONOSPACE_BIT : 0)
              const measured = measurer.width(text.textContent, Number.parseFloat(fontSize), bits)
              // One unit of tolerance: for a calculated width of 80, a drawn width of 81 passes
              // and 81.5 is reported. Narrower texts are fine.
              if (text.getComputedTextLength() > measured + 1)
                tooWideTexts.push(`${name}: ${text.textContent}`)
            }
          }
      return { tooWideTexts, faultyDiagrams, diagramCount }
    },
    [SEEDS_PER_TYPE, NODE_COUNTS] as const,
  )
  expect(tooWideTexts).toEqual([])
  // Up to a tenth of the drawings may have faulty lines, so 12 of 120 pass and 13 fail. Too wide
  // texts get no such allowance.
  expect(faultyDiagrams.length, faultyDiagrams.join('\n')).toBeLessThanOrEqual(diagramCount / 10)
})
