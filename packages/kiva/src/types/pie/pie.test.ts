/*
 * Runs short chart texts through the public `parse` and through `renderDiagram`, then checks the
 * model, the error or the SVG string. The number scanner is also called directly, because its
 * stopping points decide which error a malformed value causes. Many expected coordinates are
 * literal results of the layout constants, so changing a radius, gap or padding changes them too.
 * The last test draws seeded random texts and skips the rejected ones.
 */
import { describe, expect, it } from 'vitest'
import { parse } from '../../index.ts'
import { createNumberScanner } from '../../reading/createNumberScanner.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import type { PieModel } from './parsePie.ts'

const modelOf = (text: string) => parse(text) as unknown as PieModel

// The end is exclusive, and -1 means no number. A number is shortened until no dot follows it:
// "1.25." gives 1.2, "12." gives 1, and "5." has nothing left. Leading zeros are only read as a
// whole before a fraction, so "007" ends after its first zero.
it.each([
  ['12.5', 4],
  ['12.5.1', 1],
  ['1.25.', 3],
  ['007.5', 5],
  ['007', 1],
  ['12.', 1],
  ['5.', -1],
  ['0.', -1],
  ['.5', -1],
  ['-3', 2],
  ['-', -1],
])('the number at the start of %j ends at %i', (text, end) => {
  expect(createNumberScanner({ signed: true })(text, 0, -1)).toBe(end)
})

