import { cpuTime } from 'kiva/testing/cpuTime'
import { PixelRatio, Platform } from 'react-native'
import { beforeEach, expect, test, vi } from 'vitest'
import { MONO_FONT } from '@/ui/text/fonts'
import { paletteFor, withAlpha } from '@/ui/theme/theme'
import { parseSvg, type SvgNode } from './parseSvg'
import { cachedVurezadDiagram, maxDiagramRenderScale, renderVurezad } from './renderVurezad'
import { themeVurezadSvg } from './themeVurezadSvg'

const render = vi.hoisted(() => vi.fn())
vi.mock('kiva', () => ({ render }))

const drawing = (fields: object = {}) => ({
  type: 'flowchart',
  svg: '<svg/>',
  width: 200,
  height: 100,
  ...fields,
})
const colors = paletteFor('light')

beforeEach(() => {
  vi.useFakeTimers({ now: new Date(2026, 0, 5, 12) })
  render.mockReset().mockImplementation(() => drawing())
})

test('a text is drawn once, also when it cannot be', () => {
  render.mockImplementationOnce(() => {
    throw new Error('Unknown diagram')
  })
  expect([renderVurezad('once'), renderVurezad('once')]).toEqual([null, null])
  expect(renderVurezad(' two\n')).toMatchObject({ width: 200 })
  expect(render.mock.calls.map(([text]) => text)).toEqual(['once', 'two'])
  for (let i = 0; i < 100; i++) renderVurezad(`more ${i}`)
  expect([cachedVurezadDiagram(' two\n'), cachedVurezadDiagram('more 99')]).toEqual([
    undefined,
    expect.anything(),
  ])
})

test.each([
  ['no picture', { svg: '' }],
  ['no height', { height: 0 }],
  ['a size that is no number', { width: Number.NaN }],
  ['more than a phone can paint', { width: 300, height: 170_000 }],
  ['too long a text', { svg: 'x'.repeat(300_001) }],
])('%s is no drawing', (name, fields) => {
  render.mockReturnValue(drawing(fields))
  expect(renderVurezad(name)).toBeNull()
})

test('what two fingers may enlarge is painted larger, as far as a phone can paint', () => {
  expect(maxDiagramRenderScale(390, 100, 5)).toBe(1)
  vi.spyOn(Platform, 'OS', 'get').mockReturnValue('android')
  vi.spyOn(PixelRatio, 'get').mockReturnValue(3)
  expect([
    maxDiagramRenderScale(100, 50, 5),
    maxDiagramRenderScale(390, 30, 5),
    maxDiagramRenderScale(390, 700, 5),
  ]).toEqual([5, expect.closeTo(3.5, 1), expect.closeTo(1.8, 1)])
  expect(maxDiagramRenderScale(3000, 3000, 5)).toBe(1)
  vi.restoreAllMocks()
})

test.each([
  ['day', 'gantt', [5, 23, 59], [6, 0, 0]],
  ['minute', 'gantt\ndateFormat HH:mm', [5, 12, 0], [5, 12, 1]],
  ['minute', 'gantt\n  axisFormat %H:%M', [5, 12, 0], [5, 12, 1]],
] as const)('a drawing that shows the %s is made anew with the next: %j', (_, plan, same, next) => {
  render.mockReturnValue(drawing({ type: 'gantt' }))
  renderVurezad(plan)
  vi.setSystemTime(new Date(2026, 0, ...same))
  renderVurezad(plan)
  expect(render).toHaveBeenCalledTimes(1)
  vi.setSystemTime(new Date(2026, 0, ...next))
  renderVurezad(plan)
  expect(render).toHaveBeenCalledTimes(2)
})

test('a plan of empty lines does not hold up the phone', () => {
  render.mockReturnValue(drawing({ type: 'gantt' }))
  expect(cpuTime(() => renderVurezad(`gantt${'\n'.repeat(45_000)}section A`))).toBeLessThan(300)
})

const root = (style: string, content: string) => `<svg viewBox="0 0 9 9" style="${style}">${content}</svg>`

