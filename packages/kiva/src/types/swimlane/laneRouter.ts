// Gives edges between lanes a way with one or two bends that keeps clear of nodes, labels and other edges.
import type { LayoutLink } from '../../layout/cluster/records.ts'
import { routeAlong } from '../../layout/easeCorners.ts'
import type { FramePlace, LaneFrame } from './laneFrame.ts'
import type { LaneEdge, LaneGraph } from './laneGraph.ts'

/** Up to this much work edges are given ways of their own, one by one. */
export const LANE_SEARCH_WORK_LIMIT = 250_000

/** One shared end or one crossing is worse than any detour. */
const LANE_ROUTE_PENALTY = 1_000_000
const LANE_CHANNEL_INSET_PX = 14
const LANE_COLLINEAR_TOLERANCE_PX = 4
const ROOM_AROUND_ITEMS = 8
const LABEL_ROOM = 8

/** Low and high ends on both axes, of the frame or of the screen. */
type Area = readonly [x0: number, y0: number, x1: number, y1: number]

const areaAround = (a: readonly [number, number], b: readonly [number, number], room = 0): Area => [
  Math.min(a[0], b[0]) - room,
  Math.min(a[1], b[1]) - room,
  Math.max(a[0], b[0]) + room,
  Math.max(a[1], b[1]) + room,
]
const areaOf = (x: number, y: number, w: number, h: number): Area => [
  x - w / 2,
  y - h / 2,
  x + w / 2,
  y + h / 2,
]
const overlap = (a: Area, b: Area) => a[0] < b[2] && b[0] < a[2] && a[1] < b[3] && b[1] < a[3]

interface RoutedEdges {
  routed: boolean[]
  margins: boolean[]
}

export function rerouteLaneEdges(graph: LaneGraph, frame: LaneFrame): RoutedEdges {
  const router = new LaneRouter(graph, frame)
  const margins = frame.paddings.map(() => false)
  const routed = graph.edges.map(edge => {
    const lane = router.reroute(edge)
    if (typeof lane === 'number') margins[lane] = true
    return lane !== null
  })
  return { routed, margins }
}

/** A stretch of a route on the screen: at `line` on the axis `off`, from `low` to `high` on the axis `run`. */
interface Leg {
  off: 0 | 1
  run: 0 | 1
  line: number
  low: number
  high: number
}

type FramePoint = [across: number, along: number]

const legsOf = (points: readonly FramePoint[]) => points.slice(1).map((to, i) => [points[i]!, to] as const)

class LaneRouter {
  private readonly graph: LaneGraph
  private readonly frame: LaneFrame
  private readonly links: readonly LayoutLink[]
  private readonly obstacles: readonly Area[]
  /** Centres of all labels, in the frame. */
  private readonly labels: FramePlace[]
  /** The edges that have one, but for loops. */
  private readonly labelled: readonly number[]
  /** Groups within lanes, as the screen shows them. An edge that runs along a border can't be seen. */
  private readonly groups: readonly Area[]

  constructor(graph: LaneGraph, frame: LaneFrame) {
    this.graph = graph
    this.frame = frame
    this.links = graph.links
    this.obstacles = graph.items.map(({ across, along }, index) => {
      const place = frame.places[index]!
      return areaOf(place.across, place.along, across + ROOM_AROUND_ITEMS, along + ROOM_AROUND_ITEMS)
    })
    this.labelled = graph.links.flatMap(({ src, dst, labelW }, link) =>
      labelW > 0 && src !== dst ? [link] : [],
    )
    this.groups = graph.nodes.flatMap(({ isGroup, parent, x, y, w, h }) =>
      isGroup && parent >= 0 ? [areaOf(x, y, w, h)] : [],
    )
    this.labels = graph.links.map(({ labelX, labelY }) => frame.toFrame(labelX, labelY))
  }

