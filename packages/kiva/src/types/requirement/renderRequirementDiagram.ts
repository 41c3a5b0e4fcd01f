// Draws a requirement diagram: measures the boxes, lays them out, and writes the SVG layer by layer.
import type { DiagramConfig, RenderOptions, SvgDrawing } from '../../contract/options.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import { isHorizontalDirection, normalizeDirection } from '../../layout/cluster/layoutGeometry.ts'
import { narrowestDrawing } from '../../render/narrowestDrawing.ts'
import { createGroupBackgroundRegions } from '../../scene/diagramBackgrounds.ts'
import { type EdgeDrawingOptions, writeEdges } from '../../scene/graphEdges.ts'
import {
  createMeasuredEdge,
  loopLabelPosition,
  type MeasuredGraphEdge,
  placeUnderTitle,
  SELF_LOOP_REACH,
} from '../../scene/graphLayout.ts'
import { layersToSvg, wrapLayerInSvgGroup } from '../../scene/layers.ts'
import {
  bendBehindMarkers,
  LINE_WITHOUT_MARKER,
  linkEndsBySide,
  routeBetweenOutlines,
  spreadLinkEnds,
} from '../../scene/linkEnds.ts'
import { formatSvgNumbers } from '../../shapes/shapeSvgElements.ts'
import { resolveDrawingSettings } from '../../svg/drawingSettings.ts'
import { buildEdgePath, type EdgePath } from '../../svg/edgePath.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import { createElementStyleResolver } from '../../svg/shapeAndTextStyles.ts'
import { measureRequirement, memoizeLabelLayout, type RequirementBox } from './measureRequirements.ts'
import { type RequirementEdge, requirementToGraph } from './requirementGraph.ts'
import type { RequirementModel } from './requirementModel.ts'
import { writeRequirementSvg } from './writeRequirement.ts'

/**
 * Adds the relationship to the measured edge, because the geometry alone doesn't tell whether to
 * draw a ring or an arrow.
 */
interface MeasuredRelationship extends MeasuredGraphEdge {
  edge: RequirementEdge
}

/**
 * Everything that drawing needs after measuring. `direction` is the one actually used, which is
 * `TB` if the diagram is drawn top down, whatever the model says.
 */
interface RequirementLayout {
  nodes: RequirementBox[]
  edges: MeasuredRelationship[]
  direction: 'TB' | 'BT' | 'LR' | 'RL'
}

const SPACING = { nodeSep: 40, edgeSep: 16, rankSep: 56, portSep: 20, levels: true }
/**
 * Passed to `spreadLinkEnds` as the limit for the distance between neighboring ends. Two
 * relationships between the same two boxes of width 120 start exactly 28 apart.
 */
const MAX_END_GAP = 28
const RING_RADIUS = 6
/** The second one is an arrow, the third one the ring of a "contains" relationship. */
const MARKER_SIZES = [
  LINE_WITHOUT_MARKER,
  { width: 9, length: 9, inset: 0 },
  { width: 2 * RING_RADIUS, length: 2 * RING_RADIUS, inset: 2 * RING_RADIUS },
]

/**
 * Leaves the choice of layout to `narrowestDrawing`, which gets a callback instead of a finished
 * drawing, so that a horizontal diagram that is too wide can be drawn top down.
 */
export function renderRequirement(
  model: RequirementModel,
  config: DiagramConfig,
  options: RenderOptions,
): SvgDrawing {
  const draw = ({ topDown }: { topDown: boolean }) => drawRequirement(model, config, options, topDown)
  return narrowestDrawing(options, isHorizontalDirection(normalizeDirection(model.direction)), draw, {
    mayCompact: false,
  })
}

