/*
 * Tests Cynefin diagrams from the parsed model to the finished SVG. Parser tests compare the model
 * or the error message, while drawing tests render a text and inspect the SVG with regular
 * expressions, because the layout isn't part of the result. One test calls the boundary functions
 * directly with small numbers. The last one feeds random combinations of syntax to the renderer
 * and looks for faults in the output.
 */
import { describe, expect, it } from 'vitest'
import { parse } from '../../index.ts'
import { parsePathData, polylineCrossesBox } from '../../svg/polyline.ts'
import { seeds } from '../../testing/random.ts'
import { errorOf, randomText, renderDiagram, svgFaults } from '../../testing/renderDiagram.ts'
import { jitteredBoundary, reversedCurveText, VERTICAL_BOUNDARY_JITTER } from './boundarySvgPaths.ts'
import type { CynefinModel } from './parseCynefin.ts'

/**
 * The cast is not checked at run time, so the text must be a Cynefin diagram.
 */
const modelOf = (text: string) => parse(text) as unknown as CynefinModel
/**
 * Adds the header line, so the texts of the drawing tests start with the content.
 */
const draw = (text: string, options = {}) => renderDiagram(`cynefin-beta\n${text}`, options)

describe('the parser', () => {
  // Besides the joined blocks, this covers an item on the header line, an escaped quote, and blank
  // lines between items. The transition from `clear` to itself is dropped, and an empty label
  // counts as no label.
  it('reads items on any line, and joins several blocks of the same domain', () => {
    const { domains, transitions, title } = modelOf(
      'cynefin-beta: complex "A"\nclear "x" \'y\\\'s\'\n\n  "z"\ntitle  My   title\ncomplex\n\n  "B"\ncomplex-->clear : "go"\nclear --> clear\nclear --> complex : ""',
    )
    expect(title).toBe('My title')
    expect([...domains.values()].map(({ name, items }) => [name, items.map(({ label }) => label)])).toEqual([
      ['complex', ['A', 'B']],
      ['clear', ['x', "y's", 'z']],
    ])
    expect(transitions).toEqual([
      { from: 'complex', to: 'clear', label: 'go' },
      { from: 'clear', to: 'complex' },
    ])
  })

  it.each([
    ['cynefin-beta :', 'Expecting a domain, a transition, a title, or a line break but found `:`.'],
    ['cynefin-beta\nclear: "a"', 'Expecting a domain, a transition, a title, or a line break but found `:`.'],
    [
      'cynefin-beta\nclear --> complex clear',
      'Expecting a line break or the end of input but found `clear`.',
    ],
    ['cynefin-beta\nclear -->', "Expecting token of type 'DOMAIN_NAME' but found"],
    ['cynefin-beta\ncomplexity', 'Lexical error on line 2.'],
  ])('rejects %j', (text, message) => {
    // Compares a part of the message, so an expected text may stop before the end, as the one for
    // `clear -->` does.
    expect(errorOf(text)?.message).toContain(message)
  })
})

