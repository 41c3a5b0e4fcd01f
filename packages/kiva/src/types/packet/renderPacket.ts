// A packet as rows of boxes, with the numbers of the bits above them.
import type { DiagramConfig, Drawing, RenderOptions, TextMeasurer } from '../../contract/options.ts'
import { escapeXml } from '../../drawing/escape.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { configNumber, configSection, configValue } from '../../reading/config.ts'
import { decodeEntities } from '../../reading/entities.ts'
import { narrowestDrawing } from '../../render/narrowest.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot, writeTitle } from '../../svg/root.ts'
import { fitTextToWidth, wrapTextByChars } from '../../text/fitLabel.ts'
import { formatNumber } from '../../text/formatNumber.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { narrowForm, type PacketForm } from './narrowPacket.ts'
import type { PacketModel, PacketPiece } from './packetModel.ts'

const TITLE_GAP = 12
/** Beside a label within its box, on both sides together. */
const LABEL_ROOM = 6

export function renderPacket(model: PacketModel, config: DiagramConfig, options: RenderOptions): Drawing {
  return narrowestDrawing(options, true, ({ topDown }) => drawPacket(model, config, options, topDown), {
    mayCompact: false,
  })
}

interface Box {
  x: number
  y: number
  w: number
  h: number
}

type WriteLabel = (label: string, box: Box) => string

function drawPacket(
  model: PacketModel,
  config: DiagramConfig,
  options: RenderOptions,
  isNarrow: boolean,
): Drawing {
  const { measurer, fontSize, smallSize, padding } = drawingBasics(options)
  const bitSize = Math.round(0.625 * fontSize)
  const section = configSection(config, 'packet')
  const rowHeight = configNumber(section, 'rowHeight', 32, 1, 400)
  const fullBit = configNumber(section, 'bitWidth', 32, 1, 400)
  const gapY = configNumber(section, 'paddingY', 5, 0, 400)
  const isDescending = configValue(section, 'bitOrder') === 'descending'
  const showBits = configValue(section, 'showBits') !== false
  const { outputLimit = Infinity } = options

  const form: PacketForm = isNarrow
    ? narrowForm(model, fullBit, options, padding)
    : { ...model, bitWidth: fullBit }
  const { rows, bitsPerRow, bitWidth } = form
  const gapX = Math.min(configNumber(section, 'paddingX', 5, 0, 400), bitWidth - 1)
  const widthOf = ({ start, end }: PacketPiece) => (end - start + 1) * bitWidth - gapX
  const wrapped = remembered((label, width) =>
    wrapTextByChars(label, measurer, smallSize, Math.max(1, width - LABEL_ROOM)),
  )
  const writeLabel: WriteLabel = isNarrow
    ? (label, { x, y, w, h }) => writeLabelText(wrapped(label, w), x + w / 2, y + h / 2, '')
    : fittedLabels(measurer, smallSize, Math.round(0.5 * fontSize))

  const title = layoutBoldLabel(
    model.title,
    measurer,
    fontSize,
    isNarrow ? contentWidthBudget(options) : 4000,
  )
  const rowsWidth = rows.length > 0 ? bitsPerRow * bitWidth - gapX : 0
  const left = padding + Math.max(0, (title.width - rowsWidth) / 2)
  const band = showBits ? bitSize + 4 : 0
  let top = padding
  let fields = ''
  let numbers = ''
  for (const row of rows) {
    // Nobody gets to see more, and a long label in thousands of rows would be more than a text can hold.
    if (fields.length > outputLimit) break
    const h = isNarrow
      ? row.reduce((most, each) => Math.max(most, wrapped(each.label, widthOf(each)).height + 10), rowHeight)
      : rowHeight
    top += band
    for (const piece of row) {
      const { start, end } = piece
      const column = start % bitsPerRow
      const place = isDescending ? bitsPerRow - column - (end - start + 1) : column
      const box = { x: left + place * bitWidth, y: top, w: widthOf(piece), h }
      const rect = `x="${formatNumber(box.x)}" y="${formatNumber(top)}" width="${formatNumber(box.w)}" height="${formatNumber(h)}"`
      fields +=
        `<g class="kiva-node" data-id="${start}-${end}">` +
        `<rect ${rect} fill="var(--_s)" stroke="var(--_b)" style="rx:var(--_r)"/>${writeLabel(piece.label, box)}</g>`
      if (showBits) numbers += writeBits(isDescending ? [end, start] : [start, end], box)
    }
    top += h + gapY
  }
  const rowsHeight = rows.length > 0 ? top - gapY - padding : 0
  const titleRoom = title.height > 0 && rows.length > 0 ? title.height + TITLE_GAP : title.height
  const width = Math.ceil(Math.max(rowsWidth, title.width) + 2 * padding)
  const height = Math.ceil(rowsHeight + titleRoom + 2 * padding)
  const content =
    (fields && `<g class="kiva-packet-fields" font-size="${smallSize}" text-anchor="middle">${fields}</g>`) +
    (numbers && `<g class="kiva-packet-bits" font-size="${bitSize}" fill="var(--_m)">${numbers}</g>`) +
    writeTitle(title, width / 2, height - padding - title.height / 2)
  return {
    svg: writeSvgRoot('packet', width, height, fontSize, options, model, content),
    width,
    height,
    links: [],
  }
}

/** Long packets repeat their labels, so each is laid out once for a width. */
function remembered<T>(layout: (label: string, width: number) => T): (label: string, width: number) => T {
  const known = new Map<string, T>()
  return (label, width) => {
    const key = `${width}\n${label}`
    const before = known.get(key)
    if (before !== undefined || known.has(key)) return before as T
    const block = layout(decodeEntities(label).trim(), width)
    known.set(key, block)
    return block
  }
}

/** Labels on one line, smaller or cut where they must be. */
function fittedLabels(measurer: TextMeasurer, size: number, leastSize: number): WriteLabel {
  const fit = remembered((label, width) =>
    fitTextToWidth(label, width - LABEL_ROOM, size, leastSize, measurer),
  )
  return (label, { x, y, w, h }) => {
    const fitted = fit(label, w)
    if (!fitted || fitted.size > h) return ''
    const own = fitted.size === size ? '' : ` font-size="${fitted.size}"`
    const place = `x="${formatNumber(x + w / 2)}" y="${formatNumber(y + h / 2 + 0.35 * fitted.size)}"`
    return `<text ${place}${own}>${escapeXml(fitted.text)}</text>`
  }
}

/** The first and the last bit above the corners of their box. */
function writeBits([first, last]: [number, number], { x, y, w }: Box): string {
  const text = (bit: number, at: number, anchor: string) =>
    `<text x="${formatNumber(at)}" y="${formatNumber(y - 4)}"${anchor && ` text-anchor="${anchor}"`}>${bit}</text>`
  return first === last ? text(first, x + w / 2, 'middle') : text(first, x, '') + text(last, x + w, 'end')
}
