// Reroutes hidden edges after all nodes have been placed. An edge behind a node, or on top of another edge, would seem
// to connect the wrong nodes.

import type { LayoutLink } from '../../layout/cluster/clusterLayoutTypes.ts'
import { countRouteCrossings } from '../../layout/cluster/countRouteCrossings.ts'
import { indexPointsByRow, nodeSideOfPoint } from '../../layout/cluster/layoutGeometry.ts'
import { createRoundCornerRoute } from '../../layout/createRoundCornerRoute.ts'
import { findRoutes, MIN_DISTANT_BOXES_FOR_SHARED_CORRIDORS } from '../../layout/findRoutes.ts'
import { type LayoutOptions, routeStyle } from '../../layout/layered/layeredLayoutTypes.ts'
import {
  type BoxPort,
  createBoxPorts,
  createWallsAround,
  memoizePerBox,
  PARALLEL_LINE_SPACING,
  type Rect,
} from '../../layout/routes.ts'
import { createSpatialBoxIndex, type SpatialBoxIndex } from '../../layout/spatialBoxIndex.ts'
import { rectAroundCenter } from '../../scene/diagramBackgrounds.ts'
import { LabelObstacles } from '../../scene/labelObstacles.ts'
import { middleOfLongestSegment, placeLabels } from '../../scene/placeLabels.ts'
import { placeClusterTitleX } from '../../svg/edgeAndTitleContrast.ts'
import { createMarkerInsets, markerLength } from '../../svg/edgeMarkersAndLabels.ts'
import { edgePathPoints } from '../../svg/edgePath.ts'
import { polylineCrossesBox } from '../../svg/polyline.ts'
import { addBorderCrossingPoints } from './nestedGroups.ts'
import { type DrawnLine, OverlappingEdgeDetector } from './overlappingEdgeDetector.ts'
import type { SwimlaneGraph } from './swimlaneGraph.ts'

const MAX_ROUNDS = 3
/** Limits searches through the outer groups. They would never end if two groups contain each other. */
const MAX_PARENTS = 10_000
const ARROW_MARKER = 'arrow_point'
const ARROWHEAD_BREADTH = 7
/** Minimum distance between a new route and the border of a lane next to it. */
const MIN_BORDER_DISTANCE = 4
/** Space below the title of a group. */
const TITLE_GAP = 8
/** How far the title of a group may extend into the padding on each side. */
const TITLE_OVERHANG = 6

interface RoutedEdge extends DrawnLine {
  link: LayoutLink
  /** The route from which `points` was calculated. If empty, `points` has to be calculated again. */
  drawnRoute: readonly number[]
  /** Length of the straight part at the start of the edge. */
  startInset: number
  /** The new route, if the edge was rerouted. It may still move to make room for other edges. */
  newRoute: readonly number[] | undefined
}

export function rerouteHiddenEdges(
  graph: SwimlaneGraph,
  width: number,
  height: number,
  options: LayoutOptions,
): void {
  const hasManyItems = graph.items.length >= MIN_DISTANT_BOXES_FOR_SHARED_CORRIDORS
  const { nodes, links } = graph
  const reroute = (avoidsCurves: boolean) => {
    const rerouter = new EdgeRerouter(graph, boundsForLines(graph, width, height), hasManyItems)
    rerouter.avoidsCurves = avoidsCurves
    if (options.tracks) rerouter.curve = 'step'
    else if (options.straight) rerouter.curve = 'linear'
    // A new route may run next to a diagonal edge, which then has to be rerouted in the next round.
    let rounds = 0
    while (rounds < MAX_ROUNDS && rerouter.rerouteHidden()) rounds++
    return { rerouter, rounds }
  }
  const originalRoutes = links.map(({ route }) => route)
  const first = reroute(false)
  let { rerouter } = first
  if (first.rounds > 1 && !hasManyItems) {
    // Edges that were fine may have made way for new routes, which tangles both. Try to leave them where they were.
    const countCrossings = () => countRouteCrossings(nodes, links, routeStyle(options))
    const crossings = countCrossings()
    const firstRoutes = links.map(({ route }) => route)
    restoreRoutes(links, originalRoutes)
    const { rerouter: secondRerouter } = reroute(true)
    if (secondRerouter.countNewRoutes() < rerouter.countNewRoutes() && countCrossings() <= crossings)
      rerouter = secondRerouter
    else restoreRoutes(links, firstRoutes)
  }
  if (!hasManyItems) rerouter.moveOffLaneBorders()
  rerouter.placeLabels()
}

