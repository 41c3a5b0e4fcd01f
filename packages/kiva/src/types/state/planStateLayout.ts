// Who stands in whom, and what runs where, before anything is measured.
import { isHorizontalDirection, normalizeDirection } from '../../layout/cluster/geometry.ts'
import type { LayoutDirection } from '../../layout/cluster/records.ts'
import type { StateGraph, StateGraphEdge, StateGraphNode } from './stateGraph.ts'

/** 1 before, 2 after, 3 both. */
export type StateNoteSides = 0 | 1 | 2 | 3

/** Lists by item. */
export interface StateLayoutPlan {
  nodes: StateGraphNode[]
  /** The composite state or region around it, -1 for none. */
  parents: number[]
  /** The state that a note belongs to, -1 for all that are no notes. */
  noteTargets: number[]
  /** Where its notes stand: before it, after it, on both sides or nowhere. */
  noteSides: StateNoteSides[]
  /** Of what lies in it. */
  directions: LayoutDirection[]
  /** Whether transitions leave or enter composite states that run across what is around them. */
  hasPerpendicularCrossing: boolean
  /** Transitions run past it from top to bottom, or back. */
  hasVerticalFlow: boolean[]
  /** How many transitions leave it or enter it, whichever is more. */
  maxEndsPerSide: number[]
  /** When a transition names it first, infinite for never. */
  order: number[]
  edges: { edge: StateGraphEdge; start: number; end: number }[]
}

/** With `alignCrossedComposites`, composite states that transitions leave or enter run as what is around them does. */
export function planStateLayout(
  graph: StateGraph,
  direction: LayoutDirection,
  alignCrossedComposites: boolean,
): StateLayoutPlan {
  const nodes = graph.nodes.filter(({ shape }) => shape !== 'noteGroup')
  const indexOf = new Map(nodes.map(({ id }, index) => [id, index]))
  const find = (id: string | undefined) => (id === undefined ? -1 : (indexOf.get(id) ?? -1))
  const parents = nodes.map(({ parentId }, index) => {
    const parent = find(parentId)
    return parent !== index && nodes[parent]?.isGroup ? parent : -1
  })
  breakParentCycles(parents)

  const noteTargets = nodes.map(({ shape, isGroup, noteFor }) =>
    shape === 'note' && !isGroup ? find(noteFor) : -1,
  )
  noteTargets.forEach((target, index) => {
    if (target >= 0) parents[index] = parents[target]!
  })

  const edges = graph.edges.flatMap(edge => {
    const [start, end] = [find(edge.start), find(edge.end)]
    return start < 0 || end < 0 ? [] : [{ edge, start, end }]
  })
  const crossedComposites = findCrossedComposites(parents, edges)
  const directionOf = (index: number): LayoutDirection => {
    let at = index
    while (alignCrossedComposites && crossedComposites.has(at)) at = parents[at]!
    return at < 0 ? direction : normalizeDirection(nodes[at]!.dir)
  }
  const directions = nodes.map((_, index) => directionOf(index))
  const isCrossedPerpendicularly = [...crossedComposites].some(
    index =>
      isHorizontalDirection(directions[index]!) !== isHorizontalDirection(directionOf(parents[index]!)),
  )
  const hasVerticalFlow = parents.map(parent => !isHorizontalDirection(directions[parent] ?? direction))
  const notes = nodes.map((): StateNoteSides => 0)
  const order = nodes.map(() => Number.POSITIVE_INFINITY)
  const outgoingCounts = nodes.map(() => 0)
  const incomingCounts = nodes.map(() => 0)
  let position = 0
  for (const { edge, start, end } of edges) {
    if (edge.pattern) {
      if (noteTargets[start]! < 0) notes[start]! |= 2
      else notes[end]! |= 1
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
    noteSides: notes,
    directions,
    hasPerpendicularCrossing: isCrossedPerpendicularly,
    hasVerticalFlow,
    maxEndsPerSide,
    order,
    edges,
  }
}

/** The composite states and regions that transitions leave or enter on their way to what lies in them. */
function findCrossedComposites(parents: readonly number[], edges: StateLayoutPlan['edges']): Set<number> {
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

/** Two composite states may lie in each other. The first that is met again on the way out becomes an outermost one. */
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

/** Whether one of them is a composite state with the other in it, at any depth. */
export function containsState(
  { nodes, parents }: StateLayoutPlan,
  outerIndex: number,
  innerIndex: number,
): boolean {
  if (!nodes[outerIndex]!.isGroup) return false
  let at = innerIndex
  while (at >= 0 && at !== outerIndex) at = parents[at]!
  return at === outerIndex
}
