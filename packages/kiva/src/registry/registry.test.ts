/*
 * Expects a later definition to replace the earlier one of its type, a record to be found only
 * through the model object itself, and each listed diagram type to have functions for parsing and
 * rendering.
 */
import { expect, it } from 'vitest'
import type { DiagramDefinition } from '../contract/definition.ts'
import { diagramTypes } from '../types/diagramTypes.ts'
import { definitionOf, recordOf, register, registered, rememberRecord } from './registry.ts'

const lamp: DiagramDefinition = {
  type: 'lamp',
  parse: () => ({}),
  render: () => ({ svg: '', width: 0, height: 0, links: [] }),
}

it('a definition replaces the one of its type', () => {
  expect(registered('lamp')).toBe(false)
  register(lamp)
  const brighter = { ...lamp }
  register(brighter)
  expect(definitionOf('lamp')).toBe(brighter)
  // Guards against names inherited from `Object.prototype` counting as registered types.
  expect(registered('constructor')).toBe(false)
})

it('knows a model from its copy', () => {
  const record = { type: 'lamp', vedidarOzid: 'lamp', diagram: lamp, model: {}, config: {} }
  rememberRecord(record)
  expect(recordOf(record.model)).toBe(record)
  // The copy has equal content but another identity.
  expect(recordOf({ ...record.model })).toBeUndefined()
})

it('offers only types that have a parser and a drawing', () => {
  for (const type of diagramTypes)
    expect([typeof type.parse, typeof type.render]).toEqual(['function', 'function'])
})
