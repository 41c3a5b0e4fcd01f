/*
 * Typesets TeX through `texToSvg` and checks the sizes, the markup, the formulas that must be
 * refused and the cache. The tests share one module-level cache, so a formula that was typeset
 * earlier may be answered from it.
 */
import { cpuTime } from 'kiva/testing/cpuTime'
import { expect, test } from 'vitest'
import { exToPx, isFormulaCached, texToSvg } from './formula'

test('a formula becomes an SVG that takes its size and color from the caller', () => {
  const inline = texToSvg('\\frac{a}{b}', false)!
  const display = texToSvg('\\frac{a}{b}', true)!
  expect(display.heightEx).toBeGreaterThan(inline.heightEx)
  expect(inline.depthEx).toBeGreaterThan(0)
  // `viewBox` directly after `xmlns` shows that the fixed width, height and style were removed.
  expect(inline.xml).toMatch(/^<svg xmlns="[^"]+" viewBox="[^"]+"><g stroke="currentColor"/)
  // 10 ex * 16 * 0.442 = 70.72.
  expect(exToPx(10, 16)).toBeCloseTo(70.72)
})

// The nested macros would expand to 90 * 90 * 90 = 729,000 letters.
test.each([
  ['an unclosed brace', '\\frac{a'],
  ['a misplaced "&"', 'a & b'],
  // Without limits, each of these would take minutes.
  ['a recursive macro', '\\def\\a{\\a\\a}\\a'],
  ['nested macros', `\\def\\a{${'x'.repeat(90)}}\\def\\b{${'\\a'.repeat(90)}}${'\\b'.repeat(90)}`],
  ['thousands of letters', 'x'.repeat(50_000)],
  ['thousands of words', `\\text{${'word '.repeat(10_000)}}`],
  ['thousands of colors', '\\color{red}'.repeat(5000)],
])('a formula with %s is rejected quickly', (_name, tex) => {
  expect(cpuTime(() => expect(texToSvg(tex, true)).toBeNull())).toBeLessThan(3000)
  // The failure is stored as null, so the slow attempt isn't repeated at the next render.
  expect(isFormulaCached(tex, true)).toBe(true)
})

// The 400em by 50em rule is about 905 by 113 ex. That is within the display limits for width and
// height, but far above the area limit of 12,000.
test.each([
  '\\Space{1em}{9999999em}{0em}',
  '\\rule{9999em}{1em}',
  '\\rule{400em}{50em}',
  'a\\\\[9999em]b',
  '\\mmlToken{mi}[mathsize="999em"]{x}',
])("%s is too large and isn't rendered", tex => {
  expect(texToSvg(tex, true)).toBeNull()
  expect(texToSvg(tex, false)).toBeNull()
})

// The sum has 121 symbols, which exceeds 100 ex but not the 1200 ex allowed on a separate line.
test('a formula that is too wide for running text can only be rendered on its own line', () => {
  const sum = 'x+'.repeat(60)
  expect(texToSvg(`${sum}x`, true)).not.toBeNull()
  expect(texToSvg(`${sum}x`, false)).toBeNull()
})

// The value "b" in the last two rows has none of the characters that `COULD_LOAD` looks for in
// attribute values, so these rows can't be caught by their value.
test.each([
  '\\color{url(http://a.io/b)}{x}',
  '\\colorbox{url(//a.io/b)}{x}',
  '\\cancel[mathbackground=url(//a.io/b)]{x}',
  '\\mmlToken{mi}[style="background: url(//a.io/b)"]{x}',
  '\\mmlToken{mi}[href="b"]{x}',
  '\\mmlToken{mglyph}[src="b"]{}',
])("%s contains an address and isn't rendered", tex => expect(texToSvg(tex, false)).toBeNull())

test('colors, frames and text in any script are rendered', () => {
  const tex =
    '5€ + ₹3 \\color{red}{x} \\color[RGB]{1,2,3}{y} \\fcolorbox{red}{#eee}{z} \\cancel{a} \\text{中文 (http://a.io)}'
  // The address within `\text` is only drawn as letters and must not cause a rejection.
  expect(texToSvg(tex, true)).not.toBeNull()
  expect(
    texToSvg('\\begin{array}{c|c}a&b\\\\\\hline c&d\\end{array}\\overbrace{x}\\sqrt{x}', true),
  ).not.toBeNull()
})

test('the lines and the frame of a table are drawn as lines', () => {
  const { xml } = texToSvg('\\begin{array}{|c|c:c|}\\hline a&b&c\\\\\\hline\\end{array}', true)!
  const shapes = xml.match(/<(?:rect|line)[^>]*>/g)!
  // The outer bars and both `\hline` form one frame. The other two shapes are the solid and the
  // dashed column line.
  expect(shapes).toHaveLength(3)
  // SVG fills a rectangle by default, so without `fill="none"` the frame would cover the table.
  for (const shape of shapes) expect(shape).toContain('fill="none" stroke-width="70"')
  expect(shapes.filter(shape => shape.includes('stroke-dasharray="140"'))).toHaveLength(1)
})

