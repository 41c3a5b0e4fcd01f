// Measures the nodes and groups of a flow diagram before the layout.
import type { TextMeasurer } from '../../contract/options.ts'
import { type LayoutNode, newLayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { normalizeDirection } from '../../layout/cluster/layoutGeometry.ts'
import type { ShapeSize } from '../../shapes/shapeGeometry.ts'
import { canonicalShape } from '../../shapes/shapeNames.ts'
import { shapeShowsLabel, shapeSize } from '../../shapes/shapes.ts'
import { fontStyleBits, type SplitStyle } from '../../svg/shapeAndTextStyles.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { FlowGraphNode } from './flowGraph.ts'

/**
 * Gives each node and group the label block, size and layout box that the layout starts from.
 * `measureNode` takes one of three routes: a group gets paddings and a minimum width, a node with
 * an image or icon is sized by `pictureSize`, and any other node by its shape. Width and height
 * stand both in the record and in its `box`, so code that changes one must change the other as
 * well.
 */
export interface MeasuredFlowNode {
  node: FlowGraphNode
  style: SplitStyle
  label: LabelBlock
  shape: string
  w: number
  h: number
  /** How far the label is below the center of the node. */
  dy: number
  box: LayoutNode
  loops: number
  loopLabelsLength: number
}

export interface FlowNodeMeasureOptions {
  measurer: TextMeasurer
  fontSize: number
  /** Maximum width of labels (`labelWidth`) and of group titles (`titleWidth`). */
  labelWidth: number
  titleWidth: number
  groupPadding: number
  /** Returns the size of the outline around a label. By default, the shape determines the size. */
  sizeOf?(shape: string, labelWidth: number, labelHeight: number): ShapeSize
}

const TITLE_SPACE = 16
const UNTITLED_SPACE = 20
const PICTURE_GAP = 6

export const DEFAULT_IMAGE_SIZE = 80
export const DEFAULT_ICON_SIZE = 48

/** Returns the width or height of a picture: the requested one, or `defaultSize` if that is missing or invalid. */
export function assetSize(requestedPictureSize: number | undefined, defaultSize: number): number {
  // Zero, negative numbers, NaN and anything above 4000 give the default, while 4000 itself is
  // accepted.
  return requestedPictureSize !== undefined && requestedPictureSize > 0 && requestedPictureSize <= 4000
    ? requestedPictureSize
    : defaultSize
}

export function measureNode(
  node: FlowGraphNode,
  style: SplitStyle,
  options: FlowNodeMeasureOptions,
): MeasuredFlowNode {
  const { measurer, groupPadding: padding } = options
  const isMarkdown = node.labelType === 'markdown'
  const bits = fontStyleBits(style)
  const size = style.fontSize ?? options.fontSize
  // Groups and nodes share the font settings and differ only in the width at which their text
  // wraps.
  const layoutText = (width: number) => layoutLabel(node.label, isMarkdown, measurer, size, width, bits)
  const measured = { node, style, loops: 0, loopLabelsLength: 0 }

  if (node.isGroup) {
    const label = layoutText(options.titleWidth)
    // With a padding of 15 and a title of 100 by 20, `padTop` is 20 + 16 = 36 and `minW` is 100 +
    // 30 - 12 = 118. Without a title, `padTop` is 20.
    const box: LayoutNode = {
      ...newLayoutNode(0, 0),
      isGroup: true,
      dir: node.dir ? normalizeDirection(node.dir) : undefined,
      padX: padding,
      padTop: label.height > 0 ? label.height + TITLE_SPACE : UNTITLED_SPACE,
      padBottom: padding,
      minW: label.width + 2 * padding - 12,
    }
    // The size of a group depends on its members, so it stays 0 here. Code that needs it after the
    // layout has to read `box`, as `loopPath` in writeEdges.ts does.
    return { ...measured, label, shape: 'group', w: 0, h: 0, dy: 0, box }
  }
  const shape = canonicalShape(node.shape)
  const hasPicture = Boolean(node.img || node.icon)
  // A shape that hides its label still gets a block, laid out from an empty text, so `label` is
  // set for every node. A picture keeps its label whatever its shape.
  const label =
    hasPicture || shapeShowsLabel(shape)
      ? layoutText(options.labelWidth)
      : layoutLabel('', false, measurer, size, options.labelWidth)
  const sizeOf = options.sizeOf ?? shapeSize
  // Pictures bypass `sizeOf`, even one that the caller supplied.
  const { w, h, dy } = hasPicture ? pictureSize(node, label) : sizeOf(shape, label.width, label.height)
  return { ...measured, label, shape, w, h, dy, box: newLayoutNode(w, h) }
}

function pictureSize({ img, assetWidth, assetHeight, pos }: FlowGraphNode, label: LabelBlock) {
  const defaultSize = img ? DEFAULT_IMAGE_SIZE : DEFAULT_ICON_SIZE
  const height = assetSize(assetHeight, defaultSize)
  // An image without requested sizes and with a label of 50 by 20 is 80 wide and 80 + 20 + 6 = 106
  // high. Its `dy` is 40, or -40 if `pos` is `t`. Without a label there is no gap and no shift.
  const hasLabel = label.height > 0
  return {
    w: Math.max(assetSize(assetWidth, defaultSize), label.width + 8),
    h: height + (hasLabel ? label.height + PICTURE_GAP : 0),
    dy: hasLabel ? (pos === 't' ? -height / 2 : height / 2) : 0,
  }
}
