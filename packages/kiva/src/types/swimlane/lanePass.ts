// One pass of the lane layout: order within the ranks, widths of the lanes, places, and the first routes.
import type { LayoutOptions } from '../../layout/layered/records.ts'
import { MANY_SPACED_BOXES } from '../../layout/wayFinder.ts'
import { BEND_ROOM, type Ends, mostPassing, TRACK } from '../../layout/ways.ts'
import { isMirrored, LaneFrame } from './laneFrame.ts'
import { type LaneEdge, type LaneGraph, lowerEnd, upperEnd } from './laneGraph.ts'
import { LANE_SEARCH_WORK_LIMIT, rerouteLaneEdges } from './laneRouter.ts'
import { placeNestedGroups, routeGroupEdges } from './nestedGroups.ts'

/**
 * The flags keep the index order of the graph's edges and lanes, the same shape as `routedIn` and
 * `marginsIn`, so one pass's result can be handed to the next.
 */
export interface LanePassResult {
  width: number
  height: number
  /** For each edge, whether it was given a route of its own. */
  routed: boolean[]
  /** For each lane, whether such a route runs in its margin. */
  margins: boolean[]
  /**
   * Estimated before rerouting and returned even when it exceeds the limit and the search is
   * skipped.
   */
  work: number
}

const LANE_TITLE_BAND_MIN_PX = 34
const LANE_ORDER_SWEEPS = 8
const PLACE_SWEEPS = 4
/** In longer layers, items may have to move past too many others. */
const MOST_MOVED = 64
/** Below the titles, for each edge that ends there. */
const TITLE_TRACK = 16
const MOST_TITLE_TRACKS = 8
/**
 * Counted over the whole graph: once the total is higher, no edge gets dummies, not just the ones
 * beyond the limit.
 */
const LANE_DUMMY_BUDGET = 20_000
const LANE_CHANNEL_MARGIN_MIN_PX = 20
const LANE_RANK_GAP_DIVISOR = 3
const ROUTED_LABEL_ROOM = 40
/**
 * Centres closer than this count as a straight step when the gaps are set.
 */
const SAME_PLACE = 0.5

/** An item of the diagram, or the place where a long edge crosses a rank. */
interface Placed {
  lane: number
  rank: number
  across: number
  along: number
  isDummy: boolean
  /** How many were placed before it. */
  index: number
  /**
   * Centre across the lanes, measured from the start of the first lane, not of its own lane.
   */
  at: number
  key: number
  /**
   * Index within the whole layer, counted across all its lanes.
   */
  position: number
  before: Placed[]
  after: Placed[]
}

/**
 * Fixes places across the lanes first, since the gaps along them depend on how far edges shift
 * sideways. Writes its results into the graph's nodes and links as well as returning the flags.
 */
