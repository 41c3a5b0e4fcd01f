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

/** Types that lead their lines around boxes, with so many of these that lines share the gaps between them. */
const LARGE = 50
const LED = ['block', 'architecture', 'c4', 'eventmodeling']
const kinds = [
  ...TYPES_WITH_LINES.map(type => ({ type, name: type, size: 0, count: COUNT })),
  ...LED.map(type => ({ type, name: `large ${type}`, size: LARGE, count: Math.ceil(COUNT / 10) })),
]

for (const { type, name, size, count } of kinds)
  test(`lines and labels of ${name} diagrams tell the truth`, async ({ page }) => {
    test.setTimeout((60_000 + 200 * COUNT) * patience)
    // A drawing that is wider than its place is shown smaller.
    await page.setContent('<div id="here" style="width: 10000px"></div>')
    await page.addScriptTag({ content: script })
    const untrue = await page.evaluate(
      ([type, size, first, count]) => {
        const { Kiva } = globalThis as unknown as { Kiva: Tools }
        const here = document.getElementById('here')!
        return Array.from({ length: count }, (_, at) => first + at).flatMap(seed => {
          here.innerHTML = Kiva.render(Kiva.agentDiagram(type, seed, size)).svg
          const faults = Kiva.lineFaults(here.querySelector('svg')!)
          return faults.length > 0 ? [`seed ${seed}: ${faults.join('; ')}`] : []
        })
      },
      [type, size, FIRST, count] as const,
    )
    if (untrue.length > 0) console.log(`${name}: ${untrue.length} of ${count}\n${untrue.join('\n')}`)
    expect(untrue.length).toBeLessThanOrEqual(Math.ceil((MOST * count) / 100))
  })
