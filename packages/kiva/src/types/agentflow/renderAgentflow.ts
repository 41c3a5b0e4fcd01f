// Draws an agent flow: vertices in the color of their kind, flows as tinted groups, and links styled by their meaning.
import type { DiagramConfig, DiagramHyperlink, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { seriesColor } from '../../drawing/colors.ts'
import { decodeAndEscape, withCornerRadius } from '../../drawing/escapeXml.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import { indexPointsByRow, titleBlockedByEdge } from '../../layout/cluster/layoutGeometry.ts'
import { readConfigSection, readConfigSize } from '../../reading/config.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import {
  addBackground,
  backgroundAt,
  createGroupBackgroundRegions,
  rectAroundCenter,
} from '../../scene/diagramBackgrounds.ts'
import { placeUnderTitle } from '../../scene/graphLayout.ts'
import { outerGroupsFirst } from '../../scene/groups.ts'
import { layersToSvg } from '../../scene/layers.ts'
import { formatSvgNumbers, rectElement } from '../../shapes/shapeSvgElements.ts'
import { drawShape, shapeSize } from '../../shapes/shapes.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { placeClusterTitleX, writeClusterTitle } from '../../svg/edgeAndTitleContrast.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import {
  hasFillDeclaration,
  hasVisibleFill,
  inkFillAttr,
  type SplitStyle,
  textBackgroundOf,
} from '../../svg/shapeAndTextStyles.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { createFlowEdgePathGetter, writeFlowEdges } from '../flowchart/flowEdges.ts'
import {
  type FlowDiagramLayout,
  hasMostlySteppedEdges,
  type MeasuredFlowEdge,
  measureFlowDiagram,
} from '../flowchart/measureFlowDiagram.ts'
import type { FlowNodeMeasureOptions, MeasuredFlowNode } from '../flowchart/measureNodes.ts'
import { nodeCssClasses, writeNodes } from '../flowchart/writeNode.ts'
import { agentflowGraphOf } from './agentflowGraph.ts'
import { AGENTFLOW_GROUP_COLOR_INDEX, AGENTFLOW_NODE_KINDS, type AgentflowNodeKind } from './kinds.ts'
import type { AgentflowModel } from './model.ts'

/**
 * Wraps the whole drawing in a callback, because narrowestDrawing decides with which topDown value
 * it runs. Each call measures and lays out the graph again from the model, so an attempt doesn't
 * depend on the positions of an earlier one.
 */
export function renderAgentflow(
  model: AgentflowModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  const isHorizontal = model.direction === 'LR' || model.direction === 'RL'
  const draw = ({ topDown }: { topDown: boolean }) => drawAgentflow(model, config, options, topDown)
  return narrowestDrawing(options, isHorizontal, draw, { mayCompact: false })
}

/**
 * Used twice, as the padding for measuring groups and for placing their titles in drawFlows, so
 * that both agree on the inner edge of a flow.
 */
const GROUP_PADDING = 20
const GROUP_TITLE_TOP = 8
/** Extra height of a collapsed flow, for the dashed line and the three dots below its label. */
const COLLAPSED_MARK_HEIGHT = 14
/**
 * The opacity is used for the tint of a flow and also for the solid shade that stands for this
 * tint behind labels. Both have to change together.
 */
const FLOW_FILL_OPACITY = 0.06

/**
 * Measures the graph, lays it out, and then writes flows, edges and nodes in that order. The
 * positions reach the writers through the boxes and routes inside the layout, so nothing may be
 * written before layoutClusters and placeUnderTitle have run.
 */
