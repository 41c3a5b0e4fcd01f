// The second half of the layered layout. When the ranks and their order are final, it places all vertices and routes
// the edges.

import type { SegmentsByEdge } from './buildLayerGraph.ts'
import { findPassThroughRanks } from './edgeSegments.ts'
import type {
  LayeredResult,
  LayerGraph,
  LayoutEdge,
  LayoutOptions,
  LayoutVertex,
} from './layeredLayoutTypes.ts'
import { alignChainsToPorts } from './ports/alignChains.ts'
import { alignPinnedEndNodes } from './ports/pinnedEnds.ts'
import { countFreeEnds, type SlidableEdgeEnds, spreadPortOffsets } from './ports/portGaps.ts'
import { refinePortOffsets } from './ports/refinePorts.ts'
import { removeSmallJogs } from './ports/smallJogs.ts'
import { computeRankGaps, computeRankVerticalBounds, type RankVerticalBounds } from './rankGaps.ts'
import { collectEdgeRuns, joinPassThroughGaps } from './routes/edgeRunsBetweenRanks.ts'
import { assignEdgeTracks, enlargeRankGapsForTracks } from './routes/edgeTracksBetweenRanks.ts'
import { hasMergedEdges } from './routes/mergedEdges.ts'
import { haveShallowCrossings } from './routes/shallowCrossings.ts'
import { straightenAcrossLabelRanks, straightenPassThroughBundles } from './routes/straighten.ts'
import { type PositionedGraph, writeEdgePoints } from './routes/writeEdgePoints.ts'
import { assignXCoordinates } from './xCoordinates.ts'

/**
 * Whether edges that run far sideways between two ranks may get separate heights (levels). Straight edges get them only
 * in a crowded drawing, or if they would otherwise look like one line.
 */
const hasTrackLevels = ({ ports }: SegmentsByEdge, { straight, levels, crowded = false }: LayoutOptions) =>
  ports ? crowded || !straight : levels === true && crowded

export function placeAndRoute(
  graph: LayerGraph,
  chains: SegmentsByEdge,
  vertices: readonly LayoutVertex[],
  edges: readonly LayoutEdge[],
  rankStep: 1 | 2,
  options: LayoutOptions,
): LayeredResult {
  const { ports } = chains
  // Edges without steps. They may also be straight.
  const curved = !options.tracks
  if (ports) spreadPortOffsets(graph, vertices, ports)
  const xs = assignXCoordinates(graph, options)
  const passRanks = findPassThroughRanks(graph)
  if (ports) {
    const counts = countFreeEnds(graph, ports)
    alignChainsToPorts(graph, xs, counts, options, passRanks)
    refinePortOffsets(graph, vertices, xs, ports, counts, passRanks)
    removeSmallJogs(graph, xs, passRanks, options)
    copyPortOffsetsToEdges(graph, chains, edges)
  }
  alignPinnedEndNodes(graph, xs, passRanks)
  const draw = (mayCrossLabels: boolean, routeOptions = options) =>
    routeEdges(graph, chains, vertices, edges, xs.slice(), passRanks, rankStep, routeOptions, mayCrossLabels)
  const { size, acrossLabels } = draw(!(options.crowded && hasTrackLevels(chains, options)))
  if (!curved) return size
  if (!ports) {
    const needsLevels = options.levels && !options.crowded && haveShallowCrossings(edges)
    return needsLevels ? draw(false, { ...options, crowded: true }).size : size
  }
  if (options.straight) {
    const haveMerged = !options.crowded && hasMergedEdges(edges, [...edges.keys()], 0, true)
    return haveMerged ? draw(false, { ...options, crowded: true }).size : size
  }
  return hasMergedEdges(edges, acrossLabels, 2 * (options.headRoom ?? 0)) ? draw(false).size : size
}

/**
 * Routes the edges and places the vertices. `mayCrossLabels` lets long edges run straight past labels, without a
 * separate height (level) for running sideways.
 */
