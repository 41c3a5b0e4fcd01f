// Routes all edges: each as if it were alone, or around the services, groups and edges in its way.

import { MANY_BOXES } from '../../layout/wayFinder.ts'
import type { Area, Door } from '../../layout/ways.ts'
import { leadAround } from '../../scene/leadAround.ts'
import type { LabelBlock } from '../../text/label.ts'
import type { ArchitectureLayout, Box, PlacedGroup, PlacedNode } from './layoutArchitecture.ts'
import { LABEL_GAP } from './layoutArchitecture.ts'
import type { ArchitectureEdge, ArchitectureModel } from './model.ts'
import { type GridPlacement, SIDE_STEPS, sideIndex } from './placeArchitectureGrid.ts'
import {
  type ArchitecturePort,
  connectPorts,
  leaveBorders,
  mergeCollinearPoints,
  type Route,
} from './routes.ts'

export const JUNCTION_RADIUS = 3
/** Between the ends of an edge that leaves and enters at one place. */
const APART = 8
/** Beside the middle of a side, where another edge took that. */
const BESIDE = 12

export interface RoutedEdge {
  id: string
  edge: ArchitectureEdge
  label: LabelBlock
  route: Route
  isPassing: boolean
  ports: readonly [ArchitecturePort, ArchitecturePort]
}

export function routeEdges(
  model: ArchitectureModel,
  layout: ArchitectureLayout,
  grid: GridPlacement,
): RoutedEdge[] {
  const { nodes, groups, iconSize, edgeLabels } = layout
  const indexOf = new Map([...model.nodes.keys()].map((id, index) => [id, index]))
  const borders = groups.map(({ box }) => box)
  const centreOf = (node: number) => {
    const { x, top } = nodes[node]!
    return [x, top + iconSize / 2]
  }
  const ends = model.edges.map(edge => {
    const { lhsId, lhsDir, lhsGroup, rhsId, rhsDir, rhsGroup } = edge
    const [from, to] = [indexOf.get(lhsId)!, indexOf.get(rhsId)!]
    const pa = edgePort(layout, grid, from, sideIndex(lhsDir), lhsGroup)
    const pb = edgePort(layout, grid, to, sideIndex(rhsDir), rhsGroup)
    return { edge, from, to, pa, pb }
  })
  partPorts(ends, nodes.length >= MANY_BOXES)
  const planned = ends.map(({ edge, from, to, pa, pb }) => {
    if (pa.x === pb.x && pa.y === pb.y && pa.dx === pb.dx) pullApart(pa, pb)
    const merged = mergeCollinearPoints([
      ...(pa.wire ? centreOf(from) : []),
      ...connectPorts(pa, pb),
      ...(pb.wire ? centreOf(to) : []),
    ])
    return { edge, from, to, pa, pb, route: leaveBorders(merged, borders) }
  })
  const led = leadAround(
    planned.map(({ from, to, pa, pb, route }) => {
      return { from, to, route, doors: () => [doorsOf(pa), doorsOf(pb)] as const }
    }),
    nodes.flatMap((node, id) => standingsOf(node, iconSize).map(area => ({ id, area }))),
    borders.map((box, index) => ({ id: nodes.length + index, area: areaOf(box) })),
    groups.map(headerArea),
  )
  return planned.flatMap(({ edge, from, to, pa, pb }, index) => {
    const { route: way, isLed, isPassing } = led[index]!
    const route = isLed ? [...(pa.wire ? centreOf(from) : []), ...way, ...(pb.wire ? centreOf(to) : [])] : way
    if (route.length < 4) return []
    const ports = isLed
      ? ([movedTo(pa, way, 0), movedTo(pb, way, way.length - 2)] as const)
      : ([pa, pb] as const)
    return [{ id: `${edge.lhsId}-${edge.rhsId}`, edge, label: edgeLabels[index]!, route, isPassing, ports }]
  })
}

