// Writes the sections and leaves of a treemap as SVG, with as much of their names as fits.
import type { TextMeasurer } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { classListSuffix, decodeAndEscape, escapeXml, withCornerRadius } from '../../drawing/escapeXml.ts'
import { seriesInkAttr } from '../../drawing/renderContext.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { decodeEntities } from '../../reading/entityReferences.ts'
import {
  fontStyleBits,
  hasFillDeclaration,
  inkFillAttr,
  type SplitStyle,
} from '../../svg/shapeAndTextStyles.ts'
import { fitTextToWidth } from '../../text/fitTextToWidth.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutLiteralLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { TREEMAP_SECTION_HEADER_HEIGHT, type TreemapCell } from './squarifyTreemap.ts'

/**
 * Cells are placed relative to the treemap, so `left` and `top` are added to each position that is
 * written.
 */
export interface TreemapRenderContext {
  /** Position of the treemap in the drawing. */
  left: number
  top: number
  fontSize: number
  sectionFontSize: number
  measurer: TextMeasurer
  /**
   * An empty result hides the value.
   */
  formatValue(value: number): string
}

const LINE_HEIGHT = 1.25
/**
 * The `y` of an SVG text is its baseline. Moved down by this share of the font size, at size 16 by
 * 5.6, the letters are roughly centered on the given height.
 */
const BASELINE_SHIFT = 0.35
/**
 * `HEADER_INSET` is the space between the edge of a section and its texts, `HEADER_GAP` the space between its name and
 * its value.
 */
const HEADER_INSET = 8
const HEADER_GAP = 12
/**
 * Compared to a quarter of the shorter side, so cells less than 16 wide or high get smaller
 * corners.
 */
const DEFAULT_CORNER_RADIUS = 4

/**
 * Entities are decoded before measuring, so that widths belong to the visible characters. The
 * result has to be escaped again when it is written.
 */
const cellName = (cell: TreemapCell) => decodeEntities(cell.node.name).trim()

const cellRectAttrs = ({ x, y, w, h }: TreemapCell, { left, top }: TreemapRenderContext) =>
  `x="${formatNumber(left + x)}" y="${formatNumber(top + y)}" width="${formatNumber(w)}" height="${formatNumber(h)}"`

const textPositionAttrs = (x: number, y: number, size: number) =>
  `x="${formatNumber(x)}" y="${formatNumber(y + BASELINE_SHIFT * size)}"`

/**
 * The name has priority. It is wrapped if that makes it larger, otherwise written in one line, and
 * the value is added only if both fit. The rectangle is written even without any text.
 */
export function treemapLeafToSvg(
  cell: TreemapCell,
  style: SplitStyle,
  context: TreemapRenderContext,
): string {
  const { fontSize, measurer } = context
  const bits = fontStyleBits(style)
  const name = cellName(cell)
  const [maxWidth, maxHeight] = [cell.w - 8, cell.h - 4]
  // If the user chose a font size, keep it, and truncate names that don't fit.
  const minSize = style.fontSize ?? Math.round(0.5625 * fontSize)
  // With a font size of 16, the smallest size is 9. A cell 20 high leaves 16, and 16 / 1.25 allows
  // size 12. A cell 15 high would allow only 8, so it has no name.
  const maxSize = style.fontSize ?? Math.min(fontSize, Math.floor(maxHeight / LINE_HEIGHT))
  // The second condition matters for a size chosen by the user, which wasn't derived from the
  // height.
  const isHighEnough = maxSize >= minSize && LINE_HEIGHT * maxSize <= maxHeight
  const nameWidth = isHighEnough ? measurer.width(name, maxSize, bits) : 0
  /** Font size at which the complete name fits into one line. */
  const oneLineSize = nameWidth <= maxWidth ? maxSize : Math.floor((maxSize * maxWidth) / nameWidth)
  // A name 200 wide at size 16 would need size 8 to fit into 100. That is below 9, so one line
  // would cut it, and wrapping is tried if at least a letter fits.
  const canWrap =
    isHighEnough &&
    !style.fontSize &&
    oneLineSize < maxSize &&
    (oneLineSize >= minSize || fitsFirstLetter(name, maxWidth, minSize, measurer, bits))
  // Wrapping has to gain at least one size over the single line. If 12 would do in one line, the
  // search ends at 13.
  const wrappedName = canWrap
    ? wrapName(
        name,
        nameWidth,
        maxWidth,
        maxHeight,
        maxSize,
        Math.max(oneLineSize + 1, minSize),
        measurer,
        bits,
      )
    : undefined
  const fitInOneLine = () =>
    isHighEnough ? fitTextToWidth(name, maxWidth, maxSize, minSize, measurer, bits) : undefined
  // A wrapped name is complete, so the whole name counts as visible text and needs no tooltip of
  // its own.
  const fitted = wrappedName ? { text: name, size: wrappedName.size } : fitInOneLine()
  let texts = ''
  if (fitted) {
    const { size } = fitted
    const value = context.formatValue(cell.value)
    // A name at 16 gets a value at 13. For a name at 10 it would be 8, which is raised to the
    // smallest size.
    const valueSize = style.fontSize ?? Math.max(minSize, Math.round(0.8 * size))
    const nameHeight = wrappedName?.height ?? LINE_HEIGHT * size
    const totalHeight = nameHeight + LINE_HEIGHT * valueSize
    // Unlike a name, a value is never cut, because a part of a number would be misleading.
    const hasValue =
      value !== '' && totalHeight <= maxHeight && measurer.width(value, valueSize, bits) <= maxWidth
    // A fill from a class covers the series color, so the text color has to suit that fill
    // instead.
    const ink = hasFillDeclaration(style.shape)
      ? inkFillAttr(style, 'var(--_fg)')
      : seriesInkAttr(cell.series)
    const x = context.left + cell.x + cell.w / 2
    const y = context.top + cell.y + cell.h / 2
    // Name and value are centered together. With heights of 20 and 16.25, the middle of the name
    // is 8.125 above the center of the cell and that of the value 10 below it.
    const nameY = hasValue ? y - totalHeight / 2 + nameHeight / 2 : y
    const attrs = ` font-size="${size}"${ink}${style.text}`
    texts = wrappedName
      ? writeLabelText(wrappedName, x, nameY, attrs)
      : `<text ${textPositionAttrs(x, nameY, size)}${attrs}>${escapeXml(fitted.text)}</text>`
    if (hasValue) {
      const positionAttrs = textPositionAttrs(
        x,
        y + totalHeight / 2 - (LINE_HEIGHT * valueSize) / 2,
        valueSize,
      )
      texts += `<text class="kiva-value" ${positionAttrs} font-size="${valueSize}"${ink}${style.text}>${escapeXml(value)}</text>`
    }
  }
  const attrs = limitCornerRadius(style.shape, cell)
  const rect = `<rect ${cellRectAttrs(cell, context)} fill="${seriesColor(cell.series)}"${attrs}/>`
  return writeGroup('leaf', cell, fitted?.text, rect + texts)
}

