/*
 * Exercises `render` end to end and examines the returned SVG, size, links or errors; only series
 * colors are tested apart, by calling `createSeriesPalette` directly. Errors go through `errorOf`,
 * which turns a throw into a value that matchers can inspect. The title cases pass
 * `fallbackMeasurer`, so that their text widths come from one known measurer. No case changes
 * state that another one reads.
 */
import { describe, expect, it } from 'vitest'
import { fallbackMeasurer } from '../drawing/widths.ts'
import { type KivaError, parse, render } from '../index.ts'
import { createSeriesPalette } from './createSeriesPalette.ts'

/**
 * Gives undefined when nothing is thrown, so a missing error makes `toMatchObject` fail instead of
 * letting the test pass.
 */
const errorOf = (text: string, options = {}) => {
  try {
    render(text, options)
  } catch (error) {
    return error as KivaError
  }
  return undefined
}

it.each([
  ['flowchart TD\nA --> B', true],
  ['classDiagram\nA --> B', true],
  ['sequenceDiagram\nA ->> B: Go', true],
  ['block\nA', true],
  ['gitGraph\ncommit', true],
  ['C4Context\nSystem(a, "A")', true],
  ['architecture-beta\nservice a(server)[A]', true],
  ['flowchart LR\nReceive --> Validate --> Convert --> Store', false],
])('a long title is wrapped only if it is wider than the diagram: %j', (diagram, isWrapped) => {
  const title = 'How the nightly import validates, converts and stores orders'
  const { svg, width } = render(`---\ntitle: ${title}\n---\n${diagram}`, { measurer: fallbackMeasurer })
  // Both facts have to agree with the flag: a wrapped title keeps the drawing within 340 and no
  // longer occurs in the SVG as one unbroken string. The four boxes in a row of the last case are
  // wide enough to keep it whole.
  expect([width <= 340, !svg.includes(title)]).toEqual([isWrapped, isWrapped])
})

it.each(['gantt\ndateFormat YYYY-MM-DD\nDesign :2027-01-04, 3d', 'venn-beta\nset A'])(
  'a long title makes the chart higher instead of wider: %j',
  diagram => {
    const draw = (title: string) =>
      render(`---\ntitle: ${title}\n---\n${diagram}`, { measurer: fallbackMeasurer, maxWidth: 358 })
    const [short, long] = [draw('Plan'), draw('Plan for the new import of orders, invoices and returns')]
    // The chart itself may need more than 358, and then its width with the short title is the
    // bound.
    expect(long.width).toBeLessThanOrEqual(Math.max(short.width, 358))
    expect(long.height).toBeGreaterThan(short.height)
  },
)

describe('an info diagram', () => {
  it('is drawn from text or from its model', () => {
    const { svg, width, height, type, links } = render('info')
    expect([type, height, links]).toEqual(['info', 40, []])
    expect(svg).toMatch(
      new RegExp(`^<svg [^>]* width="${width}" height="40" [^>]*>.*>Kiva v1.13.0</text></svg>$`),
    )
    expect(render('info showInfo').svg).toBe(svg)
    expect(render(parse('info')).svg).toBe(svg)
  })

  it('shows its own title, or the one from the front matter', () => {
    const front = '---\ntitle: Front\n---\ninfo'
    expect(render(front).svg).toContain('>Front</tspan>')
    expect(render(`${front}\ntitle Library\naccTitle: Build info`).svg).toMatch(
      /<title id="kiva-title">Build info<.*>Library<\/tspan>/,
    )
  })

  it('reports errors with their position', () => {
    expect(errorOf('info x')).toMatchObject({ code: 'syntax', type: 'info', line: 1, column: 6 })
    expect(errorOf('info', { outputLimit: 100 })).toMatchObject({
      code: 'limit',
      message: 'Diagram output is longer than the limit of 100 characters.',
    })
    // An empty object is neither text nor a model that `parse` returned.
    expect(() => render({})).toThrow(TypeError)
  })

  it('adapts to the width of the page, unless it is configured not to', () => {
    const fixed = '---\nconfig:\n  info:\n    useMaxWidth: false\n---\ninfo'
    expect(render('info').svg).toContain('style="max-width:100%;')
    expect(render(fixed).svg).not.toContain('max-width')
    // The caller's option wins over the configuration.
    expect(render(fixed, { responsive: true }).svg).toContain('max-width')
  })
})

describe('series colors', () => {
  const styleOf = (type: string, themeVariables: object) =>
    createSeriesPalette(type, { themeVariables }).style
  // The number in a variable's name isn't always that of the series: `pie3` colors series 3, but
  // `git1` colors series 2, because the git names start at 0. The two plot colors alternate over
  // 12 series, and the commas inside `rgb(1,2,3)` don't separate them.
  it.each([
    ['pie', { pie3: 'red' }, ';--kiva-series-3:red'],
    ['pie', { pie1: 'url(x)', pie2: 'var(--other)' }, ''],
    ['gantt', { pie1: 'red' }, ''],
    ['gitGraph', { git1: 'red' }, ';--kiva-series-2:red;--kiva-series-10:red'],
    [
      'xychart',
      { xyChart: { plotColorPalette: 'rgb(1,2,3), #fff' } },
      Array.from({ length: 12 }, (_, i) => `;--kiva-series-${i + 1}:${i % 2 ? '#fff' : 'rgb(1,2,3)'}`).join(
        '',
      ),
    ],
  ])('come from valid theme variables of the diagram type: %s, %j', (type, theme, style) =>
    expect(styleOf(type, theme)).toBe(style),
  )
})

// Markdown reads double underscores as bold, which would drop them from such names.
it.each([
  ['stateDiagram-v2\n__start__ --> agent', '__start__'],
  ['erDiagram\nQUERY {\n  string __typename__\n}', '__typename__'],
  ['requirementDiagram\nelement __init__ {\n  type: module\n}', '__init__'],
])('underscores of names are shown: %j', (text, name) => expect(render(text).svg).toContain(`>${name}<`))

it('other markup in the name of a state still works', () =>
  expect(render('stateDiagram-v2\n**Ready** --> Done').svg).toContain('>Ready<'))
