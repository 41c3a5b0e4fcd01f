// Measures the nodes of a mind map.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { resolveIcon } from '../../drawing/renderContext.ts'
import { readConfigSection, readConfigSize } from '../../reading/config.ts'
import { shapeSize } from '../../shapes/shapes.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type { MindmapModel, MindmapNode } from './mindmapModel.ts'

/** A node with its size and position. */
export interface MindmapBox {
  node: MindmapNode
  parent?: MindmapBox
  children: MindmapBox[]
  depth: number
  label: LabelBlock
  /** Name of the icon. Undefined if there is no icon with this name. */
  icon?: string
  /**
   * Name of the shape, if the text sets one. All other nodes are drawn as pills if they have children, and without an
   * outline if they don't.
   */
  shape?: string
  w: number
  h: number
  /** Distance from the center of the box down to the center of the label. */
  dy: number
  /** Horizontal center of the box. */
  x: number
  top: number
}

/** How far each level of a list is indented from the previous level. */
export const MINDMAP_AS_LIST_INDENT = 28
export const ICON_TO_TEXT_GAP = 6
const DEFAULT_LABEL_WIDTH = 200
const MIN_LABEL_WIDTH = 72
const LABEL_MARGIN = 12
const SHAPE_BY_TYPE = [undefined, 'rounded', 'rect', 'circle', 'cloud', 'bang', 'hex']

export const iconSizeForFontSize = (fontSize: number) => 1.25 * fontSize

/** In a list, the labels are limited to the width that remains next to the indentation. */
export function measureMindmap(
  { nodes }: MindmapModel,
  config: DiagramConfig,
  { maxWidth = 0 }: RenderOptions,
  { measurer, fontSize, padding }: DrawingSettings,
  isList: boolean,
): MindmapBox[] {
  const maxLabelWidth = readConfigSize(
    readConfigSection(config, 'mindmap'),
    'maxNodeWidth',
    DEFAULT_LABEL_WIDTH,
  )
  const availableWidth = isList && maxWidth > 0 ? maxWidth - 2 * padding : Infinity
  const boxes: MindmapBox[] = []
  const parentBoxes = new Map<MindmapNode, MindmapBox>()
  for (const node of nodes) {
    const parent = parentBoxes.get(node)
    const depth = parent ? parent.depth + 1 : 0
    const icon = node.icon && resolveIcon(node.icon) ? node.icon : undefined
    const iconSize = icon ? iconSizeForFontSize(fontSize) : 0
    const labelSpace =
      availableWidth -
      depth * MINDMAP_AS_LIST_INDENT -
      LABEL_MARGIN -
      (icon ? iconSize + ICON_TO_TEXT_GAP : 0)
    const labelWidth = Math.min(maxLabelWidth, Math.max(MIN_LABEL_WIDTH, labelSpace))
    const label = layoutLabel(node.descr, true, measurer, fontSize, labelWidth)
    const width = label.width + iconSize + (icon && label.width > 0 ? ICON_TO_TEXT_GAP : 0)
    const height = Math.max(label.height, Math.round(1.5 * fontSize))
    const shape = shapeOf(node, isList)
    const hasChildren = node.children.length > 0
    const box: MindmapBox = {
      node,
      children: [],
      depth,
      label,
      ...(parent && { parent }),
      ...(icon && { icon }),
      ...(shape
        ? { shape, ...shapeSize(shape, width, height) }
        : { w: width + 2 * (hasChildren ? 12 : 6), h: height + (hasChildren ? 6 : 0), dy: 0 }),
      x: 0,
      top: 0,
    }
    parent?.children.push(box)
    for (const child of node.children) parentBoxes.set(child, box)
    boxes.push(box)
  }
  return boxes
}

/** In a list, lines start at the bottom of a parent, so it needs a shape with a flat bottom. */
function shapeOf({ type, isRoot, children }: MindmapNode, isList: boolean): string | undefined {
  const shape = SHAPE_BY_TYPE[type]
  if (!isRoot)
    return isList && children.length > 0 && (shape === 'circle' || shape === 'bang') ? 'stadium' : shape
  return !shape || (isList && shape !== 'rect' && shape !== 'rounded') ? 'stadium' : shape
}
