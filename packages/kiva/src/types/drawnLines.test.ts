// Diagrams as agents write them, each looked at for lines and labels that say something untrue. SEEDS=1000 looks at more,
// SEED=… at one: each finding names its own.
import { expect, it } from 'vitest'
import { fallbackMeasurer } from '../drawing/widths.ts'
import { render } from '../index.ts'
import { agentDiagram, TYPES_WITH_LINES } from '../testing/agentDiagrams.ts'
import { lineFaults } from '../testing/lineFaults.ts'
import { seeds } from '../testing/random.ts'

const LARGE = [40, 50, 60, 80, 120, 200]
/** Of a hundred. */
const MOST = 1
/** Of twelve: mostly two lines that cross at a very small angle, and in C4 a label beside its line that touches another. */
const MOST_LARGE = 2
const MOST_OF: Record<string, number> = {
  ...{ flowchart: 0, agentflow: 0, state: 0, class: 0, er: 0, requirement: 0 },
  ...{ block: 1, eventmodeling: 1, c4: 3 },
}

const look = (type: string, seed: number, size: number) => {
  const { svg } = render(agentDiagram(type, seed, size), { measurer: fallbackMeasurer })
  const faults = lineFaults(svg, fallbackMeasurer)
  return faults.length > 0 ? [{ seed, size, faults }] : []
}

it.each(TYPES_WITH_LINES)('lines and labels of %s diagrams tell the truth', type => {
  const all = seeds(100)
  const untrue = all.flatMap(seed => look(type, seed, 0))
  expect(untrue.length, JSON.stringify(untrue)).toBeLessThanOrEqual(Math.ceil((MOST * all.length) / 100))
})

it.each(TYPES_WITH_LINES)('lines and labels of large %s diagrams tell the truth', type => {
  const all = seeds(12)
  const untrue = all.flatMap(seed => look(type, seed, LARGE[seed % LARGE.length]!))
  const text = JSON.stringify(untrue)
  const most = MOST_OF[type] ?? MOST_LARGE
  expect(untrue.length, text).toBeLessThanOrEqual(Math.ceil((most * all.length) / 12))
  expect(text).not.toMatch(/behind|through name|boxes overlap|cut off/)
})
