/*
 * Checks charts from their text to the parsed model, the error message or the finished SVG. The
 * drawing tests search the markup with regular expressions, so they depend on class names, the
 * order of attributes and the order of the groups that `renderXyChart` writes. `textFaults` and
 * `svgFaults` return lists of problems, which are expected to be empty. Only `niceStep` and
 * `niceTicks` are called directly. The tests share helpers, but no state, so their order doesn't
 * matter.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { parse } from '../../index.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { textFaults } from '../../testing/textFaults.ts'
import { niceStep, niceTicks } from './niceTicks.ts'
import type { XyChartModel } from './xyChartModel.ts'

/**
 * Puts each argument on its own line below the keyword. Nothing is drawn, so the text doesn't need
 * a plot.
 */
const modelOf = (...lines: string[]) => parse(['xychart', ...lines].join('\n')) as unknown as XyChartModel
/**
 * `config` is only the `xyChart` section. Tests that need other options call `renderDiagram`
 * themselves.
 */
const svgOf = (lines: string, config = {}) =>
  renderDiagram(`xychart\n${lines}`, { config: { xyChart: config } }).svg

describe('the model of a chart', () => {
  it('contains the orientation', () => {
    // Takes the whole first line, because the orientation has to follow the keyword there.
    const orientation = (text: string) => (parse(`${text}\nbar [1]`) as unknown as XyChartModel).orientation
    expect(orientation('xychart-beta horizontal')).toBe('horizontal')
    // Upper case is accepted as an orientation, but doesn't make the chart horizontal.
    expect(orientation('xychart HORIZONTAL')).toBe('vertical')
    // Has to stay undefined instead of becoming `vertical`, so that the configuration can still
    // decide.
    expect(orientation('xychart')).toBeUndefined()
  })

  // The rows cover quotes, repeated spaces, the wide space U+3000, signs, a number without a digit
  // before its dot, and an arrow that touches its numbers.
  it.each([
    ['x-axis [jan, "feb &", mar]', { type: 'band', title: '', categories: ['jan', 'feb &', 'mar'] }],
    ['x-axis [Q1 2024,  Q2 2024 ]', { type: 'band', title: '', categories: ['Q1 2024', 'Q2 2024'] }],
    ['x-axis [一月,\u3000二月, März]', { type: 'band', title: '', categories: ['一月', '二月', 'März'] }],
    ['x-axis "Day of" 1 --> 12.5', { type: 'linear', title: 'Day of', min: 1, max: 12.5 }],
    ['x-axis Day -3-->+.5', { type: 'linear', title: 'Day', min: -3, max: 0.5 }],
  ])('contains the axis %j', (line, xAxis) => {
    expect(modelOf(line, 'bar [1]').xAxis).toEqual(xAxis)
  })

  it('contains texts with their spaces', () => {
    const { title, accTitle, accDescr, yAxis } = modelOf(
      'title Sales Report - R&D 2024',
      'y-axis "In euros"',
      'accTitle:  Sales ',
      'accDescr {',
      '   By month,',
      '   this year }',
    )
    // `R&D` gets no spaces, because there are none in the text. The description keeps its line
    // break, but loses the indentation.
    expect([title, accTitle, accDescr, yAxis.title]).toEqual([
      'Sales Report - R&D 2024',
      'Sales',
      'By month,\nthis year',
      'In euros',
    ])
  })

  it('contains one value for each category', () => {
    const { plots } = modelOf('x-axis [a, b, c]', 'bar "B" [1, 2, 3, 4]', 'line [5 "low", -.5]')
    // There are three categories, so the fourth value of the bars is dropped and the line has no
    // value for `c`. `pointLabels` has one entry for each value in the text, not for each
    // category.
    expect(plots).toEqual([
      {
        type: 'bar',
        title: 'B',
        data: [
          ['a', 1],
          ['b', 2],
          ['c', 3],
        ],
      },
      {
        type: 'line',
        title: '',
        data: [
          ['a', 5],
          ['b', -0.5],
          ['c', undefined],
        ],
        pointLabels: ['low', ''],
      },
    ])
  })

  it('contains a title, even if the lines above it end with spaces', () => {
    expect(modelOf('x-axis [a, b] ', 'line [1] ', 'title Q1 2024', 'bar [1, 2]').title).toBe('Q1 2024')
  })

  it("doesn't change earlier values if the axis is set later", () => {
    // When the line is read there is no axis yet, so its points are numbered from 1. The axis
    // replaces the numbering afterwards, but not in the stored data.
    const { plots, xAxis } = modelOf('line [5, 6, 7]', 'x-axis 0 --> 10')
    expect(plots[0]!.data.map(([x]) => x)).toEqual(['1', '2', '3'])
    expect(xAxis).toMatchObject({ min: 0, max: 10 })
  })
})