export function laneLayoutPass(
  graph: LaneGraph,
  options: LayoutOptions,
  routedIn: readonly boolean[],
  marginsIn: readonly boolean[],
): LanePassResult {
  const { items, edges, laneCount, lanes, leastWidths, nodes, links, step, mostPadding } = graph
  const paddings = graph.paddings.map((padding, lane) =>
    marginsIn[lane] ? Math.max(padding, LANE_CHANNEL_MARGIN_MIN_PX) : padding,
  )
  // Items come first and in their own order, so `placed[i]` is item `i`. Dummies are only appended
  // after them, and the later lookups by item index rely on that.
  const placed = items.map(({ lane, rank, across, along }, index) =>
    newPlaced(index, lane, rank, across, along, false),
  )
  const chains = linkItems(graph, placed, routedIn)
  const layers = layersOf(placed)
  orderLayers(layers)

  // ---- Across the lanes
  const gapBetween = (a: Placed, b: Placed) => (a.isDummy || b.isDummy ? options.edgeSep : options.nodeSep)
  const runsOfLayers = layers.map(runsOf)
  const runs = runsOfLayers.flat()
  // The least width includes both paddings, the inner width doesn't: 200 with a padding of 20
  // leaves 160.
  const inner = Array.from({ length: laneCount }, (_, lane) =>
    Math.max(0, (leastWidths[lane] ?? 0) - 2 * paddings[lane]!),
  )
  const lengthOf = (run: readonly Placed[]) =>
    run.reduce((sum, item, i) => sum + item.across + (i > 0 ? gapBetween(run[i - 1]!, item) : 0), 0)
  for (const run of runs) {
    const { lane } = run[0]!
    inner[lane] = Math.max(inner[lane]!, lengthOf(run))
  }
  // Holds one entry more than there are lanes, so `starts[lane + 1]` is always the end of a lane.
  // Inner widths of 100 and 60 with paddings of 10 give 0, 120, 200.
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
  // Removes overlaps without changing the order. The first loop pushes items forward, perhaps past
  // the lane's end, and the second pulls them back. Two items 40 wide with a gap of 10, both
  // wanting centre 50 in a space from 0 to 100, go to 50 and 100, then to 30 and 80. The second
  // loop can't push past the start, because the inner width is at least the length of the longest
  // run.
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
  sweepLayers(runsOfLayers, PLACE_SWEEPS, (layer, side) => {
    for (const run of layer) {
      for (const item of run) {
        let sum = 0
        let count = 0
        for (const { lane, at } of item[side]) {
          // Neighbours in other lanes would only drag the item towards the border of its lane. An
          // item with none in its own lane keeps its place.
          if (lane !== item.lane) continue
          sum += at
          count++
        }
        if (count > 0) item.at = sum / count
      }
      settle(run)
    }
  })

  // ---- Along the lanes
  const band =
    lanes.length === 0 ? 0 : Math.max(LANE_TITLE_BAND_MIN_PX, ...lanes.map(lane => nodes[lane]!.padTop))
  const gaps = rankGaps(graph, placed, chains, routedIn, layers.length, options.rankSep / step)
  const tops: number[] = []
  const bottoms: number[] = []
  const titleRoom = titleRoomOf(graph)
  const [roomBefore, roomBehind] = isMirrored(graph) ? [0, titleRoom] : [titleRoom, 0]
  let cursor = band + mostPadding + roomBefore
  layers.forEach((layer, rank) => {
    tops.push(cursor)
    // A rank that holds only dummies without labels has no depth, so its top and bottom are equal.
    cursor += layer.reduce((deepest, { along }) => Math.max(deepest, along), 0)
    bottoms.push(cursor)
    // There is one gap fewer than there are ranks, so the last rank adds nothing.
    cursor += gaps[rank] ?? 0
  })
  const frame = new LaneFrame(graph, {
    band,
    length: cursor + mostPadding + roomBehind,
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
    // The line runs between the facing sides of the two items: from a centre at 100 with a size of
    // 40 it starts at 120.
    const [start, end] = [a.along + items[from]!.along / 2, b.along - items[to]!.along / 2]
    const { dummies, label } = chains[index]!
    const link = links[edge.link]!
    const axis = graph.isLevel ? 1 : 0
    const goTo = (across: number, along: number) => {
      const [x, y] = frame.toScreen(across, along)
      link.route.push(x, y, axis)
    }
    // Points follow the direction of the edge. A reversed edge runs from the later rank to the
    // earlier one, so it enters each rank at the bottom and takes the dummies backwards.
    const [entered, left] = edge.reversed ? [bottoms, tops] : [tops, bottoms]
    if (edge.reversed) goTo(b.across, end)
    else goTo(a.across, start)
    for (const { at, rank } of edge.reversed ? dummies.toReversed() : dummies) {
      goTo(at, entered[rank]!)
      // On a rank without depth, the second point would be the same as the first.
      if (bottoms[rank]! > tops[rank]!) goTo(at, left[rank]!)
    }
    if (edge.reversed) goTo(a.across, start)
    else goTo(b.across, end)
    ;[link.labelX, link.labelY] = label
      ? frame.toScreen(label.at, (tops[label.rank]! + bottoms[label.rank]!) / 2)
      : frame.toScreen((a.across + b.across) / 2, (start + end) / 2)
  })
  routeGroupEdges(graph)

  // Each point of a route takes three numbers: x, y and the axis.
  const routePoints = links.reduce((sum, { route }) => sum + route.length / 3, 0)
  // Those of groups are led, too.
  const joining = links.filter(({ src, dst }) => src !== dst).length
  const work = joining * (items.length + links.length + routePoints)
  const flags =
    work <= LANE_SEARCH_WORK_LIMIT
      ? rerouteLaneEdges(graph, frame)
      : { routed: edges.map(() => false), margins: paddings.map(() => false) }
  return { ...frame.screenSize(), ...flags, work }
}

/**
 * Three links with a longest label of 20 need 3 * 16 + 20 = 68. From eight links on, the tracks
 * stay at 128; without links the result is 0.
 */
function titleRoomOf({ titleLinks, isLevel }: LaneGraph): number {
  const label = titleLinks.reduce((most, { labelW, labelH }) => Math.max(most, isLevel ? labelW : labelH), 0)
  return TITLE_TRACK * Math.min(titleLinks.length, MOST_TITLE_TRACKS) + label
}

