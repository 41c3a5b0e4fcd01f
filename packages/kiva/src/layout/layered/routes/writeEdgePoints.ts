// Writes the points of each edge, and the position of its label.
import type { SegmentsByEdge } from '../buildLayerGraph.ts'
import type { LayerGraph, LayoutEdge, LayoutVertex } from '../layeredLayoutTypes.ts'
import type { RankVerticalBounds } from '../rankGaps.ts'
import { graphEdgeCurveYAt } from './edgeCurves.ts'
import type { EdgeRuns, RankGapSizes } from './edgeRunsBetweenRanks.ts'
import { trackY } from './edgeTracksBetweenRanks.ts'

/** A graph whose vertices have their positions. */
export interface PositionedGraph {
  graph: LayerGraph
  chains: SegmentsByEdge
  /** The x of each vertex. The leftmost vertex begins at 0. */
  xs: Float64Array
  bands: RankVerticalBounds
  /** 1 for vertices of long edges that lie on a straight line and therefore need no point. */
  straightened: Uint8Array
  /** The levels at which edges run sideways. If undefined, edges run directly from one vertex to the next. */
  tracks: { runs: EdgeRuns; gaps: RankGapSizes } | undefined
  /** False only if edges are drawn as horizontal and vertical steps. */
  curved: boolean
  /** Edges are drawn as straight lines instead of curves. `curved` is true in this case, too. */
  straight: boolean
  /** The drawing has many edges, or some of them would otherwise look like one line. */
  crowded: boolean
}

/**
 * Length of the curve at each end of an edge that runs far sideways. With longer curves, the edge would have no
 * horizontal part and run into others.
 */
const BEND_LENGTH = 40
/**
 * In a crowded drawing, a line that starts further than this from the border of its rank leaves the rank vertically.
 * Otherwise, it would drift across other lines.
 */
const MAX_BENT_EXIT_DISTANCE = 40
/** A line that passes a box more closely than this seems to end at the box. */
const BOX_CLEARANCE = 4
/**
 * A line may run this far into the vertex of a label, which includes free space. With a stricter limit, more lines would
 * bend late and run into others.
 */
const MAX_LABEL_OVERLAP = 6

export function writeEdgePoints(
  positionedGraph: PositionedGraph,
  vertices: readonly LayoutVertex[],
  edges: readonly LayoutEdge[],
): void {
  const { chains, xs, bands, straightened, tracks, graph } = positionedGraph
  const hasBoxes = new Uint8Array(bands.top.length)
  for (const vertex of vertices) hasBoxes[vertex.rank] = 1
  /** The vertices on whose ranks the current edge may bend, and the index of the first of their two points. */
  let earlyBends: [dummy: number, at: number][] = []
  const addDummyPoints = (points: number[], dummy: number) => {
    const rank = graph.RANK[dummy]!
    const top = bands.top[rank]!
    const height = bands.bottom[rank]! - top
    // On a rank that contains labels but no boxes, a curve may begin to bend before it has left the rank.
    const inset = positionedGraph.curved && graph.KIND[dummy] === 1 && !hasBoxes[rank] ? height / 4 : 0
    if (inset > 0 && !positionedGraph.straight) earlyBends.push([dummy, points.length])
    points.push(xs[dummy]!, top + inset)
    if (height > 0) points.push(xs[dummy]!, top + height - inset)
  }

  for (let e = 0; e < edges.length; e++) {
    const edge = edges[e]!
    const { tail, head, tailDx, headDx, reversed } = edge
    const above = vertices[reversed ? head : tail]!
    const below = vertices[reversed ? tail : head]!
    earlyBends = []
    const points = [above.x + (reversed ? headDx : tailDx), above.y + above.h / 2]
    const firstRun = tracks ? tracks.runs.start[e]! : 0
    const endRun = tracks ? tracks.runs.start[e + 1]! : 0
    for (let run = firstRun; run < endRun; run++) {
      addRunPoints(points, positionedGraph, run)
      const dummy = tracks!.runs.lower[run]!
      if (dummy >= 0) addDummyPoints(points, dummy)
    }
    const firstDummy = chains.firstDummy[e]!
    if (firstRun === endRun && firstDummy >= 0) {
      for (let dummy = firstDummy; dummy < firstDummy + chains.span[e]! - 1; dummy++) {
        if (!straightened[dummy]) addDummyPoints(points, dummy)
      }
    }
    points.push(below.x + (reversed ? tailDx : headDx), below.y - below.h / 2)
    for (const [dummy, at] of earlyBends) {
      if (hitsLabel(positionedGraph, dummy, points, at, at - 2))
        points[at + 1] = bands.top[graph.RANK[dummy]!]!
      if (hitsLabel(positionedGraph, dummy, points, at + 2, at + 4))
        points[at + 3] = bands.bottom[graph.RANK[dummy]!]!
    }
    const last = points.length - 2
    if (mustLeaveRankStraight(positionedGraph, vertices, reversed ? tail : head, points, last, last - 2))
      points.splice(last, 0, points[last]!, bands.top[below.rank]!)
    if (mustLeaveRankStraight(positionedGraph, vertices, reversed ? head : tail, points, 0, 2))
      points.splice(2, 0, points[0]!, bands.bottom[above.rank]!)
    edge.points = reversed ? reversePoints(points) : points
    placeLabel(positionedGraph, edge, chains.labelVertex[e]!)
  }
}

