// Draws an entity relationship diagram: measured, laid out, and written layer by layer.
import type { DiagramConfig, DiagramLink, Drawing, RenderOptions } from '../../contract/options.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import { configSection, configSize } from '../../reading/config.ts'
import { narrowestDrawing } from '../../render/narrowest.ts'
import { type EdgeLook, writeEdges } from '../../scene/edges.ts'
import { haveMerged, spreadEnds } from '../../scene/ends.ts'
import { noGrounds, styleOnGround } from '../../scene/grounds.ts'
import { createGroupWriter } from '../../scene/groups.ts'
import { writeLayers } from '../../scene/layers.ts'
import { placeUnderTitle } from '../../scene/scene.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import { drawErMarker } from './erMarkers.ts'
import { type ErScene, measureEr, type Relationship } from './erScene.ts'
import { GROUP_PADDING, LOOP_ROOM } from './measureEntities.ts'
import type { ErModel } from './model.ts'
import { relationshipPath } from './relationshipPaths.ts'
import { classSuffixOf, writeEntity } from './writeEntity.ts'

/** Between ranks where relationships would read as one otherwise, however close together they should be. */
const MORE_ROOM = 102
/** Of more relationships some would merge all the same, and there is no time to lay them out twice. */
const MOST_PARTED = 60
const MARK_ROOM = 20
const MOST_APART = 18

export function renderEr(model: ErModel, config: DiagramConfig, options: RenderOptions): Drawing {
  const isLevel = model.direction === 'LR' || model.direction === 'RL'
  const draw = ({ topDown }: { topDown: boolean }) => drawEr(model, config, options, topDown)
  return narrowestDrawing(options, isLevel, draw, { mayCompact: false })
}

function drawEr(model: ErModel, config: DiagramConfig, options: RenderOptions, topDown: boolean): Drawing {
  const { fontSize, smallSize } = drawingBasics(options)
  const scene = layoutEr(model, config, options, topDown)
  const { nodes, edges } = scene
  const title = placeUnderTitle(scene, scene, model.title, options)
  const { width, height } = title

  const links: DiagramLink[] = []
  const grounds = noGrounds()
  const writeGroup = createGroupWriter(scene, GROUP_PADDING, grounds, options.icons)
  let [clusters, titles, entities] = ['', '', '']
  nodes.forEach((each, index) => {
    const { node, label, style } = each
    if (!node.isGroup) {
      each.style = styleOnGround(each.box, style, grounds)
      entities += writeEntity(each, links, options)
      return
    }
    const written = writeGroup(index, { id: node.id, title: label, style, kind: classSuffixOf(each) })
    clusters += written.cluster
    titles += written.title
  })
  const lines = writeEdges(edges, relationship => lookOf(relationship, scene), grounds, options.icons)
  const content = [title.svg, ...writeLayers({ clusters, titles, ...lines, nodes: entities }, smallSize)]
  return {
    svg: writeSvgRoot('er', width, height, fontSize, options, model, ...content),
    width,
    height,
    links,
  }
}

export function layoutEr(
  model: ErModel,
  config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
  leastRoom = 0,
): ErScene & { width: number; height: number } {
  const section = configSection(config, 'er')
  const scene = measureEr(model, options, topDown)
  const { nodes, edges, direction } = scene
  const links = edges.map(({ link }) => link)
  const size = layoutClusters(
    nodes.map(({ box }) => box),
    links,
    direction,
    {
      nodeSep: configSize(section, 'nodeSpacing', 48),
      edgeSep: 20,
      rankSep: Math.max(leastRoom, configSize(section, 'rankSpacing', 64)),
      portSep: 24,
      levels: true,
    },
  )
  spreadEnds(nodes, links, MOST_APART)
  if (leastRoom === 0 && links.length <= MOST_PARTED && haveMerged(links, direction, MARK_ROOM))
    return layoutEr(model, config, options, topDown, MORE_ROOM)
  placeLoops(scene)
  const width = edges.reduce((most, { link, label }) => {
    const { box } = nodes[link.src]!
    return link.src === link.dst && box.isGroup
      ? Math.max(most, box.x + box.w / 2 + LOOP_ROOM + label.width)
      : most
  }, size.width)
  return { ...scene, width, height: size.height }
}

/** Side by side, and closer together where the side is too short for them. */
function placeLoops({ nodes, edges }: ErScene): void {
  const loops = edges.filter(({ link }) => link.src === link.dst)
  const totals = new Map<number, number>()
  for (const { link, band } of loops) totals.set(link.src, (totals.get(link.src) ?? 0) + band)
  const taken = new Map<number, number>()
  for (const loop of loops) {
    const { src } = loop.link
    const node = nodes[src]!
    const { w, h } = node.box.isGroup ? node.box : node
    const total = totals.get(src)!
    const scale = Math.min(1, Math.max((node.loopsBelow ? w : h) - 8, 0) / total)
    const before = taken.get(src) ?? (-total * scale) / 2
    loop.band *= scale
    loop.bandAt = before + loop.band / 2
    taken.set(src, before + loop.band)
  }
}

function lookOf(relationship: Relationship, scene: ErScene): EdgeLook {
  const { id, arrowTypeStart, arrowTypeEnd, pattern } = relationship.edge
  const isSolid = pattern === 'solid'
  return {
    id,
    path: relationshipPath(relationship, scene),
    kind: isSolid ? 'kiva-er-identifying' : 'kiva-er-non-identifying',
    line: isSolid ? '' : ' stroke-dasharray="4 3"',
    writeMarks: ({ sx, sy, sdx, sdy, ex, ey, edx, edy }) =>
      drawErMarker(arrowTypeStart, sx, sy, sdx, sdy) + drawErMarker(arrowTypeEnd, ex, ey, edx, edy),
  }
}
