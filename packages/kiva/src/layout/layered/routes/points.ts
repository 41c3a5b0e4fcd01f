// Writes the line and the label of each edge.
import type { EdgeChains } from '../chains.ts'
import type { Bands } from '../gaps.ts'
import type { LayerGraph, LayoutEdge, LayoutVertex } from '../records.ts'
import type { EdgeRuns, RunGaps } from './edgeRuns.ts'
import { trackY } from './tracks.ts'

/** A graph whose vertices have their places. */
export interface PlacedGraph {
  graph: LayerGraph
  chains: EdgeChains
  /** The first begins at 0. */
  xs: Float64Array
  bands: Bands
  /** Made vertices that lie on a straight line, and so need no point. */
  straightened: Uint8Array
  /** Without them edges go from one made vertex to the next. */
  tracks: { runs: EdgeRuns; gaps: RunGaps } | undefined
  curved: boolean
}

/**
 * Builds each edge's points from the upper vertex down, as x and y in turn, and turns them around
 * at the end if the edge is reversed, so that they run from tail to head.
 */
export function writeEdgePoints(
  placed: PlacedGraph,
  vertices: readonly LayoutVertex[],
  edges: readonly LayoutEdge[],
): void {
  const { chains, xs, bands, straightened, tracks, graph } = placed
  // Made vertices on ranks that also hold real vertices get no inset, so curves stay upright there
  // for the full height of the band.
  const holdsVertices = new Uint8Array(bands.top.length)
  for (const vertex of vertices) holdsVertices[vertex.rank] = 1
  const addDummy = (points: number[], dummy: number) => {
    const rank = graph.RANK[dummy]!
    const top = bands.top[rank]!
    const height = bands.bottom[rank]! - top
    // A curve has some room beside labels to begin its bend.
    const inset = placed.curved && graph.KIND[dummy] === 1 && !holdsVertices[rank] ? height / 4 : 0
    points.push(xs[dummy]!, top + inset)
    // A band from 100 to 140 with an inset of 10 gives points at 110 and 130; a band without
    // height gives a single point.
    if (height > 0) points.push(xs[dummy]!, top + height - inset)
  }

  for (let e = 0; e < edges.length; e++) {
    const edge = edges[e]!
    const { tail, head, tailDx, headDx, reversed } = edge
    const above = vertices[reversed ? head : tail]!
    const below = vertices[reversed ? tail : head]!
    const points = [above.x + (reversed ? headDx : tailDx), above.y + above.h / 2]
    // Without tracks both bounds are 0, so the loop is skipped and the made vertices are added
    // further down.
    const firstRun = tracks ? tracks.runs.start[e]! : 0
    const endRun = tracks ? tracks.runs.start[e + 1]! : 0
    for (let run = firstRun; run < endRun; run++) {
      addRun(points, placed, run)
      const dummy = tracks!.runs.lower[run]!
      // A negative value means that no made vertex follows the run; the end at the lower vertex is
      // added after the loops.
      if (dummy >= 0) addDummy(points, dummy)
    }
    const firstDummy = chains.firstDummy[e]!
    if (firstRun === endRun && firstDummy >= 0) {
      // An edge of span 3 has two made vertices, numbered in sequence from the first.
      for (let dummy = firstDummy; dummy < firstDummy + chains.span[e]! - 1; dummy++) {
        if (!straightened[dummy]) addDummy(points, dummy)
      }
    }
    points.push(below.x + (reversed ? tailDx : headDx), below.y - below.h / 2)
    // Must be set before the label is placed, which may read these points.
    edge.points = reversed ? turnAround(points) : points
    placeLabel(placed, edge, chains.labelVertex[e]!)
  }
}

/** What a run adds between both its ends. */
function addRun(points: number[], { tracks, bands, curved }: PlacedGraph, run: number): void {
  const { runs, gaps } = tracks!
  const track = runs.track[run]!
  // A negative track adds nothing, and neither does track 0 of a curve that isn't wide.
  if (track >= 0 && (!curved || runs.wide[run])) {
    const y = trackY(runs, gaps, bands, run, track, curved)
    points.push(runs.from[run]!, y, runs.to[run]!, y)
  } else if (track > 0) {
    // With track 2, the line runs straight down to level 1 and bends only from there.
    points.push(runs.from[run]!, trackY(runs, gaps, bands, run, track - 1, curved))
  }
}

function placeLabel({ graph, xs, bands }: PlacedGraph, edge: LayoutEdge, vertex: number): void {
  if (edge.labelW <= 0) return
  if (vertex >= 0) {
    const rank = graph.RANK[vertex]!
    edge.labelX = xs[vertex]!
    edge.labelY = (bands.top[rank]! + bands.bottom[rank]!) / 2
  } else {
    // Without a label vertex, the label sits midway between both ends, wherever the line bends.
    const { points } = edge
    edge.labelX = (points[0]! + points[points.length - 2]!) / 2
    edge.labelY = (points[1]! + points[points.length - 1]!) / 2
  }
}

function turnAround(points: readonly number[]): number[] {
  const turned: number[] = []
  // Steps back in pairs to keep x before y: 1, 2, 3, 4 becomes 3, 4, 1, 2.
  for (let at = points.length - 2; at >= 0; at -= 2) turned.push(points[at]!, points[at + 1]!)
  return turned
}
