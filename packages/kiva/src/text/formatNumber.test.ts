/*
 * Checks the rounding and the shortening of decimals with pairs of a number and its expected text.
 */
import { expect, it } from 'vitest'
import { formatNumber } from './formatNumber.ts'

it('writes numbers as short as possible', () => {
  // The two values near one billion lie on either side of the limit for table lookups.
  const cases: [number, string][] = [
    [3, '3'],
    [2.5, '2.5'],
    [0.05, '0.05'],
    [0.1 + 0.2, '0.3'],
    [1 / 3, '0.33'],
    [-7.006, '-7.01'],
    [12.345, '12.35'],
    [0.125, '0.13'],
    [-0.125, '-0.12'],
    [-0.004, '0'],
    [999_999_999.99, '999999999.99'],
    [1_000_000_000.5, '1000000000.5'],
    [Number.NaN, 'NaN'],
  ]
  for (const [value, text] of cases) expect(formatNumber(value)).toBe(text)
})
