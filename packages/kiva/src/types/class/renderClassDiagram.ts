// Draws a class diagram: lays it out, arranges it in rows if it is too wide, and writes its layers.
import type { DiagramConfig, DiagramHyperlink, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { newLayoutNode } from '../../layout/cluster/clusterLayoutTypes.ts'
import { translateLayout } from '../../layout/cluster/layoutGeometry.ts'
import { type LayoutVariant, narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { backgroundAt, createGroupBackgroundRegions } from '../../scene/diagramBackgrounds.ts'
import { type EdgeDrawingOptions, writeEdges } from '../../scene/graphEdges.ts'
import { SELF_LOOP_REACH } from '../../scene/graphLayout.ts'
import { createGroupWriter } from '../../scene/groups.ts'
import { layersToSvg, wrapLayerInSvgGroup } from '../../scene/layers.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { textHaloAttrs } from '../../svg/edgeAndTitleContrast.ts'
import { buildEdgePath, type EdgePath } from '../../svg/edgePath.ts'
import { addTitleBlock, writeSvgRoot } from '../../svg/root.ts'
import type { ClassDiagramModel } from './classDiagramModel.ts'
import {
  type ClassDiagramLayout,
  layoutClassDiagram,
  type MeasuredClassRelation,
} from './layoutClassDiagram.ts'
import { packClassComponents } from './packClassComponents.ts'
import {
  type CardinalityLabel,
  placeRelationEndsAndCardinalities,
  selfLoopGeometry,
  separateCardinalities,
} from './relationEnds.ts'
import { drawRelationMarker, relationMarkerInset } from './relationMarkers.ts'
import { writeBox, writeSmallText } from './writeClassBox.ts'

const NAMESPACE_PADDING = 20
/**
 * The values start with a space because they are appended directly after other attributes. A solid
 * line needs no attribute, so its value is empty.
 */
const DASHES = { solid: '', dashed: ' stroke-dasharray="6 4"', dotted: ' stroke-dasharray="2 4"' }

/**
 * Passes a callback that lays out and draws the whole diagram from scratch for the variant it
 * receives. The hyperlinks and background regions are created inside that callback, so drawing
 * several variants doesn't mix their results.
 */
export function renderClassDiagram(
  model: ClassDiagramModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  const isHorizontal = model.direction === 'LR' || model.direction === 'RL'
  return narrowestDrawing(options, isHorizontal, variant => drawClassDiagram(model, config, options, variant))
}

/**
 * The order of the steps matters. Cardinalities are placed and separated in the coordinates of the
 * layout, then `placeOnPage` moves boxes, routes and cardinalities together, and the SVG text is
 * written from the final coordinates after that.
 */
function drawClassDiagram(
  model: ClassDiagramModel,
  config: DiagramConfig,
  options: RenderOptions,
  variant: LayoutVariant,
): SvgDrawing {
  const layout = layoutClassDiagram(model, config, options, variant)
  const { nodes, edges, fonts } = layout
  const cardinalities = placeRelationEndsAndCardinalities(layout)
  separateCardinalities(
    cardinalities,
    edges.map(relation => ({
      route: relation.link.route,
      // This path still has the coordinates from before `placeOnPage`, so it can't be kept for
      // drawing. `relationPath` runs again when the edges are written. A relation without a path
      // yields an empty string here.
      getPath: () => relationPath(relation, layout)?.d ?? '',
    })),
  )
  // Changes the layout and the cardinalities in place. Code that reads coordinates for the output
  // has to come after this line.
  const size = placeOnPage(layout, cardinalities, options)

  const links: DiagramHyperlink[] = []
  // Shared state: the group writer receives these regions first, and the halos and edges look up
  // their background in them later. Namespaces must therefore be written before the cardinalities
  // and edges.
  const backgrounds = createGroupBackgroundRegions()
  const writeGroup = createGroupWriter(layout, NAMESPACE_PADDING, backgrounds, undefined)
  let [clusters, titles, boxes] = ['', '', '']
  // The frame and the title of a namespace go to separate strings, because they belong to
  // different layers. The index must be the node's position in `nodes`, since the group writer
  // works on the same layout.
  nodes.forEach((metrics, index) => {
    const { node, label, style } = metrics
    if (node.shape !== 'namespace') boxes += writeBox(metrics, fonts, links, options)
    else {
      const groupSvg = writeGroup(index, { id: node.id, title: label, style, classNames: ' kiva-namespace' })
      clusters += groupSvg.cluster
      titles += groupSvg.title
    }
  })
  // A cardinality that is crossed by a line is written twice: first with a halo in the color of
  // the background at its center, then as normal text on top. Outside of group backgrounds, the
  // halo has the page color.
  const labels = cardinalities.map(({ text, x, y, isCrossed }) => {
    const halo = textHaloAttrs(backgroundAt(x, y, backgrounds)?.fill ?? 'var(--_bg)')
    return (
      (isCrossed ? writeSmallText(text, x, y, halo, fonts, options) : '') +
      writeSmallText(text, x, y, ' class="kiva-cardinality"', fonts, options)
    )
  })
  const layers = {
    clusters,
    titles,
    ...writeEdges(
      edges,
      relation => edgeStyleOf(relation, relationPath(relation, layout)),
      backgrounds,
      options.icons,
    ),
    marks: wrapLayerInSvgGroup(
      'cardinalities',
      labels.join(''),
      ` font-size="${fonts.cardinalityFontSize}" fill="var(--_m)"`,
    ),
    nodes: boxes,
  }
  const { measurer, fontSize, padding } = resolveDrawingSettings(options)
  const layerSvgs = layersToSvg(layers, fonts.edgeFontSize)
  // `size` excludes the title, so the SVG root and the result must use the width and height that
  // come back from here.
  const page = addTitleBlock(model.title, measurer, fontSize, padding, size.width, size.height, layerSvgs)
  const { width, height, content } = page
  return {
    svg: writeSvgRoot('class', width, height, fontSize, options, model, ...content),
    width,
    height,
    links,
  }
}

/**
 * Moves everything to its position in a drawing without a title. If the diagram is too wide, arranges its connected
 * parts in rows. Returns the size of that drawing, including cardinalities that extend beyond the layout.
 */
function placeOnPage(
  { nodes, edges, width, height, nodeSep }: ClassDiagramLayout,
  cardinalities: CardinalityLabel[],
  options: RenderOptions,
): { width: number; height: number } {
  const { padding } = resolveDrawingSettings(options)
  const { maxWidth = 0 } = options
  // Starts with the layout's own area and grows with the cardinalities. For example, a text 20
  // wide centered at x = 4 starts at -6, which moves the left edge from 0 to -6.
  let extent = [0, 0, width, height] as [left: number, top: number, right: number, bottom: number]
  for (const { text, x, y } of cardinalities)
    extent = [
      Math.min(extent[0], x - text.width / 2),
      Math.min(extent[1], y - text.height / 2),
      Math.max(extent[2], x + text.width / 2),
      Math.max(extent[3], y + text.height / 2),
    ]
  const boxes = nodes.map(({ box }) => box)
  const links = edges.map(({ link }) => link)
  // Each cardinality is a child of the node next to it, so that both move together.
  const labels = cardinalities.map(({ text, x, y, node }) => ({
    ...newLayoutNode(text.width, text.height),
    x,
    y,
    parent: node,
  }))
  const all = [...boxes, ...labels]
  // Compares the width including the padding on both sides. With a padding of 20 and a maximum of
  // 600, an extent of 570 needs 610, so the parts are packed into 560. A maximum of 0 turns this
  // off.
  if (maxWidth > 0 && extent[2] - extent[0] + 2 * padding > maxWidth) {
    const packed = packClassComponents(all, links, Math.max(1, maxWidth - 2 * padding), nodeSep)
    // Packed coordinates start at (0, 0), so the earlier extent no longer applies. Without a
    // packed result, the extent stays as it was.
    if (packed) extent = [0, 0, packed.width, packed.height]
  }
  const [left, top, right, bottom] = extent
  // Moves the top left corner of the extent to (padding, padding). With a left edge of -6 and a
  // padding of 20, everything moves right by 26.
  translateLayout(all, links, padding - left, padding - top)
  // The layout nodes hold copies of the positions, so the moved positions are copied back.
  // `labels` has the same order as `cardinalities`, which makes the index sufficient.
  cardinalities.forEach((label, index) => {
    const { x, y } = labels[index]!
    Object.assign(label, { x, y })
  })
  return { width: Math.ceil(right - left + 2 * padding), height: Math.ceil(bottom - top + 2 * padding) }
}

function edgeStyleOf(relation: MeasuredClassRelation, path: EdgePath | undefined): EdgeDrawingOptions {
  const { id, arrowTypeStart, arrowTypeEnd, pattern } = relation.edge
  return {
    id,
    path,
    classNames: pattern === 'dotted' ? 'kiva-note-edge' : 'kiva-relation',
    lineAttrs: DASHES[pattern],
    // The markers get the real ends of the relation, not the ends of the shortened line, so that
    // their tips touch the boxes.
    writeMarkers: ({ sx, sy, sdx, sdy, ex, ey, edx, edy }, ink) =>
      drawRelationMarker(arrowTypeStart, sx, sy, sdx, sdy, ink) +
      drawRelationMarker(arrowTypeEnd, ex, ey, edx, edy, ink),
  }
}

/**
 * Returns the line, shortened by the insets of its markers, together with the unshortened end
 * points and their directions. A negative `loopIndex` stands for a relation between different
 * boxes, and its path is undefined if the route has fewer than six entries.
 */
function relationPath(relation: MeasuredClassRelation, layout: ClassDiagramLayout): EdgePath | undefined {
  const { edge, link, loopIndex } = relation
  const [start, end] = [edge.arrowTypeStart, edge.arrowTypeEnd].map(relationMarkerInset) as [number, number]
  if (loopIndex < 0)
    return link.route.length < 6 ? undefined : buildEdgePath(link.route, undefined, start, end)
  const { at, foot, side } = selfLoopGeometry(relation, layout)
  // Nests several loops on the same box: the first reaches 8 beyond the base distance, the second
  // 16, and so on.
  const reach = SELF_LOOP_REACH + 8 * (loopIndex + 1)
  const [[sx, sy], [ex, ey]] = [at(0, -foot), at(0, foot)]
  // The first argument of `at` is the distance from the box. An `extension` marker at the start,
  // for example, lets the line begin 12 away from it. The control points keep the same offset
  // along the side as the ends, so the curve leaves in line with the marker.
  const [x0, y0] = at(start, -foot)
  const [x1, y1] = at(reach, -foot)
  const [x2, y2] = at(reach, foot)
  const [x3, y3] = at(end, foot)
  // Both ends are on the same side of the box, so one direction serves both markers: to the left
  // for side 1, otherwise upwards.
  const [dx, dy] = side === 1 ? [-1, 0] : [0, -1]
  const d = formatSvgNumbers`M${x0},${y0}C${x1},${y1} ${x2},${y2} ${x3},${y3}`
  return { d, sx, sy, sdx: dx, sdy: dy, ex, ey, edx: dx, edy: dy }
}