  /** The lane whose margin the new route takes, "free" for one that needs none, null when the old one stays. */
  reroute(edge: LaneEdge): number | 'free' | null {
    const { items } = this.graph
    const [t, h] = [items[edge.tail]!, items[edge.head]!]
    const { across: tx, along: ty } = this.frame.places[edge.tail]!
    const { across: hx, along: hy } = this.frame.places[edge.head]!
    if (t.lane === h.lane || Math.abs(tx - hx) < 1) return null
    const [sx, sy] = [Math.sign(hx - tx), Math.sign(hy - ty)]
    const bends: FramePoint[][] = [
      [
        [tx + (sx * t.across) / 2, ty],
        [hx, ty],
        [hx, hy - (sy * h.along) / 2],
      ],
      [
        [tx, ty + (sy * t.along) / 2],
        [tx, hy],
        [hx - (sx * h.across) / 2, hy],
      ],
    ]
    if (bends.some(points => this.isOpen(edge, points, 2) && this.take(edge, points))) return 'free'

    const open: { points: FramePoint[]; lane: number }[] = []
    for (const lane of [Math.max(t.lane, h.lane), Math.min(t.lane, h.lane)]) {
      const padding = this.frame.paddings[lane]!
      const inset = Math.max(padding - LANE_CHANNEL_INSET_PX, Math.min(padding / 2, 6))
      for (const channel of [this.frame.starts[lane]! + inset, this.frame.starts[lane + 1]! - inset]) {
        if (Math.abs(channel - tx) < t.across / 2 + 4 || Math.abs(channel - hx) < h.across / 2 + 4) continue
        const points: FramePoint[] = [
          [tx + (Math.sign(channel - tx) * t.across) / 2, ty],
          [channel, ty],
          [channel, hy],
          [hx + (Math.sign(channel - hx) * h.across) / 2, hy],
        ]
        if (this.isOpen(edge, points, 1)) open.push({ points, lane })
      }
    }
    // To hold a route against all others takes long.
    const cheapest =
      open.length < 2
        ? open
        : open
            .map(each => ({ ...each, cost: this.costOf(each.points, edge.link) }))
            .sort((a, b) => a.cost - b.cost)
    return cheapest.find(({ points }) => this.take(edge, points))?.lane ?? null
  }

  private costOf(points: readonly FramePoint[], link: number): number {
    const shown = points.map(([across, along]) => this.frame.toScreen(across, along))
    let faults = this.countRouteEndsAt(shown[0]!, link) + this.countRouteEndsAt(shown.at(-1)!, link)
    let length = 0
    for (let i = 1; i < shown.length; i++) {
      const [a, b] = [shown[i - 1]!, shown[i]!]
      faults += this.countRoutesCrossing(areaAround(a, b), link)
      length += Math.abs(b[0] - a[0]) + Math.abs(b[1] - a[1])
    }
    return LANE_ROUTE_PENALTY * faults + length
  }

  /** Whether nothing is in the way of a route. */
  private isOpen(edge: LaneEdge, points: readonly FramePoint[], clearance: number): boolean {
    const legs = legsOf(points)
    const isFree = legs.every(([a, b]) =>
      this.isAreaFree(areaAround(a, b, clearance), edge.link, edge.tail, edge.head),
    )
    const isHidden = ([from, to]: readonly [FramePoint, FramePoint]) => {
      const leg = this.legOf(from, to)
      return this.runsAlongBorder(leg) || this.runsAlongAnother(leg, edge.link)
    }
    if (!isFree || legs.some(isHidden)) return false
    return !this.isAtLoop(edge.tail, points[0]!) && !this.isAtLoop(edge.head, points.at(-1)!)
  }

  /** Unless its label has no room there. */
  private take(edge: LaneEdge, points: readonly FramePoint[]): boolean {
    const link = this.links[edge.link]!
    if (link.labelW > 0) {
      const seat = this.seatFor(edge, legsOf(points))
      if (!seat) return false
      const [x, y] = this.frame.toScreen(...seat)
      link.labelX = x
      link.labelY = y
      this.labels[edge.link] = { across: seat[0], along: seat[1] }
    }
    link.route = routeAlong(points.flat())
    for (let at = 0; at < link.route.length; at += 3) {
      const [x, y] = this.frame.toScreen(link.route[at]!, link.route[at + 1]!)
      link.route[at] = x
      link.route[at + 1] = y
      if (this.graph.isLevel) link.route[at + 2] = 1 - link.route[at + 2]!
    }
    return true
  }

