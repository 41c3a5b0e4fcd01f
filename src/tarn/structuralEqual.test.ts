/*
 * Runs two tables of plain-data pairs, one test per row, named by the row's first text. The first
 * table demands equal content on both sides, while the second checks only what was requested and
 * ignores the rest.
 */
import { expect, test } from 'vitest'
import { matchesRequestedValues, structuralEqual } from './structuralEqual'

// `{}` inherits `constructor`, whose value is `Object`, so the last row gives false only because
// the comparison asks for own fields.
test.each<[string, unknown, unknown, boolean]>([
  ['a field without a value counts as absent', { a: 1, b: undefined }, { a: 1 }, true],
  ['a missing field equals one without a value', { a: 1 }, { a: 1, b: undefined }, true],
  ['null is a value', { a: null }, {}, false],
  ['an additional field', { a: 1 }, { a: 1, b: 2 }, false],
  ['a field of another name', { a: 1, b: undefined }, { b: 1 }, false],
  ['the order of fields does not matter', { a: [1, { c: 2 }], b: 'x' }, { b: 'x', a: [1, { c: 2 }] }, true],
  ['the order of a list matters', [1, 2], [2, 1], false],
  ['an empty list is no empty record', [], {}, false],
  ['an empty record is no empty list', {}, [], false],
  ['null is no record', null, {}, false],
  ['NaN', Number.NaN, Number.NaN, true],
  ['0 and -0', 0, -0, false],
  ['inherited names are no fields', { constructor: Object }, {}, false],
])('%s', (_, one, other, equal) => {
  // Compares in one direction only, so a rule for both sides needs a mirrored row, like the two
  // for empty lists and records.
  expect(structuralEqual(one, other)).toBe(equal)
})

test.each<[string, unknown, unknown, boolean]>([
  ['other values of the record', { a: 1, b: 2 }, { a: 1 }, true],
  ['a missing value', { a: {} }, { a: { b: false } }, false],
  ['a missing record', {}, { a: { b: 1 } }, false],
  ['a missing value that was removed', {}, { a: null }, true],
  ['a missing record that was requested without values', {}, { a: {} }, true],
  ['other values in a list', { a: [{ b: 1, c: null }] }, { a: [{ b: 1 }] }, true],
  ['another item in a list', { a: [{ b: 1 }, { b: 2 }] }, { a: [{ b: 1 }] }, false],
  ['spaces around a text', { a: 'x' }, { a: ' x ' }, true],
])('requested values: %s', (_, current, requested, matches) => {
  // The order matters: swapped, the first row would request `b: 2` from `{ a: 1 }` and fail.
  expect(matchesRequestedValues(current, requested)).toBe(matches)
})
