// Finds separate routes for edges between lanes: lines with one or two bends that avoid nodes, labels and other edges.
import type { LayoutLink } from '../../layout/cluster/clusterLayoutTypes.ts'
import { createRoundCornerRoute } from '../../layout/createRoundCornerRoute.ts'
import type { LaneAxisCoordinates, LaneFrame } from './laneFrame.ts'
import type { SwimlaneEdge, SwimlaneGraph } from './swimlaneGraph.ts'

/**
 * If the estimated work, `LanePassResult.work`, is greater than this, edges keep their first routes. Comparing each new
 * route with all others would take too long.
 */
export const LANE_SEARCH_WORK_LIMIT = 250_000

/**
 * Added to the cost of a route for each crossing, and for each end that it shares with another edge. Any detour costs
 * less.
 */
const LANE_ROUTE_PENALTY = 1_000_000
/** Distance between a route in the padding of a lane and the items of the lane, if the padding is wide enough. */
const LANE_CHANNEL_INSET_PX = 14
const LANE_COLLINEAR_TOLERANCE_PX = 4
const ITEM_MARGIN = 8
const LABEL_MARGIN = 8

/** A rectangle, either in screen coordinates, or with x measured across the lanes and y along them. */
type Rect = readonly [x0: number, y0: number, x1: number, y1: number]

const rectBetween = (a: readonly [number, number], b: readonly [number, number], margin = 0): Rect => [
  Math.min(a[0], b[0]) - margin,
  Math.min(a[1], b[1]) - margin,
  Math.max(a[0], b[0]) + margin,
  Math.max(a[1], b[1]) + margin,
]
const rectAround = (x: number, y: number, w: number, h: number): Rect => [
  x - w / 2,
  y - h / 2,
  x + w / 2,
  y + h / 2,
]
const rectsOverlap = (a: Rect, b: Rect) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3]

interface RerouteResult {
  routed: boolean[]
  margins: boolean[]
}

export function rerouteLaneEdges(graph: SwimlaneGraph, frame: LaneFrame): RerouteResult {
  const router = new LaneRouter(graph, frame)
  const margins = frame.paddings.map(() => false)
  const routed = graph.edges.map(edge => {
    const lane = router.reroute(edge)
    if (typeof lane === 'number') margins[lane] = true
    return lane !== null
  })
  return { routed, margins }
}

/**
 * A horizontal or vertical part of a route on the screen. `position` is its coordinate on `fixedAxis`. It runs from
 * `low` to `high` on `runAxis`.
 */
interface ScreenSegment {
  fixedAxis: 0 | 1
  runAxis: 0 | 1
  position: number
  low: number
  high: number
}

/** `LaneAxisCoordinates` as a list. */
type FramePoint = [across: number, along: number]

const segmentsOf = (points: readonly FramePoint[]) =>
  points.slice(1).map((to, i) => [points[i]!, to] as const)

class LaneRouter {
  private readonly graph: SwimlaneGraph
  private readonly frame: LaneFrame
  private readonly links: readonly LayoutLink[]
  private readonly obstacles: readonly Rect[]
  /** Centers of all labels, measured across and along the lanes. */
  private readonly labelPositions: LaneAxisCoordinates[]
  /** Indexes of the links that have a label, except loops. */
  private readonly labeledLinks: readonly number[]
  /**
   * Groups inside lanes, in screen coordinates. Routes avoid their borders, because an edge on a border is invisible.
   */
  private readonly groupRects: readonly Rect[]

  constructor(graph: SwimlaneGraph, frame: LaneFrame) {
    this.graph = graph
    this.frame = frame
    this.links = graph.links
    this.obstacles = graph.items.map(({ sizeAcross, sizeAlong }, index) => {
      const position = frame.itemPositions[index]!
      return rectAround(position.across, position.along, sizeAcross + ITEM_MARGIN, sizeAlong + ITEM_MARGIN)
    })
    this.labeledLinks = graph.links.flatMap(({ src, dst, labelW }, link) =>
      labelW > 0 && src !== dst ? [link] : [],
    )
    this.groupRects = graph.nodes.flatMap(({ isGroup, parent, x, y, w, h }) =>
      isGroup && parent >= 0 ? [rectAround(x, y, w, h)] : [],
    )
    this.labelPositions = graph.links.map(({ labelX, labelY }) => frame.toLaneAxisCoordinates(labelX, labelY))
  }