/**
 * Reroutes all edges at once, with enough space for each. Used if there are too many edges to compare each one with all
 * others.
 */
export function rerouteAllEdges(graph: SwimlaneGraph, width: number, height: number): void {
  const rerouter = new EdgeRerouter(graph, boundsForLines(graph, width, height), true)
  rerouter.rerouteAll()
  rerouter.placeLabels()
}

class EdgeRerouter {
  /** The curve that connects the points of a route, such as "step" or "linear". */
  curve: string | undefined
  /** Whether new routes avoid the diagonal parts of other edges. This may lead to detours. */
  avoidsCurves = false
  private readonly graph: SwimlaneGraph
  private readonly bounds: Rect
  private readonly shouldSpread: boolean
  private readonly boxes: readonly { id: number; area: Rect }[]
  private readonly boxIndex: SpatialBoxIndex<{ id: number; area: Rect }>
  private readonly edges: readonly RoutedEdge[]
  private readonly portsOf: (id: number) => readonly BoxPort[]

  constructor(graph: SwimlaneGraph, bounds: Rect, shouldSpread: boolean) {
    const { nodes, links, nodesWithLoops, isHorizontal } = graph
    this.graph = graph
    this.bounds = bounds
    this.shouldSpread = shouldSpread
    this.boxes = nodes.flatMap((node, id) => (node.isGroup ? [] : [{ id, area: rectAroundCenter(node) }]))
    this.boxIndex = createSpatialBoxIndex(
      nodes.flatMap((node, id) => (this.isLane(id) ? [] : [{ id, area: rectAroundCenter(node) }])),
    )
    this.edges = links.flatMap((link): RoutedEdge[] => {
      const { src: from, dst: to, route } = link
      if (route.length < 6) return []
      return [
        { link, from, to, drawnRoute: [], startInset: 0, points: [], hasChanged: true, newRoute: undefined },
      ]
    })
    this.portsOf = memoizePerBox((id: number) => {
      if (this.isLane(id)) {
        // Lanes touch each other, so edges can't end at their borders. They start and end at the titles instead.
        const { padTop, ...lane } = nodes[id]!
        const [left, top, right, bottom] = rectAroundCenter(lane)
        const title: Rect = isHorizontal
          ? [left, top, left + padTop, bottom]
          : [left, top, right, top + padTop]
        return createBoxPorts(title, shouldSpread).filter(({ dx, dy }) => (isHorizontal ? dx : dy) > 0)
      }
      const ports = createBoxPorts(rectAroundCenter(nodes[id]!), shouldSpread)
      return nodesWithLoops.has(id) ? ports.filter(({ dx, dy }) => (isHorizontal ? dy : dx) <= 0) : ports
    })
  }

  rerouteAll(): void {
    const unchanged = this.edges.filter(edge => this.connectsGroupToMember(edge))
    const edgesToReroute = this.edges.filter(edge => !this.connectsGroupToMember(edge))
    this.updateLines(unchanged)
    this.findNewRoutes(edgesToReroute, unchanged)
    // Edges that are blocked by boxes on all sides keep their old lines. Labels have to avoid these lines, too.
    this.updateLines(edgesToReroute.filter(({ newRoute }) => !newRoute))
  }

  private isLane(id: number): boolean {
    const { isGroup, parent } = this.graph.nodes[id]!
    return isGroup && parent < 0
  }

  /** Whether the edge connects a group inside a lane with one of its own members. */
  private connectsGroupToMember({ from, to }: RoutedEdge): boolean {
    return this.groupContains(from, to) || this.groupContains(to, from)
  }

