// One pass of the swimlane layout: orders the items of each rank, then sets the widths of lanes, all positions, and the
// first routes. At the end, the router replaces the routes of edges between lanes, if there aren't too many edges.

import { MIN_DISTANT_BOXES_FOR_SHARED_CORRIDORS } from '../../layout/findRoutes.ts'
import type { LayoutOptions } from '../../layout/layered/layeredLayoutTypes.ts'
import {
  BOX_TO_BEND_DISTANCE,
  type LineEndBoxes,
  maxParallelLinesInRow,
  PARALLEL_LINE_SPACING,
} from '../../layout/routes.ts'
import { isFlowUpOrLeft, LaneFrame } from './laneFrame.ts'
import { LANE_SEARCH_WORK_LIMIT, rerouteLaneEdges } from './laneRouter.ts'
import { addMissingStraightRoutes, placeNestedGroups } from './nestedGroups.ts'
import {
  edgeEndOnEarlierRank,
  edgeEndOnLaterRank,
  type SwimlaneEdge,
  type SwimlaneGraph,
} from './swimlaneGraph.ts'

export interface LanePassResult {
  width: number
  height: number
  /** For each edge, whether the router gave it a new route. */
  routed: boolean[]
  /** For each lane, whether one of the router's new routes runs in the lane's padding. */
  margins: boolean[]
  /** Estimated work of comparing the route of each edge with all nodes and other routes. */
  work: number
}

const LANE_TITLE_BAND_MIN_PX = 34
const LANE_ORDER_SWEEPS = 8
const POSITION_SWEEPS = 4
/**
 * Layers with more items than this aren't sorted with insertion sort, because it is slow if it has to move items far.
 */
const MAX_INSERTION_SORT = 64
/** Space next to the lane titles for each edge that ends at a title. */
const TITLE_TRACK_SIZE = 16
const MAX_TITLE_TRACKS = 8
/** If the diagram would need more dummies, it gets none, and long edges run straight. */
const LANE_DUMMY_BUDGET = 20_000
/** Minimum padding of a lane if a route ran through its padding in the previous pass. */
const LANE_CHANNEL_MARGIN_MIN_PX = 20
/** Gaps that only rerouted edges cross are smaller by this factor. */
const LANE_RANK_GAP_DIVISOR = 3
/** Space for the line before and after the label of a rerouted edge. Long labels only get the minimum. */
const ROUTED_LABEL_SPACE = 40
const MIN_ROUTED_LABEL_SPACE = 28
const POSITION_TOLERANCE = 0.5

/**
 * An item in a layer: either a node of the diagram, or a dummy, which reserves space where a long edge crosses a rank.
 */
interface LayerItem {
  lane: number
  rank: number
  sizeAcross: number
  sizeAlong: number
  isDummy: boolean
  /** Order of creation. Decides between items with equal sort keys. */
  index: number
  center: number
  sortKey: number
  indexInLayer: number
  /** The items on earlier (`before`) and later ranks (`after`) to which edges connect this one. */
  before: LayerItem[]
  after: LayerItem[]
}

