// Writes the edges of a flow diagram: their paths, what keeps them readable on filled groups, and their labels.
import type { RenderOptions } from '../../contract/options.ts'
import { decodeAndEscape, escapeXml } from '../../drawing/escape.ts'
import { nodeSideOfPoint } from '../../layout/cluster/geometry.ts'
import type { LayoutLink } from '../../layout/cluster/records.ts'
import { insetPortOnShape } from '../../shapes/shapes.ts'
import { buildEdgePath, type EdgeEnds } from '../../svg/edgePath.ts'
import {
  createMarkerInsets,
  markerLength,
  routeSelfLoop,
  writeEdgeLabel,
  writeMarker,
} from '../../svg/edges.ts'
import { edgeLabelInk, type FilledRegion, writeEdgeCasing } from '../../svg/regions.ts'
import { type DrawnEdge, type FlowScene, LOOP_REACH } from './flowScene.ts'
import type { MeasuredNode } from './measureNodes.ts'

/**
 * Writes edges as three separate strings, for casings, paths and labels, so that the caller can
 * stack them as layers. `writeEdges` asks a callback for the geometry of each edge, and
 * `flowchartPaths` makes such a callback. It first goes through all edges to collect the markers
 * at each side of each node, and then builds one path per call. Edges from a node to itself take
 * the way through `loopPath`, the others through `routeOnShapes`.
 */
const THICKNESS = new Map([
  ['thick', ' stroke-width="2.5"'],
  ['dotted', ' stroke-dasharray="3 4"'],
])

export type DrawnPath = EdgeEnds & { tokens?: readonly number[] }

/** `pathOf` gives nothing for an edge that shows its label alone. */
export function writeEdges(
  edges: readonly DrawnEdge[],
  pathOf: (drawn: DrawnEdge) => DrawnPath | undefined,
  regions: readonly FilledRegion[],
  { styleOf }: FlowScene,
  { icons }: RenderOptions,
  meaningOf?: (drawn: DrawnEdge) => string,
) {
  let [casings, paths, labels] = ['', '', '']
  for (const drawn of edges) {
    const { edge, link, label } = drawn
    const { arrowTypeStart, arrowTypeEnd, thickness } = edge
    const style = styleOf(edge.cssCompiledStyles, edge.style)
    const ends = pathOf(drawn)
    if (ends) {
      const { d, sx, sy, sdx, sdy, ex, ey, edx, edy, tokens } = ends
      const ink = edgeLabelInk(d, [sx, sy, ex, ey], regions, style.line, tokens)
      if (ink === '')
        casings += writeEdgeCasing(ends, arrowTypeStart, arrowTypeEnd, style.line, thickness === 'thick')
      // The ink chosen for the filled regions comes first, then the stroke of the edge itself, and
      // finally the CSS variable. Only the user's stroke needs escaping here.
      const markerInk = ink || (style.stroke === undefined ? 'var(--_l)' : escapeXml(style.stroke))
      const stroke = ink ? ` stroke="${ink}"` : ''
      const meaning = meaningOf ? ` kiva-edge-${meaningOf(drawn)}` : ''
      // The path has no stroke color of its own and inherits it from the group. Markers are given
      // their color explicitly.
      paths +=
        `<g class="kiva-edge${meaning}" data-id="${decodeAndEscape(edge.id)}"${stroke}${style.line}>` +
        `<path d="${d}"${THICKNESS.get(thickness) ?? ''}/>` +
        writeMarker(arrowTypeStart, sx, sy, sdx, sdy, markerInk) +
        `${writeMarker(arrowTypeEnd, ex, ey, edx, edy, markerInk)}</g>`
    }
    // Stands outside the condition above, so that an edge without a path still shows its label.
    if (label.width > 0) labels += writeEdgeLabel(edge.id, label, link.labelX, link.labelY, style.text, icons)
  }
  return { casings, edges: paths, labels }
}

/** An edge from a node to itself. At an open group it stands at the border that the layout gave the group. */
export function loopPath({ nodes, flowsSideways }: FlowScene, { edge, link, loop }: DrawnEdge): DrawnPath {
  const measured = nodes[link.src]!
  // `measureNode` leaves the size of a group at 0, so only the box has the size from the layout.
  const { w, h } = measured.node.isGroup ? measured.box : measured
  const marker = markerLength(edge.arrowTypeEnd)
  return routeSelfLoop(measured.box, w, h, loop, flowsSideways(link.src), LOOP_REACH, marker, link)
}

/** The route of a link, from outline to outline. */
export function routeOnShapes({ src, dst, route }: LayoutLink, nodes: readonly MeasuredNode[]): number[] {
  // `insetPortOnShape` changes the array it is given. The copy keeps the route of the layout
  // intact, from which `sidesOf` determines the sides.
  const onShapes = [...route]
  insetPortOnShape(onShapes, 0, nodes[src]!, nodes[src]!.box)
  // The index of the last three numbers. `isRouted` demands at least six, so the two ends never
  // share a number.
  insetPortOnShape(onShapes, route.length - 3, nodes[dst]!, nodes[dst]!.box)
  return onShapes
}

/** All edges at one side of a node begin their bends at one distance. */
export function flowchartPaths(scene: FlowScene): (drawn: DrawnEdge) => DrawnPath | undefined {
  const { nodes, edges } = scene
  const insets = createMarkerInsets()
  // Both passes find the sides from the unchanged route. If they used different routes, an edge
  // could look up its inset at a side where it was never added.
  const sidesOf = ({ src, dst, route }: LayoutLink) =>
    [
      nodeSideOfPoint(route, 0, nodes[src]!.box),
      nodeSideOfPoint(route, route.length - 3, nodes[dst]!.box),
    ] as const
  // A negative `loop` marks an edge between two different ends. Invisible edges are left out here,
  // so their markers don't push back the bends of visible ones.
  const isRouted = ({ edge, link, loop }: DrawnEdge) =>
    edge.thickness !== 'invisible' && loop < 0 && link.route.length >= 6
  // This pass must be complete before the first path is built, because an edge drawn early depends
  // on the markers of later edges at the same side.
  for (const drawn of edges) {
    if (!isRouted(drawn)) continue
    const { edge, link } = drawn
    const [start, end] = sidesOf(link)
    insets.add(link.src, start, edge.arrowTypeStart)
    insets.add(link.dst, end, edge.arrowTypeEnd)
  }
  return drawn => {
    const { edge, link, loop } = drawn
    // Loops are handled before the test for a route, which they would fail. An invisible loop has
    // no path, and only its label remains.
    if (loop >= 0) return edge.thickness === 'invisible' ? undefined : loopPath(scene, drawn)
    if (!isRouted(drawn)) return undefined
    const [start, end] = sidesOf(link)
    return buildEdgePath(
      routeOnShapes(link, nodes),
      edge.curve,
      markerLength(edge.arrowTypeStart),
      markerLength(edge.arrowTypeEnd),
      insets.of(link.src, start),
      insets.of(link.dst, end),
    )
  }
}