interface Chain {
  dummies: Placed[]
  /** The one that keeps room for the edge's label. */
  label?: Placed
}

function newPlaced(
  index: number,
  lane: number,
  rank: number,
  across: number,
  along: number,
  isDummy: boolean,
  before: Placed[] = [],
): Placed {
  return { index, lane, rank, across, along, isDummy, at: 0, key: 0, position: 0, before, after: [] }
}

/** Joins the items by their edges, through a dummy on each rank between them. */
function linkItems({ edges, step }: LaneGraph, placed: Placed[], routedIn: readonly boolean[]): Chain[] {
  const spanOf = (edge: LaneEdge) => placed[lowerEnd(edge)]!.rank - placed[upperEnd(edge)]!.rank
  // An edge that spans four ranks needs three dummies. Edges that were routed before need none.
  const wanted = edges.reduce((sum, edge, i) => sum + (routedIn[i] ? 0 : spanOf(edge) - 1), 0)
  const join = (from: Placed, to: Placed) => {
    from.after.push(to)
    to.before.push(from)
  }
  return edges.map((edge, index) => {
    const [start, end, span] = [placed[upperEnd(edge)]!, placed[lowerEnd(edge)]!, spanOf(edge)]
    // Even without dummies the two ends are joined, so they still attract each other in the
    // sweeps.
    if (wanted > LANE_DUMMY_BUDGET || span < 2 || routedIn[index]) {
      join(start, end)
      return { dummies: [] }
    }
    const middle = start.rank + Math.floor(span / 2)
    // With a step of 2, labels go on odd ranks: from rank 0 over a span of 4 the middle is 2, so
    // the label goes on rank 1. No rank equals -1, so edges without a label never match.
    const labelRank = edge.labelW > 0 ? (step === 2 && middle % 2 === 0 ? middle - 1 : middle) : -1
    const chain: Chain = { dummies: [] }
    let last = start
    for (let rank = start.rank + 1; rank < end.rank; rank++) {
      // Spreads the change of lane evenly over the ranks: from lane 0 to 3 over a span of 4, the
      // dummies are in lanes 1, 2 and 2.
      const lane = start.lane + Math.round(((end.lane - start.lane) * (rank - start.rank)) / span)
      const isLabel = rank === labelRank
      const [across, along] = isLabel ? [edge.labelW, edge.labelH] : [0, 0]
      // Most of what is placed are these: a list that begins with its one item takes the least room.
      const dummy = newPlaced(placed.length, lane, rank, across, along, true, [last])
      // An item can have several edges, so its list is extended; a dummy has just one neighbour on
      // each side.
      if (last === start) start.after.push(dummy)
      else last.after = [dummy]
      placed.push(dummy)
      if (isLabel) chain.label = dummy
      chain.dummies.push(dummy)
      last = dummy
    }
    join(last, end)
    return chain
  })
}

// ---- Ranks

function layersOf(placed: readonly Placed[]): Placed[][] {
  const last = placed.reduce((most, { rank }) => Math.max(most, rank), 0)
  // Ranks without items keep an empty layer, so that the index of a layer is its rank.
  const layers = Array.from({ length: last + 1 }, (): Placed[] => [])
  for (const item of placed) layers[item.rank]!.push(item)
  return layers
}

/** Down and up again, layer by layer, each time with the neighbours on the side that was just done. */
function sweepLayers<Layer>(
  layers: readonly Layer[],
  sweeps: number,
  visit: (layer: Layer, side: 'before' | 'after') => void,
): void {
  if (layers.length < 2) return
  for (let sweep = 0; sweep < sweeps; sweep++) {
    // With four layers, a sweep forward visits 1, 2, 3 and the next one 2, 1, 0. The outermost
    // layer is skipped because it has no neighbours on the side being read.
    if (sweep % 2 === 0) for (let rank = 1; rank < layers.length; rank++) visit(layers[rank]!, 'before')
    else for (let rank = layers.length - 2; rank >= 0; rank--) visit(layers[rank]!, 'after')
  }
}

/**
 * Comparing lanes first keeps each lane's items together, which `runsOf` needs. The index settles
 * ties, so both ways of sorting give the same order.
 */
const compare = (a: Placed, b: Placed) => a.lane - b.lane || a.key - b.key || a.index - b.index

