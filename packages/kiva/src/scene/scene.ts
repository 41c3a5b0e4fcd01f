// Boxes and the links between them, from their measuring to their drawing: what every diagram of nodes shares.
import type { RenderOptions } from '../contract/options.ts'
import { isHorizontalDirection, translateLayout } from '../layout/cluster/geometry.ts'
import {
  type LayoutDirection,
  type LayoutLink,
  type LayoutNode,
  newLayoutLink,
} from '../layout/cluster/records.ts'
import { resolveDrawingSettings } from '../svg/drawingSettings.ts'
import type { LabelBlock } from '../text/label.ts'
import { layoutBoldLabel } from '../text/layoutLabel.ts'
import { writeLabelText } from '../text/writeLabel.ts'

/** How far the first loop at a node reaches out, and how much farther each one after it. */
export const SELF_LOOP_REACH = 26
const LOOP_REACH_STEP = 8
const LOOP_LABEL_GAP = 4
const TITLE_GAP = 12
const MAX_NESTING = 10_000

export interface GraphSceneNode {
  /** As it is drawn. `box`, which the layout places, is larger where loops need room beside it. */
  w: number
  h: number
  box: LayoutNode
  /** How many links lead from it to itself, and how much of its side their labels take together. */
  loops: number
  loopLabelsLength: number
  /** Its outline, when that isn't a rectangle. */
  shape?: string
}

export interface GraphSceneLink {
  label: LabelBlock
  link: LayoutLink
  /** Of the loops at one node, counted from 0; -1 for a link between two. */
  loopIndex: number
  /** The room of the labels of earlier loops. */
  loopLabelOffset: number
}

export interface GraphScene {
  nodes: readonly GraphSceneNode[]
  edges: readonly GraphSceneLink[]
  direction: LayoutDirection
}

export function createLabelledLink(src: number, dst: number, label: LabelBlock): LayoutLink {
  const link = newLayoutLink(src, dst)
  link.labelW = label.width > 0 ? label.width + 12 : 0
  link.labelH = label.width > 0 ? label.height + 4 : 0
  return link
}

/** A link with room for its label. One that leads from a node to itself takes its room beside the node. */
export function createSceneLink(
  { nodes, direction }: Pick<GraphScene, 'nodes' | 'direction'>,
  src: number,
  dst: number,
  label: LabelBlock,
): GraphSceneLink {
  const link = createLabelledLink(src, dst, label)
  if (src !== dst) return { label, link, loopIndex: -1, loopLabelOffset: 0 }
  const node = nodes[src]!
  const { w, h, box, loops, loopLabelsLength: earlierLabelsLength } = node
  const isBelow = flowsSideways({ nodes, direction }, src)
  node.loopLabelsLength += isBelow ? link.labelW : link.labelH
  const reach = SELF_LOOP_REACH + LOOP_REACH_STEP * loops
  // Labels stand behind all loops, so each new one moves them.
  const extraReach = loops > 0 ? 2 * LOOP_REACH_STEP : 0
  if (isBelow) {
    box.h = Math.max(box.h + extraReach, h + 2 * (reach + (label.height > 0 ? label.height + 8 : 0)))
    box.w = Math.max(box.w, node.loopLabelsLength)
  } else {
    box.w = Math.max(box.w + extraReach, w + 2 * (reach + link.labelW))
    box.h = Math.max(box.h, node.loopLabelsLength)
  }
  return { label, link, loopIndex: node.loops++, loopLabelOffset: earlierLabelsLength }
}

/** How far from the side of its node the labels of that many loops begin. Of its reach a curve is seen to take 3/4. */
export const loopLabelDistance = (loopCount: number) =>
  SELF_LOOP_REACH + 0.75 * LOOP_REACH_STEP * (loopCount - 1) + LOOP_LABEL_GAP

/** The middle of a loop's label: how far from the side of its node, behind all loops, and from the middle of that side. */
export function loopLabelPosition(
  { loops, loopLabelsLength }: GraphSceneNode,
  { link: { labelW, labelH }, loopLabelOffset }: GraphSceneLink,
  isBelow: boolean,
): readonly [out: number, along: number] {
  const [length, breadth] = isBelow ? [labelH, labelW] : [labelW, labelH]
  return [loopLabelDistance(loops) + length / 2, loopLabelOffset + (breadth - loopLabelsLength) / 2]
}

interface Flow {
  nodes: readonly Pick<GraphSceneNode, 'box'>[]
  direction: LayoutDirection
}

/** That of the nearest group with a direction of its own, else that of the diagram. */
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
  /** Of the whole drawing. */
  width: number
  height: number
}

/** Moves what was laid out below the title, in the middle of the drawing. `size` is the layout's. */
export function placeUnderTitle(
  scene: GraphScene,
  size: { width: number; height: number },
  titleText: string | undefined,
  options: RenderOptions,
  maxTitleWidth = 4000,
): TitleLayout {
  const { measurer, fontSize, padding } = resolveDrawingSettings(options)
  const { left, width, height } = sizeWithLoops(scene, size)
  const title = layoutBoldLabel(titleText, measurer, fontSize, maxTitleWidth)
  const titleSpace = title.height > 0 ? title.height + TITLE_GAP : 0
  const contentWidth = Math.max(width, title.width)
  const boxes = scene.nodes.map(({ box }) => box)
  const links = scene.edges.map(({ link }) => link)
  translateLayout(boxes, links, padding + left + (contentWidth - width) / 2, padding + titleSpace)
  const totalWidth = Math.ceil(contentWidth + 2 * padding)
  const attrs = ' class="kiva-title" font-weight="var(--_tw)"'
  return {
    svg: writeLabelText(title, totalWidth / 2, padding + title.height / 2, attrs),
    width: totalWidth,
    height: Math.ceil(height + titleSpace + 2 * padding),
  }
}

/** A group's size is the layout's, which leaves no room for loops around it. `left` is what they need there. */
function sizeWithLoops(
  scene: GraphScene,
  size: { width: number; height: number },
): { left: number; width: number; height: number } {
  let [left, right, bottom] = [0, size.width, size.height]
  for (const edge of scene.edges) {
    const { link, loopIndex } = edge
    const node = scene.nodes[link.src]!
    const { box } = node
    if (loopIndex < 0 || !box.isGroup) continue
    const isBelow = flowsSideways(scene, link.src)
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
  return { left, width: left + right, height: bottom }
}
