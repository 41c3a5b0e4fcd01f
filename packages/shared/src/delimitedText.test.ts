/*
 * Checks the parser at two levels: splitting with a given delimiter, and whole tables for which
 * the delimiter is detected or declared. Most tables are tiny, with commas or semicolons placed
 * where a simple count would choose wrongly.
 */
import { expect, test } from 'vitest'
import { parseDelimitedGrid, parseDelimitedText } from './delimitedText'

// A final line break adds no row, but an empty cell at the end or start of a line is kept. Quotes
// after the start of a cell are ordinary characters, and text after a closing quote still belongs
// to the cell.
test.each([
  [
    'a,b\r\nc,d\n',
    [
      ['a', 'b'],
      ['c', 'd'],
    ],
  ],
  ['"a, ""b""\nc" x,d', [['a, "b"\nc x', 'd']]],
  ['a "b",c', [['a "b"', 'c']]],
  [
    'a,\n,b',
    [
      ['a', ''],
      ['', 'b'],
    ],
  ],
  ['"open, to the\nend', [['open, to the\nend']]],
  ['', []],
])('parses %j', (text, rows) => {
  expect(parseDelimitedText(text, ',')).toEqual(rows)
})

test('cells are separated by semicolons if the numbers contain commas', () => {
  expect(parseDelimitedGrid('day;"high; low"\nmon;1,5')).toEqual({
    headers: ['day', 'high; low'],
    rows: [['mon', '1,5']],
  })
  // Two semicolons outweigh the one comma in the header, and the next line contains semicolons,
  // too.
  expect(parseDelimitedGrid('day;wind, knots;tide\nmon;1,5;low').headers).toEqual([
    'day',
    'wind, knots',
    'tide',
  ])
  expect(parseDelimitedGrid('"wind\n(""knots"")";tide\n1,5;2,5')).toEqual({
    headers: ['wind\n("knots")', 'tide'],
    rows: [['1,5', '2,5']],
  })
})

// In "day;price, with tax, EUR", the commas outnumber the semicolon until those before a space are
// ignored. "day; tide" needs the second count, which includes them. In the last case the semicolon
// wins the first count, but the second line has none, so commas are used.
test.each([
  ['day;price (net,EUR)', ['day', 'price (net,EUR)']],
  ['day;price, with tax, EUR', ['day', 'price, with tax, EUR']],
  ['day,note', ['day', 'note']],
  ['day,tags (a;b)', ['day', 'tags (a;b)']],
  ['day,red;blue', ['day', 'red;blue']],
  ['mon, Ada, oils it; trims it', ['mon', 'Ada', 'oils it; trims it']],
  ['day; tide', ['day', 'tide']],
  ['id, name, red;blue\n1, Ada, 3', ['id', 'name', 'red;blue']],
])("commas and semicolons within a name don't split cells: %s", (line, headers) => {
  expect(parseDelimitedGrid(line).headers).toEqual(headers)
})

test.each([';', ',', '\t', '|', '^'])('a "sep=" line can declare %j as the delimiter', mark => {
  const table = { headers: ['a,b;c', 'day'], rows: [['1', 'mon']] }
  const lines = [`"a,b;c"${mark}day`, `1${mark}mon`]
  // The byte order mark comes before "sep=" and must not hide that line.
  expect(parseDelimitedGrid(`\ufeffsep=${mark}\r\n${lines.join('\r\n')}`)).toEqual(table)
  expect(parseDelimitedGrid('sep=x\n1').headers, 'a name like any other').toEqual(['sep=x'])
})

test('all rows have the same length, blank rows are removed, and a tab in the first line makes tabs the delimiter', () => {
  // The row has three cells, so the header gets an empty third name.
  expect(parseDelimitedGrid('\n day\thigh, low\n\n mon\t1\tx\n')).toEqual({
    headers: ['day', 'high, low', ''],
    rows: [['mon', '1', 'x']],
  })
})

// The leading tab stands for an empty first name. If it were trimmed with the blank lines, the
// names would move one column to the left.
test.each(['\tJan\tFeb\nRain\t5\t7', '\n \n\tJan\tFeb\nRain\t5\t7\n'])(
  'a first column without a name is preserved: %j',
  text => {
    expect(parseDelimitedGrid(text)).toEqual({ headers: ['', 'Jan', 'Feb'], rows: [['Rain', '5', '7']] })
  },
)
