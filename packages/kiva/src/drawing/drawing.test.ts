/*
 * Checks the helpers that turn diagram text, URLs and colors into SVG attributes, mostly by
 * comparing exact output strings. Tables of inputs and results cover the parsing rules, and
 * refusals show up as "about:blank", undefined or a default value. Most helpers are called
 * directly with plain arguments. Icons and formulas depend on state that lasts for one callback,
 * so the last test runs them inside `withIconResolver` and `withMathRenderer`.
 */
import { describe, expect, it } from 'vitest'
import { imageHref, isAllowedLink, linkHref, sanitizeUrl, wrapLink } from './allowedUrls.ts'
import { isColorKeyword, parseColor, sanitizeCssColor, seriesColor } from './colors.ts'
import { classListSuffix, escapeXml, withCornerRadius } from './escapeXml.ts'
import { parseAlpha } from './parseRgba.ts'
import { renderMathCached, resolveIcon, withIconResolver, withMathRenderer } from './renderContext.ts'
import { addFontAttrs, fontAttrs, rootFontStyle } from './styleBits.ts'
import { clampWidthToMax, contentWidthBudget, fallbackMeasurer } from './widths.ts'

describe('text and attributes', () => {
  it('escapes whatever could end an attribute or break the document', () => {
    // The bell, U+FFFE and the lone surrogate vanish because XML can't carry them. The emoji is
    // also made of surrogates but stays, as the pair is complete. The apostrophe needs no escape
    // inside double quotes.
    expect(escapeXml('a<b & "c"\u0007\ufffe\ud800 it\'s 🙂')).toBe("a&lt;b &amp; &quot;c&quot; it's 🙂")
    expect(classListSuffix('a b<c>')).toBe(' a b c')
    expect(classListSuffix('<>')).toBe('')
  })

  it("writes the corner radius before the user's style, which can override it", () => {
    expect(withCornerRadius(' fill="red"')).toBe(' fill="red" style="rx:var(--_r)"')
    expect(withCornerRadius(' style="stroke:red"')).toBe(' style="rx:var(--_r);stroke:red"')
  })

  it('writes each font attribute once', () => {
    expect(fontAttrs(1 + 2 + 32)).toBe(
      ' font-weight="var(--_w)" font-style="italic" text-decoration="underline"',
    )
    expect(fontAttrs(8 + 16)).toBe(' baseline-shift="sub" font-size="smaller"')
    // 3 is 1 + 2, bold and italic. The weight is already there, so only the style is added; a
    // repeated attribute would make the XML malformed.
    expect(addFontAttrs(' font-weight="400"', 3)).toBe(' font-weight="400" font-style="italic"')
  })

  it.each([
    ['Inter, sans-serif', 'Inter, sans-serif'],
    ['"Noto Sans", 思源', '"Noto Sans", 思源'],
    ['x;background:red', 'sans-serif'],
    ['url(x)', 'sans-serif'],
    [`"O'Hara"`, 'sans-serif'],
  ])('writes the font family %s as %s', (family, expected) => {
    expect(rootFontStyle(16, family)).toContain(`font-family:var(--kiva-font,${expected})`)
  })
})

describe('text widths', () => {
  it.each([
    ['Hello', 16, 0, 36.448],
    ['Hello', 16, 1, 39.12],
    ['Hello', 16, 4, 48],
    ['x', 12, 8, 5],
    ['中文', 16, 0, 32],
    ['🙂', 16, 0, 16],
    ['✅①→℃', 16, 0, 64],
    ['ПЛАН — …', 16, 0, 86.976],
    ['e\u0301\t\n', 16, 0, 8.896],
  ])('measures %j at size %d with style bits %d', (text, size, bits, width) => {
    // Bits 4 give every character 0.6 em: 5 × 0.6 × 16 = 48. Combining marks, tabs and line breaks
    // add nothing, so the last row is the width of "e" alone.
    expect(fallbackMeasurer.width(text, size, bits)).toBeCloseTo(width, 6)
  })

  it('limits labels to the width that the caller allows', () => {
    expect(contentWidthBudget({ maxWidth: 100, padding: 20 })).toBe(80)
    expect(contentWidthBudget({ maxWidth: 0 })).toBe(4000)
    expect(clampWidthToMax({ maxWidth: 300 }, 500, 280)).toBe(300)
    // The floor of 280 beats a smaller `maxWidth`, but it never widens a label: 250 stays 250 in
    // the next case.
    expect(clampWidthToMax({ maxWidth: 200 }, 500, 280)).toBe(280)
    expect(clampWidthToMax({ maxWidth: 200 }, 250, 280)).toBe(250)
  })
})

