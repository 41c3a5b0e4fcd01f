// One drawing of a flowchart: measured, laid out, and written layer by layer.
import type { DiagramConfig, DiagramLink, Drawing, RenderOptions } from '../../contract/options.ts'
import { decodeAndEscape, withCornerRadius } from '../../drawing/escape.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { indexPointsByRow, titleBlockedByEdge } from '../../layout/cluster/geometry.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import type { LayoutOptions } from '../../layout/layered/records.ts'
import { configSection, configSize, configValue, isPlainObject } from '../../reading/config.ts'
import type { DrawingForm } from '../../render/narrowest.ts'
import { rectAt } from '../../shapes/outlines.ts'
import { markerLength } from '../../svg/edges.ts'
import { type FilledRegion, placeClusterTitleX, writeClusterTitle } from '../../svg/regions.ts'
import { hasFillDeclaration, hasVisibleFill, inkFillAttr } from '../../svg/style.ts'
import { createTextMeasurer } from '../../text/measurer.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { flowchartToGraph } from './flowGraph.ts'
import { type FlowScene, measureFlow, placeUnderTitle, writeFlowDrawing } from './flowScene.ts'
import type { LayoutStrategy } from './layoutStrategy.ts'
import type { Room } from './measureNodes.ts'
import type { FlowchartModel } from './model.ts'
import { flowchartPaths, writeEdges } from './writeEdges.ts'
import { classSuffixOf, writeNode } from './writeNode.ts'

const GROUP_TITLE_TOP = 8

export function drawFlowchart(
  model: FlowchartModel,
  config: DiagramConfig,
  options: RenderOptions,
  strategy: LayoutStrategy | undefined,
  form: DrawingForm,
): Drawing {
  const { compact, topDown } = form
  const own = strategy && configValue(config, strategy.type)
  const section = isPlainObject(own) ? own : configSection(config, 'flowchart')
  const curve = configValue(section, 'curve')
  const sectionCurve = typeof curve === 'string' ? curve : undefined
  const graph = flowchartToGraph(model, sectionCurve)
  strategy?.prepare(graph)

  const isCompactLane = strategy !== undefined && compact
  const wrappingWidth = configSize(section, 'wrappingWidth', 200)
  const room: Room = {
    measurer: options.measurer ?? createTextMeasurer(options.fontFamily, options.fontFamilyMono),
    fontSize: options.fontSize ?? 16,
    labelWidth: isCompactLane ? Math.min(wrappingWidth, 100) : wrappingWidth,
    titleWidth: isCompactLane ? Math.max(80, contentWidthBudget(options) / 2) : 4000,
    groupPadding: compact ? 12 : 20,
  }
  const scene = measureFlow(graph, topDown ? 'TB' : model.direction, room)
  const { boxes, edges, direction, edgeFontSize } = scene
  const links = edges.map(({ link }) => link)
  const layoutOptions: LayoutOptions = {
    nodeSep: configSize(section, 'nodeSpacing', 40) * (compact ? 0.5 : 1),
    edgeSep: 16,
    rankSep: configSize(section, 'rankSpacing', 48) * (compact ? 0.75 : 1),
    portSep: 20,
    tracks: sectionCurve?.startsWith('step') === true,
    straight: sectionCurve === 'linear',
    headRoom: markerLength('arrow_point'),
  }
  const size = strategy
    ? strategy.layout(boxes, links, direction, layoutOptions, compact)
    : layoutClusters(boxes, links, direction, layoutOptions)
  const titleWidth = compact ? contentWidthBudget(options) : 4000
  const title = placeUnderTitle(scene, size, model.title, titleWidth, room, options)

  const drawnLinks: DiagramLink[] = []
  const { regions, ...groups } = drawGroups(scene, room.groupPadding, strategy, options)
  const layers = {
    ...groups,
    ...writeEdges(edges, flowchartPaths(scene), regions, scene, options),
    nodes: scene.nodes.map(each => (each.node.isGroup ? '' : writeNode(each, drawnLinks, options))).join(''),
  }
  const type = strategy?.type ?? 'flowchart'
  return writeFlowDrawing(type, model, title, layers, edgeFontSize, drawnLinks, options)
}

function drawGroups(
  { nodes, boxes, edges, direction }: FlowScene,
  groupPadding: number,
  strategy: LayoutStrategy | undefined,
  { icons }: RenderOptions,
) {
  const regions: FilledRegion[] = []
  let [clusters, titles] = ['', '']
  const rows = new Map<number, number[]>()
  if (nodes.some(({ node }) => node.isGroup)) for (const { link } of edges) indexPointsByRow(rows, link.route)

  nodes.forEach(({ node, box, label, style }, index) => {
    if (!node.isGroup) return
    const suffix = classSuffixOf(node)
    const dataId = decodeAndEscape(node.id)
    const isFilled = hasVisibleFill(style.shape)
    const [left, top] = [box.x - box.w / 2, box.y - box.h / 2]
    if (box.parent === -1 && strategy?.drawGroup) {
      if (isFilled && strategy.filledBox)
        regions.push({ box: strategy.filledBox(box, direction), shape: style.shape })
      clusters += strategy.drawGroup(box, label, style, suffix, dataId, direction, icons)
      return
    }
    if (isFilled) regions.push({ box: [left, top, left + box.w, top + box.h], shape: style.shape })
    const titleX = placeClusterTitleX(box, label.width, rows, groupPadding)
    const titleY = top + GROUP_TITLE_TOP + label.height / 2
    const isMoved = titleBlockedByEdge(box, label.width, titleX, rows)
    const ink = isMoved ? ' fill="var(--_m)"' : inkFillAttr(style, 'var(--_m)')
    const attrs = ` class="kiva-cluster-label"${ink}${style.text}`
    const opacity = hasFillDeclaration(style.shape) ? '' : ' fill-opacity="0.5"'
    const look = ` fill="var(--_a)"${opacity} stroke="var(--_b)"${withCornerRadius(style.shape)}`
    const text = isMoved ? '' : writeLabelText(label, titleX, titleY, attrs, icons)
    clusters += `<g class="kiva-cluster${suffix}" data-id="${dataId}">${rectAt(left, top, box.w, box.h, look)}${text}</g>`
    if (isMoved) titles += writeClusterTitle(label, titleX, titleY, attrs, dataId, boxes, index, icons)
  })
  return { regions, clusters, titles }
}
