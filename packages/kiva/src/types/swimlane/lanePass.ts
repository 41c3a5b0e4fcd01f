// One pass of the lane layout: order within the ranks, widths of the lanes, places, and the first routes.
import type { LayoutOptions } from '../../layout/layered/records.ts'
import { MANY_SPACED_BOXES } from '../../layout/wayFinder.ts'
import { BEND_ROOM, type Ends, mostPassing, TRACK } from '../../layout/ways.ts'
import { LaneFrame } from './laneFrame.ts'
import { type LaneEdge, type LaneGraph, lowerEnd, upperEnd } from './laneGraph.ts'
import { LANE_REROUTE_WORK_BUDGET, rerouteLaneEdges } from './laneRouter.ts'
import { placeNestedGroups, routeGroupEdges } from './nestedGroups.ts'

export interface LanePassResult {
  width: number
  height: number
  /** For each edge, whether it was given a route of its own. */
  routed: boolean[]
  /** For each lane, whether such a route runs in its margin. */
  margins: boolean[]
  work: number
}

const LANE_TITLE_BAND_MIN_PX = 34
const LANE_ORDER_SWEEPS = 8
const PLACE_SWEEPS = 4
const LANE_DUMMY_BUDGET = 20_000
const LANE_CHANNEL_MARGIN_MIN_PX = 20
const LANE_RANK_GAP_DIVISOR = 3
const ROUTED_LABEL_ROOM = 40
const SAME_PLACE = 0.5

/** An item of the diagram, or the place where a long edge crosses a rank. */
interface Placed {
  lane: number
  rank: number
  across: number
  along: number
  isDummy: boolean
  at: number
  key: number
  position: number
  before: number[]
  after: number[]
}

export function laneLayoutPass(
  graph: LaneGraph,
  options: LayoutOptions,
  routedIn: readonly boolean[],
  marginsIn: readonly boolean[],
): LanePassResult {
  const { items, edges, laneCount, lanes, nodes, links, step, mostPadding } = graph
  const paddings = graph.paddings.map((padding, lane) =>
    marginsIn[lane] ? Math.max(padding, LANE_CHANNEL_MARGIN_MIN_PX) : padding,
  )
  const placed = items.map(
    ({ lane, rank, across, along }): Placed => ({
      ...{ lane, rank, across, along, isDummy: false },
      ...{ at: 0, key: 0, position: 0, before: [], after: [] },
    }),
  )
  const chains = linkItems(graph, placed, routedIn)
  const layers = layersOf(placed)
  orderLayers(layers, placed)

  // ---- Across the lanes
  const gapBetween = (a: Placed, b: Placed) => (a.isDummy || b.isDummy ? options.edgeSep : options.nodeSep)
  const runs = layers.flatMap(layer => runsOf(layer, placed))
  const inner = Array.from({ length: laneCount }, (_, lane) => {
    const node = nodes[lanes[lane] ?? -1]
    return node ? Math.max(0, node.minW - 2 * paddings[lane]!) : 0
  })
  const lengthOf = (run: readonly Placed[]) =>
    run.reduce((sum, item, i) => sum + item.across + (i > 0 ? gapBetween(run[i - 1]!, item) : 0), 0)
  for (const run of runs) {
    const { lane } = run[0]!
    inner[lane] = Math.max(inner[lane]!, lengthOf(run))
  }
  const starts = [0]
  inner.forEach((width, lane) => {
    starts.push(starts[lane]! + width + 2 * paddings[lane]!)
  })

  for (const run of runs) {
    const { lane } = run[0]!
    let edge = (starts[lane]! + starts[lane + 1]! - lengthOf(run)) / 2
    run.forEach((item, i) => {
      if (i > 0) edge += gapBetween(run[i - 1]!, item)
      item.at = edge + item.across / 2
      edge += item.across
    })
  }
  const settle = (run: readonly Placed[]) => {
    const { lane } = run[0]!
    let edge = starts[lane]! + paddings[lane]!
    run.forEach((item, i) => {
      if (i > 0) edge += gapBetween(run[i - 1]!, item)
      item.at = Math.max(item.at, edge + item.across / 2)
      edge = item.at + item.across / 2
    })
    let limit = starts[lane + 1]! - paddings[lane]!
    for (let i = run.length - 1; i >= 0; i--) {
      const item = run[i]!
      item.at = Math.min(item.at, limit - item.across / 2)
      limit = item.at - item.across / 2 - (i > 0 ? gapBetween(run[i - 1]!, item) : 0)
    }
  }
  sweepLayers(layers, PLACE_SWEEPS, (layer, neighboursOf) => {
    const targets = layer.map(index => {
      const item = placed[index]!
      const near = neighboursOf(item).filter(other => placed[other]!.lane === item.lane)
      return near.length > 0 ? near.reduce((sum, other) => sum + placed[other]!.at, 0) / near.length : item.at
    })
    layer.forEach((index, i) => {
      placed[index]!.at = targets[i]!
    })
    for (const run of runsOf(layer, placed)) settle(run)
  })

  // ---- Along the lanes
  const band =
    lanes.length === 0 ? 0 : Math.max(LANE_TITLE_BAND_MIN_PX, ...lanes.map(lane => nodes[lane]!.padTop))
  const gaps = rankGaps(graph, placed, chains, routedIn, layers.length, options.rankSep / step)
  const tops: number[] = []
  const bottoms: number[] = []
  let cursor = band + mostPadding
  layers.forEach((layer, rank) => {
    tops.push(cursor)
    cursor += layer.reduce((deepest, index) => Math.max(deepest, placed[index]!.along), 0)
    bottoms.push(cursor)
    cursor += gaps[rank] ?? 0
  })
  const frame = new LaneFrame(graph, {
    band,
    length: cursor + mostPadding,
    starts,
    paddings,
    places: items.map((_, index) => {
      const { at, rank } = placed[index]!
      return { across: at, along: (tops[rank]! + bottoms[rank]!) / 2 }
    }),
  })
  frame.placeNodes()
  placeNestedGroups(graph)

  // ---- Routes
  for (const link of links) link.route = []
  edges.forEach((edge, index) => {
    const [from, to] = [upperEnd(edge), lowerEnd(edge)]
    const [a, b] = [frame.places[from]!, frame.places[to]!]
    const points: [number, number][] = [[a.across, a.along + items[from]!.along / 2]]
    let label: [number, number] | undefined
    for (const dummy of chains[index]!.dummies) {
      const { at, rank } = placed[dummy]!
      points.push([at, tops[rank]!])
      if (bottoms[rank]! > tops[rank]!) points.push([at, bottoms[rank]!])
      if (dummy === chains[index]!.label) label = [at, (tops[rank]! + bottoms[rank]!) / 2]
    }
    points.push([b.across, b.along - items[to]!.along / 2])
    if (edge.reversed) points.reverse()
    const link = links[edge.link]!
    const axis = graph.isLevel ? 1 : 0
    link.route = points.flatMap(([across, along]) => [...frame.toScreen(across, along), axis])
    const [start, end] = [points[0]!, points.at(-1)!]
    const [x, y] = frame.toScreen(...(label ?? [(start[0] + end[0]) / 2, (start[1] + end[1]) / 2]))
    link.labelX = x
    link.labelY = y
  })
  routeGroupEdges(graph)

  const routePoints = links.reduce((sum, { route }) => sum + route.length / 3, 0)
  const work = edges.length * (items.length + links.length + routePoints)
  const flags =
    work <= LANE_REROUTE_WORK_BUDGET
      ? rerouteLaneEdges(graph, frame, work)
      : { routed: edges.map(() => false), margins: paddings.map(() => false) }
  return { ...frame.screenSize(), ...flags, work }
}

