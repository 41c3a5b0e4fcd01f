// Writes the edges and their labels, and notes what else has to know where they run.
import type { IconResolver } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import type { Area } from '../../layout/ways.ts'
import { LabelPlaces } from '../../scene/labelPlaces.ts'
import { markerLength, writeEdgeLabel, writeMarker } from '../../svg/edges.ts'
import { CASING_INK, writeCasings, writeEdgeStroke } from '../../svg/regions.ts'
import type { LabelBlock } from '../../text/label.ts'
import type { ArchitectureLayout, Box } from './layoutArchitecture.ts'
import type { ArchitectureModel } from './model.ts'
import type { GridPlacement } from './placeArchitectureGrid.ts'
import { headerArea, type RoutedEdge, routeEdges } from './routeEdges.ts'
import { type ArchitecturePort, type Route, roundedRoutePath } from './routes.ts'

const ARROW = 'arrow_point'
/** Of labels against edges: beyond it, labels stay in the middle. */
const MOST_TESTS = 500_000

export interface VerticalSegment {
  x: number
  top: number
  bottom: number
}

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
  const drawn: DrawnEdges = {
    edges: '',
    passing: { lines: '', routes: [] },
    labels: '',
    verticals: [],
    routes: [],
    bounds: { left: 0, top: 0, right: layout.width, bottom: layout.height },
  }
  const routed = routeEdges(model, layout, grid)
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
  writeLabels(routed, layout, drawn, icons)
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

interface Segment {
  x: number
  y: number
  toX: number
  toY: number
  isLevel: boolean
  length: number
}

function segmentsOf(route: Route): Segment[] {
  const segments: Segment[] = []
  for (let at = 0; at + 3 < route.length; at += 2) {
    const [x, y, toX, toY] = [route[at]!, route[at + 1]!, route[at + 2]!, route[at + 3]!]
    const isLevel = Math.abs(toY - y) < 0.01
    segments.push({ x, y, toX, toY, isLevel, length: Math.abs(toX - x) + Math.abs(toY - y) })
  }
  return segments
}

function noteRoute(route: Route, { bounds, verticals }: DrawnEdges): void {
  for (let at = 0; at < route.length; at += 2) {
    const [x, y] = [route[at]!, route[at + 1]!]
    extend(bounds, { left: x - 4, top: y - 4, right: x + 4, bottom: y + 4 })
  }
  for (const { x, y, toY, isLevel } of segmentsOf(route))
    if (!isLevel) verticals.push({ x, top: Math.min(y, toY), bottom: Math.max(y, toY) })
}

function labelBox({ width, height }: LabelBlock, x: number, y: number): Box {
  const [halfWidth, halfHeight] = [width / 2 + 4, height / 2]
  return { left: x - halfWidth, top: y - halfHeight, right: x + halfWidth, bottom: y + halfHeight }
}

/** On their lines, off all names and each other. */
function writeLabels(
  routed: readonly RoutedEdge[],
  layout: ArchitectureLayout,
  drawn: DrawnEdges,
  icons?: IconResolver,
): void {
  if (routed.every(({ label }) => label.width === 0)) return
  const isFew = routed.length * (routed.length + layout.nodes.length) <= MOST_TESTS
  const lines = routed.map(({ route }) => route)
  const places = new LabelPlaces(isFew ? namesIn(layout) : [], isFew ? lines : [])
  const placeFor = ({ width, height }: LabelBlock, route: Route) => places.find(route, width + 8, height)
  for (const { id, edge, label: wide, route } of routed) {
    if (wide.width === 0) continue
    let [label, place] = [wide, placeFor(wide, route)]
    if (!place) {
      const narrow = layout.narrowLabel(edge.title)
      place = placeFor(narrow, route)
      if (place) label = narrow
    }
    const { x, y } = place ?? middleOf(route)
    if (isFew) places.take(x, y, label.width + 8, label.height)
    const box = labelBox(label, x, y)
    extend(drawn.bounds, box)
    for (const side of [box.left, x, box.right])
      drawn.verticals.push({ x: side, top: box.top, bottom: box.bottom })
    drawn.labels += writeEdgeLabel(id, label, x, y, '', icons)
  }
}

/** Services with their names, and the titles of groups where they stand if no edge moves them. */
function namesIn({ nodes, groups, iconSize }: ArchitectureLayout): Area[] {
  return [
    ...nodes.map(
      ({ x, top, w, h, isJunction }): Area =>
        isJunction ? [x, top + iconSize / 2, x, top + iconSize / 2] : [x - w / 2, top, x + w / 2, top + h],
    ),
    ...groups.map(headerArea),
  ]
}

/** Of the longest leg. */
function middleOf(route: Route): { x: number; y: number } {
  const { x, y, toX, toY } = segmentsOf(route).reduce((best, each) =>
    each.length > best.length ? each : best,
  )
  return { x: (x + toX) / 2, y: (y + toY) / 2 }
}
