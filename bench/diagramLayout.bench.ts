// Diagrams are laid out on the JavaScript thread, and would block the app if that took long.
import { fallbackMeasurer } from '../packages/kiva/src/drawing/widths.ts'
import {
  type LayoutLink,
  type LayoutNode,
  newLayoutLink,
  newLayoutNode,
} from '../packages/kiva/src/layout/cluster/clusterLayoutTypes.ts'
import { layoutClusters } from '../packages/kiva/src/layout/cluster/layoutClusters.ts'
import { randomFrom } from '../packages/kiva/src/testing/random.ts'
import { layoutLabel } from '../packages/kiva/src/text/layoutLabel.ts'
import { compareSpeed } from './compareSpeed'

const spacing = { nodeSep: 50, edgeSep: 20, rankSep: 50, portSep: 25, headRoom: 7 }

interface TestGraph {
  names: string[]
  /** Index of each node's group, -1 for none. */
  groups: number[]
  groupCount: number
  links: [src: number, dst: number, label: string][]
}

/**
 * A tree of steps, in which neighboring steps form groups. Some links join branches or lead back, as in diagrams that
 * agents write.
 */
function createTestGraph(count: number, edges: number, groupCount: number): TestGraph {
  const random = randomFrom(7)
  const randomBelow = (limit: number) => Math.floor(random() * limit)
  const names = Array.from({ length: count }, (_, at) => `Step ${at} reads the lamp`)
  const groups = names.map((_, at) => (at % 5 === 0 ? -1 : Math.floor((at * groupCount) / count)))
  const links = Array.from({ length: edges }, (_, at): [number, number, string] => {
    const dst = at < count - 1 ? at + 1 : 1 + randomBelow(count - 1)
    const src = Math.max(0, dst - 1 - randomBelow(6))
    const label = randomBelow(4) === 0 ? 'when lit' : ''
    return randomBelow(12) === 0 ? [dst, src, label] : [src, dst, label]
  })
  return { names, groups, groupCount, links }
}

const measureLabel = (text: string) => layoutLabel(text, true, fallbackMeasurer, 16, 200).width

function layoutGraph({ names, groups, groupCount, links }: TestGraph) {
  const nodes: LayoutNode[] = names.map((name, at) => {
    const node = newLayoutNode(measureLabel(name) + 30, 44)
    node.span = node.w
    node.parent = groups[at]! < 0 ? -1 : names.length + groups[at]!
    node.seq = at
    return node
  })
  for (let group = 0; group < groupCount; group++) {
    nodes.push({ ...newLayoutNode(0, 0), isGroup: true, padX: 20, padTop: 40, padBottom: 20, span: Infinity })
  }
  const layoutLinks = links.map(([src, dst, label]): LayoutLink => {
    const link = newLayoutLink(src, dst)
    if (label) Object.assign(link, { labelW: measureLabel(label) + 8, labelH: 24 })
    return link
  })
  return layoutClusters(nodes, layoutLinks, 'TB', spacing)
}

/** The baseline: the least work that any layout has to do, which is to measure every label and rank every node. */
function measureAndRank({ names, links }: TestGraph): number {
  let total = 0
  const successors = names.map((): number[] => [])
  const pendingLinks = names.map(() => 0)
  for (const name of names) total += measureLabel(name)
  for (const [src, dst, label] of links) {
    total += measureLabel(label)
    if (src >= dst) continue
    successors[src]!.push(dst)
    pendingLinks[dst]!++
  }
  const rank = names.map(() => 0)
  const queue = names.flatMap((_, at) => (pendingLinks[at] === 0 ? at : []))
  for (const at of queue) {
    for (const dst of successors[at]!) {
      rank[dst] = Math.max(rank[dst]!, rank[at]! + 1)
      if (--pendingLinks[dst]! === 0) queue.push(dst)
    }
  }
  return total + rank.reduce((sum, each) => sum + each, 0)
}

const graph = createTestGraph(60, 90, 4)
const doubleGraph = createTestGraph(120, 180, 8)
// The goal is a ratio below 10. It isn't reached yet, so this comparison has no limit. The layout first orders all
// boxes at once. Then it lays out five frames (the four groups and the diagram around them) up to three times, to find
// the result with the fewest crossings.
compareSpeed(
  '60 nodes and 90 edges in 4 groups against measuring and ranking them',
  () => measureAndRank(graph),
  () => layoutGraph(graph),
)
compareSpeed(
  'twice the diagram',
  () => layoutGraph(graph),
  () => layoutGraph(doubleGraph),
  { maxRatio: 3 },
)