  /**
   * Returns the lane whose padding contains the new route, "free" if the route doesn't run in any padding, or null if
   * the edge keeps its old route.
   */
  reroute(edge: SwimlaneEdge): number | 'free' | null {
    const { items } = this.graph
    const [tailItem, headItem] = [items[edge.tail]!, items[edge.head]!]
    const { across: tx, along: ty } = this.frame.itemPositions[edge.tail]!
    const { across: hx, along: hy } = this.frame.itemPositions[edge.head]!
    if (tailItem.lane === headItem.lane || Math.abs(tx - hx) < 1) return null
    const [sx, sy] = [Math.sign(hx - tx), Math.sign(hy - ty)]
    const routesWithOneBend: FramePoint[][] = [
      [
        [tx + (sx * tailItem.sizeAcross) / 2, ty],
        [hx, ty],
        [hx, hy - (sy * headItem.sizeAlong) / 2],
      ],
      [
        [tx, ty + (sy * tailItem.sizeAlong) / 2],
        [tx, hy],
        [hx - (sx * headItem.sizeAcross) / 2, hy],
      ],
    ]
    if (routesWithOneBend.some(points => this.isRouteFree(edge, points, 2) && this.applyRoute(edge, points)))
      return 'free'

    const candidates: { points: FramePoint[]; lane: number }[] = []
    for (const lane of [Math.max(tailItem.lane, headItem.lane), Math.min(tailItem.lane, headItem.lane)]) {
      const padding = this.frame.paddings[lane]!
      const inset = Math.max(padding - LANE_CHANNEL_INSET_PX, Math.min(padding / 2, 6))
      for (const paddingLine of [
        this.frame.laneStarts[lane]! + inset,
        this.frame.laneStarts[lane + 1]! - inset,
      ]) {
        if (
          Math.abs(paddingLine - tx) < tailItem.sizeAcross / 2 + 4 ||
          Math.abs(paddingLine - hx) < headItem.sizeAcross / 2 + 4
        )
          continue
        const points: FramePoint[] = [
          [tx + (Math.sign(paddingLine - tx) * tailItem.sizeAcross) / 2, ty],
          [paddingLine, ty],
          [paddingLine, hy],
          [hx + (Math.sign(paddingLine - hx) * headItem.sizeAcross) / 2, hy],
        ]
        if (this.isRouteFree(edge, points, 1)) candidates.push({ points, lane })
      }
    }
    // Comparing a route with all others is slow, so skip the comparison if there is only one candidate.
    const cheapest =
      candidates.length < 2
        ? candidates
        : candidates
            .map(each => ({ ...each, cost: this.routeCost(each.points, edge.link) }))
            .sort((a, b) => a.cost - b.cost)
    return cheapest.find(({ points }) => this.applyRoute(edge, points))?.lane ?? null
  }

  private routeCost(points: readonly FramePoint[], link: number): number {
    const screenPoints = points.map(([across, along]) => this.frame.toScreenPosition(across, along))
    let faults =
      this.countRouteEndsAt(screenPoints[0]!, link) + this.countRouteEndsAt(screenPoints.at(-1)!, link)
    let length = 0
    for (let i = 1; i < screenPoints.length; i++) {
      const [a, b] = [screenPoints[i - 1]!, screenPoints[i]!]
      faults += this.countRoutesCrossing(rectBetween(a, b), link)
      length += Math.abs(b[0] - a[0]) + Math.abs(b[1] - a[1])
    }
    return LANE_ROUTE_PENALTY * faults + length
  }

  /** Whether the route avoids nodes, labels, group borders, loops and parallel edges. */
  private isRouteFree(edge: SwimlaneEdge, points: readonly FramePoint[], clearance: number): boolean {
    const segments = segmentsOf(points)
    const isFree = segments.every(([a, b]) =>
      this.isAreaFree(rectBetween(a, b, clearance), edge.link, edge.tail, edge.head),
    )
    const coincidesWithLine = ([from, to]: readonly [FramePoint, FramePoint]) => {
      const segment = this.toScreenSegment(from, to)
      return this.runsAlongGroupBorder(segment) || this.runsAlongOtherEdge(segment, edge.link)
    }
    if (!isFree || segments.some(coincidesWithLine)) return false
    return !this.isOnLoopSide(edge.tail, points[0]!) && !this.isOnLoopSide(edge.head, points.at(-1)!)
  }

  /** Sets the route of the edge. Returns false if the route has no space for the label. */
  private applyRoute(edge: SwimlaneEdge, points: readonly FramePoint[]): boolean {
    const link = this.links[edge.link]!
    if (link.labelW > 0) {
      const labelPosition = this.findLabelPosition(edge, segmentsOf(points))
      if (!labelPosition) return false
      const [x, y] = this.frame.toScreenPosition(...labelPosition)
      link.labelX = x
      link.labelY = y
      this.labelPositions[edge.link] = { across: labelPosition[0], along: labelPosition[1] }
    }
    link.route = createRoundCornerRoute(points.flat())
    for (let at = 0; at < link.route.length; at += 3) {
      const [x, y] = this.frame.toScreenPosition(link.route[at]!, link.route[at + 1]!)
      link.route[at] = x
      link.route[at + 1] = y
      if (this.graph.isHorizontal) link.route[at + 2] = 1 - link.route[at + 2]!
    }
    return true
  }

  private isOnLoopSide(item: number, [across]: FramePoint): boolean {
    return (
      this.graph.nodesWithLoops.has(this.graph.items[item]!.node) &&
      across > this.frame.itemPositions[item]!.across
    )
  }

