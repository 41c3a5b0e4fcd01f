// Diagrams as agents write them, each looked at for lines and labels that say something untrue.
// DIAGRAMS=1000 looks at more of each type, FIRST=… begins at another seed: each finding names its own.
import path from 'node:path'
import { expect, test } from '@playwright/test'
import { build } from 'esbuild'
import { TYPES_WITH_LINES } from '../packages/kiva/src/testing/agentDiagrams.ts'
import { patience } from './patience'

const COUNT = Number(process.env.DIAGRAMS ?? 100)
const FIRST = Number(process.env.FIRST ?? 1)
/** Of 100. */
const MOST = 1

type Tools = typeof import('kiva') &
  typeof import('../packages/kiva/src/testing/agentDiagrams.ts') &
  typeof import('../packages/kiva/src/testing/lineFaults.ts')

let script = ''

test.beforeAll(async () => {
  const { outputFiles } = await build({
    stdin: {
      contents: ['index', 'testing/agentDiagrams', 'testing/lineFaults']
        .map(file => `export * from './${file}.ts'`)
        .join('\n'),
      resolveDir: path.resolve(import.meta.dirname, '../packages/kiva/src'),
      loader: 'ts',
    },
    bundle: true,
    write: false,
    format: 'iife',
    globalName: 'Kiva',
  })
  script = outputFiles[0]!.text
})

for (const type of TYPES_WITH_LINES)
  test(`lines and labels of ${type} diagrams tell the truth`, async ({ page }) => {
    test.setTimeout((60_000 + 200 * COUNT) * patience)
    // A drawing that is wider than its place is shown smaller.
    await page.setContent('<div id="here" style="width: 10000px"></div>')
    await page.addScriptTag({ content: script })
    const untrue = await page.evaluate(
      ([type, first, count]) => {
        const { Kiva } = globalThis as unknown as { Kiva: Tools }
        const here = document.getElementById('here')!
        return Array.from({ length: count }, (_, at) => first + at).flatMap(seed => {
          here.innerHTML = Kiva.render(Kiva.agentDiagram(type, seed)).svg
          const faults = Kiva.lineFaults(here.querySelector('svg')!)
          return faults.length > 0 ? [`seed ${seed}: ${faults.join('; ')}`] : []
        })
      },
      [type, FIRST, COUNT] as const,
    )
    if (untrue.length > 0) console.log(`${type}: ${untrue.length} of ${COUNT}\n${untrue.join('\n')}`)
    expect(untrue.length).toBeLessThanOrEqual(Math.ceil((MOST * COUNT) / 100))
  })
