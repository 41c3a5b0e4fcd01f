// Routes all edges: directly if nothing is in the way, otherwise around services, groups and other edges.
import { MIN_BOXES_FOR_SHARED_CORRIDORS } from '../../layout/findRoutes.ts'
import type { BoxPort, Rect } from '../../layout/routes.ts'
import { routeAround } from '../../scene/routeAround.ts'
import type { LabelBlock } from '../../text/measuredLabel.ts'
import type {
  ArchitectureBounds,
  ArchitectureLayout,
  PlacedArchitectureGroup,
  PlacedArchitectureNode,
} from './layoutArchitecture.ts'
import { ICON_TO_LABEL_GAP } from './layoutArchitecture.ts'
import type { ArchitectureEdge, ArchitectureModel } from './model.ts'
import { type GridPlacement, SIDE_DIRECTION_VECTORS, sideIndex } from './placeArchitectureGrid.ts'
import {
  type ArchitecturePort,
  connectPorts,
  type FlatXyRoute,
  mergeCollinearPoints,
  moveRouteOffGroupBorders,
} from './routeBetweenPorts.ts'

export const JUNCTION_RADIUS = 3
/** How far each end of an edge is moved if both ends are at the same point. */
const SHARED_POINT_OFFSET = 8
/** Distance from the middle of a side to an edge, if another edge already ends in the middle. */
const PORT_OFFSET = 12

const NO_MARKERS = [0, 0] as const

export interface RoutedArchitectureEdge {
  id: string
  edge: ArchitectureEdge
  label: LabelBlock
  route: FlatXyRoute
  crossesServices: boolean
  ports: readonly [ArchitecturePort, ArchitecturePort]
}