function routeEdges(
  graph: LayerGraph,
  chains: SegmentsByEdge,
  vertices: readonly LayoutVertex[],
  edges: readonly LayoutEdge[],
  xs: Float64Array,
  passRanks: Uint8Array | undefined,
  rankStep: 1 | 2,
  options: LayoutOptions,
  mayCrossLabels: boolean,
): { size: LayeredResult; acrossLabels: number[] } {
  const { ports } = chains
  const curved = !options.tracks
  const straightened = new Uint8Array(graph.n)
  let acrossLabels: number[] = []
  if (curved) {
    const spread = options.apart ? 0 : options.edgeSep
    if (passRanks) straightenPassThroughBundles(graph, xs, passRanks, chains, spread, straightened)
    if (mayCrossLabels)
      acrossLabels = straightenAcrossLabelRanks(graph, xs, chains, options.edgeSep, straightened)
  }
  const width = shiftToZero(graph, xs)

  const hasTracks = !curved || hasTrackLevels(chains, options)
  const gaps = computeRankGaps(graph, chains, xs, rankStep, options, hasTracks)
  let tracks: PositionedGraph['tracks']
  if (hasTracks) {
    const runGaps = joinPassThroughGaps(gaps, passRanks)
    const runs = collectEdgeRuns(graph, chains, xs, passRanks, straightened, runGaps, curved)
    assignEdgeTracks(runs, runGaps, curved)
    enlargeRankGapsForTracks(gaps, runGaps, options.rankSep, curved)
    tracks = { runs, gaps: runGaps }
  }
  const bands = computeRankVerticalBounds(chains, gaps)
  placeVertices(graph, vertices, xs, bands, ports)
  const straight = options.straight === true
  const crowded = options.crowded === true && ports !== undefined
  writeEdgePoints(
    { graph, chains, xs, bands, straightened, tracks, curved, straight, crowded },
    vertices,
    edges,
  )
  return { size: { width, height: bands.bottom[graph.maxRank]! }, acrossLabels }
}

/** Copies the final positions of the edges' ends to `tailDx` and `headDx`. */
function copyPortOffsetsToEdges(
  { EFD, ETD }: LayerGraph,
  { firstSegment, lastSegment }: SegmentsByEdge,
  edges: readonly LayoutEdge[],
): void {
  for (let e = 0; e < edges.length; e++) {
    if (firstSegment[e]! < 0) continue
    const edge = edges[e]!
    const upper = EFD[firstSegment[e]!]!
    const lower = ETD[lastSegment[e]!]!
    edge.tailDx = edge.reversed ? lower : upper
    edge.headDx = edge.reversed ? upper : lower
  }
}

/** Moves all vertices so that the leftmost one begins at 0, and returns the total width. */
function shiftToZero({ W }: LayerGraph, xs: Float64Array): number {
  let left = Number.POSITIVE_INFINITY
  let right = Number.NEGATIVE_INFINITY
  for (let vertex = 0; vertex < xs.length; vertex++) {
    left = Math.min(left, xs[vertex]! - W[vertex]! / 2)
    right = Math.max(right, xs[vertex]! + W[vertex]! / 2)
  }
  for (let vertex = 0; vertex < xs.length; vertex++) xs[vertex]! -= left
  return right - left
}

/**
 * Centers vertices vertically in their rank. With `ports`, aligns them on the side of their edges instead, if all edges
 * of the rank lead up or all lead down.
 */
function placeVertices(
  { KIND, EF, ET }: LayerGraph,
  vertices: readonly LayoutVertex[],
  xs: Float64Array,
  { top, bottom }: RankVerticalBounds,
  ports: SlidableEdgeEnds | undefined,
): void {
  const hasEdgesBelow = new Uint8Array(top.length)
  const hasEdgesAbove = new Uint8Array(top.length)
  if (ports) {
    for (const upper of EF) if (KIND[upper] === 0) hasEdgesBelow[vertices[upper]!.rank] = 1
    for (const lower of ET) if (KIND[lower] === 0) hasEdgesAbove[vertices[lower]!.rank] = 1
  }
  for (let at = 0; at < vertices.length; at++) {
    const vertex = vertices[at]!
    const { rank, kind, h } = vertex
    vertex.x = xs[at]!
    if (kind !== 0 || hasEdgesBelow[rank] === hasEdgesAbove[rank]) vertex.y = (top[rank]! + bottom[rank]!) / 2
    else vertex.y = hasEdgesBelow[rank] ? bottom[rank]! - h / 2 : top[rank]! + h / 2
  }
}
