// Boxes and the links between them, from their measuring to their drawing: what every diagram of nodes shares.
import type { RenderOptions } from '../contract/options.ts'
import { isSideways, translateLayout } from '../layout/cluster/geometry.ts'
import { type Direction, type LayoutLink, type LayoutNode, newLayoutLink } from '../layout/cluster/records.ts'
import { drawingBasics } from '../svg/basics.ts'
import type { LabelBlock } from '../text/label.ts'
import { layoutBoldLabel } from '../text/layoutLabel.ts'
import { writeLabelText } from '../text/writeLabel.ts'

/** How far the first loop at a node reaches out, and how much farther each one after it. */
export const LOOP_REACH = 26
const NEXT_LOOP = 8
const LOOP_LABEL_GAP = 4
const TITLE_GAP = 12
const MOST_PARENTS = 10_000

export interface SceneBox {
  /** As it is drawn. `box`, which the layout places, is larger where loops need room beside it. */
  w: number
  h: number
  box: LayoutNode
  /** How many links lead from it to itself, and how much of its side their labels take together. */
  loops: number
  loopLabels: number
  /** Its outline, when that isn't a rectangle. */
  shape?: string
}

export interface SceneLink {
  label: LabelBlock
  link: LayoutLink
  /** Of the loops at one node, counted from 0; -1 for a link between two. */
  loop: number
  /** The room of the labels of earlier loops. */
  labelsBefore: number
}

export interface Scene {
  nodes: readonly SceneBox[]
  edges: readonly SceneLink[]
  direction: Direction
}

export function newLabelledLink(src: number, dst: number, label: LabelBlock): LayoutLink {
  const link = newLayoutLink(src, dst)
  link.labelW = label.width > 0 ? label.width + 12 : 0
  link.labelH = label.width > 0 ? label.height + 4 : 0
  return link
}

/** A link with room for its label. One that leads from a node to itself takes its room beside the node. */
export function joinBoxes(
  { nodes, direction }: Pick<Scene, 'nodes' | 'direction'>,
  src: number,
  dst: number,
  label: LabelBlock,
): SceneLink {
  const link = newLabelledLink(src, dst, label)
  if (src !== dst) return { label, link, loop: -1, labelsBefore: 0 }
  const node = nodes[src]!
  const { w, h, box, loops, loopLabels: labelsBefore } = node
  const isBelow = flowsSideways({ nodes, direction }, src)
  node.loopLabels += isBelow ? link.labelW : link.labelH
  const reach = LOOP_REACH + NEXT_LOOP * loops
  // Labels stand behind all loops, so each new one moves them.
  const moved = loops > 0 ? 2 * NEXT_LOOP : 0
  if (isBelow) {
    box.h = Math.max(box.h + moved, h + 2 * (reach + (label.height > 0 ? label.height + 8 : 0)))
    box.w = Math.max(box.w, node.loopLabels)
  } else {
    box.w = Math.max(box.w + moved, w + 2 * (reach + link.labelW))
    box.h = Math.max(box.h, node.loopLabels)
  }
  return { label, link, loop: node.loops++, labelsBefore }
}

/** How far from the side of its node the labels of that many loops begin. Of its reach a curve is seen to take 3/4. */
export const loopLabelStart = (loops: number) => LOOP_REACH + 0.75 * NEXT_LOOP * (loops - 1) + LOOP_LABEL_GAP

/** The middle of a loop's label: how far from the side of its node, behind all loops, and from the middle of that side. */
export function loopLabelPlace(
  { loops, loopLabels }: SceneBox,
  { link: { labelW, labelH }, labelsBefore }: SceneLink,
  isBelow: boolean,
): readonly [out: number, along: number] {
  const [length, breadth] = isBelow ? [labelH, labelW] : [labelW, labelH]
  return [loopLabelStart(loops) + length / 2, labelsBefore + (breadth - loopLabels) / 2]
}

interface Flow {
  nodes: readonly Pick<SceneBox, 'box'>[]
  direction: Direction
}

/** That of the nearest group with a direction of its own, else that of the diagram. */
function directionAt({ nodes, direction }: Flow, index: number): Direction {
  let at = nodes[index]!.box.parent
  for (let steps = 0; at >= 0 && steps < MOST_PARENTS; steps++) {
    const { dir, parent } = nodes[at]!.box
    if (dir) return dir
    at = parent
  }
  return direction
}

/** Whether links leave a node at its left and right sides. */
export const flowsSideways = (flow: Flow, index: number) => isSideways(directionAt(flow, index))

interface PlacedTitle {
  svg: string
  /** Of the whole drawing. */
  width: number
  height: number
}

/** Moves what was laid out below the title, in the middle of the drawing. `size` is the layout's. */
export function placeUnderTitle(
  scene: Scene,
  size: { width: number; height: number },
  written: string | undefined,
  options: RenderOptions,
  titleWidth = 4000,
): PlacedTitle {
  const { measurer, fontSize, padding } = drawingBasics(options)
  const { left, width, height } = roomWithLoops(scene, size)
  const title = layoutBoldLabel(written, measurer, fontSize, titleWidth)
  const band = title.height > 0 ? title.height + TITLE_GAP : 0
  const contentWidth = Math.max(width, title.width)
  const boxes = scene.nodes.map(({ box }) => box)
  const links = scene.edges.map(({ link }) => link)
  translateLayout(boxes, links, padding + left + (contentWidth - width) / 2, padding + band)
  const whole = Math.ceil(contentWidth + 2 * padding)
  const attrs = ' class="kiva-title" font-weight="var(--_tw)"'
  return {
    svg: writeLabelText(title, whole / 2, padding + title.height / 2, attrs),
    width: whole,
    height: Math.ceil(height + band + 2 * padding),
  }
}

/** A group's size is the layout's, which leaves no room for loops around it. `left` is what they need there. */
function roomWithLoops(
  scene: Scene,
  size: { width: number; height: number },
): { left: number; width: number; height: number } {
  let [left, right, bottom] = [0, size.width, size.height]
  for (const edge of scene.edges) {
    const { link, loop } = edge
    const node = scene.nodes[link.src]!
    const { box } = node
    if (loop < 0 || !box.isGroup) continue
    const isBelow = flowsSideways(scene, link.src)
    const label = isBelow ? link.labelH : link.labelW
    const out = label > 0 ? loopLabelPlace(node, edge, isBelow)[0] + label / 2 : LOOP_REACH + NEXT_LOOP * loop
    if (isBelow) {
      left = Math.max(left, node.loopLabels / 2 - box.x)
      right = Math.max(right, box.x + node.loopLabels / 2)
      bottom = Math.max(bottom, box.y + box.h / 2 + out)
    } else right = Math.max(right, box.x + box.w / 2 + out)
  }
  return { left, width: left + right, height: bottom }
}