  /** Returns the middle of the longest segment that has space for the label. */
  private findLabelPosition(
    edge: SwimlaneEdge,
    segments: readonly (readonly [FramePoint, FramePoint])[],
  ): FramePoint | undefined {
    const { labelW, labelH } = this.links[edge.link]!
    let best: FramePoint | undefined
    let longest = 0
    for (const [a, b] of segments) {
      const [lengthAcross, lengthAlong] = [Math.abs(b[0] - a[0]), Math.abs(b[1] - a[1])]
      if (
        lengthAcross + lengthAlong <= longest ||
        (lengthAcross > lengthAlong
          ? lengthAcross < edge.labelW + LABEL_MARGIN
          : lengthAlong < edge.labelH + LABEL_MARGIN)
      )
        continue
      const middle: FramePoint = [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2]
      const box = rectAround(...middle, edge.labelW, edge.labelH)
      const isInside =
        box[0] >= 0 && box[1] >= 0 && box[2] <= this.frame.totalLaneWidth && box[3] <= this.frame.length
      if (!isInside || !this.isAreaFree(box, edge.link)) continue
      const screenRect = rectAround(...this.frame.toScreenPosition(...middle), labelW, labelH)
      if (this.countRoutesCrossing(screenRect, edge.link) > 0) continue
      best = middle
      longest = lengthAcross + lengthAlong
    }
    return best
  }

  // ---- Obstacles

  private isAreaFree(area: Rect, link: number, ...ownItems: number[]): boolean {
    for (let item = 0; item < this.obstacles.length; item++)
      if (rectsOverlap(this.obstacles[item]!, area) && !ownItems.includes(item)) return false
    for (const other of this.labeledLinks) {
      if (other === link) continue
      const { labelW, labelH } = this.links[other]!
      const { across, along } = this.labelPositions[other]!
      const halfAcross = (this.graph.isHorizontal ? labelH : labelW) / 2
      const halfAlong = (this.graph.isHorizontal ? labelW : labelH) / 2
      if (across - halfAcross >= area[2] || across + halfAcross <= area[0]) continue
      if (along - halfAlong < area[3] && along + halfAlong > area[1]) return false
    }
    return true
  }

  private toScreenSegment(from: FramePoint, to: FramePoint): ScreenSegment {
    const [a, b] = [this.frame.toScreenPosition(...from), this.frame.toScreenPosition(...to)]
    const fixedAxis = Math.abs(a[0] - b[0]) < 0.5 ? 0 : 1
    const runAxis = fixedAxis === 0 ? 1 : 0
    return {
      fixedAxis,
      runAxis,
      position: a[fixedAxis],
      low: Math.min(a[runAxis], b[runAxis]),
      high: Math.max(a[runAxis], b[runAxis]),
    }
  }

  private runsAlongGroupBorder({ fixedAxis, runAxis, position, low, high }: ScreenSegment): boolean {
    return this.groupRects.some(
      area =>
        Math.min(high, area[runAxis + 2]!) - Math.max(low, area[runAxis]!) > 1 &&
        [area[fixedAxis]!, area[fixedAxis + 2]!].some(
          border => Math.abs(border - position) < LANE_COLLINEAR_TOLERANCE_PX,
        ),
    )
  }

  /** Ignores edges with the same start or the same end, because they may run on top of each other. */
  private runsAlongOtherEdge(
    { fixedAxis, runAxis, position, low, high }: ScreenSegment,
    link: number,
  ): boolean {
    const { src, dst } = this.links[link]!
    for (let index = 0; index < this.links.length; index++) {
      const other = this.links[index]!
      if (index === link || other.src === src || other.dst === dst) continue
      const { route } = other
      for (let i = 3; i < route.length; i += 3) {
        if (Math.abs(route[i + fixedAxis]! - position) >= LANE_COLLINEAR_TOLERANCE_PX) continue
        if (Math.abs(route[i - 3 + fixedAxis]! - position) >= LANE_COLLINEAR_TOLERANCE_PX) continue
        const start = route[i - 3 + runAxis]!
        const end = route[i + runAxis]!
        if (Math.min(high, Math.max(start, end)) - Math.max(low, Math.min(start, end)) > 1) return true
      }
    }
    return false
  }

  private countRoutesCrossing([x0, y0, x1, y1]: Rect, link: number): number {
    let count = 0
    for (let index = 0; index < this.links.length; index++) {
      if (index === link) continue
      const { route } = this.links[index]!
      for (let i = 3; i < route.length; i += 3) {
        const ax = route[i - 3]!
        const bx = route[i]!
        if ((ax <= x0 && bx <= x0) || (ax >= x1 && bx >= x1)) continue
        const ay = route[i - 2]!
        const by = route[i + 1]!
        if ((ay <= y0 && by <= y0) || (ay >= y1 && by >= y1)) continue
        count++
        break
      }
    }
    return count
  }

  private countRouteEndsAt([x, y]: readonly [number, number], link: number): number {
    return this.links.filter(({ route }, index) => {
      if (index === link || route.length === 0) return false
      const isHere = (at: number) => Math.abs(route[at]! - x) < 1 && Math.abs(route[at + 1]! - y) < 1
      return isHere(0) || isHere(route.length - 3)
    }).length
  }
}
