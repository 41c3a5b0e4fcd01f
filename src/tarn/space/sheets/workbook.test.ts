/*
 * Checks the whole path from raw text to displayed cells: most cases build a sheet as JSON, parse
 * it, and compare the resulting header and row texts, while a few call the evaluator and number
 * formatter directly. The first row of a parsed sheet becomes its headers, so formulas in row 1
 * are read from headers and lower ones from rows. A recurring rule is that a total shows its own
 * formula when an amount it needs can't be read, but skips blanks and plain text. The remaining
 * cases cover format detection and limits on time and size.
 */
import { cpuTime } from 'kiva/testing/cpuTime'
import { describe, expect, test } from 'vitest'
import { createSheetEvaluator, formatEvaluatedNumber } from './sheetFormulas'
import { parseSheetFromContent, parseWorkbookFromContent } from './workbook'

/**
 * Returns a sheet document as the desktop stores it. Keys are cell names, and values that start with "=" are formulas.
 */
function sheetJson(cells: Record<string, unknown>) {
  return JSON.stringify({
    sheets: [
      {
        name: 'Tides',
        cells: Object.entries(cells).map(([name, value]) => {
          // Only a single capital letter is matched, so the helper reaches columns A to Z. B3, for
          // example, becomes r 2 and c 1.
          const [, letter = '', row] = /^([A-Z])(\d+)$/.exec(name) ?? []
          const isFormula = typeof value === 'string' && value.startsWith('=')
          const position = { r: Number(row) - 1, c: letter.charCodeAt(0) - 65 }
          // A formula is stored with a null v because a stored value takes precedence, and the
          // formula would then never be evaluated.
          return isFormula ? { ...position, v: null, f: value } : { ...position, v: value }
        }),
      },
    ],
  })
}

// A formula that can't be computed is shown as it is.
const UNSUPPORTED_FORMULAS = [
  '=A1+B1',
  '=D1+1',
  '=1/0',
  '=A0',
  '=A501',
  '=BI1',
  '=1e3',
  '=2^2',
  '=SUM()',
  '=COUNT(F1:F3)',
]
// These fail as syntax or as names. The word constructor is a property that plain objects inherit,
// so a function lookup mustn't find it there, and 9,000 nested parentheses must end in the formula
// text instead of an exception.
UNSUPPORTED_FORMULAS.push(
  '=LOG(A1)',
  '=constructor(A1)',
  '=SUM(A1',
  '=A1 A2',
  `=${'('.repeat(9000)}1${')'.repeat(9000)}`,
)

