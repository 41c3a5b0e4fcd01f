/*
 * Checks quadrant charts from source text to finished SVG. The parser cases compare model fields
 * or error messages, while the drawing cases read coordinates and attributes back out of the SVG
 * string with regular expressions, so they depend on the order in which attributes are written.
 * Layout rules that have no single right answer are tested as properties over seeded random
 * charts, and the seed or text is passed as the assertion message so that a failing chart can be
 * reproduced. Name sizes are estimated with the fallback measurer.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../../drawing/widths.ts'
import { parse } from '../../index.ts'
import { cpuTime } from '../../testing/cpuTime.ts'
import { randomFrom, seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { textFaults } from '../../testing/textFaults.ts'
import type { QuadrantModel } from './quadrantModel.ts'

const modelOf = (...lines: string[]) =>
  parse(['quadrantChart', ...lines].join('\n')) as unknown as QuadrantModel

describe('the parser', () => {
  it.each([
    ['x-axis Low --> High', 'Low', 'High'],
    ['x-axis Low -->', 'Low  ⟶', undefined],
    ['X-AXISLow', 'Low', undefined],
    ['x-axis "Low --> lower" ---> 高 & more', 'Low --> lower', '高 & more'],
  ])('reads the texts of the axis in %j', (line, left, right) => {
    const { xAxisLeft, xAxisRight } = modelOf(line)
    // The first run of spaces is normalized on both sides, so the number of spaces before the "⟶"
    // of an axis with an open end doesn't matter.
    expect([xAxisLeft?.text.replace(/ +/, '  '), xAxisRight?.text]).toEqual([
      left?.replace(/ +/, '  '),
      right,
    ])
  })

  it('reads the title and the texts of quadrants, which may contain Markdown', () => {
    const { title, quadrants, yAxisBottom, yAxisTop } = modelOf(
      'title  Reach: & "use" ',
      'quadrant-1 Do - now!; quadrant-3 "`**later**`" %% not now',
      'y-axis Cheap --> Dear',
    )
    expect(title).toBe('Reach: & "use"')
    // The array keeps a slot for each quadrant, so quadrant 3 stays at index 2 although quadrant 2
    // has no text. The semicolon separates two statements, and the text after "%%" is dropped.
    expect(quadrants).toEqual([
      { text: 'Do - now!', type: 'text' },
      undefined,
      { text: '**later**', type: 'markdown' },
      undefined,
    ])
    expect([yAxisBottom?.text, yAxisTop?.text]).toEqual(['Cheap', 'Dear'])
  })

  it('reads points with their styles, and classes', () => {
    const { points, classes } = modelOf(
      'Fix page title (SSO): [1.0, 0.6]',
      'Campaign A   :  [ 0.3 , 0.6 ] ',
      'Point 2:::cls1: [0, 1] radius: 12, color: #ff0000',
      'classDef cls1 color: 10f, stroke-width: 10px, stroke-color: #109060',
    )
    // A point keeps the name of its class next to its own styles. The two aren't merged here:
    // "Point 2" has no strokeWidth, although cls1 sets one.
    expect(points).toEqual([
      { x: 1, y: 0.6, className: '', text: { text: 'Fix page title (SSO)', type: 'text' } },
      { x: 0.3, y: 0.6, className: '', text: { text: 'Campaign A', type: 'text' } },
      {
        x: 0,
        y: 1,
        className: 'cls1',
        text: { text: 'Point 2', type: 'text' },
        radius: 12,
        color: '#ff0000',
      },
    ])
    expect([...classes]).toEqual([['cls1', { color: '10f', strokeWidth: '10px', strokeColor: '#109060' }]])
  })
})

/**
 * These lists are part of the expected messages, so the order and the quotes of the token names
 * matter.
 */
const EXPECTED_END = "'NEWLINE', 'SEMI', 'EOF'"
const EXPECTED_TEXT = "'STR', 'MD_STR', 'ALPHA', 'NUM', 'UNICODE_TEXT', 'PUNCTUATION'"

