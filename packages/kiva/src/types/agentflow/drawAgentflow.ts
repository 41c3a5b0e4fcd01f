// Draws an agent flow: every vertex in the colour of its kind, flows as tinted groups, and links by what they mean.
import type { DiagramConfig, DiagramLink, Drawing, RenderOptions } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape, withCornerRadius } from '../../drawing/escape.ts'
import { indexPointsByRow, titleBlockedByEdge } from '../../layout/cluster/geometry.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import { configSection, configSize } from '../../reading/config.ts'
import { narrowestDrawing } from '../../render/narrowest.ts'
import { addGround, boxEdges, groundAt, noGrounds } from '../../scene/grounds.ts'
import { writeLayers } from '../../scene/layers.ts'
import { placeUnderTitle } from '../../scene/scene.ts'
import { path, rectAt } from '../../shapes/outlines.ts'
import { drawShape, shapeSize } from '../../shapes/shapes.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { placeClusterTitleX, writeClusterTitle } from '../../svg/regions.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import {
  groundOf,
  hasFillDeclaration,
  hasVisibleFill,
  inkFillAttr,
  type SplitStyle,
} from '../../svg/style.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { flowchartPaths, writeFlowEdges } from '../flowchart/flowEdges.ts'
import { type DrawnEdge, type FlowScene, isStepped, measureFlow } from '../flowchart/flowScene.ts'
import type { MeasuredNode, Room } from '../flowchart/measureNodes.ts'
import { classSuffixOf, writeNodes } from '../flowchart/writeNode.ts'
import { agentflowGraphOf } from './agentflowGraph.ts'
import { AGENTFLOW_KINDS, type AgentflowKind, GROUP_SLOT } from './kinds.ts'
import type { AgentflowModel } from './model.ts'

/**
 * Each call of `draw` measures and lays out the whole diagram anew, top-down if it is asked to;
 * only the graph is shared, through the cache in `agentflowGraphOf`.
 */
export function renderAgentflow(
  model: AgentflowModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  const isLevel = model.direction === 'LR' || model.direction === 'RL'
  const draw = ({ topDown }: { topDown: boolean }) => drawAgentflow(model, config, options, topDown)
  return narrowestDrawing(options, isLevel, draw, { mayCompact: false })
}

const GROUP_PADDING = 20
const GROUP_TITLE_TOP = 8
/** Below its label a collapsed flow has a dashed rule, and under that three dots. */
const MARK_ROOM = 14
/**
 * Used as the opacity of a flow's fill and again as 6% in the mixed colour that stands for this
 * tint in `grounds`, so both follow one number.
 */
const FLOW_OPACITY = 0.06

/**
 * Measures, lays out, places the title and then draws. Flows come first because edges need their
 * `grounds` and nodes need their `behind`.
 */
function drawAgentflow(
  model: AgentflowModel,
  config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
): Drawing {
  const section = configSection(config, 'agentflow')
  const minNodeWidth = configSize(section, 'minNodeWidth', 120)
  const { measurer, fontSize } = drawingBasics(options)
  const room: Room = {
    measurer,
    fontSize,
    labelWidth: configSize(section, 'wrappingWidth', 120),
    titleWidth: 4000,
    groupPadding: GROUP_PADDING,
    sizeOf(shape, width, height) {
      // Short labels still get a node of `minNodeWidth`, except for "diam", which keeps the width
      // it is given.
      const roomyWidth = Math.max(width, minNodeWidth)
      if (shape !== 'collapsedGroup') return shapeSize(shape, shape === 'diam' ? width : roomyWidth, height)
      // With the default minimum, a label of 50 by 20 gives a width of 120 + 36 = 156 and a height
      // of 20 + 24 + 14 = 58, and `dy` is -7, half of the room for the mark.
      return { w: roomyWidth + 36, h: height + 24 + MARK_ROOM, dy: -MARK_ROOM / 2 }
    },
  }
  const scene = measureFlow(agentflowGraphOf(model, config), topDown ? 'TB' : model.direction, room)
  const { nodes, boxes, edges, direction, edgeFontSize } = scene
  const links = edges.map(({ link }) => link)
  // Only the size is returned. Positions and routes are read from the scene's boxes and links, so
  // nothing may be drawn before this call.
  const size = layoutClusters(boxes, links, direction, {
    nodeSep: configSize(section, 'nodeSpacing', 40),
    edgeSep: 16,
    rankSep: configSize(section, 'rankSpacing', 48),
    portSep: 20,
    tracks: isStepped(edges),
  })
  const title = placeUnderTitle(scene, size, model.title, options)

  const drawnLinks: DiagramLink[] = []
  const { clusters, titles, grounds, behind } = drawFlows(scene, options)
  const layers = {
    clusters,
    titles,
    ...writeFlowEdges(edges, flowchartPaths(scene, true), grounds, options, meaningOf),
    nodes: writeNodes(nodes, drawnLinks, behind, options, lookOf),
  }
  // The size of the drawing is the one from `placeUnderTitle`, not the one from the layout.
  const { width, height } = title
  const content = [title.svg, ...writeLayers(layers, edgeFontSize)]
  const svg = writeSvgRoot('agentflow', width, height, fontSize, options, model, ...content)
  return { svg, width, height, links: drawnLinks }
}

/**
 * A dotted link is a reference whatever its end looks like, because the stroke is tested first.
 * Everything that is neither dotted nor ends in a cross is a sequence.
 */
