// One drawing of a flowchart: measured, laid out, and written layer by layer.
import type { DiagramConfig, DiagramLink, Drawing, RenderOptions } from '../../contract/options.ts'
import { decodeAndEscape, escapeXml, withCornerRadius } from '../../drawing/escape.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import {
  indexPointsByRow,
  isSideways,
  nodeSideOfPoint,
  normalizeDirection,
  titleBlockedByEdge,
  translateLayout,
} from '../../layout/cluster/geometry.ts'
import { clearCrossingGroupDirections, layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import { type Direction, type LayoutLink, newLayoutLink } from '../../layout/cluster/records.ts'
import type { LayoutOptions } from '../../layout/layered/records.ts'
import { configSection, configSize, configValue, isPlainObject } from '../../reading/config.ts'
import type { DrawingForm } from '../../render/narrowest.ts'
import { rectAt } from '../../shapes/outlines.ts'
import { insetPortOnShape, shapeSpan } from '../../shapes/shapes.ts'
import { buildEdgePath, type EdgeEnds } from '../../svg/edgePath.ts'
import {
  createMarkerInsets,
  markerLength,
  routeSelfLoop,
  writeEdgeLabel,
  writeMarker,
} from '../../svg/edges.ts'
import {
  edgeLabelInk,
  type FilledRegion,
  placeClusterTitleX,
  writeCasings,
  writeClusterTitle,
  writeEdgeCasing,
} from '../../svg/regions.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import { hasFillDeclaration, hasVisibleFill, inkFillAttr } from '../../svg/style.ts'
import type { LabelBlock } from '../../text/label.ts'
import { layoutBoldLabel, layoutLabel } from '../../text/layoutLabel.ts'
import { createTextMeasurer } from '../../text/measurer.ts'
import { writeLabelText } from '../../text/writeLabel.ts'
import { type FlowGraphEdge, flowchartToGraph } from './flowGraph.ts'
import type { LayoutStrategy } from './layoutStrategy.ts'
import { type MeasuredNode, measureNode, type Room, styleReader } from './measureNodes.ts'
import type { FlowchartModel } from './model.ts'
import { classSuffixOf, writeNode } from './writeNode.ts'

const LOOP_REACH = 26
const TITLE_GAP = 12
const GROUP_TITLE_TOP = 8

interface DrawnEdge {
  edge: FlowGraphEdge
  label: LabelBlock
  link: LayoutLink
  /** Of the loops at one node, counted from 0; -1 for an edge between two. */
  loop: number
}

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

  const { fontSize = 16, padding = 8, fontFamily, fontFamilyMono } = options
  const isCompactLane = strategy !== undefined && compact
  const wrappingWidth = configSize(section, 'wrappingWidth', 200)
  const room: Room = {
    measurer: options.measurer ?? createTextMeasurer(fontFamily, fontFamilyMono),
    fontSize,
    labelWidth: isCompactLane ? Math.min(wrappingWidth, 100) : wrappingWidth,
    titleWidth: isCompactLane ? Math.max(80, contentWidthBudget(options) / 2) : 4000,
    groupPadding: compact ? 12 : 20,
  }
  const styleOf = styleReader()
  const nodes = graph.nodes.map(node =>
    measureNode(node, styleOf(node.cssCompiledStyles, node.cssStyles), room),
  )
  const boxes = nodes.map(({ box }) => box)
  const indexOf = new Map(graph.nodes.map(({ id }, index) => [id, index]))
  nodes.forEach(({ node, box }, index) => {
    box.parent = indexOf.get(node.parentId ?? '') ?? -1
    box.seq = index
  })
  const joined = graph.edges.flatMap(edge => {
    const [src, dst] = [indexOf.get(edge.start), indexOf.get(edge.end)]
    return src === undefined || dst === undefined ? [] : [{ edge, src, dst }]
  })
  clearCrossingGroupDirections(
    boxes,
    joined.map(({ src, dst }) => [src, dst] as const),
  )

  const direction = topDown ? 'TB' : normalizeDirection(model.direction)
  const flowsSideways = (index: number) => isSideways(directionAt(nodes, index, direction))
  nodes.forEach(({ node, shape, w, h, box }, index) => {
    if (node.isGroup) box.span = Number.POSITIVE_INFINITY
    else if (!node.img && !node.icon) box.span = Math.max(0, shapeSpan(shape, w, h, flowsSideways(index)))
  })
  const edgeSize = Math.round(0.875 * fontSize)
  const edges = joined.map(({ edge, src, dst }): DrawnEdge => {
    const isMarkdown = edge.labelType === 'markdown'
    const label = layoutLabel(edge.label, isMarkdown, room.measurer, edgeSize, room.labelWidth)
    const link = newLayoutLink(src, dst)
    link.minlen = edge.minlen ?? 1
    link.labelW = label.width > 0 ? label.width + 12 : 0
    link.labelH = label.width > 0 ? label.height + 4 : 0
    if (src !== dst) return { edge, label, link, loop: -1 }
    const { box } = nodes[src]!
    if (flowsSideways(src)) box.h += 2 * (LOOP_REACH + (label.height > 0 ? label.height + 8 : 0))
    else box.w += 2 * (LOOP_REACH + (label.width > 0 ? label.width + 12 : 0))
    return { edge, label, link, loop: nodes[src]!.loops++ }
  })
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

  const titleBudget = compact ? contentWidthBudget(options) : 4000
  const title = layoutBoldLabel(model.title, room.measurer, fontSize, titleBudget)
  const band = title.height > 0 ? title.height + TITLE_GAP : 0
  const contentWidth = Math.max(size.width, title.width)
  translateLayout(boxes, links, padding + (contentWidth - size.width) / 2, padding + band)
  const width = Math.ceil(contentWidth + 2 * padding)
  const height = Math.ceil(size.height + band + 2 * padding)

  const drawnLinks: DiagramLink[] = []
  const groups = drawGroups(nodes, links, direction, room.groupPadding, strategy, options)
  const written = drawEdges(nodes, edges, groups.regions, flowsSideways, styleOf, options)
  const layer = (name: string, content: string, attrs = '') =>
    content && `<g class="kiva-${name}"${attrs}>${content}</g>`
  const vertices = nodes.map(each => (each.node.isGroup ? '' : writeNode(each, drawnLinks, options))).join('')
  const titleAttrs = ' class="kiva-title" font-weight="var(--_tw)"'
  const content = [
    writeLabelText(title, width / 2, padding + title.height / 2, titleAttrs),
    layer('clusters', groups.clusters),
    writeCasings(written.casings),
    layer('edges', written.paths, ' fill="none" stroke="var(--_l)" stroke-linecap="round"'),
    layer('cluster-titles', groups.titles),
    layer('edge-labels', written.labels, ` font-size="${edgeSize}"`),
    `<g class="kiva-nodes">${vertices}</g>`,
  ].join('')
  const type = strategy?.type ?? 'flowchart'
  const svg = writeSvgRoot(type, width, height, fontSize, options, model, content)
  return { svg, width, height, links: drawnLinks }
}

