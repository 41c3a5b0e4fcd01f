// Leads edges around what hides them, once all nodes stand: behind a node, or along an edge between others, they say
// something untrue.
import { BoxRows } from '../../layout/boxRows.ts'
import { nodeSideOfPoint } from '../../layout/cluster/geometry.ts'
import type { LayoutLink } from '../../layout/cluster/records.ts'
import { routeAlong } from '../../layout/easeCorners.ts'
import { findWays, MANY_BOXES } from '../../layout/wayFinder.ts'
import { type Area, doorsAround, isReturn, mayJoin, shared, wallsAround } from '../../layout/ways.ts'
import { boxEdges } from '../../scene/grounds.ts'
import { LabelPlaces } from '../../scene/labelPlaces.ts'
import { buildEdgePath } from '../../svg/edgePath.ts'
import { createMarkerInsets, markerLength } from '../../svg/edges.ts'
import { parsePathData, polylineCrossesBox } from '../../svg/polyline.ts'
import type { LaneGraph } from './laneGraph.ts'

/** Lines so close to each other look like one, */
const NEAR = 4
/** if they run together for so long. */
const LONG = 20
/** Where one begins at the node at which the other ends, both are seen to do so. */
const LONG_AT_NODE = 44
const STEP = 4
/** A line may touch a box. */
const TOUCH = 0
const MOST_ROUNDS = 3
const ARROW = 'arrow_point'

interface Line {
  link: LayoutLink
  from: number
  to: number
  /** As it is drawn, x and y in turn. */
  points: readonly number[]
  /** Around them. */
  area: Area
}

export function leadLostLines(graph: LaneGraph, width: number, height: number): void {
  const ways: Ways = new Map()
  // A way may come to run beside a slant, which then takes one of its own.
  for (let round = 0; round < MOST_ROUNDS && leadAll(graph, ways, width, height); round++);
}

/** Of the edges that were led. They still make room for others. */
type Ways = Map<LayoutLink, readonly number[]>

/** Whether there were any. */
function leadAll(graph: LaneGraph, known: Ways, width: number, height: number): boolean {
  const { nodes, looped, isLevel } = graph
  const boxes = nodes.flatMap((node, id) => (node.isGroup ? [] : [{ id, area: boxEdges(node) }]))
  const rows = new BoxRows(boxes, ({ area }) => area)
  const isHidden = ({ from, to, points, area }: Line) =>
    rows.near(...area).some(({ id, area: [left, top, right, bottom] }) => {
      const inner = [left + TOUCH, top + TOUCH, right - TOUCH, bottom - TOUCH] as const
      return id !== from && id !== to && polylineCrossesBox(points, ...inner)
    })
  const lines = linesOf(graph)
  const [clear, lost]: [Line[], Line[]] = [[], []]
  const seen: Line[] = []
  let hasLost = false
  // Edges that have bends looked for a free place already.
  for (const line of lines.filter(hasBends).concat(lines.filter(each => !hasBends(each)))) {
    const isLost = isHidden(line) || seen.some(other => readAsOne(other, line))
    const isLed = isLost && !nodes[line.from]!.isGroup && !nodes[line.to]!.isGroup
    if (isLed) known.delete(line.link)
    else seen.push(line)
    hasLost ||= isLed
    ;(isLed || known.has(line.link) ? lost : clear).push(line)
  }
  if (!hasLost) return false

  const areas = boxes.map(({ area }) => area)
  const doorsOf = shared((id: number) => {
    const doors = doorsAround(boxEdges(nodes[id]!))
    return looped.has(id) ? doors.filter(({ dx, dy }) => (isLevel ? dy : dx) <= 0) : doors
  })
  const labelled = clear.filter(({ link }) => link.labelW > 0)
  const ways = findWays(
    lost.map(line => ({
      ends: line,
      doors: [doorsOf(line.from), doorsOf(line.to)],
      known: known.get(line.link),
    })),
    {
      boxes: [...areas, ...wallsAround(fieldOf(graph, width, height))],
      groups: nodes.flatMap(node => (node.isGroup && node.parent >= 0 ? [boxEdges(node)] : [])),
      titles: labelled.map(({ link: { labelX: x, labelY: y, labelW: w, labelH: h } }) =>
        boxEdges({ x, y, w, h }),
      ),
      lines: clear.map(line => ({ points: line.points, ends: line })),
    },
    areas.length >= MANY_BOXES,
  )
  lost.forEach((line, index) => {
    const way = ways[index]
    if (!way) return
    known.set(line.link, way.points)
    line.points = way.points
    line.area = areaOf(way.points)
    line.link.route = routeAlong(way.points)
  })

  const places = new LabelPlaces(
    areas,
    lines.map(({ points }) => points),
  )
  for (const { link } of labelled) places.take(link.labelX, link.labelY, link.labelW, link.labelH)
  for (const { link, points } of lost) {
    const place = link.labelW > 0 && places.find(points, link.labelW, link.labelH)
    if (!place) continue
    link.labelX = place.x
    link.labelY = place.y
    places.take(place.x, place.y, link.labelW, link.labelH)
  }
  return true
}