  private groupContains(group: number, id: number): boolean {
    const { nodes } = this.graph
    let at = nodes[id]!.parent
    for (let steps = 0; at !== group && at >= 0 && steps < MAX_PARENTS; steps++) at = nodes[at]!.parent
    return at === group && !this.isLane(group)
  }

  /** Reroutes all hidden edges. Returns whether there were any. */
  rerouteHidden(): boolean {
    const { edges } = this
    this.updateLines(edges)
    const [unchanged, edgesToRoute]: [RoutedEdge[], RoutedEdge[]] = [[], []]
    const overlapDetector = new OverlappingEdgeDetector(this.bounds, edges)
    const arrowheads = createSpatialBoxIndex(
      edges
        .filter(({ link }) => link.markers?.[1] !== 0)
        .map(edge => ({ to: edge.to, area: arrowheadArea(edge) })),
    )
    const crossesArrowhead = ({ from, to, points }: RoutedEdge) =>
      arrowheads
        .boxesTouching(...boundsOf(points))
        .some(other => other.to !== from && other.to !== to && polylineCrossesBox(points, ...other.area))
    let hasHidden = false
    // Edges with bends come first. They have already been routed around obstacles, so the others should avoid them.
    for (const edge of edges.filter(hasBends).concat(edges.filter(each => !hasBends(each)))) {
      // An edge to a lane has to end at the title of the lane, so it always needs a new route.
      const connectsLane = !edge.newRoute && (this.isLane(edge.from) || this.isLane(edge.to))
      const isHidden =
        connectsLane ||
        (edge.hasChanged && this.isBehindNode(edge)) ||
        crossesArrowhead(edge) ||
        overlapDetector.overlapsAddedLine(edge)
      const needsRoute = isHidden && !this.connectsGroupToMember(edge)
      if (needsRoute) {
        edge.newRoute = undefined
        edge.drawnRoute = []
      } else overlapDetector.add(edge)
      hasHidden ||= needsRoute
      ;(needsRoute || edge.newRoute ? edgesToRoute : unchanged).push(edge)
    }
    if (hasHidden) this.findNewRoutes(edgesToRoute, unchanged)
    return hasHidden
  }

  countNewRoutes(): number {
    return this.edges.filter(({ newRoute }) => newRoute).length
  }

  private findNewRoutes(edges: readonly RoutedEdge[], unchanged: readonly RoutedEdge[]): void {
    const { portsOf } = this
    const { nodes } = this.graph
    const endsOf = ({ from, to, link }: RoutedEdge) => ({ from, to, markers: link.markers })
    const routes = findRoutes(
      edges.map(edge => ({
        ends: endsOf(edge),
        ports: [portsOf(edge.from), portsOf(edge.to)],
        known: edge.newRoute,
      })),
      {
        boxes: createSpatialBoxIndex([
          ...this.boxes,
          ...createWallsAround(this.bounds).map(area => ({ area })),
        ]),
        groups: createSpatialBoxIndex(
          nodes.flatMap(node => (node.isGroup && node.parent >= 0 ? [{ area: rectAroundCenter(node) }] : [])),
        ),
        titles: unchanged.flatMap(({ points, link: { labelX: x, labelY: y, labelW: w, labelH: h } }) => [
          ...(w > 0 ? [rectAroundCenter({ x, y, w, h })] : []),
          ...(this.avoidsCurves ? diagonalAreas(points) : []),
        ]),
        lines: unchanged.map(edge => ({ points: edge.points, ends: endsOf(edge) })),
      },
      this.shouldSpread,
    )
    edges.forEach((edge, index) => {
      const foundRoute = routes[index]?.points
      if (!foundRoute || (edge.newRoute && hasSameNumbers(edge.newRoute, foundRoute))) return
      edge.newRoute = foundRoute
      edge.link.route = createRoundCornerRoute(foundRoute)
    })
  }

