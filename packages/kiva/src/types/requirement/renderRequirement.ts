// Draws a requirement diagram: measured, laid out, and written layer by layer.
import type { DiagramConfig, Drawing, RenderOptions } from '../../contract/options.ts'
import { isSideways, normalizeDirection } from '../../layout/cluster/geometry.ts'
import { layoutClusters } from '../../layout/cluster/layoutClusters.ts'
import { narrowestDrawing } from '../../render/narrowest.ts'
import { type EdgeLook, writeEdges } from '../../scene/edges.ts'
import { routeOnShapes, spreadEnds } from '../../scene/ends.ts'
import { noGrounds } from '../../scene/grounds.ts'
import { writeLayer, writeLayers } from '../../scene/layers.ts'
import { joinBoxes, LOOP_REACH, loopLabelPlace, placeUnderTitle, type SceneLink } from '../../scene/scene.ts'
import { path } from '../../shapes/outlines.ts'
import { drawingBasics } from '../../svg/basics.ts'
import { buildEdgePath, type EdgeEnds } from '../../svg/edgePath.ts'
import { writeSvgRoot } from '../../svg/root.ts'
import { styleReader } from '../../svg/style.ts'
import { createWordLabels, measureRequirement, type RequirementBox } from './measureRequirements.ts'
import type { RequirementModel } from './model.ts'
import { type RequirementEdge, requirementToGraph } from './requirementGraph.ts'
import { writeRequirement } from './writeRequirement.ts'

/**
 * Pairs a measured link with the relationship it stands for, so that one object gives `pathOf` the
 * geometry and `lookOf` the kind of line.
 */
interface Relationship extends SceneLink {
  edge: RequirementEdge
}

/**
 * The order of `nodes` matters: links refer to their ends by index, as in `scene.nodes[link.src]`,
 * so the array must not be sorted or filtered after measuring.
 */
interface RequirementScene {
  nodes: RequirementBox[]
  edges: Relationship[]
  direction: 'TB' | 'BT' | 'LR' | 'RL'
}

const SPACING = { nodeSep: 40, edgeSep: 16, rankSep: 56, portSep: 20, levels: true }
const MOST_APART = 28
/**
 * A line that starts at a ring is cut short by the whole diameter, 2 * 6 = 12, so that it begins
 * at the far side of the ring.
 */
const RING = 6

export function renderRequirement(
  model: RequirementModel,
  config: DiagramConfig,
  options: RenderOptions,
): Drawing {
  // Each call measures the model anew, because drawing writes into the boxes and links, and
  // another attempt must not inherit those values.
  const draw = ({ topDown }: { topDown: boolean }) => drawRequirement(model, config, options, topDown)
  return narrowestDrawing(options, isSideways(normalizeDirection(model.direction)), draw, {
    mayCompact: false,
  })
}

function drawRequirement(
  model: RequirementModel,
  _config: DiagramConfig,
  options: RenderOptions,
  topDown: boolean,
): Drawing {
  const { fontSize, smallSize } = drawingBasics(options)
  const scene = measureScene(model, options, topDown)
  const { nodes, edges, direction } = scene
  // The two arrays are new, but they hold the same box and link objects as the scene. Positions
  // that the layout stores there are what `pathOf` reads later.
  const boxes = nodes.map(({ box }) => box)
  const links = edges.map(({ link }) => link)
  const size = layoutClusters(boxes, links, direction, SPACING)
  const title = placeUnderTitle(scene, size, model.title, options)
  // Has to come after the layout, which places the boxes, and before `writeEdges`, which needs the
  // final ends for its paths.
  spreadEnds(nodes, links, MOST_APART)

  const look = (relationship: Relationship) => lookOf(relationship, scene)
  const { edges: lines, labels } = writeEdges(edges, look, noGrounds(), options.icons)
  const layers = {
    edges: lines,
    marks: writeLayer('edge-labels', labels, ` font-size="${smallSize}" fill="var(--_m)"`),
    nodes: nodes.map(each => writeRequirement(each, options.icons)).join(''),
  }
  const { width, height } = title
  const content = [title.svg, ...writeLayers(layers, smallSize)]
  return {
    svg: writeSvgRoot('requirement', width, height, fontSize, options, model, ...content),
    width,
    height,
    links: [],
  }
}