/** Most are nearly in order already, and each item only moves past a few. */
function moveInOrder(layer: Placed[]): void {
  for (let at = 1; at < layer.length; at++) {
    const item = layer[at]!
    let place = at
    for (; place > 0 && compare(layer[place - 1]!, item) > 0; place--) layer[place] = layer[place - 1]!
    layer[place] = item
  }
}

/** Lanes stand side by side in every layer; within each, items go where their neighbours are. */
function orderLayers(layers: readonly Placed[][]): void {
  const sort = (layer: Placed[]) => {
    if (layer.length > MOST_MOVED) layer.sort(compare)
    else moveInOrder(layer)
    // Must follow every sort, because the next layer's keys are computed from these positions.
    for (let position = 0; position < layer.length; position++) layer[position]!.position = position
  }
  for (const layer of layers) {
    for (let position = 0; position < layer.length; position++) layer[position]!.key = position
    sort(layer)
  }
  sweepLayers(layers, LANE_ORDER_SWEEPS, (layer, side) => {
    for (const item of layer) {
      const near = item[side]
      let sum = 0
      for (const { position } of near) sum += position
      // Neighbours at positions 2 and 5 give a key of 3.5. Without neighbours on this side, the
      // item's current position serves as its key.
      item.key = near.length > 0 ? sum / near.length : item.position
    }
    sort(layer)
  })
}

/** The items of a layer, lane by lane. */
function runsOf(layer: readonly Placed[]): Placed[][] {
  const runs: Placed[][] = []
  let run: Placed[] = []
  for (const item of layer) {
    // The first item finds an empty run and so starts a new one. Runs are therefore never empty,
    // and callers can read `run[0]` without a check.
    if (run[0]?.lane === item.lane) run.push(item)
    else {
      run = [item]
      runs.push(run)
    }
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
    // Gaps only ever grow here, so the largest need wins whatever the order of the calls.
    gaps[rank] = Math.max(gaps[rank]!, gap)
  }
  if (items.length >= MANY_SPACED_BOXES) {
    // Edges that lead around nodes run side by side here.
    const places: number[] = []
    // Turns centres into places in a row: items at 80, 10 and 50 get places 2, 0 and 1.
    const across = [...items.keys()].sort((a, b) => placed[a]!.at - placed[b]!.at)
    across.forEach((item, place) => {
      places[item] = place
    })
    const lines = gaps.map((): Ends[] => [])
    for (const edge of edges) {
      const line = { from: places[edge.tail]!, to: places[edge.head]! }
      // An edge from rank 1 to 4 counts in gaps 1 and 3, next to its ends, and an edge between
      // adjacent ranks counts once. This requires the lower end to be on a later rank than the
      // upper one.
      const [first, last] = [items[upperEnd(edge)]!.rank, items[lowerEnd(edge)]!.rank - 1]
      lines[first]!.push(line)
      if (last !== first) lines[last]!.push(line)
    }
    lines.forEach((ends, rank) => {
      widen(rank, 2 * BEND_ROOM + TRACK * mostPassing(ends, items.length))
    })
  }
  // Without routed edges every gap already has at least its whole size.
  if (!hasRouted) return gaps
  edges.forEach((edge, index) => {
    const [from, to] = [upperEnd(edge), lowerEnd(edge)]
    const [start, end] = [items[from]!.rank, items[to]!.rank]
    const span = end - start
    const { dummies } = chains[index]!
    if (routedIn[index]) {
      if (edge.labelH <= 0 || span > step) return
      const shallow = Math.min(items[from]!.along, items[to]!.along)
      // Spreads the label's need over the ranks it spans: a label 20 high between items at least
      // 40 deep, over a span of 2, needs (20 + 40 - 20) / 2 = 20 per gap.
      const gap = Math.min(whole, (edge.labelH + ROUTED_LABEL_ROOM - shallow / 2) / span)
      for (let rank = start; rank < end; rank++) widen(rank, gap)
    } else if (dummies.length === 0 || span <= step * edge.minlen) {
      for (let rank = start; rank < end; rank++) widen(rank, whole)
    } else {
      // A long edge needs the whole gap only where it moves sideways or changes lane. With centres
      // at 100, 100.3 and 140 in one lane, only the second step widens its gap.
      const chain = [placed[from]!, ...dummies, placed[to]!]
      for (let i = 1; i < chain.length; i++) {
        const [before, after] = [chain[i - 1]!, chain[i]!]
        if (before.lane !== after.lane || Math.abs(before.at - after.at) >= SAME_PLACE)
          widen(before.rank, whole)
      }
    }
  })
  return gaps
}
