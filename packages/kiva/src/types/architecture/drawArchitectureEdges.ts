// Writes the edges and their labels, and notes what else has to know where they run.
import type { IconResolver } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { addGround, groundAt, noGrounds } from '../../scene/grounds.ts'
import { markerLength, writeEdgeLabel, writeMarker } from '../../svg/edges.ts'
import { CASING_INK, writeCasings, writeEdgeStroke } from '../../svg/regions.ts'
import { makeHeaderRoom, type VerticalSegment, verticalsOf } from './groupHeaders.ts'
import type { ArchitectureLayout, Box } from './layoutArchitecture.ts'
import type { ArchitectureModel } from './model.ts'
import type { GridPlacement } from './placeArchitectureGrid.ts'
import { placeEdgeLabels } from './placeEdgeLabels.ts'
import { routeEdges } from './routeEdges.ts'
import { type ArchitecturePort, type Route, roundedRoutePath } from './routes.ts'

const ARROW = 'arrow_point'

export interface DrawnEdges {
  edges: string
  /** Those that found no way past services, and run above them. */
  passing: { lines: string; routes: Route[] }
  labels: string
  /** Of edges and around their labels: the titles of groups keep clear of these. */
  verticals: VerticalSegment[]
  routes: Route[]
  /** Of the whole drawing. */
  bounds: Box
}

export function drawArchitectureEdges(
  model: ArchitectureModel,
  layout: ArchitectureLayout,
  grid: GridPlacement,
  icons?: IconResolver,
): DrawnEdges {
  const routed = routeEdges(model, layout, grid)
  const labels = placeEdgeLabels(routed, layout)
  makeHeaderRoom(layout, routed, labels)
  const drawn: DrawnEdges = {
    edges: '',
    passing: { lines: '', routes: [] },
    labels: '',
    verticals: [],
    routes: [],
    bounds: { left: 0, top: 0, right: layout.width, bottom: layout.height },
  }
  for (const { id, edge, route, ports, isPassing } of routed) {
    const { lhsInto, rhsInto } = edge
    const [pa, pb] = ports
    const insetOf = ({ wire, gap }: ArchitecturePort, into: boolean) =>
      into && !wire ? markerLength(ARROW) + gap : 0
    const d = roundedRoutePath(route, insetOf(pa, lhsInto), insetOf(pb, rhsInto))
    const heads = (ink: string) => (lhsInto ? writeHead(pa, ink) : '') + (rhsInto ? writeHead(pb, ink) : '')
    const line = `<g class="kiva-edge" data-id="${decodeAndEscape(id)}"><path d="${d}"/>${heads('var(--_l)')}</g>`
    if (isPassing) {
      drawn.passing.lines += writeCasings(writeEdgeStroke(d, heads(CASING_INK))) + line
      drawn.passing.routes.push(route)
    } else drawn.edges += line
    noteRoute(route, drawn)
    drawn.routes.push(route)
  }
  const grounds = noGrounds()
  for (const { box } of layout.groups) addGround(grounds, [box.left, box.top, box.right, box.bottom], '')
  for (const { edge, label, x, y, w, h } of labels) {
    const box = { left: x - w / 2, top: y - h / 2, right: x + w / 2, bottom: y + h / 2 }
    extend(drawn.bounds, box)
    for (const side of [box.left, x, box.right])
      drawn.verticals.push({ x: side, top: box.top, bottom: box.bottom })
    drawn.labels += writeEdgeLabel(edge.id, label, x, y, '', icons, groundAt(x, y, grounds))
  }
  return drawn
}

function writeHead({ x, y, dx, dy, gap }: ArchitecturePort, ink: string): string {
  return writeMarker(ARROW, x + gap * dx, y + gap * dy, -dx, -dy, ink)
}

function extend(bounds: Box, { left, top, right, bottom }: Box): void {
  bounds.left = Math.min(bounds.left, left)
  bounds.top = Math.min(bounds.top, top)
  bounds.right = Math.max(bounds.right, right)
  bounds.bottom = Math.max(bounds.bottom, bottom)
}

function noteRoute(route: Route, { bounds, verticals }: DrawnEdges): void {
  for (let at = 0; at < route.length; at += 2) {
    const [x, y] = [route[at]!, route[at + 1]!]
    extend(bounds, { left: x - 4, top: y - 4, right: x + 4, bottom: y + 4 })
  }
  verticals.push(...verticalsOf(route))
}