/**
 * Whether a line must leave the rank of its vertex before it bends. `at` and `next` are the indices in `points` of the
 * line's end and of the point next to it.
 */
function mustLeaveRankStraight(
  positionedGraph: PositionedGraph,
  vertices: readonly LayoutVertex[],
  vertex: number,
  points: readonly number[],
  at: number,
  next: number,
): boolean {
  const { rank } = vertices[vertex]!
  const border = next > at ? positionedGraph.bands.bottom[rank]! : positionedGraph.bands.top[rank]!
  if (
    positionedGraph.curved &&
    positionedGraph.crowded &&
    Math.abs(border - points[at + 1]!) > MAX_BENT_EXIT_DISTANCE
  )
    return true
  return hitsNeighbor(positionedGraph, vertices, vertex, points[at]!, points[next]!, points[next + 1]!)
}

/** Whether a line that begins at `x` would run behind a taller neighbor if it bent immediately. */
function hitsNeighbor(
  { graph: { order, pos, layerStart }, straight }: PositionedGraph,
  vertices: readonly LayoutVertex[],
  vertex: number,
  x: number,
  toX: number,
  toY: number,
): boolean {
  const { rank, y, h } = vertices[vertex]!
  const distance = Math.abs(toX - x)
  const height = Math.abs(toY - y) - h / 2
  const step = toX < x ? -1 : 1
  const first = layerStart[rank]! + pos[vertex]! + step
  for (let at = first; at >= layerStart[rank]! && at < layerStart[rank + 1]!; at += step) {
    const other = vertices[order[at]!]
    if (!other) continue
    const part = (Math.abs(other.x - x) - other.w / 2 - BOX_CLEARANCE) / distance
    if (part >= 1) return false
    const reach = other.h / 2 + (toY > y ? other.y - y : y - other.y) - h / 2 + BOX_CLEARANCE
    const depth = straight ? part * height : graphEdgeCurveYAt(Math.max(0, part), distance, height)
    if (reach > BOX_CLEARANCE && depth < reach) return true
  }
  return false
}

/**
 * Whether a curve that begins to bend on a rank of labels would run behind a label there. `at` and `next` are the
 * indices in `points` of both ends of the curve.
 */
function hitsLabel(
  { graph: { KIND, RANK, W, order, pos, layerStart }, xs, bands }: PositionedGraph,
  dummy: number,
  points: readonly number[],
  at: number,
  next: number,
): boolean {
  const rank = RANK[dummy]!
  const [x, y, toX, toY] = [points[at]!, points[at + 1]!, points[next]!, points[next + 1]!]
  const distance = Math.abs(toX - x)
  const depthOfLabels = Math.abs((next > at ? bands.bottom[rank]! : bands.top[rank]!) - y)
  const markers = next === 0 || next === points.length - 2 ? 1 : 0
  const step = toX < x ? -1 : 1
  const first = layerStart[rank]! + pos[dummy]! + step
  for (let index = first; index >= layerStart[rank]! && index < layerStart[rank + 1]!; index += step) {
    const other = order[index]!
    const part = (Math.abs(xs[other]! - x) - W[other]! / 2 + MAX_LABEL_OVERLAP) / distance
    if (part >= 1) return false
    if (graphEdgeCurveYAt(Math.max(0, part), distance, Math.abs(toY - y), markers) >= depthOfLabels)
      return false
    if (KIND[other] === 2) return true
  }
  return false
}

/** Adds the points between both ends of a run. */
function addRunPoints(
  points: number[],
  { tracks, bands, curved, crowded }: PositionedGraph,
  run: number,
): void {
  const { runs, gaps } = tracks!
  const track = runs.track[run]!
  if (track >= 0 && (!curved || crowded || runs.wide[run])) {
    const y = trackY(runs, gaps, bands, run, track, curved)
    const [from, to] = [runs.from[run]!, runs.to[run]!]
    const bend = Math.sign(to - from) * BEND_LENGTH
    const isLong = Math.abs(to - from) > 4 * BEND_LENGTH
    points.push(from, y, ...(curved && isLong ? [from + bend, y, to - bend, y] : []), to, y)
  } else if (track > 0) {
    // The curve begins at the level above. Up to there, the line runs straight down.
    points.push(runs.from[run]!, trackY(runs, gaps, bands, run, track - 1, curved))
  }
}

function placeLabel({ graph, xs, bands }: PositionedGraph, edge: LayoutEdge, vertex: number): void {
  if (edge.labelW <= 0) return
  if (vertex >= 0) {
    const rank = graph.RANK[vertex]!
    edge.labelX = xs[vertex]!
    edge.labelY = (bands.top[rank]! + bands.bottom[rank]!) / 2
  } else {
    const { points } = edge
    edge.labelX = (points[0]! + points[points.length - 2]!) / 2
    edge.labelY = (points[1]! + points[points.length - 1]!) / 2
  }
}

function reversePoints(points: readonly number[]): number[] {
  const turned: number[] = []
  for (let at = points.length - 2; at >= 0; at -= 2) turned.push(points[at]!, points[at + 1]!)
  return turned
}