function drawRequirement(
  model: RequirementModel,
  _config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
): SvgDrawing {
  const { fontSize, smallSize } = resolveDrawingSettings(options)
  const layout = measureRequirementDiagram(model, options, topDown)
  const { nodes, edges, direction } = layout
  const boxes = nodes.map(({ box }) => box)
  const links = edges.map(({ link }) => link)
  // Gives the boxes their positions, so everything below that reads `box.x` or `box.y` has to come
  // later. The links already carry their marker indices at this point.
  const size = layoutClusters(boxes, links, direction, SPACING)
  const title = placeUnderTitle(layout, size, model.title, options)
  spreadLinkEnds(nodes, links, MAX_END_GAP, MARKER_SIZES)
  // `linkEndsBySide` is evaluated only after the ends have been spread, so the bends are based on
  // where the lines finally meet the boxes.
  bendBehindMarkers(linkEndsBySide(nodes, links), MARKER_SIZES)

  const styleOf = (relationship: MeasuredRelationship) => edgeStyleOf(relationship, layout)
  const { edges: edgesSvg, labels } = writeEdges(
    edges,
    styleOf,
    createGroupBackgroundRegions(),
    options.icons,
  )
  const layers = {
    edges: edgesSvg,
    marks: wrapLayerInSvgGroup('edge-labels', labels, ` font-size="${smallSize}" fill="var(--_m)"`),
    nodes: nodes.map(each => writeRequirementSvg(each, options.icons)).join(''),
  }
  // The size comes from the result with the title, not from `size`, which covers the laid out
  // boxes and links alone.
  const { width, height } = title
  const content = [title.svg, ...layersToSvg(layers, smallSize)]
  return {
    svg: writeSvgRoot('requirement', width, height, fontSize, options, model, ...content),
    width,
    height,
    links: [],
  }
}

export function measureRequirementDiagram(
  model: RequirementModel,
  options: RenderOptions,
  topDown: boolean,
): RequirementLayout {
  const settings = resolveDrawingSettings(options)
  const graph = requirementToGraph(model)
  const direction = topDown ? 'TB' : normalizeDirection(graph.direction)
  const layoutMemoizedLabel = memoizeLabelLayout(settings.measurer)
  const resolveStyle = createElementStyleResolver()
  const nodes = graph.nodes.map(node =>
    measureRequirement(
      node,
      resolveStyle(node.cssStyles, [], node.cssClasses),
      settings,
      layoutMemoizedLabel,
    ),
  )
  // Relationships know their ends by name, but links need indices into `nodes`. Requirements come
  // first in the graph, so the first index stored for a name is that of the requirement, if there
  // is one.
  const indexByName = new Map<string | undefined, number>()
  nodes.forEach(({ node, box }, index) => {
    box.seq = index
    // If a requirement and an element have the same name, relationships refer to the requirement.
    if (!indexByName.has(node.id)) indexByName.set(node.id, index)
  })
  const edges = graph.edges.flatMap(edge => {
    const [start, end] = [indexByName.get(edge.start), indexByName.get(edge.end)]
    // An end is undefined if nothing with its name is defined. Returning an empty array makes
    // `flatMap` skip the relationship, so later code can rely on both indices.
    if (start === undefined || end === undefined) return []
    const label = layoutMemoizedLabel(`«${edge.type}»`, settings.smallSize)
    const measuredEdge = createMeasuredEdge({ nodes, direction }, start, end, label)
    // Indices into `MARKER_SIZES` for the start and the end of the line. They have to match what
    // `edgeStyleOf` draws: a ring at the source for "contains", otherwise an arrow at the target.
    measuredEdge.link.markers = edge.contains ? [2, 0] : [0, 1]
    // Copies only the outer object. `link` stays shared, so its markers and anything the layout
    // writes into it remain visible here.
    return [{ ...measuredEdge, edge }]
  })
  return { nodes, edges, direction }
}

// ---- Relationships