export function laneLayoutPass(
  graph: SwimlaneGraph,
  options: LayoutOptions,
  routedBefore: readonly boolean[],
  marginsBefore: readonly boolean[],
): LanePassResult {
  const { items, edges, laneCount, lanes, minLaneWidths, nodes, links, rankStep, maxPadding } = graph
  const paddings = graph.paddings.map((padding, lane) =>
    marginsBefore[lane] ? Math.max(padding, LANE_CHANNEL_MARGIN_MIN_PX) : padding,
  )
  const layerItems = items.map(({ lane, rank, sizeAcross, sizeAlong }, index) =>
    createLayerItem(index, lane, rank, sizeAcross, sizeAlong, false),
  )
  const chains = createEdgeChains(graph, layerItems, routedBefore)
  const layers = groupByRank(layerItems)
  orderLayers(layers)

  // ---- Positions across the lanes
  const gapBetween = (a: LayerItem, b: LayerItem) =>
    a.isDummy || b.isDummy ? options.edgeSep : options.nodeSep
  const runsOfLayers = layers.map(splitByLane)
  const runs = runsOfLayers.flat()
  const contentWidths = Array.from({ length: laneCount }, (_, lane) =>
    Math.max(0, (minLaneWidths[lane] ?? 0) - 2 * paddings[lane]!),
  )
  const lengthOf = (run: readonly LayerItem[]) =>
    run.reduce((sum, item, i) => sum + item.sizeAcross + (i > 0 ? gapBetween(run[i - 1]!, item) : 0), 0)
  for (const run of runs) {
    const { lane } = run[0]!
    contentWidths[lane] = Math.max(contentWidths[lane]!, lengthOf(run))
  }
  const laneStarts = [0]
  contentWidths.forEach((width, lane) => {
    laneStarts.push(laneStarts[lane]! + width + 2 * paddings[lane]!)
  })

  for (const run of runs) {
    const { lane } = run[0]!
    let nextStart = (laneStarts[lane]! + laneStarts[lane + 1]! - lengthOf(run)) / 2
    run.forEach((item, i) => {
      if (i > 0) nextStart += gapBetween(run[i - 1]!, item)
      item.center = nextStart + item.sizeAcross / 2
      nextStart += item.sizeAcross
    })
  }
  const keepWithinLane = (run: readonly LayerItem[]) => {
    const { lane } = run[0]!
    let minStart = laneStarts[lane]! + paddings[lane]!
    run.forEach((item, i) => {
      if (i > 0) minStart += gapBetween(run[i - 1]!, item)
      item.center = Math.max(item.center, minStart + item.sizeAcross / 2)
      minStart = item.center + item.sizeAcross / 2
    })
    let maxEnd = laneStarts[lane + 1]! - paddings[lane]!
    for (let i = run.length - 1; i >= 0; i--) {
      const item = run[i]!
      item.center = Math.min(item.center, maxEnd - item.sizeAcross / 2)
      maxEnd = item.center - item.sizeAcross / 2 - (i > 0 ? gapBetween(run[i - 1]!, item) : 0)
    }
  }
  sweepLayers(runsOfLayers, POSITION_SWEEPS, (layer, side) => {
    for (const run of layer) {
      for (const item of run) {
        let sum = 0
        let count = 0
        for (const { lane, center } of item[side]) {
          if (lane !== item.lane) continue
          sum += center
          count++
        }
        if (count > 0) item.center = sum / count
      }
      keepWithinLane(run)
    }
  })

  // ---- Positions along the lanes
  const titleDepth =
    lanes.length === 0 ? 0 : Math.max(LANE_TITLE_BAND_MIN_PX, ...lanes.map(lane => nodes[lane]!.padTop))
  const gaps = computeRankGaps(
    graph,
    layerItems,
    chains,
    routedBefore,
    layers.length,
    options.rankSep / rankStep,
  )
  const tops: number[] = []
  const bottoms: number[] = []
  const titleLinkSpace = spaceForTitleLinks(graph)
  const [spaceBefore, spaceAfter] = isFlowUpOrLeft(graph) ? [0, titleLinkSpace] : [titleLinkSpace, 0]
  let cursor = titleDepth + maxPadding + spaceBefore
  layers.forEach((layer, rank) => {
    tops.push(cursor)
    cursor += layer.reduce((deepest, { sizeAlong }) => Math.max(deepest, sizeAlong), 0)
    bottoms.push(cursor)
    cursor += gaps[rank] ?? 0
  })
  const frame = new LaneFrame(graph, {
    titleDepth,
    length: cursor + maxPadding + spaceAfter,
    laneStarts,
    paddings,
    itemPositions: items.map((_, index) => {
      const { center, rank } = layerItems[index]!
      return { across: center, along: (tops[rank]! + bottoms[rank]!) / 2 }
    }),
  })
  frame.applyPositionsToNodes()
  placeNestedGroups(graph)

  // ---- Routes
  for (const link of links) link.route = []
  edges.forEach((edge, index) => {
    const [from, to] = [edgeEndOnEarlierRank(edge), edgeEndOnLaterRank(edge)]
    const [a, b] = [frame.itemPositions[from]!, frame.itemPositions[to]!]
    const [start, end] = [a.along + items[from]!.sizeAlong / 2, b.along - items[to]!.sizeAlong / 2]
    const { dummies, label } = chains[index]!
    const link = links[edge.link]!
    const axis = graph.isHorizontal ? 1 : 0
    const addPoint = (across: number, along: number) => {
      const [x, y] = frame.toScreenPosition(across, along)
      link.route.push(x, y, axis)
    }
    const [rankEntries, rankExits] = edge.reversed ? [bottoms, tops] : [tops, bottoms]
    if (edge.reversed) addPoint(b.across, end)
    else addPoint(a.across, start)
    for (const { center, rank } of edge.reversed ? dummies.toReversed() : dummies) {
      addPoint(center, rankEntries[rank]!)
      if (bottoms[rank]! > tops[rank]!) addPoint(center, rankExits[rank]!)
    }
    if (edge.reversed) addPoint(a.across, start)
    else addPoint(b.across, end)
    ;[link.labelX, link.labelY] = label
      ? frame.toScreenPosition(label.center, (tops[label.rank]! + bottoms[label.rank]!) / 2)
      : frame.toScreenPosition((a.across + b.across) / 2, (start + end) / 2)
  })
  addMissingStraightRoutes(graph)

  const routePoints = links.reduce((sum, { route }) => sum + route.length / 3, 0)
  // Count `links` instead of `edges`. Only `links` contains the edges that start or end at a group, and these are
  // rerouted, too.
  const linkCount = links.filter(({ src, dst }) => src !== dst).length
  const work = linkCount * (items.length + links.length + routePoints)
  const rerouted =
    work <= LANE_SEARCH_WORK_LIMIT
      ? rerouteLaneEdges(graph, frame)
      : { routed: edges.map(() => false), margins: paddings.map(() => false) }
  return { ...frame.drawingSize(), ...rerouted, work }
}