// Coordinates above 1 already fail as unrecognized text, before any style is read. A style without
// a colon has no value, so its message contains the word "undefined".
it.each([
  ['A: [1.5, 0.5]', 'Lexical error on line 2. Unrecognized text.'],
  ['A {b}: [1, 0.5]', 'Lexical error on line 2. Unrecognized text.'],
  ['quadrant-1 a: b', `Expecting ${EXPECTED_END}, got 'COLON'`],
  ['a: b', "Expecting 'point_start', got 'COLON'"],
  ['quadrant-2 ""', `Expecting ${EXPECTED_TEXT}, got 'NEWLINE'`],
  ['quadrant-2 "open', `Expecting ${EXPECTED_END}, got 'STR'`],
  ['classDef  cls color: #fff', "Expecting 'ALPHA', 'NUM', 'UNICODE_TEXT', got 'SPACE'"],
  ['A: [0, 1] radius: 1.5', `Expecting ${EXPECTED_END}, got 'DOT'`],
  ['A: [0, 1] radius: big', 'value for radius big is invalid, please use a valid number'],
  ['A: [0, 1] radius', 'value for radius undefined is invalid, please use a valid number'],
  ['A: [0, 1] stroke-width: 10', 'value for stroke-width 10 is invalid, please use a valid number of pixels'],
  ['A: [0, 1] color: red', 'value for color red is invalid, please use a valid hex code'],
  ['A: [0, 1] Radius: 1', 'style named Radius is not supported.'],
])('rejects %j', (line, message) => {
  // If the text is accepted, the message is undefined and the assertion fails, so each row also
  // proves that there is an error.
  expect(errorOf(`quadrantChart\n${line}`)?.message).toContain(message)
})