interface Chain {
  dummies: number[]
  /** The one that keeps room for the edge's label. */
  label?: number
}

/** Joins the items by their edges, through a dummy on each rank between them. */
function linkItems({ edges, step }: LaneGraph, placed: Placed[], routedIn: readonly boolean[]): Chain[] {
  const spanOf = (edge: LaneEdge) => placed[lowerEnd(edge)]!.rank - placed[upperEnd(edge)]!.rank
  const wanted = edges.reduce((sum, edge, i) => sum + (routedIn[i] ? 0 : spanOf(edge) - 1), 0)
  const join = (from: number, to: number) => {
    placed[from]!.after.push(to)
    placed[to]!.before.push(from)
  }
  return edges.map((edge, index) => {
    const [from, to, span] = [upperEnd(edge), lowerEnd(edge), spanOf(edge)]
    const [start, end] = [placed[from]!, placed[to]!]
    if (wanted > LANE_DUMMY_BUDGET || span < 2 || routedIn[index]) {
      join(from, to)
      return { dummies: [] }
    }
    const middle = start.rank + Math.floor(span / 2)
    const labelRank = edge.labelW > 0 ? (step === 2 && middle % 2 === 0 ? middle - 1 : middle) : -1
    const chain: Chain = { dummies: [] }
    let last = from
    for (let rank = start.rank + 1; rank < end.rank; rank++) {
      const dummy = placed.length
      const isLabel = rank === labelRank
      placed.push({
        lane: start.lane + Math.round(((end.lane - start.lane) * (rank - start.rank)) / span),
        rank,
        across: isLabel ? edge.labelW : 0,
        along: isLabel ? edge.labelH : 0,
        isDummy: true,
        ...{ at: 0, key: 0, position: 0, before: [], after: [] },
      })
      if (isLabel) chain.label = dummy
      chain.dummies.push(dummy)
      join(last, dummy)
      last = dummy
    }
    join(last, to)
    return chain
  })
}