describe('formulas', () => {
  // C1 and D1 probe text that resembles numbers. The comma in C1 is read as a separator, so C1
  // counts as 35 and SUM(A1:D1) is 4 + 35 = 39, with B1 and D1 left out.
  const cells = { A1: 4, B1: 'abc', C1: '3,5', D1: '+12', A2: 6, A3: null }
  test.each([
    ['=A1+A2*2', '16'],
    ['=(A1+A2)*2', '20'],
    ['=-2*3--1', '-5'],
    ['=0.1+0.2', '0.3'],
    ['=-1/3', '-0.333333333'],
    ['=C1*2', '70'],
    ['=SUM(A1:D1)', '39'],
    ['= sum( a1 : a2 , 1 ) ', '11'],
    ['=AVG($A$1,A2)', '5'],
    ['=MAX(A1,SUM(A1,A2),B1)-MIN(A1:A2)', '6'],
    ['=COUNT(1,,2)', '2'],
    ...UNSUPPORTED_FORMULAS.map((formula): [string, string] => [formula, formula]),
  ])('%.40s shows %.40s', (formula, expectedText) => {
    // The formula sits in E5, which makes it index 4 of the last row. A1 to A3 stay free for the
    // operands.
    const { rows } = parseSheetFromContent(sheetJson({ ...cells, A5: 'x', E5: formula }))
    expect(rows.at(-1)?.[4]).toBe(expectedText)
  })

  test('a total over its own column leaves itself out, and cells that depend on each other show their formulas', () => {
    const total = parseSheetFromContent(sheetJson({ A1: 1, A2: 2, A3: '=SUM(A1:A3)' }))
    expect(total.rows.at(-1)).toEqual(['3'])
    const circle = parseSheetFromContent(sheetJson({ A1: '=B1+1', B1: '=A1+1', C1: '=A1' }))
    // No cell in or behind the circle gets a number, so C1 shows its formula too, although it
    // isn't part of the circle itself.
    expect(circle.headers).toEqual(['=B1+1', '=A1+1', '=A1'])
  })

  // An unsupported formula also spoils the formulas that read it: A3 only doubles A2, yet E1 can't
  // be computed because A2 uses IF.
  test('a total over unsupported formulas shows its own formula, never a number that is too small', () => {
    const C1 = '=SUM(A1:A4)'
    const D1 = '=SUM(A1,ROUND(A1,0))'
    const E1 = '=MAX(A1,A3)'
    // Rows that aren't filled in yet add nothing.
    const F1 = '=SUM(A1,A4,B1)'
    // A5 is only partly filled in. It would count as A1, so it can't be left out of a total.
    const G1 = '=SUM(A1,A5)'
    const H1 = '=SUM(A1,A6)'
    const { headers } = parseSheetFromContent(
      sheetJson({
        A1: 100,
        A2: '=IF(A1>9,50,0)',
        A3: '=A2*2',
        A4: '=B3*B4',
        A5: '=A1-B5',
        A6: '=A1+SUM(B5:B6)',
        B1: 'Rope',
        C1,
        D1,
        E1,
        F1,
        G1,
        H1,
      }),
    )
    expect(headers.slice(2)).toEqual([C1, D1, E1, '100', G1, H1])
  })

  // The last column is D1, which adds A1 to the formula in C1. For $1,200, C1 is 100 + 1200 = 1300
  // and D1 is 1400. A result of 100 means that C1 added nothing, and the formula text means that
  // C1 couldn't be left out without falsifying the total.
  test.each([
    ['10%', '=A1*B1', '=SUM(C1,A1)'],
    ['$1,200', '=A1+B1', '1400'],
    ['12,50 €', '=A1+B1', '=SUM(C1,A1)'],
    [true, '=A1*B1', '=SUM(C1,A1)'],
    [' ', '=A1*B1', '100'],
    ['n/a', '=A1*B1', '100'],
    ['-', '=A1/B1', '100'],
    [0, '=B1*E1', '100'],
    // A function leaves out text, so its result is complete.
    ['Week 1', '=SUM(B1)', '100'],
    ['Week 1', '=$B$1', '100'],
  ])('a total over a formula that reads %j with %s shows %s', (B1, C1, expectedText) => {
    const { headers } = parseSheetFromContent(sheetJson({ A1: 100, B1, C1, D1: '=SUM(C1,A1)' }))
    expect(headers[3]).toBe(expectedText)
  })

  // Each amount is added to 500, so -$1,200.50 gives -700.5. Text that isn't an amount leaves 500,
  // while an amount in an ambiguous or unsupported notation makes the total show its formula.
  test.each([
    ['$1,200', '1700'],
    ['-$1,200.50', '-700.5'],
    ['$-1200', '-700'],
    ['- $1,200', '-700'],
    ['1200 €', '1700'],
    ['₹1,20,000', '120500'],
    ['$0.0035', '500.0035'],
    ['$', '500'],
    ['Week 1', '500'],
    ['2024 ($)', '500'],
    ['$50-100', '500'],
    // A total without these amounts would be wrong.
    ['12,50 €', '=SUM(A1:B1)'],
    ['1.200 €', '=SUM(A1:B1)'],
    ['10€50', '=SUM(A1:B1)'],
    ['1 200,50 €', '=SUM(A1:B1)'],
    ['($1,200)', '=SUM(A1:B1)'],
    ['$(1,200)', '=SUM(A1:B1)'],
    ['-$3k', '=SUM(A1:B1)'],
    ['1.5 M€', '=SUM(A1:B1)'],
  ])('the total of %s and 500 is %s', (A1, total) => {
    expect(parseSheetFromContent(sheetJson({ A1, B1: 500, C1: '=SUM(A1:B1)' })).headers[2]).toBe(total)
  })

  // A1 is evaluated first and leaves itself out, which gives 2. C1 reads the same range afterwards
  // and needs 2 + 2 = 4, so a sum remembered while A1 was still pending must not be reused. C2
  // then adds 2 + 2 + 5 + 1 = 10.
  test('a total includes cells that had no value yet when another total read the same range', () => {
    const { headers, rows } = parseSheetFromContent(
      sheetJson({
        A1: '=SUM(A1:B1)',
        B1: 2,
        C1: '=SUM(A1:B1)',
        A2: 5,
        B2: 1,
        C2: '=SUM(A1:B2)',
        D2: '=MIN(A1:B1)',
      }),
    )
    expect([headers, ...rows]).toEqual([
      ['2', '2', '4', ''],
      ['5', '1', '10', '2'],
    ])
  })

  test('evaluates a chain through every cell of the grid, and finishes quickly if every cell is a total of the full grid', () => {
    // Turns a running index into a cell name, row by row with 60 columns each. Index 59 is column
    // 59, which gives B plus H, so BH1, and index 60 is A2.
    const name = (at: number) => {
      const column = at % 60
      const letters =
        column < 26
          ? String.fromCharCode(65 + column)
          : `${column < 52 ? 'A' : 'B'}${String.fromCharCode(65 + ((column - 26) % 26))}`
      return letters + (Math.floor(at / 60) + 1)
    }
    // Each cell adds 1 to the next one and the last holds 1, so the first cell depends on 29,999
    // others and must equal 30,000. Evaluation has to survive that depth.
    const chain = Array.from({ length: 30_000 }, (_, at) => ({
      r: Math.floor(at / 60),
      c: at % 60,
      ...(at === 29_999 ? { v: 1 } : { f: `=${name(at + 1)}+1` }),
    }))
    expect(createSheetEvaluator(chain)(0, 0)).toBe(30_000)
    // Adding up the range anew for each of the 30,000 totals would take 900 million cell reads, so
    // the time limit holds only if work is shared between them.
    const totals = Array.from({ length: 30_000 }, (_, at) => ({
      r: Math.floor(at / 60),
      c: at % 60,
      f: '=SUM(A1:BH500)',
    }))
    const evaluateAll = () => {
      // The evaluator is created inside the measured function so that its setup counts and no
      // earlier results are reused.
      const evaluate = createSheetEvaluator(totals)
      for (const { r, c } of totals) evaluate(r, c)
    }
    expect(cpuTime(evaluateAll)).toBeLessThan(5000)
  })

  test('shows numbers without the rounding errors of binary fractions', () => {
    expect([1e300, -0, 1e-10, 12345678.9, Number.NaN].map(formatEvaluatedNumber)).toEqual([
      '1e+300',
      '0',
      '0',
      '12345678.9',
      '',
    ])
  })
})

