// Prepares the layout of a state diagram before anything is measured: determines the nesting, directions, notes and
// transitions.

import type { LayoutDirection } from '../../layout/cluster/clusterLayoutTypes.ts'
import { isHorizontalDirection, normalizeDirection } from '../../layout/cluster/layoutGeometry.ts'
import type { StateGraph, StateGraphEdge, StateGraphNode } from './stateGraph.ts'

/** 0: no notes, 1: before the state, 2: after the state, 3: on both sides. */
export type StateNoteSideFlags = 0 | 1 | 2 | 3

/** All lists except `edges` have one entry for each node. */
export interface StateDiagramLayoutPlan {
  nodes: StateGraphNode[]
  /** Index of the composite state or region around the node, -1 at the top level. */
  parents: number[]
  /** For a note, the index of its state. -1 for all other nodes. */
  noteTargets: number[]
  /** The sides of the node that have notes. */
  noteSides: StateNoteSideFlags[]
  /** Direction of the node's content. */
  directions: LayoutDirection[]
  /**
   * Whether a transition crosses the border of a composite state with a perpendicular direction, such as "LR" inside
   * "TB".
   */
  hasPerpendicularCrossing: boolean
  /** For each node: true if transitions start and end at its top and bottom, false if they use its left and right. */
  hasVerticalFlow: boolean[]
  /** Number of incoming or outgoing transitions, whichever is greater. */
  maxEndsPerSide: number[]
  /**
   * Sort key: nodes that transitions mention earlier have lower numbers. Infinity if no transition mentions the node.
   */
  order: number[]
  edges: { edge: StateGraphEdge; start: number; end: number }[]
}

/**
 * With `alignCrossedComposites`, a composite state loses its own direction if transitions cross its border. It then has
 * the direction of its surroundings.
 */
export function planStateDiagramLayout(
  graph: StateGraph,
  direction: LayoutDirection,
  alignCrossedComposites: boolean,
): StateDiagramLayoutPlan {
  const nodes = graph.nodes.filter(({ shape }) => shape !== 'noteGroup')
  const indexOf = new Map(nodes.map(({ id }, index) => [id, index]))
  const findNodeIndex = (id: string | undefined) => (id === undefined ? -1 : (indexOf.get(id) ?? -1))
  const parents = nodes.map(({ parentId }, index) => {
    const parent = findNodeIndex(parentId)
    return parent !== index && nodes[parent]?.isGroup ? parent : -1
  })
  breakParentCycles(parents)

  const noteTargets = nodes.map(({ shape, isGroup, noteFor }) =>
    shape === 'note' && !isGroup ? findNodeIndex(noteFor) : -1,
  )
  noteTargets.forEach((target, index) => {
    if (target >= 0) parents[index] = parents[target]!
  })

  const edges = graph.edges.flatMap(edge => {
    const [start, end] = [findNodeIndex(edge.start), findNodeIndex(edge.end)]
    return start < 0 || end < 0 ? [] : [{ edge, start, end }]
  })
  const crossedComposites = findCrossedGroups(parents, edges)
  const directionOf = (index: number): LayoutDirection => {
    let at = index
    while (alignCrossedComposites && crossedComposites.has(at)) at = parents[at]!
    return at < 0 ? direction : normalizeDirection(nodes[at]!.dir)
  }
  const directions = nodes.map((_, index) => directionOf(index))
  const hasPerpendicularCrossing = [...crossedComposites].some(
    index =>
      isHorizontalDirection(directions[index]!) !== isHorizontalDirection(directionOf(parents[index]!)),
  )
  const hasVerticalFlow = parents.map(parent => !isHorizontalDirection(directions[parent] ?? direction))
  const noteSides = nodes.map((): StateNoteSideFlags => 0)
  const order = nodes.map(() => Number.POSITIVE_INFINITY)
  const outgoingCounts = nodes.map(() => 0)
  const incomingCounts = nodes.map(() => 0)
  let position = 0
  for (const { edge, start, end } of edges) {
    if (edge.pattern) {
      if (noteTargets[start]! < 0) noteSides[start]! |= 2
      else noteSides[end]! |= 1
      continue
    }
    outgoingCounts[start]!++
    incomingCounts[end]!++
    for (const each of [start, end]) order[each] = Math.min(order[each]!, position++)
  }
  const maxEndsPerSide = outgoingCounts.map((count, index) => Math.max(count, incomingCounts[index]!))
  return {
    nodes,
    parents,
    noteTargets,
    noteSides,
    directions,
    hasPerpendicularCrossing,
    hasVerticalFlow,
    maxEndsPerSide,
    order,
    edges,
  }
}

/** Returns the composite states and regions whose borders are crossed by transitions. */
function findCrossedGroups(parents: readonly number[], edges: StateDiagramLayoutPlan['edges']): Set<number> {
  const crossed = new Set<number>()
  const ancestorsOf = (index: number) => {
    const ancestors = new Set<number>()
    for (let at = index; at >= 0; at = parents[at]!) ancestors.add(at)
    return ancestors
  }
  for (const { start, end } of edges) {
    if (parents[start] === parents[end]) continue
    const [startAncestors, endAncestors] = [ancestorsOf(start), ancestorsOf(end)]
    for (const each of startAncestors) if (each !== start && !endAncestors.has(each)) crossed.add(each)
    for (const each of endAncestors) if (each !== end && !startAncestors.has(each)) crossed.add(each)
  }
  return crossed
}

/**
 * The text can declare that A contains B, and B contains A. This function breaks such a cycle by moving one of the
 * states to the top level.
 */
function breakParentCycles(parents: number[]): void {
  const isVisited = parents.map(() => false)
  parents.forEach((_, index) => {
    const path = new Set<number>()
    let at = index
    while (at >= 0 && !isVisited[at] && !path.has(at)) {
      path.add(at)
      at = parents[at]!
    }
    if (path.has(at)) parents[at] = -1
    for (const each of path) isVisited[each] = true
  })
}

/** Whether `outerIndex` is a group that contains `innerIndex` at any depth. */
export function containsState(
  { nodes, parents }: StateDiagramLayoutPlan,
  outerIndex: number,
  innerIndex: number,
): boolean {
  if (!nodes[outerIndex]!.isGroup) return false
  let at = innerIndex
  while (at >= 0 && at !== outerIndex) at = parents[at]!
  return at === outerIndex
}
