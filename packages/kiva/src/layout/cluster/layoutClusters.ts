// Places nodes and routes links, for flowcharts and most other diagrams of nodes and links. Supports nested groups,
// each with its own direction.
import { type LayoutOptions, routeStyle } from '../layered/layeredLayoutTypes.ts'
import type { ClusterGraph } from './clusterGraph.ts'
import type { LayoutDirection, LayoutLink, LayoutNode } from './clusterLayoutTypes.ts'
import { countRouteCrossings } from './countRouteCrossings.ts'
import { findFlatOrder } from './flatOrder.ts'
import { buildGroupFrameTree } from './groupFrames.ts'
import { assignBorderSides, layoutAllFrames } from './layoutAllFrames.ts'
import { snapshotPositions } from './snapshotPositions.ts'
import { splitLinksAtBorders } from './splitLinksAtBorders.ts'
import { tryImprovePortOrder } from './tryImprovePortOrder.ts'

/** Larger diagrams are laid out only once, without further passes to reduce crossings. */
const MAX_BORDERS_FOR_PASSES = 400
const MAX_LINKS_FOR_PASSES = 500

/**
 * From this many links on, a drawing is crowded. Links that run far sideways may then get separate heights, because
 * they would otherwise cross at very flat angles.
 */
export const MIN_LINKS_FOR_CROWDED_LAYOUT = 20
/** The same for layouts with the option `levels`, in which few links already cross at such angles. */
const MIN_LINKS_FOR_LEVELS = 8

const LOOP_LABEL_GAP = 28

/**
 * Writes positions, sizes and routes into `nodes` and `links`, and returns the size of the complete layout without
 * padding.
 */
export function layoutClusters(
  nodes: LayoutNode[],
  links: LayoutLink[],
  direction: LayoutDirection,
  options: LayoutOptions,
): { width: number; height: number } {
  const frameTree = buildGroupFrameTree(nodes, direction)
  const borders = splitLinksAtBorders(nodes, links, frameTree)
  const mayRepeat = borders > 1 && borders <= MAX_BORDERS_FOR_PASSES && links.length <= MAX_LINKS_FOR_PASSES
  const minLinksIfCrowded = options.levels ? MIN_LINKS_FOR_LEVELS : MIN_LINKS_FOR_CROWDED_LAYOUT
  const graph: ClusterGraph = {
    ...frameTree,
    nodes,
    links,
    options: { ...options, crowded: links.length >= minLinksIfCrowded },
    flatOrder: undefined,
    cache: mayRepeat ? new Map() : undefined,
  }
  for (const frame of graph.frames) assignBorderSides(graph, frame)
  const size = mayRepeat ? layoutWithFewestCrossings(graph, direction) : layoutAllFrames(graph)
  for (const link of links) placeLinkWithoutFrame(nodes, link)
  return size
}

function layoutWithFewestCrossings(
  graph: ClusterGraph,
  direction: LayoutDirection,
): { width: number; height: number } {
  const { nodes, links, options, frames } = graph
  const countCrossings = () => countRouteCrossings(nodes, links, routeStyle(options))
  if (frames.length > 1 && frames.every(frame => frame.dir === direction)) {
    graph.flatOrder = findFlatOrder(nodes, links, direction, options)
  }
  let size = layoutAllFrames(graph)
  let crossings: number | undefined
  /** Runs another pass, and keeps its result only if it has fewer crossings. */
  const tryAnotherPass = () => {
    const restorePositions = snapshotPositions(graph)
    const another = layoutAllFrames(graph)
    const count = countCrossings()
    if (count >= crossings!) {
      restorePositions()
      return false
    }
    size = another
    crossings = count
    return true
  }

  const { flatOrder } = graph
  if (flatOrder) {
    crossings = countCrossings()
    // The flat order promised far fewer crossings. Try to order each group by itself instead.
    if (crossings > 1.5 * flatOrder.crossings + 4) {
      graph.flatOrder = undefined
      if (tryAnotherPass()) return size
      graph.flatOrder = flatOrder
    }
  }
  if (tryImprovePortOrder(graph)) {
    crossings ??= countCrossings()
    if (crossings > 0) tryAnotherPass()
  }
  return size
}

/**
 * Places links that aren't part of any frame: loops, and some links between a group and its own member (see
 * `MAX_CROSSED_BORDERS`).
 */
function placeLinkWithoutFrame(nodes: readonly LayoutNode[], link: LayoutLink): void {
  const src = nodes[link.src]!
  const dst = nodes[link.dst]!
  if (src === dst) {
    link.labelX = src.x + src.w / 2 + LOOP_LABEL_GAP + link.labelW / 2
    link.labelY = src.y
  } else if (link.route.length === 0) {
    link.route = [src.x, src.y, 0, dst.x, dst.y, 0]
    link.labelX = (src.x + dst.x) / 2
    link.labelY = (src.y + dst.y) / 2
  }
}

/**
 * Removes the direction of each group whose border is crossed by a link, so that it runs like its surroundings. `pairs`
 * contains the indices of each link's ends, or -1 for an end that isn't a node.
 */
export function clearCrossingGroupDirections(
  nodes: LayoutNode[],
  pairs: readonly (readonly [src: number, dst: number])[],
): void {
  const groupsAround = (end: number) => {
    const groups = new Set<number>()
    for (let group = nodes[end]!.parent; nodes[group] && !groups.has(group); group = nodes[group]!.parent) {
      groups.add(group)
    }
    return groups
  }
  for (const [src, dst] of pairs) {
    if (src < 0 || dst < 0 || src === dst) continue
    const around = groupsAround(src)
    const aroundOther = groupsAround(dst)
    for (const group of around) if (!aroundOther.has(group)) nodes[group]!.dir = undefined
    for (const group of aroundOther) if (!around.has(group)) nodes[group]!.dir = undefined
  }
}