  private isAtLoop(item: number, [across]: FramePoint): boolean {
    return this.graph.looped.has(this.graph.items[item]!.node) && across > this.frame.places[item]!.across
  }

  /** The middle of the longest leg that has room for the label. */
  private seatFor(
    edge: LaneEdge,
    legs: readonly (readonly [FramePoint, FramePoint])[],
  ): FramePoint | undefined {
    const { labelW, labelH } = this.links[edge.link]!
    let seat: FramePoint | undefined
    let longest = 0
    for (const [a, b] of legs) {
      const [dc, dr] = [Math.abs(b[0] - a[0]), Math.abs(b[1] - a[1])]
      if (dc + dr <= longest || (dc > dr ? dc < edge.labelW + LABEL_ROOM : dr < edge.labelH + LABEL_ROOM))
        continue
      const middle: FramePoint = [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2]
      const box = areaOf(...middle, edge.labelW, edge.labelH)
      const isInside =
        box[0] >= 0 && box[1] >= 0 && box[2] <= this.frame.breadth && box[3] <= this.frame.length
      if (!isInside || !this.isAreaFree(box, edge.link)) continue
      const shown = areaOf(...this.frame.toScreen(...middle), labelW, labelH)
      if (this.countRoutesCrossing(shown, edge.link) > 0) continue
      seat = middle
      longest = dc + dr
    }
    return seat
  }

  // ---- What is in the way

  private isAreaFree(area: Area, link: number, ...ownItems: number[]): boolean {
    for (let item = 0; item < this.obstacles.length; item++)
      if (overlap(this.obstacles[item]!, area) && !ownItems.includes(item)) return false
    for (const other of this.labelled) {
      if (other === link) continue
      const { labelW, labelH } = this.links[other]!
      const { across, along } = this.labels[other]!
      const halfAcross = (this.graph.isLevel ? labelH : labelW) / 2
      const halfAlong = (this.graph.isLevel ? labelW : labelH) / 2
      if (across - halfAcross >= area[2] || across + halfAcross <= area[0]) continue
      if (along - halfAlong < area[3] && along + halfAlong > area[1]) return false
    }
    return true
  }

  private legOf(from: FramePoint, to: FramePoint): Leg {
    const [a, b] = [this.frame.toScreen(...from), this.frame.toScreen(...to)]
    const off = Math.abs(a[0] - b[0]) < 0.5 ? 0 : 1
    const run = off === 0 ? 1 : 0
    return { off, run, line: a[off], low: Math.min(a[run], b[run]), high: Math.max(a[run], b[run]) }
  }

  private runsAlongBorder({ off, run, line, low, high }: Leg): boolean {
    return this.groups.some(
      area =>
        Math.min(high, area[run + 2]!) - Math.max(low, area[run]!) > 1 &&
        [area[off]!, area[off + 2]!].some(border => Math.abs(border - line) < LANE_COLLINEAR_TOLERANCE_PX),
    )
  }

  /** Edges with a common end may share a way. */
  private runsAlongAnother({ off, run, line, low, high }: Leg, link: number): boolean {
    const { src, dst } = this.links[link]!
    for (let index = 0; index < this.links.length; index++) {
      const other = this.links[index]!
      if (index === link || other.src === src || other.dst === dst) continue
      const { route } = other
      for (let i = 3; i < route.length; i += 3) {
        if (Math.abs(route[i + off]! - line) >= LANE_COLLINEAR_TOLERANCE_PX) continue
        if (Math.abs(route[i - 3 + off]! - line) >= LANE_COLLINEAR_TOLERANCE_PX) continue
        const start = route[i - 3 + run]!
        const end = route[i + run]!
        if (Math.min(high, Math.max(start, end)) - Math.max(low, Math.min(start, end)) > 1) return true
      }
    }
    return false
  }

  private countRoutesCrossing([x0, y0, x1, y1]: Area, link: number): number {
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
