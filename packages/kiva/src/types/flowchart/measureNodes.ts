// How large the nodes and groups of a flowchart are, before they are laid out.
import type { TextMeasurer } from '../../contract/options.ts'
import { normalizeDirection } from '../../layout/cluster/geometry.ts'
import { type LayoutNode, newLayoutNode } from '../../layout/cluster/records.ts'
import type { ShapeSize } from '../../shapes/entry.ts'
import { canonicalShape } from '../../shapes/names.ts'
import { shapeShowsLabel, shapeSize } from '../../shapes/shapes.ts'
import { type SplitStyle, styleBitsOf } from '../../svg/style.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { FlowGraphNode } from './flowGraph.ts'

export interface MeasuredNode {
  node: FlowGraphNode
  style: SplitStyle
  label: LabelBlock
  shape: string
  w: number
  h: number
  /** How far the label lies below the node's centre. */
  dy: number
  box: LayoutNode
  loops: number
  loopLabels: number
}

export interface Room {
  measurer: TextMeasurer
  fontSize: number
  /** The widest that labels and titles of groups may be. */
  labelWidth: number
  titleWidth: number
  groupPadding: number
  /** The outline around a label. That of the shape when absent. */
  sizeOf?(shape: string, labelWidth: number, labelHeight: number): ShapeSize
}

const TITLE_ROOM = 16
const UNTITLED_ROOM = 20
const PICTURE_GAP = 6

export const IMAGE_SIZE = 80
export const ICON_SIZE = 48

/** A size from the text, unless it is no size. */
export function assetSize(value: number | undefined, fallback: number): number {
  return value !== undefined && value > 0 && value <= 4000 ? value : fallback
}

export function measureNode(node: FlowGraphNode, style: SplitStyle, room: Room): MeasuredNode {
  const { measurer, groupPadding: padding } = room
  const isMarkdown = node.labelType === 'markdown'
  const bits = styleBitsOf(style)
  const size = style.fontSize ?? room.fontSize
  const labelOf = (width: number) => layoutLabel(node.label, isMarkdown, measurer, size, width, bits)
  const measured = { node, style, loops: 0, loopLabels: 0 }

  if (node.isGroup) {
    const label = labelOf(room.titleWidth)
    const box: LayoutNode = {
      ...newLayoutNode(0, 0),
      isGroup: true,
      dir: node.dir ? normalizeDirection(node.dir) : undefined,
      padX: padding,
      padTop: label.height > 0 ? label.height + TITLE_ROOM : UNTITLED_ROOM,
      padBottom: padding,
      minW: label.width + 2 * padding - 12,
    }
    return { ...measured, label, shape: 'group', w: 0, h: 0, dy: 0, box }
  }
  const shape = canonicalShape(node.shape)
  const hasPicture = Boolean(node.img || node.icon)
  const label =
    hasPicture || shapeShowsLabel(shape)
      ? labelOf(room.labelWidth)
      : layoutLabel('', false, measurer, size, room.labelWidth)
  const sizeOf = room.sizeOf ?? shapeSize
  const { w, h, dy } = hasPicture ? pictureSize(node, label) : sizeOf(shape, label.width, label.height)
  return { ...measured, label, shape, w, h, dy, box: newLayoutNode(w, h) }
}

function pictureSize({ img, assetWidth, assetHeight, pos }: FlowGraphNode, label: LabelBlock) {
  const usual = img ? IMAGE_SIZE : ICON_SIZE
  const height = assetSize(assetHeight, usual)
  const hasLabel = label.height > 0
  return {
    w: Math.max(assetSize(assetWidth, usual), label.width + 8),
    h: height + (hasLabel ? label.height + PICTURE_GAP : 0),
    dy: hasLabel ? (pos === 't' ? -height / 2 : height / 2) : 0,
  }
}
