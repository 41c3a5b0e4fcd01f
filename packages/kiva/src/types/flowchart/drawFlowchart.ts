// Draws one variant of a flowchart, such as the compact one: measures it, lays it out, and writes its layers.
import type { DiagramConfig, DiagramHyperlink, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import type { LayoutOptions } from '../../layout/layered/layeredLayoutTypes.ts'
import { isPlainObject, readConfigSection, readConfigSize, readConfigValue } from '../../reading/config.ts'
import type { LayoutVariant } from '../../render/narrowestDrawing.ts'
import {
  addBackground,
  createGroupBackgroundRegions,
  type GroupBackgroundRegions,
} from '../../scene/diagramBackgrounds.ts'
import { placeUnderTitle } from '../../scene/graphLayout.ts'
import { createGroupWriter, outerGroupsFirst } from '../../scene/groups.ts'
import { layersToSvg } from '../../scene/layers.ts'
import { bendStraightLinesBehindMarkers } from '../../scene/linkEnds.ts'
import { labelOutlinePoints } from '../../scene/placeTitle.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { markerLength } from '../../svg/edgeMarkersAndLabels.ts'
import type { EdgePath } from '../../svg/edgePath.ts'
import { parsePathData } from '../../svg/polyline.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import type { FlowchartModel } from './flowchartModel.ts'
import { createFlowEdgePathGetter, writeFlowEdges } from './flowEdges.ts'
import { flowchartToGraph } from './flowGraph.ts'
import type { LayoutStrategy } from './layoutStrategy.ts'
import {
  type FlowDiagramLayout,
  hasMostlySteppedEdges,
  type MeasuredFlowEdge,
  measureFlowDiagram,
} from './measureFlowDiagram.ts'
import type { FlowNodeMeasureOptions } from './measureNodes.ts'
import { drawBoxesForMissingPictures, nodeCssClasses, writeNodes } from './writeNode.ts'

/** Limits the time for comparing the titles of groups with all edges. In larger diagrams, an edge may cross a title. */
const MAX_PAIRS_TO_COMPARE = 50_000

/**
 * The order of the steps matters: the strategy changes the graph before it is measured, the layout
 * needs the measured sizes, and the paths are created only after lines have been bent and the
 * title placed. Without a strategy, this draws an ordinary flowchart.
 */
export function drawFlowchart(
  model: FlowchartModel,
  config: DiagramConfig,
  options: RenderOptions,
  strategy: LayoutStrategy | undefined,
  variant: LayoutVariant,
): SvgDrawing {
  const { compact, topDown } = variant
  const ownSection = strategy && readConfigValue(config, strategy.type)
  // A diagram type with its own config section uses that section alone. The two sections aren't
  // merged, so settings missing there get the defaults below and not the values of `flowchart`.
  const section = isPlainObject(ownSection) ? ownSection : readConfigSection(config, 'flowchart')
  const curve = readConfigValue(section, 'curve')
  const sectionCurve = typeof curve === 'string' ? curve : undefined
  const graph = flowchartToGraph(model, sectionCurve)
  strategy?.prepare(graph)
  drawBoxesForMissingPictures(graph, options)

  const { measurer, fontSize } = resolveDrawingSettings(options)
  // True for the compact variant of any strategy. Labels are then at most 100 wide, though a
  // smaller configured width is kept. Group titles get half of the available width, but at least
  // 80.
  const isCompactSwimlane = strategy !== undefined && compact
  const wrappingWidth = readConfigSize(section, 'wrappingWidth', 200)
  const measureOptions: FlowNodeMeasureOptions = {
    measurer,
    fontSize,
    labelWidth: isCompactSwimlane ? Math.min(wrappingWidth, 100) : wrappingWidth,
    titleWidth: isCompactSwimlane ? Math.max(80, contentWidthBudget(options) / 2) : 4000,
    groupPadding: compact ? 12 : 20,
  }
  // A top-down variant overrides the direction of the model. From here on, use the `direction`
  // that the layout returns.
  const layout = measureFlowDiagram(graph, topDown ? 'TB' : model.direction, measureOptions)
  const { boxes, edges, direction, edgeFontSize } = layout
  const links = edges.map(({ link }) => link)
  // Compact variants shrink configured distances too: the defaults of 40 and 48 become 20 and 36.
  const layoutOptions: LayoutOptions = {
    nodeSep: readConfigSize(section, 'nodeSpacing', 40) * (compact ? 0.5 : 1),
    edgeSep: 16,
    rankSep: readConfigSize(section, 'rankSpacing', 48) * (compact ? 0.75 : 1),
    portSep: 20,
    tracks: hasMostlySteppedEdges(edges),
    straight: sectionCurve === 'linear',
    headRoom: markerLength('arrow_point'),
  }
  // Only a strategy is told about `compact`. The ordinary layout notices it just through smaller
  // sizes and distances.
  const size = strategy
    ? strategy.layout(boxes, links, direction, layoutOptions, compact)
    : layoutClusters(boxes, links, direction, layoutOptions)
  const isVisibleStraightLine = ({ edge }: MeasuredFlowEdge) =>
    edge.curve === 'linear' && edge.thickness !== 'invisible'
  // Works on the links themselves and returns nothing that is used here, so it must run before
  // `pathOf` reads the layout. Curved and invisible edges are left out.
  bendStraightLinesBehindMarkers(
    layout.nodes,
    edges.filter(isVisibleStraightLine).map(({ link }) => link),
  )
  // Only compact variants fit the title to the available width. Otherwise the limit is so large
  // that ordinary titles stay on one line.
  const titleWidth = compact ? contentWidthBudget(options) : 4000
  const title = placeUnderTitle(layout, size, model.title, options, titleWidth)

  const hyperlinks: DiagramHyperlink[] = []
  // Shared by the groups, edges, and nodes. Groups register their regions first, so `drawGroups`
  // must run before the edges and nodes are written.
  const backgrounds = createGroupBackgroundRegions()
  const pathOf = createFlowEdgePathGetter(layout)
  // Computed once per edge, because `drawGroups` compares titles with the same paths that
  // `writeFlowEdges` draws. An edge may have no path.
  const paths = new Map(edges.map(edge => [edge, pathOf(edge)]))
  const groups = drawGroups(layout, measureOptions.groupPadding, strategy, paths, backgrounds, options)
  const layers = {
    ...groups,
    ...writeFlowEdges(edges, edge => paths.get(edge), backgrounds, options),
    nodes: writeNodes(layout.nodes, hyperlinks, backgrounds, options),
  }
  // `title` also contains the size of the complete drawing.
  const { width, height } = title
  const content = [title.svg, ...layersToSvg(layers, edgeFontSize)]
  const svg = writeSvgRoot(strategy?.type ?? 'flowchart', width, height, fontSize, options, model, ...content)
  return { svg, width, height, links: hyperlinks }
}

/**
 * Writes the groups as two strings, shapes and titles, which become separate layers in
 * `drawFlowchart`.
 */
function drawGroups(
  layout: FlowDiagramLayout,
  groupPadding: number,
  strategy: LayoutStrategy | undefined,
  paths: ReadonlyMap<MeasuredFlowEdge, EdgePath | undefined>,
  backgrounds: GroupBackgroundRegions,
  { icons }: RenderOptions,
) {
  const { nodes, edges, direction } = layout
  // The limit is inclusive: 200 nodes and 250 edges make exactly 50,000 pairs and are still
  // compared.
  const canCompare = nodes.length * edges.length <= MAX_PAIRS_TO_COMPARE
  const lines =
    strategy && canCompare
      ? edges.flatMap(edge => {
          const { link, label } = edge
          // An edge without a path is parsed as empty path data.
          const line = parsePathData(paths.get(edge)?.d ?? '')
          // The outline of a label counts as one more line to compare with the titles. Labels
          // without width add none.
          return label.width > 0 ? [line, labelOutlinePoints(link.labelX, link.labelY, label)] : [line]
        })
      : undefined
  const writeGroup = createGroupWriter(layout, groupPadding, backgrounds, icons, lines)
  let [clusters, titles] = ['', '']
  // Later elements cover earlier ones in SVG, so an inner group must come after the group around
  // it to stay visible.
  for (const index of outerGroupsFirst(nodes)) {
    const { node, box, label, style } = nodes[index]!
    if (!node.isGroup) continue
    const suffix = nodeCssClasses(node)
    // A parent of -1 means that the group is at the top level. A strategy may draw only these
    // itself; nested groups always use the common writer. Everything it returns goes into
    // `clusters`, so it adds nothing to `titles`.
    if (box.parent === -1 && strategy?.drawGroup) {
      // The filled part must be registered here, because this branch bypasses `writeGroup`, which
      // was given `backgrounds` for the other groups.
      if (strategy.filledBox) addBackground(backgrounds, strategy.filledBox(box, direction), style.shape)
      clusters += strategy.drawGroup(box, label, style, suffix, decodeAndEscape(node.id), direction, icons)
      continue
    }
    const { cluster, title } = writeGroup(index, { id: node.id, title: label, style, classNames: suffix })
    clusters += cluster
    titles += title
  }
  return { clusters, titles }
}
