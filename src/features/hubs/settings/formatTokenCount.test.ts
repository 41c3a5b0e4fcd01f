/*
 * Checks the rounding edge: 999_949 still gives 999.9k, while 999_950 already moves on to 1.0M.
 */
import { expect, test } from 'vitest'
import { formatTokenCount } from './formatTokenCount'

test('shortens token counts from one thousand on', () => {
  expect([0, 999, 1000, 1500, 999_949, 999_950, 1_000_000].map(formatTokenCount)).toEqual([
    '0',
    '999',
    '1.0k',
    '1.5k',
    '999.9k',
    '1.0M',
    '1.0M',
  ])
})