function relationshipPath(relationship: MeasuredRelationship, layout: RequirementLayout): EdgePath {
  const { edge, link, loopIndex } = relationship
  // The same 12 as the inset of the ring in `MARKER_SIZES`. If only one of them changed, the line
  // would no longer meet the edge of the ring.
  const trim = edge.contains ? 2 * RING_RADIUS : 0
  if (loopIndex < 0) return buildEdgePath(routeBetweenOutlines(link, layout.nodes), undefined, trim, 0)
  const node = layout.nodes[link.src]!
  const { w, h, box } = node
  const isBelow = isHorizontalDirection(layout.direction)
  // Converts a distance from the border and an offset along it into coordinates. For a box of 120
  // by 65 centered at 100,50, distance 0 and offset -12 give 160,38 at the right side, or 88,82.5
  // below it in a horizontal layout.
  const loopPoint = (distance: number, offset: number): [x: number, y: number] =>
    isBelow ? [box.x + offset, box.y + h / 2 + distance] : [box.x + w / 2 + distance, box.y + offset]
  const halfFootWidth = Math.min((isBelow ? w : h) / 2 - 4, 12 + 6 * loopIndex)
  // The curve of a loop extends only 3/4 as far as its control points.
  const reach = (SELF_LOOP_REACH + 8 * loopIndex) / 0.75
  const [labelX, labelY] = loopPoint(...loopLabelPosition(node, relationship, isBelow))
  Object.assign(link, { labelX, labelY })

  const [sx, sy] = loopPoint(0, -halfFootWidth)
  // The curve starts `trim` away from the border, while `sx` and `sy` stay on the border, because
  // the ring is placed from there and fills the gap.
  const [x0, y0] = loopPoint(trim, -halfFootWidth)
  const [x1, y1] = loopPoint(reach, -halfFootWidth)
  const [x2, y2] = loopPoint(reach, halfFootWidth)
  const [ex, ey] = loopPoint(0, halfFootWidth)
  const [dx, dy] = isBelow ? [0, -1] : [-1, 0]
  const d = formatSvgNumbers`M${x0},${y0}C${x1},${y1} ${x2},${y2} ${ex},${ey}`
  return { d, sx, sy, sdx: dx, sdy: dy, ex, ey, edx: dx, edy: dy }
}

/** A "contains" relationship has a ring with a plus sign at its source. All others have an arrow at their target. */
function edgeStyleOf(relationship: MeasuredRelationship, layout: RequirementLayout): EdgeDrawingOptions {
  const { id, contains } = relationship.edge
  return {
    id,
    path: relationshipPath(relationship, layout),
    classNames: contains ? 'kiva-relationship-contains' : 'kiva-relationship-arrow',
    lineAttrs: contains ? '' : ' stroke-dasharray="5 4"',
    // Receives the ends of the finished path. Only one end gets a marker, so the coordinates of
    // the other are ignored.
    writeMarkers: ({ sx, sy, sdx, sdy, ex, ey, edx, edy }) =>
      contains ? writeContainmentMarker(sx, sy, sdx, sdy) : writeArrowhead(ex, ey, edx, edy),
  }
}

function writeContainmentMarker(x: number, y: number, dx: number, dy: number): string {
  // The direction points into the box, so subtracting it moves the center outward by one radius
  // and the ring just touches the border. At a bottom border of 73 with direction 0,-1, the center
  // is at 79.
  const [cx, cy] = [x - RING_RADIUS * dx, y - RING_RADIUS * dy]
  const [ax, ay] = [RING_RADIUS * dx, RING_RADIUS * dy]
  const plus = formatSvgNumbers`M${cx - ax},${cy - ay}L${cx + ax},${cy + ay}M${cx + ay},${cy - ax}L${cx - ay},${cy + ax}`
  return `<circle class="kiva-marker" ${formatSvgNumbers`cx="${cx}" cy="${cy}"`} r="${RING_RADIUS}"/><path class="kiva-marker" d="${plus}"/>`
}

function writeArrowhead(x: number, y: number, dx: number, dy: number): string {
  // The arrow is 9 long and 9 wide. Its tip is exactly the end of the line, and the random test
  // reads it back as the second point of this path.
  const [baseX, baseY] = [x - 9 * dx, y - 9 * dy]
  const [halfWidthX, halfWidthY] = [-4.5 * dy, 4.5 * dx]
  const d = formatSvgNumbers`M${baseX + halfWidthX},${baseY + halfWidthY}L${x},${y}L${baseX - halfWidthX},${baseY - halfWidthY}`
  return `<path class="kiva-marker" d="${d}" stroke-linejoin="round"/>`
}
