// One drawing of a flowchart: measured, laid out, and written layer by layer.
import type { DiagramConfig, DiagramLink, Drawing, RenderOptions } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { contentWidthBudget } from '../../drawing/widths.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import type { LayoutOptions } from '../../layout/layered/records.ts'
import { configSection, configSize, configValue, isPlainObject } from '../../reading/config.ts'
import type { DrawingForm } from '../../render/narrowest.ts'
import { addGround, type Grounds, noGrounds } from '../../scene/grounds.ts'
import { createGroupWriter } from '../../scene/groups.ts'
import { writeLayers } from '../../scene/layers.ts'
import { placeUnderTitle } from '../../scene/scene.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { markerLength } from '../../svg/edges.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import { flowchartPaths, writeFlowEdges } from './flowEdges.ts'
import { flowchartToGraph } from './flowGraph.ts'
import { type FlowScene, isStepped, measureFlow } from './flowScene.ts'
import type { LayoutStrategy } from './layoutStrategy.ts'
import type { Room } from './measureNodes.ts'
import type { FlowchartModel } from './model.ts'
import { classSuffixOf, nameUnseenPictures, writeNodes } from './writeNode.ts'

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
  nameUnseenPictures(graph, options)

  const { measurer, fontSize } = drawingBasics(options)
  const isCompactLane = strategy !== undefined && compact
  const wrappingWidth = configSize(section, 'wrappingWidth', 200)
  const room: Room = {
    measurer,
    fontSize,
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
    tracks: isStepped(edges),
    straight: sectionCurve === 'linear',
    headRoom: markerLength('arrow_point'),
  }
  const size = strategy
    ? strategy.layout(boxes, links, direction, layoutOptions, compact)
    : layoutClusters(boxes, links, direction, layoutOptions)
  const titleWidth = compact ? contentWidthBudget(options) : 4000
  const title = placeUnderTitle(scene, size, model.title, options, titleWidth)

  const drawnLinks: DiagramLink[] = []
  const grounds = noGrounds()
  const groups = drawGroups(scene, room.groupPadding, strategy, grounds, options)
  const layers = {
    ...groups,
    ...writeFlowEdges(edges, flowchartPaths(scene), grounds, options),
    nodes: writeNodes(scene.nodes, drawnLinks, grounds, options),
  }
  const { width, height } = title
  const content = [title.svg, ...writeLayers(layers, edgeFontSize)]
  const svg = writeSvgRoot(strategy?.type ?? 'flowchart', width, height, fontSize, options, model, ...content)
  return { svg, width, height, links: drawnLinks }
}

function drawGroups(
  scene: FlowScene,
  groupPadding: number,
  strategy: LayoutStrategy | undefined,
  grounds: Grounds,
  { icons }: RenderOptions,
) {
  const { nodes, direction } = scene
  const writeGroup = createGroupWriter(scene, groupPadding, grounds, icons)
  let [clusters, titles] = ['', '']
  nodes.forEach(({ node, box, label, style }, index) => {
    if (!node.isGroup) return
    const suffix = classSuffixOf(node)
    if (box.parent === -1 && strategy?.drawGroup) {
      if (strategy.filledBox) addGround(grounds, strategy.filledBox(box, direction), style.shape)
      clusters += strategy.drawGroup(box, label, style, suffix, decodeAndEscape(node.id), direction, icons)
      return
    }
    const { cluster, title } = writeGroup(index, { id: node.id, title: label, style, kind: suffix })
    clusters += cluster
    titles += title
  })
  return { clusters, titles }
}
