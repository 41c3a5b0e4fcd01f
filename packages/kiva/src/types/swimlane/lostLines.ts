// Leads edges around what hides them, once all nodes stand: behind a node, or along an edge between others, they say
// something untrue.
import { type BoxRows, rowsOf } from '../../layout/boxRows.ts'
import { indexPointsByRow, nodeSideOfPoint } from '../../layout/cluster/geometry.ts'
import type { LayoutLink } from '../../layout/cluster/records.ts'
import { routeAlong } from '../../layout/easeCorners.ts'
import type { LayoutOptions } from '../../layout/layered/records.ts'
import { findWays, MANY_SPACED_BOXES } from '../../layout/wayFinder.ts'
import { type Area, type Door, doorsAround, shared, wallsAround } from '../../layout/ways.ts'
import { boxEdges } from '../../scene/grounds.ts'
import { LabelGround } from '../../scene/labelGround.ts'
import { middleOf, placeLabels } from '../../scene/placeLabels.ts'
import { edgeLine } from '../../svg/edgePath.ts'
import { createMarkerInsets, markerLength } from '../../svg/edges.ts'
import { polylineCrossesBox } from '../../svg/polyline.ts'
import { placeClusterTitleX } from '../../svg/regions.ts'
import type { LaneGraph } from './laneGraph.ts'
import { markCrossings } from './nestedGroups.ts'
import { type Line, SeenLines } from './seenLines.ts'

const MOST_ROUNDS = 3
const MOST_PARENTS = 10_000
const ARROW = 'arrow_point'
/** Below the title of a group. */
const TITLE_GAP = 8
/** It reaches so much further to the sides than what the group holds. */
const TITLE_BEYOND = 6

interface Edge extends Line {
  link: LayoutLink
  /** What `points` were made of. Empty if they have to be looked at anew. */
  route: readonly number[]
  /** How far it runs straight on from its start. */
  leaving: number
  /** If it was led. It still makes room for others. */
  way: readonly number[] | undefined
}

export function leadLostLines(graph: LaneGraph, width: number, height: number, options: LayoutOptions): void {
  const isMany = graph.items.length >= MANY_SPACED_BOXES
  const lanes = new LostLines(graph, fieldOf(graph, width, height), isMany)
  if (options.tracks) lanes.curve = 'step'
  else if (options.straight) lanes.curve = 'linear'
  // A way may come to run beside a slant, which then takes one of its own.
  let rounds = 0
  while (rounds < MOST_ROUNDS && lanes.leadLost()) rounds++
  lanes.placeLabels()
}

/** For diagrams whose edges are too many to be held against each other: all find a way at once, with room for each. */
export function leadAllLines(graph: LaneGraph, width: number, height: number): void {
  const lanes = new LostLines(graph, fieldOf(graph, width, height), true)
  lanes.leadTogether()
  lanes.placeLabels()
}

class LostLines {
  /** What is drawn between the points of a route. */
  curve: string | undefined
  private readonly graph: LaneGraph
  private readonly field: Area
  private readonly isSpread: boolean
  private readonly boxes: readonly { id: number; area: Area }[]
  private readonly rows: BoxRows<{ id: number; area: Area }>
  private readonly edges: readonly Edge[]
  private readonly doorsOf: (id: number) => readonly Door[]

  constructor(graph: LaneGraph, field: Area, isSpread: boolean) {
    const { nodes, links, looped, isLevel } = graph
    this.graph = graph
    this.field = field
    this.isSpread = isSpread
    this.boxes = nodes.flatMap((node, id) => (node.isGroup ? [] : [{ id, area: boxEdges(node) }]))
    this.rows = rowsOf(nodes.flatMap((node, id) => (this.isLane(id) ? [] : [{ id, area: boxEdges(node) }])))
    this.edges = links.flatMap((link): Edge[] => {
      const { src: from, dst: to, route } = link
      if (route.length < 6) return []
      return [{ link, from, to, route: [], leaving: 0, points: [], isNew: true, way: undefined }]
    })
    this.doorsOf = shared((id: number) => {
      if (this.isLane(id)) {
        // Lanes touch, so that edges of theirs begin and end at their titles.
        const { padTop, ...lane } = nodes[id]!
        const [left, top, right, bottom] = boxEdges(lane)
        const title: Area = isLevel ? [left, top, left + padTop, bottom] : [left, top, right, top + padTop]
        return doorsAround(title, isSpread).filter(({ dx, dy }) => (isLevel ? dx : dy) > 0)
      }
      const doors = doorsAround(boxEdges(nodes[id]!), isSpread)
      return looped.has(id) ? doors.filter(({ dx, dy }) => (isLevel ? dy : dx) <= 0) : doors
    })
  }

  leadTogether(): void {
    const clear = this.edges.filter(edge => this.staysInGroup(edge))
    const others = this.edges.filter(edge => !this.staysInGroup(edge))
    this.draw(clear)
    this.lead(others, clear)
    // To those that boxes leave no way at all, labels keep a distance, too.
    this.draw(others.filter(({ way }) => !way))
  }

  private isLane(id: number): boolean {
    const { isGroup, parent } = this.graph.nodes[id]!
    return isGroup && parent < 0
  }

  /** Between a group within a lane and what it holds. */
  private staysInGroup({ from, to }: Edge): boolean {
    return this.holds(from, to) || this.holds(to, from)
  }

  private holds(group: number, id: number): boolean {
    const { nodes } = this.graph
    let at = nodes[id]!.parent
    for (let steps = 0; at !== group && at >= 0 && steps < MOST_PARENTS; steps++) at = nodes[at]!.parent
    return at === group && !this.isLane(group)
  }