function spaceForTitleLinks({ titleLinks, isHorizontal }: SwimlaneGraph): number {
  const label = titleLinks.reduce(
    (max, { labelW, labelH }) => Math.max(max, isHorizontal ? labelW : labelH),
    0,
  )
  return TITLE_TRACK_SIZE * Math.min(titleLinks.length, MAX_TITLE_TRACKS) + label
}

interface EdgeChain {
  dummies: LayerItem[]
  /** The dummy that reserves space for the label of the edge. */
  label?: LayerItem
}

function createLayerItem(
  index: number,
  lane: number,
  rank: number,
  sizeAcross: number,
  sizeAlong: number,
  isDummy: boolean,
  before: LayerItem[] = [],
): LayerItem {
  return {
    index,
    lane,
    rank,
    sizeAcross,
    sizeAlong,
    isDummy,
    center: 0,
    sortKey: 0,
    indexInLayer: 0,
    before,
    after: [],
  }
}

/**
 * Links the items at both ends of each edge. A long edge also gets a dummy item on each rank in between, unless the
 * router replaced its route in the previous pass.
 */
function createEdgeChains(
  { edges, rankStep }: SwimlaneGraph,
  layerItems: LayerItem[],
  routedBefore: readonly boolean[],
): EdgeChain[] {
  const spanOf = (edge: SwimlaneEdge) =>
    layerItems[edgeEndOnLaterRank(edge)]!.rank - layerItems[edgeEndOnEarlierRank(edge)]!.rank
  const neededDummies = edges.reduce((sum, edge, i) => sum + (routedBefore[i] ? 0 : spanOf(edge) - 1), 0)
  const connect = (from: LayerItem, to: LayerItem) => {
    from.after.push(to)
    to.before.push(from)
  }
  return edges.map((edge, index) => {
    const [start, end, span] = [
      layerItems[edgeEndOnEarlierRank(edge)]!,
      layerItems[edgeEndOnLaterRank(edge)]!,
      spanOf(edge),
    ]
    if (neededDummies > LANE_DUMMY_BUDGET || span < 2 || routedBefore[index]) {
      connect(start, end)
      return { dummies: [] }
    }
    const middle = start.rank + Math.floor(span / 2)
    const labelRank = edge.labelW > 0 ? (rankStep === 2 && middle % 2 === 0 ? middle - 1 : middle) : -1
    const chain: EdgeChain = { dummies: [] }
    let last = start
    for (let rank = start.rank + 1; rank < end.rank; rank++) {
      const lane = start.lane + Math.round(((end.lane - start.lane) * (rank - start.rank)) / span)
      const isLabel = rank === labelRank
      const [across, along] = isLabel ? [edge.labelW, edge.labelH] : [0, 0]
      // Most layer items are dummies. Passing `[last]` here takes less memory than adding `last` to an empty list
      // later.
      const dummy = createLayerItem(layerItems.length, lane, rank, across, along, true, [last])
      if (last === start) start.after.push(dummy)
      else last.after = [dummy]
      layerItems.push(dummy)
      if (isLabel) chain.label = dummy
      chain.dummies.push(dummy)
      last = dummy
    }
    connect(last, end)
    return chain
  })
}

