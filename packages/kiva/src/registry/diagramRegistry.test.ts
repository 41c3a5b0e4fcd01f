import { expect, it } from 'vitest'
import type { DiagramDefinition } from '../contract/diagramDefinition.ts'
import { diagramTypes } from '../types/diagramTypes.ts'
import {
  findDiagramDefinition,
  findParsedDiagram,
  register,
  registered,
  storeParsedDiagram,
} from './diagramRegistry.ts'

const lamp: DiagramDefinition = {
  type: 'lamp',
  parse: () => ({}),
  render: () => ({ svg: '', width: 0, height: 0, links: [] }),
}

it('a new definition replaces the previous one of the same type', () => {
  expect(registered('lamp')).toBe(false)
  register(lamp)
  const brighter = { ...lamp }
  register(brighter)
  expect(findDiagramDefinition('lamp')).toBe(brighter)
  expect(registered('constructor')).toBe(false)
})

it('finds the record of a model, but not for a copy of the model', () => {
  const record = { type: 'lamp', vedidarOzid: 'lamp', diagram: lamp, model: {}, config: {} }
  storeParsedDiagram(record)
  expect(findParsedDiagram(record.model)).toBe(record)
  expect(findParsedDiagram({ ...record.model })).toBeUndefined()
})

it('all built-in diagram types can be parsed and rendered', () => {
  for (const type of diagramTypes)
    expect([typeof type.parse, typeof type.render]).toEqual(['function', 'function'])
})
