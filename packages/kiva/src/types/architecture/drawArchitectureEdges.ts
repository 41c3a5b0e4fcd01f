// Writes the edges and their labels, and notes what else has to know where they run.
import type { IconResolver } from '../../contract/options.ts'
import { decodeAndEscape } from '../../drawing/escape.ts'
import { markerLength, writeEdgeLabel, writeMarker } from '../../svg/edges.ts'
import type { LabelBlock } from '../../text/label.ts'
import type { ArchitectureLayout, Box } from './layoutArchitecture.ts'
import type { ArchitectureModel } from './model.ts'
import { type GridPlacement, SIDE_STEPS, sideIndex } from './placeArchitectureGrid.ts'
import {
  type ArchitecturePort,
  connectPorts,
  leaveBorders,
  mergeCollinearPoints,
  type Route,
  roundedRoutePath,
} from './routes.ts'

export const JUNCTION_RADIUS = 3
/** Between the ends of an edge that leaves and enters at one place. */
const APART = 8
const AROUND_LABEL = 4
const ARROW = 'arrow_point'
/** Along its leg, where a label may stand. */
const PLACES = [0.5, 0.3, 0.7, 0.15, 0.85]
/** Of labels against edges: beyond it, labels stay in the middle. */
const MOST_TESTS = 500_000

export interface VerticalSegment {
  x: number
  top: number
  bottom: number
}

export interface DrawnEdges {
  edges: string
  labels: string
  /** The titles of groups keep clear of these. */
  verticals: VerticalSegment[]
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
    labels: '',
    verticals: [],
    bounds: { left: 0, top: 0, right: layout.width, bottom: layout.height },
  }
  const indexOf = new Map([...model.nodes.keys()].map((id, index) => [id, index]))
  const groups = layout.groups.map(({ box }) => box)
  const routed: RoutedEdge[] = []
  model.edges.forEach((edge, index) => {
    const { lhsId, lhsDir, lhsGroup, lhsInto, rhsId, rhsDir, rhsGroup, rhsInto } = edge
    const [from, to] = [indexOf.get(lhsId)!, indexOf.get(rhsId)!]
    const portAt = (node: number, side: string, isGroup: boolean) =>
      edgePort(layout, grid, node, sideIndex(side), isGroup)
    const [pa, pb] = [portAt(from, lhsDir, lhsGroup), portAt(to, rhsDir, rhsGroup)]
    if (pa.x === pb.x && pa.y === pb.y && pa.dx === pb.dx) pullApart(pa, pb)

    const centreOf = (node: number) => {
      const { x, top } = layout.nodes[node]!
      return [x, top + layout.iconSize / 2]
    }
    const merged = mergeCollinearPoints([
      ...(pa.wire ? centreOf(from) : []),
      ...connectPorts(pa, pb),
      ...(pb.wire ? centreOf(to) : []),
    ])
    const route = leaveBorders(merged, groups)
    if (route.length < 4) return
    const insetOf = ({ wire, gap }: ArchitecturePort, into: boolean) =>
      into && !wire ? markerLength(ARROW) + gap : 0
    const d = roundedRoutePath(route, insetOf(pa, lhsInto), insetOf(pb, rhsInto))
    const heads = (lhsInto ? writeHead(pa) : '') + (rhsInto ? writeHead(pb) : '')
    const id = `${lhsId}-${rhsId}`
    drawn.edges += `<g class="kiva-edge" data-id="${decodeAndEscape(id)}"><path d="${d}"/>${heads}</g>`
    noteRoute(route, drawn)
    routed.push({ id, label: layout.edgeLabels[index]!, segments: segmentsOf(route), ports: [pa, pb] })
  })
  writeLabels(routed, drawn, icons)
  return drawn
}

export function edgePort(
  { nodes, groups, iconSize }: ArchitectureLayout,
  grid: GridPlacement,
  node: number,
  side: number,
  isGroup: boolean,
): ArchitecturePort {
  const { x, top, w, h, label, isJunction } = nodes[node]!
  const [dx, dy] = SIDE_STEPS[side]!
  const middle = top + iconSize / 2
  const group = isGroup ? groups[grid.nodeParent[node]!] : undefined
  if (group) {
    const { box } = group
    const [portX, portY] = [dx < 0 ? box.left : box.right, dy < 0 ? box.top : box.bottom]
    return { x: dx ? portX : x, y: dy ? portY : middle, dx, dy, box, gap: 0, wire: isJunction }
  }
  if (isJunction) {
    const box = { left: x, top: middle, right: x, bottom: middle }
    return { x, y: middle, dx, dy, box, gap: JUNCTION_RADIUS, wire: false }
  }
  const box = { left: x - w / 2, top, right: x + w / 2, bottom: top + h }
  const belowLabel = top + h + (label.height > 0 ? 2 : 0)
  const y = dy === 0 ? middle : dy < 0 ? top : belowLabel
  return { x: x + (dx * iconSize) / 2, y, dx, dy, box, gap: 0, wire: false }
}