// ---- Ranks

function groupByRank(layerItems: readonly LayerItem[]): LayerItem[][] {
  const last = layerItems.reduce((max, { rank }) => Math.max(max, rank), 0)
  const layers = Array.from({ length: last + 1 }, (): LayerItem[] => [])
  for (const item of layerItems) layers[item.rank]!.push(item)
  return layers
}

/**
 * Visits the layers from the first to the last and back, several times. `side` is "before" on the way forward, and
 * "after" on the way back.
 */
function sweepLayers<Layer>(
  layers: readonly Layer[],
  sweeps: number,
  visit: (layer: Layer, side: 'before' | 'after') => void,
): void {
  if (layers.length < 2) return
  for (let sweep = 0; sweep < sweeps; sweep++) {
    if (sweep % 2 === 0) for (let rank = 1; rank < layers.length; rank++) visit(layers[rank]!, 'before')
    else for (let rank = layers.length - 2; rank >= 0; rank--) visit(layers[rank]!, 'after')
  }
}

const compareInLayer = (a: LayerItem, b: LayerItem) =>
  a.lane - b.lane || a.sortKey - b.sortKey || a.index - b.index

/** Insertion sort is fast here, because most layers are almost in order. */
function insertionSort(layer: LayerItem[]): void {
  for (let at = 1; at < layer.length; at++) {
    const item = layer[at]!
    let insertAt = at
    for (; insertAt > 0 && compareInLayer(layer[insertAt - 1]!, item) > 0; insertAt--)
      layer[insertAt] = layer[insertAt - 1]!
    layer[insertAt] = item
  }
}

/**
 * Sorts the items of each layer by lane. Within a lane, items are placed close to their neighbors in adjacent layers.
 */
function orderLayers(layers: readonly LayerItem[][]): void {
  const sort = (layer: LayerItem[]) => {
    if (layer.length > MAX_INSERTION_SORT) layer.sort(compareInLayer)
    else insertionSort(layer)
    for (let position = 0; position < layer.length; position++) layer[position]!.indexInLayer = position
  }
  for (const layer of layers) {
    for (let position = 0; position < layer.length; position++) layer[position]!.sortKey = position
    sort(layer)
  }
  sweepLayers(layers, LANE_ORDER_SWEEPS, (layer, side) => {
    for (const item of layer) {
      const neighbors = item[side]
      let sum = 0
      for (const { indexInLayer } of neighbors) sum += indexInLayer
      item.sortKey = neighbors.length > 0 ? sum / neighbors.length : item.indexInLayer
    }
    sort(layer)
  })
}

