// Draws a packet as rows of boxes, with the numbers of bits above them.
import type { DiagramConfig, RenderOptions, SvgDrawing, TextMeasurer } from '../../contract/options.ts'
import { escapeXml } from '../../drawing/escapeXml.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { readConfigNumber, readConfigSection, readConfigValue } from '../../reading/config.ts'
import { decodeEntities } from '../../reading/entityReferences.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { renderDiagramTitle, writeSvgRoot } from '../../svg/root.ts'
import { fitTextToWidth, wrapTextByChars } from '../../text/fitTextToWidth.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { layoutNarrowPacket, type PacketLayout } from './layoutNarrowPacket.ts'
import type { PacketFieldSegment, PacketModel } from './packetDiagramModel.ts'

const TITLE_GAP = 12
/** Total free space to the left and right of a label in its box. */
const LABEL_MARGINS = 6

/**
 * The callback draws the complete packet for the direction it is given, and `topDown` stands for
 * shorter rows here.
 */
export function renderPacket(model: PacketModel, config: DiagramConfig, options: RenderOptions): SvgDrawing {
  return narrowestDrawing(options, true, ({ topDown }) => drawPacket(model, config, options, topDown), {
    mayCompact: false,
  })
}

/**
 * `x` and `y` are the top left corner; the label writers calculate the center themselves.
 */
interface FieldBox {
  x: number
  y: number
  w: number
  h: number
}

/**
 * May return an empty string, which leaves the box without a label.
 */
type WriteLabel = (label: string, box: FieldBox) => string