function pullApart(pa: ArchitecturePort, pb: ArchitecturePort): void {
  const [x, y] = [APART * Math.abs(pa.dy), APART * Math.abs(pa.dx)]
  pa.x -= x
  pa.y -= y
  pb.x += x
  pb.y += y
}

function writeHead({ x, y, dx, dy, gap }: ArchitecturePort): string {
  return writeMarker(ARROW, x + gap * dx, y + gap * dy, -dx, -dy, 'var(--_l)')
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

interface RoutedEdge {
  id: string
  label: LabelBlock
  segments: readonly Segment[]
  ports: readonly ArchitecturePort[]
}

function writeLabels(routed: readonly RoutedEdge[], drawn: DrawnEdges, icons?: IconResolver): void {
  const labelled = routed.filter(({ label }) => label.width > 0)
  const isFew = labelled.length * routed.length <= MOST_TESTS
  for (const edge of labelled) {
    const { id, label } = edge
    const others = isFew ? routed.filter(other => other !== edge) : []
    const { x, y } = placeLabel(edge, others)
    extend(drawn.bounds, labelBox(label, x, y))
    drawn.labels += writeEdgeLabel(id, label, x, y, '', icons)
  }
}

/**
 * In the middle of the longest leg, a level one where the label fits. Where another edge runs through the middle, the
 * label would seem to be that edge's, so it moves along, or to a longer leg. Only where no place is clear it may have to
 * stand beside its line, off the boxes at both ends.
 */
function placeLabel(
  { label, segments, ports }: RoutedEdge,
  others: readonly RoutedEdge[],
): { x: number; y: number } {
  const longest = (candidates: readonly Segment[]) =>
    candidates.reduce<Segment | undefined>(
      (best, each) => (best && best.length >= each.length ? best : each),
      undefined,
    )
  const level = longest(segments.filter(({ isLevel }) => isLevel))
  const longestOfAll = longest(segments)!
  const leg = level && level.length >= label.width + 8 ? level : longestOfAll
  for (const each of leg === longestOfAll ? [leg] : [leg, longestOfAll])
    for (const share of PLACES) {
      const place = pointOn(each, share)
      const own = labelBox(label, place.x, place.y)
      const half = isUpright(each) ? label.height / 2 : label.width / 2 + 4
      const isClear =
        Math.min(share, 1 - share) * each.length >= half &&
        !ports.some(({ box }) => overlaps(own, box)) &&
        !others.some(other => other.segments.some(segment => overlaps(own, boxOf(segment))))
      if (isClear) return place
    }
  let { x, y } = pointOn(leg, 0.5)
  for (const { box } of ports) {
    if (!overlaps(labelBox(label, x, y), box)) continue
    if (isUpright(leg)) {
      const away = label.width / 2 + 4 + AROUND_LABEL
      x = x >= (box.left + box.right) / 2 ? box.right + away : box.left - away
    } else {
      const away = label.height / 2 + AROUND_LABEL
      y = y >= (box.top + box.bottom) / 2 ? box.bottom + away : box.top - away
    }
  }
  return { x, y }
}

const isUpright = ({ x, toX }: Segment) => Math.abs(toX - x) < 0.01

function pointOn({ x, y, toX, toY }: Segment, share: number): { x: number; y: number } {
  return { x: x + (toX - x) * share, y: y + (toY - y) * share }
}

function boxOf({ x, y, toX, toY }: Segment): Box {
  return { left: Math.min(x, toX), top: Math.min(y, toY), right: Math.max(x, toX), bottom: Math.max(y, toY) }
}

/** To touch isn't enough. */
function overlaps(a: Box, b: Box): boolean {
  return a.left < b.right && a.right > b.left && a.top < b.bottom && a.bottom > b.top
}
