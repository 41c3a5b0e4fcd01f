/*
 * Checks treemaps on the whole way from text to SVG. `modelOf` and `svgOf` put the `treemap` line
 * in front of the lines of a case, then the parsed tree is compared as a short string, the cells
 * as lists of coordinates, and the drawing by searching its SVG. Random texts and layouts come
 * from seeds, so a failure can be repeated from the seed or text in its message. The number
 * formats are tested directly, without a diagram.
 */
import { describe, expect, it } from 'vitest'
import { parse } from '../../index.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { squarifyTreemap } from './squarifyTreemap.ts'
import type { TreemapModel, TreemapNode } from './treemapModel.ts'
import { valueFormatter } from './valueFormatter.ts'

/**
 * The cast isn't checked at run time. A wrong model only shows in the comparisons that follow.
 */
const modelOf = (lines: string) => parse(`treemap\n${lines}`) as unknown as TreemapModel
/**
 * A node with a list of children is written with parentheses, even if the list is empty, so `d()`
 * is an empty section and `d=NaN` a leaf without a valid number.
 */
const describeNodes = (nodes: readonly TreemapNode[]): string =>
  nodes
    .map(({ name, value, children }) => name + (children ? `(${describeNodes(children)})` : `=${value}`))
    .join(' ')

// Indentation is compared, not counted in steps: "d", indented by 2 after leaves indented by 4,
// still belongs to "a" at 0. A leaf can't be a parent, so a row indented further than a leaf
// becomes its sibling.
it.each([
  ['"a"\n    "b": 1\n    "c": 2\n  "d"\n"e"', 'a(b=1 c=2 d()) e()'],
  ['"a"\n  "b": 1\n    "c": 2', 'a(b=1 c=2)'],
  ['"a": 1,234.5\n\'b\' , 1_000\n"c" :.\n"d":.5', 'a=1234.5 b=1000 c=NaN d=0.5'],
  ['"a"   \n  "b": 1 \t\n  "c": 2  %% note\n   \n  "d": 3 ', 'a(b=1 c=2 d=3)'],
  ['"a"    \n"b": 1', 'a() b=1'],
  // The value of a section may be the total of its contents.
  ['"a": 100\n  "b": 60\n    "c": 45.3\n    "d": 15\n  "e": 40\n"f": 9', 'a(b(c=45.3 d=15) e=40) f=9'],
  ['"a": 100\n  "b": 60\n  "c"\n    "d": 50', 'a=100 b=60 c(d=50)'],
  ['"a": 100\n  "b"\n  "c"', 'a=100 b() c()'],
])('parses %j as %j', (lines, expected) => {
  // With 45.3 and 15 below it, "b": 60 is a total, because 60.3 differs from it by less than 2%.
  // In the next case 60 + 50 = 110 is too far from 100, so "a" stays a leaf and the rows below it
  // become roots.
  expect(describeNodes(modelOf(lines).roots)).toBe(expected)
})

it('supports classes that are defined anywhere in the text', () => {
  // `big` is used before its second definition, and `none` has no styles. `\\,` reaches the parser
  // as `\,`, an escaped comma that doesn't end the style.
  const { roots, classes } = modelOf(
    'classDef big fill:#f96,stroke:#333;\n"a":::big\n  "b": 1:::other\nclassDef big font-family:a\\,b\nclassDef none\n"c": 2',
  )
  const styles = ['fill:#f96', 'stroke:#333', 'font-family:a,b']
  // The second definition adds to the first instead of replacing it.
  expect(classes.get('big')).toEqual(styles)
  expect(roots[0]).toMatchObject({ classSelector: 'big', cssCompiledStyles: styles })
  // `other` has no definition, so the node keeps the selector but gets no styles.
  expect(roots[0]!.children).toEqual([{ name: 'b', value: 1, classSelector: 'other' }])
  expect(describeNodes(roots)).toBe('a(b=1) c=2')
})

it.each([
  ['a: 1', 'Expecting a node, a class definition, or a title but found `a`.'],
  ['"a": b', "Expecting token of type 'NUMBER2' but found `b`."],
  ['"a": 1 :::b', "Expecting token of type 'STRING2' but found `:::`."],
  ['"a":::1', "Expecting token of type 'ID2' but found `1`."],
  ['"a" {', 'Unrecognized text.'],
])('rejects %j', (lines, message) => {
  // If the text were accepted, there would be no message, and the test would fail as well.
  expect(errorOf(`treemap\n${lines}`)?.message).toContain(message)
})

