// How large the boxes of an entity relationship diagram are, and what stands in them.
import type { RenderOptions, TextMeasurer } from '../../contract/options.ts'
import { MONOSPACE } from '../../drawing/styleBits.ts'
import type { LayoutNode } from '../../layout/cluster/records.ts'
import type { SceneBox } from '../../scene/scene.ts'
import type { Basics } from '../../svg/basics.ts'
import { type SplitStyle, styleBitsOf } from '../../svg/style.ts'
import { genericTypeText } from '../../text/genericTypes.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel, NO_LABEL } from '../../text/layoutLabel.ts'
import type { ErGraphNode } from './erGraph.ts'
import type { ErAttribute } from './model.ts'

/** What the relationships of an entity with itself need of one of its sides, and how far their labels reach out. */
export interface LoopRoom {
  isBelow: boolean
  length: number
  reach: number
}

/** What its other relationships need of the sides at which they end. */
interface EndRoom {
  w: number
  h: number
}

interface AttributeRow {
  /** Type, name, keys and comment. */
  cells: readonly [LabelBlock, LabelBlock, LabelBlock, LabelBlock]
  height: number
}

export interface ErBox extends SceneBox {
  node: ErGraphNode
  style: SplitStyle
  label: LabelBlock
  /** Of the band with the name; 0 without attributes. */
  headHeight: number
  rows: readonly AttributeRow[]
  /** Where the columns begin, from the left edge. */
  columns: readonly number[]
  rowSize: number
  keySize: number
  /** Relationships with itself hang below, not at the right. */
  loopsBelow: boolean
}

const LEAST_WIDTH = 96
export const GROUP_PADDING = 20
const TABLE_PADDING = 12
const COLUMN_GAP = 16
export const ROW_PADDING = 9
const COMMENT_WIDTH = 260
const NO_WRAP = 1_000_000
/** How far a relationship of an entity with itself reaches out, before its label. */
export const LOOP_DEPTH = 45
export const LOOP_ROOM = LOOP_DEPTH + 4

export const rowLineHeight = (size: number) => Math.round(1.5 * size)

/** Lays out the text of a cell. Tables say the same few words again and again, so each is measured once. */
type CellLabels = (
  text: string,
  markdown: boolean,
  size: number,
  maxWidth: number,
  bits: number,
) => LabelBlock

export function createCellLabels(measurer: TextMeasurer): CellLabels {
  const known = new Map<string, LabelBlock>()
  return (text, markdown, size, maxWidth, bits) => {
    if (!text) return NO_LABEL
    const key = `${size} ${maxWidth} ${bits} ${markdown} ${text}`
    let label = known.get(key)
    if (!label) {
      label = layoutLabel(text, markdown, measurer, size, maxWidth, bits)
      known.set(key, label)
    }
    return label
  }
}

export function measureBox(
  node: ErGraphNode,
  style: SplitStyle,
  box: LayoutNode,
  loops: LoopRoom | undefined,
  ends: EndRoom,
  { measurer, fontSize, smallSize }: Basics,
  cellLabel: CellLabels,
  { monospace }: RenderOptions,
): ErBox {
  const size = style.fontSize ?? fontSize
  const bits = styleBitsOf(style)
  const isMono =
    Array.isArray(monospace) && monospace.includes('attributes') && !/[";]font-family:/.test(style.text)
  const rowSize = style.fontSize ?? smallSize
  const keySize = style.fontSize ?? Math.round(0.75 * fontSize)
  const entity: ErBox = {
    node,
    style,
    box,
    label: NO_LABEL,
    w: 0,
    h: 0,
    loops: 0,
    loopLabels: 0,
    headHeight: 0,
    rows: [],
    columns: [],
    rowSize,
    keySize,
    loopsBelow: loops?.isBelow ?? false,
  }
  if (node.isGroup) {
    const label = layoutLabel(node.label, true, measurer, size, 4000, bits)
    entity.label = label
    box.padX = GROUP_PADDING
    box.padTop = label.height > 0 ? label.height + 16 : GROUP_PADDING
    box.padBottom = GROUP_PADDING
    box.minW = Math.max(label.width + 28, LEAST_WIDTH)
    // The relationships of its entities cross the same border.
    box.span = Number.POSITIVE_INFINITY
    return entity
  }

  const label = layoutLabel(node.alias || node.label, true, measurer, size, 240, bits)
  entity.label = label
  const headText = Math.max(label.height, rowLineHeight(size))
  const length = loops ? loops.length + 8 : 0
  const leastWidth = Math.max(LEAST_WIDTH, ends.w, label.width + 36, loops?.isBelow ? length : 0)
  if (node.attributes.length > 0) {
    const fonts = { cellLabel, rowSize, keySize, bits, mono: isMono ? MONOSPACE : 0 }
    const rows = node.attributes.map(attribute => measureRow(attribute, fonts))
    const { columns, width } = placeColumns(rows, leastWidth)
    const rowsHeight = rows.reduce((sum, { height }) => sum + height, 0)
    entity.headHeight = Math.max(headText + 18, ends.h - rowsHeight)
    entity.rows = rows
    entity.columns = columns
    entity.w = width
    entity.h = entity.headHeight + rowsHeight
  } else {
    entity.w = leastWidth
    entity.h = Math.max(headText + 24, ends.h, loops?.isBelow ? 0 : length)
  }
  // Both sides get the room, so that the entity stays in the middle.
  const room = loops ? 2 * (LOOP_ROOM + loops.reach) : 0
  box.w = entity.w + (loops?.isBelow ? 0 : room)
  box.h = entity.h + (loops?.isBelow ? room : 0)
  return entity
}

interface RowFonts {
  cellLabel: CellLabels
  rowSize: number
  keySize: number
  bits: number
  mono: number
}

function measureRow(
  { type, name, keys, comment }: ErAttribute,
  { cellLabel, rowSize, keySize, bits, mono }: RowFonts,
): AttributeRow {
  const text = (written: string, maxWidth: number, style: number) =>
    cellLabel(withGenericTypes(written), true, rowSize, maxWidth, style)
  const cells = [
    text(type, NO_WRAP, bits | mono),
    text(name, NO_WRAP, bits | mono),
    cellLabel(keys.join(', '), false, keySize, NO_WRAP, bits | mono),
    text(comment, COMMENT_WIDTH, bits),
  ] as const
  const height = cells.reduce((most, cell) => Math.max(most, cell.height), rowLineHeight(rowSize))
  return { cells, height: height + ROW_PADDING }
}

function withGenericTypes(written: string): string {
  const text = genericTypeText(written)
  return text === written ? text : text.replaceAll('<', '&lt;').replaceAll('>', '&gt;')
}

/** What a wide header leaves over is shared by the columns that hold something. */
function placeColumns(
  rows: readonly AttributeRow[],
  leastWidth: number,
): { columns: number[]; width: number } {
  const widths = [0, 0, 0, 0]
  for (const { cells } of rows)
    for (let column = 0; column < 4; column++)
      if (cells[column]!.width > widths[column]!) widths[column] = cells[column]!.width
  const filled = widths.filter(width => width > 0)
  const sum = filled.reduce((total, width) => total + width, Math.max(0, filled.length - 1) * COLUMN_GAP)
  const width = Math.max(sum + 2 * TABLE_PADDING, leastWidth)
  const slack = filled.length > 0 ? (width - sum - 2 * TABLE_PADDING) / filled.length : 0
  let x = TABLE_PADDING
  const columns = widths.map(column => {
    const start = x
    if (column > 0) x += column + slack + COLUMN_GAP
    return start
  })
  return { columns, width }
}