/** With an arrow at each end, as most are. */
function linesOf({ nodes, links }: LaneGraph): Line[] {
  const joined = links.filter(({ route }) => route.length >= 6)
  const insets = createMarkerInsets()
  for (const { dst, route } of joined)
    insets.add(dst, nodeSideOfPoint(route, route.length - 3, nodes[dst]!), ARROW)
  return joined.map(link => {
    const { src, dst, route } = link
    const leaving = insets.of(src, nodeSideOfPoint(route, 0, nodes[src]!))
    const { d } = buildEdgePath(route, undefined, 0, markerLength(ARROW), leaving)
    const points = parsePathData(d)
    return { link, from: src, to: dst, points, area: areaOf(points) }
  })
}

const hasBends = ({ link: { route } }: Line) => route.some((axis, at) => at % 3 === 2 && axis !== route[2])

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

function readAsOne(a: Line, b: Line): boolean {
  if (mayJoin(a, b) || isReturn(a, b)) return false
  return runBeside(a, b, a.from === b.to || a.to === b.from ? LONG_AT_NODE : LONG)
}

/** Whether one line stays near the other for so long. */
function runBeside({ points }: Line, other: Line, long: number): boolean {
  const [left, top, right, bottom] = other.area
  let together = 0
  for (let at = 0; at + 3 < points.length; at += 2) {
    const [x, y, nextX, nextY] = [points[at]!, points[at + 1]!, points[at + 2]!, points[at + 3]!]
    const leg: Area = [Math.min(x, nextX), Math.min(y, nextY), Math.max(x, nextX), Math.max(y, nextY)]
    const isFar =
      leg[0] > right + NEAR || leg[2] < left - NEAR || leg[1] > bottom + NEAR || leg[3] < top - NEAR
    const near = isFar ? NONE : legsNear(other.points, leg)
    if (near.length === 0) {
      together = 0
      continue
    }
    const length = Math.hypot(nextX - x, nextY - y)
    const steps = Math.ceil(length / STEP)
    for (let step = 0; step < steps; step++) {
      const [px, py] = [x + ((nextX - x) * step) / steps, y + ((nextY - y) * step) / steps]
      const isNear = polylineCrossesBox(near, px - NEAR, py - NEAR, px + NEAR, py + NEAR)
      together = isNear ? together + length / steps : 0
      if (together > long) return true
    }
  }
  return false
}

const NONE: readonly number[] = []

/** The stretches of a line beside which something in an area could run, parted by NaN. */
function legsNear(line: readonly number[], [left, top, right, bottom]: Area): readonly number[] {
  let near: number[] | undefined
  let [x, y] = [line[0]!, line[1]!]
  for (let at = 2; at < line.length; at += 2) {
    const [beforeX, beforeY] = [x, y]
    x = line[at]!
    y = line[at + 1]!
    if ((x < left - NEAR && beforeX < left - NEAR) || (x > right + NEAR && beforeX > right + NEAR)) continue
    if ((y < top - NEAR && beforeY < top - NEAR) || (y > bottom + NEAR && beforeY > bottom + NEAR)) continue
    near ??= []
    near.push(beforeX, beforeY, x, y, Number.NaN, Number.NaN)
  }
  return near ?? NONE
}

/** Lines stay within the drawing, and off the titles of the lanes. */
function fieldOf({ nodes, lanes, isLevel }: LaneGraph, width: number, height: number): Area {
  const band = lanes.length > 0 ? nodes[lanes[0]!]!.padTop : 0
  return isLevel ? [band, 0, width, height] : [0, band, width, height]
}
