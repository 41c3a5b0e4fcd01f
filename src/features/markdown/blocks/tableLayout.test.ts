/*
 * Checks how cells are classified by their text, and how column widths follow from those kinds,
 * the estimated text width and the available space. The cases build fresh rows from plain strings,
 * so the caches keyed by row arrays can't carry a layout from one case to the next. The expected
 * pixels depend on `COLUMN_WIDTHS` and `space.lg`, so changing either can break them.
 */
import { expect, test } from 'vitest'
import {
  cachedTableLayout,
  classifyTableCell,
  computeTableColumnWidths,
  estimateTextWidthPx,
  type MarkdownTableRows,
} from './tableLayout'

test.each([
  ...[
    '12',
    '$1,200',
    '~3.5 ms',
    '10–20%',
    '1.2 GB/s',
    '(42)',
    '+5% (est.)',
    '≥ 99.9%',
    '3×',
    '1,234.5 kg',
    '12 apples',
  ],
])('%s is numeric', text => expect(classifyTableCell(text)).toBe('numeric'))

// The date isn't numeric because the pattern allows one range dash, not two. Four words make a
// text even at 18 characters, and 25 letters are one over the limit for a short cell.
test.each([
  ['V2.1', 'short'],
  ['Q3 2024', 'short'],
  ['2024-01-01', 'short'],
  ['—', 'empty'],
  ['N/A', 'empty'],
  [' \n', 'empty'],
  ['one two three four', 'text'],
  ['a'.repeat(25), 'text'],
])('the cell %j is classified as %s', (text, kind) => expect(classifyTableCell(text)).toBe(kind))

const table = (...rows: string[][]): MarkdownTableRows =>
  rows.map(row => row.map(text => [{ type: 'text', text }]))
const longText = 'some long description of the key that goes on'

test.each([
  [
    'numbers and names keep their natural width',
    table(['Name', 'Value'], ['alpha', '12'], ['beta', 'N/A']),
    358,
    [76, 64],
  ],
  [
    'columns keep their natural widths if the available width is unknown',
    table(['Key', 'Description'], ['a', longText]),
    0,
    [76, 280],
  ],
  ['text columns take the remaining width', table(['Key', 'Description'], ['a', longText]), 600, [76, 524]],
  [
    'a table that is slightly too wide shrinks to fit',
    table(['abcdefg', longText, 'abcdefg'], ['a', longText, 'b']),
    300,
    [70, 160, 70],
  ],
  [
    "a table that can't shrink enough keeps its natural widths",
    table([longText, longText, longText]),
    250,
    [280, 280, 280],
  ],
  [
    'a table with four columns scrolls instead of shrinking',
    table(['a', 'b', 'c', longText]),
    300,
    [76, 76, 76, 280],
  ],
])('%s', (_name, rows, available, widths) => {
  // In the shrinking case, the natural widths 80, 280 and 80 exceed 300 by 140. The slacks 16, 192
  // and 16 share that as cuts of 10, 120 and 10.
  expect(computeTableColumnWidths(rows, available).widths).toEqual(widths)
})

test("columns grow with the user's font size, up to the available width", () => {
  const rows = table(['Name', 'Value'], ['alpha', '12'])
  expect(cachedTableLayout(rows, 358, 1.25).widths).toEqual([95, 80])
  const texts = table(['Key', 'Description'], ['a', longText])
  // The layout is computed for 300 / 1.25 = 240, which gives 70 and 170. Scaling back gives 87.5
  // and 212.5, rounded down so that the sum stays within 300.
  expect(cachedTableLayout(texts, 300, 1.25).widths).toEqual([87, 212])
})

test('wide characters, such as Chinese, count as wider', () => {
  expect(['', 'abc', '中文'].map(estimateTextWidthPx)).toEqual([24, 48, 52])
})
