// Lays out a swimlane diagram in several passes. If the router gives an edge a new route in one pass, the next pass
// doesn't reserve space for this edge between the nodes.
import type { LayoutOptions } from '../../layout/layered/layeredLayoutTypes.ts'
import type { LayoutStrategy } from '../flowchart/layoutStrategy.ts'
import { type LanePassResult, laneLayoutPass } from './laneLayoutPass.ts'
import { LANE_SEARCH_WORK_LIMIT } from './laneRouter.ts'
import { addBorderCrossingPoints, findGroupsWithTooLittleSpace } from './nestedGroups.ts'
import { rerouteAllEdges, rerouteHiddenEdges } from './rerouteHiddenEdges.ts'
import { separateEdgeEnds } from './separateEdgeEnds.ts'
import { createSwimlaneGraph, LANE_PADDING_PX, type SwimlaneGraph } from './swimlaneGraph.ts'

/** Maximum number of passes after the first one. */
const LANE_RELAYOUT_PASSES = 3
/** How often the layout may be repeated with more groups side by side. */
const MAX_SPLITS = 2
/** Minimum space between groups that are one below the other. */
const GROUP_GAP = 12
/** If the estimated work is greater than this, edges aren't rerouted, even if nodes or other edges hide them. */
const LANE_REROUTE_WORK_LIMIT = 2_000_000

const hasSameFlags = (a: readonly boolean[], b: readonly boolean[]) =>
  a.every((flag, index) => flag === b[index])

export const layoutLanes: LayoutStrategy['layout'] = (nodes, links, direction, options, compact) => {
  if (nodes.length === 0) return { width: 0, height: 0 }
  const padding = compact ? LANE_PADDING_PX / 2 : LANE_PADDING_PX
  let graph = createSwimlaneGraph(nodes, links, direction, padding, new Set())
  let spacing = options
  let result = runLanePasses(graph, spacing)
  let groupsToSplit = findGroupsWithTooLittleSpace(graph)
  if (groupsToSplit.size > 0) {
    // First try more space between the ranks, which is enough if the groups are one below the other.
    const spaceBetweenGroups = nodes.map(({ parent, padTop, padBottom }) =>
      parent < 0 ? 0 : padTop + padBottom + GROUP_GAP,
    )
    const widerSpacing = { ...options, rankSep: Math.max(options.rankSep, ...spaceBetweenGroups) }
    result = runLanePasses(graph, widerSpacing)
    const stillCrowded = findGroupsWithTooLittleSpace(graph)
    if (stillCrowded.size < groupsToSplit.size) [spacing, groupsToSplit] = [widerSpacing, stillCrowded]
  }
  for (let count = 0; count < MAX_SPLITS && groupsToSplit.size > graph.splitGroups.size; count++) {
    graph = createSwimlaneGraph(nodes, links, direction, padding, groupsToSplit)
    result = runLanePasses(graph, spacing)
    groupsToSplit = findGroupsWithTooLittleSpace(graph)
  }
  const { width, height, work } = result
  if (work <= LANE_SEARCH_WORK_LIMIT) rerouteHiddenEdges(graph, width, height, options)
  else if (work <= LANE_REROUTE_WORK_LIMIT) rerouteAllEdges(graph, width, height)
  separateEdgeEnds(graph)
  addBorderCrossingPoints(graph)
  return { width, height }
}

function runLanePasses(graph: SwimlaneGraph, options: LayoutOptions): LanePassResult {
  const nothingRerouted = { routed: graph.edges.map(() => false), margins: graph.paddings.map(() => false) }
  /** `given` tells the pass which edges have a new route, and which lanes have one in their padding. */
  const runPass = (given: Pick<LanePassResult, 'routed' | 'margins'>) => ({
    given,
    result: laneLayoutPass(graph, options, given.routed, given.margins),
  })
  let pass = runPass(nothingRerouted)
  for (let count = 0; count < LANE_RELAYOUT_PASSES && pass.result.work <= LANE_SEARCH_WORK_LIMIT; count++) {
    const { given, result } = pass
    // If the router no longer finds a new route for an edge, reserve space for the edge between the nodes again.
    const routed =
      count === 0 ? result.routed : result.routed.map((flag, edge) => flag && given.routed[edge]!)
    if (hasSameFlags(routed, given.routed) && hasSameFlags(result.margins, given.margins)) break
    pass = runPass({ routed, margins: result.margins })
  }
  // A new route in the padding of a lane needs more padding than the last pass reserved.
  const { given, result } = pass
  if (result.margins.some((flag, lane) => flag && !given.margins[lane]))
    pass = runPass({ ...given, margins: result.margins.map((flag, lane) => flag || given.margins[lane]!) })
  if (pass.given.routed.some((flag, edge) => flag && !pass.result.routed[edge]))
    pass = runPass(nothingRerouted)
  return pass.result
}
