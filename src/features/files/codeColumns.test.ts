/*
 * Checks widths in columns: in `if\tx`, the tab goes from column 2 to 8, so `x` makes 9.
 */
import { expect, test } from 'vitest'
import { codeColumns } from './codeColumns'

test.each([
  ['const dusk = 38', 15],
  ['\t\treturn nil', 26],
  ['if\tx', 9],
  ['// 灯塔 😀', 10],
])('%j is as wide as %i characters', (text, columns) => expect(codeColumns(text)).toBe(columns))
