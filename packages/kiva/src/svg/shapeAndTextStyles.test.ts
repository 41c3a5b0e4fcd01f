/*
 * Checks how user style declarations turn into SVG attributes, which text colors survive or get
 * picked for a fill, and how the root element and the title are written. Most cases go through
 * `splitStyle` and compare complete attribute strings, so property order, semicolons and the
 * leading space are part of what is fixed here. The ink cases pass hand-written `style` attributes
 * to `contrastInk` and `hasVisibleFill` instead. Those strings need the opening quote, because
 * `fill:` is only found after a quote or a semicolon.
 */
import { describe, expect, it } from 'vitest'
import { MONOSPACE_BIT } from '../drawing/styleBits.ts'
import { fallbackMeasurer } from '../drawing/widths.ts'
import { addTitleBlock, writeSvgRoot } from './root.ts'
import { contrastInk, fontStyleBits, hasVisibleFill, inkFillAttr, splitStyle } from './shapeAndTextStyles.ts'

describe('user styles', () => {
  it('are split into styles for shapes, lines and labels', () => {
    expect(splitStyle(['fill:#fee', 'color:red', 'stroke-width:2px'])).toMatchObject({
      shape: ' style="fill:#fee;stroke-width:2px;"',
      line: ' style="stroke-width:2px;"',
      text: ' style="fill:red;"',
    })
    // The later stroke wins but keeps the first one's place, because setting an existing key of a
    // `Map` doesn't move it.
    expect(splitStyle(['stroke:red', 'fill:blue', 'stroke:green'])).toMatchObject({
      shape: ' style="stroke:green;fill:blue;"',
      stroke: 'green',
    })
    expect(splitStyle(['font-weight:600', 'font-style:italic', 'font-size:14px'])).toMatchObject({
      bold: true,
      italic: true,
      fontSize: 14,
    })
    // "1.2em" can't be measured, so `fontSize` is left out and the declaration is dropped from the
    // text style too.
    expect(splitStyle(['font-size:1.2em', 'font-weight:500'])).not.toHaveProperty('fontSize')
  })

  // `toBe` compares identity: if no declaration survives, `splitStyle` returns the same shared
  // object as for an empty list.
  it.each([
    ['fill:url(#x)'],
    ['fill:red;x:y'],
    ['stroke:expression (1)'],
    ['fill:JavaScript:x'],
    ['fill:a\u0007'],
    ['position:fixed'],
    [':red'],
    ['fill'],
  ])('ignore the invalid declaration %j', declaration =>
    expect(splitStyle([declaration])).toBe(splitStyle([])),
  )

  it('are joined again if they were split at the commas of a color', () => {
    // The split gives "fill:rgb(1", "2", "3)" and so on. "opacity:calc(1" is still open after four
    // pieces, so it stays alone and doesn't swallow the stroke width.
    const pieces = 'fill:rgb(1,2,3),stroke:rgba(1, 2, 3, 0.5),opacity:calc(1,stroke-width:2px'.split(',')
    expect(splitStyle(pieces).shape).toBe(
      ' style="fill:rgb(1,2,3);stroke:rgba(1, 2, 3, 0.5);opacity:calc(1;stroke-width:2px;"',
    )
  })

  // A color is dropped only if it's readable on the fill it was chosen for and unreadable on the
  // last one. White suits #222 but not #ffeb3b, so it goes. With #eee first, white was already
  // unreadable there, so it stays. If the color comes first, the first fill after it counts.
  it.each([
    ['fill:#222,color:#fff,fill:#ffeb3b', ''],
    ['fill:#222,color:#fff,fill:#c0392b', 'fill:#fff;'],
    ['fill:#222,color:#fff,fill:#ffeb3b,color:#ffd', 'fill:#ffd;'],
    ['fill:#222,color:#fff,color:#a00,fill:#ffeb3b', 'fill:#a00;'],
    ['color:#fff,fill:#ffeb3b', 'fill:#fff;'],
    ['color:#fff,fill:#333,fill:#ff0', ''],
    ['color:#fff,fill:#333,fill:#c0392b', 'fill:#fff;'],
    ['fill:#eee,color:#fff,fill:#f39c12', 'fill:#fff;'],
    ['fill:#222,color:#fff,fill:none', ''],
  ])(
    'drop a text color that was chosen for an earlier fill and is unreadable on the last one (%s)',
    (declarations, text) => expect(splitStyle(declarations.split(',')).text).toBe(text && ` style="${text}"`),
  )

  // An empty string means that `link` exists and its line style has lost the stroke. Undefined
  // means that there is no `link`, so the normal line style applies.
  it.each([
    ['#333', ''],
    ['white', ''],
    ['navy', ''],
    ['#666', undefined],
    ['yellow', undefined],
    ['none', undefined],
  ])('use the default color for links in %s if that would be invisible on some pages', (color, line) => {
    const style = splitStyle([`stroke:${color}`])
    expect([style.link?.line, style.stroke]).toEqual([line, color])
  })

  it.each([
    ['Courier New', 'monospace', MONOSPACE_BIT],
    ['Inter', 'sans-serif', 0],
  ])('add the font family that was measured, in case %s is missing', (family, usual, bits) => {
    // `fontStyleBits` recognizes a monospace font by the ",monospace;" that `splitStyle` appends,
    // so the fallback and the bit have to change together.
    const style = splitStyle([`font-family:${family}`])
    expect([style.text, fontStyleBits(style)]).toEqual([` style="font-family:${family},${usual};"`, bits])
  })

  it('can contain "!important", which is removed', () => {
    expect(splitStyle(['fill:red !IMPORTANT']).shape).toBe(' style="fill:red;"')
  })
})