// 0.1 + 0.2 is slightly more than 0.3, which disappears when rounding to 12 digits. "s" has no
// rule of its own, so ".3s" only rounds to 3 digits: 1230. "xyz" can't be read and is treated like
// ",".
it.each([
  [',', 1234567, '1,234,567'],
  [',', -1234.5, '-1,234.5'],
  [',', 0.1 + 0.2, '0.3'],
  [',', 1e21, '1e+21'],
  [',.2f', 1234.5, '1,234.50'],
  ['.1%', 0.25, '25.0%'],
  ['.1~%', 0.25, '25%'],
  ['~f', 1.5, '1.5'],
  ['.0~f', 100, '100'],
  ['$0,0', 1234.5, '$1,234.5'],
  ['+d', 2.5, '+3'],
  ['.2e', 12345, '1.23e+4'],
  ['.3s', 1234.5, '1230'],
  ['xyz', 1234.5, '1,234.5'],
])('the format %j writes %d as %s', (pattern, value, text) => {
  expect(valueFormatter(pattern)(value)).toBe(text)
})

describe('the cells of a treemap', () => {
  const cells = (lines: string) =>
    squarifyTreemap(modelOf(lines).roots, 640, 400, { gap: 4, side: 6 }).map(({ x, y, w, h }) => [x, y, w, h])

  it('are proportional to their values', () => {
    // Each width is a share of 640 plus one gap, and the gap is then taken off again: 644 × 3/4 −
    // 4 = 479 and 644 × 1/4 − 4 = 157.
    expect(cells('"a": 3\n"b": 1')).toEqual([
      [0, 0, 479, 400],
      [483, 0, 157, 400],
    ])
    // The values add up to 24. Inside the sides of 6 and below the top 28, a space of 628 × 366 is
    // left. The two sixes are half of the total, so their column is (628 + 4) / 2 − 4 = 312 wide.
    const values = [6, 6, 4, 3, 2, 2, 1].map((value, at) => `  "${at}": ${value}`)
    expect(cells(`"all"\n${values.join('\n')}`)).toEqual([
      [0, 0, 640, 400],
      [6, 28, 312, 181],
      [6, 213, 312, 181],
      [322, 28, 177, 212],
      [503, 28, 131, 212],
      [322, 244, 122, 150],
      [448, 244, 123, 150],
      [575, 244, 59, 150],
    ])
    // Neither a total of 0, an empty section nor an invalid number gets a cell.
    expect(cells('"a"\n  "b": 0\n"c"\n"d": .')).toEqual([])
  })

  it("stay inside their sections and don't overlap", () => {
    for (const seed of seeds(15)) {
      const random = randomFrom(seed)
      // Indents of 0 to 3 nest the rows at random. The exponent is random, so values from 1 to
      // about a million occur, and very thin cells with them.
      const lines = Array.from({ length: 60 }, (_, at) => {
        const indent = ' '.repeat(Math.floor(random() * 4))
        return random() < 0.3
          ? `${indent}"s${at}"`
          : `${indent}"l${at}": ${(10 ** (random() * 6)).toFixed(2)}`
      })
      const allCells = squarifyTreemap(modelOf(lines.join('\n')).roots, 640, 400, { gap: 2, side: 3 })
      for (const cell of allCells) {
        // Cells at the top have no parent and are held against the whole area. There is no
        // tolerance, so rounding mustn't push a cell over an edge.
        const { x, y, w, h } = cell.parent ?? { x: 0, y: 0, w: 640, h: 400 }
        const isInside = cell.x >= x && cell.y >= y && cell.x + cell.w <= x + w && cell.y + cell.h <= y + h
        expect(isInside, `seed ${seed}: ${cell.node.name}`).toBe(true)
        for (const other of allCells) {
          // Comparing siblings is enough: cells of different sections are kept apart by the
          // sections around them.
          if (other.parent !== cell.parent || other === cell) continue
          // Cells overlap only if they share a positive length in both directions. Touching edges
          // are allowed.
          const overlaps =
            Math.min(cell.x + cell.w, other.x + other.w) - Math.max(cell.x, other.x) > 0 &&
            Math.min(cell.y + cell.h, other.y + other.h) - Math.max(cell.y, other.y) > 0
          expect(overlaps, `seed ${seed}: ${cell.node.name} ${other.node.name}`).toBe(false)
        }
      }
    }
  })
})