function meaningOf({ edge: { thickness, arrowTypeEnd } }: DrawnEdge): string {
  if (thickness === 'dotted') return 'reference'
  return arrowTypeEnd === 'arrow_cross' ? 'failure' : 'sequence'
}

function seriesFillAttrs(slot: number, opacity: string, { shape }: SplitStyle): string {
  const color = seriesColor(slot)
  // A fill that the user declared isn't made fainter.
  const faint = hasFillDeclaration(shape) ? '' : ` fill-opacity="${opacity}"`
  return ` fill="${color}"${faint} stroke="${color}"`
}

/**
 * Writes each group and collects two sets of ground: `grounds` has every flow with its tint,
 * `behind` only those whose own style has a visible fill.
 */
function drawFlows({ nodes, edges }: FlowScene, { icons }: RenderOptions) {
  const grounds = noGrounds(false)
  /** What shines through flows and nodes that the user didn't fill. */
  const behind = noGrounds(false)
  const boxes = nodes.map(({ box }) => box)
  let [clusters, titles] = ['', '']
  const rows = new Map<number, number[]>()
  // Routes are indexed only if there is a group, since only group titles have to avoid them.
  if (nodes.some(({ node }) => node.isGroup)) for (const { link } of edges) indexPointsByRow(rows, link.route)
  nodes.forEach(({ node, box, label, style }, index) => {
    if (!node.isGroup) return
    const [left, top] = boxEdges(box)
    const color = seriesColor(node.colorIndex ?? GROUP_SLOT)
    const shade = `color-mix(in srgb,${color} ${100 * FLOW_OPACITY}%,var(--_bg))`
    // Must be read before this flow is added to `behind`; otherwise the flow would find itself
    // instead of what surrounds it.
    const around = groundAt(box.x, box.y, behind)
    addGround(grounds, boxEdges(box), style.shape, shade)
    if (hasVisibleFill(style.shape)) addGround(behind, boxEdges(box), style.shape)
    const titleX = placeClusterTitleX(box, label.width, rows, GROUP_PADDING)
    const titleY = top + GROUP_TITLE_TOP + label.height / 2
    const attrs = ` class="kiva-cluster-label"${inkFillAttr(style, around?.ink ?? 'var(--_m)')}${style.text}`
    const look = withCornerRadius(
      seriesFillAttrs(node.colorIndex ?? GROUP_SLOT, String(FLOW_OPACITY), style) + style.shape,
    )
    const id = decodeAndEscape(node.id)
    const halo = (groundOf(style.shape, style.text) ?? around)?.fill ?? 'var(--_bg)'
    const isCrossed = titleBlockedByEdge(box, label.width, titleX, rows)
    // If an edge still crosses the title, it goes to the layer of titles with a halo in the colour
    // of its ground, and the group below leaves it out so that it isn't written twice.
    if (isCrossed) titles += writeClusterTitle(label, titleX, titleY, attrs, id, boxes, index, icons, halo)
    clusters +=
      `<g class="kiva-cluster kiva-flow${classSuffixOf(node)}" data-id="${id}">` +
      `${rectAt(left, top, box.w, box.h, look)}` +
      `${isCrossed ? '' : writeLabelText(label, titleX, titleY, attrs, icons)}</g>`
  })
  return { clusters, titles, grounds, behind }
}

/** How a vertex shows its kind, and a collapsed flow that there is more in it. */
function lookOf({ node, shape, style, w, h }: MeasuredNode): { shape: string; outline: string } {
  if (shape === 'collapsedGroup') {
    const slot = node.colorIndex ?? GROUP_SLOT
    const color = seriesColor(slot)
    const look = withCornerRadius(seriesFillAttrs(slot, String(FLOW_OPACITY), style) + style.shape)
    // Coordinates count from the middle of the node. At a height of 58 the rule is at 29 - 16 = 13
    // and the dots are at 21, 8 above the lower border.
    const rule = h / 2 - 16
    const d = path`M${-w / 2 + 10},${rule}H${w / 2 - 10}`
    const dots = [-9, 0, 9].map(x => dotPath(x, rule + 8)).join('')
    return {
      shape: 'collapsed',
      outline:
        rectAt(-w / 2, -h / 2, w, h, look) +
        `<path d="${d}" fill="none" stroke="${color}" stroke-dasharray="3 3"${style.line}/>` +
        `<path class="kiva-collapsed-mark" d="${dots}" fill="${color}" stroke="none"/>`,
    }
  }
  const kind = node.kind ?? 'task'
  // `indexOf` gives -1 for a kind that isn't listed, and `Math.max` turns this into slot 0.
  const slot = Math.max(0, AGENTFLOW_KINDS.indexOf(kind as AgentflowKind))
  const attrs = seriesFillAttrs(slot, '0.14', style) + style.shape
  const lineAttrs = ` stroke="${seriesColor(slot)}"${style.line}`
  return { shape: `${shape} kiva-kind-${kind}`, outline: drawShape(shape, w, h, attrs, lineAttrs) }
}

/**
 * Two half circles of radius 1.75, there and back, because a single arc that ends where it starts
 * draws nothing.
 */
const dotPath = (x: number, y: number) =>
  path`M${x - 1.75},${y}a1.75,1.75 0 1 0 3.5,0a1.75,1.75 0 1 0 -3.5,0Z`
