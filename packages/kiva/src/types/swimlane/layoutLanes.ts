// Lays a swimlane diagram out, and again: edges that found a way of their own need no room between the nodes.
import type { LayoutOptions } from '../../layout/layered/records.ts'
import type { LayoutStrategy } from '../flowchart/layoutStrategy.ts'
import { LANE_PADDING_PX, type LaneGraph, laneGraphOf } from './laneGraph.ts'
import { type LanePassResult, laneLayoutPass } from './lanePass.ts'
import { LANE_SEARCH_WORK_LIMIT } from './laneRouter.ts'
import { leadAllLines, leadLostLines } from './lostLines.ts'
import { crowdedGroups, markCrossings } from './nestedGroups.ts'
import { partEnds } from './partEnds.ts'

const LANE_RELAYOUT_PASSES = 3
const MOST_PARTINGS = 2
/** Between groups one below the other. */
const GROUP_GAP = 12
/** Up to this much work edges are led around what hides them. */
const LANE_LEAD_WORK_BUDGET = 2_000_000

const isSame = (a: readonly boolean[], b: readonly boolean[]) => a.every((flag, index) => flag === b[index])

export const layoutLanes: LayoutStrategy['layout'] = (nodes, links, direction, options, compact) => {
  if (nodes.length === 0) return { width: 0, height: 0 }
  const padding = compact ? LANE_PADDING_PX / 2 : LANE_PADDING_PX
  let graph = laneGraphOf(nodes, links, direction, padding, new Set())
  let spacing = options
  let placed = placeLanes(graph, spacing)
  let parted = crowdedGroups(graph)
  if (parted.size > 0) {
    // Groups below one another only need more room between the ranks.
    const rooms = nodes.map(({ parent, padTop, padBottom }) =>
      parent < 0 ? 0 : padTop + padBottom + GROUP_GAP,
    )
    const roomy = { ...options, rankSep: Math.max(options.rankSep, ...rooms) }
    placed = placeLanes(graph, roomy)
    const left = crowdedGroups(graph)
    if (left.size < parted.size) [spacing, parted] = [roomy, left]
  }
  for (let count = 0; count < MOST_PARTINGS && parted.size > graph.parted.size; count++) {
    graph = laneGraphOf(nodes, links, direction, padding, parted)
    placed = placeLanes(graph, spacing)
    parted = crowdedGroups(graph)
  }
  const { width, height, work } = placed
  if (work <= LANE_SEARCH_WORK_LIMIT) leadLostLines(graph, width, height, options)
  else if (work <= LANE_LEAD_WORK_BUDGET) leadAllLines(graph, width, height)
  partEnds(graph)
  markCrossings(graph)
  return { width, height }
}

function placeLanes(graph: LaneGraph, options: LayoutOptions): LanePassResult {
  const none = { routed: graph.edges.map(() => false), margins: graph.paddings.map(() => false) }
  const run = (given: Pick<LanePassResult, 'routed' | 'margins'>) => ({
    given,
    result: laneLayoutPass(graph, options, given.routed, given.margins),
  })
  let pass = run(none)
  for (let count = 0; count < LANE_RELAYOUT_PASSES && pass.result.work <= LANE_SEARCH_WORK_LIMIT; count++) {
    const { given, result } = pass
    // An edge that failed to find its way again goes back between the nodes.
    const routed =
      count === 0 ? result.routed : result.routed.map((flag, edge) => flag && given.routed[edge]!)
    if (isSame(routed, given.routed) && isSame(result.margins, given.margins)) break
    pass = run({ routed, margins: result.margins })
  }
  if (pass.given.routed.some((flag, edge) => flag && !pass.result.routed[edge])) pass = run(none)
  return pass.result
}
