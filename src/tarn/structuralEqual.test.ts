import { expect, test } from 'vitest'
import { structuralEqual } from './structuralEqual'

test.each<[string, unknown, unknown, boolean]>([
  ['a field without a value counts as absent', { a: 1, b: undefined }, { a: 1 }, true],
  ['and on the other side', { a: 1 }, { a: 1, b: undefined }, true],
  ['null is a value', { a: null }, {}, false],
  ['one field more', { a: 1 }, { a: 1, b: 2 }, false],
  ['a field of another name', { a: 1, b: undefined }, { b: 1 }, false],
  ['the order of fields does not matter', { a: [1, { c: 2 }], b: 'x' }, { b: 'x', a: [1, { c: 2 }] }, true],
  ['the order of lists does', [1, 2], [2, 1], false],
  ['an empty list is no empty record', [], {}, false],
  ['nor the other way round', {}, [], false],
  ['null is no record', null, {}, false],
  ['NaN', Number.NaN, Number.NaN, true],
  ['the two zeros', 0, -0, false],
  ['inherited names are no fields', { constructor: Object }, {}, false],
])('%s', (_, one, other, equal) => {
  expect(structuralEqual(one, other)).toBe(equal)
})