/**
 * Repeats the list in the parser, which isn't exported. Both have to be changed together.
 */
const STATEMENTS =
  "'title', 'X_AXIS', 'Y_AXIS', 'LINE', 'BAR', 'acc_title', 'acc_descr', 'acc_descr_multiline_value'"

// The errors come from three stages: unknown characters such as `@` or the full-width comma fail
// in the lexer, misplaced tokens in the parser, and a chart without plots only when it's drawn. In
// `Q1 [a, b]` the 1 is read as the start of a range, so an arrow is expected. In `1e5` the number
// ends before the `e`.
it.each([
  ['\nhorizontal', `Expecting ${STATEMENTS}, got 'CHART_ORIENTATION'`],
  ['title ""', "Expecting 'STR', 'ALPHA', 'NUM', got 'NEWLINE'"],
  ['title "open', `Expecting ${STATEMENTS}, got 'STR'`],
  ['y-axis [a, b]', "Expecting 'NUMBER_WITH_DECIMAL', got 'SQUARE_BRACES_START'"],
  ['x-axis Q1 [a, b]', "Expecting 'ARROW_DELIMITER', got 'SQUARE_BRACES_START'"],
  ['x-axis [line, bar]', "Expecting 'STR', 'ALPHA', 'NUM', got 'LINE'"],
  ['line []', "Expecting 'NUMBER_WITH_DECIMAL', got 'SQUARE_BRACES_END'"],
  ['line [1e5]', "Expecting 'SQUARE_BRACES_END', got 'ALPHA'"],
  ['line', "Expecting 'STR', 'ALPHA', 'NUM', got 'NEWLINE'"],
  ['title a@b', 'Lexical error on line 2. Unrecognized text.'],
  ['x-axis [一月，二月]', 'Lexical error on line 2. Unrecognized text.'],
  ['title nothing', 'No Plot to render, please provide a plot with some data'],
])('rejects %j', (line, message) => {
  expect(errorOf(`xychart\n${line}`)?.message).toContain(message)
})

// The count is a goal, not a limit: 30 / 8 = 3.75 becomes a step of 5 with 7 ticks, and 0.2 / 8 =
// 0.025 becomes 0.02 with 11 ticks. In the last row, -1.5e6 isn't a multiple of the step, so the
// ticks start at -1e6. The values are compared exactly, so rounding errors such as
// 0.30000000000000004 would fail.
it.each([
  [0, 30, 8, [0, 5, 10, 15, 20, 25, 30]],
  [0.1, 0.3, 8, [0.1, 0.12, 0.14, 0.16, 0.18, 0.2, 0.22, 0.24, 0.26, 0.28, 0.3]],
  [-1.5e6, 2e6, 4, [-1e6, 0, 1e6, 2e6]],
])('finds round ticks from %d to %d, for a count of %i', (low, high, count, ticks) => {
  expect(niceTicks(low, high, niceStep(high - low, count))).toEqual(ticks)
})

