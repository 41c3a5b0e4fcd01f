// A diagram is laid out on the thread that scrolls.
import { fallbackMeasurer } from '../packages/kiva/src/drawing/widths.ts'
import { layoutClusters } from '../packages/kiva/src/layout/cluster/layoutClusters.ts'
import {
  type LayoutLink,
  type LayoutNode,
  newLayoutLink,
  newLayoutNode,
} from '../packages/kiva/src/layout/cluster/records.ts'
import { randomFrom } from '../packages/kiva/src/testing/random.ts'
import { layoutLabel } from '../packages/kiva/src/text/layoutLabel.ts'
import { compare } from './measure'

const gaps = { nodeSep: 50, edgeSep: 20, rankSep: 50, portSep: 25, headRoom: 7 }

interface Written {
  names: string[]
  /** The group of each node, -1 for none. */
  groups: number[]
  groupCount: number
  links: [src: number, dst: number, label: string][]
}

/** A tree of steps in groups of neighbours, with links that join its branches or lead back, as agents draw them. */
function write(count: number, edges: number, groupCount: number): Written {
  const random = randomFrom(7)
  const below = (limit: number) => Math.floor(random() * limit)
  const names = Array.from({ length: count }, (_, at) => `Step ${at} reads the lamp`)
  const groups = names.map((_, at) => (at % 5 === 0 ? -1 : Math.floor((at * groupCount) / count)))
  const links = Array.from({ length: edges }, (_, at): [number, number, string] => {
    const dst = at < count - 1 ? at + 1 : 1 + below(count - 1)
    const src = Math.max(0, dst - 1 - below(6))
    const label = below(4) === 0 ? 'when lit' : ''
    return below(12) === 0 ? [dst, src, label] : [src, dst, label]
  })
  return { names, groups, groupCount, links }
}

const measure = (text: string) => layoutLabel(text, true, fallbackMeasurer, 16, 200).width

function layout({ names, groups, groupCount, links }: Written) {
  const nodes: LayoutNode[] = names.map((name, at) => {
    const node = newLayoutNode(measure(name) + 30, 44)
    node.span = node.w
    node.parent = groups[at]! < 0 ? -1 : names.length + groups[at]!
    node.seq = at
    return node
  })
  for (let group = 0; group < groupCount; group++) {
    nodes.push({ ...newLayoutNode(0, 0), isGroup: true, padX: 20, padTop: 40, padBottom: 20, span: Infinity })
  }
  const laidOut = links.map(([src, dst, label]): LayoutLink => {
    const link = newLayoutLink(src, dst)
    if (label) Object.assign(link, { labelW: measure(label) + 8, labelH: 24 })
    return link
  })
  return layoutClusters(nodes, laidOut, 'TB', gaps)
}

/** The least that any layout does: it measures every label and ranks every node. */
function rankOnly({ names, links }: Written): number {
  let total = 0
  const next = names.map((): number[] => [])
  const waiting = names.map(() => 0)
  for (const name of names) total += measure(name)
  for (const [src, dst, label] of links) {
    total += measure(label)
    if (src >= dst) continue
    next[src]!.push(dst)
    waiting[dst]!++
  }
  const rank = names.map(() => 0)
  const queue = names.flatMap((_, at) => (waiting[at] === 0 ? at : []))
  for (const at of queue) {
    for (const dst of next[at]!) {
      rank[dst] = Math.max(rank[dst]!, rank[at]! + 1)
      if (--waiting[dst]! === 0) queue.push(dst)
    }
  }
  return total + rank.reduce((sum, one) => sum + one, 0)
}

const diagram = write(60, 90, 4)
const twice = write(120, 180, 8)
// Under 10 is wished for. This one is out of its reach: five frames, each a whole layout of its own, are laid out three
// times to find the one that crosses least, after all boxes were ordered at once.
compare(
  '60 nodes and 90 edges in 4 groups against measuring and ranking them',
  () => rankOnly(diagram),
  () => layout(diagram),
)
compare(
  'twice the diagram',
  () => layout(diagram),
  () => layout(twice),
  { atMost: 3 },
)
