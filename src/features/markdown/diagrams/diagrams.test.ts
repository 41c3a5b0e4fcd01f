/*
 * Tests the path of a diagram from its source to drawable nodes: rendering with a cache, replacing
 * CSS variables with app colors, and parsing the SVG text. The `kiva` renderer is mocked, so most
 * tests decide themselves what it returns, and the clock is fixed because Gantt results depend on
 * it. The render cache isn't cleared between tests, so each test needs source texts that no other
 * test uses.
 */
import { cpuTime } from 'kiva/testing/cpuTime'
import { PixelRatio, Platform } from 'react-native'
import { beforeEach, expect, test, vi } from 'vitest'
import { MONO_FONT } from '@/ui/text/fonts'
import { paletteFor, withAlpha } from '@/ui/theme/theme'
import { parseSvg, type SvgNode } from './parseSvg'
import { cachedVurezadDiagram, maxDiagramRenderScale, renderVurezad } from './renderVurezadDiagram'
import { themeVurezadSvg } from './themeVurezadDiagram'

/**
 * `vi.mock` is moved above the imports, so the function that its factory returns has to be hoisted
 * too.
 */
const render = vi.hoisted(() => vi.fn())
vi.mock('kiva', () => ({ render }))

/**
 * A result that passes the checks, unless `fields` overrides a part of it.
 */
const drawing = (fields: object = {}) => ({
  type: 'flowchart',
  svg: '<svg/>',
  width: 200,
  height: 100,
  ...fields,
})
const colors = paletteFor('light')

// Noon on January 5, since months count from 0. The reset also removes an implementation that an
// earlier test left behind, such as the real renderer.
beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 12) })
  render.mockReset().mockImplementation(() => drawing())
})

test('a diagram is rendered only once, even if that fails', () => {
  // Only the first call throws. If the failure weren't cached, the second call would return a
  // drawing instead of null.
  render.mockImplementationOnce(() => {
    throw new Error('Unknown diagram')
  })
  expect([renderVurezad('once'), renderVurezad('once')]).toEqual([null, null])
  expect(renderVurezad(' two\n')).toMatchObject({ width: 200 })
  // Only the end of a source is trimmed: ' two' keeps its leading space.
  expect(render.mock.calls.map(([text]) => text)).toEqual(['once', ' two'])
  // A hundred newer sources are enough to push ' two' out of the cache, while the newest stays.
  for (let i = 0; i < 100; i++) renderVurezad(`more ${i}`)
  expect([cachedVurezadDiagram(' two\n'), cachedVurezadDiagram('more 99')]).toEqual([
    undefined,
    expect.anything(),
  ])
})

test('an indented diagram with front matter is rendered', async () => {
  const kiva = await vi.importActual<typeof import('kiva')>('kiva')
  render.mockImplementation(kiva.render)
  // The separator indents every line after the empty first one by two spaces, including the `---`
  // lines. The title only appears in the SVG if the front matter is still recognized.
  const lines = ['', '---', 'title: Plan', '---', 'flowchart TD', '  A --> B', '']
  expect(renderVurezad(lines.join('\n  '))?.svg).toContain('Plan')
})

test.each([
  ['no content', { svg: '' }],
  ['no height', { height: 0 }],
  ['an invalid width', { width: Number.NaN }],
  ['a size that exceeds the memory of a phone', { width: 300, height: 170_000 }],
  ['a very long text', { svg: 'x'.repeat(300_001) }],
])('a result with %s is rejected', (name, fields) => {
  // Each row spoils one field of an accepted result. Its name doubles as the source, which gives
  // every row its own cache entry.
  render.mockReturnValue(drawing(fields))
  expect(renderVurezad(name)).toBeNull()
})

// With 3 pixels per unit, 100 × 50 can have the full zoom of 5. A width of 390 at 3.5 makes 4,095
// pixels, so there the side length sets the limit. 390 × 700 at 1.8 makes 2,106 × 3,780, nearly 8
// million pixels, so there the area does.
test('diagrams are painted larger for zooming, up to the limits of the phone', () => {
  expect(maxDiagramRenderScale(390, 100, 5)).toBe(1)
  vi.spyOn(Platform, 'OS', 'get').mockReturnValue('android')
  vi.spyOn(PixelRatio, 'get').mockReturnValue(3)
  expect([
    maxDiagramRenderScale(100, 50, 5),
    maxDiagramRenderScale(390, 30, 5),
    maxDiagramRenderScale(390, 700, 5),
  ]).toEqual([5, expect.closeTo(3.5, 1), expect.closeTo(1.8, 1)])
  // The scale doesn't drop below 1, even for a picture that is 9,000 pixels wide without
  // enlargement.
  expect(maxDiagramRenderScale(3000, 3000, 5)).toBe(1)
  // Puts the real platform and pixel ratio back for the tests below.
  vi.restoreAllMocks()
})

