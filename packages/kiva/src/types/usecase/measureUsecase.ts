// Measures the boxes of a use case diagram, and lays out the texts inside them.
import type { TextMeasurer } from '../../contract/options.ts'
import { BOLD_BIT } from '../../drawing/styleBits.ts'
import { newLayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { decodeEntities } from '../../reading/entityReferences.ts'
import type { MeasuredGraphNode } from '../../scene/graphLayout.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import { fontStyleBits, type SplitStyle } from '../../svg/shapeAndTextStyles.ts'
import { EMPTY_LABEL, layoutLabel, lineCenterY } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { UsecaseDrawingNode } from './usecaseDrawing.ts'

interface MeasuredJsonRow {
  key: LabelBlock
  value: LabelBlock
  height: number
}

export interface UsecaseBox extends MeasuredGraphNode {
  node: UsecaseDrawingNode
  /** An ellipse is a use case. A box is a note or a rectangular use case. */
  kind: 'actor' | 'ellipse' | 'box' | 'table' | 'boundary'
  style: SplitStyle
  label: LabelBlock
  stereotype: LabelBlock
  /** Rows of a JSON table. Empty for all other kinds. */
  rows: readonly MeasuredJsonRow[]
  /** Width of the table's key column, and height of its header row. */
  keyWidth: number
  headHeight: number
}

const UNLIMITED_WIDTH = 4000
const BOUNDARY_PADDING = 20
/** Height of an actor's figure, without and with the gap below it. */
export const ACTOR_FIGURE_HEIGHT = 60
export const ACTOR_FIGURE_HEIGHT_WITH_GAP = 66
const ROW_PADDING = 8
/** As a share of the font size. */
const HALF_LETTER_HEIGHT = 0.35
const ELLIPSE_TEXT_MARGIN = 6

export const stereotypeFontSize = (fontSize: number) => Math.round(0.8125 * fontSize)

/** Text without markdown is shown exactly as written, so characters with a special meaning are escaped. */
export function layoutUsecaseLabel(
  text: string | undefined,
  isMarkdown: boolean,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  bits = 0,
): LabelBlock {
  const markup =
    isMarkdown || text === undefined
      ? text
      : decodeEntities(text).replace(/[&<>\\]/g, char => `&#${char.charCodeAt(0)};`)
  return layoutLabel(markup, isMarkdown, measurer, size, maxWidth, bits)
}

export function measureUsecaseNode(
  node: UsecaseDrawingNode,
  style: SplitStyle,
  settings: DrawingSettings,
): UsecaseBox {
  const { measurer, fontSize, smallSize } = settings
  const size = style.fontSize ?? fontSize
  const bits = fontStyleBits(style)
  const layoutText = (maxWidth: number, textSize = size) =>
    layoutUsecaseLabel(node.label, node.labelType === 'markdown', measurer, textSize, maxWidth, bits)
  const stereotype = node.stereotype
    ? layoutUsecaseLabel(`«${node.stereotype}»`, false, measurer, stereotypeFontSize(fontSize), 200, bits)
    : EMPTY_LABEL
  const createBox = (kind: UsecaseBox['kind'], label: LabelBlock, w: number, h: number): UsecaseBox => ({
    ...{
      node,
      kind,
      style,
      label,
      stereotype,
      w,
      h,
      box: newLayoutNode(w, h),
      loops: 0,
      loopLabelsLength: 0,
    },
    ...{ rows: [], keyWidth: 0, headHeight: 0 },
  })

  if (node.isGroup) return measureBoundary(node, createBox('boundary', layoutText(UNLIMITED_WIDTH), 0, 0))
  if (node.jsonRows) {
    const label = layoutUsecaseLabel(node.label, false, measurer, size, UNLIMITED_WIDTH, bits | BOLD_BIT)
    const table = measureJsonRows(node.jsonRows, settings, bits)
    const headHeight = Math.max(label.height, Math.round(1.5 * size)) + ROW_PADDING
    const height = table.rows.reduce((sum, row) => sum + row.height, headHeight)
    const w = Math.max(label.width + 20, table.width, 72)
    const { rows, keyWidth } = table
    return { ...createBox('table', label, w, height), rows, keyWidth, headHeight }
  }
  if (node.actorType) {
    const label = layoutText(140)
    const w = Math.max(40, label.width, stereotype.width)
    return createBox('actor', label, w, ACTOR_FIGURE_HEIGHT_WITH_GAP + stereotype.height + label.height)
  }
  const isNote = node.shape === 'note'
  const label = layoutText(180, isNote ? smallSize : size)
  const width = Math.max(label.width, stereotype.width) + 2 * node.padding
  const height = label.height + stereotype.height
  if (isNote) return createBox('box', label, width + 6, height + 18)
  if (node.shape === 'rect')
    return createBox('box', label, Math.max(width + 12, 80), Math.max(height + 24, 44))
  const h = Math.max(height + 28, 48)
  const w = Math.max(
    width + (node.business ? 16 : 4),
    88,
    ellipseWidthAround(label, stereotype.height / 2, h),
  )
  return createBox('ellipse', label, w, h)
}

/**
 * Returns the minimum width of an ellipse with height `h` that contains all lines of a label. `y` is the vertical
 * distance between the centers of the label and the ellipse.
 */
function ellipseWidthAround(label: LabelBlock, y: number, h: number): number {
  return label.widths.reduce((max, width, index) => {
    const middle = y - label.height / 2 + lineCenterY(label, index)
    const heightShare = Math.min(0.95, (Math.abs(middle) + HALF_LETTER_HEIGHT * label.size) / (h / 2))
    return Math.max(max, (width + 2 * ELLIPSE_TEXT_MARGIN) / Math.sqrt(1 - heightShare ** 2))
  }, 0)
}

function measureBoundary({ boundaryType }: UsecaseDrawingNode, measured: UsecaseBox): UsecaseBox {
  const { box, label } = measured
  const topWithoutTab = label.height > 0 ? label.height + 16 : BOUNDARY_PADDING
  Object.assign(box, {
    isGroup: true,
    padX: BOUNDARY_PADDING,
    padTop: boundaryType === 'package' ? label.height + 28 : topWithoutTab,
    padBottom: BOUNDARY_PADDING,
    minW: label.width + 40,
  })
  return measured
}

function measureJsonRows(
  entries: NonNullable<UsecaseDrawingNode['jsonRows']>,
  { measurer, smallSize }: DrawingSettings,
  bits: number,
): { rows: MeasuredJsonRow[]; keyWidth: number; width: number } {
  const rows = entries.map((entry): MeasuredJsonRow => {
    const key = layoutUsecaseLabel(entry.key, false, measurer, smallSize, UNLIMITED_WIDTH, bits)
    const value = layoutUsecaseLabel(entry.value, false, measurer, smallSize, 260, bits)
    const height = Math.max(key.height, value.height, Math.round(1.5 * smallSize)) + ROW_PADDING
    return { key, value, height }
  })
  const columnWidth = (column: 'key' | 'value') =>
    rows.reduce((max, row) => Math.max(max, row[column].width), 0)
  const keyWidth = columnWidth('key') > 0 ? columnWidth('key') + 20 : 0
  return { rows, keyWidth, width: rows.length > 0 ? keyWidth + columnWidth('value') + 20 : 0 }
}
