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
function runBeside({ points, area }: Line, other: Line, long: number): boolean {
  if (isFar(area[0], area[2], other.area[0], other.area[2])) return false
  if (isFar(area[1], area[3], other.area[1], other.area[3])) return false
  let together = 0
  for (let at = 0; at + 3 < points.length; at += 2) {
    const x = points[at]!
    const y = points[at + 1]!
    const w = points[at + 2]! - x
    const h = points[at + 3]! - y
    const [enter, leave] = shareNear(x, y, w, h, other)
    if (enter > leave) {
      together = 0
      continue
    }
    const length = Math.hypot(w, h)
    const steps = Math.ceil(length / STEP)
    const first = Math.floor(enter * steps)
    const last = Math.min(steps - 1, Math.ceil(leave * steps))
    if (first > 0) together = 0
    // Most lines only cross here.
    const isCrossing = last < steps - 1 && together + ((last - first + 1) * length) / steps < long
    for (let step = first; step <= last && !isCrossing; step++) {
      const px = x + (w * step) / steps
      const py = y + (h * step) / steps
      const isNear = polylineCrossesBox(other.points, px - NEAR, py - NEAR, px + NEAR, py + NEAR)
      together = isNear ? together + length / steps : 0
      if (together > long) return true
    }
    if (last < steps - 1) together = 0
  }
  return false
}

const isFar = (a: number, b: number, low: number, high: number) =>
  (a < low - NEAR && b < low - NEAR) || (a > high + NEAR && b > high + NEAR)

/** From where to where a stretch could be near a line, as shares of its length. Not at all if it ends before it begins. */
function shareNear(x: number, y: number, w: number, h: number, { points, area }: Line): [number, number] {
  let first = 1
  let last = 0
  if (isFar(x, x + w, area[0], area[2]) || isFar(y, y + h, area[1], area[3])) return [first, last]
  for (let at = 0; at + 3 < points.length; at += 2) {
    const otherX = points[at]!
    const otherY = points[at + 1]!
    const nextX = points[at + 2]!
    const nextY = points[at + 3]!
    if (isFar(otherX, nextX, Math.min(x, x + w), Math.max(x, x + w))) continue
    if (isFar(otherY, nextY, Math.min(y, y + h), Math.max(y, y + h))) continue
    const [dx, dy] = [nextX - otherX, nextY - otherY]
    const away = (x - otherX) * dy - (y - otherY) * dx
    const change = w * dy - h * dx
    const room = NEAR * (Math.abs(dx) + Math.abs(dy))
    if (change === 0 && Math.abs(away) > room) continue
    // All of it where they run side by side.
    const middle = change === 0 ? 0 : -away / change
    const reach = change === 0 ? 1 : room / Math.abs(change)
    const enter = Math.max(0, middle - reach)
    const leave = Math.min(1, middle + reach)
    if (enter > leave) continue
    first = Math.min(first, enter)
    last = Math.max(last, leave)
  }
  return [first, last]
}

/** Lines stay within the drawing, and off the titles of the lanes. */
function fieldOf({ nodes, lanes, isLevel }: LaneGraph, width: number, height: number): Area {
  const band = lanes.length > 0 ? nodes[lanes[0]!]!.padTop : 0
  return isLevel ? [band, 0, width, height] : [0, band, width, height]
}