  /**
   * Moves new routes that run exactly on the border between two lanes, where they can't be seen. In narrow drawings, the
   * border is in the middle of the gap between two nodes. Routes with another edge next to them stay.
   */
  moveOffLaneBorders(): void {
    const { nodes, lanes, isHorizontal } = this.graph
    const across = isHorizontal ? 1 : 0
    const borders = lanes.map(lane => rectAroundCenter(nodes[lane]!)[across])
    for (const edge of this.edges) {
      const { newRoute: route, link } = edge
      if (!route) continue
      const moved = route.slice()
      for (let at = 2; at + 4 < route.length; at += 2) {
        const position = route[at + across]!
        const border = borders.find(each => Math.abs(each - position) < MIN_BORDER_DISTANCE)
        if (border === undefined || position !== route[at + 2 + across]) continue
        // Move away from the end of the route, because the arrowhead there needs the space.
        const newPosition = border + Math.sign(border - route.at(across - 2)!) * MIN_BORDER_DISTANCE
        const stretch = route.slice(at, at + 4)
        stretch[across] = stretch[across + 2] = newPosition
        const hasNeighbor = this.edges.some(
          other =>
            other !== edge &&
            (runsNextTo(other.newRoute ?? other.points, stretch, across) ||
              polylineCrossesBox(stretch, ...arrowheadArea(other))),
        )
        if (!hasNeighbor) moved[at + across] = moved[at + 2 + across] = newPosition
      }
      if (hasSameNumbers(route, moved)) continue
      edge.newRoute = moved
      link.route = createRoundCornerRoute(moved)
    }
  }

  /** Updates the points of edges whose routes have changed. Assumes that each edge has one arrowhead, as most do. */
  private updateLines(edges: readonly RoutedEdge[]): void {
    if (edges.length === 0) return
    const { nodes } = this.graph
    const insets = createMarkerInsets()
    for (const { to, link } of this.edges)
      insets.add(to, nodeSideOfPoint(link.route, link.route.length - 3, nodes[to]!), ARROW_MARKER)
    for (const edge of edges) {
      const { route } = edge.link
      const startInset = insets.of(edge.from, nodeSideOfPoint(route, 0, nodes[edge.from]!))
      edge.hasChanged = route !== edge.drawnRoute || startInset !== edge.startInset
      if (!edge.hasChanged) continue
      edge.drawnRoute = route
      edge.startInset = startInset
      edge.points = edgePathPoints(route, 0, markerLength(ARROW_MARKER), startInset, this.curve)
    }
  }

  private isBehindNode({ from, to, points }: RoutedEdge): boolean {
    return this.boxIndex
      .boxesTouching(...boundsOf(points))
      .some(
        ({ id, area: box }) =>
          ![from, to].some(end => end === id || this.groupContains(id, end)) &&
          polylineCrossesBox(points, ...box),
      )
  }

  placeLabels(): void {
    const lines = this.edges.map(({ newRoute, points }) => newRoute ?? points)
    const labels = this.edges.flatMap(({ link, newRoute }, index) => {
      const { labelX: x, labelY: y, labelW: w, labelH: h } = link
      const line = lines[index]!
      if (w <= 0) return []
      const needsNewPosition = newRoute || coversEndOfLine(line, rectAroundCenter({ x, y, w, h }))
      return [{ link, w, h, line, ...(needsNewPosition ? middleOfLongestSegment(line) : { x, y }) }]
    })
    if (labels.length === 0) return
    const areas = [
      ...this.boxes.map(({ area }) => area),
      ...groupTitleRects(this.graph),
      ...createWallsAround(this.bounds),
    ]
    placeLabels(labels, new LabelObstacles(areas, lines))
    for (const { link, x, y } of labels) {
      link.labelX = x
      link.labelY = y
    }
  }
}

/**
 * Returns the areas that the titles of groups inside lanes will cover. Titles move aside for edges that enter the group
 * from above.
 */