// Phones draw a nested SVG in the wrong place.
test.each([
  ['\\overline{abc}', 'M0 248H1391V285H0Z'],
  ['\\left|\\begin{matrix}a\\\\b\\\\c\\\\d\\end{matrix}\\right.', 'M146.5 -2350H186.5V2850H146.5Z'],
])('the straight part of %s is a path of its length', (tex, path) => {
  const { xml } = texToSvg(tex, true)!
  expect(xml.match(/<svg/g)).toHaveLength(1)
  // The overline is a rectangle 1391 units long and 285 - 248 = 37 units thick.
  expect(xml).toContain(`<path d="${path}">`)
})

test.each([
  ...['(', ']', '\\{', '\\|', '\\Uparrow'].map(
    bracket => `\\left${bracket}\\begin{matrix}a\\\\b\\\\c\\\\d\\\\e\\end{matrix}\\right.`,
  ),
  ...['underbrace', 'xrightarrow', 'overleftrightarrow', 'sqrt'].map(name => `\\${name}{a+b+c+d+e+f}`),
])('%s contains no nested SVG', tex => {
  // The single match is the outer SVG. NaN or Infinity would come from a failed calculation of a
  // stretched shape.
  expect(texToSvg(tex, true)!.xml.match(/<svg|NaN|Infinity/g)).toEqual(['<svg'])
})

test.each([
  ['50\\%', '50%'],
  ['total\\_cost', 'total_cost'],
  ['R\\&D \\#1', 'R&D #1'],
  ['5\\,km', '5\u2009km'],
])('\\text{%s} is shown as "%s"', (escaped, plain) => {
  // Compares the markup as well as the sizes, so both spellings must draw the same glyphs.
  expect(texToSvg(`\\text{${escaped}}`, false)).toEqual(texToSvg(`\\text{${plain}}`, false))
})

// An "&" outside a nested environment calls for `aligned`, which has alignment points.
test.each([
  ['a = 1 \\\\ b = 2', 'gathered'],
  ['a = 1 \\\\ b = \\begin{pmatrix}1 \\\\ 2\\end{pmatrix} \\\\', 'gathered'],
  ['a &= 1 \\\\ b &= 2', 'aligned'],
  ['[A] = 1 \\\\ [B] = 2', 'gathered'],
  ['a = 1 \\\\ b = 2 % comment', 'gathered'],
])('%s has several lines', (tex, environment) => {
  // The "{}" keeps a leading "[A]" from being read as an option of the environment. The line break
  // ends a "% comment", which would otherwise swallow the `\end`.
  const lines = `\\begin{${environment}}{}${tex}\n\\end{${environment}}`
  expect(texToSvg(tex, true)).toMatchObject({ widthEx: texToSvg(lines, true)!.widthEx })
  // "$$a \\\\ b$$" on one line of a reply is a formula within text.
  expect(texToSvg(tex, false)).toMatchObject({ widthEx: texToSvg(lines, false)!.widthEx })
})

test("definitions in a formula don't affect the next one", () => {
  const plain = texToSvg('\\vec{x} + \\alpha', false)
  for (const tex of [
    '\\def\\vec#1{#1}\\vec{y}',
    '\\renewcommand{\\alpha}{a} \\alpha',
    '\\let\\alpha\\beta \\alpha',
  ]) {
    // The result doesn't matter here. The call only gives the definitions a chance to leak.
    texToSvg(tex, false)
  }
  // The leading space changes the cache key, so the formula is typeset again instead of returning
  // the stored `plain`.
  expect(texToSvg(' \\vec{x} + \\alpha', false)).toEqual(plain)
})

test('equations with numbers and labels can be typeset', () => {
  expect(texToSvg('E = mc^2 \\tag{1}\\label{e}', true)).not.toBeNull()
  // Reuses the label "e", which would be a duplicate if labels outlived their formula.
  expect(texToSvg('F = ma \\tag{1}\\label{e}', true)).not.toBeNull()
})

test('only the 400 latest formulas are cached, and the oldest is removed first', () => {
  texToSvg('q', false)
  // With "q" this makes 400 entries, so everything cached before "q" is gone and "q" is the
  // oldest.
  for (let i = 0; i < 399; i++) texToSvg(`${i}`, false)
  // Reading a cached formula doesn't renew its place in the order, so "q" is still the next to be
  // removed.
  texToSvg('q', false)
  expect(isFormulaCached('q', false)).toBe(true)
  texToSvg('one more', false)
  expect(isFormulaCached('q', false)).toBe(false)
})
