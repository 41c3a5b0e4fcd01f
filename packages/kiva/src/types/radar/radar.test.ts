/*
 * Tests radar charts from the text to the finished SVG. Models are compared after parsing,
 * rejected texts by their error messages, and drawings by coordinates that are extracted from the
 * SVG with regular expressions. The expected coordinates follow from the default size of 320,
 * which gives a radius of 160. The last test combines random pieces of syntax and checks that
 * whatever is accepted can be drawn without faults.
 */
import { describe, expect, it } from 'vitest'
import { parse } from '../../index.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import type { RadarModel } from './radarModel.ts'

const modelOf = (lines: string) => parse(`radar-beta\n${lines}`) as unknown as RadarModel

describe('a radar chart', () => {
  // Also covers less obvious rules: "titles" is a name although it starts with a keyword, the
  // first of two values for `a` counts, the value for the unknown axis `other` is ignored, named
  // values are sorted by axis, and 40 ticks are reduced to 32.
  it('has axes, curves and options', () => {
    const model = modelOf(
      `axis a["R&D"], b-2, titles curve one["One"]{1, 2.5,\n 3}, two{ titles: 6, a 4,\n a 9, b-2: 5, other: 1 }
      ticks 40, max 10 showLegend false graticule polygon
      title  Two   curves %% note`,
    )
    expect(model).toMatchObject({
      title: 'Two curves',
      axes: [
        { name: 'a', label: 'R&D' },
        { name: 'b-2', label: 'b-2' },
        { name: 'titles', label: 'titles' },
      ],
      curves: [
        { label: 'One', entries: [1, 2.5, 3] },
        { label: 'two', entries: [4, 5, 6] },
      ],
      options: { ticks: 32, max: 10, min: 0, showLegend: false, graticule: 'polygon' },
    })
  })

  it.each([
    ['axis circle', "Expecting token of type 'ID' but found `circle`."],
    ['axis a, b\ncurve x{a}', "Expecting token of type 'NUMBER' but found `}`."],
    ['curve x{}', 'Expecting a number or an axis name but found `}`.'],
    ['curve x{1, a: 2}', "Expecting token of type 'NUMBER' but found `a`."],
    ['min -1', 'Unrecognized text.'],
    ['graticule square', "Expecting token of type 'GRATICULE' but found `square`."],
    ['ticks 4, axis a', 'Expecting an option but found `axis`.'],
    ['title: x', 'Expecting a line break or the end of input but found `:`.'],
    ['5', 'Expecting an axis, a curve, an option, a title, or a line break but found `5`.'],
    ['curve x{a: 1}', 'Axes must be populated before curves for reference entries'],
    ['curve x{a: 1} axis a, b["Bee"]', 'Missing entry for axis Bee'],
  ])('is rejected if it contains %j', (lines, message) => {
    // If the text is accepted, the message is undefined and the expectation fails.
    expect(errorOf(`radar-beta\n${lines}`)?.message).toContain(message)
  })

  it('consists of five rings if it has no axes or curves', () => {
    const { svg, width, height } = renderDiagram('radar-beta')
    // The chart is 320 wide and has margins of 16 on both sides. The remaining 16 are the padding
    // around the drawing. The center is at half of 368, and the five rings are 160 / 5 = 32 apart.
    expect([width, height]).toEqual([368, 368])
    expect(svg.match(/ r="\d+"/g)?.join('')).toBe(' r="32" r="64" r="96" r="128" r="160"')
    expect(svg).toContain('<g transform="translate(184,184)">')
    expect(renderDiagram('radar-beta', { maxWidth: 300 })).toMatchObject({ width: 300, height: 300 })
  })

  // Returns the coordinates of the first curve that is drawn. The four axes point up, right, down
  // and left, so each value appears as one distance from the center. The closing quote after
  // `kiva-curve` keeps the expression from matching the group `kiva-curves`.
  const curvePointsOf = (lines: string, polygon = true) =>
    /class="kiva-curve".*? (?:points|d)="([^"]*)"/.exec(
      renderDiagram(`radar-beta\naxis a, b, c, d\n${lines}${polygon ? '\ngraticule polygon' : ''}`).svg,
    )?.[1]

  it('limits values to the range between the center and the outermost ring', () => {
    // The largest value, 4, is at the radius of 160, so each unit is 40.
    expect(curvePointsOf('curve x{1, 2, 3, 4}')).toBe('0,-40 80,0 0,120 -160,0')
    expect(curvePointsOf('curve x{1, 2, 3, 4} max 2, min 1')).toBe('0,0 160,0 0,160 -160,0')
    // An empty range leads to 0 / 0, which is drawn at the center.
    expect(curvePointsOf('curve x{1, 2, 3, 4} max 2, min 2')).toBe('0,0 0,0 0,0 0,0')
    // The neighbors of the top point are 320 apart, and 320 * 0.17 = 54.4 is the distance of the
    // control point.
    expect(curvePointsOf('curve x{1, 1, 1, 1}', false)).toMatch(/^M0,-160 C54.4,-160 160,-54.4 160,0 C.* Z$/)
  })

  it('leaves out only a curve that has the wrong number of values', () => {
    // These are the points of `y`. If `x` were drawn, its points would be found first.
    expect(curvePointsOf('curve x{1, 2, 3} curve y{1, 2, 3, 4}')).toBe('0,-40 80,0 0,120 -160,0')
  })

  it('has its labels outside of the rings', () => {
    const { svg } = renderDiagram('radar-beta\naxis top, right, bottom, left')
    const labelPosition = (label: string) =>
      new RegExp(`x="([^"]*)" y="([^"]*)"[^>]*>${label}<`).exec(svg)!.slice(1).map(Number) as [number, number]
    // The distance is 160 * 1.05 + 6 = 174. Half of the label's height, 10.5, moves its center
    // further up, and 4.9 leads from there to the y of the text.
    expect(labelPosition('top')).toEqual([0, -174 - 10.5 + 4.9])
    expect(labelPosition('bottom')[1]).toBeGreaterThan(174)
    expect(labelPosition('right')[0]).toBeGreaterThan(174)
    expect(labelPosition('left')[0]).toBeLessThan(-174)
  })

  it("has no faults for any text that isn't rejected", () => {
    const pieces = [
      'axis a, b\n',
      'curve x{1, 2}\n',
      'curve y{a: 3, b 0}',
      'ticks 2.5',
      'max 1',
      'min 9',
      ', ',
    ]
    const more = [
      '\n',
      '{',
      '}',
      'axis c["C"]',
      '"s"',
      'graticule polygon\n',
      'showLegend false',
      '0.',
      'title t\n',
    ]
    for (const seed of seeds(300)) {
      const text = randomText(seed, 'radar-beta\n', [...pieces, ...pieces, ...more], 8)
      if (errorOf(text)) continue
      for (const maxWidth of [0, 200])
        expect(svgFaults(renderDiagram(text, { maxWidth }).svg), text).toEqual([])
    }
    // As numbers, 400 nines are Infinity, while 308 nines are still finite but overflow when
    // multiplied by the radius.
    const huge = `radar-beta\naxis a, b\ncurve x{${'9'.repeat(400)}, 1}\ncurve y{${'9'.repeat(308)}, 1}`
    expect(svgFaults(renderDiagram(huge).svg)).toEqual([])
  })
})
