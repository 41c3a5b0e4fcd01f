// @vitest-environment happy-dom
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { BrandGlyphIcon, GlyphIcon, Icon, TARN_ICONS } from './Icon'

/**
 * Parses the static markup into a detached element, so that tests can query it like a page. A
 * component that returns null leaves `innerHTML` empty.
 */
function draw(node: React.ReactNode): HTMLElement {
  const host = document.createElement('div')
  host.innerHTML = renderToStaticMarkup(node)
  return host
}

/**
 * Lists the elements inside the svg in document order, which is the drawing order. The tests below
 * rely on this when they compare arrays.
 */
const shapes = (host: HTMLElement) => [...host.querySelectorAll('svg *')]
const strokeWidths = (host: HTMLElement) => shapes(host).map(shape => shape.getAttribute('stroke-width'))

test('an icon is drawn slightly larger than its layout box', () => {
  const search = draw(<Icon name="search" color="#123456" />)
  // The default size is 20, and 20 × 1.14 = 22.8. The waveform below sets `opticalScale` to 1 and
  // therefore stays at 20.
  expect(search.querySelector('svg')?.getAttribute('width')).toBe('22.8')
  expect(shapes(search)[0]?.getAttribute('stroke')).toBe('#123456')
  expect(strokeWidths(search)).toEqual(['1.5'])
  const waveform = draw(<Icon name="waveform" />)
  expect(waveform.querySelector('svg')?.getAttribute('width')).toBe('20')
  expect(waveform.querySelectorAll('rect')).toHaveLength(5)
})

test('`strokeWidth` changes strokes and leaves filled shapes alone', () => {
  expect(strokeWidths(draw(<Icon name="search" strokeWidth={3} />))).toEqual(['3'])
  // Zero is a real width. It would be lost if the fallback to the drawing's own width used `||`
  // instead of `??`.
  expect(strokeWidths(draw(<Icon name="search" strokeWidth={0} />))).toEqual(['0'])
  expect(strokeWidths(draw(<Icon name="compose" strokeWidth={3} />))).toEqual([null])
  // This icon draws the same dots twice, first filled and then stroked, so only the second shape
  // has a width.
  expect(strokeWidths(draw(<Icon name="more" strokeWidth={3} />))).toEqual([null, '3'])
})

// "toString" exists on every plain object through its prototype, so a lookup without
// `Object.hasOwn` would find a function here.
test.each(['', 'toString', 'Search'])('the unknown icon name %j renders nothing', name => {
  expect(draw(<Icon name={name} />).innerHTML).toBe('')
})

test('an unknown shape is skipped, and the others are rendered', () => {
  const [shape] = TARN_ICONS.search.elements
  const unknownShape = { ...shape!, tag: 'script' as 'path' }
  const host = draw(<GlyphIcon descriptor={{ ...TARN_ICONS.search, elements: [unknownShape, shape!] }} />)
  expect(shapes(host).map(({ tagName }) => tagName.toLowerCase())).toEqual(['path'])
})

test('a brand icon has the given color, unless it has colors of its own', () => {
  const path = (fill: string) => ({ tag: 'path' as const, attrs: { d: 'M0 0h1', fill } })
  const elements = [path('none'), path('#00ff00'), path('currentColor')]
  const fills = (multicolor: boolean) =>
    shapes(draw(<BrandGlyphIcon viewBox="0 0 1 1" color="#ff0000" {...{ elements, multicolor }} />)).map(
      shape => shape.getAttribute('fill'),
    )
  // Without `multicolor`, even "none" is replaced by the given color. With it, only "currentColor"
  // is.
  expect(fills(false)).toEqual(['#ff0000', '#ff0000', '#ff0000'])
  expect(fills(true)).toEqual(['none', '#00ff00', '#ff0000'])
})
