// How large the boxes of a use case diagram are, and what stands in them.
import type { TextMeasurer } from '../../contract/options.ts'
import { BOLD } from '../../drawing/styleBits.ts'
import { newLayoutNode } from '../../layout/cluster/records.ts'
import { decodeEntities } from '../../reading/entities.ts'
import type { SceneBox } from '../../scene/scene.ts'
import type { Basics } from '../../svg/basics.ts'
import { type SplitStyle, styleBitsOf } from '../../svg/style.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel, lineCenterY, NO_LABEL } from '../../text/layoutLabel.ts'
import type { UsecaseDrawingNode } from './usecaseGraph.ts'

interface JsonRow {
  key: LabelBlock
  value: LabelBlock
  height: number
}

export interface UsecaseBox extends SceneBox {
  node: UsecaseDrawingNode
  kind: 'actor' | 'ellipse' | 'box' | 'table' | 'boundary'
  style: SplitStyle
  label: LabelBlock
  stereotype: LabelBlock
  /** Of a table. */
  rows: readonly JsonRow[]
  keyWidth: number
  headHeight: number
}

const NO_WRAP = 4000
const BOUNDARY_PADDING = 20
/** A figure, and the gap below it. */
export const FIGURE_HEIGHT = 60
export const FIGURE_ROOM = 66
const ROW_PADDING = 8
const HALF_LETTER = 0.35
const BESIDE_LETTERS = 6

export const stereotypeSize = (fontSize: number) => Math.round(0.8125 * fontSize)

/** What isn't markdown shows as it is written. */
export function layoutUsecaseLabel(
  text: string | undefined,
  isMarkdown: boolean,
  measurer: TextMeasurer,
  size: number,
  maxWidth: number,
  bits = 0,
): LabelBlock {
  const written =
    isMarkdown || text === undefined
      ? text
      : decodeEntities(text).replace(/[&<>\\]/g, char => `&#${char.charCodeAt(0)};`)
  return layoutLabel(written, isMarkdown, measurer, size, maxWidth, bits)
}

export function measureNode(node: UsecaseDrawingNode, style: SplitStyle, basics: Basics): UsecaseBox {
  const { measurer, fontSize, smallSize } = basics
  const size = style.fontSize ?? fontSize
  const bits = styleBitsOf(style)
  const text = (maxWidth: number, textSize = size) =>
    layoutUsecaseLabel(node.label, node.labelType === 'markdown', measurer, textSize, maxWidth, bits)
  const stereotype = node.stereotype
    ? layoutUsecaseLabel(`«${node.stereotype}»`, false, measurer, stereotypeSize(fontSize), 200, bits)
    : NO_LABEL
  const boxOf = (kind: UsecaseBox['kind'], label: LabelBlock, w: number, h: number): UsecaseBox => ({
    ...{ node, kind, style, label, stereotype, w, h, box: newLayoutNode(w, h), loops: 0, loopLabels: 0 },
    ...{ rows: [], keyWidth: 0, headHeight: 0 },
  })

  if (node.isGroup) return boundary(node, boxOf('boundary', text(NO_WRAP), 0, 0))
  if (node.jsonRows) {
    const label = layoutUsecaseLabel(node.label, false, measurer, size, NO_WRAP, bits | BOLD)
    const table = measureRows(node.jsonRows, basics, bits)
    const headHeight = Math.max(label.height, Math.round(1.5 * size)) + ROW_PADDING
    const height = table.rows.reduce((sum, row) => sum + row.height, headHeight)
    const w = Math.max(label.width + 20, table.width, 72)
    const { rows, keyWidth } = table
    return { ...boxOf('table', label, w, height), rows, keyWidth, headHeight }
  }
  if (node.actorType) {
    const label = text(140)
    const w = Math.max(40, label.width, stereotype.width)
    return boxOf('actor', label, w, FIGURE_ROOM + stereotype.height + label.height)
  }
  const isNote = node.shape === 'note'
  const label = text(180, isNote ? smallSize : size)
  const width = Math.max(label.width, stereotype.width) + 2 * node.padding
  const height = label.height + stereotype.height
  if (isNote) return boxOf('box', label, width + 6, height + 18)
  if (node.shape === 'rect') return boxOf('box', label, Math.max(width + 12, 80), Math.max(height + 24, 44))
  const h = Math.max(height + 28, 48)
  const w = Math.max(width + (node.business ? 16 : 4), 88, widthAround(label, stereotype.height / 2, h))
  return boxOf('ellipse', label, w, h)
}

/** The least width at which an ellipse holds the corners of a label of many lines, whose middle stands at `y`. */
function widthAround(label: LabelBlock, y: number, h: number): number {
  return label.widths.reduce((most, width, index) => {
    const middle = y - label.height / 2 + lineCenterY(label, index)
    const reach = Math.min(0.95, (Math.abs(middle) + HALF_LETTER * label.size) / (h / 2))
    return Math.max(most, (width + 2 * BESIDE_LETTERS) / Math.sqrt(1 - reach ** 2))
  }, 0)
}

function boundary({ boundaryType }: UsecaseDrawingNode, measured: UsecaseBox): UsecaseBox {
  const { box, label } = measured
  const plainTop = label.height > 0 ? label.height + 16 : BOUNDARY_PADDING
  Object.assign(box, {
    isGroup: true,
    padX: BOUNDARY_PADDING,
    padTop: boundaryType === 'package' ? label.height + 28 : plainTop,
    padBottom: BOUNDARY_PADDING,
    minW: label.width + 40,
  })
  return measured
}

function measureRows(
  entries: NonNullable<UsecaseDrawingNode['jsonRows']>,
  { measurer, smallSize }: Basics,
  bits: number,
): { rows: JsonRow[]; keyWidth: number; width: number } {
  const rows = entries.map((entry): JsonRow => {
    const key = layoutUsecaseLabel(entry.key, false, measurer, smallSize, NO_WRAP, bits)
    const value = layoutUsecaseLabel(entry.value, false, measurer, smallSize, 260, bits)
    const height = Math.max(key.height, value.height, Math.round(1.5 * smallSize)) + ROW_PADDING
    return { key, value, height }
  })
  const widest = (column: 'key' | 'value') => rows.reduce((most, row) => Math.max(most, row[column].width), 0)
  const keyWidth = widest('key') > 0 ? widest('key') + 20 : 0
  return { rows, keyWidth, width: rows.length > 0 ? keyWidth + widest('value') + 20 : 0 }
}
