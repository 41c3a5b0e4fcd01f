// The sections and leaves of a treemap as SVG, with as much of their names as fits.
import type { TextMeasurer } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { seriesInkAttr } from '../../drawing/current.ts'
import { classListSuffix, decodeAndEscape, escapeXml, withCornerRadius } from '../../drawing/escape.ts'
import { BOLD } from '../../drawing/styleBits.ts'
import { decodeEntities } from '../../reading/entities.ts'
import { hasFillDeclaration, inkFillAttr, type SplitStyle, styleBitsOf } from '../../svg/style.ts'
import { fitTextToWidth } from '../../text/fitLabel.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLiteralLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { HEADER, type TreemapCell } from './squarify.ts'

export interface CellContext {
  /** Where the map begins in the drawing. */
  left: number
  top: number
  fontSize: number
  sectionSize: number
  measurer: TextMeasurer
  format(value: number): string
}

const LINE = 1.25
const BASELINE = 0.35
/** Between the edge of a section and its texts, and between name and value. */
const HEADER_INSET = 8
const HEADER_GAP = 12
const MOST_ROUND = 4

const nameOf = (cell: TreemapCell) => decodeEntities(cell.node.name).trim()

/** Of the cell in the drawing. */
const placeOf = ({ x, y, w, h }: TreemapCell, { left, top }: CellContext) =>
  `x="${formatNumber(left + x)}" y="${formatNumber(top + y)}" width="${formatNumber(w)}" height="${formatNumber(h)}"`

const textPlace = (x: number, y: number, size: number) =>
  `x="${formatNumber(x)}" y="${formatNumber(y + BASELINE * size)}"`

export function writeLeaf(cell: TreemapCell, style: SplitStyle, context: CellContext): string {
  const { fontSize, measurer } = context
  const bits = styleBitsOf(style)
  const name = nameOf(cell)
  const [roomX, roomY] = [cell.w - 8, cell.h - 4]
  // A size that the user chose is kept: the name is only cut.
  const leastSize = style.fontSize ?? Math.round(0.5625 * fontSize)
  const mostSize = style.fontSize ?? Math.min(fontSize, Math.floor(roomY / LINE))
  const isHighEnough = mostSize >= leastSize && LINE * mostSize <= roomY
  const nameWidth = isHighEnough ? measurer.width(name, mostSize, bits) : 0
  /** In one line, if all of it is to be seen. */
  const wholeSize = nameWidth <= roomX ? mostSize : Math.floor((mostSize * roomX) / nameWidth)
  const mayBeInLines =
    isHighEnough &&
    !style.fontSize &&
    wholeSize < mostSize &&
    (wholeSize >= leastSize || canBeCut(name, roomX, leastSize, measurer, bits))
  const inLines = mayBeInLines
    ? nameInLines(name, nameWidth, roomX, roomY, mostSize, Math.max(wholeSize + 1, leastSize), measurer, bits)
    : undefined
  const inOneLine = () =>
    isHighEnough ? fitTextToWidth(name, roomX, mostSize, leastSize, measurer, bits) : undefined
  const fitted = inLines ? { text: name, size: inLines.size } : inOneLine()
  let texts = ''
  if (fitted) {
    const { size } = fitted
    const value = context.format(cell.value)
    const valueSize = style.fontSize ?? Math.max(leastSize, Math.round(0.8 * size))
    const nameHeight = inLines?.height ?? LINE * size
    const stack = nameHeight + LINE * valueSize
    const hasValue = value !== '' && stack <= roomY && measurer.width(value, valueSize, bits) <= roomX
    const ink = hasFillDeclaration(style.shape)
      ? inkFillAttr(style, 'var(--_fg)')
      : seriesInkAttr(cell.series)
    const x = context.left + cell.x + cell.w / 2
    const y = context.top + cell.y + cell.h / 2
    const nameY = hasValue ? y - stack / 2 + nameHeight / 2 : y
    const attrs = ` font-size="${size}"${ink}${style.text}`
    texts = inLines
      ? writeLabelText(inLines, x, nameY, attrs)
      : `<text ${textPlace(x, nameY, size)}${attrs}>${escapeXml(fitted.text)}</text>`
    if (hasValue) {
      const place = textPlace(x, y + stack / 2 - (LINE * valueSize) / 2, valueSize)
      texts += `<text class="kiva-value" ${place} font-size="${valueSize}"${ink}${style.text}>${escapeXml(value)}</text>`
    }
  }
  const attrs = cellCornerRadius(style.shape, cell)
  const rect = `<rect ${placeOf(cell, context)} fill="${seriesColor(cell.series)}"${attrs}/>`
  return writeGroup('leaf', cell, fitted?.text, rect + texts)
}

/** Where not even one letter could be seen of a name in one line, it has no room in several. */
function canBeCut(name: string, width: number, size: number, measurer: TextMeasurer, bits: number): boolean {
  const [first = ''] = name
  return measurer.width(`${first}…`, size, bits) <= width
}