/** Whether the width is enough for the first letter and "…". If it isn't, wrapping the name doesn't help either. */
function fitsFirstLetter(
  name: string,
  width: number,
  size: number,
  measurer: TextMeasurer,
  bits: number,
): boolean {
  // Destructuring a string takes a whole code point, so a character made of two code units isn't
  // split. An empty name leaves only "…".
  const [first = ''] = name
  return measurer.width(`${first}…`, size, bits) <= width
}

/**
 * Wraps the name, if this allows a larger font size than a single line. `oneLineWidth` is the width of the unwrapped
 * name at `maxSize`.
 */
function wrapName(
  name: string,
  oneLineWidth: number,
  width: number,
  height: number,
  maxSize: number,
  minSize: number,
  measurer: TextMeasurer,
  bits: number,
): LabelBlock | undefined {
  // A rough comparison of areas that saves measuring the words: 400 × 9 = 3600 is too much for a
  // room of 60 × 50.
  if (oneLineWidth * minSize > width * height) return undefined
  // Also splits before each character from U+2E80 to U+FFDC, because Chinese or Japanese names
  // have no spaces. A single word can't be wrapped and is left to the one-line layout.
  const words = name.split(/\s+|(?=[\u2e80-\uffdc])/)
  if (words.length === 1) return undefined
  const maxWordWidth = words.reduce((max, word) => Math.max(max, measurer.width(word, maxSize, bits)), 0)
  // Steps of 2 save layouts, and the last step is shortened so that `minSize` isn't skipped: 16,
  // 14, 12, 10, 9.
  for (let size = maxSize; size >= minSize; size -= size > minSize + 1 ? 2 : 1) {
    // Estimate the number of lines, to skip most sizes that are too large.
    const lines = Math.ceil((oneLineWidth * size) / maxSize / width)
    // Widths are scaled from those at `maxSize` instead of measured again. One more line than the
    // name needs has to be free: a name 200 wide at 16 takes two lines in a width of 100, so the
    // height must be at least 3 × 20 = 60.
    if ((maxWordWidth * size) / maxSize > width + 1 || (lines + 1) * LINE_HEIGHT * size > height) continue
    const block = layoutLiteralLabel(name, measurer, size, width, bits)
    // The estimate can be too low, since lines rarely fill the width. The real layout decides.
    if (block.width <= width && block.height + LINE_HEIGHT * size <= height) return block
  }
  return undefined
}

