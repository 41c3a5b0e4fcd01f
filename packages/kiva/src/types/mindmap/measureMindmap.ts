// The sizes of a mind map's nodes.
import type { DiagramConfig, RenderOptions } from '../../contract/options.ts'
import { resolveIcon } from '../../drawing/renderContext.ts'
import { readConfigSection, readConfigSize } from '../../reading/config.ts'
import { shapeSize } from '../../shapes/shapes.ts'
import type { DrawingSettings } from '../../svg/drawingSettings.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutLabel } from '../../text/layoutLabel.ts'
import type { MindmapModel, MindmapNode } from './model.ts'

/** A node and where the layout puts it. */
export interface MindmapBox {
  node: MindmapNode
  parent?: MindmapBox
  children: MindmapBox[]
  depth: number
  label: LabelBlock
  /** The icon's name, when there is such an icon. */
  icon?: string
  /** None for a text without an outline, and for a pill around one that has children. */
  shape?: string
  w: number
  h: number
  /** How far below the box's middle its label stands. */
  dy: number
  /** The middle of the box. */
  x: number
  top: number
}

/** How much further right each level of a list stands. */
export const MINDMAP_LIST_INDENT = 28
export const ICON_TO_TEXT_GAP = 6
const DEFAULT_LABEL_WIDTH = 200
const MIN_LABEL_WIDTH = 72
const LABEL_MARGIN = 12
const SHAPE_BY_TYPE = [undefined, 'rounded', 'rect', 'circle', 'cloud', 'bang', 'hex']

export const iconSizeForFontSize = (fontSize: number) => 1.25 * fontSize

/** `compact` for a list, where labels get what the indentation leaves them. */
export function measureMindmap(
  { nodes }: MindmapModel,
  config: DiagramConfig,
  { maxWidth = 0 }: RenderOptions,
  { measurer, fontSize, padding }: DrawingSettings,
  compact: boolean,
): MindmapBox[] {
  const maxLabelWidth = readConfigSize(
    readConfigSection(config, 'mindmap'),
    'maxNodeWidth',
    DEFAULT_LABEL_WIDTH,
  )
  const availableWidth = compact && maxWidth > 0 ? maxWidth - 2 * padding : Infinity
  const boxes: MindmapBox[] = []
  const parentBoxes = new Map<MindmapNode, MindmapBox>()
  for (const node of nodes) {
    const parent = parentBoxes.get(node)
    const depth = parent ? parent.depth + 1 : 0
    const icon = node.icon && resolveIcon(node.icon) ? node.icon : undefined
    const iconSize = icon ? iconSizeForFontSize(fontSize) : 0
    const labelSpace =
      availableWidth - depth * MINDMAP_LIST_INDENT - LABEL_MARGIN - (icon ? iconSize + ICON_TO_TEXT_GAP : 0)
    const labelWidth = Math.min(maxLabelWidth, Math.max(MIN_LABEL_WIDTH, labelSpace))
    const label = layoutLabel(node.descr, true, measurer, fontSize, labelWidth)
    const width = label.width + iconSize + (icon && label.width > 0 ? ICON_TO_TEXT_GAP : 0)
    const height = Math.max(label.height, Math.round(1.5 * fontSize))
    const shape = shapeOf(node, compact)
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

/** In a list only flat shapes can stand above the lines to the branches. */
function shapeOf({ type, isRoot }: MindmapNode, compact: boolean): string | undefined {
  const shape = SHAPE_BY_TYPE[type]
  if (!isRoot) return shape
  return !shape || (compact && shape !== 'rect' && shape !== 'rounded') ? 'stadium' : shape
}
