// The layout of a diagram that consists of nodes and links. Reserves space for the labels of links and for loops, which
// are links from a node to itself, and places the diagram below its title.
import type { RenderOptions } from '../contract/options.ts'
import {
  type LayoutDirection,
  type LayoutLink,
  type LayoutNode,
  newLayoutLink,
} from '../layout/cluster/clusterLayoutTypes.ts'
import { isHorizontalDirection, translateLayout } from '../layout/cluster/layoutGeometry.ts'
import { resolveDrawingSettings } from '../svg/drawingSettings.ts'
import { layoutTitleAbove } from '../text/layoutLabel.ts'
import type { LabelBlock } from '../text/measuredLabel.ts'
import { writeLabelText } from '../text/writeLabel.ts'

/** How far the first loop at a node extends from the node, and how much farther each additional loop does. */
export const SELF_LOOP_REACH = 26
const LOOP_REACH_STEP = 8
const LOOP_LABEL_GAP = 4
const TITLE_GAP = 12
/** Prevents an endless loop if groups contain each other. */
const MAX_NESTING = 10_000

export interface MeasuredGraphNode {
  /** Size of the visible outline. The layout places `box`, which is larger if loops need space next to the node. */
  w: number
  h: number
  box: LayoutNode
  /**
   * The number of links from the node to itself, and the length that all of their labels need along the side of the
   * node.
   */
  loops: number
  loopLabelsLength: number
  /** Name of the outline's shape. Undefined for a rectangle. */
  shape?: string
}

export interface MeasuredGraphEdge {
  label: LabelBlock
  link: LayoutLink
  /** Index of this loop among the loops of its node, or -1 for a link between two nodes. */
  loopIndex: number
  /** Length that the labels of earlier loops need along the side of the node. */
  loopLabelOffset: number
}

export interface GraphLayout {
  nodes: readonly MeasuredGraphNode[]
  edges: readonly MeasuredGraphEdge[]
  direction: LayoutDirection
}

export function createLabeledLink(src: number, dst: number, label: LabelBlock): LayoutLink {
  const link = newLayoutLink(src, dst)
  link.labelW = label.width > 0 ? label.width + 12 : 0
  link.labelH = label.width > 0 ? label.height + 4 : 0
  return link
}

/** Creates a link and reserves space for its label. For a link from a node to itself, enlarges the node's `box`. */
export function createMeasuredEdge(
  { nodes, direction }: Pick<GraphLayout, 'nodes' | 'direction'>,
  src: number,
  dst: number,
  label: LabelBlock,
): MeasuredGraphEdge {
  const link = createLabeledLink(src, dst, label)
  if (src !== dst) return { label, link, loopIndex: -1, loopLabelOffset: 0 }
  const node = nodes[src]!
  const { w, h, box, loops, loopLabelsLength: earlierLabelsLength } = node
  const isBelow = flowsSideways({ nodes, direction }, src)
  node.loopLabelsLength += isBelow ? link.labelW : link.labelH
  const reach = SELF_LOOP_REACH + LOOP_REACH_STEP * loops
  // All labels are outside of the outermost loop, so each new loop moves them farther out.
  const extraReach = loops > 0 ? 2 * LOOP_REACH_STEP : 0
  // The layout calculates the size of a group itself.
  if (box.isGroup)
    box.loopSpace = Math.max(box.loopSpace + extraReach / 2, reach + (isBelow ? link.labelH : link.labelW))
  if (isBelow) {
    box.h = Math.max(box.h + extraReach, h + 2 * (reach + (label.height > 0 ? label.height + 8 : 0)))
    box.w = Math.max(box.w, node.loopLabelsLength)
  } else {
    box.w = Math.max(box.w + extraReach, w + 2 * (reach + link.labelW))
    box.h = Math.max(box.h, node.loopLabelsLength)
  }
  return { label, link, loopIndex: node.loops++, loopLabelOffset: earlierLabelsLength }
}

/** The factor is there because a curve extends only 3/4 as far as its control points. */
export const nodeToLoopLabelDistance = (loopCount: number) =>
  SELF_LOOP_REACH + 0.75 * LOOP_REACH_STEP * (loopCount - 1) + LOOP_LABEL_GAP

/**
 * Center of a loop's label: `out` is its distance from the side of the node, `along` its offset from the middle of that
 * side.
 */
export function loopLabelPosition(
  { loops, loopLabelsLength }: MeasuredGraphNode,
  { link: { labelW, labelH }, loopLabelOffset }: MeasuredGraphEdge,
  isBelow: boolean,
): readonly [out: number, along: number] {
  const [length, breadth] = isBelow ? [labelH, labelW] : [labelW, labelH]
  return [nodeToLoopLabelDistance(loops) + length / 2, loopLabelOffset + (breadth - loopLabelsLength) / 2]
}

