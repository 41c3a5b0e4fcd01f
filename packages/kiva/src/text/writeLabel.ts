// Writes labels as SVG after their layout.
import type { IconResolver } from '../contract/options.ts'
import { decodeAndEscape, escapeXml } from '../drawing/escapeXml.ts'
import { addFontAttrs, commonStyleBits, fontAttrs } from '../drawing/styleBits.ts'
import { formatNumber } from './formatNumber.ts'
import { lineCenterY, sliceLabelLine } from './layoutLabel.ts'
import type { LabelBlock, LabelRun, MathBox } from './measuredLabel.ts'
import { isPlainRun } from './parseInlineMarkup.ts'

/** Distance from the middle of a line to its baseline, as a fraction of the font size. */
const BASELINE = 0.35
/**
 * Icons are drawn smaller than the 1.25 font sizes that `widthOfIcon` reserves for them. At size
 * 20 the icon is 22 wide and its run 25, so 3 units stay free to its right.
 */
const ICON_SIZE = 1.1

const positionAttrs = (x: number, y: number) => ` x="${formatNumber(x)}" y="${formatNumber(y)}"`
const boxAttrs = (x: number, y: number, w: number, h: number) =>
  `${positionAttrs(x, y)} width="${formatNumber(w)}" height="${formatNumber(h)}"`

/** Centers the label on a point. `attrs` must start with a space. */
export function writeLabelText(
  block: LabelBlock,
  cx: number,
  cy: number,
  attrs: string,
  icons?: IconResolver,
): string {
  const { lines, widths, size, lineHeight, heights, height } = block
  const only = lines.length === 1 && lines[0]!.length === 1 ? lines[0]![0] : undefined
  if (lines.length === 0) return ''
  const baselineOffset = BASELINE * size
  let top = cy - height / 2
  // Holds a position only if the whole label is one plain run, so testing it selects the two short
  // forms below and also narrows `only`. With size 10, `cy` 50 and both heights 12, the top is 44
  // and the baseline 44 + 6 + 3.5 = 53.5.
  const startAttrs = only && isPlainRun(only) && positionAttrs(cx, top + lineHeight / 2 + baselineOffset)
  if (startAttrs && only.style === 0)
    return `<text${attrs}${startAttrs} text-anchor="middle">${escapeXml(only.text)}</text>`

  // The bits in `common` are written once on the `<text>`, and `writeSpan` adds just the bits that
  // a run has beyond them.
  const common = commonStyleBits(block)
  const textAttrs = `${addFontAttrs(attrs, common)} text-anchor="middle" xml:space="preserve"`
  if (startAttrs) return `<text${textAttrs}>${writeSpan(only, startAttrs, common)}</text>`
  let spans = ''
  let formulasAndIcons = ''
  lines.forEach((line, index) => {
    const currentLineHeight = heights?.[index] ?? lineHeight
    const middle = top + currentLineHeight / 2
    top += currentLineHeight
    // The viewer centers a plain line around `cx`, so its measured width isn't needed. Empty lines
    // take this branch too, because `every` is true for them.
    if (line.every(isPlainRun)) {
      spans += writeCenteredLine(line, positionAttrs(cx, middle + baselineOffset), common)
      return
    }
    // Formulas and icons don't take part in text anchoring. In a mixed line each run therefore
    // gets its own x, counted from the left edge of the measured line, and the runs must already
    // have their widths.
    let x = cx - widths[index]! / 2
    for (const run of line) {
      // A `<text>` can't contain these elements, so they are collected and written after it.
      if (run.math) formulasAndIcons += writeFormula(run.math, x, middle, size, attrs)
      else if (run.icon !== undefined) {
        const side = ICON_SIZE * size
        formulasAndIcons += writeIconSvg(run.icon, x, middle - side / 2, side, icons)
      } else if (run.text)
        spans += writeSpan(run, `${positionAttrs(x, middle + baselineOffset)} text-anchor="start"`, common)
      x += run.width
    }
  })
  return `<text${textAttrs}>${spans}</text>${formulasAndIcons}`
}

function writeSpan({ text, style }: LabelRun, attrs: string, common: number): string {
  return `<tspan${attrs}${fontAttrs(style & ~common)}>${escapeXml(text)}</tspan>`
}

function writeCenteredLine(line: readonly LabelRun[], start: string, common: number): string {
  // The space keeps the tspan from being empty, as viewers ignore the position of an empty text.
  if (line.length === 0) return `<tspan${start}> </tspan>`
  return line.map((run, index) => writeSpan(run, index === 0 ? start : '', common)).join('')
}

/** `x` and `y` are the top left corner. */
export function writeIconSvg(
  iconName: string,
  x: number,
  y: number,
  sideLength: number,
  icons?: IconResolver,
): string {
  const attrs =
    `class="kiva-icon" data-icon="${decodeAndEscape(iconName)}"${boxAttrs(x, y, sideLength, sideLength)}` +
    ' viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="2" stroke-linecap="round" stroke-linejoin="round"'
  // Without a resolver, or if it returns nothing for this name, the icon stays empty but keeps its
  // box and its `data-icon`.
  return `<svg ${attrs}>${icons?.(iconName) || ''}</svg>`
}