describe('URLs', () => {
  it.each([
    ['javascript:alert(1)', 'about:blank'],
    [' JaVaScRiPt:alert(1)', 'about:blank'],
    ['java&#115;cript:alert(1)', 'about:blank'],
    ['java%0Ascript:alert(1)', 'about:blank'],
    ['javascript&colon;alert(1)', 'about:blank'],
    ['data:text/html,x', 'about:blank'],
    ['/path', '/path'],
    ['plain', 'plain'],
    ['https://Example.com/A', 'https://Example.com/A'],
    ['http:EXAMPLE.com', 'http://example.com/'],
    ['mailto:a@b.c', 'mailto:a@b.c'],
    [undefined, 'about:blank'],
  ])('sanitizes %s to %s', (url, sanitized) => {
    expect(sanitizeUrl(url)).toBe(sanitized)
  })

  it('creates links only for the schemes that the caller allows', () => {
    expect(linkHref('tel:123', {})).toBe('tel:123')
    expect(linkHref('ftp://a', {})).toBeUndefined()
    expect(linkHref('ftp://a', { linkSchemes: ['ftp'] })).toBe('ftp://a')
    expect(linkHref('//other.site', {})).toBeUndefined()
    // The literal stands for two backslashes, which browsers read like "//", so this would lead to
    // another site although it names no scheme.
    expect(imageHref('\\\\other', {})).toBeUndefined()
    expect(imageHref('https://a/b.png', { images: false })).toBeUndefined()
    expect(isAllowedLink('\u0001 java\nscript:alert(1)', {})).toBe(false)
    const links: [] = []
    expect(wrapLink('<g/>', 'https://a/?b&c', 'A', links, { linkRel: '' })).toBe(
      '<a href="https://a/?b&amp;c"><g/></a>',
    )
    // The list holds the raw URL, while the markup above has "&amp;" in its place.
    expect(links).toEqual([{ id: 'A', href: 'https://a/?b&c', internal: false }])
  })
})

describe('colors', () => {
  it('repeats the series colors after twelve slots', () => {
    // 13 % 12 is 1, the second color. For -1 the remainder is -1, and adding 12 before the second
    // modulo gives 11, the last color.
    expect([0, 8, 13, -1].map(seriesColor)).toEqual([
      'var(--kiva-series-1,#4c78a8)',
      'var(--kiva-series-9,#7a5bd0)',
      'var(--kiva-series-2,#f58518)',
      'var(--kiva-series-12,#8a8f98)',
    ])
  })

  it('recognizes colors and parses alpha values', () => {
    expect(['Grey', '#ABCD', 'currentColor', '#abcde', 'rgb(0,0,0)'].map(isColorKeyword)).toEqual([
      true,
      true,
      true,
      false,
      false,
    ])
    expect(['50%', '1.5', '-2', '90deg'].map(parseAlpha)).toEqual([0.5, 1, 0, Number.NaN])
  })

  it.each([
    ['#fff', [1, 1]],
    ['rgb(100%, 0%, 0%)', [0.2126, 1]],
    ['rgb(255 0 0 / 50%)', [0.2126, 0.5]],
    ['hsl(120, 100%, 50%)', [0.7152, 1]],
    ['hsl(0.5turn none 100)', [1, 1]],
    ['Red', [0.2126, 1]],
    ['hwb(120 0% 0%)', [0.7152, 1]],
    ['oklch(100% 0 0 / 0.5)', [1, 0.5]],
    ['oklab(0.5 none none)', [0.125, 1]],
    ['color-mix(in srgb, lime, rgb(0 255 0) 20%)', [0.7152, 1]],
    ['color-mix(in srgb, white 25%, transparent)', undefined],
    ['rgb(10%, 0, 0)', undefined],
    ['rgb(1 2 3 / 1 / 1)', undefined],
    ['constructor', undefined],
  ])('parses %s', (text, expected) => {
    // The first number is luminance, so pure red gives its weight 0.2126, and an oklab lightness
    // of 0.5 gives 0.5³ = 0.125. "constructor" guards against finding an inherited object property
    // when a color name is looked up.
    const parsed = parseColor(text)
    if (!expected) return expect(parsed).toBeUndefined()
    expect(parsed![0]).toBeCloseTo(expected[0]!, 6)
    expect(parsed![1]).toBe(expected[1])
  })

  it.each([
    [' red ', 'red'],
    ['var(--kiva-accent)', 'var(--kiva-accent)'],
    ['color-mix(in srgb, red 50%, blue)', 'color-mix(in srgb, red 50%, blue)'],
    ['var(--other)', undefined],
    ['url(x)', undefined],
    ['red;fill:blue', undefined],
    ['rgb(1,2,3', undefined],
    [7, undefined],
  ])('sanitizes the theme color %s to %s', (color, sanitized) => {
    // The semicolon fails the character check, "url" isn't a listed function, the open bracket
    // leaves the depth at 1, and "--other" lacks the "--kiva-" prefix.
    expect(sanitizeCssColor(color)).toBe(sanitized)
  })
})

it('resolves an icon once per render, forgets the resolver after a failure, and ignores a formula without a width', () => {
  let callCount = 0
  const icons = () => {
    callCount++
    return '<path/>'
  }
  const failing = () =>
    withIconResolver(icons, () => {
      resolveIcon('a')
      resolveIcon('a')
      throw new Error('no')
    })
  expect(failing).toThrow('no')
  // One call for two lookups shows the cache at work. The empty string shows that the resolver was
  // dropped even though the callback threw.
  expect([callCount, resolveIcon('a')]).toEqual([1, ''])
  const formula = withMathRenderer(
    () => ({ width: 0, height: 3, svg: '' }),
    () => renderMathCached('x', 16),
  )
  expect(formula).toBeUndefined()
})