function drawAgentflow(
  model: AgentflowModel,
  config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
): SvgDrawing {
  const section = readConfigSection(config, 'agentflow')
  const minNodeWidth = readConfigSize(section, 'minNodeWidth', 120)
  const { measurer, fontSize } = resolveDrawingSettings(options)
  const measureOptions: FlowNodeMeasureOptions = {
    measurer,
    fontSize,
    labelWidth: readConfigSize(section, 'wrappingWidth', 120),
    titleWidth: 4000,
    groupPadding: GROUP_PADDING,
    // Diamonds keep their own width, and other shapes are widened to minNodeWidth. For a collapsed
    // flow with a label of 80 by 20 and the default minimum of 120, the result is 120 + 36 = 156
    // wide and 20 + 24 + 14 = 58 high. The dy of -7 is half of the extra height, which leaves the
    // strip at the bottom to the marks of nodeAppearance.
    sizeOf(shape, width, height) {
      const nodeWidth = Math.max(width, minNodeWidth)
      if (shape !== 'collapsedGroup') return shapeSize(shape, shape === 'diam' ? width : nodeWidth, height)
      return { w: nodeWidth + 36, h: height + 24 + COLLAPSED_MARK_HEIGHT, dy: -COLLAPSED_MARK_HEIGHT / 2 }
    },
  }
  const layout = measureFlowDiagram(
    agentflowGraphOf(model, config),
    topDown ? 'TB' : model.direction,
    measureOptions,
  )
  // Takes the direction from the layout and not from the model, because topDown may have replaced
  // it with TB.
  const { nodes, boxes, edges, direction, edgeFontSize } = layout
  const links = edges.map(({ link }) => link)
  const size = layoutClusters(boxes, links, direction, {
    nodeSep: readConfigSize(section, 'nodeSpacing', 40),
    edgeSep: 16,
    rankSep: readConfigSize(section, 'rankSpacing', 48),
    portSep: 20,
    tracks: hasMostlySteppedEdges(edges),
  })
  const title = placeUnderTitle(layout, size, model.title, options)

  const hyperlinks: DiagramHyperlink[] = []
  // Has to come before the edges and nodes, which need the backgrounds collected here. Edges get
  // the shades of all flows, but nodes get just the fills that the user chose.
  const { clusters, titles, flowBackgrounds, filledFlowBackgrounds } = drawFlows(layout, options)
  const layers = {
    clusters,
    titles,
    ...writeFlowEdges(
      edges,
      createFlowEdgePathGetter(layout, true),
      flowBackgrounds,
      options,
      edgeSemanticOf,
    ),
    nodes: writeNodes(nodes, hyperlinks, filledFlowBackgrounds, options, nodeAppearance),
  }
  const { width, height } = title
  const content = [title.svg, ...layersToSvg(layers, edgeFontSize)]
  const svg = writeSvgRoot('agentflow', width, height, fontSize, options, model, ...content)
  return { svg, width, height, links: hyperlinks }
}

/**
 * Dotted lines are tested first, so a dotted link that ends in a cross counts as a reference, not
 * as a failure. An undotted link without an arrowhead falls through to "sequence".
 */
function edgeSemanticOf({ edge: { thickness, arrowTypeEnd } }: MeasuredFlowEdge): string {
  if (thickness === 'dotted') return 'reference'
  return arrowTypeEnd === 'arrow_cross' ? 'failure' : 'sequence'
}

/**
 * Leaves out the opacity if the user's style declares a fill, since the opacity would otherwise
 * fade that color too. Callers append the style itself after these attributes.
 */
function seriesFillAttrs(slot: number, opacity: string, { shape }: SplitStyle): string {
  const color = seriesColor(slot)
  const opacityAttr = hasFillDeclaration(shape) ? '' : ` fill-opacity="${opacity}"`
  return ` fill="${color}"${opacityAttr} stroke="${color}"`
}

/**
 * Writes each flow's rectangle and title, and records its background for the labels, edges and
 * nodes that are drawn later. Nodes that aren't groups are skipped, but their boxes are still
 * passed on for writing titles that edges cross.
 */