export function routeEdges(
  model: ArchitectureModel,
  layout: ArchitectureLayout,
  grid: GridPlacement,
): RoutedArchitectureEdge[] {
  const { nodes, groups, iconSize, edgeLabels } = layout
  const indexOf = new Map([...model.nodes.keys()].map((id, index) => [id, index]))
  const borders = groups.map(({ box }) => box)
  const centerOf = (node: number) => {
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
  const hasManyNodes = nodes.length >= MIN_BOXES_FOR_SHARED_CORRIDORS
  separateArrows(ends, hasManyNodes)
  const planned = ends.map(({ edge, from, to, pa, pb }) => {
    if (pa.x === pb.x && pa.y === pb.y && pa.dx === pb.dx) moveApart(pa, pb)
    const merged = mergeCollinearPoints([
      ...(pa.wire ? centerOf(from) : []),
      ...connectPorts(pa, pb),
      ...(pb.wire ? centerOf(to) : []),
    ])
    return { edge, from, to, pa, pb, route: moveRouteOffGroupBorders(merged, borders) }
  })
  const routingResults = routeAround(
    planned.map(({ edge, from, to, pa, pb, route }) => {
      // In smaller diagrams, `separateArrows` has already separated the ends at services. Lines may meet at a junction.
      const markers = hasManyNodes ? ([Number(edge.lhsInto), Number(edge.rhsInto)] as const) : NO_MARKERS
      return { from, to, markers, route, ports: () => [boxPortsOf(pa), boxPortsOf(pb)] as const }
    }),
    nodes.flatMap((node, id) => nodeRects(node, iconSize).map(area => ({ id, area }))),
    borders.map((box, index) => ({ id: nodes.length + index, area: toRect(box) })),
    groups.map(groupHeaderRect),
  )
  return planned.flatMap(({ edge, from, to, pa, pb }, index) => {
    const { route: foundRoute, isRerouted, crossesBoxes } = routingResults[index]!
    const route = isRerouted
      ? [...(pa.wire ? centerOf(from) : []), ...foundRoute, ...(pb.wire ? centerOf(to) : [])]
      : foundRoute
    if (route.length < 4) return []
    const ports = isRerouted
      ? ([movePort(pa, foundRoute, 0), movePort(pb, foundRoute, foundRoute.length - 2)] as const)
      : ([pa, pb] as const)
    return [
      {
        id: `${edge.lhsId}-${edge.rhsId}`,
        edge,
        label: edgeLabels[index]!,
        route,
        crossesServices: crossesBoxes,
        ports,
      },
    ]
  })
}

const toRect = ({ left, top, right, bottom }: ArchitectureBounds): Rect => [left, top, right, bottom]
const movePort = (port: ArchitecturePort, route: FlatXyRoute, at: number) => ({
  ...port,
  x: route[at]!,
  y: route[at + 1]!,
})

/** Returns the areas of the icon and of the name below it, which may be wider than the icon. */
function nodeRects({ x, top, w, h, isJunction, label }: PlacedArchitectureNode, iconSize: number): Rect[] {
  const half = iconSize / 2
  if (isJunction) return [[x - 1, top + half - 1, x + 1, top + half + 1]]
  const icon: Rect = [x - half, top, x + half, top + iconSize]
  return label.height > 0
    ? [icon, [x - w / 2, top + iconSize + ICON_TO_LABEL_GAP, x + w / 2, top + h]]
    : [icon]
}

/** Returns the area of a group's header at its default position, where it stays if no edge crosses it. */
export function groupHeaderRect({
  box: { left, top },
  headerWidth,
  headerHeight,
}: PlacedArchitectureGroup): Rect {
  return [left + 10, top + 6, left + 10 + headerWidth, top + 6 + headerHeight]
}

function boxPortsOf({ x, y, dx, dy, gap, allowedShift }: ArchitecturePort): BoxPort[] {
  const shifts = gap > 0 ? [0] : allowedShift ? [0, allowedShift] : [0, PORT_OFFSET, -PORT_OFFSET]
  return shifts.map(shift => {
    return { x: x + shift * Math.abs(dy), y: y + shift * Math.abs(dx), dx, dy, cost: Math.abs(shift) }
  })
}

/** Returns the point where an edge ends: on this side of the node, or of the group around it if `isGroup` is set. */
export function edgePort(
  { nodes, groups, iconSize }: ArchitectureLayout,
  grid: GridPlacement,
  node: number,
  side: number,
  isGroup: boolean,
): ArchitecturePort {
  const { x, top, w, h, label, isJunction } = nodes[node]!
  const [dx, dy] = SIDE_DIRECTION_VECTORS[side]!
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

interface EdgeEnd {
  port: ArchitecturePort
  /** Port at the other end of the edge. */
  other: ArchitecturePort
  hasArrow: boolean
}

/**
 * If edges with and without an arrowhead end at the same port, moves their ends apart. Otherwise, all of them would
 * seem to have an arrowhead.
 */
function separateArrows(
  edges: readonly { edge: ArchitectureEdge; pa: ArchitecturePort; pb: ArchitecturePort }[],
  hasManyNodes: boolean,
): void {
  const endsByPort: EdgeEnd[][] = []
  /**
   * The ends of edges by the x coordinate of their port, with one list for each port. String keys from all coordinates
   * would be much slower.
   */
  const endsByX = new Map<number, EdgeEnd[][]>()
  const add = (end: EdgeEnd) => {
    const { x, y, dx, dy, gap } = end.port
    if (gap > 0) return
    const near = endsByX.get(x) ?? []
    const endsHere = near.find(ends => {
      const { port } = ends[0]!
      return port.y === y && port.dx === dx && port.dy === dy
    })
    if (endsHere) {
      endsHere.push(end)
      return
    }
    endsByPort.push([end])
    endsByX.set(x, [...near, endsByPort.at(-1)!])
  }
  for (const { edge, pa, pb } of edges) {
    add({ port: pa, other: pb, hasArrow: edge.lhsInto })
    add({ port: pb, other: pa, hasArrow: edge.rhsInto })
  }
  for (const ends of endsByPort) {
    const endsByArrow = [false, true].map(hasArrow => ends.filter(end => end.hasArrow === hasArrow))
    if (endsByArrow.some(group => group.length === 0)) continue
    // Move the ends without straight edges if possible, so that straight edges stay straight.
    const moved = endsByArrow.find(group => !group.some(isStraight)) ?? endsByArrow[0]!
    const others = moved === endsByArrow[0] ? endsByArrow[1]! : endsByArrow[0]!
    const direction = meanOffsetToOtherEnd(moved) < meanOffsetToOtherEnd(others) ? -1 : 1
    for (const { port } of others) port.allowedShift = -direction * PORT_OFFSET
    for (const { port } of moved) {
      port.allowedShift = direction * PORT_OFFSET
      // In diagrams with many services, the ends are only moved apart once all routes are known.
      if (hasManyNodes) continue
      port.x += direction * PORT_OFFSET * Math.abs(port.dy)
      port.y += direction * PORT_OFFSET * Math.abs(port.dx)
    }
  }
}

const isStraight = ({ port, other }: EdgeEnd) => (port.dx === 0 ? port.x === other.x : port.y === other.y)

const meanOffsetToOtherEnd = (ends: readonly EdgeEnd[]) =>
  ends.reduce((sum, { port, other }) => sum + (port.dx === 0 ? other.x - port.x : other.y - port.y), 0) /
  ends.length

function moveApart(pa: ArchitecturePort, pb: ArchitecturePort): void {
  const [x, y] = [SHARED_POINT_OFFSET * Math.abs(pa.dy), SHARED_POINT_OFFSET * Math.abs(pa.dx)]
  pa.x -= x
  pa.y -= y
  pb.x += x
  pb.y += y
}