interface Flow {
  nodes: readonly Pick<MeasuredGraphNode, 'box'>[]
  direction: LayoutDirection
}

/**
 * Returns the direction of the innermost group around the node that has its own direction, or else that of the diagram.
 */
function directionAt({ nodes, direction }: Flow, index: number): LayoutDirection {
  let at = nodes[index]!.box.parent
  for (let steps = 0; at >= 0 && steps < MAX_NESTING; steps++) {
    const { dir, parent } = nodes[at]!.box
    if (dir) return dir
    at = parent
  }
  return direction
}

/** Whether links leave a node at its left and right sides. */
export const flowsSideways = (flow: Flow, nodeIndex: number) =>
  isHorizontalDirection(directionAt(flow, nodeIndex))

interface TitleLayout {
  svg: string
  /** Size of the whole drawing, not just of the title. */
  width: number
  height: number
}

/** Writes the title, and moves the diagram below it, centered. `size` is the size of the layout. */
export function placeUnderTitle(
  layout: GraphLayout,
  size: { width: number; height: number },
  titleText: string | undefined,
  options: RenderOptions,
  maxTitleWidth?: number,
): TitleLayout {
  const { measurer, fontSize, padding } = resolveDrawingSettings(options)
  const { left, top, width, height } = sizeWithLoops(layout, size)
  const title = layoutTitleAbove(width, titleText, measurer, fontSize, maxTitleWidth)
  const titleSpace = title.height > 0 ? title.height + TITLE_GAP : 0
  const contentWidth = Math.max(width, title.width)
  const boxes = layout.nodes.map(({ box }) => box)
  const links = layout.edges.map(({ link }) => link)
  translateLayout(boxes, links, padding + left + (contentWidth - width) / 2, padding + top + titleSpace)
  const totalWidth = Math.ceil(contentWidth + 2 * padding)
  const attrs = ' class="kiva-title" font-weight="var(--_tw)"'
  return {
    svg: writeLabelText(title, totalWidth / 2, padding + title.height / 2, attrs),
    width: totalWidth,
    height: Math.ceil(height + titleSpace + 2 * padding),
  }
}

/**
 * Returns the size of the drawing, including loops at groups. The layout may reserve too little space for them at the
 * edge of the drawing. `left` and `top` are the space that has to be added there. They are negative if the layout has
 * reserved space on the side of a group that has no loops.
 */
function sizeWithLoops(
  layout: GraphLayout,
  size: { width: number; height: number },
): { left: number; top: number; width: number; height: number } {
  const [emptyLeft, emptyTop] = emptySpaceBeforeContent(layout)
  let [left, right, bottom] = [-emptyLeft, size.width, size.height]
  for (const edge of layout.edges) {
    const { link, loopIndex } = edge
    const node = layout.nodes[link.src]!
    const { box } = node
    if (loopIndex < 0 || !box.isGroup) continue
    const isBelow = flowsSideways(layout, link.src)
    const label = isBelow ? link.labelH : link.labelW
    const out =
      label > 0
        ? loopLabelPosition(node, edge, isBelow)[0] + label / 2
        : SELF_LOOP_REACH + LOOP_REACH_STEP * loopIndex
    if (isBelow) {
      left = Math.max(left, node.loopLabelsLength / 2 - box.x)
      right = Math.max(right, box.x + node.loopLabelsLength / 2)
      bottom = Math.max(bottom, box.y + box.h / 2 + out)
    } else right = Math.max(right, box.x + box.w / 2 + out)
  }
  return { left, top: -emptyTop, width: left + right, height: bottom - emptyTop }
}

/** Returns the empty space at the left and at the top of a layout that has reserved space on both sides of groups. */
function emptySpaceBeforeContent({ nodes, edges }: GraphLayout): readonly [left: number, top: number] {
  if (nodes.every(({ box }) => box.loopSpace === 0)) return [0, 0]
  let [left, top] = [Number.POSITIVE_INFINITY, Number.POSITIVE_INFINITY]
  const include = (x: number, y: number, w = 0, h = 0) => {
    left = Math.min(left, x - w / 2)
    top = Math.min(top, y - h / 2)
  }
  for (const { box } of nodes) include(box.x, box.y, box.w, box.h)
  for (const { link, loopIndex } of edges) {
    if (loopIndex >= 0) continue
    if (link.labelW > 0) include(link.labelX, link.labelY, link.labelW, link.labelH)
    for (let at = 0; at < link.route.length; at += 3) include(link.route[at]!, link.route[at + 1]!)
  }
  return [Math.max(0, left), Math.max(0, top)]
}