// ---- Ranks

function layersOf(placed: readonly Placed[]): number[][] {
  const last = placed.reduce((most, { rank }) => Math.max(most, rank), 0)
  const layers = Array.from({ length: last + 1 }, (): number[] => [])
  placed.forEach(({ rank }, index) => {
    layers[rank]!.push(index)
  })
  return layers
}

/** Down and up again, layer by layer, each time with the neighbours on the side that was just done. */
function sweepLayers(
  layers: readonly number[][],
  sweeps: number,
  visit: (layer: number[], neighboursOf: (item: Placed) => readonly number[]) => void,
): void {
  if (layers.length < 2) return
  for (let sweep = 0; sweep < sweeps; sweep++) {
    if (sweep % 2 === 0)
      for (let rank = 1; rank < layers.length; rank++) visit(layers[rank]!, item => item.before)
    else for (let rank = layers.length - 2; rank >= 0; rank--) visit(layers[rank]!, item => item.after)
  }
}

/** Lanes stand side by side in every layer; within each, items go where their neighbours are. */
function orderLayers(layers: readonly number[][], placed: readonly Placed[]): void {
  const sort = (layer: number[]) => {
    layer.sort((a, b) => placed[a]!.lane - placed[b]!.lane || placed[a]!.key - placed[b]!.key || a - b)
    layer.forEach((index, position) => {
      placed[index]!.position = position
    })
  }
  for (const layer of layers) {
    layer.forEach((index, position) => {
      placed[index]!.key = position
    })
    sort(layer)
  }
  sweepLayers(layers, LANE_ORDER_SWEEPS, (layer, neighboursOf) => {
    for (const index of layer) {
      const item = placed[index]!
      const near = neighboursOf(item)
      item.key =
        near.length > 0
          ? near.reduce((sum, other) => sum + placed[other]!.position, 0) / near.length
          : item.position
    }
    sort(layer)
  })
}

/** The items of a layer, lane by lane. */
function runsOf(layer: readonly number[], placed: readonly Placed[]): Placed[][] {
  const runs: Placed[][] = []
  for (const index of layer) {
    const item = placed[index]!
    const run = runs.at(-1)
    if (run?.[0]?.lane === item.lane) run.push(item)
    else runs.push([item])
  }
  return runs
}

/** The space after each rank. Once edges have ways of their own, only those between the nodes need it whole. */
function rankGaps(
  { items, edges, step }: LaneGraph,
  placed: readonly Placed[],
  chains: readonly Chain[],
  routedIn: readonly boolean[],
  ranks: number,
  whole: number,
): number[] {
  const hasRouted = routedIn.includes(true)
  const gaps = Array.from({ length: ranks - 1 }, () => (hasRouted ? whole / LANE_RANK_GAP_DIVISOR : whole))
  const widen = (rank: number, gap: number) => {
    gaps[rank] = Math.max(gaps[rank]!, gap)
  }
  if (items.length >= MANY_SPACED_BOXES) {
    // Edges that lead around nodes run side by side here.
    const places: number[] = []
    const across = [...items.keys()].sort((a, b) => placed[a]!.at - placed[b]!.at)
    across.forEach((item, place) => {
      places[item] = place
    })
    const lines = gaps.map((): Ends[] => [])
    for (const edge of edges) {
      const line = { from: places[edge.tail]!, to: places[edge.head]! }
      const [first, last] = [items[upperEnd(edge)]!.rank, items[lowerEnd(edge)]!.rank - 1]
      lines[first]!.push(line)
      if (last !== first) lines[last]!.push(line)
    }
    lines.forEach((ends, rank) => {
      widen(rank, 2 * BEND_ROOM + TRACK * mostPassing(ends, items.length))
    })
  }
  if (!hasRouted) return gaps
  edges.forEach((edge, index) => {
    const [from, to] = [upperEnd(edge), lowerEnd(edge)]
    const [start, end] = [items[from]!.rank, items[to]!.rank]
    const span = end - start
    const { dummies } = chains[index]!
    if (routedIn[index]) {
      if (edge.labelH <= 0 || span > step) return
      const shallow = Math.min(items[from]!.along, items[to]!.along)
      const gap = Math.min(whole, (edge.labelH + ROUTED_LABEL_ROOM - shallow / 2) / span)
      for (let rank = start; rank < end; rank++) widen(rank, gap)
    } else if (dummies.length === 0 || span <= step * edge.minlen) {
      for (let rank = start; rank < end; rank++) widen(rank, whole)
    } else {
      const chain = [from, ...dummies, to].map(point => placed[point]!)
      for (let i = 1; i < chain.length; i++) {
        const [before, after] = [chain[i - 1]!, chain[i]!]
        if (before.lane !== after.lane || Math.abs(before.at - after.at) >= SAME_PLACE)
          widen(before.rank, whole)
      }
    }
  })
  return gaps
}
