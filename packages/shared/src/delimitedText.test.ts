import { expect, test } from 'vitest'
import { parseDelimitedGrid, parseDelimitedText } from './delimitedText'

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
])('%j', (text, rows) => {
  expect(parseDelimitedText(text, ',')).toEqual(rows)
})

test('semicolons stand between cells whose numbers have commas', () => {
  expect(parseDelimitedGrid('day;"high; low"\nmon;1,5')).toEqual({
    headers: ['day', 'high; low'],
    rows: [['mon', '1,5']],
  })
  expect(parseDelimitedGrid('day;wind, knots;tide\nmon;1,5;low').headers).toEqual([
    'day',
    'wind, knots',
    'tide',
  ])
})

test.each([
  ['day;price (net,EUR)', ['day', 'price (net,EUR)']],
  ['day;price, with tax, EUR', ['day', 'price, with tax, EUR']],
  ['day,note', ['day', 'note']],
  ['day,tags (a;b)', ['day', 'tags (a;b)']],
  ['day,red;blue', ['day', 'red;blue']],
  ['mon, Ada, oils it; trims it', ['mon', 'Ada', 'oils it; trims it']],
  ['day; tide', ['day', 'tide']],
  ['id, name, red;blue\n1, Ada, 3', ['id', 'name', 'red;blue']],
])('a mark within a name parts no cells: %s', (line, headers) => {
  expect(parseDelimitedGrid(line).headers).toEqual(headers)
})

test.each([';', ',', '\t', '|', '^'])('a first line may say that %j stands between the cells', mark => {
  const table = { headers: ['a,b;c', 'day'], rows: [['1', 'mon']] }
  const lines = [`"a,b;c"${mark}day`, `1${mark}mon`]
  expect(parseDelimitedGrid(`\ufeffsep=${mark}\r\n${lines.join('\r\n')}`)).toEqual(table)
  expect(parseDelimitedGrid('sep=x\n1').headers, 'a name like any other').toEqual(['sep=x'])
})

test('a table has one width, no blank rows, and tabs when its first line has one', () => {
  expect(parseDelimitedGrid('\n day\thigh, low\n\n mon\t1\tx\n')).toEqual({
    headers: ['day', 'high, low', ''],
    rows: [['mon', '1', 'x']],
  })
})

test.each(['\tJan\tFeb\nRain\t5\t7', '\n \n\tJan\tFeb\nRain\t5\t7\n'])(
  'a first column without a name keeps its place: %j',
  text => {
    expect(parseDelimitedGrid(text)).toEqual({ headers: ['', 'Jan', 'Feb'], rows: [['Rain', '5', '7']] })
  },
)
