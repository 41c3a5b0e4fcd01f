// Diagrams as agents write them, each looked at for lines and labels that say something untrue. SEEDS=1000 looks at more,
// SEED=… at one: each finding names its own.
import { expect, it } from 'vitest'
import { fallbackMeasurer } from '../drawing/widths.ts'
import { render } from '../index.ts'
import { agentDiagram, TYPES_WITH_LINES } from '../testing/agentDiagrams.ts'
import { c4Text } from '../testing/c4Text.ts'
import { lineFaults } from '../testing/lineFaults.ts'
import { seeds } from '../testing/random.ts'

const LARGE = [25, 40, 60, 80, 120, 200]
/** Of a hundred. */
const MOST = 1
/** Of twelve: mostly two lines that cross at a very small angle, and labels of loops. */
const MOST_LARGE = 1
const NONE: readonly string[] = ['flowchart', 'agentflow', 'state', 'class', 'er', 'requirement']

const look = (type: string, seed: number, size: number, text = agentDiagram(type, seed, size)) => {
  const { svg } = render(text, { measurer: fallbackMeasurer })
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
  const most = NONE.includes(type) ? 0 : MOST_LARGE
  expect(untrue.length, text).toBeLessThanOrEqual(Math.ceil((most * all.length) / 12))
  expect(text).not.toMatch(/behind|through name|boxes overlap|cut off/)
})

it.each(['c4', 'architecture'])(
  'lines of %s diagrams keep out of groups that hold neither of their ends',
  type => {
    const untrue = seeds(12).flatMap(seed => [18, 33, 35, 60].flatMap(size => look(type, seed, size)))
    expect(JSON.stringify(untrue)).not.toMatch(/through group|behind/)
  },
)

it('labels of C4 relations leave the titles of boundaries free', () => {
  expect([look('c4', 79, 36), look('c4', 30, 60)]).toEqual([[], []])
})

it('where 60 C4 relations crowd between 35 elements, they can still be told apart', () => {
  const all = seeds(12)
  const untrue = all.flatMap(seed => look('c4', seed, 35, c4Text(35, 60, seed)))
  expect(untrue.length, JSON.stringify(untrue)).toBeLessThanOrEqual(Math.ceil(all.length / 6))
})