test('every colour of a drawing becomes one of the app', () => {
  const style =
    'max-width:100%;--_fg:var(--kiva-fg,#1f1f1f);--_b: var(--kiva-border,#8a8a8a) ;--kiva-series-1:red;font:16px x'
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

test('texts have the size that the diagram gives them all', () => {
  const sized = (size: number) =>
    parseSvg(themeVurezadSvg(root(`--a:red;font:${size}px x`, '<text>a</text>'), colors))
  expect([10.5, 16].map(size => sized(size)!.props.fontSize)).toEqual([10.5, undefined])
})

test('a colour that refers to itself costs nothing', () => {
  const tangled = Array.from({ length: 40 }, () => 'var(--b)').join(' ')
  const style = `--a:${tangled};--b:${tangled.replaceAll('--b', '--a')}`
  const chain = 'abcdefgh'.replace(
    /./g,
    (name, at: number) => `--${name}:${`var(--${'bcdefghi'[at]})`.repeat(50)};`,
  )
  const drawings = [
    root(style, '<path fill="var(--a,red)"/>'.repeat(100)),
    root(`${chain}--i:red`, '<path fill="var(--a)"/>'),
  ]
  expect(cpuTime(() => drawings.map(svg => themeVurezadSvg(svg, colors)))).toBeLessThan(500)
  expect(themeVurezadSvg(root('--a:var(--a,red)', '<path fill="var(--a)"/>'), colors)).toContain('fill="red"')
})

test('the drawing is read as it is meant: text, styles, sizes and inner pictures', () => {
  const svg = root(
    '',
    '<title>No</title> <rect fill="red" style="fill:blue;rx:4"/>' +
      '<text x="1.5" font-size="12px" class="a">R&amp;D  &lt;1&gt;<tspan baseline-shift="sub" font-size="smaller">2</tspan></text>' +
      '<svg x="10" y="20" width="12" height="12" viewBox="0 0 24 24"><path d="M0,0"/></svg>' +
      '<foreignObject><p>No</p></foreignObject>',
  )
  const [rect, text, icon, ...rest] = parseSvg(svg)!.children
  expect(rect).toMatchObject({ tag: 'rect', props: { fill: 'blue', rx: 4 } })
  expect(text).toEqual({
    tag: 'text',
    props: { x: 1.5, fontSize: 12 },
    children: [
      'R&D\u00a0 <1>',
      { tag: 'tspan', props: { baselineShift: 'sub', fontSize: 10 }, children: ['2'] },
    ],
  })
  expect(icon).toMatchObject({ tag: 'g', props: { transform: 'translate(10,20) scale(0.5)' } })
  expect(rest).toEqual([])
})

test('what the phone would end the app at is left out, and what it cannot mix is mixed', () => {
  const odd =
    'stroke-width:thick;stroke-dasharray:5 a;rx:1rem;font-size:large;letter-spacing:calc(1px + 1em);' +
    'font-weight:heavy;font-style:slanted;text-decoration:underline dotted;fill:red'
  const sound =
    'stroke-width:.5em;stroke-dasharray:5px, 2;font-weight:600;font-style:italic;text-decoration:underline'
  const halo = 'color-mix(in srgb,#000000 75%,#ffffff)'
  const svg = root('', `<text stroke-width="2" style="${odd}"/><text style="${sound}" stroke="${halo}"/>`)
  expect(parseSvg(svg)!.children).toMatchObject([
    { props: { strokeWidth: 2, fill: 'red' } },
    {
      props: { strokeWidth: '.5em', strokeDasharray: '5px, 2', fontWeight: 600, stroke: 'rgba(64,64,64,1)' },
    },
  ])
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
])('a shape filled with %s is %s', (written, drawn) => {
  const svg = root('', `<rect fill="white" style="fill:${written}"/>`)
  expect(parseSvg(svg)!.children).toMatchObject([{ props: { fill: drawn } }])
})

test('code is set in the letters of the phone that it was measured in', () => {
  const svg = root('', '<text style="font-family:Consolas,monospace;">a</text>')
  expect(parseSvg(svg)!.children).toMatchObject([{ props: { fontFamily: MONO_FONT } }])
})

test('names may be words for broken numbers', () => {
  const svg = root('', '<g data-id="isNaN" class="undefined"><use id="a-NaN"/><path fill="url(#a-NaN)"/></g>')
  expect(parseSvg(svg)).not.toBeNull()
})

test.each([
  ['a number that is none', root('', '<path d="MNaN,0"/>')],
  ['an element that never ends', '<svg><g></svg>'],
  ['two drawings', '<svg></svg><svg></svg>'],
  ['something else', 'plain'],
])('%s is not drawn', (_, svg) => expect(parseSvg(svg)).toBeNull())
