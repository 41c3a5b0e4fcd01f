import { expect, test } from 'vitest'
import { countMonospaceColumns, countWrappedLines } from './countMonospaceColumns'

test.each([
  ['const dusk = 38', 15],
  ['\t\treturn nil', 26],
  ['if\tx', 9],
  ['// 灯塔 😀', 10],
])('%j is as wide as %i characters', (text, columns) => expect(countMonospaceColumns(text)).toBe(columns))

test.each([
  ['', 1],
  ['the lamp', 1],
  ['the lamp turns', 2],
  // Trailing spaces don't wrap, and a word that is longer than a line is broken.
  ['the lamps      ', 1],
  ['a keeperwatchman', 3],
  ['x keeper-watchman', 2],
  ['\t\treturn', 2],
  ['灯塔的灯在闪', 1],
  ['灯塔的灯在闪烁', 2],
])('%j takes %i lines of ten characters', (text, lines) => expect(countWrappedLines(text, 10)).toBe(lines))