function groupTitleRects(graph: SwimlaneGraph): Rect[] {
  addBorderCrossingPoints(graph)
  const crossingsByRow = new Map<number, number[]>()
  for (const { route } of graph.links) indexPointsByRow(crossingsByRow, route)
  return graph.nodes.flatMap((node): Rect[] => {
    const { isGroup, parent, minW, padX, padTop } = node
    const width = minW - 2 * (padX - TITLE_OVERHANG)
    if (!isGroup || parent < 0 || width <= 0) return []
    const x = placeClusterTitleX(node, width, crossingsByRow, padX)
    const [, top] = rectAroundCenter(node)
    return [[x - width / 2, top, x + width / 2, top + padTop - TITLE_GAP]]
  })
}

const hasBends = ({ drawnRoute }: RoutedEdge) =>
  drawnRoute.some((axis, at) => at % 3 === 2 && axis !== drawnRoute[2])

function boundsOf(points: readonly number[]): Rect {
  let [left, top, right, bottom] = [points[0]!, points[1]!, points[0]!, points[1]!]
  for (let at = 2; at < points.length; at += 2) {
    left = Math.min(left, points[at]!)
    top = Math.min(top, points[at + 1]!)
    right = Math.max(right, points[at]!)
    bottom = Math.max(bottom, points[at + 1]!)
  }
  return [left, top, right, bottom]
}

/** Returns the area of each part of a line that is neither horizontal nor vertical. */
function diagonalAreas(points: readonly number[]): Rect[] {
  const areas: Rect[] = []
  let start = 0
  for (let at = 0; at < points.length; at += 2) {
    const isDiagonal = points[at] !== points[at + 2] && points[at + 1] !== points[at + 3]
    if (isDiagonal && at + 3 < points.length) continue
    if (at > start) areas.push(boundsOf(points.slice(start, at + 2)))
    start = at + 2
  }
  return areas
}

function arrowheadArea({ points, link: { route } }: RoutedEdge): Rect {
  const [x, y, endX, endY] = [points.at(-2)!, points.at(-1)!, route.at(-3)!, route.at(-2)!]
  return [
    Math.min(x, endX) - ARROWHEAD_BREADTH / 2,
    Math.min(y, endY) - ARROWHEAD_BREADTH / 2,
    Math.max(x, endX) + ARROWHEAD_BREADTH / 2,
    Math.max(y, endY) + ARROWHEAD_BREADTH / 2,
  ]
}

/** Whether the first or last point of a line is behind a label, so that it's unclear what the line connects. */
function coversEndOfLine(line: readonly number[], [left, top, right, bottom]: Rect): boolean {
  const isCovered = (x: number, y: number) => x > left && x < right && y > top && y < bottom
  return isCovered(line[0]!, line[1]!) || isCovered(line.at(-2)!, line.at(-1)!)
}

/** Whether part of a line runs close to a stretch, in the same direction. `across` is 0 for a vertical stretch, else 1. */
function runsNextTo(line: readonly number[], stretch: readonly number[], across: 0 | 1): boolean {
  const along = 1 - across
  const isNear = (at: number) => Math.abs(line[at + across]! - stretch[across]!) < PARALLEL_LINE_SPACING
  const [start, end] = [stretch[along]!, stretch[along + 2]!].sort((a, b) => a - b) as [number, number]
  for (let at = 0; at + 3 < line.length; at += 2) {
    const [from, to] = [line[at + along]!, line[at + 2 + along]!]
    if (isNear(at) && isNear(at + 2) && Math.max(from, to) > start && Math.min(from, to) < end) return true
  }
  return false
}

function restoreRoutes(links: readonly LayoutLink[], routes: readonly LayoutLink['route'][]): void {
  links.forEach((link, index) => {
    link.route = routes[index]!
  })
}

const hasSameNumbers = (a: readonly number[], b: readonly number[]) =>
  a.length === b.length && a.every((value, at) => value === b[at])

/** Returns the area in which lines may run: the drawing without the titles of the lanes. */
function boundsForLines({ nodes, lanes, isHorizontal }: SwimlaneGraph, width: number, height: number): Rect {
  const titleDepth = lanes.length > 0 ? nodes[lanes[0]!]!.padTop : 0
  return isHorizontal ? [titleDepth, 0, width, height] : [0, titleDepth, width, height]
}