describe('the text color on a fill', () => {
  const [dark, light] = ['var(--kiva-fg-on-light,#1f1f1f)', 'var(--kiva-fg-on-dark,#fff)']
  // Alpha 80 is 128/255, just over the limit of one half, and 7f is 127/255, just under it. From
  // the limit up, the fill is blended with a light and a dark page, and an ink is returned only if
  // both blends need the same one.
  it.each([
    ['#ffffff', dark],
    ['gray', dark],
    ['#777', light],
    ['#000080', light],
    ['olive', light],
    ['#ffffff80', dark],
    ['#ffffff7f', undefined],
    // This half-transparent orange is brown on a dark page.
    ['#f5851880', undefined],
    ['hsl(240 100% 25% / 90%)', light],
    ['nonsense', undefined],
  ])('suits %s', (fill, ink) => expect(contrastInk(` style="fill:${fill};"`)).toBe(ink))

  it('is not changed if the user chose one', () => {
    expect(contrastInk(' style="fill:red;"', ' style="fill:blue;"')).toBeUndefined()
    // No text color is given here: the opacity of 0.4 alone is below one half, so the page's
    // default color is kept.
    expect(contrastInk(' style="fill:#000;fill-opacity:0.4;"')).toBeUndefined()
    expect(inkFillAttr(splitStyle([]), 'x')).toBe(' fill="x"')
    expect(
      ['fill:none;', 'fill:#fff;opacity:0;', 'stroke:red;', 'fill:red;'].map(style =>
        hasVisibleFill(` style="${style}"`),
      ),
    ).toEqual([false, false, false, true])
  })
})

it('the root element declares the variables that the drawing uses, and has a title for screen readers', () => {
  const options = { responsive: false, fontFamily: 'Inter, "Noto Sans"', idPrefix: 'p' }
  const svg = writeSvgRoot('pie', 10, 20, 16, options, { accTitle: 'A & B' }, '<g font-weight="var(--_w)"/>')
  expect(svg).toMatch(
    /^<svg xmlns="http:\/\/www\.w3\.org\/2000\/svg" class="kiva kiva-pie" viewBox="0 0 10 20" width="10" height="20" style="--_bg:/,
  )
  // `--_w` directly after the theme variables shows that the other optional variables, which would
  // come before it, were left out.
  expect(svg).toContain('color:var(--_fg);--_w:var(--kiva-bold-weight,bold);--_fm:')
  expect(svg).toContain('font-family:var(--kiva-font,Inter, &quot;Noto Sans&quot;)"')
  expect(svg).toContain('aria-labelledby="p-title"><title id="p-title">A &amp; B</title><g')
})

it('adds space for a title above the drawing', () => {
  expect(addTitleBlock('', fallbackMeasurer, 16, 8, 10, 20, ['X'])).toEqual({
    width: 10,
    height: 20,
    content: ['X'],
  })
  const { width, height, content } = addTitleBlock('xxxxx', fallbackMeasurer, 16, 8, 10, 20, ['X'])
  // The label is 24 high, and the gap of 12 puts the content at 36, so the height is 20 + 36 = 56.
  // The content is centered in the new width: (61 - 10) / 2 = 25.5.
  expect([width, height]).toEqual([61, 56])
  expect(content.join('')).toContain('<g transform="translate(25.5,36)">X</g>')
})

// The last column is the expected `textOutside`. White is kept on the solid blue, but not at
// opacity 0.2, where the page shows through. "lightorange" isn't a color, so that fill is ignored
// and white has nothing to stand on. `var(--mine)` can't be checked and is kept.
it.each<[declarations: string[], text: string, beside: string]>([
  [['fill:#1d4ed8', 'color:#fff'], 'fill:#fff;', ''],
  [['fill:#1d4ed8', 'fill-opacity:0.2', 'color:#fff'], '', ''],
  [['color:#000', 'font-style:italic'], 'font-style:italic;', 'font-style:italic;'],
  [['color:red'], 'fill:red;', 'fill:red;'],
  [['color:navy'], '', ''],
  [['fill:lightorange', 'color:white'], '', ''],
  [['fill:currentColor', 'color:#12345'], '', ''],
  [['fill:oklch(30% 0.1 260)', 'color:white'], 'fill:white;', ''],
  [['color:var(--mine)'], 'fill:var(--mine);', 'fill:var(--mine);'],
])(
  '%j sets a text color only if the text is readable in light and dark themes',
  (declarations, text, textOutside) => {
    const attribute = (style: string) => style && ` style="${style}"`
    expect(splitStyle(declarations)).toMatchObject({
      text: attribute(text),
      textOutside: attribute(textOutside),
    })
  },
)