describe('the drawing of a chart', () => {
  // Returns the texts in the order of the markup: first the left axis, then the bottom one.
  const labels = (svg: string) => {
    const group = /<g class="kiva-axis-labels"[^>]*>(.*?)<\/g>/.exec(svg)![1]!
    return [...group.matchAll(/>([^<]+)<\/text>/g)].map(([, text]) => text)
  }

  it('has ticks at round values, and bars that start at 0', () => {
    expect(labels(svgOf('bar [10, 20, 30]'))).toEqual(['0', '5', '10', '15', '20', '25', '30', '1', '2', '3'])
    // A line doesn't need 0 in its range. A single 5 results in 2.5 to 7.5, which is extended to
    // whole steps from 2 to 8.
    expect(labels(svgOf('line [5]'))).toEqual(['2', '3', '4', '5', '6', '7', '8', '1'])
  })

  it('uses the range in the text, even if it is reversed', () => {
    const svg = svgOf('x-axis [a]\ny-axis 100 --> 0\nbar [25]')
    // The ticks are still listed in ascending order. Only their positions are reversed, as the
    // larger y of 100 shows below.
    expect(labels(svg).slice(0, 2)).toEqual(['0', '20'])
    const y = (label: string) => Number(new RegExp(`y="([\\d.]+)"[^>]*>${label}</text>`).exec(svg)![1])
    expect(y('100')).toBeGreaterThan(y('0'))
  })

  it('clips lines and bars at the ends of the range', () => {
    const svg = svgOf('x-axis [a, b, c]\ny-axis 0 --> 50\nline [40, 80, 40]\nbar [80, 1, 1]')
    const line = /class="kiva-series kiva-line".*?d="([^"]*)"/.exec(svg)![1]!
    // The first vertical line in the markup is the left axis, so this is the top of the plot.
    const [, top] = /M[\d.]+,([\d.]+)V/.exec(svg)!
    const points = line.split(/(?=[ML])/).map(point => [point[0], point.split(',')[1]])
    // 80 is above the range, so the line leaves the plot and comes back. That results in two
    // separate pieces, which end and start at the top edge.
    expect(points.map(([letter]) => letter)).toEqual(['M', 'L', 'M', 'L'])
    expect([points[1]![1], points[2]![1]]).toEqual([top, top])
    expect(/<rect x="[^"]*" y="([^"]*)"/.exec(svg)![1]).toBe(top)
  })

  it('shows as many categories as fit', () => {
    const names = Array.from({ length: 40 }, (_, at) => `"number-${at}"`).join()
    const categoryLabels = labels(svgOf(`x-axis [${names}]\nline [1, 2]`)).filter(label =>
      label!.startsWith('number'),
    )
    // There isn't space for 40 names, so only every fifth is shown.
    expect(categoryLabels.slice(0, 3)).toEqual(['number-0', 'number-5', 'number-10'])
  })

  it('names every bar, in two rows if one row is too narrow', () => {
    const names = [
      'Login',
      'Conversation list',
      'Conversation view',
      'Settings',
      'Files',
      'History',
      'Terminal',
    ]
    const svg = svgOf(`x-axis [${names.map(name => `"${name}"`).join()}]\nbar [1, 2, 3, 4, 5, 6, 7]`)
    // The names are on the bottom axis, so they are the last labels.
    expect(labels(svg).slice(-7)).toEqual(names)
    expect(textFaults(svg, fallbackMeasurer)).toEqual([])
  })

  it.each([10, 14])('never writes the values of two series over each other with %i categories', count => {
    // An array in a template string becomes a list with commas.
    const bars = `bar [${Array(count).fill(170)}]`
    const svg = renderDiagram(`xychart\nx-axis [${Array(count).fill('a')}]\n${bars}\n${bars}`, {
      config: { xyChart: { showDataLabel: true } },
      measurer: fallbackMeasurer,
    }).svg
    expect(textFaults(svg, fallbackMeasurer)).toEqual([])
    // 20 bars are wide enough for their values, 28 aren't. The values are then left out instead of
    // overlapping.
    expect(svg.includes('>170</text>')).toBe(count === 10)
  })

  it('never crosses out the values of bars with a line', () => {
    const bars = 'x-axis [a, b]\nbar [100, 200]\n'
    const svg = svgOf(`${bars}line [110, 205]`, { showDataLabel: true })
    expect(textFaults(svg, fallbackMeasurer)).toEqual([])
    // With a line, the value is written twice in a row: first the outline in the color of the
    // background, then the text itself.
    expect(svg).toMatch(/fill="none" stroke="var\(--_bg\)"[^>]*><text [^>]*>100<.*<text [^>]*>100</)
    // Without a line there is no outline, so the two matches are the tick at 100 and the value of
    // the bar.
    expect(svgOf(bars, { showDataLabel: true }).match(/>100<\/text>/g)).toHaveLength(2)
  })

  it('has no ticks between two years', () => {
    const svg = svgOf('x-axis "Year" 2020 --> 2023\nbar [1, 2, 3, 4]')
    expect(labels(svg).slice(-4)).toEqual(['2020', '2021', '2022', '2023'])
  })

  // Both cases result in an axis from 1 to 5: without an axis in the text, the longest line
  // determines the numbering.
  it.each(['', 'x-axis 1 --> 5\n'])(
    'places each value at its own number, but draws a line with two values across the chart: %j',
    axis => {
      const svg = svgOf(`${axis}line [3, 4, 3]\nline [1, 2, 3, 4, 5]\nline [2, 2]`)
      const dots = svg.match(/<path [^>]*\/>(?:<circle[^>]*>)+/g)!
      const [short, long, target] = dots.map(line => Array.from(line.matchAll(/cx="([^"]*)"/g), ([, x]) => x))
      // The line with three values ends at the third position instead of being stretched over the
      // chart.
      expect(short).toEqual(long!.slice(0, 3))
      // Two values are the exception: they are placed at both ends, which is useful for a target.
      expect(target).toEqual([long![0], long![4]])
      const ticks = [...svg.matchAll(/<text x="([^"]*)"[^>]*>5<\/text>/g)].map(([, x]) => x)
      // The value axis can contain a 5 too, so one text below the last point is enough.
      expect(ticks).toContain(long![4])
    },
  )

  it('never draws a line through the names of its points', () => {
    const points = '[10 "first beta", 40 "public beta", 90 "launch", 60 "summer", 20 "outage", 95 "v2"]'
    expect(textFaults(svgOf(`x-axis [a, b, c, d, e, f]\nline ${points}`), fallbackMeasurer)).toEqual([])
    const middlesOf = (svg: string) =>
      [...svg.matchAll(/<text x="([\d.]+)"[^>]*>(first|second|third|last)</g)].map(([, x]) => Number(x))
    const lying = svgOf('x-axis [a, b, c]\nline [10 "first", 90 "second", 10 "third"]', {
      chartOrientation: 'horizontal',
    })
    // The x of the second point in the path, which is the corner of the line. In a horizontal
    // chart the largest value is furthest to the right, so its name has to be on the right of it.
    const corner = Number(/class="kiva-series kiva-line".*?d="M[^L]*L([\d.]+)/.exec(lying)![1])
    expect(middlesOf(lying)[1]).toBeGreaterThan(corner)
    // The bars of 0 extend the range to 0. That leaves space to the left of the 50, where the name
    // has to go because the line continues to the right on both sides.
    const valley = svgOf('x-axis [a, b, c]\nline [90 "first", 50 "second", 90 "third"]\nbar [0, 0, 0]', {
      chartOrientation: 'horizontal',
    })
    const bottom = Number(/class="kiva-series kiva-line".*?d="M[^L]*L([\d.]+)/.exec(valley)![1])
    expect(middlesOf(valley)[1]).toBeLessThan(bottom)
  })

  it('repeats a custom palette', () => {
    // The commas inside `rgb()` must not split the color. After the last color, the list starts
    // again.
    const config = { themeVariables: { xyChart: { plotColorPalette: 'red, rgb(1, 2, 3)' } } }
    const { svg } = renderDiagram('xychart\nbar [1]', { config })
    expect(svg).toContain(';--kiva-series-1:red;--kiva-series-2:rgb(1, 2, 3);--kiva-series-3:red;')
  })

  // The smallest width is 240, even if less is available, and 0 means that there is no limit. The
  // height stays at 300, which is 60% of 500.
  it.each([
    [300, 300, 300],
    [100, 240, 300],
    [0, 700, 500],
  ])('with a maximum width of %i measures %i × %i', (maxWidth, width, height) => {
    expect(renderDiagram('xychart\nbar [1]', { maxWidth })).toMatchObject({ width, height })
  })

  it('lists categories from top to bottom if the chart is horizontal', () => {
    const { svg } = renderDiagram('xychart horizontal\nx-axis [a, b]\nbar "R&D" [3, 4]')
    expect(labels(svg).slice(0, 4)).toEqual(['a', 'b', '0', '0.5'])
    const bars = [...svg.matchAll(/<rect x="([^"]*)" y="([^"]*)"/g)].map(([, x, y]) => [x, Number(y)])
    // Both bars start at the same x, and the first category is above the second.
    expect(bars[0]![0]).toBe(bars[1]![0])
    expect(bars[0]![1]).toBeLessThan(bars[1]![1] as number)
    expect(svg).toContain('data-id="R&amp;D"')
  })

  it.each(['vertical', 'horizontal'])(
    'shows complete file paths and the values next to them (%s)',
    orientation => {
      const path =
        '/home/ada/shop/packages/orders/src/export/invoicesOfLastYear/writeAllOfThemToTheArchive.test.ts'
      // The title isn't quoted, and a slash isn't one of the tokens for such text, so the slashes
      // are removed.
      const svg = svgOf(
        `title ${path.replaceAll('/', '')}\nx-axis "Days since the release of version 2.4 to all customers in Asia" ["${path}", b]\nbar "${path}" [1, 2]`,
        { chartOrientation: orientation },
      )
      expect(textFaults(svg, fallbackMeasurer)).toEqual([])
      const length = orientation === 'vertical' ? 'height' : 'width'
      const bars = [...svg.matchAll(new RegExp(`<rect [^>]*?${length}="([\\d.]+)"`, 'g'))].map(
        ([, size]) => +size!,
      )
      // Long names must leave enough space for the plot, so the larger bar needs a reasonable
      // length.
      expect(bars[1]).toBeGreaterThan(40)
    },
  )

  it.each([
    ['horizontal', 'Clicking through the steps of the release once more'],
    ['vertical', 'notification-service'],
  ])('names every bar, even if one of the names is very long (%s)', (chartOrientation, long) => {
    // The string is spread into ten names of one letter, which makes twelve names for the twelve
    // values.
    const names = ['search', long, ...'abcdefghij']
    const list = names.map(name => `"${name}"`).join()
    const svg = svgOf(`x-axis [${list}]\nbar [${'9, '.repeat(11)}9]`, { chartOrientation })
    // Only the first eight characters are compared, because a long name may not be written in one
    // piece.
    for (const name of names) expect(svg).toContain(`>${name.slice(0, 8)}`)
    expect(textFaults(svg, fallbackMeasurer)).toEqual([])
  })

  it('names up to 29 bars that are below each other', () => {
    const names = Array.from({ length: 29 }, (_, at) =>
      at === 3 ? 'A sentence about this value. '.repeat(4) : `name ${at}`,
    )
    const svg = svgOf(
      `x-axis [${names.map(name => `"${name}"`).join()}]\nbar [${names.map(() => 9).join()}]`,
      {
        chartOrientation: 'horizontal',
      },
    )
    expect(labels(svg).filter(label => /name|sentence/.test(label!))).toHaveLength(29)
    expect(textFaults(svg, fallbackMeasurer)).toEqual([])
  })

  it('keeps its height if the names are sentences', () => {
    const sentence =
      'Somebody who walks away finds the answer when they come back to the chat later in the day'
    const names = Array.from({ length: 15 }, (_, at) => `"${at} ${sentence}"`).join()
    const svg = svgOf(`x-axis [${names}]\nbar [${'9, '.repeat(14)}9]`)
    // The path of the axes starts with the left axis line, so its two y values are the top and the
    // bottom of the plot.
    const [, top, bottom] = /class="kiva-axis" d="M[\d.]+,([\d.]+)V([\d.]+)/.exec(svg)!
    expect(+bottom! - +top!).toBeGreaterThan(250)
  })

  it('is valid for numbers that are too large or too small to calculate with', () => {
    // Becomes `Infinity` when it's converted to a number. The 305 digits below stay finite, but
    // are larger than the limit of 1e300 in the scales.
    const huge = '9'.repeat(400)
    for (const lines of [
      `bar [${huge}, 1]`,
      `y-axis 0 --> ${huge}\nline [1, 2]`,
      `x-axis -${huge} --> 1\nbar [1]`,
    ])
      expect(svgFaults(svgOf(lines))).toEqual([])
    expect(svgFaults(svgOf(`line [${'9'.repeat(305)}, -${'9'.repeat(305)}]`))).toEqual([])
    // The numbers are about 1e-321, which the scales treat as 0.
    const tiny = `0.${'0'.repeat(320)}`
    expect(svgFaults(svgOf(`line [${tiny}1, ${tiny}2]`))).toEqual([])
    // The next number that can be represented after 1. Dividing by such a small range would
    // overflow for the value of the line, so its fraction has to be limited.
    const next = '1.0000000000000002'
    expect(svgFaults(svgOf(`y-axis 1 --> ${next}\nline [1, -${huge.slice(100)}]`))).toEqual([])
  })

  it("doesn't use memory for values that the text doesn't contain", () => {
    // 10,001 categories times 2000 lines would be 20 million pairs. The first line is still filled
    // with all categories. From the second line on the limit is exceeded, so only the one value is
    // stored, which makes 12,000 pairs in total.
    const text = `x-axis [${'a,'.repeat(10_000)}a]\n${'line [1]\n'.repeat(2000)}`
    const pairs = modelOf(text).plots.reduce((sum, plot) => sum + plot.data.length, 0)
    expect(pairs).toBeLessThan(50_000)
    expect(svgOf(text).match(/<g class="kiva-series kiva-line"/g)).toHaveLength(2000)
  })

  it('is valid for any text that the parser accepts', () => {
    const pieces = [
      'x-axis ',
      'y-axis ',
      '[a, b, c]',
      '[1, 2]',
      '"t" ',
      '-1 --> 3',
      'line ',
      'bar ',
      '\n',
      '\n',
    ]
    const plots = [
      'bar [1, -2, 3]\n',
      'line "l" [3 "x", 0]\n',
      'x-axis [a, b]\n',
      'y-axis 0 --> 2\n',
      ';',
      ',',
    ]
    for (const seed of seeds(300)) {
      // The plots are included three times, so that more of the random texts contain something to
      // draw.
      const text = randomText(seed, 'xychart\n', [...pieces, ...plots, ...plots, ...plots])
      // Texts that are rejected say nothing about the drawing, so they are skipped.
      if (errorOf(text)) continue
      const config = { xyChart: { showDataLabel: true, chartOrientation: seed % 2 ? 'horizontal' : '' } }
      // The text is passed as the message, so a failure shows which input caused it.
      expect(svgFaults(renderDiagram(text, { config }).svg), text).toEqual([])
    }
  })
})
