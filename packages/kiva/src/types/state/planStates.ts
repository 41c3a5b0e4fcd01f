// Who stands in whom, and what runs where, before anything is measured.
import { isSideways, normalizeDirection } from '../../layout/cluster/geometry.ts'
import type { Direction } from '../../layout/cluster/records.ts'
import type { StateGraph, StateGraphEdge, StateGraphNode } from './stateGraph.ts'

/** 1 before, 2 after, 3 both. */
export type NoteSides = 0 | 1 | 2 | 3

/** Lists by item. */
export interface StatePlan {
  nodes: StateGraphNode[]
  /** The composite state or region around it, -1 for none. */
  parents: number[]
  /** The state that a note belongs to, -1 for all that are no notes. */
  noteTargets: number[]
  /** Where its notes stand: before it, after it, on both sides or nowhere. */
  notes: NoteSides[]
  /** Of what lies in it. */
  directions: Direction[]
  /** Whether transitions leave or enter composite states that run across what is around them. */
  isCrossedSideways: boolean
  /** Transitions run past it from top to bottom, or back. */
  isUpright: boolean[]
  /** How many transitions leave it or enter it, whichever is more. */
  degree: number[]
  /** When a transition names it first, infinite for never. */
  order: number[]
  edges: { edge: StateGraphEdge; start: number; end: number }[]
}

/** With `alongFlow`, composite states that transitions leave or enter run as what is around them does. */
export function planStates(graph: StateGraph, direction: Direction, alongFlow: boolean): StatePlan {
  const nodes = graph.nodes.filter(({ shape }) => shape !== 'noteGroup')
  const indexOf = new Map(nodes.map(({ id }, index) => [id, index]))
  const find = (id: string | undefined) => (id === undefined ? -1 : (indexOf.get(id) ?? -1))
  const parents = nodes.map(({ parentId }, index) => {
    const parent = find(parentId)
    return parent !== index && nodes[parent]?.isGroup ? parent : -1
  })
  openCircles(parents)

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
  const crossed = crossedStates(parents, edges)
  const directionOf = (index: number): Direction => {
    let at = index
    while (alongFlow && crossed.has(at)) at = parents[at]!
    return at < 0 ? direction : normalizeDirection(nodes[at]!.dir)
  }
  const directions = nodes.map((_, index) => directionOf(index))
  const isCrossedSideways = [...crossed].some(
    index => isSideways(directions[index]!) !== isSideways(directionOf(parents[index]!)),
  )
  const isUpright = parents.map(parent => !isSideways(directions[parent] ?? direction))
  const notes = nodes.map((): NoteSides => 0)
  const order = nodes.map(() => Number.POSITIVE_INFINITY)
  const leaving = nodes.map(() => 0)
  const entering = nodes.map(() => 0)
  let position = 0
  for (const { edge, start, end } of edges) {
    if (edge.pattern) {
      if (noteTargets[start]! < 0) notes[start]! |= 2
      else notes[end]! |= 1
      continue
    }
    leaving[start]!++
    entering[end]!++
    for (const each of [start, end]) order[each] = Math.min(order[each]!, position++)
  }
  const degree = leaving.map((count, index) => Math.max(count, entering[index]!))
  return {
    nodes,
    parents,
    noteTargets,
    notes,
    directions,
    isCrossedSideways,
    isUpright,
    degree,
    order,
    edges,
  }
}

/** The composite states and regions that transitions leave or enter on their way to what lies in them. */
function crossedStates(parents: readonly number[], edges: StatePlan['edges']): Set<number> {
  const crossed = new Set<number>()
  const withAround = (index: number) => {
    const around = new Set<number>()
    for (let at = index; at >= 0; at = parents[at]!) around.add(at)
    return around
  }
  for (const { start, end } of edges) {
    if (parents[start] === parents[end]) continue
    const [left, entered] = [withAround(start), withAround(end)]
    for (const each of left) if (each !== start && !entered.has(each)) crossed.add(each)
    for (const each of entered) if (each !== end && !left.has(each)) crossed.add(each)
  }
  return crossed
}

/** Two composite states may lie in each other. The first that is met again on the way out becomes an outermost one. */
function openCircles(parents: number[]): void {
  const isPlaced = parents.map(() => false)
  parents.forEach((_, index) => {
    const passed = new Set<number>()
    let at = index
    while (at >= 0 && !isPlaced[at] && !passed.has(at)) {
      passed.add(at)
      at = parents[at]!
    }
    if (passed.has(at)) parents[at] = -1
    for (const each of passed) isPlaced[each] = true
  })
}

/** Whether one of them is a composite state with the other in it, at any depth. */
export function encloses({ nodes, parents }: StatePlan, outer: number, inner: number): boolean {
  if (!nodes[outer]!.isGroup) return false
  let at = inner
  while (at >= 0 && at !== outer) at = parents[at]!
  return at === outer
}