describe('the drawing', () => {
  const svgOf = (lines: string, quadrantChart = {}) =>
    renderDiagram(`quadrantChart\n${lines}`, { config: { quadrantChart } }).svg
  // Finds the y of the tag that directly encloses the text. If the text is missing, exec returns
  // null and the test stops with a TypeError.
  const yOf = (svg: string, text: string) => Number(new RegExp(` y="([\\d.-]+)"[^>]*>${text}<`).exec(svg)![1])

  it('has the texts of quadrants in the middle, unless there are points', () => {
    const texts = 'quadrant-1 Now\nx-axis Left --> Right'
    const withoutPoints = svgOf(texts)
    expect([yOf(withoutPoints, 'Now'), yOf(withoutPoints, 'Left')]).toEqual([153.1, 23.4])
    expect(withoutPoints).not.toContain('kiva-points')
    const withPoint = svgOf(`${texts}\nA: [0,0.9]`)
    expect(withPoint).toContain('kiva-points')
    // A single point changes both places: the quadrant's text moves from the middle to the top,
    // and the axis text moves below the chart, to the same 486.4 that xAxisPosition "bottom" gives
    // without points.
    expect([yOf(withPoint, 'Now'), yOf(withPoint, 'Left')]).toEqual([30.6, 486.4])
    expect(yOf(svgOf(texts, { xAxisPosition: 'bottom' }), 'Left')).toBe(486.4)
  })

  it('keeps its proportions if there is little space', () => {
    const options = { config: { quadrantChart: { chartWidth: 1000 } } }
    // The default height is 500, so half the width is expected: 500 * 600 / 1000 = 300. With a
    // maximum of 200, the minimum width of 280 wins, and the height is 140.
    expect(renderDiagram('quadrantChart', { ...options, maxWidth: 600 })).toMatchObject({
      width: 600,
      height: 300,
    })
    expect(renderDiagram('quadrantChart', { ...options, maxWidth: 200 })).toMatchObject({
      width: 280,
      height: 140,
    })
  })

  // The rows cover the upper limit of 2000 for the radius, the series color as the stroke if only
  // a width is given, and the "#" added to bare hex codes. A stroke color without a width adds
  // nothing to the style attribute.
  it.each([
    ['radius: 5000', 'r="2000"/>'],
    ['stroke-width: 2px', 'stroke="var(--kiva-series-1,#4c78a8)" style="stroke-width:2px;"/>'],
    ['color: f00, stroke-color: #0f0', ' r="5" style="fill:#f00;"/>'],
    ['stroke-color: 0f0, stroke-width: 2px', 'style="stroke:#0f0;stroke-width:2px;"/>'],
  ])('applies the style %j', (style, expected) => {
    expect(svgOf(`R&D: [0.5, 0.5] ${style}`)).toContain(expected)
  })

  it('never has overlapping names', () => {
    for (const seed of seeds(30)) {
      const random = randomFrom(seed)
      // Random values from 10 to 99 always give two decimals, so coordinates run from 0.10 to
      // 0.99.
      const points = Array.from(
        { length: 8 },
        (_, at) => `p${at}: [0.${Math.floor(random() * 90 + 10)}, 0.${Math.floor(random() * 90 + 10)}]`,
      )
      const svg = svgOf(`quadrant-1 Now\n${points.join('\n')}`)
      const names = [...svg.matchAll(/class="kiva-label" x="([\d.]+)" y="([\d.]+)"[^>]*>p\d</g)]
      // Without this count, a pattern that matches nothing would let the loops below pass without
      // comparing anything.
      expect(names).toHaveLength(8)
      // Compares each pair once. Being far enough apart in one direction is sufficient: 13.3
      // horizontally or 14.3 vertically.
      for (const [i, [, x, y]] of names.entries())
        for (const [, otherX, otherY] of names.slice(i + 1))
          expect(Math.abs(+x! - +otherX!) >= 13.3 || Math.abs(+y! - +otherY!) >= 14.3, `seed ${seed}`).toBe(
            true,
          )
    }
  })

  it('keeps names in the quadrants of their points, even if many points are close together', () => {
    for (const seed of seeds(30)) {
      const random = randomFrom(seed)
      // Crowds twelve points into a narrow area near the top that spans the border between the
      // left and right quadrants.
      const places = Array.from({ length: 12 }, () => [0.35 + 0.3 * random(), 0.8 + 0.19 * random()] as const)
      const lines = places.map(([x, y], at) => `Candidate${at}: [${x.toFixed(2)}, ${y.toFixed(2)}]`)
      const svg = svgOf(`quadrant-1 Invest\nquadrant-2 Promote\nquadrant-3 Drop\n${lines.join('\n')}`)
      // The number is captured with the name, so the check doesn't depend on the order in which
      // names are written.
      const names = [...svg.matchAll(/x="([\d.]+)" y="[\d.]+"[^>]*>(?:<tspan[^>]*>)?Candidate(\d+)/g)]
      expect(names).toHaveLength(12)
      for (const [, x, at] of names) {
        // Rounded like the source text, because 0.496 is drawn at 0.50. Such a point is on the
        // border, so the factor is 0 and either side is accepted.
        const toRight = Number(places[+at!]![0].toFixed(2)) - 0.5
        // The product is negative only if name and point are on different sides. A point at 0.40
        // with its name at 200 gives -49 * -0.1 = 4.9.
        expect((+x! - 249) * toRight, `seed ${seed}, ${at}`).toBeGreaterThanOrEqual(0)
      }
    }
  })

  it('breaks a name into lines if it would otherwise extend into the next quadrant', () => {
    const svg = svgOf('Rewrite the whole login flow of the app: [0.65, 0.7]')
    const [, x, first] = /<tspan x="([\d.]+)"[^>]*>(Rewrite[^<]*)</.exec(svg)!
    // The x of a line is its center, so half of its width is subtracted to get the left edge,
    // which has to be right of the chart's middle.
    expect(+x! - fallbackMeasurer.width(first!, 12, 0) / 2).toBeGreaterThan(250)
  })

  it('places names nearer to their own points than to others', () => {
    const pointNames = ['Search', 'Voice input', 'Offline mode', 'Billing', 'Dark theme']
    for (const seed of seeds(60)) {
      const random = randomFrom(seed)
      const places = pointNames.map(() => [random(), random()].map(at => Math.min(at, 0.99).toFixed(2)))
      // The inner array is joined with a comma when it becomes a string, which gives
      // "[0.12,0.34]".
      const lines = pointNames.map((word, at) => `${word}: [${places[at]}]`)
      const svg = svgOf(`quadrant-1 Big bets\nquadrant-2 Quick wins\nquadrant-3 Later\n${lines.join('\n')}`)
      // Circles are written in the reverse order of the points, so they are reversed to make
      // circles[at] belong to pointNames[at].
      const circles = [...svg.matchAll(/ cx="([\d.]+)" cy="([\d.]+)"/g)]
        .map(([, x, y]) => [+x!, +y!])
        .reverse()
      const names = svg.slice(svg.indexOf('kiva-point-labels')).split('</text>').slice(0, pointNames.length)
      for (const [at, name] of names.entries()) {
        const rows = [...name.matchAll(/>([^<>]+)/g)].map(([, row]) => row!.trim())
        const half = Math.max(...rows.map(row => fallbackMeasurer.width(row, 12, 0))) / 2
        const [, x, y] = /x="([\d.]+)" y="([\d.]+)"/.exec(name)!
        // Estimates the box of the name from its first baseline: 11 above it, 15 for each further
        // row and 3 below the last. Two rows at y = 100 reach from 89 to 118.
        const [top, bottom] = [+y! - 11, +y! + 15 * (rows.length - 1) + 3]
        // Distance from each circle's center to the nearest edge of that box, and 0 inside it. A
        // center 30 to the side of a name with half = 20 is 10 away.
        const away = circles.map(([cx, cy]) =>
          Math.hypot(Math.max(Math.abs(cx! - +x!) - half, 0), Math.max(top - cy!, cy! - bottom, 0)),
        )
        // The tolerance of 1 accepts near ties. toSpliced returns a copy without the name's own
        // point, so away stays intact.
        expect(away[at], `seed ${seed}, ${pointNames[at]}`).toBeLessThan(
          Math.min(...away.toSpliced(at, 1)) + 1,
        )
      }
    }
  })

  it('breaks words that are wider than a quadrant or the complete chart', () => {
    const svg = svgOf(
      'quadrant-1 Risikovermeidungsmaßnahmen\nquadrant-2 Eintrittswahrscheinlichkeitsbeobachtung\n"/home/ada/shop/packages/orders/src/export/invoicesOfLastYear/writeAllOfThemToTheArchive.test.ts": [0.2, 0.2]',
    )
    expect(textFaults(svg, fallbackMeasurer)).toEqual([])
  })

  it("has no faults for any text that isn't rejected", () => {
    const pieces = [
      'a',
      ' b ',
      '"c"',
      '"`d`"',
      ':',
      ' [0.2, 0.9]',
      'e: [1, 0]\n',
      '\n',
      ' --> ',
      'x-axis ',
      ';',
    ]
    const more = [
      'quadrant-1 ',
      'classDef k radius: 3\n',
      ':::k',
      ' radius: 8',
      ', ',
      'title t\n',
      '灯',
      '-',
      '\u3000',
    ]
    for (const seed of seeds(300)) {
      const text = randomText(seed, 'quadrantChart\n', [...pieces, ...more, ...pieces])
      // Random pieces often form invalid charts, which are skipped. Only accepted texts have to be
      // drawn without faults.
      if (!errorOf(text)) expect(svgFaults(renderDiagram(text).svg), text).toEqual([])
    }
  })
})

it.each([' ', '-', '\t', ': '])('parsing thousands of %j takes little time', sign => {
  const time = (count: number) => cpuTime(() => errorOf(`quadrantChart\nA${sign.repeat(count)}b`))
  // Runs once with a short text first, so that warming up isn't part of the measured time.
  // Quadratic parsing would need 400 times as long for 20 times the length.
  time(1000)
  expect(time(20_000)).toBeLessThan(300)
})
