// Draws an entity relationship diagram: measures it, lays it out, and writes its layers.
import type { DiagramConfig, DiagramHyperlink, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import { readConfigSection, readConfigSize } from '../../reading/config.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { createGroupBackgroundRegions, styleOnBackground } from '../../scene/diagramBackgrounds.ts'
import { type EdgeDrawingOptions, writeEdges } from '../../scene/graphEdges.ts'
import { placeUnderTitle } from '../../scene/graphLayout.ts'
import { createGroupWriter, outerGroupsFirst } from '../../scene/groups.ts'
import { layersToSvg } from '../../scene/layers.ts'
import { hasMergedLinks, spreadLinkEnds } from '../../scene/linkEnds.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import { drawErMarker } from './erMarkers.ts'
import type { ErModel } from './erModel.ts'
import { ENTITY_GROUP_PADDING, ER_SELF_LOOP_LABEL_DISTANCE } from './measureEntities.ts'
import { type ErLayout, type MeasuredErEdge, measureErDiagram } from './measureErDiagram.ts'
import { relationshipPath } from './relationshipPaths.ts'
import { entityCssClasses, writeEntitySvg } from './writeEntity.ts'

/**
 * Minimum distance between the rows or columns of the layout if relationships would otherwise merge. Overrides a
 * smaller distance in the configuration.
 */
const MIN_RANK_GAP_IF_MERGED = 102
/** With more relationships than this, some would merge anyway, and a second layout would take too long. */
const MAX_EDGES_FOR_SECOND_LAYOUT = 60
/**
 * Passed to `hasMergedLinks`, so it affects whether a diagram is laid out a second time.
 */
const MARKER_SPACE = 20
const MAX_END_GAP = 18

export function renderEr(model: ErModel, config: DiagramConfig, options: RenderOptions): SvgDrawing {
  const isHorizontal = model.direction === 'LR' || model.direction === 'RL'
  // Measures and lays out the diagram anew on every call, because a change of orientation affects
  // the layout itself and not just the drawing.
  const draw = ({ topDown }: { topDown: boolean }) => drawEr(model, config, options, topDown)
  return narrowestDrawing(options, isHorizontal, draw, { mayCompact: false })
}

function drawEr(model: ErModel, config: DiagramConfig, options: RenderOptions, topDown: boolean): SvgDrawing {
  const { fontSize, smallSize } = resolveDrawingSettings(options)
  const layout = layoutEr(model, config, options, topDown)
  const { nodes, edges } = layout
  // Needs the size from the layout, so it can't come earlier. The size of the SVG below comes from
  // its result and not from `layout`.
  const title = placeUnderTitle(layout, layout, model.title, options)
  // `title` also contains the size of the complete drawing.
  const { width, height } = title

  const links: DiagramHyperlink[] = []
  // Shared by groups, entities and lines. The group writer receives it first, then
  // `styleOnBackground` and `writeEdges` use the same object.
  const backgrounds = createGroupBackgroundRegions()
  const writeGroup = createGroupWriter(layout, ENTITY_GROUP_PADDING, backgrounds, options.icons)
  let [clusters, titles, entities] = ['', '', '']
  // SVG paints later elements over earlier ones. As the clusters are joined in this order, inner
  // groups appear on top of the groups around them.
  for (const index of outerGroupsFirst(nodes)) {
    const measured = nodes[index]!
    const { node, label, style } = measured
    if (!node.isGroup) {
      // Has to be replaced before `writeEntitySvg` is called, because that function gets its style
      // through `measured`.
      measured.style = styleOnBackground(measured.box, style, backgrounds)
      entities += writeEntitySvg(measured, links, options)
      continue
    }
    const groupSvg = writeGroup(index, {
      id: node.id,
      title: label,
      style,
      classNames: entityCssClasses(measured),
    })
    // The box and the title of a group are collected separately, so that `layersToSvg` can treat
    // them as different layers.
    clusters += groupSvg.cluster
    titles += groupSvg.title
  }
  const lines = writeEdges(
    edges,
    relationship => edgeStyleOf(relationship, layout),
    backgrounds,
    options.icons,
  )
  const content = [title.svg, ...layersToSvg({ clusters, titles, ...lines, nodes: entities }, smallSize)]
  return {
    svg: writeSvgRoot('er', width, height, fontSize, options, model, ...content),
    width,
    height,
    links,
  }
}

/** If relationships merge, lays the diagram out a second time, with a `minRankGap`. */
export function layoutEr(
  model: ErModel,
  config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
  minRankGap = 0,
): ErLayout & { width: number; height: number } {
  const section = readConfigSection(config, 'er')
  const layout = measureErDiagram(model, options, topDown)
  const { nodes, edges, direction } = layout
  const links = edges.map(({ link }) => link)
  // Receives the same `box` and `link` objects that `nodes` and `edges` hold, so the steps below
  // and the drawing code work with these objects and not with copies.
  const size = layoutClusters(
    nodes.map(({ box }) => box),
    links,
    direction,
    {
      nodeSep: readConfigSize(section, 'nodeSpacing', 48),
      edgeSep: 20,
      rankSep: Math.max(minRankGap, readConfigSize(section, 'rankSpacing', 64)),
      portSep: 24,
      levels: true,
    },
  )
  // Comes before the test for merged links, which therefore sees the links with their ends already
  // spread.
  spreadLinkEnds(nodes, links, MAX_END_GAP)
  // The second call passes 102 as `minRankGap`, so this condition can't hold again and the
  // recursion ends after one step. A configured `rankSpacing` of 64 is raised to 102 there, while
  // one of 150 stays. The second call also measures again, so the first layout is dropped
  // completely.
  if (
    minRankGap === 0 &&
    links.length <= MAX_EDGES_FOR_SECOND_LAYOUT &&
    hasMergedLinks(links, direction, MARKER_SPACE)
  )
    return layoutEr(model, config, options, topDown, MIN_RANK_GAP_IF_MERGED)
  // Done only for the layout that is kept. `loopPath` later reads `band` and `bandAt`, which are
  // set here.
  placeLoops(layout)
  // The label of a loop at a group can extend beyond the size from the layout, so the width grows
  // to the right edge of the widest such label. Without such loops, it stays at `size.width`.
  const width = edges.reduce((max, { link, label }) => {
    const { box } = nodes[link.src]!
    return link.src === link.dst && box.isGroup
      ? Math.max(max, box.x + box.w / 2 + ER_SELF_LOOP_LABEL_DISTANCE + label.width)
      : max
  }, size.width)
  return { ...layout, width, height: size.height }
}

/**
 * Places relationships of an entity with itself next to each other. If the side of the entity is too short, they move
 * closer together.
 */
function placeLoops({ nodes, edges }: ErLayout): void {
  const loops = edges.filter(({ link }) => link.src === link.dst)
  // The sum of the bands for each node, needed before the first loop can be placed, because the
  // loops are centered as a whole.
  const totals = new Map<number, number>()
  for (const { link, band } of loops) totals.set(link.src, (totals.get(link.src) ?? 0) + band)
  const nextOffsets = new Map<number, number>()
  for (const loop of loops) {
    const { src } = loop.link
    const node = nodes[src]!
    const { w, h } = node.box.isGroup ? node.box : node
    const total = totals.get(src)!
    // Leaves 8 of the side free. With a side of 68 and two loops of 40, the total of 80 has to fit
    // into 60, so the scale is 0.75. The bands become 30 each, start at -30, and have their
    // middles at -15 and 15. Loops that fit keep their size, as the scale is never above 1.
    const scale = Math.min(1, Math.max((node.loopsBelow ? w : h) - 8, 0) / total)
    const before = nextOffsets.get(src) ?? (-total * scale) / 2
    // Changes the measured relationship itself, so `loopPath` also draws a narrower loop for a
    // narrower band.
    loop.band *= scale
    loop.bandAt = before + loop.band / 2
    // The next loop of the same node starts where this band ends, so the bands touch but don't
    // overlap.
    nextOffsets.set(src, before + loop.band)
  }
}

/**
 * Decides the look of a relationship from its pattern alone: any pattern other than `solid` is
 * drawn dashed. The path can be `undefined` if the route has too few points.
 */
function edgeStyleOf(relationship: MeasuredErEdge, layout: ErLayout): EdgeDrawingOptions {
  const { id, arrowTypeStart, arrowTypeEnd, pattern } = relationship.edge
  const isSolid = pattern === 'solid'
  return {
    id,
    path: relationshipPath(relationship, layout),
    classNames: isSolid ? 'kiva-er-identifying' : 'kiva-er-non-identifying',
    lineAttrs: isSolid ? '' : ' stroke-dasharray="4 3"',
    // Each marker gets its own end point and direction from the finished path, so it follows the
    // straight segment there.
    writeMarkers: ({ sx, sy, sdx, sdy, ex, ey, edx, edy }) =>
      drawErMarker(arrowTypeStart, sx, sy, sdx, sdy) + drawErMarker(arrowTypeEnd, ex, ey, edx, edy),
  }
}
