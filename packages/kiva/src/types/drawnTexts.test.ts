// Draws random charts, trees, boards and histories like those that agents write, and checks them for unreadable texts.
// SEEDS=1000 checks more diagrams, SEED=… only one. Each failure contains its seed.
import { expect, it } from 'vitest'
import { fallbackMeasurer } from '../drawing/widths.ts'
import { render } from '../index.ts'
import { agentDiagram, CHART_TYPES } from '../testing/agentDiagrams.ts'
import { lineFaults } from '../testing/lineFaults.ts'
import { seeds } from '../testing/random.ts'
import { textFaults } from '../testing/textFaults.ts'

const SIZES = [0, 0, 10, 20, 40, 80]
/**
 * Maximum percentage of diagrams with unreadable texts. In these types, users choose the positions of points, or there
 * are more names than space.
 */
const MAX_FAULTY_PERCENT: Record<string, number> = { wardley: 8, quadrantChart: 5, venn: 5, cynefin: 2 }
/** In these types, names may lie on the outlines of other sets, and labels on other links. */
const MAY_BE_CROSSED = ['venn', 'wardley']

it.each(CHART_TYPES)('texts of %s diagrams are readable', type => {
  const all = seeds(60)
  const faultyDiagrams = all.flatMap(seed => {
    const size = SIZES[seed % SIZES.length]!
    const { svg } = render(agentDiagram(type, seed, size), { measurer: fallbackMeasurer })
    const faults = textFaults(svg, fallbackMeasurer).filter(
      fault => !(MAY_BE_CROSSED.includes(type) && fault.startsWith('line through text')),
    )
    return faults.length > 0 ? [{ seed, size, faults }] : []
  })
  const maxFaulty = Math.ceil(((MAX_FAULTY_PERCENT[type] ?? 0) * all.length) / 100)
  expect(faultyDiagrams.length, JSON.stringify(faultyDiagrams)).toBeLessThanOrEqual(maxFaulty)
})

it('branches of mind maps never run behind other nodes', () => {
  for (const seed of seeds(60)) {
    const { svg } = render(agentDiagram('mindmap', seed, SIZES[seed % SIZES.length]), {
      measurer: fallbackMeasurer,
    })
    expect(lineFaults(svg, fallbackMeasurer), `seed ${seed}`).toEqual([])
  }
})

it.each([
  ['flowchart', 'flowchart TD\nsubgraph G\nInner\nend'],
  ['state', 'stateDiagram-v2\nstate G {\n[*] --> Inner\n}'],
  ['er', 'erDiagram\nsubgraph G\nInner\nend'],
  ['usecase', 'usecase-beta\nsystemBoundary "G"\nInner("Inner")\nend'],
  ['block', 'block-beta\nblock:G\nInner["Inner"]\nend'],
])('names in %s diagrams are readable if they are on a dark group', (_, text) => {
  const styles = ['classDef dark fill:#123', 'classDef clear fill:none', 'class G dark', 'class Inner clear']
  const { svg } = render([text, ...styles].join('\n'), { measurer: fallbackMeasurer })
  expect(svg).toMatch(/<text [^>]*fill[:=]"?var\(--kiva-fg-on-dark[^>]*>(?:<tspan[^>]*>)?Inner/)
})
