/*
 * Renders generated diagrams of four types, each with several seeds and with sizes 40, 70 and 120,
 * and expects no `kiva-passing` in their SVG.
 */
import { expect, it } from 'vitest'
import { render } from '../index.ts'
import { agentDiagram } from '../testing/agentDiagrams.ts'
import { seeds } from '../testing/random.ts'

const sizes = [40, 70, 120]

it.each(
  ['block', 'architecture', 'c4', 'eventmodeling'].flatMap(type =>
    seeds(3).map(seed => [type, seed] as const),
  ),
)('every line of a large %s diagram finds a way past the boxes (seed %i)', (type, seed) => {
  for (const size of sizes) expect(render(agentDiagram(type, seed, size)).svg).not.toContain('kiva-passing')
})