describe('the drawing of a treemap', () => {
  const svgOf = (lines: string, treemap = {}) =>
    renderDiagram(`treemap\n${lines}`, { config: { treemap } }).svg

  it('has the default size, unless the maximum width is smaller', () => {
    expect(renderDiagram('treemap')).toMatchObject({ width: 656, height: 416 })
    expect(renderDiagram('treemap', { maxWidth: 300 }).width).toBe(300)
    // The maximum width isn't kept at any price: 100 still gives a width of 216.
    expect(renderDiagram('treemap', { maxWidth: 100 }).width).toBe(216)
  })

  it('contains the names of cells, and their values if there is space', () => {
    const svg = svgOf('"R&D"\n  "one": 1234\n  "two": 0.1', { valueFormat: ',.1f' })
    // The section shows the sum of its leaves, 1234 + 0.1. The cell of "two" is too small for its
    // name, which moves to a tooltip.
    expect(svg).toMatch(/>R&amp;D<\/text><text class="kiva-value"[^>]*>1,234.1</)
    expect(svg).toMatch(/>one<\/text><text class="kiva-value"[^>]*>1,234.0</)
    expect(svg).toContain('<title>two</title>')
    expect(svgOf('"a": 1', { showValues: false })).not.toContain('kiva-value')
  })

  it.each([
    ['Applications and their support files', 'Applications and their'],
    ['培训与团队建设以及长期发展的各种计划项目安排', '培训'],
  ])('wraps %j instead of reducing the font size', (name, begins) => {
    const { svg } = renderDiagram(`treemap\n"Photos" : 310\n"${name}" : 120\n"Docker" : 95\n"Rest" : 97`)
    // A size of 16 shows that the name wasn't reduced, and the `tspan` that it was split into
    // lines. The second name has no spaces, so it must be split between characters.
    expect(svg).toMatch(new RegExp(`font-size="16"[^>]*><tspan[^>]*>${begins}`))
  })

  it('shows the names of sections without a header in the tooltips of their cells', () => {
    const svg = svgOf('"big": 10000\n"thin"\n  "inner"\n    "leaf": 1')
    // Next to 10000 the section is too thin for headers, so the path is written from the outside
    // in.
    expect(svg).toContain('<title>thin › inner › leaf</title>')
  })

  it('has readable text on every color', () => {
    const svg = svgOf(
      '"a":::dark\n  "b": 1\n  "c": 1:::light\nclassDef dark fill:#102040\nclassDef light fill:#ffffcc',
    )
    // Finds the text color by the name in its variable, `dark` or `light`.
    const inkOf = (text: string) =>
      new RegExp(` fill="var\\(--kiva-fg-on-(\\w+),[^>]*>${text}<`).exec(svg)?.[1]
    // "b" has no class. It takes the color of "a", and its text has to suit that.
    expect(['a', 'b', 'c'].map(inkOf)).toEqual(['dark', 'dark', 'light'])
    const within = svgOf('"a":::light\n  "b"\n    "c": 1\nclassDef light fill:#ffffcc')
    expect(within).toMatch(/ fill="var\(--kiva-fg-on-light,[^>]*>b</)
    const tinted = renderDiagram('treemap\n"a"\n  "b": 1', {
      config: { themeVariables: { cScale0: '#102040' } },
    }).svg
    // Nothing may stand between the font weight and the name, so the header has no `fill` of its
    // own, although the theme color is dark.
    expect(tinted).toMatch(/font-weight="var\(--_hw\)">a</)
  })

  it('keeps a font size that is set by a class', () => {
    const big = '"a": 1:::big\n"b": 3\nclassDef big font-size:20px'
    expect(svgOf(big)).toMatch(/font-size="20"[^>]*>a</)
    // Next to 3000 the cell is too small for size 20. The name is left out rather than written
    // smaller.
    expect(svgOf(`${big}\n"c": 3000`)).not.toMatch(/>a<\/text>/)
  })

  it('is faultless for any text that can be parsed', () => {
    const pieces = [
      '"a"\n',
      '  "b": 2\n',
      ' "c": 9999999999999999999999\n',
      '    "d": .0001:::kk\n',
      '\t',
      ' ',
      '\n',
    ]
    const more = [
      '"e"',
      ': ',
      '5',
      ':::',
      'kk',
      'classDef kk fill:red,rx:2\n',
      'title t\n',
      `"h": ${'9'.repeat(308)}\n`,
    ]
    // The first pieces are listed twice to make them more frequent. Two values of 308 nines add up
    // to more than the largest floating-point number, so infinite sums are tried too. Texts that
    // can't be parsed are skipped.
    for (const seed of seeds(300)) {
      const text = randomText(seed, 'treemap\n', [...pieces, ...pieces, ...more])
      if (!errorOf(text)) expect(svgFaults(renderDiagram(text).svg), text).toEqual([])
    }
    // Compared to the largest value, the space for the others is too small for a floating-point number.
    const unequal = [`1${'0'.repeat(30)}`, 3, 3].map(value => `"s"\n  "a": ${value}`).join('\n')
    expect(svgFaults(svgOf(unequal))).toEqual([])
  })
})

it('parsing many spaces takes time proportional to their number', () => {
  const time = (count: number) => cpuTime(() => errorOf(`treemap\n"a"${' '.repeat(count)}\n"b": 1`))
  // The first run is not judged. It lets the code run once before the measured call.
  time(1000)
  // A search that starts again at each space would need about 20,000² / 2 = 200 million steps.
  expect(time(20_000)).toBeLessThan(300)
})