describe('parsing any text as a workbook', () => {
  // Each entry holds a title, the text and the expected sheets. In the sheet document, the stored
  // 12 wins over its formula, positions outside the grid are dropped, the last of two cells at one
  // position wins, and the unnamed sheet is number 2 because the entry that isn't an object is
  // removed before counting.
  test.each<[string, string, unknown[]]>([
    ['blank text', ' \n ', []],
    ['a line with only commas', ',,,', []],
    ['a document without sheets', '{"sheets":[]}', []],
    [
      'a sheet document with cells outside the grid and sheets without names',
      JSON.stringify({
        sheets: [
          {
            id: 's',
            name: ' Tides ',
            cells: [
              { r: 0, c: 1, v: 12, f: '=A1*2' },
              { r: 600, c: 0, v: 'far' },
              { r: 0, c: 'x', v: 'odd' },
            ],
          },
          'odd',
          {
            cells: [
              { r: 3, c: 0, v: 'low' },
              { r: 3, c: 0, v: 'later' },
            ],
          },
        ],
      }),
      [
        { id: 's', name: 'Tides', headers: ['', '12'], rows: [] },
        { id: 'sheet-2', name: 'Sheet 2', headers: ['later'], rows: [] },
      ],
    ],
    [
      'JSON rows with headers',
      '{"columns":["a","b"],"rows":[[1],[true,{"x":1},3],"odd"]}',
      [
        {
          name: 'Sheet1',
          headers: ['a', 'b'],
          rows: [
            ['1', ''],
            ['true', '{"x":1}', '3'],
          ],
        },
      ],
    ],
    [
      'a JSON list of records with any words as keys',
      '[{"b":1,"constructor":"x"},{"a":null}]',
      [
        {
          name: 'Sheet1',
          headers: ['b', 'constructor', 'a'],
          rows: [
            ['1', 'x', ''],
            ['', '', ''],
          ],
        },
      ],
    ],
    [
      'any other JSON list, read as comma-separated text',
      '[1, 2, 3]',
      [{ name: 'Sheet1', headers: ['[1', '2', '3]'], rows: [] }],
    ],
    [
      'Markdown tables under headings, one of them with column letters and row numbers',
      '## Tides\n\n|  | A | B |\n|--|--|--|\n| 1 | time | a\\|b |\n| 2 | 6:00 | 3 |\n\n## Later\n（空）\n## Prose\nno table',
      [
        { name: 'Tides', headers: ['time', 'a|b'], rows: [['6:00', '3']] },
        { name: 'Later', headers: [], rows: [] },
      ],
    ],
    [
      'tab-separated text',
      'a\tb,c\n"1\n2"\t 3',
      [{ name: 'Sheet1', headers: ['a', 'b,c'], rows: [['1\n2', '3']] }],
    ],
  ])('%s', (_, text, sheets) => {
    expect(parseWorkbookFromContent(text)).toEqual({ sheets })
  })
})

// Each text has about 20,000 rows and one row or key set about 20,000 wide. Padding everything to
// a full rectangle would create 400 million cells.
test.each([
  ['one long row', JSON.stringify([Array(20_000).fill(1), ...Array(20_000).fill([1])])],
  ['many column names', JSON.stringify({ columns: Array(20_000).fill('a'), rows: Array(20_000).fill([1]) })],
  ['one long line of comma-separated text', `${'a,'.repeat(20_000)}a${'\nb'.repeat(20_000)}`],
  [
    'a different key in each record',
    JSON.stringify(Array.from({ length: 20_000 }, (_, at) => ({ [`k${at}`]: at }))),
  ],
])('a sheet with %s doesn’t get millions of empty cells', (_, text) => {
  const [sheet] = parseWorkbookFromContent(text).sheets
  const cells = sheet?.rows.reduce((sum, row) => sum + row.length, 0)
  expect(sheet?.rows.length).toBeGreaterThanOrEqual(19_999)
  expect(cells).toBeLessThan(1_100_000)
  // The last row must keep its content despite the limit. In the records case, its key has no
  // column of its own and appears as text with its value.
  expect(sheet?.rows.at(-1)?.join('')).toMatch(/^(?:1|b|k19999: 19999)$/)
})