function writeFormula(math: MathBox, x: number, middle: number, size: number, attrs: string): string {
  const areaAttrs = boxAttrs(x, middle - math.height / 2, math.width, math.height)
  const ink = mathInkAttrs(attrs)
  if (ink.haloColor !== undefined) return `<rect${areaAttrs} rx="2" fill="${ink.haloColor}"/>`
  return embedMath(math, areaAttrs.trimStart(), size, ink.attrs)
}

/**
 * Returns the attributes that give a formula the color of its label. While the label's halo is drawn, also returns the
 * halo's color: a rectangle in this color then replaces the formula.
 */
export function mathInkAttrs(labelAttrs: string): { attrs: string; haloColor?: string } {
  // The whitespace before the name is why the attributes must start with a space. It also keeps
  // `fill` from matching the end of `data-fill`.
  const attribute = (name: string) => new RegExp(`\\s${name}="([^"]*)"`).exec(labelAttrs)?.[1]
  const style = attribute('style') ?? ''
  // A declaration has to follow a semicolon or the start of the style, so `fill-opacity:0.5` isn't
  // taken for `opacity`.
  const declared = (name: string) => new RegExp(`(?:^|;)\\s*${name}:([^;]*)`).exec(style)?.[1]?.trim()
  // As in CSS, a declaration in `style` wins over the attribute.
  const fill = (declared('fill') ?? attribute('fill') ?? '').trim()
  // A stroke inside `style` isn't looked up here. Without a `stroke` attribute the color is
  // `none`, which still counts as a halo, so `writeFormula` then draws an invisible rectangle.
  if (fill === 'none') return { attrs: '', haloColor: attribute('stroke') ?? 'none' }
  const opacity = declared('opacity')
  // ` fill="red" style="opacity:0.5"` becomes ` color="red" opacity="0.5"`. An empty fill adds no
  // color.
  return { attrs: (fill && ` color="${fill}"`) + (opacity ? ` opacity="${opacity}"` : '') }
}

/** `boundsAttrs` are the attributes for the formula's position and size, without a space at the start. */
export function embedMath(math: MathBox, boundsAttrs: string, fontSize: number, colorAttrs: string): string {
  const attrs = `class="kiva-math" ${boundsAttrs} overflow="visible"${colorAttrs}`
  if (math.svg !== undefined) return `<svg ${attrs}>${math.svg}</svg>`
  const style =
    'display:flex;align-items:center;justify-content:center;width:100%;height:100%;' +
    `font-size:${formatNumber(fontSize)}px;line-height:normal;white-space:nowrap`
  return `<foreignObject ${attrs}><div xmlns="http://www.w3.org/1999/xhtml" style="${style}">${math.html}</div></foreignObject>`
}

/** Writes left-aligned text. `x` and `top` are its top left corner. */
export function writeTextBlock(
  block: LabelBlock,
  x: number,
  top: number,
  attrs: string,
  icons?: IconResolver,
): string {
  const { lines, widths, size } = block
  const only = lines.length === 1 && lines[0]!.length === 1 ? lines[0]![0] : undefined
  // Viewers collapse repeated spaces unless `xml:space` is set, so a text with two spaces in a row
  // takes the longer path below, which sets it.
  if (only && isPlainRun(only) && only.style === 0 && !only.text.includes('  ')) {
    const start = positionAttrs(x, top + lineCenterY(block, 0) + BASELINE * size)
    return only.text && `<text${attrs}${start}>${escapeXml(only.text)}</text>`
  }
  const common = commonStyleBits(block)
  const textAttrs = addFontAttrs(attrs, common)
  return lines
    .map((line, index) => {
      const middle = top + lineCenterY(block, index)
      // `writeLabelText` centers its line, so it gets the middle of this one: it subtracts half
      // the width again and starts at `x`. It receives `attrs`, not `textAttrs`, because it adds
      // the font attributes itself.
      if (line.some(run => run.icon !== undefined || run.math))
        return writeLabelText(sliceLabelLine(block, index), x + widths[index]! / 2, middle, attrs, icons)
      let content = ''
      line.forEach(({ text, style }) => {
        const font = style === common ? '' : fontAttrs(style & ~common)
        content += font ? `<tspan${font}>${escapeXml(text)}</tspan>` : escapeXml(text)
      })
      const start = `${positionAttrs(x, middle + BASELINE * size)} text-anchor="start" xml:space="preserve"`
      // An empty line writes nothing, yet the lines after it keep their places, since each
      // position comes from the line's index.
      return content && `<text${textAttrs}${start}>${content}</text>`
    })
    .join('')
}
