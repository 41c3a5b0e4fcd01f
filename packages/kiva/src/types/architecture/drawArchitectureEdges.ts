// Draws the edges and their labels. Also collects their routes and bounds, which are needed to place group titles and
// to size the drawing.
import type { IconResolver } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escapeXml.ts'
import { addBackground, backgroundAt, createGroupBackgroundRegions } from '../../scene/diagramBackgrounds.ts'
import { PAGE_BACKGROUND_COLOR, writeCasings, writeEdgeStroke } from '../../svg/edgeAndTitleContrast.ts'
import { markerLength, writeEdgeLabel, writeMarker } from '../../svg/edgeMarkersAndLabels.ts'
import { makeRoomForHeaders, type VerticalSegment, verticalSegmentsOf } from './groupHeaders.ts'
import type { ArchitectureBounds, ArchitectureLayout } from './layoutArchitecture.ts'
import type { ArchitectureModel } from './model.ts'
import type { GridPlacement } from './placeArchitectureGrid.ts'
import { placeEdgeLabels } from './placeEdgeLabels.ts'
import { type ArchitecturePort, type FlatXyRoute, roundedRoutePath } from './routeBetweenPorts.ts'
import { routeEdges } from './routeEdges.ts'

const ARROW_TYPE = 'arrow_point'

export interface DrawnArchitectureEdges {
  edges: string
  /** Edges that cross services, because no route around them was found. They are drawn on top of the services. */
  edgesOverServices: { lines: string; routes: FlatXyRoute[] }
  labels: string
  /** Vertical lines that group titles avoid: segments of edges, and lines through labels. */
  verticals: VerticalSegment[]
  routes: FlatXyRoute[]
  /** Bounds of the complete drawing. */
  bounds: ArchitectureBounds
}

/**
 * Routes come first, then labels, then room for group headers. That last step changes the layout,
 * routes and label positions in place, so coordinates may be turned into SVG or bounds only after
 * it.
 */
export function drawArchitectureEdges(
  model: ArchitectureModel,
  layout: ArchitectureLayout,
  grid: GridPlacement,
  icons?: IconResolver,
): DrawnArchitectureEdges {
  const routedEdges = routeEdges(model, layout, grid)
  const labels = placeEdgeLabels(routedEdges, layout)
  makeRoomForHeaders(layout, routedEdges, labels)
  // The bounds start as the whole layout and can only grow, so edges and labels outside it enlarge
  // the drawing.
  const drawnEdges: DrawnArchitectureEdges = {
    edges: '',
    edgesOverServices: { lines: '', routes: [] },
    labels: '',
    verticals: [],
    routes: [],
    bounds: { left: 0, top: 0, right: layout.width, bottom: layout.height },
  }
  for (const { id, edge, route, ports, crossesServices } of routedEdges) {
    const { lhsInto, rhsInto } = edge
    const [startPort, endPort] = ports
    // The line stops short of an arrowhead by the marker's length plus the port's gap, so that it
    // doesn't show through the tip. Ends without an arrow, and wire ports, are not shortened.
    const arrowInset = ({ wire, gap }: ArchitecturePort, hasArrow: boolean) =>
      hasArrow && !wire ? markerLength(ARROW_TYPE) + gap : 0
    const d = roundedRoutePath(route, arrowInset(startPort, lhsInto), arrowInset(endPort, rhsInto))
    // The color is a parameter because an edge over services needs its arrowheads twice: in the
    // page background for the casing, and in the line color.
    const writeArrowheads = (ink: string) =>
      (lhsInto ? writeArrowhead(startPort, ink) : '') + (rhsInto ? writeArrowhead(endPort, ink) : '')
    const line = `<g class="kiva-edge" data-id="${decodeAndEscape(id)}"><path d="${d}"/>${writeArrowheads('var(--_l)')}</g>`
    // The casing is written before the line, since SVG paints later elements on top. The route is
    // also added to the common list below.
    if (crossesServices) {
      drawnEdges.edgesOverServices.lines +=
        writeCasings(writeEdgeStroke(d, writeArrowheads(PAGE_BACKGROUND_COLOR))) + line
      drawnEdges.edgesOverServices.routes.push(route)
    } else drawnEdges.edges += line
    recordRoute(route, drawnEdges)
    drawnEdges.routes.push(route)
  }
  // Group boxes are read here, after headers may have moved them, so that each label finds the
  // background at its final center.
  const backgrounds = createGroupBackgroundRegions()
  for (const { box } of layout.groups)
    addBackground(backgrounds, [box.left, box.top, box.right, box.bottom], '')
  for (const { edge, label, x, y, w, h } of labels) {
    const box = { left: x - w / 2, top: y - h / 2, right: x + w / 2, bottom: y + h / 2 }
    expandBounds(drawnEdges.bounds, box)
    // The center line stops a narrow title from fitting inside a wide label. With x = 100 and w =
    // 40, sides at 80 and 120 alone would leave findHeaderX 28 units between them, from 86 to 114.
    for (const side of [box.left, x, box.right])
      drawnEdges.verticals.push({ x: side, top: box.top, bottom: box.bottom })
    drawnEdges.labels += writeEdgeLabel(edge.id, label, x, y, '', icons, backgroundAt(x, y, backgrounds))
  }
  return drawnEdges
}

/**
 * The tip sits `gap` away from the port along its direction, and the marker points back: for x =
 * 100, dx = 1 and gap = 2, it is at 102 and points left.
 */
function writeArrowhead({ x, y, dx, dy, gap }: ArchitecturePort, ink: string): string {
  return writeMarker(ARROW_TYPE, x + gap * dx, y + gap * dy, -dx, -dy, ink)
}

function expandBounds(bounds: ArchitectureBounds, { left, top, right, bottom }: ArchitectureBounds): void {
  bounds.left = Math.min(bounds.left, left)
  bounds.top = Math.min(bounds.top, top)
  bounds.right = Math.max(bounds.right, right)
  bounds.bottom = Math.max(bounds.bottom, bottom)
}

function recordRoute(route: FlatXyRoute, { bounds, verticals }: DrawnArchitectureEdges): void {
  // Routes are flat lists of x, y pairs, hence the step of two. The margin of 4 leaves room around
  // the line: a point at x = 2 moves the left bound from 0 to -2.
  for (let at = 0; at < route.length; at += 2) {
    const [x, y] = [route[at]!, route[at + 1]!]
    expandBounds(bounds, { left: x - 4, top: y - 4, right: x + 4, bottom: y + 4 })
  }
  verticals.push(...verticalSegmentsOf(route))
}