function drawPacket(
  model: PacketModel,
  config: DiagramConfig,
  options: RenderOptions,
  isNarrow: boolean,
): SvgDrawing {
  const { measurer, fontSize, smallSize, padding } = resolveDrawingSettings(options)
  const bitFontSize = Math.round(0.625 * fontSize)
  const section = readConfigSection(config, 'packet')
  const rowHeight = readConfigNumber(section, 'rowHeight', 32, 1, 400)
  const preferredBitWidth = readConfigNumber(section, 'bitWidth', 32, 1, 400)
  const gapY = readConfigNumber(section, 'paddingY', 5, 0, 400)
  const isDescending = readConfigValue(section, 'bitOrder') === 'descending'
  const showBits = readConfigValue(section, 'showBits') !== false
  // Without a limit, the check in the loop over the rows never applies.
  const { outputLimit = Infinity } = options

  // From here on, use `bitsPerRow` from the layout and not from the model, because narrow rows
  // have their own.
  const layout: PacketLayout = isNarrow
    ? layoutNarrowPacket(model, preferredBitWidth, options, padding)
    : { ...model, bitWidth: preferredBitWidth }
  const { rows, bitsPerRow, bitWidth } = layout
  // The gap is taken from the width of the boxes, so it must stay below one bit. With bits of 4
  // and a gap of 5, the gap becomes 3 and a single bit still has a box 1 wide.
  const gapX = Math.min(readConfigNumber(section, 'paddingX', 5, 0, 400), bitWidth - 1)
  const widthOf = ({ start, end }: PacketFieldSegment) => (end - start + 1) * bitWidth - gapX
  // The lower bound of 1 matters for narrow boxes, where subtracting the margins would give a
  // negative width.
  const wrapLabel = cacheLabelLayouts((label, width) =>
    wrapTextByChars(label, measurer, smallSize, Math.max(1, width - LABEL_MARGINS)),
  )
  // Narrow drawings wrap labels and let the row grow. Wide ones keep the row height and shrink the
  // label instead, down to half the font size.
  const writeLabel: WriteLabel = isNarrow
    ? (label, { x, y, w, h }) => writeLabelText(wrapLabel(label, w), x + w / 2, y + h / 2, '')
    : createLabelWriter(measurer, smallSize, Math.round(0.5 * fontSize))

  const title = layoutBoldLabel(
    model.title,
    measurer,
    fontSize,
    isNarrow ? contentWidthBudget(options) : 4000,
  )
  const rowsWidth = rows.length > 0 ? bitsPerRow * bitWidth - gapX : 0
  // A title wider than the rows moves them to its middle: 600 against 400 shifts them by 100.
  const left = padding + Math.max(0, (title.width - rowsWidth) / 2)
  const bitNumbersHeight = showBits ? bitFontSize + 4 : 0
  let top = padding
  let fields = ''
  let numbers = ''
  for (const row of rows) {
    // Stop here, because such drawings are rejected anyway. A long label in thousands of rows could even exceed the
    // maximum length of a string.
    if (fields.length > outputLimit) break
    // Starts from `rowHeight`, so a row only ever grows. The width passed here equals the `w` of
    // the box, so writing the label later finds the same layout in the cache.
    const h = isNarrow
      ? row.reduce((max, each) => Math.max(max, wrapLabel(each.label, widthOf(each)).height + 10), rowHeight)
      : rowHeight
    // Has to come before the boxes, because their numbers are written just above `top`.
    top += bitNumbersHeight
    for (const segment of row) {
      const { start, end } = segment
      const column = start % bitsPerRow
      // Mirrors the box within its row. In rows of 32, bits 8-15 start at column 32 - 8 - 8 = 16.
      const shownColumn = isDescending ? bitsPerRow - column - (end - start + 1) : column
      const box = { x: left + shownColumn * bitWidth, y: top, w: widthOf(segment), h }
      const rect = `x="${formatNumber(box.x)}" y="${formatNumber(top)}" width="${formatNumber(box.w)}" height="${formatNumber(h)}"`
      fields +=
        `<g class="kiva-node" data-id="${start}-${end}">` +
        `<rect ${rect} fill="var(--_s)" stroke="var(--_b)" style="rx:var(--_r)"/>${writeLabel(segment.label, box)}</g>`
      // In descending order the last bit is on the left, so the pair is swapped to match the
      // corners.
      if (showBits) numbers += writeBitNumbers(isDescending ? [end, start] : [start, end], box)
    }
    top += h + gapY
  }
  // `top` started at the padding and includes a gap after the last row, so both are subtracted.
  const rowsHeight = rows.length > 0 ? top - gapY - padding : 0
  const titleHeight = title.height > 0 && rows.length > 0 ? title.height + TITLE_GAP : title.height
  const width = Math.ceil(Math.max(rowsWidth, title.width) + 2 * padding)
  const height = Math.ceil(rowsHeight + titleHeight + 2 * padding)
  // Empty strings are falsy, so a group without content isn't written.
  const content =
    (fields && `<g class="kiva-packet-fields" font-size="${smallSize}" text-anchor="middle">${fields}</g>`) +
    (numbers && `<g class="kiva-packet-bits" font-size="${bitFontSize}" fill="var(--_m)">${numbers}</g>`) +
    renderDiagramTitle(title, width / 2, height - padding - title.height / 2)
  return {
    svg: writeSvgRoot('packet', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

/** Long packets repeat the same labels, so the layout is cached for each label and width. */
function cacheLabelLayouts<T>(
  layout: (label: string, width: number) => T,
): (label: string, width: number) => T {
  const cache = new Map<string, T>()
  return (label, width) => {
    // The width is a number and contains no line break, so different pairs can't share a key.
    const key = `${width}\n${label}`
    const cached = cache.get(key)
    // `has` is needed for layouts that are `undefined`, which would otherwise be calculated again
    // each time.
    if (cached !== undefined || cache.has(key)) return cached as T
    const block = layout(decodeEntities(label).trim(), width)
    cache.set(key, block)
    return block
  }
}

/** Writes labels on one line. A label that is too wide gets smaller or is truncated. */
function createLabelWriter(measurer: TextMeasurer, size: number, minSize: number): WriteLabel {
  const fit = cacheLabelLayouts((label, width) =>
    fitTextToWidth(label, width - LABEL_MARGINS, size, minSize, measurer),
  )
  return (label, { x, y, w, h }) => {
    const fitted = fit(label, w)
    // Also omits labels that fit the width but are taller than the box.
    if (!fitted || fitted.size > h) return ''
    // The group around the fields already sets `size`, so only other sizes need the attribute.
    const fontSizeAttr = fitted.size === size ? '' : ` font-size="${fitted.size}"`
    // SVG places text by its baseline, so 0.35 of the font size moves it down to look centered. In
    // a box at 22 with a height of 8, size 8 gives 22 + 4 + 2.8 = 28.8.
    const positionAttrs = `x="${formatNumber(x + w / 2)}" y="${formatNumber(y + h / 2 + 0.35 * fitted.size)}"`
    return `<text ${positionAttrs}${fontSizeAttr}>${escapeXml(fitted.text)}</text>`
  }
}

/** Writes the numbers of the first and the last bit above the corners of their box. */
function writeBitNumbers([first, last]: [number, number], { x, y, w }: FieldBox): string {
  const text = (bit: number, at: number, anchor: string) =>
    `<text x="${formatNumber(at)}" y="${formatNumber(y - 4)}"${anchor && ` text-anchor="${anchor}"`}>${bit}</text>`
  // A box of one bit gets a single number in the middle. Otherwise the first is written without an
  // anchor, so it starts at the left corner, and the last ends at the right one.
  return first === last ? text(first, x + w / 2, 'middle') : text(first, x, '') + text(last, x + w, 'end')
}