/**
 * Larger than it would be in one line, where its words and the height of the cell allow that. `all` is its width at the
 * largest size.
 */
function nameInLines(
  name: string,
  all: number,
  width: number,
  height: number,
  mostSize: number,
  leastSize: number,
  measurer: TextMeasurer,
  bits: number,
): LabelBlock | undefined {
  if (all * leastSize > width * height) return undefined
  const words = name.split(/\s+|(?=[\u2e80-\uffdc])/)
  if (words.length === 1) return undefined
  const widest = words.reduce((most, word) => Math.max(most, measurer.width(word, mostSize, bits)), 0)
  for (let size = mostSize; size >= leastSize; size -= size > leastSize + 1 ? 2 : 1) {
    // Most sizes that are too large needn't be tried.
    const lines = Math.ceil((all * size) / mostSize / width)
    if ((widest * size) / mostSize > width + 1 || (lines + 1) * LINE * size > height) continue
    const block = layoutLiteralLabel(name, measurer, size, width, bits)
    if (block.width <= width && block.height + LINE * size <= height) return block
  }
  return undefined
}

export function writeSection(cell: TreemapCell, style: SplitStyle, context: CellContext): string {
  if (cell.header === 0)
    return writeGroup('section', cell, undefined, `<rect ${placeOf(cell, context)} fill="none"/>`)
  const { fontSize, sectionSize, measurer } = context
  const bits = styleBitsOf(style)
  const isShort = cell.header < HEADER
  const smallSize = Math.round(0.75 * fontSize)
  const size = style.fontSize ?? (isShort ? smallSize : sectionSize)
  const valueSize = style.fontSize ?? smallSize
  const value = context.format(cell.value)
  const valueWidth = value ? measurer.width(value, valueSize, bits) : 0
  const room = cell.w - 2 * HEADER_INSET
  const besideValue = room - valueWidth - HEADER_GAP
  const hasValue = !isShort && valueWidth > 0 && besideValue >= 3 * size
  const fitted =
    LINE * size < cell.header
      ? fitTextToWidth(nameOf(cell), hasValue ? besideValue : room, size, size, measurer, bits | BOLD)
      : undefined

  // The colour of its series only tints the section, so the ink for text on that colour could be unreadable here.
  const ink = inkFillAttr(style)
  const x = context.left + cell.x
  const y = context.top + cell.y + cell.header / 2 + 1
  let texts = ''
  if (fitted) {
    const ownSize = size === sectionSize ? '' : ` font-size="${size}"`
    const place = textPlace(x + HEADER_INSET, y, size)
    texts = `<text ${place} font-weight="var(--_hw)"${ownSize}${ink}${style.text}>${escapeXml(fitted.text)}</text>`
  }
  if (hasValue && LINE * valueSize <= HEADER) {
    const place = textPlace(x + cell.w - HEADER_INSET, y, valueSize)
    const attrs = `font-size="${smallSize}" text-anchor="end"${ink || ' fill="var(--_m)"'}${style.text}`
    texts += `<text class="kiva-value" ${place} ${attrs}>${escapeXml(value)}</text>`
  }
  const color = seriesColor(cell.series)
  const tint = hasFillDeclaration(style.shape) ? '' : ' fill-opacity="0.12"'
  const attrs = cellCornerRadius(style.shape, cell)
  const rect = `<rect ${placeOf(cell, context)} fill="${color}"${tint} stroke="${color}"${attrs}/>`
  return writeGroup('section', cell, fitted?.text, rect + texts)
}

function writeGroup(
  kind: 'leaf' | 'section',
  cell: TreemapCell,
  shown: string | undefined,
  content: string,
): string {
  const { name, classSelector = '' } = cell.node
  const classes = `kiva-node kiva-${kind}${classListSuffix(classSelector)}`
  return `<g class="${classes}" data-id="${decodeAndEscape(name)}">${writeTooltip(cell, shown)}${content}</g>`
}

/** Where the drawing doesn't show the whole name, or not the sections around it. */
function writeTooltip(cell: TreemapCell, shown: string | undefined): string {
  const path = [nameOf(cell)]
  for (let around = cell.parent; around && around.header === 0; around = around.parent)
    path.push(nameOf(around))
  const names = path.filter(Boolean)
  if (names.length === 0 || (shown === path[0] && names.length === 1)) return ''
  return `<title>${names.reverse().map(escapeXml).join(' › ')}</title>`
}

/** Corners of small cells are less round. */
function cellCornerRadius(attrs: string, { w, h }: TreemapCell): string {
  const rounded = withCornerRadius(attrs)
  const most = Math.min(w, h) / 4
  return most < MOST_ROUND
    ? rounded.replace('rx:var(--_r)', `rx:min(var(--_r),${formatNumber(most)}px)`)
    : rounded
}