function drawFlows({ nodes, edges }: FlowDiagramLayout, { icons }: RenderOptions) {
  const flowBackgrounds = createGroupBackgroundRegions(false)
  /** Flows that the user filled with a color. This color is visible through unfilled flows and nodes inside them. */
  const filledFlowBackgrounds = createGroupBackgroundRegions(false)
  const boxes = nodes.map(({ box }) => box)
  let [clusters, titles] = ['', '']
  // Holds the points of the edge routes by row, for finding titles that an edge runs through. It
  // stays empty without groups, because there are no titles to check then.
  const rows = new Map<number, number[]>()
  if (nodes.some(({ node }) => node.isGroup)) for (const { link } of edges) indexPointsByRow(rows, link.route)
  // Outer flows come first for two reasons: SVG paints later elements on top, and an inner flow
  // looks up the fill of the flows around it, which must be recorded by then.
  for (const index of outerGroupsFirst(nodes)) {
    const { node, box, label, style } = nodes[index]!
    if (!node.isGroup) continue
    const [left, top] = rectAroundCenter(box)
    const color = seriesColor(node.colorIndex ?? AGENTFLOW_GROUP_COLOR_INDEX)
    // An opaque equivalent of the translucent tint: 6% of the flow's color mixed into the page
    // background.
    const shade = `color-mix(in srgb,${color} ${100 * FLOW_FILL_OPACITY}%,var(--_bg))`
    // The lookup must precede the addBackground calls below. Otherwise a filled flow would find
    // its own fill instead of the one around it.
    const outerBackground = backgroundAt(box.x, box.y, filledFlowBackgrounds)
    addBackground(flowBackgrounds, rectAroundCenter(box), style.shape, shade)
    if (hasVisibleFill(style.shape)) addBackground(filledFlowBackgrounds, rectAroundCenter(box), style.shape)
    const titleX = placeClusterTitleX(box, label.width, rows, GROUP_PADDING)
    const titleY = top + GROUP_TITLE_TOP + label.height / 2
    const attrs = ` class="kiva-cluster-label"${inkFillAttr(style, outerBackground?.ink ?? 'var(--_m)')}${style.text}`
    const outlineAttrs = withCornerRadius(
      seriesFillAttrs(node.colorIndex ?? AGENTFLOW_GROUP_COLOR_INDEX, String(FLOW_FILL_OPACITY), style) +
        style.shape,
    )
    const id = decodeAndEscape(node.id)
    // The halo takes the first color that exists: the background given by the flow's own style,
    // the fill of an outer flow, or the page background.
    const halo = (textBackgroundOf(style.shape, style.text) ?? outerBackground)?.fill ?? 'var(--_bg)'
    const isCrossed = titleBlockedByEdge(box, label.width, titleX, rows)
    // A title is written exactly once. If an edge crosses it, it goes into the separate titles
    // layer with a halo, and otherwise into the group of its flow.
    if (isCrossed) titles += writeClusterTitle(label, titleX, titleY, attrs, id, boxes, index, icons, halo)
    clusters +=
      `<g class="kiva-cluster kiva-flow${nodeCssClasses(node)}" data-id="${id}">` +
      `${rectElement(left, top, box.w, box.h, outlineAttrs)}` +
      `${isCrossed ? '' : writeLabelText(label, titleX, titleY, attrs, icons)}</g>`
  }
  return { clusters, titles, flowBackgrounds, filledFlowBackgrounds }
}

/**
 * Colors a vertex by its kind. A collapsed flow gets a dashed line and three dots, which indicate that it has hidden
 * contents.
 */
function nodeAppearance({ node, shape, style, w, h }: MeasuredFlowNode): { shape: string; outline: string } {
  if (shape === 'collapsedGroup') {
    const slot = node.colorIndex ?? AGENTFLOW_GROUP_COLOR_INDEX
    const color = seriesColor(slot)
    const outlineAttrs = withCornerRadius(
      seriesFillAttrs(slot, String(FLOW_FILL_OPACITY), style) + style.shape,
    )
    // With a height of 58, the bottom is at y = 29, the dashed line at 13 and the dots at 21. The
    // line ends 10 units before each side.
    const lineY = h / 2 - 16
    const d = formatSvgNumbers`M${-w / 2 + 10},${lineY}H${w / 2 - 10}`
    const dots = [-9, 0, 9].map(x => dotPath(x, lineY + 8)).join('')
    return {
      shape: 'collapsed',
      outline:
        rectElement(-w / 2, -h / 2, w, h, outlineAttrs) +
        `<path d="${d}" fill="none" stroke="${color}" stroke-dasharray="3 3"${style.line}/>` +
        `<path class="kiva-collapsed-mark" d="${dots}" fill="${color}" stroke="none"/>`,
    }
  }
  const kind = node.kind ?? 'task'
  // A kind that isn't in the list has the index -1, which is raised to 0, so it gets the first
  // color. Its name still appears in the class.
  const slot = Math.max(0, AGENTFLOW_NODE_KINDS.indexOf(kind as AgentflowNodeKind))
  const attrs = seriesFillAttrs(slot, '0.14', style) + style.shape
  const lineAttrs = ` stroke="${seriesColor(slot)}"${style.line}`
  return { shape: `${shape} kiva-kind-${kind}`, outline: drawShape(shape, w, h, attrs, lineAttrs) }
}

/**
 * Draws a circle as two half arcs, because SVG omits an arc whose start and end are the same
 * point.
 */
const dotPath = (x: number, y: number) =>
  formatSvgNumbers`M${x - 1.75},${y}a1.75,1.75 0 1 0 3.5,0a1.75,1.75 0 1 0 -3.5,0Z`