describe('the drawing', () => {
  it('has a minimum size, and grows with its items', () => {
    expect(draw('')).toMatchObject({ width: 656, height: 456 })
    // A configured width of 50 is below the minimum, so the result is as wide as without it.
    expect(draw('', { config: { cynefin: { width: 50 } } })).toMatchObject({ width: 656 })
    expect(draw(`complex ${'"an item" '.repeat(10)}`).height).toBeGreaterThan(700)
  })

  it('is always the same for the same seed', () => {
    const withPrefix = (idPrefix: string, cynefin = {}) => draw('', { idPrefix, config: { cynefin } }).svg
    expect(withPrefix('a')).toBe(withPrefix('a'))
    expect(withPrefix('a')).not.toBe(withPrefix('b'))
    // With a fixed seed, different prefixes give identical SVGs. The prefix thus leaves no other
    // trace here, and the difference in the line above comes from the random shapes.
    expect(withPrefix('a', { seed: 5 })).toBe(withPrefix('b', { seed: 5 }))
  })

  it('has boundaries that meet in the middle, and that can be drawn in both directions', () => {
    // For a vertical boundary, the deviating coordinate comes first in each pair. The pinned end
    // is therefore exactly (100, 40), while the x of the first point is shifted.
    const points = jitteredBoundary(0, 40, 100, 1, 8, { ...VERTICAL_BOUNDARY_JITTER, pinned: 'end' })
    expect(points.slice(-2)).toEqual([100, 40])
    expect(points[0]).not.toBe(100)
    // An amplitude of 0 removes the randomness. The length of 40 is split into four segments of
    // 10, so both control points of the first one are at y = 5.
    expect(
      jitteredBoundary(0, 40, 100, 1, 0, { ...VERTICAL_BOUNDARY_JITTER, pinned: 'end' }).slice(0, 8),
    ).toEqual([...[100, 0, 100, 5], ...[100, 5, 100, 10]])
    expect(reversedCurveText([0, 1, 2, 3, 4, 5, 6, 7])).toBe('C4,5 2,3 0,1')
  })

  it("shows the number of items that don't fit in the middle", () => {
    const { svg } = draw('confusion "a" "b" "c" "d" "e"')
    // Three of the five items are visible, and the badge for the other two makes four. The pattern
    // has no closing quote, so it matches the overflow badge too.
    expect(svg.match(/class="kiva-node/g)).toHaveLength(4)
    expect(svg).toMatch(/kiva-cynefin-overflow">.*\+2 more</)
  })

  it('can hide the descriptions of domains', () => {
    const config = { cynefin: { showDomainDescriptions: false } }
    expect(draw('', { config }).svg).not.toContain('Respond')
    // The string 'false' is not the boolean, so the descriptions stay.
    expect(draw('', { config: { cynefin: { showDomainDescriptions: 'false' } } }).svg).toContain('Respond')
  })

  it('bends arrows around the middle, and around each other', () => {
    const { svg } = draw('complex --> clear\nclear --> complex\nchaotic --> confusion')
    // Captures the start point and the control point of each quadratic curve. The distance of the
    // control point from the center shows how far the arrow bends.
    const curves = [...svg.matchAll(/d="M([-\d.]+),([-\d.]+)Q([-\d.]+),([-\d.]+) /g)].map(match =>
      match.slice(1).map(Number),
    )
    expect(curves).toHaveLength(3)
    // Half of the minimum size, 656 by 456, which the drawing has without items.
    const [cx, cy] = [328, 228]
    const distanceOf = ([, , x, y]: number[]) => Math.hypot(x! - cx, y! - cy)
    expect(distanceOf(curves[0]!)).toBeGreaterThan(88)
    expect(distanceOf(curves[1]!)).toBeGreaterThan(distanceOf(curves[0]!) + 20)
  })

  it('bends arrows around the ends of the short arrows to and from the middle', () => {
    const longItem = '"Performance tuning of the search" '
    const { svg } = draw(
      `complex "A request" ${longItem} "Migration" "Alert"\ncomplicated ${longItem.repeat(4)}\n` +
        'chaotic "Migration" "A request"\nclear "Leave" "Leave"\nconfusion "Culture" "Audit"\n' +
        'complicated --> chaotic\ncomplex --> confusion',
    )
    // Relies on the edges being written in the order of the transitions: the one between the outer
    // domains first, then the one to the middle.
    const [long, short] = [...svg.matchAll(/<g class="kiva-edge" data-id="[^"]*"><path d="([^"]*)"/g)].map(
      ([, data]) => parsePathData(data!),
    )
    // Takes the start point of the short arrow. The long arrow must stay out of a square of 10 by
    // 10 around it.
    const [x, y] = short!
    expect(polylineCrossesBox(long!, x! - 5, y! - 5, x! + 5, y! + 5)).toBe(false)
  })

  it('keeps the line of short arrows visible', () => {
    const { svg } = draw('complex\n  "Look"\nconfusion\n  "Who knows"\nconfusion --> complex')
    // Captures the start and the end of the curve and skips its control point, to measure the
    // distance that the arrow spans.
    const [x1, y1, x2, y2] = /data-id="confusion-complex"><path d="M([^,]*),([^Q]*)Q[^ ]* ([^,]*),([^"]*)"/
      .exec(svg)!
      .slice(1)
      .map(Number) as [number, number, number, number]
    expect(Math.hypot(x2 - x1, y2 - y1)).toBeGreaterThan(10)
  })

  it("has no faults for any text that isn't rejected", () => {
    const pieces = ['complex', ' clear', 'chaotic\n', ' --> ', ' : ', '"a"', '\n', "'b'", 'title x\n', '%%']
    for (const seed of seeds(300)) {
      const text = randomText(seed, 'cynefin-beta\n', pieces, 8)
      // Rejected texts are skipped, since they have no drawing. Passing `text` as the message
      // shows the failing input.
      if (!errorOf(text)) expect(svgFaults(renderDiagram(text).svg), text).toEqual([])
    }
  })
})