// The arrays hold day, hour and minute. Without a time format only the date counts, so noon and
// 23:59 share a result and midnight starts a new one. Hours and minutes in `dateFormat` or
// `axisFormat` shorten that to a minute.
test.each([
  ['day', 'gantt', [5, 23, 59], [6, 0, 0]],
  ['minute', 'gantt\ndateFormat HH:mm', [5, 12, 0], [5, 12, 1]],
  ['minute', 'gantt\n  axisFormat %H:%M', [5, 12, 0], [5, 12, 1]],
] as const)(
  'a diagram that shows the current %s is rendered again when it changes: %j',
  (_, plan, same, next) => {
    render.mockReturnValue(drawing({ type: 'gantt' }))
    // This first render happens at noon, the time set in `beforeEach`.
    renderVurezad(plan)
    vi.setSystemTime(new Date(2026, 0, ...same))
    renderVurezad(plan)
    expect(render).toHaveBeenCalledTimes(1)
    vi.setSystemTime(new Date(2026, 0, ...next))
    renderVurezad(plan)
    expect(render).toHaveBeenCalledTimes(2)
  },
)

test('a Gantt chart with thousands of empty lines is rendered quickly', () => {
  // With the renderer mocked, the measured time is spent on the app's own handling of the source.
  // A pattern that rescans the run of line breaks from each position would take far too long.
  render.mockReturnValue(drawing({ type: 'gantt' }))
  expect(cpuTime(() => renderVurezad(`gantt${'\n'.repeat(45_000)}section A`))).toBeLessThan(300)
})

const root = (style: string, content: string) => `<svg viewBox="0 0 9 9" style="${style}">${content}</svg>`

test('all colors of a diagram are replaced by colors of the app', () => {
  const style =
    'max-width:100%;--_fg:var(--kiva-fg,#1f1f1f);--_b: var(--kiva-border,#8a8a8a) ;--kiva-series-1:red;font:16px x'
  // These cover a variable that leads to an app color, one set by the diagram itself, one with
  // only a fallback, a radius, and one with neither value nor fallback, which becomes empty. The
  // `var()` in the text after the last path must stay, because it is content.
  const shapes = [
    '<path fill="var(--_fg)" stroke="var(--_b)"/>',
    '<path fill="var(--kiva-series-1,#4c78a8)" stroke="var( --kiva-series-2 , rgb(1,2,3))"/>',
    '<path style="rx:var(--kiva-radius,9px);fill:var(--other)"/>var(--_fg)',
  ]
  expect(themeVurezadSvg(root(style, shapes.join('')), colors)).toBe(
    `<svg viewBox="0 0 9 9"><path fill="${colors.ink}" stroke="${withAlpha(colors.ink, 0.28)}"/>` +
      '<path fill="red" stroke=" rgb(1,2,3)"/><path style="rx:4;fill:"/>var(--_fg)</svg>',
  )
})

test('texts use the default font size of the diagram', () => {
  // A size of 16 is left out, since `DiagramPicture` already starts from it. Other sizes are kept
  // on the root.
  const sized = (size: number) =>
    parseSvg(themeVurezadSvg(root(`--a:red;font:${size}px x`, '<text>a</text>'), colors))
  expect([10.5, 16].map(size => sized(size)!.props.fontSize)).toEqual([10.5, undefined])
})

test('colors that refer to themselves or each other are resolved quickly', () => {
  // `--a` and `--b` each name the other 40 times, so plain substitution would never end.
  const tangled = Array.from({ length: 40 }, () => 'var(--b)').join(' ')
  const style = `--a:${tangled};--b:${tangled.replaceAll('--b', '--a')}`
  // No loop here, but each of the eight variables names the next one 50 times. Full expansion
  // would give 50^8, about 39 trillion, copies of `red`.
  const chain = 'abcdefgh'.replace(
    /./g,
    (name, at: number) => `--${name}:${`var(--${'bcdefghi'[at]})`.repeat(50)};`,
  )
  const drawings = [
    root(style, '<path fill="var(--a,red)"/>'.repeat(100)),
    root(`${chain}--i:red`, '<path fill="var(--a)"/>'),
  ]
  expect(cpuTime(() => drawings.map(svg => themeVurezadSvg(svg, colors)))).toBeLessThan(500)
  // A variable that refers to itself counts as unset there, so its fallback applies.
  expect(themeVurezadSvg(root('--a:var(--a,red)', '<path fill="var(--a)"/>'), colors)).toContain('fill="red"')
})

