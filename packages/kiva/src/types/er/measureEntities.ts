// Measures the boxes of an entity relationship diagram and lays out the texts inside them.
import type { RenderOptions, TextMeasurer } from '../../contract/options.ts'
import { MONOSPACE_BIT } from '../../drawing/styleBits.ts'
import type { LayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import type { MeasuredGraphNode } from '../../scene/graphLayout.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import { fontStyleBits, type SplitStyle } from '../../svg/shapeAndTextStyles.ts'
import { genericTypeText } from '../../text/genericTypeText.ts'
import { EMPTY_LABEL, isIdentifier, layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { ErGraphNode } from './erGraph.ts'
import type { ErAttribute } from './erModel.ts'

/**
 * Space for the relationships of an entity with itself: the length that they need on one side (`length`), and the space
 * for their labels (`reach`).
 */
export interface SelfLoopSpace {
  isBelow: boolean
  length: number
  reach: number
}

/** Minimum size of an entity, so that its relationships with other entities have enough space on its sides. */
interface MinSize {
  w: number
  h: number
}

interface AttributeRow {
  /** Type, name, keys and comment. */
  cells: readonly [LabelBlock, LabelBlock, LabelBlock, LabelBlock]
  height: number
}

/** A measured entity or group. */
export interface MeasuredErNode extends MeasuredGraphNode {
  node: ErGraphNode
  style: SplitStyle
  label: LabelBlock
  /** Height of the part with the name, or 0 if there are no attributes. */
  headHeight: number
  rows: readonly AttributeRow[]
  /** Left edges of the columns, relative to the left edge of the box. */
  columns: readonly number[]
  /** Font sizes of the attributes (`rowSize`) and of their keys (`keySize`). */
  rowSize: number
  keySize: number
  /** Whether relationships of the entity with itself are below it instead of on its right. */
  loopsBelow: boolean
}

const MIN_WIDTH = 96
export const ENTITY_GROUP_PADDING = 20
const TABLE_PADDING = 12
const COLUMN_GAP = 16
export const ATTRIBUTE_ROW_PADDING = 9
const COMMENT_WIDTH = 260
const NO_WRAP = 1_000_000
/** How far a relationship of an entity with itself extends from the entity, without its label. */
export const ER_SELF_LOOP_REACH = 45
export const ER_SELF_LOOP_LABEL_DISTANCE = ER_SELF_LOOP_REACH + 4

export const attributeRowLineHeight = (fontSize: number) => Math.round(1.5 * fontSize)

/** Lays out the text of a cell. Tables repeat the same words many times, so the results are cached. */
type MemoizedCellLabelLayout = (
  text: string,
  markdown: boolean,
  size: number,
  maxWidth: number,
  bits: number,
) => LabelBlock

export function memoizeCellLabelLayout(measurer: TextMeasurer): MemoizedCellLabelLayout {
  const cache = new Map<string, LabelBlock>()
  return (text, markdown, size, maxWidth, bits) => {
    if (!text) return EMPTY_LABEL
    const key = `${size} ${maxWidth} ${bits} ${markdown} ${text}`
    let label = cache.get(key)
    if (!label) {
      label = layoutLabel(text, markdown, measurer, size, maxWidth, bits)
      cache.set(key, label)
    }
    return label
  }
}

export function measureErNode(
  node: ErGraphNode,
  style: SplitStyle,
  box: LayoutNode,
  loopSpace: SelfLoopSpace | undefined,
  minSize: MinSize,
  { measurer, fontSize, smallSize }: DrawingSettings,
  cellLabel: MemoizedCellLabelLayout,
  { monospace }: RenderOptions,
): MeasuredErNode {
  const size = style.fontSize ?? fontSize
  const bits = fontStyleBits(style)
  const usesMonospace =
    Array.isArray(monospace) && monospace.includes('attributes') && !/[";]font-family:/.test(style.text)
  const rowSize = style.fontSize ?? smallSize
  const keySize = style.fontSize ?? Math.round(0.75 * fontSize)
  const measured: MeasuredErNode = {
    node,
    style,
    box,
    label: EMPTY_LABEL,
    w: 0,
    h: 0,
    loops: 0,
    loopLabelsLength: 0,
    headHeight: 0,
    rows: [],
    columns: [],
    rowSize,
    keySize,
    loopsBelow: loopSpace?.isBelow ?? false,
  }
  if (node.isGroup) {
    const label = layoutLabel(node.label, true, measurer, size, 4000, bits)
    measured.label = label
    box.padX = ENTITY_GROUP_PADDING
    box.padTop = label.height > 0 ? label.height + 16 : ENTITY_GROUP_PADDING
    box.padBottom = ENTITY_GROUP_PADDING
    box.minW = Math.max(label.width + 28, MIN_WIDTH)
    // Relationships of the entities inside also cross the border, so let all of them use the whole side.
    box.span = Number.POSITIVE_INFINITY
    return measured
  }

  const label = layoutLabel(node.alias || node.label, true, measurer, size, 240, bits)
  measured.label = label
  const headTextHeight = Math.max(label.height, attributeRowLineHeight(size))
  const loopsLength = loopSpace ? loopSpace.length + 8 : 0
  const minWidth = Math.max(MIN_WIDTH, minSize.w, label.width + 36, loopSpace?.isBelow ? loopsLength : 0)
  if (node.attributes.length > 0) {
    const fonts = { cellLabel, rowSize, keySize, bits, mono: usesMonospace ? MONOSPACE_BIT : 0 }
    const rows = node.attributes.map(attribute => measureRow(attribute, fonts))
    const { columns, width } = placeColumns(rows, minWidth)
    const rowsHeight = rows.reduce((sum, { height }) => sum + height, 0)
    measured.headHeight = Math.max(headTextHeight + 18, minSize.h - rowsHeight)
    measured.rows = rows
    measured.columns = columns
    measured.w = width
    measured.h = measured.headHeight + rowsHeight
  } else {
    measured.w = minWidth
    measured.h = Math.max(headTextHeight + 24, minSize.h, loopSpace?.isBelow ? 0 : loopsLength)
  }
  // Relationships of the entity with itself are only on one side. Add their space on both sides, so that the entity
  // stays in the middle of its box.
  const addedSize = loopSpace ? 2 * (ER_SELF_LOOP_LABEL_DISTANCE + loopSpace.reach) : 0
  box.w = measured.w + (loopSpace?.isBelow ? 0 : addedSize)
  box.h = measured.h + (loopSpace?.isBelow ? addedSize : 0)
  return measured
}

interface RowFonts {
  cellLabel: MemoizedCellLabelLayout
  rowSize: number
  keySize: number
  bits: number
  mono: number
}

function measureRow(
  { type, name, keys, comment }: ErAttribute,
  { cellLabel, rowSize, keySize, bits, mono }: RowFonts,
): AttributeRow {
  const layoutText = (text: string, hasMarkup: boolean, maxWidth: number, style: number) =>
    cellLabel(withGenericTypes(text), hasMarkup, rowSize, maxWidth, style)
  const cells = [
    layoutText(type, !isIdentifier(type), NO_WRAP, bits | mono),
    layoutText(name, !isIdentifier(name), NO_WRAP, bits | mono),
    cellLabel(keys.join(', '), false, keySize, NO_WRAP, bits | mono),
    layoutText(comment, true, COMMENT_WIDTH, bits),
  ] as const
  const height = cells.reduce((max, cell) => Math.max(max, cell.height), attributeRowLineHeight(rowSize))
  return { cells, height: height + ATTRIBUTE_ROW_PADDING }
}

function withGenericTypes(rawText: string): string {
  const text = genericTypeText(rawText)
  return text === rawText ? text : text.replaceAll('<', '&lt;').replaceAll('>', '&gt;')
}

/** If the name is wider than the table, all columns that aren't empty share the remaining space. */
function placeColumns(rows: readonly AttributeRow[], minWidth: number): { columns: number[]; width: number } {
  const widths = [0, 0, 0, 0]
  for (const { cells } of rows)
    for (let column = 0; column < 4; column++)
      if (cells[column]!.width > widths[column]!) widths[column] = cells[column]!.width
  const nonEmptyWidths = widths.filter(width => width > 0)
  const sum = nonEmptyWidths.reduce(
    (total, width) => total + width,
    Math.max(0, nonEmptyWidths.length - 1) * COLUMN_GAP,
  )
  const width = Math.max(sum + 2 * TABLE_PADDING, minWidth)
  const extraWidth = nonEmptyWidths.length > 0 ? (width - sum - 2 * TABLE_PADDING) / nonEmptyWidths.length : 0
  let x = TABLE_PADDING
  const columns = widths.map(columnWidth => {
    const start = x
    if (columnWidth > 0) x += columnWidth + extraWidth + COLUMN_GAP
    return start
  })
  return { columns, width }
}
