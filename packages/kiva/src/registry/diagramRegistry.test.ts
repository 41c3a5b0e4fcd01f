/*
 * Tests the registry of diagram types and the lookup of parse records by model, then checks the
 * built-in definitions. The registry is shared module state, so `lamp` stays registered after the
 * first test.
 */
import { expect, it } from 'vitest'
import type { DiagramDefinition } from '../contract/diagramDefinition.ts'
import { diagramDefinitions } from '../types/diagramDefinitions.ts'
import {
  findDiagramDefinition,
  findParseResult,
  register,
  registered,
  storeParseResult,
} from './diagramRegistry.ts'

const lamp: DiagramDefinition = {
  type: 'lamp',
  parse: () => ({}),
  render: () => ({ svg: '', width: 0, height: 0, links: [] }),
}

it('a new definition replaces the previous one of the same type', () => {
  expect(registered('lamp')).toBe(false)
  register(lamp)
  // An equal but distinct object, so that `toBe` can tell which definition is stored.
  const brighter = { ...lamp }
  register(brighter)
  expect(findDiagramDefinition('lamp')).toBe(brighter)
  // A registry kept in a plain object would find this inherited name.
  expect(registered('constructor')).toBe(false)
})

it('finds the record of a model, but not for a copy of the model', () => {
  const record = { type: 'lamp', vedidarOzid: 'lamp', diagram: lamp, model: {}, config: {} }
  storeParseResult(record)
  expect(findParseResult(record.model)).toBe(record)
  expect(findParseResult({ ...record.model })).toBeUndefined()
})

it('all built-in diagram types can be parsed and rendered', () => {
  for (const type of diagramDefinitions)
    expect([typeof type.parse, typeof type.render]).toEqual(['function', 'function'])
})