  /** Whether there were any. */
  leadLost(): boolean {
    const { edges } = this
    this.draw(edges)
    const [clear, lost]: [Edge[], Edge[]] = [[], []]
    const seen = new SeenLines(this.field, edges)
    let hasLost = false
    // Edges that have bends looked for a free place already.
    for (const edge of edges.filter(hasBends).concat(edges.filter(each => !hasBends(each)))) {
      const joinsLane = !edge.way && (this.isLane(edge.from) || this.isLane(edge.to))
      const isLost = joinsLane || (edge.isNew && this.isHidden(edge)) || seen.hide(edge)
      const isLed = isLost && !this.staysInGroup(edge)
      if (isLed) {
        edge.way = undefined
        edge.route = []
      } else seen.add(edge)
      hasLost ||= isLed
      ;(isLed || edge.way ? lost : clear).push(edge)
    }
    if (hasLost) this.lead(lost, clear)
    return hasLost
  }

  private lead(lost: readonly Edge[], clear: readonly Edge[]): void {
    const { doorsOf } = this
    const { nodes } = this.graph
    const ways = findWays(
      lost.map(edge => ({
        ends: edge,
        doors: [doorsOf(edge.from), doorsOf(edge.to)],
        known: edge.way,
      })),
      {
        boxes: rowsOf([...this.boxes, ...wallsAround(this.field).map(area => ({ area }))]),
        groups: rowsOf(
          nodes.flatMap(node => (node.isGroup && node.parent >= 0 ? [{ area: boxEdges(node) }] : [])),
        ),
        titles: clear.flatMap(({ link: { labelX: x, labelY: y, labelW: w, labelH: h } }) =>
          w > 0 ? [boxEdges({ x, y, w, h })] : [],
        ),
        lines: clear.map(edge => ({ points: edge.points, ends: edge })),
      },
      this.isSpread,
    )
    lost.forEach((edge, index) => {
      const way = ways[index]?.points
      if (!way || (edge.way && isSame(edge.way, way))) return
      edge.way = way
      edge.link.route = routeAlong(way)
    })
  }

  /** With an arrow at each end, as most are. */
  private draw(edges: readonly Edge[]): void {
    if (edges.length === 0) return
    const { nodes } = this.graph
    const insets = createMarkerInsets()
    for (const { to, link } of this.edges)
      insets.add(to, nodeSideOfPoint(link.route, link.route.length - 3, nodes[to]!), ARROW)
    for (const edge of edges) {
      const { route } = edge.link
      const leaving = insets.of(edge.from, nodeSideOfPoint(route, 0, nodes[edge.from]!))
      edge.isNew = route !== edge.route || leaving !== edge.leaving
      if (!edge.isNew) continue
      edge.route = route
      edge.leaving = leaving
      edge.points = edgeLine(route, 0, markerLength(ARROW), leaving, this.curve)
    }
  }

  private isHidden({ from, to, points }: Edge): boolean {
    return this.rows
      .near(...areaOf(points))
      .some(
        ({ id, area: box }) =>
          ![from, to].some(end => end === id || this.holds(id, end)) && polylineCrossesBox(points, ...box),
      )
  }

  placeLabels(): void {
    const lines = this.edges.map(({ way, points }) => way ?? points)
    const labels = this.edges.flatMap(({ link, way }, index) => {
      const { labelX: x, labelY: y, labelW: w, labelH: h } = link
      const line = lines[index]!
      return w > 0 ? [{ link, w, h, line, ...(way ? middleOf(way) : { x, y }) }] : []
    })
    if (labels.length === 0) return
    const areas = [...this.boxes.map(({ area }) => area), ...titlesOf(this.graph), ...wallsAround(this.field)]
    placeLabels(labels, new LabelGround(areas, lines))
    for (const { link, x, y } of labels) {
      link.labelX = x
      link.labelY = y
    }
  }
}

/** Of the groups within lanes, where they will stand: they keep off the edges that come in from above. */
function titlesOf(graph: LaneGraph): Area[] {
  markCrossings(graph)
  const rows = new Map<number, number[]>()
  for (const { route } of graph.links) indexPointsByRow(rows, route)
  return graph.nodes.flatMap((node): Area[] => {
    const { isGroup, parent, minW, padX, padTop } = node
    const width = minW - 2 * (padX - TITLE_BEYOND)
    if (!isGroup || parent < 0 || width <= 0) return []
    const x = placeClusterTitleX(node, width, rows, padX)
    const [, top] = boxEdges(node)
    return [[x - width / 2, top, x + width / 2, top + padTop - TITLE_GAP]]
  })
}

const hasBends = ({ route }: Edge) => route.some((axis, at) => at % 3 === 2 && axis !== route[2])

function areaOf(points: readonly number[]): Area {
  let [left, top, right, bottom] = [points[0]!, points[1]!, points[0]!, points[1]!]
  for (let at = 2; at < points.length; at += 2) {
    left = Math.min(left, points[at]!)
    top = Math.min(top, points[at + 1]!)
    right = Math.max(right, points[at]!)
    bottom = Math.max(bottom, points[at + 1]!)
  }
  return [left, top, right, bottom]
}

const isSame = (a: readonly number[], b: readonly number[]) =>
  a.length === b.length && a.every((value, at) => value === b[at])

/** Lines stay within the drawing, and off the titles of the lanes. */
function fieldOf({ nodes, lanes, isLevel }: LaneGraph, width: number, height: number): Area {
  const band = lanes.length > 0 ? nodes[lanes[0]!]!.padTop : 0
  return isLevel ? [band, 0, width, height] : [0, band, width, height]
}