const MOST_PARENTS = 10_000

/** That of the nearest group with a direction of its own, else that of the diagram. */
function directionAt(nodes: readonly MeasuredNode[], index: number, direction: Direction): Direction {
  let at = nodes[index]!.box.parent
  for (let steps = 0; at >= 0 && steps < MOST_PARENTS; steps++) {
    const { dir, parent } = nodes[at]!.box
    if (dir) return dir
    at = parent
  }
  return direction
}

// ---- Groups

function drawGroups(
  nodes: readonly MeasuredNode[],
  links: readonly LayoutLink[],
  direction: Direction,
  groupPadding: number,
  strategy: LayoutStrategy | undefined,
  { icons }: RenderOptions,
) {
  const regions: FilledRegion[] = []
  let [clusters, titles] = ['', '']
  const rows = new Map<number, number[]>()
  if (nodes.some(({ node }) => node.isGroup)) for (const { route } of links) indexPointsByRow(rows, route)
  const boxes = nodes.map(({ box }) => box)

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

// ---- Edges

const THICKNESS = new Map([
  ['thick', ' stroke-width="2.5"'],
  ['dotted', ' stroke-dasharray="3 4"'],
])

function drawEdges(
  nodes: readonly MeasuredNode[],
  edges: readonly DrawnEdge[],
  regions: readonly FilledRegion[],
  flowsSideways: (index: number) => boolean,
  styleOf: ReturnType<typeof styleReader>,
  { icons }: RenderOptions,
) {
  const insets = createMarkerInsets()
  const sidesOf = ({ src, dst, route }: LayoutLink) =>
    [
      nodeSideOfPoint(route, 0, nodes[src]!.box),
      nodeSideOfPoint(route, route.length - 3, nodes[dst]!.box),
    ] as const
  const isDrawn = ({ edge, link, loop }: DrawnEdge) =>
    edge.thickness !== 'invisible' && (loop >= 0 || link.route.length >= 6)
  for (const drawn of edges) {
    const { edge, link, loop } = drawn
    if (loop >= 0 || !isDrawn(drawn)) continue
    const [start, end] = sidesOf(link)
    insets.add(link.src, start, edge.arrowTypeStart)
    insets.add(link.dst, end, edge.arrowTypeEnd)
  }

  let [casings, paths, labels] = ['', '', '']
  for (const drawn of edges) {
    const { edge, link, label, loop } = drawn
    const { arrowTypeStart, arrowTypeEnd, thickness } = edge
    const style = styleOf(edge.cssCompiledStyles, edge.style)
    if (isDrawn(drawn)) {
      let ends: EdgeEnds & { tokens?: readonly number[] }
      if (loop >= 0) {
        const { box, w, h } = nodes[link.src]!
        const sideways = flowsSideways(link.src)
        ends = routeSelfLoop(box, w, h, loop, sideways, LOOP_REACH, markerLength(arrowTypeEnd), link)
      } else {
        const [start, end] = sidesOf(link)
        const route = [...link.route]
        insetPortOnShape(route, 0, nodes[link.src]!, nodes[link.src]!.box)
        insetPortOnShape(route, route.length - 3, nodes[link.dst]!, nodes[link.dst]!.box)
        const [startLength, endLength] = [markerLength(arrowTypeStart), markerLength(arrowTypeEnd)]
        const [startRoom, endRoom] = [insets.of(link.src, start), insets.of(link.dst, end)]
        ends = buildEdgePath(route, edge.curve, startLength, endLength, startRoom, endRoom)
      }
      const { d, sx, sy, sdx, sdy, ex, ey, edx, edy, tokens } = ends
      const ink = edgeLabelInk(d, [sx, sy, ex, ey], regions, style.line, tokens)
      if (ink === '')
        casings += writeEdgeCasing(ends, arrowTypeStart, arrowTypeEnd, style.line, thickness === 'thick')
      const markerInk = ink || (style.stroke === undefined ? 'var(--_l)' : escapeXml(style.stroke))
      const stroke = ink ? ` stroke="${ink}"` : ''
      paths +=
        `<g class="kiva-edge" data-id="${decodeAndEscape(edge.id)}"${stroke}${style.line}>` +
        `<path d="${d}"${THICKNESS.get(thickness) ?? ''}/>` +
        writeMarker(arrowTypeStart, sx, sy, sdx, sdy, markerInk) +
        `${writeMarker(arrowTypeEnd, ex, ey, edx, edy, markerInk)}</g>`
    }
    if (label.width > 0) labels += writeEdgeLabel(edge.id, label, link.labelX, link.labelY, style.text, icons)
  }
  return { casings, paths, labels }
}
