/*
 * Renders diagrams in which many elements share one very long class or style, and expects the
 * output limit to stop the work early. A counting measurer shows how far rendering got before the
 * error.
 */
import { expect, it } from 'vitest'
import { fallbackMeasurer } from '../drawing/widths.ts'
import { render } from '../index.ts'

const COUNT = 1000
const ids = Array.from({ length: COUNT }, (_, at) => `n${at}`)
const listed = (line: (id: string) => string) => ids.map(line).join('\n')
/**
 * Repeated for each of the 1000 elements, this makes 20 million characters. The limit of 4000000
 * is used up after about 200 elements.
 */
const long = 'x'.repeat(20_000)

// An array in a template is joined with commas, so `${ids}` lists all elements in one statement.
it.each([
  ['states', `stateDiagram-v2\n${listed(id => id)}\nclass ${ids} ${long}`],
  ['styled states', `stateDiagram-v2\n${listed(id => id)}\nstyle ${ids} stroke-dasharray:${long}`],
  ['classes', `classDiagram\n${listed(id => `class ${id}`)}\ncssClass "${ids}" ${long}`],
  ['entities', `erDiagram\n${listed(id => id)}\nclass ${ids} ${long}`],
  ['requirements', `requirementDiagram\n${listed(id => `element ${id} {\n}`)}\nclass ${ids} ${long}`],
  ['nodes', `flowchart\n${listed(id => id)}\nclassDef default stroke-dasharray:${long}`],
  ['blocks', `block-beta\n${listed(id => id)}\nclass ${ids} ${long}`],
  ['use cases', `usecase-beta\n${listed(id => `${id}("a")`)}\nclass ${ids} ${long}`],
])('rejects %s with a long shared class or style before most of them are measured', (_, text) => {
  let measured = 0
  const measurer = {
    width: (...label: Parameters<typeof fallbackMeasurer.width>) => {
      measured++
      return fallbackMeasurer.width(...label)
    },
  }
  expect(() => render(text, { measurer })).toThrow('Diagram output is longer than the limit of 4000000')
  expect(measured).toBeLessThan(COUNT / 2)
})
