/*
 * Checks mixed texts: "灯 😀" is 2 + 1 + 2 = 5 wide.
 */
import { expect, test } from 'vitest'
import { columnsOf } from './columns'

test.each([
  ['', 0],
  ['“Lamp” → 38 — é', 15],
  ['灯塔，등대。', 12],
  ['灯 😀', 5],
])('%j is %i columns wide', (text, columns) => expect(columnsOf(text)).toBe(columns))