/** Splits a layer into the items of each lane. */
function splitByLane(layer: readonly LayerItem[]): LayerItem[][] {
  const runs: LayerItem[][] = []
  let run: LayerItem[] = []
  for (const item of layer) {
    if (run[0]?.lane === item.lane) run.push(item)
    else {
      run = [item]
      runs.push(run)
    }
  }
  return runs
}

/**
 * Returns the space after each rank. If the router has replaced some routes, only ranks that other edges need get the
 * full space, `fullGap`.
 */
function computeRankGaps(
  { items, edges, rankStep }: SwimlaneGraph,
  layerItems: readonly LayerItem[],
  chains: readonly EdgeChain[],
  routedBefore: readonly boolean[],
  rankCount: number,
  fullGap: number,
): number[] {
  const hasRouted = routedBefore.includes(true)
  const gaps = Array.from({ length: rankCount - 1 }, () =>
    hasRouted ? fullGap / LANE_RANK_GAP_DIVISOR : fullGap,
  )
  const widen = (rank: number, gap: number) => {
    gaps[rank] = Math.max(gaps[rank]!, gap)
  }
  if (items.length >= MIN_DISTANT_BOXES_FOR_SHARED_CORRIDORS) {
    // Reserve space for edges that are routed around nodes, because they run next to each other in these gaps.
    const positions: number[] = []
    const sortedItems = [...items.keys()].sort((a, b) => layerItems[a]!.center - layerItems[b]!.center)
    sortedItems.forEach((item, position) => {
      positions[item] = position
    })
    const lines = gaps.map((): LineEndBoxes[] => [])
    for (const edge of edges) {
      const line = { from: positions[edge.tail]!, to: positions[edge.head]! }
      const [first, last] = [
        items[edgeEndOnEarlierRank(edge)]!.rank,
        items[edgeEndOnLaterRank(edge)]!.rank - 1,
      ]
      lines[first]!.push(line)
      if (last !== first) lines[last]!.push(line)
    }
    lines.forEach((ends, rank) => {
      widen(
        rank,
        2 * BOX_TO_BEND_DISTANCE + PARALLEL_LINE_SPACING * maxParallelLinesInRow(ends, items.length),
      )
    })
  }
  if (!hasRouted) return gaps
  edges.forEach((edge, index) => {
    const [from, to] = [edgeEndOnEarlierRank(edge), edgeEndOnLaterRank(edge)]
    const [start, end] = [items[from]!.rank, items[to]!.rank]
    const span = end - start
    const { dummies } = chains[index]!
    if (routedBefore[index]) {
      if (edge.labelH <= 0 || span > rankStep) return
      const smallerSize = Math.min(items[from]!.sizeAlong, items[to]!.sizeAlong)
      // The label can extend into the space next to the smaller box.
      const gapFor = (labelSpace: number) => (edge.labelH + labelSpace - smallerSize / 2) / span
      const gap = Math.max(Math.min(fullGap, gapFor(ROUTED_LABEL_SPACE)), gapFor(MIN_ROUTED_LABEL_SPACE))
      for (let rank = start; rank < end; rank++) widen(rank, gap)
    } else if (dummies.length === 0 || span <= rankStep * edge.minlen) {
      for (let rank = start; rank < end; rank++) widen(rank, fullGap)
    } else {
      const chain = [layerItems[from]!, ...dummies, layerItems[to]!]
      for (let i = 1; i < chain.length; i++) {
        const [before, after] = [chain[i - 1]!, chain[i]!]
        if (before.lane !== after.lane || Math.abs(before.center - after.center) >= POSITION_TOLERANCE)
          widen(before.rank, fullGap)
      }
    }
  })
  return gaps
}