const areaOf = ({ left, top, right, bottom }: Box): Area => [left, top, right, bottom]
const movedTo = (port: ArchitecturePort, route: Route, at: number) => ({
  ...port,
  x: route[at]!,
  y: route[at + 1]!,
})

/** An icon, and the name below it, which may be wider. */
function standingsOf({ x, top, w, h, isJunction, label }: PlacedNode, iconSize: number): Area[] {
  const half = iconSize / 2
  if (isJunction) return [[x - 1, top + half - 1, x + 1, top + half + 1]]
  const icon: Area = [x - half, top, x + half, top + iconSize]
  return label.height > 0 ? [icon, [x - w / 2, top + iconSize + LABEL_GAP, x + w / 2, top + h]] : [icon]
}

/** Where a group's title stands as long as no edge moves it. */
export function headerArea({ box: { left, top }, headerWidth, headerHeight }: PlacedGroup): Area {
  return [left + 10, top + 6, left + 10 + headerWidth, top + 6 + headerHeight]
}

function doorsOf({ x, y, dx, dy, gap, parted }: ArchitecturePort): Door[] {
  const shifts = gap > 0 ? [0] : parted ? [0, parted] : [0, BESIDE, -BESIDE]
  return shifts.map(shift => {
    return { x: x + shift * Math.abs(dy), y: y + shift * Math.abs(dx), dx, dy, cost: Math.abs(shift) }
  })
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

interface PortEnd {
  port: ArchitecturePort
  /** Where its edge leads to. */
  other: ArchitecturePort
  hasArrow: boolean
}

/** An edge without an arrow would seem to have one where it shares the port of another. */
function partPorts(
  edges: readonly { edge: ArchitectureEdge; pa: ArchitecturePort; pb: ArchitecturePort }[],
  isMany: boolean,
): void {
  const shared: PortEnd[][] = []
  /** To write numbers as a key takes longer than all the rest. */
  const sharedAt = new Map<number, PortEnd[][]>()
  const add = (end: PortEnd) => {
    const { x, y, dx, dy, gap } = end.port
    if (gap > 0) return
    const near = sharedAt.get(x) ?? []
    const known = near.find(ends => {
      const { port } = ends[0]!
      return port.y === y && port.dx === dx && port.dy === dy
    })
    if (known) {
      known.push(end)
      return
    }
    shared.push([end])
    sharedAt.set(x, [...near, shared.at(-1)!])
  }
  for (const { edge, pa, pb } of edges) {
    add({ port: pa, other: pb, hasArrow: edge.lhsInto })
    add({ port: pb, other: pa, hasArrow: edge.rhsInto })
  }
  for (const ends of shared) {
    const groups = [false, true].map(hasArrow => ends.filter(end => end.hasArrow === hasArrow))
    if (groups.some(group => group.length === 0)) continue
    // Straight edges stay so.
    const moved = groups.find(group => !group.some(isStraight)) ?? groups[0]!
    const others = moved === groups[0] ? groups[1]! : groups[0]!
    const way = meanTurn(moved) < meanTurn(others) ? -1 : 1
    for (const { port } of others) port.parted = -way * BESIDE
    for (const { port } of moved) {
      port.parted = way * BESIDE
      // Around many services, ends are spread once all ways are known.
      if (isMany) continue
      port.x += way * BESIDE * Math.abs(port.dy)
      port.y += way * BESIDE * Math.abs(port.dx)
    }
  }
}

const isStraight = ({ port, other }: PortEnd) => (port.dx === 0 ? port.x === other.x : port.y === other.y)

const meanTurn = (ends: readonly PortEnd[]) =>
  ends.reduce((sum, { port, other }) => sum + (port.dx === 0 ? other.x - port.x : other.y - port.y), 0) /
  ends.length

function pullApart(pa: ArchitecturePort, pb: ArchitecturePort): void {
  const [x, y] = [APART * Math.abs(pa.dy), APART * Math.abs(pa.dx)]
  pa.x -= x
  pa.y -= y
  pb.x += x
  pb.y += y
}