test('texts, styles, sizes and nested SVGs are parsed as browsers would show them', () => {
  const svg = root(
    '',
    '<title>No</title> <rect fill="red" style="fill:blue;rx:4"/>' +
      '<text x="1.5" font-size="12px" class="a">R&amp;D  &lt;1&gt;<tspan baseline-shift="sub" font-size="smaller">2</tspan></text>' +
      '<svg x="10" y="20" width="12" height="12" viewBox="0 0 24 24"><path d="M0,0"/></svg>' +
      '<foreignObject><p>No</p></foreignObject>',
  )
  // `rest` must be empty: the title, the foreign object and the blanks between shapes leave no
  // nodes.
  const [rect, text, icon, ...rest] = parseSvg(svg)!.children
  expect(rect).toMatchObject({ tag: 'rect', props: { fill: 'blue', rx: 4 } })
  // The first of two spaces becomes a no-break space, so that both stay visible. `smaller` divides
  // the parent's size by 1.2: 12 / 1.2 = 10.
  expect(text).toEqual({
    tag: 'text',
    props: { x: 1.5, fontSize: 12 },
    children: [
      'R&D\u00a0 <1>',
      { tag: 'tspan', props: { baselineShift: 'sub', fontSize: 10 }, children: ['2'] },
    ],
  })
  // The 24-unit box has to fit into 12 units, hence the scale of 0.5.
  expect(icon).toMatchObject({ tag: 'g', props: { transform: 'translate(10,20) scale(0.5)' } })
  expect(rest).toEqual([])
})

test('values that would crash the phone are left out, and mixed colors are computed', () => {
  // An invalid declaration must not displace a valid attribute: `stroke-width:thick` is dropped
  // and the attribute's 2 remains.
  const invalidStyle =
    'stroke-width:thick;stroke-dasharray:5 a;rx:1rem;font-size:large;letter-spacing:calc(1px + 1em);' +
    'font-weight:heavy;font-style:slanted;text-decoration:underline dotted;fill:red'
  const validStyle =
    'stroke-width:.5em;stroke-dasharray:5px, 2;font-weight:600;font-style:italic;text-decoration:underline'
  // A quarter of white over black is 0.25 × 255 = 63.75, rounded to 64.
  const halo = 'color-mix(in srgb,#000000 75%,#ffffff)'
  const svg = root(
    '',
    `<text stroke-width="2" style="${invalidStyle}"/><text style="${validStyle}" stroke="${halo}"/>`,
  )
  expect(parseSvg(svg)!.children).toMatchObject([
    { props: { strokeWidth: 2, fill: 'red' } },
    {
      props: { strokeWidth: '.5em', strokeDasharray: '5px, 2', fontWeight: 600, stroke: 'rgba(64,64,64,1)' },
    },
  ])
  // `toMatchObject` ignores extra props, so the exact list of keys is what proves that the invalid
  // values are gone.
  expect(Object.keys((parseSvg(svg)!.children[0] as SvgNode).props)).toEqual(['strokeWidth', 'fill'])
})

test.each<[written: string, drawn: string]>([
  ['LightBlue', 'lightblue'],
  ['#ABC', '#abc'],
  ['hsl(120deg 100% 25% / 50%)', 'rgba(0,128,0,0.5)'],
  ['none', 'none'],
  ['url(#a)', 'url(#a)'],
  ['lightorange', 'white'],
  ['#12345', 'white'],
  ['oklch(70% 0.1 200)', 'rgba(64,177,183,1)'],
  ['currentcolor', 'white'],
  ['color-mix(in srgb,red,blue)', 'rgba(128,0,128,1)'],
  ['light-dark(red,blue)', 'white'],
])('the fill color %s is converted to %s', (cssColor, expectedColor) => {
  // The white attribute shows through whenever the style's color is rejected. That includes valid
  // CSS that depends on its surroundings, such as `currentcolor` and `light-dark()`.
  const svg = root('', `<rect fill="white" style="fill:${cssColor}"/>`)
  expect(parseSvg(svg)!.children).toMatchObject([{ props: { fill: expectedColor } }])
})

test("code uses the phone's monospace font, which it was measured with", () => {
  // The whole font list is replaced, not just its generic name.
  const svg = root('', '<text style="font-family:Consolas,monospace;">a</text>')
  expect(parseSvg(svg)!.children).toMatchObject([{ props: { fontFamily: MONO_FONT } }])
})

// The same letters inside path data make the next test's first SVG invalid, so the check has to
// tell names and references from numbers.
test('names may contain words such as "NaN" and "undefined"', () => {
  const svg = root('', '<g data-id="isNaN" class="undefined"><use id="a-NaN"/><path fill="url(#a-NaN)"/></g>')
  expect(parseSvg(svg)).not.toBeNull()
})

// Damaged input gives null for the whole drawing rather than a partial one, and `VurezadBlock`
// then shows its fallback.
test.each([
  ['an invalid number', root('', '<path d="MNaN,0"/>')],
  ['an unclosed element', '<svg><g></svg>'],
  ['two root elements', '<svg></svg><svg></svg>'],
  ['no elements', 'plain'],
])("an SVG with %s isn't rendered", (_, svg) => expect(parseSvg(svg)).toBeNull())
