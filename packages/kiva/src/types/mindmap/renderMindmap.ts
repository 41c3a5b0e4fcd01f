// Draws a mind map around its root, or as an indented list if there isn't enough space.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { layoutTitledDrawing, writeSvgRoot } from '../../svg/root.ts'
import { layoutBoldLabel } from '../../text/layoutLabel.ts'
import { layoutMindmapAsList, layoutMindmapAsTree, type MindmapLayout } from './layoutMindmap.ts'
import { measureMindmap } from './measureMindmap.ts'
import type { MindmapModel } from './mindmapModel.ts'
import { writeNode } from './writeNode.ts'

const TITLE_GAP = 16

/**
 * The list takes the place of a top-down drawing, so `topDown` is passed on as `isList`.
 */
export function renderMindmap(
  model: MindmapModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  return narrowestDrawing(options, true, ({ topDown }) => drawMindmap(model, config, options, topDown), {
    mayCompact: false,
  })
}

function drawMindmap(
  model: MindmapModel,
  config: DiagramConfig,
  options: RenderOptions,
  isList: boolean,
): SvgDrawing {
  const settings = resolveDrawingSettings(options)
  const { measurer, fontSize, padding } = settings
  // Measured again for each drawing, because label widths and shapes differ in a list. The layout
  // then sets `x` and `top` in these same boxes, so the bounds have to be computed after it.
  const boxes = measureMindmap(model, config, options, settings, isList)
  const layout = isList ? layoutMindmapAsList(boxes) : layoutMindmapAsTree(boxes)
  // Starts at the origin, so an empty mind map has bounds without any extent. `x` is the center of
  // a box: with x = 100 and w = 40, it reaches from 80 to 120.
  const bounds = { left: 0, right: 0, top: 0, bottom: 0 }
  for (const { x, top, w, h } of boxes) {
    bounds.left = Math.min(bounds.left, x - w / 2)
    bounds.right = Math.max(bounds.right, x + w / 2)
    bounds.top = Math.min(bounds.top, top)
    bounds.bottom = Math.max(bounds.bottom, top + h)
  }
  const title = layoutBoldLabel(model.title, measurer, fontSize, contentWidthBudget(options))
  const {
    width,
    height,
    translateX: dx,
    translateY: dy,
    titleSvg,
  } = layoutTitledDrawing(title, TITLE_GAP, padding, bounds)
  // The title stays outside the group, because only the nodes and lines use the coordinates of the
  // layout.
  const content =
    titleSvg +
    `<g transform="${formatSvgNumbers`translate(${dx},${dy})`}">${writeBranches(layout, fontSize, isList, options)}</g>`
  return {
    svg: writeSvgRoot('mindmap', width, height, fontSize, options, {}, content),
    width,
    height,
    links: [],
  }
}

/** Writes the root last, so that it covers the lines that start there. */
function writeBranches(
  { boxes, edges }: MindmapLayout,
  fontSize: number,
  isList: boolean,
  { icons }: RenderOptions,
): string {
  const branches: { section: number; edges: string; nodes: string }[] = []
  // Relies on the order of the model, where a branch is contiguous and parents come first. The box
  // after the root has depth 1, so there is a branch before anything is added to one.
  for (const box of boxes.slice(1)) {
    const section = box.node.section!
    if (box.depth === 1) branches.push({ section, edges: '', nodes: '' })
    const branch = branches.at(-1)!
    // Lines and nodes are collected separately, so that the nodes of a branch are written after
    // its lines and cover them.
    branch.edges += `<path class="kiva-edge" d="${edges.get(box)}"/>`
    branch.nodes += writeNode(box, seriesColor(section), fontSize, isList, icons)
  }
  const branchesSvg = branches.map(({ section, edges: lines, nodes }) => {
    const attrs = `fill="none" stroke="${seriesColor(section)}" stroke-width="1.5"`
    return `<g class="kiva-branch kiva-section-${section}"><g class="kiva-edges" ${attrs}>${lines}</g>${nodes}</g>`
  })
  // The root belongs to no section, so it gets no branch color. Without nodes, there is no root to
  // write.
  return branchesSvg.join('') + (boxes[0] ? writeNode(boxes[0], '', fontSize, isList, icons) : '')
}