describe('a pie chart', () => {
  it('has its labels in the order of the text, and the first value of each label', () => {
    const { type, title, showData, sections } = modelOf(
      'pie showData title  My   pets\n"Dogs" : 386\n\n\'a\\\'b\' : 2.5 %% note\n"Dogs" : 1',
    )
    // The map is spread into an array because comparing maps wouldn't check the order of their
    // entries.
    expect([type, title, showData, [...sections]]).toEqual([
      'pie',
      'My pets',
      true,
      [
        ['Dogs', 386],
        ["a'b", 2.5],
      ],
    ])
  })

  // `showData` is only accepted directly after `pie`. In "007", the scanner takes one zero as the
  // value, so the next zero stands where a line break should be. The last text shows that a
  // negative value is rejected even if its label is a repetition.
  it.each([
    ['pie\n"a" 5', 'syntax', "Expecting token of type ':' but found `5`."],
    ['pie\n"a" : b', 'syntax', 'Unrecognized text.'],
    ['pie\n"a" : "b"', 'syntax', 'Expecting token of type \'NUMBER_PIE\' but found `"b"`.'],
    ['pie\nshowData', 'syntax', 'Expecting a section, a title, or a line break but found `showData`.'],
    ['pie\n"a" : 007', 'syntax', 'Expecting a line break or the end of input but found `0`.'],
    ['pie\n"a" : 1\n"a" : -2.5', 'semantic', '"a" has invalid value: -2.5. Negative values are not allowed'],
  ])('is rejected if its text is %j', (text, code, message) => {
    const error = errorOf(text)
    expect([error?.code, error?.type]).toEqual([code, 'pie'])
    expect(error?.message).toContain(message)
  })

  it('is only an outline if it has no values', () => {
    for (const text of ['pie', 'pie\n"a": 0'])
      expect(renderDiagram(text).svg).toContain('r="120" fill="none"')
    // The diameter of 240 plus a padding of 8 on both sides. Without sections, the legend takes no
    // space.
    expect(renderDiagram('pie')).toMatchObject({ width: 256, height: 256 })
  })

  it('is a full circle or ring if it has a single value', () => {
    const fullCircle = 'M0,-120A120,120 0 1 1 0,120A120,120 0 1 1 0,-120Z'
    const { svg } = renderDiagram('pie\n"a" : 3')
    expect(svg).toContain(`d="${fullCircle}"`)
    // The middle of the slice is at the bottom, 0.75 * 120 = 90 below the center. The baseline is
    // 0.35 * 14 = 4.9 lower.
    expect(svg).toContain('<text x="0" y="94.9" fill="var(--kiva-fg-on-dark,#fff)">100%</text>')
    const ring = renderDiagram('pie\n"a" : 3', { config: { pie: { donutHole: 0.5 } } })
    expect(ring.svg).toContain(`d="${fullCircle}M0,-60A60,60 0 1 0 0,60A60,60 0 1 0 0,-60Z"`)
  })

  // Two equal slices put the first percentage at three o'clock, so its x is its distance from the
  // center. With a hole of 60, the usual 90 is kept. Holes of 72 and 84 move it to the middle of
  // the ring, (72 + 120) / 2 = 96 and 102. At 102, the ring is too narrow, so it stands outside at
  // 120 + 14 = 134.
  it.each([
    [0.5, 90],
    [0.6, 96],
    [0.7, 102],
    [0.85, 134],
  ])('never has percentages on top of its hole (%j)', (donutHole, away) => {
    const { svg } = renderDiagram('pie\n"a" : 1\n"b" : 1', { config: { pie: { donutHole } } })
    const [, x] = /<text x="([\d.]+)"[^>]*>50%/.exec(svg)!
    expect(+x!).toBeCloseTo(away)
  })

  it("omits slices below one percent, but doesn't change the colors of the others", () => {
    // "tiny" has 1 / 202, about 0.5%. It gets no slice and no angle, so "half" starts at twelve
    // o'clock, but it keeps its index and legend row. That is why "half" has the second color.
    const { svg } = renderDiagram('pie\n"tiny" : 1\n"half" : 100\n"R&D" : 101')
    expect(svg.match(/class="kiva-slice" data-id="[^"]*"/g)).toEqual([
      'class="kiva-slice" data-id="half"',
      'class="kiva-slice" data-id="R&amp;D"',
    ])
    expect(svg).toMatch(/data-id="half" d="M0,0L0,-120A[^"]*" fill="var\(--kiva-series-2,/)
    expect(svg.match(/kiva-legend-item/g)).toHaveLength(3)
  })

  it("moves percentages of thin slices along the edge until they don't overlap", () => {
    const values = Array.from({ length: 60 }, (_, at) => `"s${at}" : 1`)
    const { svg } = renderDiagram(`pie\n${values.join('\n')}`)
    const places = [...svg.matchAll(/<text x="([-\d.]+)" y="([-\d.]+)">2%/g)].map(([, x, y]) => [+x!, +y!])
    expect(places).toHaveLength(60)
    const first = places.slice(0, 10)
    // Labels are free of each other if either distance is large enough. The layout keeps 14 + 2 =
    // 16 vertically, and 15.9 allows for rounded coordinates.
    for (const [i, [x, y]] of first.entries())
      for (const [otherX, otherY] of first.slice(i + 1))
        expect(Math.abs(x! - otherX!) >= 22 || Math.abs(y! - otherY!) >= 15.9).toBe(true)
  })

  it('keeps moved percentages close to their slices', () => {
    // The four slices of 1% lie between 48% and 52%, symmetrically around the bottom. If their
    // percentages were pushed in one direction only, the first and last x wouldn't nearly cancel
    // out.
    const { svg } = renderDiagram(`pie\n"half" : 48\n${'abcd'.replace(/./g, '"$&" : 1\n')}"rest" : 48`)
    const places = [...svg.matchAll(/<text x="([-\d.]+)"[^>]*>1%/g)].map(([, x]) => +x!)
    expect(places).toHaveLength(4)
    expect(Math.abs(places[0]! + places[3]!)).toBeLessThan(6)
  })

  it('treats numbers that are too large for JavaScript as 0', () => {
    const { svg } = renderDiagram(`pie\n"huge" : ${'9'.repeat(400)}\n"a" : 1`)
    expect(svgFaults(svg)).toEqual([])
    expect(svg).toContain('100%')
    // Each value is finite, but their sum is infinity. Each share is then 0, so no slice is drawn.
    expect(svgFaults(renderDiagram(`pie\n"a" : 1${'0'.repeat(308)}\n"b" : 1${'0'.repeat(308)}`).svg)).toEqual(
      [],
    )
  })

  // In the last row, all values are unsupported or out of range. The drawing must equal the
  // default one, so such numbers are replaced by their defaults and not clamped.
  it.each([
    [{ legendPosition: 'left' }, 'left'],
    [{ legendPosition: 'center' }, 'center'],
    [{ legendPosition: 'nowhere', textPosition: 1.5, donutHole: 0.95 }, 'right'],
  ])('treats the configuration %j like the legend position "%s"', (pie, legendPosition) => {
    const text = 'pie\n"a" : 3\n"b" : 2'
    const { svg } = renderDiagram(text, { config: { pie } })
    expect(svg).toBe(renderDiagram(text, { config: { pie: { legendPosition } } }).svg)
    expect(svg === renderDiagram(text).svg).toBe(legendPosition === 'right')
  })

  // At 200, the diameter shrinks to 184. At 100, it stops at its minimum of 140, so the drawing is
  // 140 + 16 = 156 wide and exceeds the limit.
  it('has its legend below and gets smaller if there is little space', () => {
    const text = 'pie\n"a label" : 3\n"b" : 2'
    expect(renderDiagram(text, { maxWidth: 300 })).toMatchObject({ width: 256, height: 328 })
    expect(renderDiagram(text, { maxWidth: 200 }).width).toBe(200)
    expect(renderDiagram(text, { maxWidth: 100 }).width).toBe(156)
  })

  it.each([
    'pie\n"A<br/>first": 3\n"B<br/>second": 3',
    'radar-beta\naxis a, b, c\ncurve x["A<br/>first"]{1, 2, 3}\ncurve y["B<br/>second"]{3, 2, 1}',
  ])('has enough space for names with two lines in its legend, as in %j', text => {
    // Compares the swatches of both rows. Two lines of 14 with a line height of 1.25 need 35.
    const items = renderDiagram(text).svg.matchAll(
      /class="kiva-legend-item"[^>]*><rect x="[\d.-]+" y="([\d.-]+)"/g,
    )
    const [first, second] = Array.from(items, ([, y]) => Number(y))
    expect(second! - first!).toBeGreaterThan(2 * 14 * 1.25)
  })

  it("has no faults for any text that isn't rejected", () => {
    const pieces = [
      '"a"',
      "'b",
      ':',
      ' ',
      '-1',
      '2.5',
      '0',
      '\n',
      'title x\n',
      '"c" : 1\n',
      'showData',
      '%%',
      '.',
    ]
    for (const seed of seeds(300)) {
      const text = randomText(seed, 'pie ', pieces)
      // The text is passed as the message, so that a failure shows which input caused it.
      if (!errorOf(text)) expect(svgFaults(renderDiagram(text).svg), text).toEqual([])
    }
  })
})