export function treemapSectionToSvg(
  cell: TreemapCell,
  style: SplitStyle,
  context: TreemapRenderContext,
): string {
  // Without a header there is no place for a name. The cells inside add it to their tooltips.
  if (cell.header === 0)
    return writeGroup('section', cell, undefined, `<rect ${cellRectAttrs(cell, context)} fill="none"/>`)
  const { fontSize, sectionFontSize, measurer } = context
  const bits = fontStyleBits(style)
  const isShort = cell.header < TREEMAP_SECTION_HEADER_HEIGHT
  const smallSize = Math.round(0.75 * fontSize)
  // A short header uses the small size, 12 for a font size of 16, and has no value.
  const size = style.fontSize ?? (isShort ? smallSize : sectionFontSize)
  const valueSize = style.fontSize ?? smallSize
  const value = context.formatValue(cell.value)
  const valueWidth = value ? measurer.width(value, valueSize, bits) : 0
  const textWidth = cell.w - 2 * HEADER_INSET
  const widthNextToValue = textWidth - valueWidth - HEADER_GAP
  // The value gives way if less than three times the font size would be left for the name, 42 at
  // size 14.
  const hasValue = !isShort && valueWidth > 0 && widthNextToValue >= 3 * size
  // The largest and smallest size are the same, so a long name is cut and not reduced. It is
  // measured in bold because it is drawn with the header's font weight.
  const fitted =
    LINE_HEIGHT * size < cell.header
      ? fitTextToWidth(
          cellName(cell),
          hasValue ? widthNextToValue : textWidth,
          size,
          size,
          measurer,
          bits | BOLD_BIT,
        )
      : undefined

  // The section is only tinted with the series color. A text color that suits the full series color could be
  // unreadable here.
  const ink = inkFillAttr(style)
  const x = context.left + cell.x
  const y = context.top + cell.y + cell.header / 2 + 1
  let texts = ''
  if (fitted) {
    const ownSize = size === sectionFontSize ? '' : ` font-size="${size}"`
    const positionAttrs = textPositionAttrs(x + HEADER_INSET, y, size)
    texts = `<text ${positionAttrs} font-weight="var(--_hw)"${ownSize}${ink}${style.text}>${escapeXml(fitted.text)}</text>`
  }
  // A size chosen by the user can be too high for the header, which `hasValue` doesn't consider.
  // The value doesn't depend on the name being shown.
  if (hasValue && LINE_HEIGHT * valueSize <= TREEMAP_SECTION_HEADER_HEIGHT) {
    const positionAttrs = textPositionAttrs(x + cell.w - HEADER_INSET, y, valueSize)
    const attrs = `font-size="${smallSize}" text-anchor="end"${ink || ' fill="var(--_m)"'}${style.text}`
    texts += `<text class="kiva-value" ${positionAttrs} ${attrs}>${escapeXml(value)}</text>`
  }
  const color = seriesColor(cell.series)
  // A fill from a class is shown at full strength. Otherwise the series color is faint and only
  // the border has its full color.
  const tint = hasFillDeclaration(style.shape) ? '' : ' fill-opacity="0.12"'
  const attrs = limitCornerRadius(style.shape, cell)
  const rect = `<rect ${cellRectAttrs(cell, context)} fill="${color}"${tint} stroke="${color}"${attrs}/>`
  return writeGroup('section', cell, fitted?.text, rect + texts)
}

function writeGroup(
  kind: 'leaf' | 'section',
  cell: TreemapCell,
  visibleText: string | undefined,
  content: string,
): string {
  // The id comes from the name in the model, not from the visible text, so cutting a name doesn't
  // change it.
  const { name, classSelector = '' } = cell.node
  const classes = `kiva-node kiva-${kind}${classListSuffix(classSelector)}`
  return `<g class="${classes}" data-id="${decodeAndEscape(name)}">${writeTooltip(cell, visibleText)}${content}</g>`
}

/** Adds a tooltip if the name isn't shown completely, or if a section around the cell doesn't show its name. */
function writeTooltip(cell: TreemapCell, visibleText: string | undefined): string {
  const path = [cellName(cell)]
  // Stops at the first section with a header, because its name can be placed there. Sections
  // further out aren't listed.
  for (let ancestor = cell.parent; ancestor && ancestor.header === 0; ancestor = ancestor.parent)
    path.push(cellName(ancestor))
  const names = path.filter(Boolean)
  // Both texts come from `cellName`, so they are equal exactly if nothing was cut. A hidden
  // section around the cell still needs the tooltip.
  if (names.length === 0 || (visibleText === path[0] && names.length === 1)) return ''
  return `<title>${names.reverse().map(escapeXml).join(' › ')}</title>`
}

/** Small cells have smaller corner radii. */
function limitCornerRadius(attrs: string, { w, h }: TreemapCell): string {
  const rounded = withCornerRadius(attrs)
  const maxRadius = Math.min(w, h) / 4
  // A cell of 20 × 8 gets at most 2. The replacement only applies to the radius from the variable;
  // attributes without it stay as they are.
  return maxRadius < DEFAULT_CORNER_RADIUS
    ? rounded.replace('rx:var(--_r)', `rx:min(var(--_r),${formatNumber(maxRadius)}px)`)
    : rounded
}