export function measureScene(
  model: RequirementModel,
  options: RenderOptions,
  topDown: boolean,
): RequirementScene {
  const basics = drawingBasics(options)
  const graph = requirementToGraph(model)
  const direction = topDown ? 'TB' : normalizeDirection(graph.direction)
  const wordLabel = createWordLabels(basics.measurer)
  const styleOf = styleReader()
  const nodes = graph.nodes.map(node =>
    measureRequirement(node, styleOf(node.cssStyles, [], node.cssClasses), basics, wordLabel),
  )
  // The key type includes undefined so that a missing end of an edge can be looked up directly. It
  // finds nothing, as the stored keys are names of nodes.
  const indexOf = new Map<string | undefined, number>()
  nodes.forEach(({ node, box }, index) => {
    box.seq = index
    // A requirement goes before an element of the same name.
    if (!indexOf.has(node.id)) indexOf.set(node.id, index)
  })
  const edges = graph.edges.flatMap(edge => {
    const [start, end] = [indexOf.get(edge.start), indexOf.get(edge.end)]
    // A relationship with an unknown end is dropped without an error. Edge ids contain the index
    // from the model, so the ids that remain can have gaps.
    if (start === undefined || end === undefined) return []
    const label = wordLabel(`«${edge.type}»`, basics.smallSize)
    return [Object.assign(joinBoxes({ nodes, direction }, start, end, label), { edge })]
  })
  return { nodes, edges, direction }
}

// ---- Relationships

function pathOf(relationship: Relationship, scene: RequirementScene): EdgeEnds {
  const { edge, link, loop } = relationship
  const trim = edge.contains ? 2 * RING : 0
  if (loop < 0) return buildEdgePath(routeOnShapes(link, scene.nodes), undefined, trim, 0)
  const node = scene.nodes[link.src]!
  const { w, h, box } = node
  const isBelow = isSideways(scene.direction)
  const loopPoint = (out: number, along: number): [x: number, y: number] =>
    isBelow ? [box.x + along, box.y + h / 2 + out] : [box.x + w / 2 + out, box.y + along]
  // Half the distance between the two feet of a loop. Later loops are wider, but stay 4 inside the
  // corners: with a side of 65, loop 0 gets 12, loop 2 gets 24, and loop 3 gets 28.5 instead of
  // 30.
  const foot = Math.min((isBelow ? w : h) / 2 - 4, 12 + 6 * loop)
  const reach = (LOOP_REACH + 8 * loop) / 0.75
  const [labelX, labelY] = loopPoint(...loopLabelPlace(node, relationship, isBelow))
  // Building the path also stores the place of the loop's label in the shared link, so this
  // function has to run before that label is written.
  Object.assign(link, { labelX, labelY })

  const [sx, sy] = loopPoint(0, -foot)
  const [x0, y0] = loopPoint(trim, -foot)
  const [x1, y1] = loopPoint(reach, -foot)
  const [x2, y2] = loopPoint(reach, foot)
  const [ex, ey] = loopPoint(0, foot)
  // At both feet the direction points into the box. `ring` and `openArrow` step back against it,
  // which puts the markers outside the border.
  const [dx, dy] = isBelow ? [0, -1] : [-1, 0]
  const d = path`M${x0},${y0}C${x1},${y1} ${x2},${y2} ${ex},${ey}`
  return { d, sx, sy, sdx: dx, sdy: dy, ex, ey, edx: dx, edy: dy }
}

/** What contains another has a ring with a plus at its side; all others point to what they are about. */
function lookOf(relationship: Relationship, scene: RequirementScene): EdgeLook {
  const { id, contains } = relationship.edge
  return {
    id,
    path: pathOf(relationship, scene),
    kind: contains ? 'kiva-relationship-contains' : 'kiva-relationship-arrow',
    line: contains ? '' : ' stroke-dasharray="5 4"',
    writeMarks: ({ sx, sy, sdx, sdy, ex, ey, edx, edy }) =>
      contains ? ring(sx, sy, sdx, sdy) : openArrow(ex, ey, edx, edy),
  }
}

function ring(x: number, y: number, dx: number, dy: number): string {
  const [cx, cy] = [x - RING * dx, y - RING * dy]
  const [ax, ay] = [RING * dx, RING * dy]
  // The second stroke swaps `ax` and `ay` and negates one of them, a quarter turn, so the plus
  // follows the direction of the line.
  const plus = path`M${cx - ax},${cy - ay}L${cx + ax},${cy + ay}M${cx + ay},${cy - ax}L${cx - ay},${cy + ax}`
  return `<circle class="kiva-marker" ${path`cx="${cx}" cy="${cy}"`} r="${RING}"/><path class="kiva-marker" d="${plus}"/>`
}

function openArrow(x: number, y: number, dx: number, dy: number): string {
  const [baseX, baseY] = [x - 9 * dx, y - 9 * dy]
  // At right angles to the direction. A tip at 100,50 with direction 1,0 gives the points 91,54.5
  // and 100,50 and 91,45.5.
  const [acrossX, acrossY] = [-4.5 * dy, 4.5 * dx]
  const d = path`M${baseX + acrossX},${baseY + acrossY}L${x},${y}L${baseX - acrossX},${baseY - acrossY}`
  return `<path class="kiva-marker" d="${d}" stroke-linejoin="round"/>`
}
